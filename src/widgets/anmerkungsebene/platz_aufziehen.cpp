/*
 * Lets a coroutine wait until the user has drawn or tapped a place on a page. `platzAufziehen`
 * puts the request to the layer's `PlatzTeil`, which then takes taps and drags for itself and
 * fulfils the signal with the place. The request also ends, without a place, when a new one comes
 * or the tool changes.
 */
#include "widgets/anmerkungsebene/platz_aufziehen.h"

#include <algorithm>

#include "l10n/sprache.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double KLEINSTES = 2;  // points: a shorter drag was a tap
constexpr Farbe FLAECHE = 0x331AA3D6;

}  // namespace

// A rectangle from 550 to 650 on a page from 0 to 600 moves by -50. If it is larger than the page,
// the left and upper edges win and it sticks out on the right and below.
PdfPunkt wegAufSeite(const PdfRechteck& r, const PdfRechteck& seite) {
  return {std::max(seite.links - r.links, std::min(0.0, seite.rechts - r.rechts)),
          std::min(seite.oben - r.oben, std::max(0.0, seite.unten - r.unten))};
}

Aufgabe<std::optional<PlatzAufSeite>> platzAufziehen(EditorPtr e, std::string hinweis) {
  if (!co_await e->leseansicht()) co_return std::nullopt;
  const auto teil = e->teil<AnmerkungsTeil>();
  const auto platz = teil ? teil->ebene->teil<PlatzTeil>() : nullptr;
  if (!platz) co_return std::nullopt;
  const PlatzTeil::Antwort antwort = platz->fragen();
  e->meldung(hinweis.empty()
                 ? tr("Signaturplatz auf der Seite aufziehen oder antippen (Esc oder anderes Werkzeug bricht ab)")
                 : std::move(hinweis));
  const auto ort = co_await antwort;
  // The editor may have gone out of view during the wait; a place is then of no use to the caller.
  co_return e->gezeigt() ? ort : std::nullopt;
}

PlatzTeil::Antwort PlatzTeil::fragen() {
  // Whoever still waits for the last request gets its empty answer first. The new signal is made
  // after the tool is set, so that a `steuerungGeaendert` during the switch finds nothing to end.
  enden(std::nullopt);
  st.rahmenAufziehen();
  _antwort.emplace();
  return *_antwort;
}

void PlatzTeil::enden(std::optional<PlatzAufSeite> platz) {
  _zug.reset();
  // The signal is taken out before it is set, so no request is answered twice.
  if (const auto antwort = std::exchange(_antwort, std::nullopt)) antwort->setzen(std::move(platz));
}

void PlatzTeil::antworten(int seite, PdfRechteck rahmen, std::optional<PdfPunkt> tipp) {
  // For a page that no longer exists the request simply goes on waiting.
  if (seite >= ebene.editor->bearbeitung->seitenzahl()) return;
  // Answer before switching the tool: the switch may lead to `steuerungGeaendert`, which would end
  // the request empty-handed.
  enden(PlatzAufSeite{seite, ebene.editor->eintrag(seite)->kennung, rahmen, tipp});
  st.modusSetzen(Modus::hand);
}

void PlatzTeil::steuerungGeaendert() {
  const bool bleibt = st.modus == Modus::feldAnlegen && st.feldTyp == FeldTyp::unterschrift;
  if (!bleibt && !st.gehaltenJetzt()) enden(std::nullopt);
}

bool PlatzTeil::tipp(const SeitenZeiger& z) {
  if (!wartet()) return false;
  const PdfPunkt p = z.punkt;
  const FeldGroesse g = vorgabeGroesse(FeldTyp::unterschrift);
  const int drehung = int(ebene.editor->eintrag(z.seite.index)->seite->rotation());
  const PdfRechteck r = sichtRechteck(p, drehung, g.breite, g.hoehe);
  const PdfPunkt weg = wegAufSeite(r, seitenKasten(z.seite));
  antworten(z.seite.index, r.verschoben(weg.x, weg.y), p);
  return true;
}

bool PlatzTeil::ziehAnfang(const SeitenZeiger& z) {
  if (!wartet()) return false;
  _zug = Zug{z.seite.index, z.punkt, z.punkt};
  return true;
}

void PlatzTeil::ziehen(const SeitenZeiger& z) {
  if (!_zug) return;
  const PdfRechteck seite = seitenKasten(z.seite);
  _zug->bis = seite.naechster(z.punkt);
}

void PlatzTeil::ziehEnde(const SeitenZeiger& z) {
  const auto zug = std::exchange(_zug, std::nullopt);
  if (!zug || !wartet()) return;
  const PdfRechteck r = PdfRechteck::ausPunkten(zug->von, zug->bis);
  // Only a drag that is short both ways counts as a tap; a long, flat one keeps its frame.
  if (r.breite() < KLEINSTES && r.hoehe() < KLEINSTES) return (void)tipp(z);
  antworten(zug->seite, r);
}

std::optional<Zeigerform> PlatzTeil::zeigerform(const SeitenZeiger&) {
  return wartet() ? std::optional(Zeigerform::kreuz) : std::nullopt;
}

void PlatzTeil::malen(cairo_t* c, const SeitenAnsicht& s) {
  if (_zug && _zug->seite == s.index)
    rahmenMalen(c, zuBildschirm(PdfRechteck::ausPunkten(_zug->von, _zug->bis), s), AUSWAHL_FARBE, 1.5, FLAECHE);
}

}  // namespace ostrel

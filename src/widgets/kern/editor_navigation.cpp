// Moving and scaling the view, and the way back to where it stood.
#include <algorithm>
#include <cmath>

#include "data/dokument/seiten_auswahl.h"
#include "data/dokument/seiten_werkzeuge.h"
#include "grund/text.h"
#include "l10n/sprache.h"

#include "ui/eingabe_fragen.h"
#include "widgets/kern/anzeige_dokument.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {
namespace {
constexpr size_t VERLAUF = 50;
constexpr int MS = 200;
}  // namespace

// While the viewer is ready its page is kept in _seite, so there is still an answer when it is
// not. In the pages mode the first marked page wins. The clamp covers pages removed meanwhile; an
// empty document gives 0, which is no page.
int EditorKontext::seitenIndex() const {
  if (betrachter.bereit()) _seite = betrachter.aktuelleSeite().value_or(_seite);
  if (ansicht.modus == EditorModus::seiten)  // there people see no other than the marked ones
    if (const SeitenWahl markierte = gewaehlteSeiten(); !markierte.empty()) return *markierte.begin();
  return std::clamp(_seite, 0, std::max(0, bearbeitung->seitenzahl() - 1));
}

// The page clicked last counts only while the current page is still the one noted with the click
// and the clicked one is in view. With page 3 current and page 4 clicked it gives 4, until 4
// scrolls away or another page becomes current.
int EditorKontext::arbeitsSeite() const {
  const int jetzt = seitenIndex();
  const auto [seite, damals] = _geklickt;
  if (damals != jetzt || !betrachter.bereit()) return jetzt;
  const auto sichtbar = betrachter.sichtbareSeiten();
  return std::ranges::any_of(sichtbar, [&](const SeitenAnsicht& s) { return s.index == seite; }) ? seite : jetzt;
}

std::optional<int> EditorKontext::seiteMit(int64_t kennung) const {
  return ostrel::seiteMit(bearbeitung->eintraege(), kennung);
}

// Marks are held by kennung and turned into indexes at each call, so they follow their pages when
// the order changes. A mark whose page is gone is passed over.
SeitenWahl EditorKontext::gewaehlteSeiten() const {
  SeitenWahl aus;
  const SeitenListe& liste = bearbeitung->eintraege();
  for (size_t i = 0; !ansicht.gewaehlteSeiten.empty() && i < liste.size(); ++i)
    if (ansicht.gewaehlteSeiten.contains(liste[i]->kennung)) aus.insert(aus.end(), int(i));
  return aus;
}

void EditorKontext::seitenWaehlen(const SeitenWahl& seiten) {
  ansicht.gewaehlteSeiten.clear();
  for (const int i : seiten) ansicht.gewaehlteSeiten.insert(eintrag(i)->kennung);
}

// Switches to reading, waits for the display, then asks every 30 ms for about 5 seconds whether
// the viewer is ready. gezeigt() is asked again after the waits, as the editor can be closed
// meanwhile; false means closed or too late.
Aufgabe<bool> EditorKontext::leseansicht() {
  constexpr int pause = 30, geduld = 5000;
  if (gezeigt() && ansicht.modus != EditorModus::lesen) neu([this] { ansicht.modus = EditorModus::lesen; });
  co_await anzeige->abwarten();
  for (int ms = 0; gezeigt() && !betrachter.bereit() && ms < geduld; ms += pause) co_await warte(pause);
  co_return gezeigt() && betrachter.bereit();
}

// ---------------------------------------------------------------- the way back

std::optional<EditorKontext::Station> EditorKontext::hier() const {
  const auto ort = betrachter.leseort();
  // The viewer may still stand on a page the document has no longer; its index would then lie past
  // the end.
  if (!ort || ort->seite >= bearbeitung->seitenzahl()) return std::nullopt;
  return Station{eintrag(ort->seite)->kennung, *ort};
}

void EditorKontext::zuStation(const Station& s) {
  Leseort ort = s.ort;
  // The kennung finds the page even after it was moved. If it is gone, the old index serves, cut
  // to the last page: 7 in a document of 5 pages becomes 4.
  ort.seite = seiteMit(s.kennung).value_or(std::min(ort.seite, bearbeitung->seitenzahl() - 1));
  betrachter.gehZu(ort, MS);
}

bool EditorKontext::imBlick(int seite, const PdfRechteck& teil) const {
  return ansicht.modus == EditorModus::lesen && betrachter.imBlick(seite, teil);
}

void EditorKontext::ansichtMerken() {
  const auto jetzt = hier();
  if (!jetzt) return;
  // A new station ends the way forward: with three stations and _verlaufOrt at 1, the last two go
  // and the present place becomes the second. Afterwards _verlaufOrt equals the size, which means
  // that the view stands behind all stations.
  _verlauf.resize(_verlaufOrt);
  _verlauf.push_back(*jetzt);
  if (_verlauf.size() > VERLAUF) _verlauf.erase(_verlauf.begin());
  _verlaufOrt = _verlauf.size();
}

void EditorKontext::ansichtVerlaufGehen(int richtung) {
  const auto jetzt = hier();
  if (!jetzt || ansicht.modus != EditorModus::lesen) return;
  if (richtung < 0) {
    if (!ansichtDavor()) return;
    // With A and B in the list and the view at C, C is added and B shown. In the middle of the
    // list the present place is not kept.
    if (_verlaufOrt == _verlauf.size()) _verlauf.push_back(*jetzt);  // so that forward leads back here
    --_verlaufOrt;
  } else {
    if (!ansichtDanach()) return;
    ++_verlaufOrt;
  }
  zuStation(_verlauf[_verlaufOrt]);
  neu();
}

// ---------------------------------------------------------------- places

// Where the side bar covers the pages, it makes room for what was chosen in it.
void EditorKontext::schmalSchliessen() {
  if (!ansicht.breit) neu([this] { ansicht.seitenleisteGewaehlt = false; });
}

void EditorKontext::zuSeite(int index) {
  ansichtMerken();
  if (betrachter.bereit()) betrachter.gehZuSeite(index);
  geklickt(index);
  schmalSchliessen();
}

void EditorKontext::zuInhalt(InhaltsEintrag eintrag) {
  if (!eintrag.adresse.empty() && adresse) return starten(adresse(std::move(eintrag.adresse)));
  if (eintrag.schritt != 0)
    eintrag.seite = std::clamp(seitenIndex() + eintrag.schritt, 0, bearbeitung->seitenzahl() - 1);
  const PdfPagePtr seite = betrachter.seite(eintrag.seite);
  if (!betrachter.bereit() || !seite) return;
  // Only after the checks, so that an entry that leads nowhere adds no station.
  ansichtMerken();
  const bool liegt = int(seite->rotation()) % 2;
  if (liegt && eintrag.links) {  // what is above on the screen is left or right on the page
    betrachter.gehZuRechteck(eintrag.seite, {*eintrag.links - 12, 0, *eintrag.links + 12, seite->width()},
                             SeitenLage::oben);
  } else if (eintrag.oben) {
    // Both sizes are those of the page as shown, so on a page lying on its side height() is its
    // own width. The strip is 24 high around the target: 700 gives 688 to 712.
    const double breite = liegt ? seite->height() : seite->width();
    betrachter.gehZuRechteck(eintrag.seite, {0, *eintrag.oben - 12, breite, *eintrag.oben + 12}, SeitenLage::oben);
  } else {
    betrachter.gehZuSeite(eintrag.seite, SeitenLage::oben);
  }
  schmalSchliessen();
}

void EditorKontext::gehe(int index) {
  if (!betrachter.bereit()) return;
  ansichtMerken();
  betrachter.gehZuSeite(index);
}

Aufgabe<> EditorKontext::seiteWaehlen() {
  const int anzahl = bearbeitung->seitenzahl();
  if (anzahl == 0) co_return;
  if (!bearbeitung->beschriftungVon(0)) {
    const auto zahl = co_await zahlErfragen({.titel = tr("Gehe zu Seite"),
                                             .hilfe = tr("1 bis {0}", {std::to_string(anzahl)}),
                                             .vorgabe = seitenIndex() + 1,
                                             .min = 1,
                                             .max = double(anzahl),
                                             .nachkomma = 0});
    if (zahl && gezeigt()) gehe(int(*zahl) - 1);
    co_return;
  }
  const int jetzt = seitenIndex();  // pages that were put in may have no label
  const auto antwort = co_await ostrel::textErfragen(
      tr("Gehe zu Seite"), bearbeitung->beschriftungVon(jetzt).value_or(std::to_string(jetzt + 1)), false);
  if (!antwort || !gezeigt() || !betrachter.bereit()) co_return;
  Beschriftungen namen;
  for (int i = 0; i < bearbeitung->seitenzahl(); ++i) namen.push_back(bearbeitung->beschriftungVon(i));
  if (const auto seite = seiteZuEingabe(*antwort, namen)) {
    gehe(*seite);
  } else {
    meldung(tr("Seite „{0}“ gibt es nicht", {getrimmt(*antwort)}));
  }
}

// ---------------------------------------------------------------- zoom

void EditorKontext::zoom(int richtung) {
  if (!betrachter.bereit() || ansicht.modus != EditorModus::lesen) return;
  const BetrachterSteuerung& b = zweiter.hatFokus() ? zweiter : betrachter;
  if (richtung == 0) return b.gehZuSeite(b.aktuelleSeite().value_or(seitenIndex()), SeitenLage::ganz);
  b.zoomSchritt(richtung);
}

void EditorKontext::zoomAuf(std::string_view art) {
  if (!betrachter.bereit() || ansicht.modus != EditorModus::lesen) return;
  if (art == "inhalt") return starten(zoomAufInhalt(), shared_from_this());
  const BetrachterSteuerung& b = zweiter.hatFokus() ? zweiter : betrachter;
  art == "breite" ? b.einpassen(Passung::breite) : b.zoomen(echteGroesse);
}

Aufgabe<> EditorKontext::zoomAufInhalt() {
  const int index = seitenIndex();
  if (index >= bearbeitung->seitenzahl()) co_return;
  std::optional<PdfRechteck> rahmen;
  try {
    // at() throws when there are fewer finished pages than the index needs; that too ends in the
    // whole page.
    rahmen = co_await inhaltsRahmen((co_await anzeige->fertigeSeiten()).at(size_t(index)), 4);
  } catch (const std::exception&) {  // then the whole page
  }
  if (!gezeigt() || !betrachter.bereit()) co_return;
  if (!rahmen) co_return zoom(0);
  Rechteck r = betrachter.dokumentRechteck(index, *rahmen);
  if (r.b <= 0 && r.h <= 0) co_return;
  ansichtMerken();
  const Punkt mitte{r.x + r.b / 2, r.y + r.h / 2};
  // Fitting a hairline would ask for a huge scale. So each side gets at least 4 around the same
  // middle: a height of 1 starting at 100 becomes 98.5 to 102.5.
  r.b = std::max(4.0, r.b), r.h = std::max(4.0, r.h);
  r.x = mitte.x - r.b / 2, r.y = mitte.y - r.h / 2;
  betrachter.setzen(betrachter.ansichtFuer(r, 8), MS);
}

}  // namespace ostrel

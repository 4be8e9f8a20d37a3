// Taps: what they mean depends on the mode, the tool, and what lies there.
#include <algorithm>

#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/treffer.h"
#include "data/plattform/protokoll.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/zustand.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/anmerkungsebene/felder.h"

namespace ostrel {

// Runs a task nobody waits for, so whatever it throws has to end here, as a message. The lambda
// captures nothing on purpose: its object is gone after this call, while its parameters live on in
// the coroutine's frame. Lambdas given to this method must do the same and take what they need as
// parameters.
void AnmerkungsEbene::Innen::los(Aufgabe<> arbeit) {
  starten(
      [](Innen& i, Aufgabe<> a) -> Aufgabe<> {
        try {
          co_await a;
        } catch (...) {
          i.entwurf.reset();
          i.e.bewegt();
          i.e.editor->meldung(tr("Fehler: {0}", {fehlerText()}), {.fehler = true});
        }
      }(*this, std::move(arbeit)),
      e.shared_from_this());
}

// The parts of the layer are asked first, in their order, and the first that returns true ends the
// tap; the mode counts only after that. The loop walks a copy of the list, so a part may add or
// remove parts while it handles the tap.
void AnmerkungsEbene::Innen::tippen(const SeitenZeiger& z) {
  for (const auto& t : std::vector(e._teile))
    if (t->tipp(z)) return;
  const int seite = z.seite.index;
  switch (st.modus) {
    case Modus::hand:
    case Modus::radierer:
      return;
    case Modus::zeichnen:
      return werkzeugTipp(z);
    case Modus::auswahl:
      return auswahlTipp(z);
    case Modus::formular:
      if (const FormFeldPtr feld = e.feldBei(seite, z.punkt)) e.feldTippen(seite, feld);
      return;
    case Modus::feldAnlegen:
      return feldTipp(z);
    case Modus::textBearbeiten:
      if (e.haken.text) los(e.haken.text(seite, z.punkt));
      return;
    case Modus::textHinzufuegen:
      for (const auto& t : std::vector(e._teile))
        if (t->beginnen(z)) return;
  }
}

void AnmerkungsEbene::feldTippen(int seite, const FormFeldPtr& feld) {
  // Buttons are exempt from the right to fill in. For other fields this check has to come before
  // the parts and the hook, since either may start an entry.
  if (feld->typ != FeldTyp::schaltflaeche && !editor->bearbeitung->rechte().darfAusfuellen())
    return editor->meldung(tr("Die Berechtigungen dieses PDFs erlauben keine Änderungen"));
  // A part that edits the field in place wins over the hook.
  for (const auto& t : std::vector(_teile))
    if (t->feldTippen(seite, feld)) return;
  if (haken.feld) _i->los(haken.feld(seite, feld));
}

// ---------------------------------------------------------------- selecting

void AnmerkungsEbene::Innen::auswahlTipp(const SeitenZeiger& z) {
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  const AnmerkungPtr t = e.treffer(seite, p);
  // With the key for multiple selection held, a tap that misses keeps what is selected so far.
  if (!t && e.mehrfachTaste() && st.auswahl) return;
  if (t && st.mehrfachKlick({t, seite}, e.mehrfachTaste())) return;
  if (!t) {
    // Nothing of our own was hit: now annotations of other programs come first, then form fields,
    // then the empty page.
    if (const FremdeAnmerkungPtr f = e.fremdeBei(seite, p)) {
      st.imWerkzeugAuswaehlen({});
      if (e.haken.fremde) los(e.haken.fremde(seite, f));
    } else if (const FormFeldPtr feld = e.feldBei(seite, p); feld && tippbar(*feld)) {  // its words would go nowhere
      // The mode changes before the field is tapped, so the field opens in hand mode and not while
      // selecting.
      st.modusSetzen(Modus::hand);
      e.feldTippen(seite, feld);
    } else if (st.auswahlDurchAntippen) {
      st.modusSetzen(Modus::hand);
    } else {
      st.imWerkzeugAuswaehlen({});
    }
    return;
  }
  const bool doppelt = e.doppelTipp(t);
  if (doppelt && e.bearbeiten(seite, t)) return;
  // Reached only if bearbeiten declined, so an attachment opens with the second tap and is merely
  // selected with the first.
  if (doppelt && t->art == AnmerkungsArt::anhang && e.haken.verweis) return los(e.haken.verweis(seite, t));
  st.imWerkzeugAuswaehlen({{t, seite}});
  // This comes after the selection, so the note is selected even if the question is cancelled. An
  // open window for the note already offers its text, hence no second place to type.
  if (t->art == AnmerkungsArt::notiz && !t->gesperrt && e.aenderbar() && !st.fensterOffenFuer(t))
    los([](Innen& i, int s, AnmerkungPtr a) -> Aufgabe<> {
      const auto antwort = co_await i.e.editor->textErfragen(tr("Notiz"), a->text);
      if (antwort) i.e.textAendern(s, a, *antwort);
    }(*this, seite, t));
}

// What a plain tap does where nothing is being selected. True: there was something.
bool AnmerkungsEbene::Innen::anmerkungAntippen(const SeitenZeiger& z) {
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  const AnmerkungPtr t = e.treffer(seite, p);
  if (!t) {
    // Markings of other programs react to the first tap in every mode that gets here. Their texts
    // are looked for in hand mode only and need a double tap; until then false is returned and the
    // tap remains free for others.
    const FremdeAnmerkungPtr markierung = e.fremdeBei(seite, p, Fremde::markierungen);
    // All else of other programs opens with the second click: what lies below it gets the first.
    const FremdeAnmerkungPtr f =
        markierung || st.modus != Modus::hand ? markierung : e.fremdeBei(seite, p, Fremde::texte);
    if (!f || !e.haken.fremde || (!markierung && !e.doppelTipp(f))) return false;
    los(e.haken.fremde(seite, f));
    return true;
  }
  if (st.mehrfachKlick({t, seite}, e.mehrfachTaste())) return true;
  // Links and sounds open with one tap, so they are never tested for a double one. Outside hand
  // mode they fall through and are treated like any other annotation.
  const bool verweis = t->art == AnmerkungsArt::link || t->art == AnmerkungsArt::ton;
  const bool doppelt = !verweis && e.doppelTipp(t);
  if (e.haken.verweis && ((verweis && st.modus == Modus::hand) || (doppelt && t->art == AnmerkungsArt::anhang))) {
    los(e.haken.verweis(seite, t));
    return true;
  }
  if (doppelt && e.bearbeiten(seite, t)) return true;
  if (t->art == AnmerkungsArt::notiz) {
    st.fensterOeffnen({t, seite});
  } else {
    st.anmerkungAntippen({t, seite});
  }
  return true;
}

// ---------------------------------------------------------------- drawing

namespace {

// Of a measured room only its value: people write into the room. So they do into the frame of a stamp.
bool nimmtText(const Anmerkung& a, PdfPunkt p) {
  if (a.gesperrt || a.art == AnmerkungsArt::stempel || a.art == AnmerkungsArt::zaehlen) return false;
  // A distance of zero or less means inside the label. Other kinds take text if they can hold any
  // and the point is not below what is written.
  return istMessung(a.art) ? abstandZurBeschriftung(a, p) <= 0 : hatText(a.art) && !unterDemText(a, p);
}

// Rooms are often measured after something was written there, and their colour hides nothing.
AnmerkungPtr durchFlaechen(const std::vector<AnmerkungPtr>& alle, PdfPunkt p) {
  // From the end of the list, so that of several hits the one painted last wins.
  for (auto a = alle.rbegin(); a != alle.rend(); ++a)
    if ((*a)->art != AnmerkungsArt::flaeche && abstandZu(**a, p) <= IM_LEEREN) return *a;
  return nullptr;
}

}  // namespace

// A printed cell has one row: who taps the foot of the word in it corrects that word.
bool AnmerkungsEbene::Innen::inSeinerZeile(int seite, const Anmerkung& a, PdfPunkt p) {
  // Both are shares of the annotation's own font size. At size 10 the offset is 2.7 and the
  // tolerance 3: a point at -4 along the downward axis from the corner, with `unter` = 2, gives -4
  // + 2 + 2.7 = 0.7 and belongs to the row. At -8 it is -3.3, which is too far.
  constexpr double FUSS = 0.27, GLEICH = 0.3;  // font sizes
  // Text that is turned differently from the page's text has no printed row to share.
  if (a.art != AnmerkungsArt::text || a.gesperrt || a.drehung != e.textDrehung(seite)) return false;
  const auto zeile = e.schreibzeileBei(seite, p, st.groesse);
  if (!zeile) return false;
  const PdfPunkt unten = sichtAchsen(a.drehung).y, ecke = rahmenPunkt(a.textRechteck(), a.drehung, 1, 1);
  const double weg = skalar(p - ecke, unten) + zeile->unter + FUSS * a.schriftgroesse;
  return std::fabs(weg) < GLEICH * a.schriftgroesse;
}

// A tap while a drawing tool is chosen either starts something new, places something, or falls
// back to selecting what lies there. Which one depends first on the tool, then on what was hit.
void AnmerkungsEbene::Innen::werkzeugTipp(const SeitenZeiger& z) {
  if (!st.werkzeug) return;
  const AnmerkungsArt art = *st.werkzeug;
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  const bool exklusiv = e.exklusivJetzt();
  // In exclusive mode existing annotations count as not there, so the text tools start a new one
  // even on top of another.
  AnmerkungPtr t = exklusiv ? nullptr : e.treffer(seite, p);
  const auto neu = [&] {
    if (!e.aenderbar()) return;
    // The old selection goes before a part begins, since the part may select what it creates.
    if (st.auswahl) st.imWerkzeugAuswaehlen({});
    for (const auto& teil : std::vector(e._teile))
      if (teil->beginnen(z)) return;
  };
  const auto waehlen = [&] {
    if (e.doppelTipp(t) && e.bearbeiten(seite, t)) return;
    st.imWerkzeugAuswaehlen({{t, seite}});
  };

  switch (art) {
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:  // a dot, as on paper
      if (e.aenderbar()) e.hinzufuegen(seite, e.neue(seite, {p}));
      return;
    case AnmerkungsArt::text:
    case AnmerkungsArt::textkasten:
    case AnmerkungsArt::legende:
      // A tap inside a measured area but off its label looks through the area for something that
      // was written there. If nothing is found, `t` is null and a new text begins.
      if (t && t->art == AnmerkungsArt::flaeche && !nimmtText(*t, p)) t = durchFlaechen(liste(seite).anmerkungen, p);
      if (!t || !(nimmtText(*t, p) || inSeinerZeile(seite, *t, p))) return neu();
      // Measurements are opened for editing at the first tap, and selected only if that is
      // declined. Other texts are selected first and opened by a double tap.
      if (!istMessung(t->art) || !e.bearbeiten(seite, t)) waehlen();  // keys would go nowhere
      return;
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::wolke:
      return neu();
    default:
      if (perPunkte(art)) return neu();
      if (perTipp(art)) return platzieren(z, art);
  }
  // What is left are tools for which a tap just picks existing things, and in exclusive mode there
  // is nothing to pick.
  if (exklusiv) return;
  // Notes open their window whatever the tool. Other annotations are selected directly if the tool
  // also selects what it has drawn.
  if (!nachZeichnenAusgewaehlt(art) || (t && t->art == AnmerkungsArt::notiz)) {
    anmerkungAntippen(z);
  } else if (t) {
    waehlen();
  } else if (st.auswahl) {
    st.imWerkzeugAuswaehlen({});
  } else {
    anmerkungAntippen(z);
  }
}

void AnmerkungsEbene::Innen::platzieren(const SeitenZeiger& z, AnmerkungsArt art) {
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  // Checked before any question or file is taken, so nobody types a text that could not be added.
  if (!e.aenderbar()) return;
  if (art == AnmerkungsArt::einfuegen) {
    e.zeichenDa(seite);  // there when the text has been typed
    return los([](Innen& i, int s, PdfPunkt ort) -> Aufgabe<> {
      const auto text = co_await i.e.editor->textErfragen(tr("Einzufügender Text"));
      // Blank input counts as cancelled. Otherwise only the space at the end is cut; leading space
      // may be part of the insertion.
      if (!text || getrimmt(*text).empty()) co_return;
      // Asked for again after the wait and not kept from before it. Without characters, or without
      // one near the point, the mark stays unrotated (0); otherwise it follows the reading
      // direction of the nearest one.
      const SeitenZeichen* z = i.e.zeichenDa(s);
      const auto daneben = z ? naechstesZeichen(*z, ort) : std::nullopt;
      i.e.hinzufuegen(s, neueAnmerkung({.art = AnmerkungsArt::einfuegen,
                                        .punkte = {ort},
                                        .farbe = i.st.farbe,
                                        .breite = 2,
                                        .text = ohneLeerraumAmEnde(*text),
                                        .schriftgroesse = i.st.groesse,
                                        .drehung = daneben ? leseDrehung(*z, *daneben, *daneben + 1) : 0}));
    }(*this, seite, p));
  }
  if (art == AnmerkungsArt::notiz) {
    const AnmerkungPtr da = e.hinzufuegen(
        seite, neueAnmerkung({.art = art, .punkte = {p}, .farbe = st.markerFarbe, .breite = 2, .symbol = st.symbol}));
    // Returning here leaves the tool active, so several notes can be set one after the other,
    // unlike the kinds below.
    if (da) st.fensterOeffnen({da, seite}, true, true);
    return;
  }
  AnmerkungPtr neu;
  if (art == AnmerkungsArt::anhang) {
    const auto datei = st.anhangNehmen();
    // Without a waiting file the tap places nothing.
    if (!datei) return;
    neu = neueAnmerkung(
        {.art = art, .punkte = {p}, .farbe = 0xFF1565C0, .breite = 2, .text = datei->name, .datei = datei->bytes});
  } else {
    neu = e.platziert(art, seite, p);
  }
  if (!neu) return;
  e.editor->meldungSchliessen();  // it said where to tap
  // From here on `da` counts and not `neu`: it is what the page really holds, and null if adding
  // failed.
  const AnmerkungPtr da = e.hinzufuegen(seite, neu);
  if (!da) return;
  if (st.stempel && (art == AnmerkungsArt::stempel || art == AnmerkungsArt::bild))
    st.stempelNameMerken(da, *st.stempel);
  // Leaving the drawing mode makes the next tap select instead of placing a second one.
  st.modusSetzen(Modus::auswahl);
  st.imWerkzeugAuswaehlen({{da, seite}});
}

// ---------------------------------------------------------------- form fields

void AnmerkungsEbene::Innen::feldTipp(const SeitenZeiger& z) {
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  if (const FormFeldPtr f = e.feldBei(seite, p)) {
    // With Shift or Ctrl the tap only changes which fields are selected and opens nothing.
    if (e.umschalt() || e.strg()) return st.feldAuswahlUmschalten(f);
    if (e.haken.feld) los(e.haken.feld(seite, f));
  } else if (st.feldTyp && e.haken.feldAnlegen) {
    const FeldGroesse g = vorgabeGroesse(*st.feldTyp);
    // The page's rotation goes into the rectangle, so that the default width and height hold as
    // seen on the screen.
    const int drehung = int(e.editor->eintrag(seite)->seite->rotation());
    los(e.haken.feldAnlegen(seite, *st.feldTyp, sichtRechteck(p, drehung, g.breite, g.hoehe)));
  }
}

// ---------------------------------------------------------------- requests of others

void AnmerkungsEbene::Innen::anfragenErfuellen() {
  // A request for a page that does not exist yet, or made before the viewer is ready, stays stored
  // for a later call.
  const auto offen = [&](int seite) {
    return e.editor->betrachter.bereit() && seite < e.editor->bearbeitung->seitenzahl();
  };
  if (st.tippAnfrage && offen(st.tippAnfrage->seite)) {
    // The exchange empties the request at once, so a second call before the next frame cannot
    // carry it out twice. The layer is held weakly, as it may be closed by then.
    nachBild([ich = e.weak_from_this(), a = *std::exchange(st.tippAnfrage, std::nullopt)] {
      const auto ebene = ich.lock();
      const auto ansicht = ebene && ebene->editor->gezeigt() ? ebene->ansicht(a.seite) : std::nullopt;
      if (!ansicht) return;
      SeitenZeiger z;
      z.seite = *ansicht;
      z.punkt = {a.punkt.x, a.punkt.y};
      z.ort = ansicht->zuBild(z.punkt);
      // Keys held from earlier must not turn this tap into a multiple selection.
      ebene->_mods = 0;
      ebene->_i->tippen(z);
      // If the tap left the drawing mode on, it is ended here: a request is good for one tap.
      if (ebene->steuerung->modus == Modus::zeichnen) ebene->steuerung->modusSetzen(Modus::hand);
    });
  }
}

}  // namespace ostrel

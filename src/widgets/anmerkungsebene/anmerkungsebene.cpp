/*
 * Finds, changes and removes the annotations and form fields on the pages of an editor, and ties
 * them to selection, keys and undo. Hit tests on own annotations use a list per page of what is
 * visible now, rebuilt when the page, its layers or the filter change. Changes go through
 * editor->aendern() with new copies, after which AnmerkungsTeil::geaendert() leads the selection
 * to the successors. Cancelling and undo go to a running drag first, then to the layer's parts in
 * order until one takes them. beginnen() registers for keys and pictures, and enden() must take
 * that back.
 */
#include "widgets/anmerkungsebene/anmerkungsebene.h"

#include <algorithm>
#include <limits>

#include "data/dokument/link_seiten.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/link_ziel.h"
#include "data/modell/anmerkungen/stempel_makros.h"
#include "data/modell/anmerkungen/treffer.h"
#include "data/plattform/einstellungen.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/anmerkungsebene/raster.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr int DOPPELT_MS = 500;

void zielUnmoeglich(EditorKontext& e) {
  e.meldung(tr("Links führen nur zu Webadressen, E-Mail-Adressen und Seiten"), {.fehler = true});
}

template <class T>
bool enthaelt(const std::vector<T>& liste, const T& wert) {
  return std::find(liste.begin(), liste.end(), wert) != liste.end();
}

// A replacement is a strike-out beside a mark that has the new text.
FremdeAnmerkungPtr mitText(const std::vector<FremdeAnmerkungPtr>& alle, const FremdeAnmerkungPtr& f) {
  // A mark with text of its own speaks for itself, and so does one outside a group.
  if (!f->text.empty() || f->gruppe.empty()) return f;
  // The main mark of a group is the one whose name the others carry. If it was removed, the mark
  // that was hit is used after all.
  const auto haupt = std::ranges::find_if(alle, [&](const auto& x) { return !x->entfernt && x->name == f->gruppe; });
  return haupt == alle.end() ? f : *haupt;
}

}  // namespace

// Totals of the form's own scripts are closed to people, but nobody else fills them in here.
bool ausfuellbar(const FormFeld& f) {
  // A read-only field counts here only if its value comes from a calculation of the form. A button
  // counts only if it has an action.
  if ((f.nurLesen && !f.fremdeRechnung) || f.typ == FeldTyp::unbekannt) return false;
  return f.typ != FeldTyp::schaltflaeche || !f.aktion.empty();
}

// Wider than ausfuellbar(): a button without an action can be tapped too, unless it is read-only.
bool antippbar(const FormFeld& f) { return ausfuellbar(f) || (f.typ == FeldTyp::schaltflaeche && !f.nurLesen); }

AnmerkungsEbene::AnmerkungsEbene(EditorPtr e, std::shared_ptr<AnmerkungsSteuerung> st)
    : editor(std::move(e)), steuerung(std::move(st)), _i(std::make_unique<Innen>(*this)) {}
AnmerkungsEbene::~AnmerkungsEbene() = default;

void AnmerkungsEbene::beginnen() {
  _teile = ebenenTeile(*this);
  // vorrat is emptied before painting, or what was kept from before the pictures changed would be
  // drawn again.
  _i->bilderAbo = BildSpeicher::instanz().hoeren([this] {
    _i->vorrat.leeren();
    editor->betrachter.neuMalen();
  });
  // Only an opened menu uses up the key. Modifier keys are noted and passed on, so that others
  // still get them.
  _i->tastenNr = Tastatur::instanz().anmelden([this](const Taste& t) {
    if (t.unten && (t.wert == taste::menue || t.ist("Umschalt+F10")) && _i->auswahlMenue()) return true;
    // The right key of each pair has the code after the left one, which l + 1 covers below.
    constexpr unsigned links[] = {taste::umschaltLinks, taste::strgLinks, taste::altLinks};
    const bool umschalter =
        std::any_of(std::begin(links), std::end(links), [&](unsigned l) { return t.wert == l || t.wert == l + 1; });
    if (!umschalter) return false;
    _mods = Tastatur::instanz().mods();
    // Runs over a copy, so the loop holds even if a part changes the list while it reacts.
    for (const auto& teil : std::vector(_teile)) teil->tastenGeaendert();
    if (_i->letzter && _i->zug != Innen::Zug::keiner) {  // the drag takes the new key at once
      // No pointer movement comes with a key, so the last known position is played again with the
      // new modifiers.
      SeitenZeiger z = *_i->letzter;
      z.mods = _mods;
      ziehen(z);
    }
    return false;
  });
}

// The key and picture callbacks hold this layer, so they are ended before its parts go.
void AnmerkungsEbene::enden() {
  Tastatur::instanz().abmelden(_i->tastenNr);
  _i->bilderAbo.reset();
  _i->zugWeg();
  haken = {};
  _teile.clear();
}

// The menu key opens the menu of what is selected, as a click on it would.
bool AnmerkungsEbene::Innen::auswahlMenue() {
  const BetrachterSteuerung& b = e.editor->betrachter;
  if (!st.auswahl || !b.hatFokus()) return false;
  const auto& [a, seite] = *st.auswahl;
  const PdfRechteck r = a->umriss();
  // Places to try in turn: the middle, the middle of the upper edge, then the annotation's own
  // points. An empty frame, for example, may not be hit in its middle but on its edge.
  std::vector<PdfPunkt> orte{r.mitte(), {r.mitte().x, r.oben}};
  orte.insert(orte.end(), a->punkte.begin(), a->punkte.end());
  for (const PdfPunkt p : orte) {
    // A place counts only if a click there would meet this very annotation, not another one above
    // it, and if it is in view.
    if (e.treffer(seite, p) != a || !b.imBlick(seite, {p.x, p.y, p.x, p.y})) continue;
    b.kontextmenue(*b.fensterPunkt({seite, p}));
    return true;
  }
  return false;
}

// ---------------------------------------------------------------- what lies on a page

const AnmerkungsEbene::Innen::Liste& AnmerkungsEbene::Innen::liste(int seite) {
  // Gives a page out of range something to refer to, since the result is a reference.
  static const Liste leer;
  const PdfBearbeitung& b = *e.editor->bearbeitung;
  if (seite < 0 || seite >= b.seitenzahl()) return leer;
  const SeitenEintragPtr& eintrag = b.eintraege()[size_t(seite)];
  const bool aus = e.editor->ansicht.kommentareAus;
  Liste& l = listen[seite];
  // The list is good while all four things it was made from are the same. The page is compared as
  // an object, which relies on a changed page getting a new entry.
  if (l.eintrag == eintrag && l.ebenen == b.staende().ebenen && l.aus == aus && l.filter == st.anzeige) return l;

  Liste neu{eintrag, st.anzeige, b.staende().ebenen, aus, {}, {}, {}, ++letzterStand};
  const auto ebeneSichtbar = [&](const std::string& name) { return b.ebeneSichtbar(name); };
  for (const AnmerkungPtr& a : eintrag->anmerkungen) {
    if (aus || !st.anzeige.sichtbar(*a, ebeneSichtbar)) continue;
    // Outlines of annotations that stayed are taken over from the old list, so one replaced among
    // 500 costs one new outline. The old list must therefore remain whole until the new one is
    // finished.
    const auto alt = l.orte.find(a.get());
    // The size before the push is the place the annotation gets, which keeps orte, anmerkungen and
    // umrisse in step.
    neu.orte.try_emplace(a.get(), neu.anmerkungen.size());
    neu.anmerkungen.push_back(a);
    neu.umrisse.push_back(alt == l.orte.end() ? a->umriss() : l.umrisse[alt->second]);
  }
  l = std::move(neu);
  return l;
}

const std::vector<AnmerkungPtr>& AnmerkungsEbene::anmerkungen(int seite) const { return _i->liste(seite).anmerkungen; }
// Asks for this very object; an equal copy or a replaced predecessor does not count.
bool AnmerkungsEbene::gezeigt(int seite, const AnmerkungPtr& a) const {
  return _i->liste(seite).orte.contains(a.get());
}

std::vector<FremdeAnmerkungPtr> AnmerkungsEbene::fremde(int seite) const {
  const PdfBearbeitung& b = *editor->bearbeitung;
  if (seite < 0 || seite >= b.seitenzahl() || editor->ansicht.kommentareAus) return {};
  return b.eintraege()[size_t(seite)]->fremde;
}

// Hidden fields are left out except while fields are being laid out, when they must be reachable
// too.
std::vector<FormFeldPtr> AnmerkungsEbene::felder(int seite) const {
  const PdfBearbeitung& b = *editor->bearbeitung;
  if (seite < 0 || seite >= b.seitenzahl()) return {};
  std::vector<FormFeldPtr> aus = b.eintraege()[size_t(seite)]->felder;
  if (steuerung->modus != Modus::feldAnlegen) std::erase_if(aus, [](const FormFeldPtr& f) { return !f->zuSehen(); });
  return aus;
}

// How far beside a thing a click still meets it, in points. It is 0 while something new is drawn
// or placed, so that one can begin close to what is there. The reach is fixed in pixels, so it
// shrinks on the page as the zoom grows: with two pixels to a point, 4 pixels are 2 points.
// Without a view of the page the number is used unconverted.
double AnmerkungsEbene::reichweite(int seite) const {
  const Modus m = steuerung->modus;
  if (m == Modus::zeichnen || m == Modus::feldAnlegen || m == Modus::textHinzufuegen) return 0;
  const double pixel = reicht(4, 14);
  const auto s = ansicht(seite);
  return s ? inPunkten(*s, pixel) : pixel;
}

AnmerkungPtr AnmerkungsEbene::treffer(int seite, PdfPunkt p) const {
  const Innen::Liste& l = _i->liste(seite);
  const double weite = reichweite(seite);
  // An infinite distance takes an annotation out of the choice without the exact reckoning.
  const auto i = unterZeiger(l.anmerkungen.size(), weite, [&](size_t n) {
    // Reckoning is dear, and most are far away. Shapes paint a little beyond their outline.
    const bool nah = l.umrisse[n].erweitert(weite + 2).enthaelt(p);
    return nah ? abstandZu(*l.anmerkungen[n], p) : std::numeric_limits<double>::infinity();
  });
  return i ? l.anmerkungen[*i] : nullptr;
}

FremdeAnmerkungPtr AnmerkungsEbene::fremdeBei(int seite, PdfPunkt p, Fremde nur) const {
  // PDFium's numbers; the other two markups are between them.
  constexpr int notiz = 1, freitext = 3, hervorheben = 9, durchstreichen = 12, einfuegen = 14, anhang = 17;
  const auto gesucht = [&](int typ) {
    // Highlights and the other text markups pass whatever is asked for. Notes, free text,
    // insertions and attachments need at least Fremde::texte, and the remaining kinds only pass
    // with Fremde::alle.
    if (nur == Fremde::alle || (typ >= hervorheben && typ <= durchstreichen)) return true;
    return nur == Fremde::texte && (typ == notiz || typ == freitext || typ == einfuegen || typ == anhang);
  };
  const auto alle = fremde(seite);
  const auto i = unterZeiger(alle.size(), reichweite(seite), [&](size_t n) {
    const FremdeAnmerkungPtr& f = alle[n];
    if (f->entfernt || !gesucht(f->typ)) return std::numeric_limits<double>::infinity();
    const PdfRechteck& r = f->rechteck;
    // Icons of notes stay upright on turned pages, from their upper left corner on. Some files give them no width.
    constexpr double symbol = 20;
    // A note is hit anywhere in a square of at least 20 points from its upper left corner, turned
    // along with the view, so one with no width can still be clicked.
    const bool imSymbol = f->typ == notiz && sichtRechteck({r.links, r.oben}, textDrehung(seite),
                                                           std::max(r.breite(), symbol), std::max(r.hoehe(), symbol))
                                                 .enthaelt(p);
    return imSymbol ? 0 : f->abstandZu(p);
  });
  // What is returned may be another mark than the one hit: a strike-out without text leads to the
  // one that has the new text.
  return i ? mitText(alle, alle[*i]) : nullptr;
}

FormFeldPtr AnmerkungsEbene::feldBei(int seite, PdfPunkt p) const {
  const auto alle = felder(seite);
  // Where one field ends, the next can begin.
  const auto s = steuerung->modus == Modus::feldAnlegen ? ansicht(seite) : std::nullopt;
  const double pixel = s ? inPunkten(*s, 1) : 0;
  const auto i = unterZeiger(alle.size(), reichweite(seite), [&](size_t n) {
    const PdfRechteck& r = alle[n]->rechteck;
    // Laying out fields shrinks each by a pixel, but by no more than an eighth of its shorter
    // side, so the edge between neighbours stays free. With a pixel of 3 points, a field 16 high
    // loses 2 on each side. In other modes nothing is taken off. Inside the rectangle the distance
    // is 0.
    return abstand(p, r.erweitert(-std::min(pixel, std::min(r.breite(), r.hoehe()) / 8)).naechster(p));
  });
  return i ? alle[*i] : nullptr;
}

// ---------------------------------------------------------------- changes

bool AnmerkungsEbene::aenderbar() const {
  return editor->gezeigt() && !editor->imUmbau() && editor->bearbeitung->rechte().kommentieren;
}

bool AnmerkungsEbene::darfAusfuellen() const {
  return editor->gezeigt() && !editor->imUmbau() && editor->bearbeitung->rechte().darfAusfuellen();
}

// Returns what really lies on the page, which can be a copy with author and value added; the
// caller has to go on with that one. Nothing comes back when the change is not allowed or the page
// has gone.
AnmerkungPtr AnmerkungsEbene::hinzufuegen(int seite, AnmerkungPtr a) {
  if (!aenderbar() || seite >= editor->bearbeitung->seitenzahl()) return nullptr;
  if (const std::string& autor = Einstellungen::instanz().autor; a->autor.empty() && !autor.empty())
    a = a->kopie([&](AnmerkungsDaten& k) { k.autor = autor; });
  a = mitWertAufSeite(a, sichtVon(*editor->eintrag(seite)->seite));
  editor->aendern([&] { editor->bearbeitung->anmerkungHinzufuegen(seite, a); });
  sichtbarMachen(seite, a);
  return a;
}

// What was just added must not be invisible. Comments are switched on first, and the filter is
// given up only if that was not enough; the choice about hidden layers is kept.
void AnmerkungsEbene::sichtbarMachen(int seite, const AnmerkungPtr& a) {
  if (gezeigt(seite, a)) return;
  if (editor->ansicht.kommentareAus) editor->kommentareSetzen(false);
  if (!gezeigt(seite, a))
    steuerung->anzeigeSetzen({.ausAusgeblendetenEbenen = steuerung->anzeige.ausAusgeblendetenEbenen});
}

// Does nothing if alt no longer lies on the page, for example because undo replaced it while a
// text was being typed.
void AnmerkungsEbene::aendern(int seite, const AnmerkungPtr& alt, const AnmerkungPtr& neu) {
  if (alt == neu || !aenderbar() || seite >= editor->bearbeitung->seitenzahl() ||
      !enthaelt(editor->eintrag(seite)->anmerkungen, alt))
    return;
  editor->aendern([&] {
    editor->bearbeitung->anmerkungErsetzen(seite, alt, neu);
    // Inside the change, so that steuerung already knows the successor when the change is over.
    steuerung->nachziehen(alt, neu);
  });
}

// Input for a link may name a page and is first translated with the document's numbering. Unusable
// input changes nothing, and only a link with something typed gets a message. The same text again
// makes no change.
void AnmerkungsEbene::textAendern(int seite, const AnmerkungPtr& a, const std::string& eingabe) {
  const auto text =
      textAusEingabe(*a, a->art == AnmerkungsArt::link ? mitBlattnummer(*editor->bearbeitung, eingabe) : eingabe);
  if (!text && a->art == AnmerkungsArt::link && !getrimmt(eingabe).empty()) zielUnmoeglich(*editor);
  if (text && *text != a->text) aendern(seite, a, mitNeuemText(seite, *a, *text));
}

// Only an annotation that has a comment beside its value keeps the two apart; for others the input
// is the text itself.
void AnmerkungsEbene::kommentarAendern(int seite, const AnmerkungPtr& a, const std::string& eingabe) {
  if (!kommentarNebenWert(*a)) return textAendern(seite, a, eingabe);
  aendern(seite, a, a->kopie([&](AnmerkungsDaten& k) { k.messKommentar = ohneLeerraumAmEnde(eingabe); }));
}

void AnmerkungsEbene::entfernen(int seite, const AnmerkungPtr& a) {
  if (aenderbar()) editor->aendern([&] { editor->bearbeitung->anmerkungEntfernen(seite, a); });
}

// Each entry pairs an annotation with what the eraser left of it. The pieces take its place in the
// order, so nothing moves to the front: A, B, C with B cut in two becomes A, B1, B2, C. No pieces
// means it is gone. The whole page is set in one change.
void AnmerkungsEbene::radieren(int seite, const Radiert& stuecke) {
  if (stuecke.empty() || !aenderbar()) return;
  std::vector<AnmerkungPtr> neu;
  for (const AnmerkungPtr& a : editor->eintrag(seite)->anmerkungen) {
    const auto it = std::find_if(stuecke.begin(), stuecke.end(), [&](const auto& s) { return s.first == a; });
    if (it == stuecke.end()) {
      neu.push_back(a);
    } else {
      neu.insert(neu.end(), it->second.begin(), it->second.end());
    }
  }
  editor->aendern([&] { editor->bearbeitung->anmerkungenAendern(seite, std::move(neu)); });
}

// ---------------------------------------------------------------- state

bool AnmerkungsEbene::exklusivJetzt() const {
  // Holding Shift while drawing has the effect of the option for as long as it is down.
  return steuerung->werkzeugExklusiv() || (steuerung->modus == Modus::zeichnen && umschalt());
}

bool AnmerkungsEbene::offen() const {
  return std::any_of(_teile.begin(), _teile.end(), [](const auto& t) { return t->offen(); });
}

// Two taps count as double if they meet the same object within the time limit. A double tap is
// forgotten at once, so a third tap begins anew: at 0, 200 and 400 ms with a limit of 500, only
// the second is double.
bool AnmerkungsEbene::doppelTipp(const std::shared_ptr<const void>& a) {
  const double jetzt = Schleife::instanz().jetzt();
  const bool doppelt = a == _i->angetippt && jetzt - _i->tippZeit < Fenster::doppelklickMs(DOPPELT_MS);
  _i->angetippt = doppelt ? nullptr : a;
  _i->tippZeit = jetzt;
  return doppelt;
}

// The parts are asked in their order, and the first that takes the annotation ends the search.
bool AnmerkungsEbene::bearbeiten(int seite, const AnmerkungPtr& a) {
  return !a->gesperrt && aenderbar() &&
         std::any_of(_teile.begin(), _teile.end(), [&](const auto& t) { return t->bearbeiten(seite, a); });
}

bool AnmerkungsEbene::abbrechen() {
  if (_i->zug != Innen::Zug::keiner) {
    abbruch();
    return true;
  }
  // A copy, as a part may change the list while it cancels.
  const auto teile = _teile;
  return std::any_of(teile.begin(), teile.end(), [](const auto& t) { return t->abbrechen(); });
}

bool AnmerkungsEbene::abschliessen() {
  const auto teile = _teile;
  return std::any_of(teile.begin(), teile.end(), [](const auto& t) { return t->abschliessen(); });
}

bool AnmerkungsEbene::schritt(bool zurueck) {
  // During a drag, undo gives up the drag and redo does nothing. Both count as handled, so the
  // document's history is not moved under the pointer.
  if (_i->zug != Innen::Zug::keiner) {
    if (zurueck) abbruch();
    return true;
  }
  const auto teile = _teile;
  return std::any_of(teile.begin(), teile.end(), [&](const auto& t) { return t->schritt(zurueck); });
}

// The parts take over their input one after another. The copy lives through the waits, during
// which enden() could empty _teile.
Aufgabe<> AnmerkungsEbene::uebernehmen() {
  for (const auto& t : std::vector(_teile)) co_await t->uebernehmen();
}

Aufgabe<> AnmerkungsEbene::festhalten() {
  for (const auto& t : std::vector(_teile)) co_await t->festhalten();
}

// Only lists for pages beyond the new end are dropped here; for the others liste() notices by
// itself that the page has changed.
void AnmerkungsEbene::geaendert() {
  for (const auto& t : std::vector(_teile)) t->geaendert();
  const int seiten = editor->bearbeitung->seitenzahl();
  std::erase_if(_i->listen, [&](const auto& l) { return l.first >= seiten; });
  std::erase_if(_i->fehlende, [&](const auto& f) { return f.first >= seiten; });
}

void AnmerkungsEbene::bewegt() {
  // What is painted beneath stays as it is, unless another annotation has begun to change.
  const bool andere = std::any_of(_i->fehlende.begin(), _i->fehlende.end(),
                                  [this](const auto& f) { return ersetzte(_i->ersatz(f.first)) != f.second; });
  // A full repaint is needed as soon as the annotations replaced on some page differ from those
  // noted in fehlende.
  andere ? editor->betrachter.neuMalen() : editor->betrachter.bewegtMalen();
}

void AnmerkungsEbene::neu() { editor->betrachter.ebenenNeu(); }

// ---------------------------------------------------------------- controls over the page

Kinder AnmerkungsEbene::bauen(const SeitenAnsicht& s) {
  Kinder aus;
  for (const auto& t : _teile) {
    if (t == _teile.back()) aus.dazu(_i->auswahlLeisteKnoten(s));  // comment windows lie over it
    for (Knoten& k : t->bauen(s)) aus.dazu(std::move(k));
  }
  aus.dazu(_i->hinweisKnoten(s));
  return aus;
}

// Above the annotation and its handle; below it when there is no room.
Knoten AnmerkungsEbene::Innen::auswahlLeisteKnoten(const SeitenAnsicht& s) const {
  constexpr double hoehe = 44, ohneGriff = 8, mitGriff = 44;
  if (st.modus != Modus::auswahl || !st.auswahl || st.auswahl->seite != s.index || griff || !e.haken.auswahlLeiste)
    return nullptr;
  const std::vector<AnmerkungPtr> alle = st.ausgewaehlte();
  const Rechteck r = zuBildschirm(umrissVon(alle), s);
  const Drehgriff griff = drehgriff(alle, s);
  const double luecke = griff == Drehgriff::oben ? mitGriff : ohneGriff;
  // A page scrolled off the top has a negative y, which cuts the room above. With the selection at
  // 100 and the page at -60, 40 are left; the bar needs 44 and a gap of 8, so it goes below.
  const double frei = r.y + std::min(0.0, s.rechteck.y);  // in view
  const double oben =
      frei >= luecke + hoehe ? r.y - hoehe - luecke : r.y + r.h + (griff == Drehgriff::unten ? mitGriff : ohneGriff);
  Knoten leiste = e.haken.auswahlLeiste();
  if (!leiste) return nullptr;
  return std::move(leiste).platz({.links = std::max(r.x, 0.0), .oben = oben, .hoehe = hoehe, .einpassen = true});
}

// Own annotations come first. One with neither author nor time gives no hint, and a foreign one
// beneath it is not looked for then.
std::optional<AnmerkungsEbene::Innen::Hinweis> AnmerkungsEbene::Innen::hinweisBei(const SeitenZeiger& z) const {
  if (const AnmerkungPtr a = e.treffer(z.seite.index, z.punkt)) {
    if (a->autor.empty() && !a->geaendert) return {};
    return Hinweis{a, a->autor, a->geaendert, a->text};
  }
  const FremdeAnmerkungPtr f = e.fremdeBei(z.seite.index, z.punkt, Fremde::texte);
  if (!f || (f->autor.empty() && f->text.empty())) return {};
  return Hinweis{f, f->autor, f->geaendert, f->text};
}

Knoten AnmerkungsEbene::Innen::hinweisKnoten(const SeitenAnsicht& s) const {
  constexpr size_t laengste = 80;
  constexpr int BREITE = 244;
  if (!hinweis || !schwebt || schwebt->seite.index != s.index || st.modus != Modus::hand) return nullptr;
  std::vector<std::string> kopf;
  if (!hinweis->autor.empty()) kopf.push_back(hinweis->autor);
  if (hinweis->geaendert) kopf.push_back(anmerkungsZeit(*hinweis->geaendert));
  std::string text = getrimmt(hinweis->text);
  // Counted in UTF-16 units: 79 of the text and the ellipsis make up the 80 allowed.
  if (utf16Laenge(text) > laengste) text = utf16Teil(text, 0, laengste - 1) + "…";
  return Spalte({kopf.empty() ? Knoten() : Text(verbunden(kopf, " · ")).klasse("winzig"),
                 text.empty() ? Knoten() : Begrenzt(Text(text, {.umbruch = true}).klasse("winzig"), BREITE)})
      .klasse("notizhinweis")
      .durchlaessig()
      .platz({.links = schwebt->ort.x + 14, .oben = schwebt->ort.y + 14, .einpassen = true})
      .als("anmerkung_hinweis");
}

// Gives nothing when cancelled, when the editor has gone, and when the input is no target; only in
// the last case, and only if something was typed, is there a message.
Aufgabe<std::optional<std::string>> linkZielErfragen(EditorPtr e, std::string vorgabe) {
  const auto eingabe =
      co_await textErfragen(tr("Linkziel: Webadresse, E-Mail oder Seitenzahl"), ohneUmbrueche(vorgabe), false);
  if (!eingabe || !e->gezeigt()) co_return std::nullopt;
  const auto ziel = linkZielAus(mitBlattnummer(*e->bearbeitung, *eingabe));
  if (!ziel && !getrimmt(*eingabe).empty()) zielUnmoeglich(*e);
  co_return ziel;
}

// ---------------------------------------------------------------- the part of the editor

AnmerkungsTeil::AnmerkungsTeil(EditorPtr editor)
    : EditorTeil(editor),
      steuerung(std::make_shared<AnmerkungsSteuerung>(&Einstellungen::instanz())),
      ebene(std::make_shared<AnmerkungsEbene>(editor, steuerung)) {}

void AnmerkungsTeil::start() {
  ebene->beginnen();
  _abo = steuerung->hoeren([this] {
    // The filter may have changed, so hidden annotations leave the selection before the parts hear
    // of it.
    versteckteAbwaehlen();
    e->ansicht.zoomWerkzeug = steuerung->zoomWerkzeug;
    for (const auto& t : std::vector(ebene->teile())) t->steuerungGeaendert();
    ebene->steuerungGeaendert();
    e->neu();
  });
}

// The subscription goes first, since its callback still reaches into the layer and its parts.
void AnmerkungsTeil::ende() {
  _abo.reset();
  ebene->enden();
}

std::vector<std::shared_ptr<SeitenEbene>> AnmerkungsTeil::ebenen() {
  // Made at the first call and kept, so later calls hand out the same grid.
  if (!_raster) _raster = std::make_shared<RasterEbene>(e);
  return {_raster, ebene};
}

// Selection and windows follow their annotations, also through undo.
void AnmerkungsTeil::geaendert(const SeitenStand& vorher) {
  const auto anmerkungen = [](const SeitenListe& liste) {
    AnmerkungsSteuerung::SeitenAnmerkungen aus;
    for (const SeitenEintragPtr& s : liste) aus.push_back(&s->anmerkungen);
    return aus;
  };
  AnmerkungsSteuerung& st = *steuerung;
  const SeitenListe& jetzt = e->bearbeitung->eintraege();
  if (!st.fenster.empty()) st.fensterAbgleichen(anmerkungen(*vorher), anmerkungen(jetzt));
  if (st.auswahl) {
    const auto alle = st.ausgewaehlte();
    int seite = st.auswahl->seite;
    const SeitenEintragPtr alt = size_t(seite) < vorher->size() ? (*vorher)[size_t(seite)] : nullptr;
    auto da = alt ? e->seiteMit(alt->kennung) : std::nullopt;  // its page may have another place now
    // The page is first sought by its identifier. Where the first selected annotation itself lies
    // now counts more, as it may have been moved to another page.
    for (size_t i = 0; i < jetzt.size(); ++i)
      if (enthaelt(jetzt[i]->anmerkungen, alle.front())) da = int(i);
    std::vector<AnmerkungPtr> neu;
    if (da) {
      seite = *da;
      // Without an old entry the page's present list stands for both sides. If no page was found,
      // neu stays empty and the selection is dropped.
      const auto& hier = jetzt[size_t(seite)]->anmerkungen;
      neu = nachfolger(alle, alt ? alt->anmerkungen : hier, hier);
    }
    // Set only when something differs, or each change of the document would notify everyone who
    // listens.
    if (neu != alle || seite != st.auswahl->seite) st.mehrereAuswaehlen(seite, std::move(neu));
  }
  if (st.korrekturAuswahl) {
    const auto i = size_t(st.korrekturAuswahl->seite);
    // A marked piece of text belongs to the sheet it was marked on, so it is given up when the
    // index now has another sheet or none.
    if (i >= std::min(vorher->size(), jetzt.size()) || (*vorher)[i]->blatt != jetzt[i]->blatt)
      st.korrekturAuswahlSetzen({});  // another page has its place
  }
  versteckteAbwaehlen();
  ebene->geaendert();
}

// The next key would change or delete them unseen.
void AnmerkungsTeil::versteckteAbwaehlen() {
  AnmerkungsSteuerung& st = *steuerung;
  if (!st.auswahl) return;
  const auto ebeneSichtbar = [this](const std::string& name) { return e->bearbeitung->ebeneSichtbar(name); };
  std::vector<AnmerkungPtr> alle = st.ausgewaehlte();
  // The count of removed ones decides, because the listener in start() calls this again: with
  // nothing more to remove, it ends there.
  if (std::erase_if(alle, [&](const AnmerkungPtr& a) { return !st.anzeige.sichtbar(*a, ebeneSichtbar); }))
    st.mehrereAuswaehlen(st.auswahl->seite, std::move(alle));
}

std::vector<Befehl> AnmerkungsTeil::befehle() {
  AnmerkungsSteuerung* st = steuerung.get();
  const auto fangen = [st] {
    FangOptionen f = st->fangen;
    f.an = !f.an;
    st->fangSetzen(f);
  };
  const auto exklusiv = [this, st] {
    // The message below reads the option again after it was set and so names the new state.
    st->werkzeugOptionSetzen({.exklusiv = !st->werkzeugExklusiv()});
    e->meldung(st->werkzeugExklusiv() ? tr("Exklusiver Modus an") : tr("Exklusiver Modus aus"));
  };
  return {{.id = "fangen",
           .symbol = "fangziel",
           .titel = trSpaeter("Fangen"),
           .aktion = fangen,
           .kuerzel = "Strg+Umschalt+Ü",
           .auchBeschaeftigt = true},
          {.id = "exklusiv",
           .symbol = "stecknadel",
           .titel = trSpaeter("Exklusiver Modus"),
           .aktion = exklusiv,
           .kuerzel = "Strg+E",
           .aktiv = [st] { return st->modus == Modus::zeichnen && st->werkzeug.has_value(); },
           .nurLesen = true,
           .auchBeschaeftigt = true}};
}

void AnmerkungsTeil::kommentareGezeigt(bool ja) {
  AnmerkungsSteuerung& st = *steuerung;
  // With comments hidden, a selection would act unseen, so it is dropped. When they are shown, a
  // filter goes too, except for the choice about hidden layers.
  if (!ja) {
    st.imWerkzeugAuswaehlen({});
  } else if (st.anzeige.aktiv()) {  // really all of them
    st.anzeigeSetzen({.ausAusgeblendetenEbenen = st.anzeige.ausAusgeblendetenEbenen});
  }
}

// Returns whether the gesture was used. Cancelling undoes one thing at a time: a drag or a part's
// input, then the marked text, then the selection while drawing, then the mode itself. In hand
// mode without the zoom tool nothing is left, and the gesture is passed on.
bool AnmerkungsTeil::geste(Geste geste) {
  AnmerkungsSteuerung& st = *steuerung;
  if (geste == Geste::handHalten)
    return e->ansicht.modus == EditorModus::lesen && !st.korrekturAuswahl && st.handHalten();
  if (geste == Geste::handLoslassen) {
    st.handLoslassen();
    return true;
  }
  if (geste == Geste::zurueck || geste == Geste::wieder) return ebene->schritt(geste == Geste::zurueck);
  if (geste == Geste::abschliessen) return ebene->abschliessen();
  if (geste != Geste::abbrechen) return false;
  if (ebene->abbrechen()) return true;
  if (st.korrekturAuswahl) {
    st.korrekturAuswahlSetzen({});
  } else if (st.modus == Modus::zeichnen && st.auswahl) {
    st.imWerkzeugAuswaehlen({});
  } else if (st.modus == Modus::hand && !st.zoomWerkzeug) {
    return false;
  } else {
    st.modusSetzen(Modus::hand);
  }
  return true;
}

Aufgabe<> AnmerkungsTeil::eingabeUebernehmen() { return ebene->uebernehmen(); }
Aufgabe<> AnmerkungsTeil::eingabeFesthalten() { return ebene->festhalten(); }

}  // namespace ostrel

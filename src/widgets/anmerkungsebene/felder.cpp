/*
 * Fills in form fields on the page. ausfuellen opens a text field over those that take typing or a
 * choice; the others get a frame from halten, by which keys reach them. pruefen turns the text
 * into a value or a message, and fertig writes it through wertSetzen. Refused text waits in
 * _abgelehnte and is painted in place of the value until it is corrected or given up. _eben,
 * _verlassen, _halt and _amEnde remember where one was last; from them tasteDanach and tab find
 * the next field.
 */
#include "widgets/anmerkungsebene/felder.h"

#include <cairo.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "data/modell/formular/feld_anordnung.h"
#include "data/modell/formular/feld_satz.h"
#include "data/modell/formular/formular_rechnen.h"
#include "data/plattform/einstellungen.h"
#include "grund/lesetext.h"
#include "grund/text.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"
#include "oberflaeche/gedreht.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "ui/datum_waehlen.h"
#include "widgets/malen/anmerkungs_maler.h"
#include "widgets/malen/feld_maler.h"

namespace ostrel {
namespace {

constexpr uint32_t GRUND = 0xFFE8F4FD;

// Menus and lists that take none but their own entries: typing finds one.
bool nurAuswahl(const FormFeld& f) { return (f.typ == FeldTyp::menue || f.typ == FeldTyp::liste) && !f.eigeneWorte; }

// The entry that is meant by what was typed so far.
std::optional<size_t> gemeint(const FormFeld& f, const std::string& getippt) {
  // An entry that matches wholly wins over an earlier one that just begins so: with "Nordost" and
  // "Nord", typing "Nord" means the second, "Nor" the first. Empty text means none.
  const std::u16string anfang = gefaltet(zuUtf16(getrimmt(getippt)));
  std::optional<size_t> aus;
  for (size_t i = 0; i < f.optionen.size() && !anfang.empty(); ++i) {
    const std::u16string text = gefaltet(zuUtf16(f.optionen[i]));
    if (text == anfang) return i;
    if (!aus && text.starts_with(anfang)) aus = i;
  }
  return aus;
}

bool schreibt(const Taste& t) {
  const bool loescht = t.wert == taste::rueck || t.wert == taste::entf;
  // Characters up to 31 are control characters. The cast matters for umlauts: their UTF-8 bytes
  // lie above 127 and would be negative where char is signed.
  return !t.strg() && !t.alt() && (loescht || (!t.zeichen.empty() && static_cast<unsigned char>(t.zeichen[0]) > 31));
}

std::string mitDiesemJahr(const std::string& getippt) { return mitJahr(getippt, datumVon(jetzt())); }

// Each change puts new objects in place of the fields, so pointers kept from before do not match.
// The name alone is not enough either: the buttons of a group share it.
bool gleich(const FormFeld& a, const FormFeld& b) { return a.name == b.name && a.rechteck == b.rechteck; }

// Radio buttons of one name on a page, in their order.
std::vector<FormFeldPtr> gruppeVon(const std::vector<FormFeldPtr>& felder, const FormFeld& f) {
  std::vector<FormFeldPtr> aus;
  std::ranges::copy_if(felder, std::back_inserter(aus),
                       [&](const FormFeldPtr& g) { return g->typ == FeldTyp::optionsfeld && g->name == f.name; });
  return aus;
}

// Where Tab stops for this field; a group of radio buttons has one such place.
auto haltVon(const std::vector<FormFeldPtr>& halte, const FormFeld& feld) {
  // Any button finds the stop of its group, even if another one of the group stands in the list.
  const bool gruppe = feld.typ == FeldTyp::optionsfeld;
  return std::ranges::find_if(halte, [&](const FormFeldPtr& f) {
    return gruppe ? f->typ == feld.typ && f->name == feld.name : gleich(*f, feld);
  });
}

std::string genannt(const FormFeld& f) { return f.hinweis.empty() ? f.name : f.hinweis; }

// As it was typed, in a frame that says that something is wrong with it.
void abgelehntesMalen(cairo_t* c, const SeitenAnsicht& s, const SeitenEintrag& blatt, const FormFeld& feld,
                      const std::string& text) {
  constexpr Farbe FEHLER = 0xFFD32F2F;
  constexpr double STRICH = 2;
  // A copy as plain text without its format: the text appears as it was typed and is not put into
  // shape.
  const FormFeldPtr roh = feld.kopie([&](FeldDaten& f) {
    f.typ = FeldTyp::text;
    f.formatArt.clear();
    f.nachkomma.reset();
    f.wert = text;
  });
  feldMalen(c, s, blatt, *roh, {}, Einstellungen::instanz().nachtmodus);
  const Rechteck ort = zuBildschirm(feld.rechteck, s);
  cairo_save(c);
  cairo_new_path(c);
  cairo_rectangle(c, ort.x, ort.y, ort.b, ort.h);
  cairo_set_line_width(c, STRICH);
  nehmen(c, FEHLER);
  cairo_stroke(c);
  cairo_restore(c);
}

}  // namespace

// Menus and lists are among them if they take words of one's own; the others open too, but through
// nurAuswahl.
bool tippbar(const FormFeld& f) {
  return ausfuellbar(f) && (f.typ == FeldTyp::text || f.typ == FeldTyp::datum || f.eigeneWorte);
}

// ---------------------------------------------------------------- filling in

FelderTeil::FelderTeil(AnmerkungsEbene& ebene)
    : EingabeTeil(ebene), _tasten(Tastatur::instanz().anmelden([this](const Taste& t) { return tasteDanach(t); })) {}
// The handler holds this object's address and must not be called after it.
FelderTeil::~FelderTeil() { Tastatur::instanz().abmelden(_tasten); }

// A press begins anew: the places remembered for Tab and typing are dropped before the base class
// handles it, as what follows may set them again.
void FelderTeil::druck(const SeitenZeiger& z) {
  _eben.reset();
  _verlassen.reset();
  _amEnde = false;
  haltLoesen();
  EingabeTeil::druck(z);
}

// Totals keep nothing that is typed: what was meant for the next field would be lost, and all that follows in the wrong
// one. A blank and Enter typed blindly on "Leeren" would empty the form.
std::vector<FormFeldPtr> FelderTeil::tabFelder(int seite) const {
  std::vector<FormFeldPtr> aus = ebene.felder(seite);
  std::erase_if(aus, [](const FormFeldPtr& f) {
    return f->nurLesen || f->berechnung || !ausfuellbar(*f) || f->typ == FeldTyp::barcode ||
           f->aktion == "zuruecksetzen";
  });
  return tabFolge(aus, ebene.editor->bearbeitung->tabReihenfolge() == "C",
                  int(ebene.editor->eintrag(seite)->seite->rotation()));
}

// Of a group of radio buttons Tab visits the chosen one, or the first: who types on without looking must not press the
// others on the way.
std::vector<FormFeldPtr> FelderTeil::tabHalte(int seite) const {
  const std::vector<FormFeldPtr> alle = tabFelder(seite);
  std::vector<FormFeldPtr> aus;
  for (const FormFeldPtr& f : alle) {
    const auto gruppe = gruppeVon(alle, *f);
    const auto an = std::ranges::find_if(gruppe, [](const FormFeldPtr& g) { return g->an(); });
    // An empty group means that the field is no radio button, and it is a stop itself. Comparing
    // pointers works here because both lists hold the same objects.
    if (gruppe.empty() || f == (an == gruppe.end() ? gruppe.front() : *an)) aus.push_back(f);
  }
  return aus;
}

// The arrow keys choose among them.
bool FelderTeil::gruppenTaste(int seite, const FormFeldPtr& feld, const Taste& t) {
  const bool weiter = t.wert == taste::rechts || t.wert == taste::unten;
  const bool zurueck = t.wert == taste::links || t.wert == taste::oben;
  if (feld->typ != FeldTyp::optionsfeld || t.mods || (!weiter && !zurueck)) return false;
  const auto gruppe = gruppeVon(tabFelder(seite), *feld);
  const auto hier = std::ranges::find_if(gruppe, [&](const FormFeldPtr& f) { return gleich(*f, *feld); });
  if (hier == gruppe.end()) return false;
  const size_t zahl = gruppe.size(), nr = size_t(hier - gruppe.begin());
  // Goes round at the ends: in a group of three, back from the first is (0 + 2) % 3 = 2, on from
  // the last is (2 + 1) % 3 = 0.
  const FormFeldPtr ziel = gruppe[(nr + (weiter ? 1 : zahl - 1)) % zahl];
  // A button that is on already is not pressed again; just the frame moves to it.
  if (!ziel->an()) ebene.feldTippen(seite, ziel);
  halten(seite, ziel);
  return true;
}

// False leaves the tap to the caller, for whatever is pressed and not typed into. True means it is
// dealt with, also when filling in is not allowed.
bool FelderTeil::feldTippen(int seite, const FormFeldPtr& feld) {
  if (!tippbar(*feld)) {  // Tab goes on from what was ticked or chosen, too, not at the first field
    if (ebene.editor->bearbeitung->rechte().darfAusfuellen()) _eben = {ebene.editor->eintrag(seite)->kennung, feld};
    return false;
  }
  if (!ebene.darfAusfuellen()) return true;
  ausfuellen(seite, feld, false);
  // The field before may have stayed open; then the place of the press means nothing in it.
  if (_feld && gleich(*_feld, *feld)) auswaehlenDann(gedrueckt(), false);
  return true;
}

// From one field straight to the next one.
bool FelderTeil::tipp(const SeitenZeiger& z) {
  // While _gehtFort is set, annehmbar puts refused text aside and lets the field close, instead of
  // holding on to it.
  _gehtFort = true;
  const bool nurZu = EingabeTeil::tipp(z);
  _gehtFort = false;
  // A tap that merely closes an entry is used up. In form mode one on another field is not, so
  // that it opens that field as well.
  return nurZu && !(st.modus == Modus::formular && ebene.feldBei(z.seite.index, z.punkt));
}

void FelderTeil::fortgehen() {
  _gehtFort = true;
  beenden();
  _gehtFort = false;
}

void FelderTeil::ausfuellen(int seite, const FormFeldPtr& feld, bool allesGewaehlt) {
  fortgehen();
  // Still open means that the old field could not be closed yet. Opening another would mix up the
  // two.
  if (offen()) return;
  if (!tippbar(*feld) && !nurAuswahl(*feld)) return halten(seite, feld);
  haltLoesen();
  _eben.reset();  // Tab and typing go on from here now
  // The last entry may have changed this field, too.
  const auto alle = ebene.felder(seite);
  // The one passed in may be out of date: the object now on the page counts, and the old one
  // serves if there is none.
  const auto it = std::find_if(alle.begin(), alle.end(), [&](const FormFeldPtr& f) { return gleich(*f, *feld); });
  _feld = it == alle.end() ? feld : *it;
  _getippt = false;
  _wahl.reset();
  _abgelehnt.reset();
  std::string inhalt = feldEingabe(*_feld);
  // Text refused earlier comes back in place of the value. It leaves the list, as the open field
  // now carries it in _abgelehnt.
  if (const auto a = abgelehntesIn(ebene.editor->eintrag(seite)->kennung, *_feld); a != _abgelehnte.end()) {
    _abgelehnt = inhalt = a->text;
    _abgelehnte.erase(a);
  }
  // Text of several lines goes on at its end: who comes back by Tab would replace all of it with the next letter.
  const bool ausDatei = _feld->quelle && _feld->wert == _feld->quelle->wert;
  // Set for text that still stands as in the file and was reached by Tab. The first letter typed
  // then brings the hint in tastenDazu.
  _setztFort = allesGewaehlt && _feld->mehrzeilig && !_feld->kennwort && ausDatei && !inhalt.empty();
  // After Tab a single line is selected whole, so typing replaces it; so is a password, even in a
  // field of several lines.
  oeffnen(seite, inhalt, allesGewaehlt && (!_feld->mehrzeilig || _feld->kennwort));
  hinrollen(seite, *_feld);
}

void FelderTeil::hinrollen(int seite, const FormFeld& feld) const {
  const BetrachterSteuerung& b = ebene.editor->betrachter;
  const Rechteck ort = b.dokumentRechteck(seite, feld.rechteck), sicht = b.sichtbar();
  // Scrolls when one of the two opposite corners is out of view, and otherwise leaves the page at
  // rest.
  if (!sicht.enthaelt({ort.x, ort.y}) || !sicht.enthaelt({ort.x + ort.b, ort.y + ort.h}))
    b.gehZuRechteck(seite, feld.rechteck, SeitenLage::mitte, 0);
}

// Check boxes, signatures and whatever else is pressed can be reached without a mouse, too.
void FelderTeil::halten(int seite, const FormFeldPtr& feld) {
  const EditorPtr& e = ebene.editor;
  // The page is kept by its kennung, not its number, and looked up again with seiteMit when
  // needed.
  _halt = {e->eintrag(seite)->kennung, feld};
  _vergebens = -1e9;  // that was another field
  hinrollen(seite, *feld);
  // Lets go of the field when its page has left the view or the document. That is put off with
  // spaeter because haltLoesen resets _haltSicht, the very listener that is running. The weak
  // pointer covers the case that this object is gone by then.
  _haltSicht = e->betrachter.hoeren([ich = weak_from_this(), this] {
    const auto sichtbar = ebene.editor->betrachter.sichtbareSeiten();
    const auto hier = _halt ? ebene.editor->seiteMit(_halt->first) : std::nullopt;
    if (!_halt || (hier && std::ranges::count(sichtbar, *hier, &SeitenAnsicht::index))) return;
    Schleife::instanz().spaeter([ich, this] {
      if (!ich.lock() || !_halt) return;
      haltLoesen();
      if (!ebeneOffen() && !Tastatur::instanz().textfeldAktiv()) ebene.editor->betrachter.fokusNehmen();
    });
  });
  ebene.neu();
}

void FelderTeil::haltLoesen() {
  _haltSicht.reset();
  if (std::exchange(_halt, std::nullopt)) ebene.neu();
}

void FelderTeil::zurSeite() {
  haltLoesen();
  ebene.editor->betrachter.fokusNehmen();
  // Tab has run through or was left with Escape: tasteDanach lets the next Tab pass instead of
  // starting at the first field again.
  _amEnde = true;
}

// Gives the value to write or a message why there is none; with a message the old value stands in
// the result. Needs an open field.
FeldPruefung FelderTeil::pruefen(const std::string& inhalt) const {
  const FormFeld& f = *_feld;
  // Entries may read alike and have different codes. The one picked counts as long as its text
  // still stands there.
  const bool gezielt = _wahl && *_wahl < f.optionen.size() && f.optionen[*_wahl] == inhalt;
  // What was not changed passes as it is, even if the value in the file would not stand the check.
  if (!gezielt && inhalt == feldEingabe(f)) return {"", {}, f.wert};
  if (const auto wahl = gezielt ? _wahl : nurAuswahl(f) ? gemeint(f, inhalt) : std::nullopt)
    return {"", {}, f.code(*wahl)};
  if (!nurAuswahl(f)) return feldWertPruefen(f, f.typ == FeldTyp::datum ? mitDiesemJahr(inhalt) : inhalt);
  // An empty text does not clear a pure choice: the old value stays, without a message.
  if (getrimmt(inhalt).empty()) return {"", {}, f.wert};
  return {trSpaeter("„{0}“ steht nicht zur Wahl"), {inhalt}, f.wert};
}

void FelderTeil::wertSetzen(const FormFeldPtr& feld, const FeldPruefung& p) {
  // Refused or unchanged values make no change to the document. The value is set by the field's
  // name.
  if (!p.meldung.empty() || p.wert == feld->wert || !ebene.darfAusfuellen()) return;
  ebene.editor->aendern([&] { ebene.editor->bearbeitung->feldWerteSetzen({{feld->name, p.wert}}); });
}

void FelderTeil::laengeNennen(int seite, const FormFeldPtr& feld, const std::string& wert) const {
  const FormFeldPtr neu = feld->kopie([&](FeldDaten& f) { f.wert = wert; });
  const int seitendrehung = neu->neu ? int(ebene.editor->eintrag(seite)->seite->rotation()) : 0;
  double b = neu->rechteck.breite(), h = neu->rechteck.hoehe();
  // With an odd number of quarter turns the text runs along the height: a field 20 wide and 100
  // high has lines of 100. For new fields the page's own rotation is added.
  if ((neu->drehung + seitendrehung) & 1) std::swap(b, h);
  if (wert == feld->wert || !textZuLang(*neu, b, h)) return;
  ebene.editor->meldung(tr("Der Text ist länger als das Feld: Sein Ende wird nicht gedruckt"), {.fehler = true});
}

// What is typed into a total is gone at once.
void FelderTeil::rechnungNennen(int seite, const FormFeldPtr& feld, const std::string& wert) const {
  if (!feld->berechnung || wert == feld->wert) return;
  // Works only after wertSetzen: by then the page holds the calculated value, and a difference
  // shows that the typed one was replaced.
  for (const FormFeldPtr& f : ebene.felder(seite))
    if (gleich(*f, *feld) && f->wert != wert)
      return ebene.editor->meldung(tr("Dieses Feld wird aus anderen berechnet"), {.fehler = true});
}

// Half a day of leave is gone on paper, although the file has it.
void FelderTeil::rundungNennen(const FormFeldPtr& feld, const std::string& wert) const {
  const FormFeldPtr neu = feld->kopie([&](FeldDaten& f) { f.wert = wert; });
  if (wert == feld->wert || !zeigtGerundet(*neu)) return;
  ebene.editor->meldung(genannt(*feld) + ": " + tr("Das Formular rundet auf {0}", {gezeigterWert(*neu)}),
                        {.fehler = true});
}

void FelderTeil::fertig(int seite, std::string inhalt) {
  // The check needs _feld, which the next line empties.
  const FeldPruefung p = pruefen(inhalt);
  const FormFeldPtr feld = std::exchange(_feld, nullptr);
  // Kept for weitertippen and Tab, which go on from here.
  if (gehtWeiter()) _verlassen = {ebene.editor->eintrag(seite)->kennung, feld};
  if (!p.meldung.empty()) return;
  meldungErledigt(*feld);
  wertSetzen(feld, p);
  laengeNennen(seite, feld, p.wert);
  rechnungNennen(seite, feld, p.wert);
  rundungNennen(feld, p.wert);
  // A format without y does not show the year, so there is nothing to tell. Otherwise the notice
  // appears if the year was missing in what was typed and the value differs from it.
  const bool hatJahr = feld->formatArt.empty() || feld->formatArt.find('y') != std::string::npos;
  if (feld->typ == FeldTyp::datum && hatJahr && p.wert != inhalt && mitDiesemJahr(inhalt) != inhalt)
    ebene.editor->meldung(tr("Jahr ergänzt: {0}", {p.wert}));
}

// What the field refuses is missing in the saved file: who saves is told.
void FelderTeil::merken(int, std::string inhalt) {
  // Writes the value while the field stays open; refused text is reported by annehmbar and not
  // written.
  if (annehmbar(inhalt)) wertSetzen(_feld, pruefen(inhalt));
}

// What the field does not take stays there to be corrected, wherever one goes. Who types without looking goes on in the
// next field: the words for that one must not come into this.
bool FelderTeil::annehmbar(const std::string& inhalt) {
  const FeldPruefung p = pruefen(inhalt);
  if (p.meldung.empty()) return true;
  _abgelehnt = inhalt;
  // Scrolled out of view, the field stays open without a message; weitertippen leads back to it.
  if (weggerollt()) return false;
  melden(*_feld, p);
  // The text is put aside with its page, field and check, and true lets the field close. Otherwise
  // false keeps it open, and it takes the focus back unless another text field has it.
  if (_gehtFort) {
    _abgelehnte.push_back({ebene.editor->eintrag(seite())->kennung, _feld, inhalt, p});
    return true;
  }
  if (!Tastatur::instanz().textfeldAktiv()) fokus.nehmen();
  return false;
}

void FelderTeil::melden(const FormFeld& feld, const FeldPruefung& p) {
  // The earlier message of this field goes first, so that one at a time stands for each name.
  meldungErledigt(feld);
  ebene.editor->meldung(genannt(feld) + ": " + tr(p.meldung, p.werte), {.fehler = true});
  _meldungen[feld.name] = letzteMeldung();
}

void FelderTeil::meldungErledigt(const FormFeld& feld) {
  if (const auto alt = _meldungen.extract(feld.name)) meldungSchliessen(alt.mapped());
}

// Whatever else has filled in the field since takes its place.
std::vector<FelderTeil::Abgelehntes>::const_iterator FelderTeil::abgelehntesIn(int64_t blatt,
                                                                               const FormFeld& feld) const {
  return std::ranges::find_if(_abgelehnte, [&](const Abgelehntes& a) {
    // The value must still be the one from when the text was refused. After an undo or another
    // entry the old text no longer belongs there.
    return a.blatt == blatt && gleich(*a.feld, feld) && a.feld->wert == feld.wert;
  });
}

std::optional<std::pair<int, FormFeldPtr>> FelderTeil::feldVon(const Abgelehntes& a) const {
  const auto seite = ebene.editor->seiteMit(a.blatt);
  for (const FormFeldPtr& f : seite ? ebene.felder(*seite) : std::vector<FormFeldPtr>())
    if (gleich(*f, *a.feld) && f->wert == a.feld->wert) return std::pair(*seite, f);
  return {};
}

void FelderTeil::abgelehnteVergessen() {
  // True gives the open entry up instead of checking it once more, which would put it back into
  // the list.
  if (offen() && _abgelehnt) beenden(true);
  _abgelehnte.clear();
}

// What waits to be corrected is missing in the saved file.
Aufgabe<> FelderTeil::festhalten() {
  co_await EingabeTeil::festhalten();
  std::vector<Abgelehntes> alle = _abgelehnte;
  // Works on a copy: entries whose field is gone or has a new value are left out of the message,
  // but stay in the list.
  std::erase_if(alle, [&](const Abgelehntes& a) { return !feldVon(a); });
  // The open field is added if others wait besides it; its page is not needed, as just the name is
  // used from here on.
  if (const FeldPruefung p = !alle.empty() && offen() ? pruefen(text.text()) : FeldPruefung(); !p.meldung.empty())
    alle.push_back({0, _feld, text.text(), p});  // the open one, too
  if (alle.size() == 1) melden(*alle[0].feld, alle[0].pruefung);
  if (alle.size() < 2) co_return;
  std::vector<std::string> namen;
  for (const Abgelehntes& a : alle) namen.push_back(genannt(*a.feld));
  ebene.editor->meldung(tr("Nicht übernommen, bitte korrigieren: {0}", {verbunden(namen, ", ")}), {.fehler = true});
}

// Escape takes the entry over like any other way out. Pressed again, it gives up what the field refuses.
bool FelderTeil::abbrechen() {
  if (!offen() && !_halt) return false;
  // The first Escape on refused text leaves it in _abgelehnt and the field open. A second one with
  // the same text gives it up; if it was changed in between, it is checked afresh.
  if (offen()) beenden(_abgelehnt == text.text() && !pruefen(text.text()).meldung.empty());
  if (!offen()) zurSeite();
  return true;
}

// Opens the first refused entry that still has its field and shows it. False means that nothing is
// left to correct.
bool FelderTeil::abgelehntes() {
  const auto abgelehnt = [this] { return offen() && !pruefen(text.text()).meldung.empty(); };
  // A copy, because ausfuellen removes the entry from _abgelehnte. Once one is open, the rest are
  // passed over.
  for (const Abgelehntes& a : std::vector(_abgelehnte)) {
    const auto feld = abgelehnt() ? std::nullopt : feldVon(a);
    if (!feld) continue;
    if (st.modus != Modus::hand) st.modusSetzen(Modus::formular);
    ausfuellen(feld->first, feld->second, false);
  }
  if (!abgelehnt()) return false;
  ebene.editor->betrachter.gehZuRechteck(seite(), _feld->rechteck, SeitenLage::mitte, 0);
  return true;
}

// Undo or a calculation may change the open field, too.
void FelderTeil::blattGeaendert(const SeitenEintrag&, const SeitenEintrag& jetzt) {
  const auto it = std::ranges::find_if(jetzt.felder, [&](const FormFeldPtr& f) { return gleich(*f, *_feld); });
  if (it == jetzt.felder.end()) return;
  // Compared with the old field, so before _feld is replaced. If nothing was typed, the new value
  // appears; otherwise the typed text stays.
  const bool unberuehrt = text.text() == feldEingabe(*_feld);
  _feld = *it;
  if (const std::string jetzt = feldEingabe(*_feld); unberuehrt && text.text() != jetzt) text.beginnen(jetzt);
}

bool FelderTeil::tastenDazu(const Taste& t) {
  if (schreibt(t) && !ebene.editor->imBlick(seite(), _feld->rechteck)) hinrollen(seite(), *_feld);
  // The exchange uses the flag up with the first key that writes. With something selected there is
  // no hint, as the key replaces it.
  if (schreibt(t) && std::exchange(_setztFort, false) && text.auswahl().first == text.auswahl().second)
    ebene.editor->meldung(tr("Was schon im Feld stand, bleibt davor stehen. Strg+A wählt alles aus."));
  if (t.wert == taste::escape) return abbrechen();
  if (t.wert == taste::tab) {
    tab(seite(), _feld, t.umschalt());
    return true;
  }
  if (schrittTaste(t)) return true;
  if (_feld->typ == FeldTyp::datum && tagTaste(t)) return true;
  if (eintragTaste(t)) return true;
  // In a field of several lines Enter belongs to the text, except in a password.
  if (t.wert != taste::enter || (_feld && _feld->mehrzeilig && !_feld->kennwort)) return false;
  // Taken before beenden, since fertig empties _feld.
  const std::pair hier{ebene.editor->eintrag(seite())->kennung, _feld};
  beenden();
  if (offen()) return true;  // it waits for a job, or to be corrected
  _eben = hier;
  ebene.editor->betrachter.fokusNehmen();
  return true;
}

// The arrow keys choose in the calendar until something is typed.
bool FelderTeil::tagTaste(const Taste& t) {
  const int tage = t.wert == taste::links    ? -1
                   : t.wert == taste::rechts ? 1
                   : t.wert == taste::oben   ? -7
                   : t.wert == taste::unten  ? 7
                                             : 0;
  // Once a character or a deletion has come, the arrows move the cursor again until the field is
  // opened anew.
  if (tage == 0 || t.mods || _getippt) {
    _getippt = _getippt || !t.zeichen.empty() || t.wert == taste::rueck || t.wert == taste::entf;
    return false;
  }
  const std::string neu = datumDanach(_feld->formatArt, text.text(), tage);
  text.auswaehlen(0, text.text().size());
  text.einfuegen(neu);
  ebene.neu();
  return true;
}

std::optional<size_t> FelderTeil::eintrag() const {
  const std::string da = text.text();
  const auto& alle = _feld->optionen;
  if (_wahl && *_wahl < alle.size() && alle[*_wahl] == da) return _wahl;
  // Of entries that read alike, the one that the field's value stands for is taken; failing that,
  // the beginning of the text decides.
  for (size_t i = 0; i < alle.size(); ++i)
    if (alle[i] == da && _feld->gewaehlt(i)) return i;
  return gemeint(*_feld, da);
}

bool FelderTeil::eintragTaste(const Taste& t) {
  if ((t.wert != taste::oben && t.wert != taste::unten) || t.mods || _feld->optionen.empty()) return false;
  const long letzter = long(_feld->optionen.size()) - 1;
  const auto hier = eintrag();
  // With words of one's own allowed, "Ha" before "Hamburg" is merely begun: the first arrow
  // completes it, the next one moves on.
  const bool nurBegonnen = hier && _feld->eigeneWorte && _feld->optionen[*hier] != text.text();
  const long ziel = !hier ? 0 : nurBegonnen ? long(*hier) : long(*hier) + (t.wert == taste::unten ? 1 : -1);
  // Stops at the ends: down from the last of five gives 5, held at 4. With no entry found it
  // begins at the first.
  _wahl = size_t(std::clamp(ziel, 0L, letzter));
  text.auswaehlen(0, text.text().size());
  text.einfuegen(_feld->optionen[*_wahl]);
  // Selected whole, so that the next letter replaces the entry.
  text.auswaehlen(0, text.text().size());
  ebene.neu();
  return true;
}

// Who has scrolled away to look something up goes on typing in the field.
bool FelderTeil::weitertippen(const Taste& t) {
  const EditorPtr& e = ebene.editor;
  if (ebeneOffen() || !e->betrachter.hatFokus() || !gleichesWerkzeug()) return false;
  if (offen() && t.wert != taste::enter && !e->imBlick(seite(), _feld->rechteck)) {  // it waits to be corrected
    const auto getippt = _anschlag.ausDerFerne(t);
    // Besides typing, a plain Tab leads back to the field as well; other keys stay with the page.
    if (!getippt && (t.wert != taste::tab || t.strg() || t.alt())) return false;
    hinrollen(seite(), *_feld);
    fokus.nehmen();
    if (getippt) dazuTippen(*getippt);
    return true;
  }
  if (_eben && !offen()) return insNaechste(t);
  if (!_verlassen || offen()) return false;
  // After Enter in a field of one line the entry is finished and is not opened again by another
  // Enter.
  if (t.wert == taste::enter && !_verlassen->second->mehrzeilig) return false;
  const auto hier = e->seiteMit(_verlassen->first);
  const auto getippt = hier ? _anschlag.ausDerFerne(t) : std::nullopt;
  if (!getippt) return false;
  // An accent waits for its letter. The field opens with that, and until then _verlassen must
  // stay.
  if (_anschlag.wartet()) return true;
  ausfuellen(*hier, std::exchange(_verlassen, std::nullopt)->second, false);
  dazuTippen(*getippt);
  return true;
}

// Who ends each line with Enter and types on means the next field. What stands there already is not replaced unseen.
bool FelderTeil::insNaechste(const Taste& t) {
  const auto hier = ebene.editor->seiteMit(_eben->first);
  // These keys would change or close something unseen, so they do not lead into the next field.
  const bool steuert = t.wert == taste::enter || t.wert == taste::rueck || t.wert == taste::entf;
  const auto getippt = hier && !steuert ? _anschlag.ausDerFerne(t) : std::nullopt;
  if (!getippt) return false;
  if (_anschlag.wartet()) return true;  // an accent, for its letter
  const auto liste = tabHalte(*hier);
  auto ziel = haltVon(liste, *_eben->second);
  if (ziel != liste.end()) ++ziel;
  // The next stop must take typing, be empty and have no refused text waiting. Otherwise the key
  // is used up with a message, and _eben stays, so that Tab still goes on from there.
  const bool frei = ziel != liste.end() && tippbar(**ziel) && (*ziel)->wert.empty() &&
                    abgelehntesIn(_eben->first, **ziel) == _abgelehnte.end();
  if (!frei) {
    ebene.editor->meldung(tr("Kein Feld ist offen: weiter mit Tab"), {.fehler = true});
    return true;
  }
  _eben.reset();
  ausfuellen(*hier, *ziel, false);
  dazuTippen(*getippt);
  return true;
}

// Tab goes from the page to its first field. Who ends an entry with Enter, or has looked something up, goes on as from
// the open field.
bool FelderTeil::tasteDanach(const Taste& t) {
  const bool zusatz = t.wert >= taste::umschaltLinks && t.wert <= 0xffee;  // Shift, Ctrl, Alt …
  if (!t.unten || zusatz || ebeneOffen()) return false;
  if (weitertippen(t)) return true;
  if (t.strg() || t.alt()) return false;
  // All other keys leave the place where it was: else Tab leads to the first field, and the next letters replace it.
  const EditorPtr& e = ebene.editor;
  if (t.wert != taste::tab || !e->betrachter.hatFokus()) return false;
  // Tab uses the remembered places up. What was ended with Enter or ticked comes first; a field
  // merely left counts if the tool is still the same.
  auto eben = std::exchange(_eben, std::nullopt);
  const bool amEnde = std::exchange(_amEnde, false);
  if (!eben && gleichesWerkzeug()) eben = std::exchange(_verlassen, std::nullopt);
  if (eben) {
    const std::optional<int> hier = e->seiteMit(eben->first);
    if (hier) tab(*hier, eben->second, t.umschalt());
    // If the page is gone, the key is left to others.
    return hier.has_value();
  }
  const bool liest = st.modus == Modus::hand || st.modus == Modus::formular;
  // At the end, and with Shift, Tab passes on, so that the focus can leave the page.
  if (amEnde || t.umschalt() || !liest || !ebene.darfAusfuellen() || tabFelder(e->seitenIndex()).empty()) return false;
  aufAndererSeite(e->seitenIndex(), false);
  return true;
}

void FelderTeil::tab(int hier, const FormFeldPtr& feld, bool rueckwaerts) {
  auto liste = tabHalte(hier);
  // A field that is no stop is put into the list for this once and sorted in, which gives it its
  // neighbours.
  if (haltVon(liste, *feld) == liste.end()) {  // Tab passes totals by, but goes on from there
    liste.push_back(feld);
    liste = tabFolge(liste, ebene.editor->bearbeitung->tabReihenfolge() == "C",
                     int(ebene.editor->eintrag(hier)->seite->rotation()));
  }
  const auto it = haltVon(liste, *feld);
  const auto ziel = it - liste.begin() + (rueckwaerts ? -1 : 1);
  if (ziel >= 0 && ziel < long(liste.size())) return ausfuellen(hier, liste[size_t(ziel)], true);
  // No stop is left on this page: the entry is closed first, then the next page with a stop is
  // sought in the same direction.
  fortgehen();
  for (int s = hier + (rueckwaerts ? -1 : 1); s >= 0 && s < ebene.editor->bearbeitung->seitenzahl();
       s += rueckwaerts ? -1 : 1)
    if (!tabHalte(s).empty()) return aufAndererSeite(s, rueckwaerts);
  zurSeite();
}

void FelderTeil::weiter() {
  // Taken out at once, so a second call without a new entry goes nowhere.
  const auto eben = std::exchange(_eben, std::nullopt);
  if (const auto hier = eben ? ebene.editor->seiteMit(eben->first) : std::nullopt) tab(*hier, eben->second, false);
}

void FelderTeil::aufAndererSeite(int seite, bool rueckwaerts) {
  const auto liste = tabHalte(seite);
  // Backwards a page is entered at its last stop.
  if (!liste.empty() && ebene.darfAusfuellen()) ausfuellen(seite, rueckwaerts ? liste.back() : liste.front(), true);
}

void FelderTeil::steuerungGeaendert() {
  // A change of tool must not be held up by refused text: it is put aside as with Tab.
  _gehtFort = true;
  EingabeTeil::steuerungGeaendert();
  _gehtFort = false;
  if (st.modus != Modus::hand && st.modus != Modus::formular && !st.gehaltenJetzt()) haltLoesen();
  // Until the view is ready the request stays where it is. The exchange below takes it out, so
  // that it is carried out once.
  if (!st.feldOeffnenAnfrage || !ebene.editor->betrachter.bereit()) return;
  const auto a = *std::exchange(st.feldOeffnenAnfrage, std::nullopt);
  aufAndererSeite(a.seite, a.rueckwaerts);
}

// ---------------------------------------------------------------- on the page

void FelderTeil::malenUnten(cairo_t* c, const SeitenAnsicht& s) {
  const EditorKontext& e = *ebene.editor;
  // The view may still show a page that the document no longer has.
  if (s.index >= e.bearbeitung->seitenzahl()) return;
  const SeitenEintrag& blatt = *e.eintrag(s.index);
  const bool bauen = st.modus == Modus::feldAnlegen;
  const bool zeigen = st.felderHervorheben && (st.bereich == Bereich::formular || st.modus == Modus::formular || bauen);
  const bool lesen = st.felderHervorheben && st.modus == Modus::hand && ebene.darfAusfuellen();
  std::vector<FormFeldPtr> alle;
  // The values of all fields are gathered just for pages with a barcode, and not at each painting
  // of the others.
  if (std::ranges::count(blatt.felder, FeldTyp::barcode, &FormFeld::typ) > 0)
    for (auto& [seite, f] : e.bearbeitung->alleFelder()) alle.push_back(std::move(f));
  for (const FormFeldPtr& f : blatt.felder) {
    if (const auto a = abgelehntesIn(blatt.kennung, *f); a != _abgelehnte.end()) {
      // Painted instead of the value, without highlighting, so that the frame of the error stands
      // out.
      abgelehntesMalen(c, s, blatt, *f, a->text);
      continue;
    }
    feldMalen(c, s, blatt, *f, alle, Einstellungen::instanz().nachtmodus);
    if (!bauen && !f->zuSehen()) continue;
    if (zeigen) {
      feldHervorheben(c, s, *f);
    } else if (lesen && ausfuellbar(*f)) {
      feldToenen(c, s, *f);
    }
  }
}

Knoten FelderTeil::halt(const SeitenAnsicht& s) {
  if (!_halt || ebene.editor->seiteMit(_halt->first) != s.index) return nullptr;
  const auto alle = ebene.felder(s.index);
  // Looked up at each building, so that the frame follows a field that was replaced and goes when
  // there is none any more.
  const auto it = std::ranges::find_if(alle, [&](const FormFeldPtr& f) { return gleich(*f, *_halt->second); });
  if (it == alle.end()) return nullptr;
  const FormFeldPtr f = *it;
  const Rechteck ort = zuBildschirm(f->rechteck, s);
  const std::string name = genannt(*f);
  return Druck({.inhalt = feldRahmen(FELD_RAHMEN, 2),
                .bei =
                    [this, seite = s.index, f] {
                      constexpr double PAUSE = 1000;  // blanks and Enter between words that go nowhere press nothing
                      // Counts from the last letter typed here. halten sets _vergebens far into
                      // the past, so the first press on a new field works at once.
                      if (Schleife::instanz().jetzt() - _vergebens >= PAUSE) ebene.feldTippen(seite, f);
                    },
                .gewaehlt = f->an(),
                .anfangsFokus = true,
                .rolle = f->istAuswahl() ? Rolle::haken : Rolle::knopf})
      .durchlaessig()
      .vorlesen(f->typ == FeldTyp::optionsfeld ? name + " " + f->exportwert : name)
      .tasten([this, seite = s.index, f](const Taste& t) {
        if (t.unten && t.wert == taste::escape) return abbrechen();
        // Before the check for typing, so that the arrows choose within a group of radio buttons.
        if (t.unten && gruppenTaste(seite, f, t)) return true;
        if (t.unten && schreibt(t)) {
          _vergebens = Schleife::instanz().jetzt();
          ebene.editor->meldung(tr("Hier wird nichts geschrieben: {0}", {genannt(*f)}), {.fehler = true});
          return true;
        }
        if (!t.unten || t.wert != taste::tab || t.strg() || t.alt()) return false;
        tab(seite, f, t.umschalt());
        return true;
      })
      .als("feld_halt_" + std::to_string(it - alle.begin()))
      .platz({.links = ort.x, .oben = ort.y, .breite = ort.b, .hoehe = ort.h});
}

Kinder FelderTeil::bauen(const SeitenAnsicht& s) {
  // An open field takes the place of the held one, on its own page.
  if (!offen() || s.index != seite()) return Kinder(halt(s));
  constexpr double vorgabe = 10, kleinste = 6;
  const Rechteck ort = zuBildschirm(_feld->rechteck, s);
  const int gedreht = felddrehung(s, *ebene.editor->eintrag(s.index), *_feld);
  // Turned by a quarter, the width on the screen is the height of the line.
  const double hoehe = gedreht & 1 ? ort.b : ort.h;  // as it is read
  const double groesse = (_feld->schriftgroesse > 0 ? _feld->schriftgroesse : vorgabe) * s.faktor;
  FeldArt feld = this->feld();
  feld.platzhalter = _feld->hinweis;
  feld.mehrzeilig = _feld->mehrzeilig && !_feld->kennwort;
  feld.verdeckt = _feld->kennwort;
  feld.maxZeichen = size_t(std::max(0, _feld->maxLaenge));
  // Cells need a comb field of a single, visible line; 0 means none.
  feld.zellen = _feld->kamm && !feld.mehrzeilig && !feld.verdeckt ? _feld->maxLaenge : 0;
  feld.zahl = _feld->hatFormat() || _feld->kommazahl;
  // 0, 1 and 2 for left, middle and right become 0, 0.5 and 1.
  feld.ausrichtung = _feld->ausrichtung / 2.0;
  feld.drehung = gedreht;
  // At most 80 % of the height and at least 6: size 12 at a factor of 1.5 is 18, which a field 20
  // high limits to 16.
  const double schrift = std::max(kleinste, std::min(groesse, 0.8 * hoehe));
  feld.schrift = genaueSchrift({}, schrift);
  feld.zeilenhoehe = schrift;  // each line where it will stand afterwards
  feld.farbe = 0xFF000000;
  const auto grund = [zellen = feld.zellen, gedreht](cairo_t* c, double b, double h) {
    abgerundet(c, 0, 0, b, h, 4);
    nehmen(c, GRUND);
    cairo_fill(c);
    const cairo_matrix_t lage = gedrehteFlaeche(gedreht, b, h);
    cairo_transform(c, &lage);
    // After the turn one draws in reading direction, so width and height change places before the
    // cells are divided.
    if (gedreht & 1) std::swap(b, h);
    nehmen(c, FELD_RAHMEN);
    // Lines between the cells, none at the edges: five cells on 100 have them at 20, 40, 60 and
    // 80.
    for (int i = 1; i < zellen; ++i) cairo_rectangle(c, std::round(b * i / zellen), 0, 1, h);
    cairo_fill(c);
  };
  // Without a margin the typed characters stand exactly in the cells that the ground draws.
  const int rand = feld.zellen > 0 ? 0 : std::max(2, int(std::lround(FELDTEXT_RAND * s.faktor)));
  const double erste = grundlinieMehrzeilig(FELDTEXT_RAND * s.faktor, schrift);
  // Moves the first line down by the difference of the two baselines, to where it stands once the
  // field is painted.
  const int oben = feld.mehrzeilig ? int(std::lround(erste - grundlinieEinzeilig(schrift, schrift))) : 0;
  const std::array<int, 4> raender{rand, oben, rand, 0};  // left, top, right and bottom, as it is read
  // Turns the margins with the field: at one quarter turn the left edge gets index (0 - 1) & 3 =
  // 3, the bottom margin.
  const auto kante = [&](int i) { return raender[size_t(i - gedreht) & 3]; };
  const bool mitAngebot = _feld->typ != FeldTyp::text;
  // The offer depends on the text, so it is built again with each change.
  if (mitAngebot) feld.beiAenderung = [this](std::string) { ebene.neu(); };
  Kinder aus{Schichten({Malen(grund, 1 + size_t(gedreht)),
                        Feld(std::move(feld))
                            .vorlesen(genannt(*_feld))
                            .als("feld_eingabe")
                            .rand(kante(0), kante(1), kante(2), kante(3)),
                        feldRahmen(FELD_RAHMEN)})
                 .als("feld")
                 .platz({.links = ort.x, .oben = ort.y, .breite = ort.b, .hoehe = ort.h})};
  if (mitAngebot) aus.dazu(angebot(s, ort));
  return aus;
}

// The calendar or the choices: below the field when there is room in the view, else above it, else beside it.
Knoten FelderTeil::angebot(const SeitenAnsicht& s, const Rechteck& feld) {
  constexpr int rand = 8, breite = 260, hoehe = 240;
  const bool datum = _feld->typ == FeldTyp::datum;
  // In coordinates of the page: if it begins 300 above the view, rechteck.y is -300 and the view's
  // top is at 300.
  const double noetig = datum ? KALENDER_HOEHE : hoehe, oben = -s.rechteck.y;  // of the view
  const double unten = oben + ebene.editor->betrachter.hoehe();
  const double links = -s.rechteck.x, ganz = (datum ? KALENDER_BREITE : breite) + 2 * rand + 2;
  // Moved to the left until it fits into the view, but not beyond its left edge.
  const double x = std::max(links, std::min(feld.x, links + ebene.editor->betrachter.breite() - ganz));
  // In a view from 0 to 800 a field at 700, 20 high, leaves 76 below and 696 above: a list needing
  // 240 goes above. There it is placed by its lower edge, so that a short list still sits close to
  // the field.
  const Platz platz = unten - feld.y - feld.h - 4 >= noetig ? Platz{.links = x, .oben = feld.y + feld.h + 4}
                      : feld.y - 4 - oben >= noetig
                          ? Platz{.links = x, .unten = s.rechteck.h - feld.y + 4}
                          : Platz{.links = feld.x + feld.b + 4, .oben = std::max(oben, unten - noetig)};
  // Replaces the whole text and closes the field, which takes the value over as if it had been
  // typed.
  const auto nehmen = [this](const std::string& wert) {
    text.auswaehlen(0, text.text().size());
    text.einfuegen(wert);
    beenden();
  };
  Knoten inhalt;
  if (datum) {
    Knoten leeren = text.text().empty()
                        ? nullptr
                        : Knopf({.text = tr("Leeren"), .bei = [nehmen] { nehmen(""); }}).mitte().als("leeren");
    inhalt = Spalte({Kalender({.getippt = text.text(), .muster = _feld->formatArt, .bei = nehmen}), std::move(leeren)})
                 .groesse(KALENDER_BREITE, -1);
  } else {
    Kinder zeilen;
    const auto hier = eintrag();
    for (size_t i = 0; i < _feld->optionen.size(); ++i)
      zeilen.dazu(Kachel({.titel = _feld->optionen[i],
                          .bei =
                              [this, nehmen, i] {
                                // Before nehmen, which closes the field: pruefen needs _wahl to
                                // tell entries of the same wording apart.
                                _wahl = i;
                                nehmen(_feld->optionen[i]);
                              },
                          .gewaehlt = hier == i && (nurAuswahl(*_feld) || _feld->optionen[i] == text.text()),
                          .dicht = true})
                      .als("option_" + std::to_string(i)));
    inhalt = Begrenzt(Rollen(Spalte(std::move(zeilen))), breite, hoehe).groesse(breite, -1);
  }
  return knopfreihe({std::move(inhalt).rand(rand)})
      .klasse("erhoben rahmen schatten")
      .als(datum ? "feld_kalender" : "feld_eintraege")
      .platz(platz);
}

}  // namespace ostrel

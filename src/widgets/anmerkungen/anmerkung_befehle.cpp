/*
 * Carries out what menus and keys do to the selected annotations. A command computes replacements
 * from the selection, and `aendern` exchanges old for new through the document's editing object,
 * inside `e->aendern` together with the selection that must follow. Annotations are replaced by
 * new objects rather than changed in place, so comparing pointers tells whether something changed.
 * Where a command waits for a dialog, it takes what it needs from the selection before and checks
 * afterwards that the editor is still shown.
 */
#include "widgets/anmerkungen/anmerkung_befehle.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/dokument/ablage.h"
#include "data/dokument/seiten_auswahl.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/auf_bild.h"
#include "data/modell/anmerkungen/link_ziel.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/urteile.h"
#include "data/plattform/einstellungen.h"
#include "engine/seiteneinheit.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/tastatur.h"
#include "ui/eingabe_fragen.h"
#include "widgets/anmerkungen/sicht.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"

namespace ostrel {
namespace {

using Liste = AnmerkungsBefehle::Liste;

constexpr double KOPIE_DANEBEN = 10;  // points

// Compares pointers: an equal copy does not count as contained.
bool enthaelt(const Liste& liste, const AnmerkungPtr& a) {
  return std::find(liste.begin(), liste.end(), a) != liste.end();
}

std::string anzahl(size_t n) { return std::to_string(n); }

// Takes over only what is set in `s` and what the kind of annotation has, so one style can be
// applied to a mixed selection.
AnmerkungPtr mitStil(const Anmerkung& a, const AnmerkungsSteuerung::Stil& s) {
  return a.kopie([&](AnmerkungsDaten& k) {
    if (s.farbe && a.art != AnmerkungsArt::bild) k.farbe = *s.farbe;
    if (s.breite && hatBreite(a.art)) k.breite = *s.breite;
    if (s.gefuellt && fuellbar(a.art)) k.gefuellt = *s.gefuellt;
    if (s.deckkraft && hatDeckkraft(a.art)) k.deckkraft = *s.deckkraft;
  });
}

// Turns two parallel lists into a change for each annotation. `neue` needs at least as many
// entries as `alte`. The lookup goes by address, and `at` throws for an annotation that was not in
// `alte`, so the result fits only the very objects it was made from.
AnmerkungsBefehle::Aenderung jedesWird(const Liste& alte, const Liste& neue) {
  std::unordered_map<const Anmerkung*, AnmerkungPtr> werden;
  for (size_t i = 0; i < alte.size(); ++i) werden[alte[i].get()] = neue[i];
  return [werden = std::move(werden)](const Anmerkung& a) { return werden.at(&a); };
}

}  // namespace

// What the arrow keys have moved since one was pressed.
struct AnmerkungsBefehle::Schub {
  // `vorher` is the state before the first press, `jetzt` the one after the latest; `jetzt` is
  // empty until a move has been made.
  SeitenStand vorher, jetzt;
  int seite = 0;
  // The annotations as they were before the first press; each press moves these again by the whole
  // of `um`.
  Liste alte;
  PdfPunkt um{};
};

AnmerkungsBefehle::AnmerkungsBefehle(EditorPtr editor) : EditorTeil(std::move(editor)) {}
AnmerkungsBefehle::~AnmerkungsBefehle() = default;

AnmerkungsEbene& AnmerkungsBefehle::ebene() const { return *e->gewiss<AnmerkungsTeil>()->ebene; }
AnmerkungsSteuerung& AnmerkungsBefehle::st() const { return *e->gewiss<AnmerkungsTeil>()->steuerung; }
// A page index past the end gives an empty list that lives as long as the program, so returning a
// reference is fine.
const Liste& AnmerkungsBefehle::seite(int index) const {
  static const Liste leer;
  return index < e->bearbeitung->seitenzahl() ? e->eintrag(index)->anmerkungen : leer;
}

void AnmerkungsBefehle::start() {
  _tasten = Tastatur::instanz().anmelden([this](const Taste& t) {
    // A fresh press ends the running move, while the repeats of a held key continue it. So holding
    // an arrow key makes one undo step, and pressing it again makes another.
    if (!t.wiederholt) _schub.reset();
    return false;
  });
}
void AnmerkungsBefehle::ende() { Tastatur::instanz().abmelden(_tasten); }

bool AnmerkungsBefehle::darf() const { return e->darfKommentieren() && ebene().aenderbar(); }

// ---------------------------------------------------------------- changing

Liste AnmerkungsBefehle::gruppe(int seite, const AnmerkungPtr& a) const {
  // An annotation that is part of the selection stands for the whole selection; any other stands
  // for itself alone.
  const bool dabei = st().auswahl && st().auswahl->seite == seite && st().istAusgewaehlt(a);
  return dabei ? st().ausgewaehlte() : Liste{a};
}

void AnmerkungsBefehle::gruppeAendern(int seite, const Liste& alte, const Aenderung& aendern, bool auchGesperrte) {
  // The new objects are selected, since the old ones are no longer on the page.
  if (darf()) st().mehrereAuswaehlen(seite, this->aendern(seite, alte, aendern, auchGesperrte));
}

Liste AnmerkungsBefehle::aendern(int seite, const Liste& alte, const Aenderung& aendern, bool auchGesperrte) {
  // Without permission the old list comes back, so callers can go on with the result either way.
  if (!darf()) return alte;
  std::vector<std::pair<AnmerkungPtr, AnmerkungPtr>> paare;
  Liste neue;
  bool gesperrt = false;
  // A copy from before the change: the measuring below needs the areas as they were and as they
  // will be.
  const std::vector<Messbereich> bereiche = e->eintrag(seite)->messbereiche;
  for (const AnmerkungPtr& a : alte) {
    const bool bleibt = a->gesperrt && !auchGesperrte;
    gesperrt = gesperrt || bleibt;
    // A locked annotation keeps its own pointer, which marks it as unchanged in the loop below.
    neue.push_back(bleibt ? a : aendern(*a));
  }
  // Needs the complete new list, because images may take their measuring areas along. That is why
  // measuring has a loop of its own after the first one.
  const std::vector<Messbereich> danach = mitBildern(bereiche, alte, neue);
  for (size_t i = 0; i < alte.size(); ++i) {
    if (neue[i] != alte[i]) neue[i] = umgemessen(*alte[i], neue[i], bereiche, danach);  // it may lie elsewhere now
    paare.emplace_back(alte[i], neue[i]);
  }
  if (gesperrt) e->meldung(tr("Gesperrte Anmerkungen bleiben unverändert"));
  // The exchange and the update of the selection belong in one step, so that the selection does
  // not point to objects that are gone.
  e->aendern([&] {
    e->bearbeitung->anmerkungenErsetzen(seite, paare);
    st().nachziehen(paare);
  });
  st().melden();
  return neue;
}

void AnmerkungsBefehle::auswahlAendern(const Aenderung& aendern, bool auchGesperrte) {
  if (!st().auswahl || !darf()) return;
  // A copy, because replacing the annotation changes the selection it came from.
  const AnmerkungAufSeite alt = *st().auswahl;
  if (alt.anmerkung->gesperrt && !auchGesperrte) return e->meldung(tr("Gesperrte Anmerkungen bleiben unverändert"));
  ersetzen(alt, aendern(*alt.anmerkung));
}

void AnmerkungsBefehle::ersetzen(const AnmerkungAufSeite& alt, const AnmerkungPtr& neu) {
  ebene().aendern(alt.seite, alt.anmerkung, neu);
  // The new object is selected only if it really arrived on the page.
  if (enthaelt(seite(alt.seite), neu)) st().imWerkzeugAuswaehlen({{neu, alt.seite}});
}

void AnmerkungsBefehle::ersetzenDurch(int seite, const AnmerkungPtr& alt, Liste neue) {
  Liste liste = this->seite(seite);
  const auto ort = std::find(liste.begin(), liste.end(), alt);
  // Stops if the old annotation is no longer on the page, or if there is nothing to put in its
  // place.
  if (ort == liste.end() || neue.empty() || !darf()) return;
  neue.front() = mitNeuemWert(*alt, neue.front());
  // `erase` returns the place behind the removed one, so the new annotations take over its
  // position in the stack, in their own order.
  liste.insert(liste.erase(ort), neue.begin(), neue.end());
  e->aendern([&] {
    e->bearbeitung->anmerkungenAendern(seite, std::move(liste));
    st().nachziehen(alt, neue.front());
  });
  st().mehrereAuswaehlen(seite, neue);
}

void AnmerkungsBefehle::stil(const AnmerkungsSteuerung::Stil& neu) {
  // Also kept when nothing is selected; the selection is changed only after that.
  st().stil(neu);
  if (st().auswahl)
    gruppeAendern(st().auswahl->seite, st().ausgewaehlte(), [&](const Anmerkung& a) { return mitStil(a, neu); });
}

// ---------------------------------------------------------------- deleting, stacking, more of the same

size_t AnmerkungsBefehle::loeschen() {
  if (!st().auswahl || !darf()) return 0;
  const int seite = st().auswahl->seite;
  Liste weg = st().ausgewaehlte();
  // Locked ones are taken out of the list and stay on the page; the message appears if there was
  // at least one.
  if (std::erase_if(weg, [](const AnmerkungPtr& a) { return a->gesperrt; }))
    e->meldung(tr("Gesperrte Anmerkungen bleiben unverändert"));
  if (weg.empty()) return 0;
  // Deselected before the removal, so the selection never refers to a removed annotation.
  st().imWerkzeugAuswaehlen({});
  e->aendern([&] { e->bearbeitung->anmerkungenEntfernen(seite, weg); });
  // How many really went; `kopieren` uses it to tell a cut from a copy.
  return weg.size();
}
void AnmerkungsBefehle::auswahlLoeschen() { loeschen(); }

void AnmerkungsBefehle::umstapeln(int seite, const Liste& anmerkungen, Stapel wohin) {
  Liste neu = ostrel::umstapeln(this->seite(seite), anmerkungen, wohin);
  // Nothing is recorded when the order stays the same, for instance when the topmost is brought to
  // the top.
  if (neu == this->seite(seite) || !darf()) return;
  e->aendern([&] { e->bearbeitung->anmerkungenAendern(seite, std::move(neu)); });
  st().mehrereAuswaehlen(seite, anmerkungen);
}

void AnmerkungsBefehle::beurteilen(AnmerkungsDaten& a, KommentarStatus status) {
  // Setting the status it already has leaves author and time untouched.
  if (a.status == status) return;
  ostrel::beurteilen(a, {status, Einstellungen::instanz().autor, jetzt()});
}

void AnmerkungsBefehle::duplizieren(int seite, const Liste& anmerkungen) {
  if (!darf()) return;
  Liste neue;
  const SeitenSicht sicht = sichtAuf(*e, seite);
  // The shift is meant as seen on the screen; `versatz` converts it for a turned page.
  PdfPunkt um = sicht.versatz(KOPIE_DANEBEN, KOPIE_DANEBEN);
  // Adds the way back onto the page, worked out for the group as a whole, so the copies keep their
  // distances from each other.
  um = um + sicht.wegAufSeite(platzVon(anmerkungen).verschoben(um.x, um.y));
  const std::vector<Messbereich> bereiche = e->eintrag(seite)->messbereiche;
  // Taken in stacking order, not in the order of selecting, so the copies overlap like their
  // originals.
  for (const AnmerkungPtr& a : gestapelt(anmerkungen, *e->bearbeitung, seite)) {
    const AnmerkungPtr kopie = dupliziert(*a, 0)->verschoben(um.x, um.y);
    // A copy whose image is duplicated along with it keeps its measurement; any other is measured
    // again at its new place.
    neue.push_back(mitSeinemBild(*a, anmerkungen) ? kopie : umgemessen(*a, kopie, bereiche, bereiche));
  }
  einsetzen(seite, std::move(neue));
}

Liste AnmerkungsBefehle::angekommen(int seite, const Liste& alte, Liste neue) const {
  const Herkunftsseite hier = herkunftVon(*e->bearbeitung, seite);
  // The message only informs; the annotations are brought onto the page in either case.
  if (wirdZuGross(alte, neue, hier.sicht)) e->meldung(amRandText());
  return ostrel::angekommen(alte, std::move(neue), hier);
}

AnmerkungsBefehle::Aenderung AnmerkungsBefehle::gedreht(int seite, const Liste& anmerkungen, double grad) {
  // `da` is what the last turn put on the page, `frei` the same before it was brought back inside.
  // If exactly that list is turned again, the turn starts from `frei`, so shifts at the edge do
  // not add up over several turns.
  const Liste von = anmerkungen == _gedreht.da ? _gedreht.frei : anmerkungen;
  Liste neue = zusammenGedreht(von, grad, herkunftVon(*e->bearbeitung, seite).sicht.drehung);
  if (neue == von) {
    // Explains why nothing turned, if at least one annotation could have moved. For 180 the
    // remainder is 0 and the first text applies; for 30 it is 30 and the second does.
    if (std::ranges::any_of(neue, [](const AnmerkungPtr& a) { return beweglich(*a); }))
      e->meldung(std::remainder(grad, 90) == 0 ? tr("Texte werden nicht auf den Kopf gestellt")
                                               : tr("Bilder und Texte lassen sich nur um 90°, 180° oder 270° drehen"));
    // Maps each annotation to itself, so the caller still gets a usable change.
    return jedesWird(anmerkungen, anmerkungen);
  }
  // Remembered for the next call; a different selection will not equal `da` and starts afresh.
  _gedreht = {angekommen(seite, anmerkungen, neue), neue};
  return jedesWird(anmerkungen, _gedreht.da);
}
void AnmerkungsBefehle::drehen(int seite, const Liste& anmerkungen, double grad) {
  gruppeAendern(seite, anmerkungen, gedreht(seite, anmerkungen, grad));
}

void AnmerkungsBefehle::skalieren(double faktor) {
  if (!st().auswahl) return;
  const Liste alle = st().ausgewaehlte();
  // A single annotation is scaled by itself; several are scaled as a group, so their arrangement
  // grows with them.
  if (alle.size() < 2) return auswahlAendern([&](const Anmerkung& a) { return skaliert(a, faktor); });
  gruppeAendern(st().auswahl->seite, alle, jedesWird(alle, zusammenSkaliert(alle, faktor)));
}

void AnmerkungsBefehle::spiegeln(int seite, const Liste& anmerkungen, bool waagrecht) {
  // On a page turned by a quarter, left and right on the screen run along the other axis of the
  // page. With `waagrecht` true and a rotation of 1, x becomes false.
  const bool x = waagrecht != bool(sichtAuf(*e, seite).drehung % 2);
  Liste neue = zusammenGespiegelt(anmerkungen, x);
  // Only when nothing changed at all and an image is among them; in a mixed selection the others
  // are mirrored without a message.
  if (neue == anmerkungen && std::ranges::count(anmerkungen, AnmerkungsArt::bild, &Anmerkung::art))
    return e->meldung(tr("Bilder werden nicht gespiegelt, und was auf ihnen liegt, bleibt an seiner Stelle"));
  gruppeAendern(seite, anmerkungen, jedesWird(anmerkungen, angekommen(seite, anmerkungen, std::move(neue))));
}

Aufgabe<> AnmerkungsBefehle::ausrichten(Ausrichtung wie) {
  if (!st().auswahl) co_return;
  // Page and selection are noted before the question, because the dialog gives control away.
  const int seite = st().auswahl->seite;
  const Liste alte = st().ausgewaehlte();
  double abstand = 0;
  if (wie == Ausrichtung::waagrechtAbstand || wie == Ausrichtung::senkrechtAbstand) {
    // Only the two kinds that set a distance ask for a number.
    const auto mm = co_await zahlErfragen(
        {.titel = tr("Abstand zwischen den Objekten (mm)"), .dahinter = "mm", .vorgabe = 5, .max = 5000});
    if (!mm || !e->gezeigt()) co_return;
    // From millimetres to points and on to the page's own unit: 5 mm are about 14.17 points, which
    // is 7.09 units on a page whose unit measures 2 points.
    abstand = *mm / MM_JE_PUNKT / punkteJeEinheit(e->eintrag(seite)->seite);
  }
  Liste neue = ostrel::ausrichten(alte, wie, abstand, sichtAuf(*e, seite).drehung);
  gruppeAendern(seite, alte, jedesWird(alte, angekommen(seite, alte, std::move(neue))));
}

void AnmerkungsBefehle::einsetzen(int seite, Liste neue) {
  // `neue` is copied here because the lines below still need it; the selection takes it over last.
  e->aendern([&] { e->bearbeitung->anmerkungenHinzufuegen({{seite, neue}}); });
  for (const AnmerkungPtr& a : neue) ebene().sichtbarMachen(seite, a);
  st().mehrereAuswaehlen(seite, std::move(neue));
}

Aufgabe<> AnmerkungsBefehle::auswahlWiederholen() {
  if (!st().auswahl || !darf()) co_return;
  const int seite = st().auswahl->seite;
  // Stacked and stored before the question, so the copies repeat what was selected when the
  // command began.
  const Liste was = gestapelt(st().ausgewaehlte(), *e->bearbeitung, seite);
  const auto antwort = co_await textErfragen(tr("Auf Seiten wiederholen (z. B. alle, 2-5, 7)"), tr("alle"), false);
  const std::string text = getrimmt(antwort.value_or(""));
  // An empty answer counts as cancelling. The right to edit is asked again, since it may have
  // changed while the dialog was open.
  if (text.empty() || !e->gezeigt() || !darf()) co_return;
  SeitenWahl seiten;
  try {
    seiten = bereichLesen(text, e->bearbeitung->seitenzahl());
  } catch (const FormatFehler&) {
    co_return e->meldung(tr("Seitenangabe nicht lesbar: {0}", {text}));
  }
  // Counted by the editing object, so the message gives the pages actually filled, not the pages
  // asked for.
  int gesetzt = 0;
  e->aendern([&] { gesetzt = e->bearbeitung->anmerkungWiederholen(seite, was, {seiten.begin(), seiten.end()}); });
  std::string meldung = tr("Auf {0} weitere Seite(n) gesetzt", {std::to_string(gesetzt)});
  // A mark for redaction must cover the same words there: nobody knows that where the page is another one.
  std::vector<std::string> andere;
  const SichtRahmen hier = sichtAuf(*e, seite).ganz();
  const bool schwaerzt = std::ranges::count(was, AnmerkungsArt::schwaerzung, &Anmerkung::art) > 0;
  for (const int i : seiten) {
    const SichtRahmen r = sichtAuf(*e, i).ganz();
    // Differences up to 1 pass as the same size: widths of 595 and 595.4 do, 595 and 612 do not.
    const bool anders = std::max(std::fabs(r.breite - hier.breite), std::fabs(r.hoehe - hier.hoehe)) > 1;
    // Pages are counted from 0 here and shown from 1. Redactions are named for a different size
    // alone, other annotations only if they do not fit.
    if ((schwaerzt && anders) || !passtAuf(was, sichtAuf(*e, seite), sichtAuf(*e, i)))
      andere.push_back(std::to_string(i + 1));
  }
  if (!andere.empty())
    meldung += "\n" + tr("Diese sind anders groß als diese Seite, bitte nachsehen: {0}", {verbunden(andere, ", ")});
  e->meldung(std::move(meldung));
}

Aufgabe<> AnmerkungsBefehle::auswahlText() {
  if (!st().auswahl || !darf()) co_return;
  const auto [a, seite] = *st().auswahl;
  // The page is remembered by its identifier, because its index may shift while the dialog is
  // open. If it is gone afterwards, nothing is changed.
  const int64_t kennung = e->eintrag(seite)->kennung;
  const auto antwort = co_await textErfragen(a->art == AnmerkungsArt::notiz ? tr("Notiz") : tr("Text ändern"),
                                             textZumTippen(*a), a->art != AnmerkungsArt::link);
  // An answer of nothing but blanks is treated like cancelling, so the text cannot be emptied this
  // way.
  if (getrimmt(antwort.value_or("")).empty() || !e->gezeigt()) co_return;
  if (const auto hier = e->seiteMit(kennung)) ebene().textAendern(*hier, a, *antwort);
}

// ---------------------------------------------------------------- clipboard

bool AnmerkungsBefehle::kopieren(bool ausschneiden) {
  // The result says whether the key was used up. False leaves it to others; true is also returned
  // when cutting is refused.
  if (e->ansicht.modus != EditorModus::lesen || !st().auswahl) return false;
  // If the selection is out of view, this press only scrolls to it and the next one cuts.
  if (ausschneiden && (!darf() || !gezeigteAuswahl())) return true;
  const int seite = st().auswahl->seite;
  // Taken before the deletion, which clears the selection.
  const Liste alle = gestapelt(st().ausgewaehlte(), *e->bearbeitung, seite);
  const size_t weg = ausschneiden ? loeschen() : 0;
  e->neu([&] { AnmerkungsAblage::setzen(alle, e->bearbeitung, seite, weg > 0); });
  if (weg > 0) e->meldung(tr("{0} Anmerkung(en) ausgeschnitten", {anzahl(weg)}));
  if (!ausschneiden) e->meldung(tr("{0} Anmerkung(en) kopiert", {anzahl(alle.size())}));
  return true;
}

bool AnmerkungsBefehle::einfuegen() {
  if (st().korrigiert() && st().korrekturAuswahl) return false;  // the key belongs to the text being typed
  if (e->ansicht.modus != EditorModus::lesen || AnmerkungsAblage::leer() || !e->bearbeitung->seitenzahl()) return false;
  // Used up although nothing is pasted, since the clipboard does hold annotations.
  if (!darf()) return true;
  const int seite = e->arbeitsSeite();
  Liste neue = AnmerkungsAblage::holen(e->bearbeitung, seite);
  std::string meldung = tr("{0} Anmerkung(en) eingefügt", {anzahl(neue.size())});
  if (!AnmerkungsAblage::passt(e->bearbeitung, seite)) meldung += "\n" + amRandText();
  // Pasting ends any drawing tool, so the new annotations can be moved at once.
  st().modusSetzen(Modus::auswahl);
  einsetzen(seite, std::move(neue));
  // `einsetzen` has selected the new ones, so this brings them into view; its result does not
  // matter here.
  gezeigteAuswahl();
  e->meldung(std::move(meldung));
  return true;
}

void AnmerkungsBefehle::einfuegenHier(PunktAufSeite ort) {
  if (AnmerkungsAblage::leer() || !darf()) return;
  Liste neue =
      AnmerkungsAblage::holen(e->bearbeitung, ort.seite, ObereEcke{ort.punkt, sichtAuf(*e, ort.seite).drehung});
  st().modusSetzen(Modus::auswahl);
  einsetzen(ort.seite, std::move(neue));
  if (!AnmerkungsAblage::passt(e->bearbeitung, ort.seite)) e->meldung(amRandText());
}

void AnmerkungsBefehle::werkzeugTippen(PunktAufSeite ort) { st().tippAnfordern(ort.seite, ort.punkt); }

// ---------------------------------------------------------------- keys

bool AnmerkungsBefehle::geste(Geste geste) {
  if (geste == Geste::kopieren || geste == Geste::ausschneiden) return kopieren(geste == Geste::ausschneiden);
  if (geste == Geste::einfuegen) return einfuegen();
  // Deleting is for reading mode only, and not while there is a selection in text being corrected:
  // then the key is passed on.
  if (geste != Geste::loeschen || e->ansicht.modus != EditorModus::lesen || st().korrekturAuswahl || !st().auswahl)
    return false;
  // With the selection out of view, the first press shows it and the second deletes.
  if (gezeigteAuswahl()) auswahlLoeschen();
  return true;
}

PdfRechteck AnmerkungsBefehle::auswahlRahmen() const { return umrissVon(st().ausgewaehlte()); }

// Who has read on does not see what a key would delete, or has pasted: it comes into view first.
bool AnmerkungsBefehle::gezeigteAuswahl() {
  // Needs a selection; every caller has made sure of one.
  const int seite = st().auswahl->seite;
  const PdfRechteck rahmen = auswahlRahmen();
  const bool da = e->imBlick(seite, rahmen);
  if (!da) e->betrachter.gehZuRechteck(seite, rahmen, SeitenLage::mitte);
  // Tells whether it was in view before the scrolling, so false means that the user is only now
  // being shown it.
  return da;
}

// Marks stay on their text. What is out of view stays where it is, and the keys scroll.
bool AnmerkungsBefehle::schieben(double dx, double dy) {
  if (!st().auswahl || !e->imBlick(st().auswahl->seite, auswahlRahmen())) return false;
  Liste alle = st().ausgewaehlte();
  std::erase_if(alle, [](const AnmerkungPtr& a) { return istMarkierung(a->art); });
  if (alle.empty()) return false;
  if (!darf()) return true;
  PdfBearbeitung& b = *e->bearbeitung;
  // Starts a new move if none is running, or if the document has changed since the last press:
  // what the undo below would take back must be the move itself.
  if (!_schub || _schub->jetzt != b.stand())
    _schub = std::make_unique<Schub>(Schub{b.stand(), {}, st().auswahl->seite, std::move(alle)});
  Schub& s = *_schub;
  const SeitenSicht sicht = sichtAuf(*e, s.seite);
  // Adds up the way over all presses: three steps of 10 give 10, 20 and 30, each counted from the
  // original place.
  s.um = s.um + sicht.versatz(dx, -dy);
  // Holds the group on the page. The correction goes into the total, so pressing against the edge
  // does not pile up a distance that would have to be undone on the way back.
  s.um = s.um + sicht.wegAufSeite(platzVon(s.alte).verschoben(s.um.x, s.um.y));
  // Takes back the previous press before the originals are moved by the new total, so a whole run
  // leaves one undo step.
  if (s.jetzt) e->aendern([&] { b.rueckgaengig(); });
  gruppeAendern(s.seite, s.alte,
                [&](const Anmerkung& a) { return beweglich(a) ? a.verschoben(s.um.x, s.um.y) : a.shared_from_this(); });
  // The state is the same as before the run, so no change was recorded. Keeping the move would
  // make the next press undo something older.
  if (b.stand() == s.vorher) {
    _schub.reset();  // nothing to take back next time
  } else {
    s.jetzt = b.stand();
  }
  if (st().auswahl && !e->imBlick(st().auswahl->seite, auswahlRahmen()))  // the next press moves it on
    e->betrachter.gehZuRechteck(st().auswahl->seite, auswahlRahmen(), SeitenLage::standard, 0);
  return true;
}

// ---------------------------------------------------------------- places

std::optional<AnmerkungAufSeite> AnmerkungsBefehle::anmerkungBei(Punkt fenster) const {
  const auto ort = e->betrachter.stelleBei(fenster);
  // A place beyond the last page counts as no hit.
  if (!ort || ort->index >= e->bearbeitung->seitenzahl()) return {};
  const AnmerkungPtr a = ebene().treffer(ort->index, {ort->punkt.x, ort->punkt.y});
  return a ? std::optional<AnmerkungAufSeite>({a, ort->index}) : std::nullopt;
}

}  // namespace ostrel

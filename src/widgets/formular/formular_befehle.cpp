/*
 * Handles a form while it is being filled in. A tap on a field comes through the hook set in
 * start() to antippen, which asks for a value, checks it and writes it with setzen. After a change
 * geaendert looks at the whole form again and tells of entries that are no numbers, of totals left
 * to a script and of hidden fields that could be shown. What was already told, and which values
 * were known then, is kept in members, so that messages do not repeat with each entry. The rest
 * acts on the form as a whole, such as resetting it.
 */
#include "widgets/formular/formular_befehle.h"

#include <algorithm>
#include <set>

#include "app/datei_dialoge.h"
#include "data/bilder/bild_sicher.h"
#include "data/bilder/bild_vorbereiten.h"
#include "data/dokument/handschrift.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/formular/formular_rechnen.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/navigator.h"
#include "ui/datum_waehlen.h"
#include "ui/eingabe_fragen.h"
#include "ui/link_oeffnen.h"
#include "ui/rueckfragen.h"
#include "widgets/anmerkungsebene/anmerkungsebene.h"
#include "widgets/anmerkungsebene/felder.h"
#include "widgets/formular/barcode_dialog.h"
#include "widgets/formular/eintrag_waehlen.h"
#include "widgets/formular/feld_entwurf.h"
#include "widgets/formular/reihenfolge_dialoge.h"
#include "widgets/kern/ausgabe.h"
#include "widgets/kern/handschrift.h"

namespace ostrel {
namespace {

// The new value of a date, menu, list or text; nothing when it was cancelled.
Aufgabe<std::optional<Eintragswahl>> feldWertErfragen(FormFeldPtr feld) {
  if (feld->typ == FeldTyp::menue || feld->typ == FeldTyp::liste) co_return co_await eintragWaehlen(std::move(feld));
  const auto wert = feld->typ == FeldTyp::datum ? co_await datumWaehlen(feld->name, feld->wert, feld->formatArt)
                                                : co_await textErfragen(feld->name, feld->wert, feld->mehrzeilig);
  co_return wert ? std::optional(Eintragswahl{*wert}) : std::nullopt;
}

// Those that ask for more fields.
std::vector<FormFeldPtr> neueAntworten(const SeitenStand& vorher, std::vector<FormFeldPtr> felder) {
  std::erase_if(felder, [](const FormFeldPtr& f) {
    return f->blendetEin.empty() || f->wert.empty() || (f->istAuswahl() && !f->an());
  });
  if (felder.empty() || !vorher) return felder;
  std::set<std::pair<std::string, std::string>> alte;
  for (const SeitenEintragPtr& s : *vorher)
    for (const FormFeldPtr& f : s->felder) alte.emplace(f->name, f->wert);
  // Name and value are compared together: a menu that went from Nein to Ja is new, while an answer
  // that stood there before does not bring its offer up again.
  std::erase_if(felder, [&](const FormFeldPtr& f) { return alte.contains({f->name, f->wert}); });
  return felder;
}

}  // namespace

void FormularBefehle::start() {
  e->gewiss<AnmerkungsTeil>()->ebene->haken.feld = [this](int seite, FormFeldPtr feld) -> Aufgabe<> {
    // A tap has two meanings: while fields are being laid out it opens the draft, otherwise it
    // fills in. FeldEntwurf may be missing, and then a tap fills in.
    const auto entwurf = e->teil<FeldEntwurf>();
    const bool bauen = entwurf && e->gewiss<AnmerkungsTeil>()->steuerung->modus == Modus::feldAnlegen;
    return bauen ? entwurf->bearbeiten(std::move(feld)) : antippen(seite, std::move(feld));
  };
}

// Guests change a number with a program that adds up nothing, and the bill would be made out for the old total.
void FormularBefehle::bereit() {
  summenPruefen();
  const auto ergaenzt = [](const FormFeldPtr& f) { return f->berechnung && !f->neu && f->geaendert(); };
  if (std::ranges::any_of(felder(), ergaenzt)) ungezaehltesNennen();
}

void FormularBefehle::summenPruefen() {
  const FeldWerte neue = falscheSummen(felder(), e->bearbeitung->rechenfolge());
  if (neue.empty()) return;
  std::vector<std::string> namen;
  for (const auto& [name, wert] : neue) namen.push_back(name);
  // The button can be pressed when this object or the document is gone, so the weak pointer is
  // locked before `e` is touched. The new sums are copied in, as the local ones end with this
  // call.
  const auto rechnen = [this, ich = weak_from_this(), neue] {
    if (ich.lock() && e->gezeigt() && ausfuellbar()) e->aendern([&] { e->bearbeitung->feldWerteSetzen(neue); });
  };
  meldungZeigen(tr("Passt nicht zu den Feldern, aus denen es berechnet wird: {0}", {aufgezaehlt(namen)}),
                {.aktion = tr("Neu berechnen"), .bei = rechnen, .fehler = true, .von = e->bearbeitung.get()});
  // Has to be read before ungezaehltesNennen, which may show a message of its own. geaendert would
  // then close that one instead of the message about the sums.
  _falscheSummen = letzteMeldung();
  ungezaehltesNennen();
}

// Sums would leave out a day of "7:45" hours without a word.
void FormularBefehle::ungezaehltesNennen() {
  std::vector<std::string> texte;
  for (const FormFeldPtr& f : ungezaehlteFelder(felder()))
    texte.push_back(f->name + " „" + f->auswahlText(f->fuerAndere(f->wert)) + "“");
  // The same list is not told twice in a row. An empty list is stored too, so a field that was put
  // right and goes wrong again is named again.
  if (texte == _ungezaehltes) return;
  _ungezaehltes = texte;
  if (!texte.empty())
    e->meldung(tr("Keine Zahl, deshalb nicht mitgerechnet: {0}", {aufgezaehlt(std::move(texte))}), {.fehler = true});
}

std::vector<FormFeldPtr> FormularBefehle::felder() const {
  std::vector<FormFeldPtr> alle;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) alle.push_back(f);
  return alle;
}

std::vector<Befehl> FormularBefehle::befehle() {
  return {{.id = "formular_zuruecksetzen",
           .symbol = "zuruecksetzen",
           .titel = trSpaeter("Formular zurücksetzen"),
           .aktion = [this] { return zuruecksetzen(tr("Alle Felder werden geleert.")); }},
          {.id = "formular_tabs",
           .symbol = "tabulator",
           .titel = trSpaeter("Tab-Reihenfolge der Felder"),
           .aktion = [this] { return tabReihenfolge(); }},
          {.id = "formular_rechenfolge",
           .symbol = "rechner",
           .titel = trSpaeter("Berechnungsreihenfolge …"),
           .aktion = [this] { return rechenfolge(); },
           .hinweis = [] { return tr("Rechenfelder: Summe, Produkt, Mittelwert …"); }}};
}

// Said with the first entry, and whenever the form goes out.
void FormularBefehle::geaendert(const SeitenStand& vorher) {
  if (vorher && e->bearbeitung->stand()->size() > vorher->size()) summenPruefen();  // forms have joined
  // Stays false until something was told, so an entry that touches no such total does not use up
  // the warning.
  if (!_skripteGenannt) _skripteGenannt = skripteNennen();
  ungezaehltesNennen();
  einblendenAnbieten(neueAntworten(vorher, felder()));
  // The message stays as long as one total is still wrong. The exchange leaves 0 behind, so it is
  // closed only once.
  if (_falscheSummen && falscheSummen(felder(), e->bearbeitung->rechenfolge()).empty())
    meldungSchliessen(std::exchange(_falscheSummen, 0));
}

Aufgabe<> FormularBefehle::eingabeFesthalten() {
  // The order matters: skripteNennen compares with the values remembered so far, so werteMerken
  // may replace them only afterwards. Clearing `_ungezaehltes` makes the same entries be named
  // again, even if nothing has changed since.
  skripteNennen();
  _ungezaehltes.clear();
  ungezaehltesNennen();
  werteMerken();
  co_return;
}

void FormularBefehle::ganzAusgefuellt() {
  werteMerken();
  _skripteGenannt = false;
}

void FormularBefehle::werteMerken() {
  _werte.clear();
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if (!f->neu && f->geaendert()) _werte.emplace(f->name, f->wert);
}

// Totals that only a script of the form can work out keep their old values, unless somebody types them. Those that came
// with last year's values, or were typed before the form went out, are old again with the next entry.
bool FormularBefehle::skripteNennen() {
  std::vector<FormFeldPtr> alle;
  std::set<std::string> getippte, seitdem;
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    alle.push_back(f);
    if (f->neu || !f->geaendert()) continue;
    getippte.insert(f->name);
    if (!_werte.contains({f->name, f->wert})) seitdem.insert(f->name);
  }
  if (getippte.empty()) return false;
  // Asked twice, because a total that is itself among the changed fields can pass for typed. If it
  // came with an import, it is missing from `seitdem`, so hours entered after that can still show
  // it to be old.
  std::vector<std::string> namen = ungerechneteFelder(alle, getippte);
  if (!seitdem.empty())
    for (std::string& name : ungerechneteFelder(alle, seitdem))
      if (!std::ranges::count(namen, name)) namen.push_back(std::move(name));
  if (namen.empty()) return false;
  e->meldung(tr("Bitte prüfen, das rechnet ein Skript des Formulars: {0}", {aufgezaehlt(namen)}), {.fehler = true});
  return true;
}

// "I have children" asks how many, in a field that only a script shows. Whether it would, people see from the question.
bool FormularBefehle::einblendenAnbieten(const std::vector<FormFeldPtr>& von) {
  std::set<std::string> ziele, namen;
  for (const FormFeldPtr& f : von) ziele.insert(f->blendetEin.begin(), f->blendetEin.end());
  if (ziele.empty() || !ausfuellbar()) return false;
  for (const FormFeldPtr& f : felder())
    if (!f->zuSehen() && std::ranges::any_of(ziele, [&](const std::string& ziel) {
          // A target can be a whole group: kinder matches kinder.anzahl but not kinderzahl,
          // because the dot belongs to the prefix.
          return f->name == ziel || f->name.starts_with(ziel + ".");
        }))
      namen.insert(f->name);
  if (namen.empty()) return false;
  // The fields are looked up again by name when the button is pressed, as those found now may have
  // been replaced by then. Fields that have become visible meanwhile are left alone.
  const auto zeigen = [this, ich = weak_from_this(), namen] {
    if (!ich.lock() || !e->gezeigt() || !ausfuellbar()) return;
    e->aendern([&] {
      e->bearbeitung->schrittSofort([&] {
        for (const auto& [seite, f] : e->bearbeitung->alleFelder())
          if (namen.contains(f->name) && !f->zuSehen())
            e->bearbeitung->feldErsetzen(seite, f, f->kopie([](FeldDaten& d) {
              d.sichtbarkeit = 0;
              d.umgebaut = !d.neu;
            }));
      });
    });
  };
  meldungZeigen(tr("Dazu kann das Formular weitere Felder zeigen: {0}", {aufgezaehlt({namen.begin(), namen.end()})}),
                {.aktion = tr("Einblenden"), .bei = zeigen, .ms = 12000, .von = e->bearbeitung.get()});
  return true;
}

// Two permissions that are not interchangeable here: aenderbar guards signatures placed on the
// page, barcode fields and the two orders, while ausfuellbar guards the values of fields,
// resetting them and showing hidden ones.
bool FormularBefehle::aenderbar() const { return e->gewiss<AnmerkungsTeil>()->ebene->aenderbar(); }
bool FormularBefehle::ausfuellbar() const { return e->gewiss<AnmerkungsTeil>()->ebene->darfAusfuellen(); }

void FormularBefehle::setzen(const FormFeldPtr& feld, const std::string& wert) {
  if (wert == feld->wert || !ausfuellbar()) return;
  e->aendern([&] { e->bearbeitung->feldWerteSetzen({{feld->name, wert}}); });
}

Aufgabe<> FormularBefehle::antippen(int seite, FormFeldPtr feld) {
  if (feld->nurLesen) co_return e->meldung(tr("Dieses Feld ist schreibgeschützt"));
  switch (feld->typ) {
    case FeldTyp::kontrollkaestchen:
      co_return setzen(feld, feld->an() ? "Off" : feld->schaltwert());
    case FeldTyp::optionsfeld:
      co_return setzen(feld, feld->schaltwert());
    case FeldTyp::unterschrift:
      co_return co_await unterschreiben(seite, std::move(feld));
    case FeldTyp::bild:
      co_return co_await bildWaehlen(std::move(feld));
    case FeldTyp::barcode:
      co_return co_await barcode(seite, std::move(feld));
    case FeldTyp::schaltflaeche:
    case FeldTyp::unbekannt:
      // Three tries in turn: the button's own action, then hidden fields it could show, then the
      // message. A field of unknown type skips the first.
      if (feld->typ == FeldTyp::schaltflaeche && !feld->aktion.empty()) co_return co_await ausfuehren(feld->aktion);
      if (einblendenAnbieten({feld})) co_return;
      co_return e->meldung(tr("Schaltflächen führen Aktionen aus, die Ostrel nicht startet"));
    default:
      break;
  }
  // Asked before the dialog, so that nobody types in vain. setzen asks again, because the
  // permission may have changed while the dialog was open.
  if (!ausfuellbar()) co_return;
  const auto wahl = co_await feldWertErfragen(feld);
  if (!wahl || !e->gezeigt()) co_return;
  // The check may hand the value back in another form, so p.wert is written and not the input.
  // After a complaint the old value stays and the next field is not opened.
  const FeldPruefung p = feldWertPruefen(*feld, wahl->wert);
  if (!p.meldung.empty()) co_return e->meldung(tr(p.meldung, p.werte), {.fehler = true});
  setzen(feld, p.wert);
  if (wahl->weiter) e->gewiss<AnmerkungsTeil>()->ebene->teil<FelderTeil>()->weiter();
}

// ---------------------------------------------------------------- signatures, pictures, barcodes

Aufgabe<> FormularBefehle::unterschreiben(int seite, FormFeldPtr feld) {
  if (!aenderbar()) co_return;
  if (!handschriftWaehlen) {  // there is still the digital way
    e->befehlen("signieren");
    co_return;
  }
  // The page number alone is not enough, as pages can be moved or removed while the user signs.
  // Afterwards the number is held against the page count first, and only then used to look up the
  // page.
  const int64_t kennung = e->eintrag(seite)->kennung;
  const auto u = co_await handschriftWaehlen();
  if (!u || !aenderbar() || seite >= e->bearbeitung->seitenzahl() || e->eintrag(seite)->kennung != kennung) co_return;
  constexpr double anteil = 0.95;  // of the field
  const int drehung = int(e->eintrag(seite)->seite->rotation());
  // Finds the largest size with the signature's proportions inside 95 percent of the field. A
  // field of 200 by 50 leaves 190 by 47.5, and a signature twice as wide as high becomes 95 by
  // 47.5. An odd `drehung` swaps the sides before this.
  double b = anteil * feld->rechteck.breite(), h = anteil * feld->rechteck.hoehe();
  if (drehung % 2) std::swap(b, h);
  const double breite = std::min(b, h * u->verhaeltnis), hoehe = breite / u->verhaeltnis;
  // The pen is a hundredth of the signature's width, so 0.95 at a width of 95. Below a width of 60
  // it stays at 0.6, so that small signatures do not fade.
  AnmerkungsDaten a{.art = AnmerkungsArt::unterschrift,
                    .punkte = rahmenUm(feld->rechteck.mitte(), breite, hoehe, drehung),
                    .farbe = 0xFF12304A,
                    .breite = std::max(0.6, breite * 1.5 / 150),
                    .striche = u->striche,
                    .drehung = drehung};
  if (u->png) {
    // Decoding runs in the background on a copy, so permission and page count are checked again
    // after it. Position and size stay as worked out above; the picture takes the place of the
    // strokes.
    auto bild = co_await imHintergrund([png = *u->png] { return bildSicherDekodieren(png, {.laengste = 2400}); });
    if (!bild) co_return e->meldung(tr("Bild ließ sich nicht lesen"), {.fehler = true});
    if (!aenderbar() || seite >= e->bearbeitung->seitenzahl()) co_return;
    a.art = AnmerkungsArt::bild;
    a.farbe = 0xFFD32F2F;
    a.breite = 2;
    a.striche.clear();
    a.bild = std::make_shared<const BildDaten>(BildDaten{Bytes(std::move(bild->pixel)), bild->breite, bild->hoehe, {}});
  }
  e->aendern([&] { e->bearbeitung->anmerkungHinzufuegen(seite, neueAnmerkung(std::move(a))); });
}

Aufgabe<> FormularBefehle::bildWaehlen(FormFeldPtr feld) {
  if (!ausfuellbar()) co_return;
  const auto datei = co_await gewaehlt(bildDateiWaehlen());
  if (!datei || !e->gezeigt()) co_return;
  const auto bild = co_await imHintergrund([daten = *datei] { return bildVorbereiten(daten); });
  if (!bild) co_return e->meldung(tr("Bild ließ sich nicht lesen"), {.fehler = true});
  if (!ausfuellbar()) co_return;
  // The picture travels as the field's value, a string like any other, so it takes the same way
  // through setzen as typed text.
  setzen(feld, bildfeldWert(bild->jpeg, bild->breite, bild->hoehe));
  e->meldung(tr("Bild gesetzt, wird beim Speichern ins Feld eingefügt"));
}

Aufgabe<> FormularBefehle::barcode(int seite, FormFeldPtr feld) {
  if (!aenderbar()) co_return;
  const auto neu = co_await barcodeFeldDialog(feld, felder());
  if (!neu || !aenderbar() || seite >= e->bearbeitung->seitenzahl()) co_return;
  // The dialog hands back a whole field and not just a value, so the old one is replaced. That is
  // why aenderbar and not ausfuellbar is asked.
  e->aendern([&] { e->bearbeitung->feldErsetzen(seite, feld, *neu); });
  if (getrimmt((*neu)->aktion).empty()) e->meldung(tr("Der Code wird beim Speichern aus den Feldwerten erzeugt"));
}

// A barcode that cannot hold what was typed since would be saved empty.
Aufgabe<bool> FormularBefehle::vorDemSpeichern() {
  const std::vector<FormFeldPtr> alle = felder();
  for (const FormFeldPtr& f : alle) {
    // Other types have nothing in their way. The first barcode that has decides for the whole
    // save: its answer is returned and later ones are not asked about.
    const std::string fehler = f->typ == FeldTyp::barcode ? barcodeHindernis(alle, *f) : std::string();
    // Going back to the form gives an empty answer, which becomes false and stops the saving.
    if (!fehler.empty())
      co_return !(
          co_await e->entscheiden({.titel = tr("Barcode bleibt leer"),
                                   .text = fehler,
                                   .antworten = {{"barcode_trotzdem", tr("Trotzdem speichern"), KnopfStil::gefuellt}},
                                   .abbrechen = tr("Zurück zum Formular")}))
          .empty();
  }
  co_return true;
}

// ---------------------------------------------------------------- the whole form

Aufgabe<> FormularBefehle::zuruecksetzen(std::string text) {
  // Otherwise a text still being typed could land in the form after it was emptied.
  co_await eingabenUebernehmen(e);
  if (!e->bearbeitung->hatFormular()) co_return e->meldung(tr("Das PDF hat keine Formularfelder"));
  const bool ja = co_await e->bestaetigen(std::move(text), tr("Formular zurücksetzen?"), tr("Zurücksetzen"));
  if (!ja || !ausfuellbar()) co_return;
  e->gewiss<AnmerkungsTeil>()->ebene->teil<FelderTeil>()->abgelehnteVergessen();
  // Read before the reset, which takes these texts away, so that they can still be named
  // afterwards.
  std::vector<std::string> getippte = aufDenFeldern();
  e->aendern([&] { e->bearbeitung->formularZuruecksetzen(); });
  ganzAusgefuellt();
  std::vector<std::string> vorgegebene;  // some programs write whatever was filled in as the form's own preset
  // A preset that is not empty makes a field look filled in although it was just reset. Only texts
  // and dates that the user can change are named, and fields sharing a name only once.
  for (const auto& [seite, f] : e->bearbeitung->alleFelder())
    if ((f->typ == FeldTyp::text || f->typ == FeldTyp::datum) && !f->nurLesen && !f->leer().empty() &&
        f->wert == f->leer() && !std::ranges::count(vorgegebene, f->name))
      vorgegebene.push_back(f->name);
  std::vector<std::string> saetze;
  if (!getippte.empty())
    saetze.push_back(tr("Auch entfernt, auf die Felder geschrieben: {0}", {aufgezaehlt(getippte)}));
  if (!vorgegebene.empty())
    saetze.push_back(tr("Noch ausgefüllt, weil das Formular es so vorgibt: {0}", {aufgezaehlt(vorgegebene)}));
  // Yesterday's customer has not signed today's sheet, and on paper forms the line to sign on is no field.
  if (const std::set<int> seiten = danebenUnterschrieben(e->bearbeitung->eintraege()); !seiten.empty())
    saetze.push_back(tr("Noch unterschrieben: Seite {0}", {seitenNummern(seiten)}));
  if (!saetze.empty()) e->meldung(verbunden(saetze, "\n"));
}

// Texts that were typed over fields, each in quotation marks; signatures and pictures by the names of theirs.
std::vector<std::string> FormularBefehle::aufDenFeldern() const {
  std::vector<std::string> aus;
  const auto dazu = [&](const std::string& text, const FormFeld& feld) {
    // Line breaks and runs of spaces become single spaces, so a note of several lines fits into
    // the sentence. What has no text goes by the field it lies on.
    const std::string eines = text.empty() ? feld.name : "„" + verbunden(woerter(text), " ") + "“";
    if (!std::ranges::count(aus, eines)) aus.push_back(eines);
  };
  for (const auto& [seite, f] : e->bearbeitung->alleFelder()) {
    for (const AnmerkungPtr& a : handschriftIn(*e->eintrag(seite), *f)) dazu(a->text, *f);
    for (const FremdeAnmerkungPtr& a : fremdeTexteIn(*e->eintrag(seite), *f)) dazu(a->text, *f);
  }
  return aus;
}

Aufgabe<> FormularBefehle::rechenfolge() {
  const std::vector<std::string> folge = e->bearbeitung->rechenfolge();
  if (folge.empty())
    co_return e->meldung(
        tr("Keine Rechenfelder. Im Feldwerkzeug ein Textfeld antippen und unter „Berechnen“ Summe, "
           "Produkt usw. wählen."));
  const auto neu = co_await rechenfolgeDialog(folge);
  if (neu && aenderbar()) e->aendern([&] { e->bearbeitung->rechenfolgeSetzen(*neu); });
}

Aufgabe<> FormularBefehle::tabReihenfolge() {
  // For the dialog, no order and an empty string are the same. On the way back the empty string
  // becomes nullopt again, while a missing `wahl` means cancelled and changes nothing.
  const auto wahl = co_await tabReihenfolgeDialog(e->bearbeitung->tabReihenfolge().value_or(""));
  if (!wahl || !aenderbar()) co_return;
  e->aendern([&] { e->bearbeitung->tabReihenfolgeSetzen(wahl->empty() ? std::nullopt : wahl); });
  e->meldung(tr("Tab-Reihenfolge wird beim Speichern festgelegt"));
}

// An action is a plain word, or a prefix with its argument: after url: the rest is trimmed and
// taken as the address. An action that matches none of the branches does nothing.
Aufgabe<> FormularBefehle::ausfuehren(std::string aktion) {
  constexpr std::string_view seite = "url:";
  if (aktion == "drucken") {
    if (!e->befehlen("drucken")) e->meldung(tr("Schaltflächen führen Aktionen aus, die Ostrel nicht startet"));
  } else if (aktion == "zuruecksetzen") {
    co_await zuruecksetzen(tr("Alle Eingaben werden geleert."));
  } else if (aktion.starts_with(seite)) {
    const std::string uri = getrimmt(aktion.substr(seite.size()));
    if (!webAdresseErlaubt(uri)) co_return e->meldung(tr("Ungültige Adresse"), {.fehler = true});
    co_await linkOeffnen(uri, tr("Webseite öffnen?"));
  }
}

}  // namespace ostrel

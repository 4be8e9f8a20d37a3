/*
 * Three forms: how redacted areas are to look, what to search for and mark, and what a clean-up
 * takes out. Each class derives from Fragebogen, keeps the user's choices in its members and draws
 * itself from them in bauen(). Its fertig() turns the members into the answer and hands that to
 * antworten(); input that cannot be used leads back to the form through neuBauen(). The functions
 * at the end start one form each with ausfuellen(). Nothing is redacted, searched or removed here:
 * the caller gets the choices and acts on them.
 */
#include "widgets/schutz/schwaerz_dialoge.h"

#include <algorithm>
#include <array>
#include <set>

#include "grund/muster.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

// Filled by position in schwaerzenDialog(), so the order of the members counts: swapping the two
// strings would still compile.
struct SchwaerzFrage {
  int bereiche;
  std::string mitgehendes, datei;
};
// _wahl starts with the defaults of SchwaerzWahl and grows into the answer. The overlay text stays
// in _text until fertig() copies it over.
class SchwaerzDialog : public Fragebogen<SchwaerzFrage, SchwaerzWahl> {
  SchwaerzWahl _wahl;
  TextSteuerung _text;

  // Both closing buttons end here and differ only in alsBild. Colour and text go along whatever
  // the appearance: a text typed under "schwarz" is still in the answer after a change to "weich",
  // and darstellung tells which of them was on show.
  void fertig(bool alsBild) {
    _wahl.alsBild = alsBild;
    _wahl.text = getrimmt(_text.text());
    antworten(_wahl);
  }

  Knoten bauen() override {
    Kinder k(
        erklaerung(tr("{0} Bereich(e) werden geschwärzt. Text, Bilder, Linien und Kommentare darunter werden "
                      "entfernt, nicht nur überdeckt.",
                      {std::to_string(frage().bereiche)})));
    // An empty string in the question means there is nothing to tell, so the row is left out
    // rather than shown blank. The same goes for the file name below.
    if (const std::string& mit = frage().mitgehendes; !mit.empty())
      k.dazu(Text(mit, {.umbruch = true}).klasse("fehler").als("schwaerzen_mitgehendes"));
    if (const std::string& datei = frage().datei; !datei.empty())
      k.dazu(klein(
          tr("\"Speichern\" ersetzt danach {0}. Das Original bleibt, wenn Sie \"Speichern unter\" wählen.", {datei})));
    k.dazu(Text(tr("Aussehen der Fläche")).klasse("klein"));
    // The choice is set inside neuBauen() because the rows below depend on it: colour and text
    // belong to "schwarz", the other two get an explanation instead.
    k.dazu(Segmente({.werte = {wahl("schwarz", tr("Schwarz")), wahl("verpixeln", tr("Verpixeln")),
                               wahl("weich", tr("Weichzeichnen"))},
                     .wert = _wahl.darstellung,
                     .bei = [this](std::string w) { neuBauen([&] { _wahl.darstellung = w; }); }})
               .als("schwaerz_darstellung"));
    if (_wahl.darstellung == "schwarz") {
      k.dazu(Text(tr("Füllfarbe")).klasse("klein"));
      k.dazu(Farbfelder({.farben = {0xFF000000, 0xFF424242, 0xFF9E9E9E, 0xFFFFFFFF, 0xFF0D2F5C},
                         .farbe = _wahl.farbe,
                         .bei = [this](uint32_t f) { neuBauen([&] { _wahl.farbe = f; }); }})
                 .als("schwaerz_farbe"));
      k.dazu(feld("schwaerz_text", tr("Überlagerungstext (optional)"), _text, {}, tr("z. B. geschwärzt oder § 5 IFG")));
    } else {
      k.dazu(
          klein(tr("Der Inhalt wird trotzdem entfernt. Darüber liegt ein grobes Bild der Stelle, damit sichtbar "
                   "bleibt, dass dort etwas stand.")));
    }
    return DialogRahmen(
        {.titel = tr("Endgültig schwärzen?"),
         .inhalt = Spalte(std::move(k), 10),
         .knoepfe = {abbrechen(),
                     Knopf({.text = tr("Seite als Bild (sicherste Methode)"), .bei = [this] { fertig(true); }})
                         .als("schwaerzen_bild"),
                     bestaetigen("schwaerzen_ok", tr("Schwärzen"), [this] { fertig(false); })},
         .breite = 560,
         .symbol = "schwaerzen"});
  }
};

// ---------------------------------------------------------------- patterns

struct MusterZeile {
  // The name is kept untranslated, since the table is a compile-time constant and the language is
  // known only at run time. bauen() passes it through tr().
  SchwaerzMuster muster;
  const char* schluessel;
  std::string_view name;
};
// The position of a row ties it to its flag in MusterDialog::_an.
constexpr std::array<MusterZeile, 5> MUSTER{
    {{SchwaerzMuster::email, "muster_email", trSpaeter("E-Mail-Adressen")},
     {SchwaerzMuster::telefon, "muster_telefon", trSpaeter("Telefon- und Faxnummern")},
     {SchwaerzMuster::iban, "muster_iban", trSpaeter("IBAN (Bankverbindung)")},
     {SchwaerzMuster::kreditkarte, "muster_kreditkarte", trSpaeter("Kreditkartennummern")},
     {SchwaerzMuster::datum, "muster_datum", trSpaeter("Datumsangaben")}}};

class MusterDialog : public Fragebogen<int, MusterSuche> {
  // One flag for each row of MUSTER, by position: e-mail, telephone and IBAN start ticked, card
  // numbers and dates do not. A row added at the end without a flag here starts unticked; one put
  // in the middle shifts the flags behind it.
  std::array<bool, MUSTER.size()> _an{true, true, true, false, false};
  bool _regulaer = false;
  TextSteuerung _begriff;
  std::string _fehler;

  // Collects the ticked patterns and the trimmed term, then checks them before answering. A failed
  // check returns early with _fehler set, which bauen() shows at the term's field, and the form
  // stays open with its input.
  void fertig() {
    MusterSuche suche{.begriff = getrimmt(_begriff.text()), .regulaer = _regulaer};
    for (size_t i = 0; i < MUSTER.size(); ++i)
      if (_an[i]) suche.muster.insert(MUSTER[i].muster);
    // One of the two is enough: a ticked pattern without a term passes, and so does a term without
    // a pattern.
    if (suche.muster.empty() && suche.begriff.empty())
      return neuBauen([&] { _fehler = tr("Muster wählen oder Begriff eingeben"); });
    try {
      // Built only to see whether it throws; the object is dropped at once. Testing here lets the
      // user correct the expression in the form. A plain term is not tested, so "a(" is refused
      // only when the regular expression box is ticked.
      if (_regulaer && !suche.begriff.empty()) Muster(suche.begriff, {.ohneGrossKlein = true});
    } catch (const MusterFehler&) {
      return neuBauen([&] { _fehler = tr("Ungültiger Ausdruck"); });
    }
    antworten(std::move(suche));
  }

  Knoten bauen() override {
    Kinder k(
        erklaerung(tr("Treffer werden zum Schwärzen vorgemerkt. Prüfen Sie sie, bevor Sie die Schwärzungen "
                      "anwenden.")));
    for (size_t i = 0; i < MUSTER.size(); ++i) k.dazu(haken(MUSTER[i].schluessel, tr(MUSTER[i].name), _an[i]));
    k.dazu(feld("muster_begriff", tr("Eigener Suchbegriff (optional)"), _begriff, {},
                tr("z. B. ein Name oder eine Projektnummer"), _fehler));
    k.dazu(haken("muster_regulaer", tr("Als regulären Ausdruck"), _regulaer));
    return DialogRahmen(
        {.titel = tr("Suchen und schwärzen"),
         .inhalt = Spalte(std::move(k), 8),
         .knoepfe = {abbrechen(), bestaetigen("muster_ok", tr("Suchen und vormerken"), [this] { fertig(); })},
         .symbol = "muster_schwaerzen"});
  }
};

// ---------------------------------------------------------------- clean-up

class BereinigenDialog : public Fragebogen<BereinigenFrage, BereinigenWahl> {
  // One tick for one or more hidden texts. texte is never empty, and its entries have the same
  // art: feldzeile() reads the kind of the whole row from texte[0].
  struct Feldzeile {
    std::vector<VerborgenerFeldtext> texte;
    bool an;
  };
  Bereinigung _wahl;
  // Words from both sources of the question that merely begin or end like redacted ones. A set, so
  // a word found by both is listed once.
  std::set<std::string> _aehnliche;
  bool _auchAehnliche = false;
  std::vector<Feldzeile> _feldzeilen;

  // The larger of the two counts, not their sum: 2 and 5 give 5. It decides whether the row for
  // ausNamen is shown, whether it starts ticked and what fertig() does with it, so all three have
  // to use this function.
  int stellen() const { return std::max(frage().da.geschwaerztes, frage().reste.stellen); }
  // True if redacted text is to go from at least one of the five places. Only then does fertig()
  // need the list of redacted texts.
  bool tilgt() const {
    return _wahl.ausNamen || _wahl.ausKommentaren || _wahl.ausLesezeichen || _wahl.ausFeldern || _wahl.ausSichtbarem;
  }
  void fertig() {
    // Has to come before the similar words are added, as the assignment replaces the whole list.
    if (tilgt()) _wahl.geschwaerzt = frage().reste.texte;
    if (_auchAehnliche) {  // also where nothing else was to be chosen
      const Wiederholungen& reste = frage().reste;
      _wahl.geschwaerzt.insert(_wahl.geschwaerzt.end(), _aehnliche.begin(), _aehnliche.end());
      // A count of 0 means bauen() showed no row for that place, so the user could not choose it;
      // it is switched on for the similar words. Where a row was shown, its tick stands: with 0
      // comments and 2 fields left unticked, ausKommentaren becomes true and ausFeldern stays
      // false. ausSichtbarem is not touched, so text on the pages goes only by its own tick.
      _wahl.ausNamen |= stellen() == 0;
      _wahl.ausKommentaren |= reste.kommentare == 0;
      _wahl.ausLesezeichen |= reste.lesezeichen == 0;
      _wahl.ausFeldern |= reste.felder == 0;
    }
    // Copied only now, when the flags and the list in _wahl are final.
    BereinigenWahl aus{_wahl, {}};
    for (const Feldzeile& z : _feldzeilen)
      if (z.an) aus.feldtexte.insert(aus.feldtexte.end(), z.texte.begin(), z.texte.end());
    antworten(std::move(aus));
  }

  // Choices are the form's own words, and what is in hidden fields it may need, unless that is a copy of a typed text.
  bool istFruehereEingabe(const VerborgenerFeldtext& t) const {
    // Decides the first state of the tick. A vorgabe finds itself in the list and so starts
    // ticked, a choice never does, and any other text does only if a vorgabe has the very same
    // text.
    return t.art != Feldtextart::auswahl && std::ranges::any_of(frage().feldtexte, [&](const VerborgenerFeldtext& v) {
             return v.art == Feldtextart::vorgabe && v.text == t.text;
           });
  }
  // Those behind the first ones share a tick.
  void feldzeilenAnlegen() {
    // Texts 0 to 7 get a row each and text 8 opens the first row that can be shared. Twelve texts
    // of one kind and one tick make nine rows, the last with four texts.
    constexpr size_t EINZELN = 8;
    const std::vector<VerborgenerFeldtext>& texte = frage().feldtexte;
    for (size_t i = 0; i < texte.size(); ++i) {
      const bool an = istFruehereEingabe(texte[i]);
      // A text joins only the row before it, and only with the same kind and the same first tick;
      // otherwise it would be described or preselected wrongly. The index test comes first and
      // also guarantees that back() exists.
      if (i > EINZELN && _feldzeilen.back().texte[0].art == texte[i].art && _feldzeilen.back().an == an)
        _feldzeilen.back().texte.push_back(texte[i]);
      else
        _feldzeilen.push_back({{texte[i]}, an});
    }
  }
  Knoten feldzeile(size_t i) {
    // A reference, because the tick belongs to the row kept in _feldzeilen. The list is filled
    // once in start() and keeps its size from then on, so the reference stays good.
    Feldzeile& z = _feldzeilen[i];
    std::vector<std::string> texte, felder;
    for (const VerborgenerFeldtext& t : z.texte) {
      texte.push_back(t.kurz());
      felder.insert(felder.end(), t.felder.begin(), t.felder.end());
    }
    const std::string namen = aufgezaehlt(std::move(felder));
    return haken("", aufgezaehlt(std::move(texte)), z.an,
                 z.texte[0].art == Feldtextart::versteckt ? tr("Verborgenes Formularfeld: {0}", {namen})
                                                          : tr("Vorgabe des Formulars, nicht zu sehen: {0}", {namen}))
        .als("bereinigen_feldtext_" + std::to_string(i));
  }

  void start() override {
    const BereinigungErgebnis& da = frage().da;
    const Wiederholungen& reste = frage().reste;
    // Ticks what is present. Comments, bookmarks and ausSichtbarem are not set here and keep the
    // defaults of Bereinigung, even if there are some.
    _wahl = {.anhaenge = da.anhaenge > 0,
             .metadaten = da.metadaten > 0,
             .skripte = da.skripte > 0,
             .verborgenes = da.verborgenes > 0,
             .ausNamen = stellen() > 0,
             .ausKommentaren = reste.kommentare > 0,
             .ausLesezeichen = reste.lesezeichen > 0,
             .ausFeldern = reste.felder > 0};
    _aehnliche = da.aehnliche;
    _aehnliche.insert(reste.aehnliche.begin(), reste.aehnliche.end());
    feldzeilenAnlegen();
  }

  // A row with a count of 0 stays visible but cannot be used. wert has to be a reference: a tick
  // in a copy would be lost when this function returns.
  Knoten zeile(const char* schluessel, std::string text, int anzahl, bool& wert) {
    return haken(schluessel, std::move(text), wert,
                 anzahl ? tr("{0} vorhanden", {std::to_string(anzahl)}) : tr("nicht vorhanden"))
        .aktiv(anzahl > 0);
  }

  Knoten bauen() override {
    const BereinigungErgebnis& da = frage().da;
    // Worked out anew on each build and passed to the confirm button, so that an answer that
    // removes nothing cannot be given.
    const bool etwas = _wahl.metadaten || _wahl.anhaenge || _wahl.skripte || _wahl.kommentare || _wahl.lesezeichen ||
                       _wahl.verborgenes || tilgt() || _auchAehnliche ||
                       std::ranges::any_of(_feldzeilen, &Feldzeile::an);
    Kinder k(
        erklaerung(tr("Entfernt versteckte und persönliche Daten, bevor Sie das PDF weitergeben. Unterschriften "
                      "und Bilder bleiben.")));
    if (const std::string satz = frage().reste.satz(); !satz.empty())
      k.dazu(Text(satz, {.umbruch = true}).klasse("fehler").als("bereinigen_hinweis"));
    if (const std::string& satz = frage().verdecktes; !satz.empty())
      k.dazu(Text(satz, {.umbruch = true}).klasse("fehler").als("bereinigen_verdecktes"));
    k.dazu(zeile("bereinigen_metadaten", tr("Dokumenteigenschaften (Titel, Autor, Programm)"), da.metadaten,
                 _wahl.metadaten));
    k.dazu(zeile("bereinigen_anhaenge", tr("Dateianhänge"), da.anhaenge, _wahl.anhaenge));
    k.dazu(zeile("bereinigen_skripte", tr("JavaScript des Dokuments"), da.skripte, _wahl.skripte));
    // Not made by zeile(), because this number counts pages and needs its own wording.
    k.dazu(haken("bereinigen_verborgenes", tr("Abgeschnittenes und ausgeblendete Ebenen"), _wahl.verborgenes,
                 da.verborgenes ? tr("auf {0} Seite(n), dort noch zu lesen", {std::to_string(da.verborgenes)})
                                : tr("nicht vorhanden"))
               .aktiv(da.verborgenes > 0));
    for (size_t i = 0; i < _feldzeilen.size(); ++i) k.dazu(feldzeile(i));
    k.dazu(zeile("bereinigen_kommentare", tr("Kommentare und Markierungen (auch fremde)"), da.kommentare,
                 _wahl.kommentare));
    k.dazu(zeile("bereinigen_lesezeichen", tr("Lesezeichen"), da.lesezeichen, _wahl.lesezeichen));
    // Unlike zeile() alone, this leaves the row out at 0. fertig() relies on the same condition
    // when it switches on places that were not offered, so the two must change together.
    const auto geschwaerztes = [&](const char* schluessel, std::string text, int anzahl, bool& wert) {
      if (anzahl > 0) k.dazu(zeile(schluessel, std::move(text), anzahl, wert));
    };
    const Wiederholungen& reste = frage().reste;
    geschwaerztes("bereinigen_geschwaerztes", tr("Geschwärzter Text in Links, Bildbeschreibungen und Namen"), stellen(),
                  _wahl.ausNamen);
    geschwaerztes("bereinigen_aus_kommentaren", tr("Kommentare mit geschwärztem Text"), reste.kommentare,
                  _wahl.ausKommentaren);
    geschwaerztes("bereinigen_aus_lesezeichen", tr("Geschwärzter Text in Lesezeichen"), reste.lesezeichen,
                  _wahl.ausLesezeichen);
    geschwaerztes("bereinigen_aus_feldern", tr("Geschwärzter Text in verborgenen Feldern, Auswahllisten und Hinweisen"),
                  reste.felder, _wahl.ausFeldern);
    geschwaerztes("bereinigen_aus_sichtbarem", tr("Texte und Feldwerte auf den Seiten, die ihn zeigen"),
                  reste.sichtbares, _wahl.ausSichtbarem);
    if (!_aehnliche.empty())
      k.dazu(haken("bereinigen_aehnliche", tr("Auch Wörter, die nur so beginnen oder enden"), _auchAehnliche,
                   aufgezaehlt({_aehnliche.begin(), _aehnliche.end()})));
    if (frage().formular) k.dazu(klein(tr("Skripte in Formularfeldern bleiben: Sie rechnen und prüfen die Eingaben.")));
    return DialogRahmen({.titel = tr("Dokument bereinigen"),
                         .inhalt = Spalte(std::move(k), 8),
                         .knoepfe = {abbrechen(), bestaetigen(
                                                      "bereinigen_ok", tr("Entfernen"), [this] { fertig(); }, etwas)},
                         .symbol = "bereinigen"});
  }
};

}  // namespace

// The texts are taken by value and moved into the question, so the form does not depend on strings
// of the caller.
Aufgabe<std::optional<SchwaerzWahl>> schwaerzenDialog(int bereiche, std::string mitgehendes, std::string datei) {
  return ausfuellen<SchwaerzDialog>({bereiche, std::move(mitgehendes), std::move(datei)});
}
// This form asks without any input; the 0 only fills the question type that Fragebogen wants.
Aufgabe<std::optional<MusterSuche>> musterSchwaerzenDialog() { return ausfuellen<MusterDialog>(0); }
Aufgabe<std::optional<BereinigenWahl>> bereinigenDialog(BereinigenFrage frage) {
  return ausfuellen<BereinigenDialog>(std::move(frage));
}

}  // namespace ostrel

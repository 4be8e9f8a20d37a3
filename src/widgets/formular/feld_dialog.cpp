/*
 * Edits the properties of a form field, new or existing, and supplies the default name and symbol
 * for its type. feldEigenschaften gathers the names of the other fields and the way numbers are
 * written, then runs FeldDialog. Most settings change the working copy _f at once, while texts and
 * limits stay in their controls until fertig merges them. There the value and the default are kept
 * in step with changed options, codes and formats before the answer replaces the field; deleting
 * answers without a field.
 */
#include "widgets/formular/feld_dialog.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/modell/formular/formular_rechnen.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "l10n/sprache.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

// Marks an action that opens a web page; the address follows it in the same string.
constexpr std::string_view URL = "url:";
constexpr uint32_t FARBEN[] = {0xFFFFFFFF, 0xFFFFF9C4, 0xFFE3F2FD, 0xFFE8F5E9, 0xFFFFEBEE,
                               0xFF737373, 0xFF1565C0, 0xFFD32F2F, 0xFF000000};
constexpr double BREITEN[] = {0.5, 0.75, 1, 2, 3};

// Choices show one below the other, so a line break within one shows as a space.
std::string eineZeile(const std::string& option) { return ersetzt(ersetzt(option, "\r", " "), "\n", " "); }

// Lines as they were stand for the choices that they came from, to the last blank.
std::vector<std::string> optionenAus(const std::string& text, const std::vector<std::string>& alte) {
  // uebrig holds the old entries not yet matched. Each is used up by its line, so two that look
  // alike give back both originals. An old "Rot", line break, "hell" shows as "Rot hell" and
  // returns with its break as long as the line is untouched; a new line "  Blau " becomes "Blau",
  // and new blank lines are dropped.
  std::vector<std::string> aus, uebrig = alte;
  for (const std::string& zeile : geteilt(text, "\n")) {
    // Old entries are compared as they were shown, with their breaks as spaces, but the original
    // is what goes into the result.
    const auto alt = std::ranges::find(uebrig, zeile, eineZeile);
    if (alt != uebrig.end()) {
      aus.push_back(*alt);
      uebrig.erase(alt);
    } else if (std::string neu = getrimmt(zeile); !neu.empty()) {
      aus.push_back(std::move(neu));
    }
  }
  return aus;
}

// Entries that are left keep their codes; so does one that only reads differently now, but for shares and prices.
std::vector<std::string> codesFuer(const FeldDaten& alt, const std::vector<std::string>& optionen) {
  std::vector<std::string> aus;
  // Without codes the texts themselves are the values. Where codes exist, there must be one for
  // each option, since both lists are read with the same index.
  const std::vector<std::string>& alte = alt.codes.empty() ? alt.optionen : alt.codes;
  // A code counts as a price when it is what optionspreis reads from the text, and is neither the
  // text itself nor what optionscode would make of it.
  const auto istPreis = [&](size_t i) {
    return alte[i] != alt.optionen[i] && alte[i] != optionscode(alt.optionen[i]) &&
           alte[i] == optionspreis(alt.optionen[i]);
  };
  // One price among the old codes is enough for new entries to get prices as codes, too.
  bool preise = false;  // a total counts them
  for (size_t i = 0; i < alt.optionen.size(); ++i) preise = preise || istPreis(i);
  for (size_t i = 0; i < optionen.size(); ++i) {
    const auto da = std::ranges::find(alt.optionen, optionen[i]);
    // An entry counts as reworded when the number of entries is unchanged and the old text at this
    // place is gone. The size is compared first, which also keeps the index inside the old list.
    const bool ersetzt = alt.optionen.size() == optionen.size() && std::ranges::count(optionen, alt.optionen[i]) == 0;
    // Of reworded entries, those with a code that was neither derived, nor the text, nor a price
    // keep it. If "b7" is such a code for "Blau", changing the text to "Navy" leaves "b7".
    const bool eigener =
        ersetzt && alte[i] != optionscode(alt.optionen[i]) && alte[i] != alt.optionen[i] && !istPreis(i);
    // The order matters: an unchanged text keeps its code wherever it has moved to, then comes the
    // code of a reworded entry, and only then is a new one made from the text.
    std::string code = da != alt.optionen.end() ? alte[size_t(da - alt.optionen.begin())]
                       : eigener                ? alte[i]
                       : preise                 ? optionspreis(optionen[i])
                                                : optionscode(optionen[i]);
    // Two entries at the same price would share one code and could not be told apart by the
    // field's value. If both cost 5, the first has "5" and the second takes its whole text.
    if (preise && std::ranges::count(aus, code) > 0) code = optionen[i];
    aus.push_back(std::move(code));
  }
  // Codes that equal the texts say nothing more, and an empty list stands for just that.
  if (aus == optionen) aus.clear();
  return aus;
}

struct FeldFrage {
  FormFeldPtr feld;
  std::vector<std::string> namen;  // of the other fields, each once
  int trenner = 0;                 // of new numbers
  bool anlegen = false;
};

class FeldDialog : public Fragebogen<FeldFrage, FeldAntwort> {
  // A text counts only once it was edited: what a stored value looks like may be less than it is.
  struct Feldtext {
    TextSteuerung feld;
    std::string anfang;
    void setzen(const std::string& text) {
      feld.setzen(text);
      // The start text is read back from the control, so if the control holds it in another form
      // than it was given, that does not count as an edit.
      anfang = feld.text();
    }
    bool geaendert() const { return feld.text() != anfang; }
  };

  // Also the record of the old options and codes: fertig compares with them, so it makes its
  // changes on a copy.
  FeldDaten _f;  // as it is to be, except for the texts
  Feldtext _name, _export, _optionen, _beschriftung, _url, _hinweis, _standard;
  const ZahlSteuerung _laenge, _minimum, _maximum;
  std::string _aktion, _sichtbarkeit, _ausrichtung, _breite, _rechnung;
  std::set<std::string> _quellen;
  const Anker _quellenwahl;
  bool _ohneQuellen = false;  // a total of nothing was to be made

  bool ist(std::initializer_list<FeldTyp> typen) const { return std::ranges::count(typen, _f.typ) > 0; }

  void start() override {
    _f = *frage().feld;
    _name.setzen(_f.name);
    _export.setzen(_f.exportwert);
    std::vector<std::string> zeilen;
    for (const std::string& o : _f.optionen) zeilen.push_back(eineZeile(o));
    _optionen.setzen(verbunden(zeilen, "\n"));
    _beschriftung.setzen(_f.beschriftung);
    const bool url = _f.aktion.starts_with(URL);
    _url.setzen(url ? _f.aktion.substr(URL.size()) : "https://");
    // What buttons of other programs do is not known here: nothing is chosen then, and nothing changes.
    _aktion = url ? "url" : _f.aktion.empty() && _f.quellName.empty() ? "zuruecksetzen" : _f.aktion;
    _hinweis.setzen(_f.hinweis);
    // 0 stands for no limit and leaves the number field empty.
    if (_f.maxLaenge > 0) _laenge.setzen(_f.maxLaenge);
    _standard.setzen(_f.standardwert);
    // Percent limits are stored as shares and shown as percentages. Rounding takes away binary
    // remains: 0.07 * 100 comes out slightly above 7, while round(0.07 * 1e8) / 1e6 is 7.
    const auto grenze = [&](std::optional<double> g) {
      return g && _f.formatArt == "prozent" ? std::round(*g * 1e8) / 1e6 : g;
    };
    _minimum.setzen(grenze(_f.minimum));
    _maximum.setzen(grenze(_f.maximum));
    // Choice lists work with strings. fertig reads the first character back as a digit, so these
    // values must stay between 0 and 9.
    _sichtbarkeit = std::to_string(_f.sichtbarkeit);
    _ausrichtung = std::to_string(_f.ausrichtung);
    // A width that is not on offer shows as 0.75, but the stored one stays in _f until another is
    // picked.
    const bool bekannt = std::ranges::count(BREITEN, _f.rahmenbreite) > 0;
    _breite = zahlText(bekannt ? _f.rahmenbreite : 0.75);
    if (_f.berechnung) {
      _rechnung = _f.berechnung->art;
      _quellen.insert(_f.berechnung->felder.begin(), _f.berechnung->felder.end());
    }
  }

  // ---------------------------------------------------------------- the answer

  void fertig() {
    // Length and limits appear for text fields alone, so other types are not held up by them.
    if (ist({FeldTyp::text}) && !zahlenGueltig({_laenge, _minimum, _maximum})) return;
    // A calculation without sources keeps the dialog open, marks the label and scrolls to the
    // chips. Where the chips are not shown there would be nothing to pick, so the check does not
    // apply.
    if (!_rechnung.empty() && _quellen.empty() && _quellenwahl.gezeigt()) {
      neuBauen([&] { _ohneQuellen = true; });
      return _quellenwahl.zeigen();
    }
    FeldDaten f = _f;
    // An emptied name or export value is ignored and the old one stays, because neither may be
    // blank.
    const auto nichtLeer = [](const Feldtext& t, std::string& wert) {
      if (std::string neu = getrimmt(t.feld.text()); t.geaendert() && !neu.empty()) wert = std::move(neu);
    };
    nichtLeer(_name, f.name);
    nichtLeer(_export, f.exportwert);
    if (f.exportwert == "Off") f.exportwert = "off";  // in files, "Off" means that none is chosen
    // The value that means "on" is zustand where there is one, otherwise the export value.
    const std::string& schaltwert = f.zustand.empty() ? f.exportwert : f.zustand;
    // Value and default follow the renamed "on" value. If a ticked box goes from "Ja" to "Yes" and
    // has no zustand, its value becomes "Yes", too; left at "Ja" it would no longer match its own
    // option.
    if (frage().feld->an()) f.wert = schaltwert;
    if (f.standardwert == frage().feld->schaltwert()) f.standardwert = schaltwert;
    // Codes are worked out from _f, which still holds the options as they were, while f already
    // has the new ones.
    if (_optionen.geaendert()) {
      f.optionen = optionenAus(_optionen.feld.text(), _f.optionen);
      f.codes = codesFuer(_f, f.optionen);
      const std::vector<std::string>& codes = f.codes.empty() ? f.optionen : f.codes;
      for (std::string* wert : {&f.wert, &f.standardwert}) {  // the chosen entry stays chosen at its new price
        // If the value is no old code, i equals the number of old codes, and the size test below
        // stops before anything is read at i.
        const size_t i = size_t(std::ranges::find(_f.codes, *wert) - _f.codes.begin());
        // The entry at i must have been reworded in place: as many codes as before, the old text
        // gone and the new text not among the old ones. If "B (5)" becomes "B (6)" and its code
        // goes from "5" to "6", a value of "5" becomes "6". After mere sorting the texts are still
        // known, and the value stays.
        const bool derselbe = i < _f.codes.size() && codes.size() == _f.codes.size() &&
                              std::ranges::count(f.optionen, _f.optionen[i]) == 0 &&
                              std::ranges::count(_f.optionen, f.optionen[i]) == 0;
        if (derselbe) *wert = codes[i];
      }
      // Fields with eigeneWorte or mehrfach are left alone, as their value need not equal a single
      // code.
      if (!f.eigeneWorte && !f.mehrfach && std::ranges::count(codes, f.wert) == 0) f.wert.clear();  // offered no more
    }
    // Unlike the name, the hint may be emptied.
    if (_hinweis.geaendert()) f.hinweis = getrimmt(_hinweis.feld.text());
    if (_standard.geaendert()) f.standardwert = _standard.feld.text();
    if (ist({FeldTyp::text})) {
      f.maxLaenge = int(_laenge.wert().value_or(0));
      // "At most 20" is typed as a share, too.
      const auto grenze = [&](std::optional<double> g) {  // 1.1 / 100 is more than 0.011
        // Turns percentages back into shares, the reverse of what start does: 20 gives 20000000 /
        // 1e8 = 0.2.
        return g && f.formatArt == "prozent" ? std::round(*g * 1e6) / 1e8 : g;
      };
      f.minimum = grenze(_minimum.wert());
      f.maximum = grenze(_maximum.wert());
      // What was typed as words is what it means when it is typed as a number: "1.000" is a thousand.
      const bool wirdZahl = f.nachkomma && !frage().feld->nachkomma;
      // A field with the new settings, needed to read the texts by the new rules. It is made once
      // all settings that count for this are in f.
      const FormFeldPtr neu = neuesFeld(f);
      // Another way of writing numbers: the value goes out through the old field and comes in
      // through the new one. Reading the old text directly by the new marks could mistake a
      // thousands mark for a decimal one.
      if (!wirdZahl && f.trenner != frage().feld->trenner)
        for (std::string* text : {&f.standardwert, &f.wert})
          if (text == &f.wert || !_standard.geaendert())  // what was typed here is read below
            *text = wertAusDatei(*neu, dateiWert(*frage().feld, *text));
      // The reading replaces the text when the check has no complaint; otherwise the text stays as
      // it was typed. The default has to be in its final form here, since it may be copied to the
      // value right after.
      for (std::string* text : {&f.standardwert, &f.wert})
        if (wirdZahl || (text == &f.standardwert && _standard.geaendert()))
          if (FeldPruefung p = feldWertPruefen(*neu, *text); p.meldung.empty()) *text = std::move(p.wert);
      // Nobody has filled it in: last year's price would go out again.
      if (_standard.geaendert() && frage().feld->wert == frage().feld->standardwert) f.wert = f.standardwert;
    }
    // Back from the digit in the choice list to the number.
    f.sichtbarkeit = _sichtbarkeit[0] - '0';
    f.ausrichtung = _ausrichtung[0] - '0';
    if (ist({FeldTyp::schaltflaeche})) {
      if (_beschriftung.geaendert()) f.beschriftung = getrimmt(_beschriftung.feld.text());
      // An action that is not on the list is written back as it came, because start put it into
      // _aktion unchanged.
      f.aktion = _aktion == "url" ? std::string(URL) + getrimmt(_url.feld.text()) : _aktion;
    }
    antworten({frage().feld->ersetztDurch(std::move(f))});
  }

  // The sources take the order of frage().namen, not the sorted order of the set, and names that
  // are not on offer fall out. Without any source there is no calculation. This runs when a choice
  // changes, so a calculation that nobody touches stays as it was stored.
  void rechnungUebernehmen() {
    Berechnung neu{_rechnung, {}};
    for (const std::string& name : frage().namen)
      if (_quellen.contains(name)) neu.felder.push_back(name);
    _f.berechnung = _rechnung.empty() || neu.felder.empty() ? std::nullopt : std::optional(std::move(neu));
  }

  // ---------------------------------------------------------------- blocks

  Knoten text(const char* schluessel, std::string beschriftung, const Feldtext& t, bool fokus = false) {
    // Enter in a single-line text confirms the whole dialog.
    return Eingabe({.steuerung = t.feld,
                    .beschriftung = std::move(beschriftung),
                    .anfangsFokus = fokus,
                    .allesBeiFokus = fokus,
                    .beiEnter = [this](std::string) { fertig(); }})
        .als(schluessel);
  }

  // An empty limit is allowed and means that there is none.
  static Knoten grenze(const char* schluessel, std::string beschriftung, const ZahlSteuerung& wert) {
    return Zahlfeld({.steuerung = wert,
                     .min = -1e12,
                     .max = 1e12,
                     .nachkomma = 2,
                     .beschriftung = std::move(beschriftung),
                     .leerErlaubt = true})
        .als(schluessel);
  }

  // Names the current format as in the choice list, kind and digits joined by a colon;
  // formatSetzen reads the same form. The special kinds are asked first because they can have
  // decimal places, too, and would otherwise pass for plain numbers.
  std::string format() const {
    if (_f.formatArt == "uhrzeit") return "uhrzeit";
    if (_f.formatArt == "euro") return "euro:" + std::to_string(_f.nachkomma.value_or(2));
    if (_f.formatArt == "prozent") return "prozent:" + std::to_string(_f.nachkomma.value_or(0));
    return _f.nachkomma ? "zahl:" + std::to_string(*_f.nachkomma) : "text";
  }
  // How a number writes its marks stays; a new one has those of the form's other numbers.
  void formatSetzen(const std::string& wahl) {
    // "prozent:1" sets the kind "prozent" with one decimal place. "zahl:2" leaves the kind empty
    // and sets two places, and "text" leaves both empty.
    const std::vector<std::string> teile = geteilt(wahl, ":");
    const bool euro = teile[0] == "euro", zahl = teile[0] == "zahl";
    const FormFeld& alt = *frage().feld;
    // Applies while neither the stored field nor the working copy is a number, so a style picked
    // in this dialog is not overwritten when the format changes again. It reads nachkomma and must
    // come before the reset below.
    if (!alt.nachkomma && alt.formatArt != "euro" && !_f.nachkomma) _f.trenner = frage().trenner;
    // The currency changes on entering or leaving euro and is cleared for formats that are neither
    // euro nor plain number. Going from "zahl:0" to "zahl:2" keeps a currency that the field
    // already had. This compares with the old formatArt, so it must come before the next line.
    if (euro != (_f.formatArt == "euro") || (!euro && !zahl)) _f.waehrung = euro ? " €" : "";
    _f.formatArt = zahl || teile[0] == "text" ? "" : teile[0];
    // Stays empty for "text" and "uhrzeit", which carry no digits.
    _f.nachkomma.reset();
    if (teile.size() > 1) _f.nachkomma = teile[1][0] - '0';
  }

  // A German shop has English customers, too.
  Knoten schreibweise() {
    return Auswahl({.werte = {wahl("3", "1234,50"), wahl("2", "1.234,50"), wahl("1", "1234.50"), wahl("0", "1,234.50"),
                              wahl("4", "1'234.50")},
                    .wert = std::to_string(_f.trenner),
                    .beschriftung = tr("Schreibweise der Zahl"),
                    .bei = [this](std::string w) { neuBauen([&] { _f.trenner = w[0] - '0'; }); }})
        .als("feld_trenner");
  }

  Kinder textBlock() {
    std::vector<Wahl> formate{wahl("text", tr("Text (kein Format)"))};
    for (const char n : {'0', '1', '2', '3', '4'})
      formate.push_back(wahl(std::string("zahl:") + n, tr("Zahl mit {0} Nachkommastellen", {std::string(1, n)})));
    formate.push_back(wahl("euro:2", tr("Betrag in Euro (1234,50 €)")));
    formate.push_back(wahl("euro:0", tr("Betrag in Euro ohne Cent")));
    // Other programs multiply by 19 where "19 %" is typed into a field without this format.
    for (const char n : {'0', '1', '2'})
      formate.push_back(wahl(std::string("prozent:") + n, tr("Prozent mit {0} Nachkommastellen", {std::string(1, n)})));
    formate.push_back(wahl("uhrzeit", tr("Uhrzeit (14:30)")));
    // The highest length grows with the stored one: a field that already allows 250000 characters
    // can still be confirmed, although 100000 is the usual bound. The choice of marks appears once
    // the format has decimal places set, 0 included.
    return {haken("feld_mehrzeilig", tr("Mehrzeilig"), _f.mehrzeilig),
            Zahlfeld({.steuerung = _laenge,
                      .max = double(std::max(100'000, _f.maxLaenge)),
                      .beschriftung = tr("Zeichenbegrenzung (leer = keine)"),
                      .leerErlaubt = true})
                .als("feld_max"),
            Auswahl({.werte = std::move(formate),
                     .wert = format(),
                     .beschriftung = tr("Format"),
                     .bei = [this](std::string w) { neuBauen([&] { formatSetzen(w); }); }})
                .als("feld_zahlformat"),
            _f.nachkomma ? schreibweise() : Knoten(),
            Zeile({grenze("feld_minimum", tr("Mindestens"), _minimum).dehnen(),
                   grenze("feld_maximum", tr("Höchstens"), _maximum).dehnen()},
                  12),
            text("feld_standardwert", tr("Standardwert (nach Zurücksetzen)"), _standard),
            haken("feld_rechtschreibung", tr("Keine Rechtschreibprüfung"), _f.ohneRechtschreibung),
            haken("feld_kamm", tr("Kamm (braucht Zeichenbegrenzung)"), _f.kamm),
            haken("feld_kennwort", tr("Kennwortfeld (Eingabe verdeckt)"), _f.kennwort),
            auswahl("feld_ausrichtung", tr("Ausrichtung##Text"),
                    {wahl("0", tr("Linksbündig")), wahl("1", tr("Zentriert")), wahl("2", tr("Rechtsbündig"))},
                    _ausrichtung)};
  }

  // farbe refers to a member of _f, and the handlers write to it later, so it must not be bound to
  // a local. A colour that is missing or not on offer leaves no dot marked.
  Knoten farbwahl(const std::string& schluessel, std::string beschriftung, std::optional<uint32_t>& farbe) {
    Kinder punkte{Text(std::move(beschriftung), {.umbruch = true}).groesse(120, -1)};
    for (const uint32_t f : FARBEN)
      punkte.dazu(FarbPunkt({.farbe = f,
                             .ausgewaehlt = farbe == f,
                             .beiTippen = [this, f, &farbe] { neuBauen([&] { farbe = f; }); },
                             .groesse = 22,
                             .rund = false})
                      .als(schluessel + "_" + std::to_string(f)));
    return Zeile(std::move(punkte), 6).als(schluessel);
  }

  Kinder aussehenBlock() {
    std::vector<Wahl> breiten;
    for (const double b : BREITEN) {
      // The value keeps its point so that zahlLesen can read it back, while the label gets a
      // comma: "0.5" shows as "0,5 pt" and "1" as "1,0 pt".
      const std::string zahl = zahlText(b);
      breiten.push_back(wahl(zahl, ersetzt(zahl.size() > 1 ? zahl : zahl + ".0", ".", ",") + " pt"));
    }
    return {farbwahl("feld_fuellung", tr("Füllfarbe"), _f.fuellfarbe),
            farbwahl("feld_rahmen", tr("Rahmenfarbe"), _f.rahmenfarbe),
            farbwahl("feld_textfarbe", tr("Textfarbe"), _f.schriftfarbe),
            auswahl("feld_schriftart", tr("Schriftart"),
                    {wahl("helv", "Helvetica"), wahl("times", "Times"), wahl("cour", "Courier")}, _f.schriftart),
            Zeile({auswahl("feld_rahmenart", tr("Rahmen"),
                           {wahl("durchgehend", tr("Durchgehend")), wahl("gestrichelt", tr("Gestrichelt")),
                            wahl("ohne", tr("Ohne Rahmen"))},
                           _f.rahmenart)
                       .dehnen(),
                   Auswahl({.werte = std::move(breiten),
                            .wert = _breite,
                            .beschriftung = tr("Rahmenbreite"),
                            .bei =
                                [this](std::string w) {
                                  neuBauen([&] {
                                    _breite = w;
                                    // Changes the stored width at the moment of choosing; a width
                                    // that is merely displayed never gets here.
                                    _f.rahmenbreite = zahlLesen(w).value_or(0.75);
                                  });
                                }})
                       .als("feld_rahmenbreite")
                       .dehnen()},
                  12)};
  }

  Kinder rechenBlock() {
    Kinder k{Auswahl({.werte = {wahl("", tr("keine Berechnung")), wahl("SUM", tr("Summe")), wahl("PRD", tr("Produkt")),
                                wahl("AVG", tr("Mittelwert")), wahl("MIN", tr("Minimum")), wahl("MAX", tr("Maximum"))},
                      .wert = _rechnung,
                      .beschriftung = tr("Berechnen"),
                      .bei =
                          [this](std::string w) {
                            neuBauen([&] {
                              _rechnung = w;
                              rechnungUebernehmen();
                            });
                            // With the first choice of a calculation the chips come into being
                            // through the rebuild, so scrolling has to wait for it. The anchor is
                            // copied into the handler.
                            nachBild([ort = _quellenwahl] { ort.zeigen(); });  // they may lie below the window
                          }})
                 .als("feld_rechnen")};
    // Without a calculation there are no sources to pick.
    if (_rechnung.empty()) return k;
    std::vector<ChipArt> chips;
    for (const std::string& name : frage().namen)
      chips.push_back({.text = name,
                       .gewaehlt = _quellen.contains(name),
                       .bei =
                           [this, name] {
                             neuBauen([&] {
                               // A toggle: erase returns 0 when the name was not chosen, and then
                               // it is added.
                               if (!_quellen.erase(name)) _quellen.insert(name);
                               _ohneQuellen = false;
                               rechnungUebernehmen();
                             });
                           },
                       .schluessel = "rechnen_quelle_" + name});
    // The same label turns into the error mark after fertig has refused a calculation without
    // sources; the next click on a chip takes the mark away.
    k.dazu(_ohneQuellen ? Text(tr("aus den Feldern")).klasse("fehler") : klein(tr("aus den Feldern")));
    k.dazu(Chips(std::move(chips)).als("rechnen_quellen").anker(_quellenwahl));
    return k;
  }

  Kinder schaltflaecheBlock() {
    return {text("feld_beschriftung", tr("Beschriftung"), _beschriftung),
            auswahl("feld_aktion", tr("Aktion"),
                    {wahl("zuruecksetzen", tr("Formular zurücksetzen")), wahl("drucken", tr("Drucken")),
                     wahl("url", tr("Webseite öffnen"))},
                    _aktion),
            _aktion == "url" ? text("feld_url", tr("Adresse"), _url) : Knoten()};
  }

  Knoten bauen() override {
    using T = FeldTyp;
    // Fields with a quellName get neither the looks nor the calculation below.
    const bool eigenes = _f.quellName.empty();
    const std::string art = tr(bezeichnungVon(_f.typ));
    Kinder k{text("feld_name", ist({T::optionsfeld}) ? tr("Gruppe (gleicher Name = eine Auswahl)") : tr("Feldname"),
                  _name, frage().anlegen)};
    if (ist({T::kontrollkaestchen, T::optionsfeld}))
      k.dazu(
          text("feld_export", ist({T::optionsfeld}) ? tr("Wert dieser Option") : tr("Wert wenn angekreuzt"), _export));
    // A rebuild follows each edit because allesBeiFokus depends on whether the examples are still
    // untouched.
    if (ist({T::menue, T::liste}))
      k.dazu(Eingabe({.steuerung = _optionen.feld,
                      .beschriftung = tr("Einträge, einer pro Zeile"),
                      .mehrzeilig = true,
                      .zeilenMin = 3,
                      .zeilenMax = 8,
                      .allesBeiFokus = frage().anlegen && !_optionen.geaendert(),  // typing replaces the examples
                      .beiAenderung = [this](std::string) { neuBauen(); }})
                 .als("feld_optionen"));
    if (ist({T::schaltflaeche})) k.dazu(schaltflaecheBlock());
    k.dazu(auswahl("feld_sichtbarkeit", tr("Sichtbarkeit"),
                   {wahl("0", tr("Sichtbar")), wahl("1", tr("Versteckt")), wahl("2", tr("Sichtbar, nicht drucken")),
                    wahl("3", tr("Versteckt, aber drucken"))},
                   _sichtbarkeit));
    k.dazu(text("feld_hinweis", tr("Hinweis (Kurzinfo)"), _hinweis));
    if (ist({T::text})) k.dazu(textBlock());
    if (eigenes && ist({T::text, T::datum, T::menue, T::liste})) k.dazu(aussehenBlock());
    if (eigenes && ist({T::text}) && !frage().namen.empty()) k.dazu(rechenBlock());
    if (!ist({T::schaltflaeche, T::barcode}))
      k.dazu(haken("feld_pflicht", tr("Pflichtfeld"), _f.pflicht, tr("Muss vor dem Speichern ausgefüllt sein")));
    Kinder knoepfe(abbrechen());
    // A field that is just being made cannot be deleted. The answer has no field, and its second
    // part is true, which sets it apart from cancelling, where there is no answer.
    if (!frage().anlegen)
      knoepfe.dazu(Knopf({.text = tr("Feld löschen"),
                          .bei =
                              [this] {
                                antworten({nullptr, true});
                              },
                          .stil = KnopfStil::gefahr})
                       .als("feld_loeschen"));
    knoepfe.dazu(bestaetigen("feld_ok", tr("OK"), [this] { fertig(); }));
    return DialogRahmen({.titel = frage().anlegen ? tr("{0} anlegen", {art}) : art,
                         .inhalt = Spalte(std::move(k), 12),
                         .knoepfe = std::move(knoepfe),
                         .breite = 440});
  }
};

}  // namespace

Aufgabe<std::optional<FeldAntwort>> feldEigenschaften(FormFeldPtr feld, const std::vector<FormFeldPtr>& alle,
                                                      bool anlegen) {
  // The language decides first: style 1, "1234.50", where the decimal mark is a point, otherwise
  // style 3, "1234,50". The first field with decimal places in the document overrides that, so new
  // numbers look like those already there.
  FeldFrage frage{.trenner = Sprache::dezimalzeichen() == "." ? 1 : 3, .anlegen = anlegen};
  const auto zahl = std::ranges::find_if(alle, [](const FormFeldPtr& f) { return f->nachkomma.has_value(); });
  if (zahl != alle.end()) frage.trenner = (*zahl)->trenner;
  // Fields that share the name of the edited one are left out, so it cannot be a source of its own
  // calculation. feld must not be moved away before this loop is done.
  for (const FormFeldPtr& f : alle)
    if (f->name != feld->name && std::ranges::count(frage.namen, f->name) == 0) frage.namen.push_back(f->name);
  frage.feld = std::move(feld);
  return ausfuellen<FeldDialog>(std::move(frage));
}

std::string feldGrundname(FeldTyp typ) {
  switch (typ) {
    case FeldTyp::optionsfeld:
      return tr("Optionsgruppe");
    case FeldTyp::menue:
      return tr("Menü");
    case FeldTyp::unterschrift:
      return tr("Unterschrift");
    case FeldTyp::barcode:
      return tr("Barcode");
    default:
      // Types without a case of their own take their general label, so a further type would have a
      // name without a change here.
      return tr(bezeichnungVon(typ));
  }
}

const char* feldSymbol(FeldTyp typ) {
  switch (typ) {
    case FeldTyp::text:
      return "textfeld";
    case FeldTyp::kontrollkaestchen:
      return "kontrollkaestchen";
    case FeldTyp::optionsfeld:
      return "optionsfeld";
    case FeldTyp::menue:
      return "auswahlfeld";
    case FeldTyp::liste:
      return "listenfeld";
    case FeldTyp::datum:
      return "kalender";
    case FeldTyp::unterschrift:
      return "unterschriftsfeld";
    case FeldTyp::bild:
      return "bild";
    case FeldTyp::barcode:
      return "qr_code";
    // Buttons end up here, and so would a type that has no case yet. The results are string
    // literals and stay valid as long as the program runs.
    default:
      return "schaltflaeche";
  }
}

}  // namespace ostrel

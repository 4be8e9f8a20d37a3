/*
 * Two forms, one for a code and one for a table, collect input and answer with a plain struct; a
 * cancelled form gives no value. What the user types lives in text controls held by the form, so
 * it survives when bauen() makes the widgets anew. The table form changes its fields inside
 * neuBauen, which brings the display in line with them. There the row and column counts lead, and
 * anpassen() must follow each change of them before cells are read by index.
 */
#include "widgets/einfuegen/einfuege_dialoge.h"

#include <algorithm>

#include "data/modell/text/zellen_aus_text.h"
#include "grund/text.h"
#include "grund/zahl.h"
#include "oberflaeche/fenster.h"
#include "ui/fragebogen.h"

namespace ostrel {
namespace {

// ---------------------------------------------------------------- codes

class CodeDialog : public Fragebogen<std::string, CodeOptionen> {  // the proposed content
  // Must be one of the keys offered in bauen(), since codeArtVon turns it into the kind of code on
  // confirming.
  std::string _art = "qr";
  TextSteuerung _daten;

  void start() override { _daten.setzen(frage()); }

  // Blank input does not answer, so the dialog stays open: " " is trimmed to nothing. This keeps
  // the promise that CodeOptionen::daten is never empty.
  void fertig() {
    const std::string daten = getrimmt(_daten.text());
    if (!daten.empty()) antworten({codeArtVon(_art), daten});
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("QR-Code oder Barcode einfügen"),
         .inhalt = Spalte({auswahl("code_art", tr("Art"),
                                   {wahl("qr", tr("QR-Code")), wahl("dataMatrix", tr("DataMatrix")),
                                    wahl("code128", tr("Strichcode (Code 128)"))},
                                   _art),
                           Eingabe({.steuerung = _daten,
                                    .beschriftung = tr("Inhalt"),
                                    .hilfe = tr("z. B. Webadresse, Projektnummer oder Ablageort"),
                                    .mehrzeilig = true,
                                    .zeilenMin = 1,
                                    .zeilenMax = 4,
                                    .anfangsFokus = true,
                                    .allesBeiFokus = true})  // a typed address must not follow the proposed path
                               .als("code_daten")},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("code_ok", tr("Einfügen##Werkzeuge"), [this] { fertig(); })},
         .symbol = "qr_code"});
  }
};

// ---------------------------------------------------------------- tables

class TabellenDialog : public Fragebogen<OhneEingaben, TabellenVorlage> {
  // Both the counters and the paste from the clipboard keep to these limits.
  static constexpr size_t ZEILEN = 40, SPALTEN = 12;  // at most
  size_t _zeilen = 4, _spalten = 3;
  bool _kopf = true;
  // The key of the chosen line width in points. It must be one of the values listed in bauen(),
  // because fertig() reads it as a number without a fallback.
  std::string _linie = "0.75";
  // Rows first, then columns; has _zeilen rows of _spalten cells after each anpassen().
  std::vector<std::vector<TextSteuerung>> _zellen;
  std::string _hinweis;  // what did not fit

  void start() override { anpassen(); }

  // Fits the grid to the counts and keeps the cells that remain. What is cut off is lost: going
  // from 4 rows to 3 and back gives a fresh fourth row.
  void anpassen() {
    _zellen.resize(_zeilen);
    for (auto& zeile : _zellen) {
      while (zeile.size() < _spalten) zeile.emplace_back();
      // After the loop the row is wide enough, so this only cuts.
      zeile.resize(_spalten);
    }
  }

  Aufgabe<> ausAblage() {
    // An unreadable or empty clipboard gives no cells, and the form stays as it was.
    const auto zellen = zellenAusText((co_await Ablagebrett::text()).value_or(""));
    if (zellen.empty() || !gezeigt()) co_return;
    // The width is taken from the first row, so the copying below needs rows that are all at least
    // as long.
    const size_t zeilen = zellen.size(), spalten = zellen[0].size();
    neuBauen([&] {
      // 50 rows by 2 columns become 40 × 2, and the hint then names both sizes. The lower bound of
      // 1 keeps the grid from vanishing.
      _zeilen = std::clamp<size_t>(zeilen, 1, ZEILEN);
      _spalten = std::clamp<size_t>(spalten, 1, SPALTEN);
      anpassen();
      for (size_t z = 0; z < _zeilen; ++z)
        for (size_t s = 0; s < _spalten; ++s) _zellen[z][s].setzen(zellen[z][s]);
      // A hint from an earlier paste must not stay when the new cells all fit.
      _hinweis.clear();
      if (zeilen > _zeilen || spalten > _spalten)
        _hinweis =
            tr("Von {0} × {1} Zellen sind die ersten {2} × {3} übernommen, der Rest passt nicht.",
               {std::to_string(zeilen), std::to_string(spalten), std::to_string(_zeilen), std::to_string(_spalten)});
    });
  }

  void fertig() {
    TabellenVorlage t{.kopfzeile = _kopf, .linienbreite = zahlLesen(_linie).value()};
    // Cells are copied as typed, empty ones too, so each row of the answer has the same number of
    // columns.
    for (const auto& zeile : _zellen) {
      std::vector<std::string>& neu = t.zeilen.emplace_back();
      for (const TextSteuerung& zelle : zeile) neu.push_back(zelle.text());
    }
    antworten(std::move(t));
  }

  // wert must be a field of the form: the handler keeps a reference to it and runs long after this
  // method has returned.
  Knoten zaehler(const char* schluessel, std::string text, size_t& wert, size_t hoechstens) {
    const auto knopf = [&](const char* symbol, std::string hinweis, int schritt, bool aktiv) {
      return SymbolKnopf({.symbol = symbol,
                          .hinweis = std::move(hinweis),
                          .bei =
                              [this, &wert, schritt] {
                                neuBauen([&] {
                                  // For −1 the cast wraps round, and the unsigned sum wraps back:
                                  // 4 becomes 3. Below 1 it would go wrong, so the minus button is
                                  // inactive at 1.
                                  wert += size_t(schritt);
                                  anpassen();
                                });
                              },
                          .groesse = 16})
          .aktiv(aktiv)
          .als(std::string(schluessel) + (schritt < 0 ? "_minus" : "_plus"));
    };
    return Zeile({Text(text), knopf("minus", text + " −", -1, wert > 1),
                  Text(std::to_string(wert), {.ausrichtung = 0.5}).groesse(24, -1).als(schluessel),
                  knopf("plus", text + " +", 1, wert < hoechstens)},
                 4);
  }

  Knoten zelle(size_t z, size_t s) {
    constexpr int BREITE = 116;
    const TextSteuerung& text = _zellen[z][s];
    // A field takes several lines only if its text already holds a line break, as a pasted cell
    // may. The name counts from 0 and the spoken label from 1, so zelle_1_0 is read as row 2,
    // column 1.
    return Feld({.steuerung = text,
                 .mehrzeilig = text.text().find('\n') != std::string::npos,
                 .zeilenMax = 3,
                 .anfangsFokus = z == 0 && s == 0,
                 .schrift = _kopf && z == 0 ? "Sans Bold 10" : "Sans 10"})
        .klasse("feldrahmen klein")
        .groesse(BREITE, -1)
        .vorlesen(tr("Zeile {0}, Spalte {1}", {std::to_string(z + 1), std::to_string(s + 1)}))
        .als("zelle_" + std::to_string(z) + "_" + std::to_string(s));
  }

  Knoten bauen() override {
    std::vector<Wahl> linien;
    // The second number is the count of decimals for the label; the string itself stays the value
    // that comes back in _linie.
    for (const auto& [wert, stellen] : {std::pair{"0.25", 2}, {"0.5", 1}, {"0.75", 2}, {"1", 1}, {"1.5", 1}})
      linien.push_back(wahl(wert, tr("Linie {0} pt", {zahlText(stellen, *zahlLesen(wert))})));
    Kinder zeilen;
    for (size_t z = 0; z < _zeilen; ++z) {
      Kinder zeile;
      for (size_t s = 0; s < _spalten; ++s) zeile.dazu(zelle(z, s));
      zeilen.dazu(Zeile(std::move(zeile), 4).als("zeile_" + std::to_string(z)));
    }
    // The grid scrolls sideways by itself and downwards beyond a height of 300, so the counters
    // and buttons stay in reach and the dialog's own scrolling is off.
    return DialogRahmen(
        {.titel = tr("Tabelle einfügen"),
         .inhalt = Spalte(
             {Umbruch({zaehler("tabelle_zeilen", tr("Zeilen"), _zeilen, ZEILEN),
                       zaehler("tabelle_spalten", tr("Spalten"), _spalten, SPALTEN),
                       Chip({.text = tr("Kopfzeile"),
                             .gewaehlt = _kopf,
                             .bei = [this] { neuBauen([&] { _kopf = !_kopf; }); }})
                           .als("tabelle_kopf"),
                       Auswahl({.werte = std::move(linien),
                                .wert = _linie,
                                .bei = [this](std::string wert) { neuBauen([&] { _linie = wert; }); },
                                .klein = true})
                           .als("tabelle_linie")},
                      14),
              Knopf({.text = tr("Aus Zwischenablage (Excel)"),
                     .symbol = "einfuegen",
                     .bei = [this] { return ausAblage(); },
                     .stil = KnopfStil::umrandet})
                  .als("tabelle_einfuegen")
                  .links(),
              _hinweis.empty() ? Knoten() : Text(_hinweis, {.umbruch = true}).klasse("warnung").als("tabelle_hinweis"),
              Rollen(Rollen(Spalte(std::move(zeilen), 4), {.waagrecht = true}), {.maxHoehe = 300}),
              klein(tr("Danach den Platz auf der Seite aufziehen. Die Tabelle wird fester Seiteninhalt; bis zum "
                       "Speichern lässt sie sich rückgängig machen."))},
             12),
         .knoepfe = {abbrechen(), bestaetigen("tabelle_ok", tr("Platz aufziehen"), [this] { fertig(); })},
         .breite = 640,
         .symbol = "tabelle",
         .rollen = false});
  }
};

}  // namespace

Aufgabe<std::optional<CodeOptionen>> codeDialog(std::string vorschlag) {
  return ausfuellen<CodeDialog>(std::move(vorschlag));
}

Aufgabe<std::optional<TabellenVorlage>> tabellenDialog() { return ausfuellen<TabellenDialog>({}); }

}  // namespace ostrel

// Dialogs about sizes: page size, margins, pieces, one size for all, several pages on a sheet; and the resolution of
// pictures.
#include <algorithm>
#include <array>
#include <cmath>

#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "ui/fragebogen.h"
#include "widgets/seiten/seiten_dialoge.h"

namespace ostrel {
namespace {

// Upper bound in mm for the fields of the page size and for the four crop margins.
constexpr double GROESSTE_MM = 5080;
// Label of the tick box that widens an action to the whole document; `umfang` names the pages it
// covers when unticked. With "Seite 3" it reads "Alle Seiten (sonst Seite 3)".
std::string alleSonst(const std::string& umfang) { return tr("Alle Seiten (sonst {0})", {umfang}); }

// The name is both value and label, so what the user picks can go to papierformat() as it is.
// Paper names are therefore not translated.
std::vector<Wahl> formatWahl(std::span<const char* const> namen) {
  std::vector<Wahl> aus;
  for (const char* name : namen) aus.push_back(wahl(name, name));
  return aus;
}

// ---------------------------------------------------------------- page size

class GroesseDialog : public Fragebogen<GroesseFrage, GroesseAntwort> {
  // "eigene" is not here because it stands for no paper; bauen() adds it to the choice.
  static constexpr const char* FORMATE[] = {"A5", "A4", "A3", "A2", "A1", "A0", "Letter", "Legal"};
  // `_format` turns to "eigene" as soon as a size is typed. `_lage` is "mitte", "ol", "om" or
  // "ul", and fertig() turns it into two fractions.
  std::string _format = "A3", _lage = "mitte";
  bool _quer = false, _skalieren = true, _alle = false;
  // Members of the dialog, not of the fields, so a typed size outlasts the rebuilds.
  const ZahlSteuerung _breite, _hoehe;

  // The dialog opens with A3 turned like the present page, not with the present size. A page of
  // 420 × 297 mm gives `_quer` = true; a square one counts as upright, since the comparison is
  // strict.
  void start() override {
    _quer = frage().breiteMm > frage().hoeheMm;
    formatSetzen();
  }

  // Puts the chosen paper into both fields, with the sides swapped for landscape: A4 gives 210 ×
  // 297 upright and 297 × 210 across. A name without a paper leaves the fields alone, which keeps
  // a size the user typed.
  void formatSetzen() {
    const Papierformat* p = papierformat(_format);
    if (!p) return;
    _breite.setzen(_quer ? p->hoehe : p->breite);
    _hoehe.setzen(_quer ? p->breite : p->hoehe);
  }

  void fertig() {
    // Both fields must hold a valid number from here on, as their values are dereferenced below
    // without another check.
    if (!zahlenGueltig({_breite, _hoehe})) return;
    const bool links = _lage == "ol" || _lage == "ul";
    // The place of the content goes out as two fractions: across, 0 is left and 0.5 the middle;
    // upwards, 0 is the bottom and 1 the top. So "ol" gives 0 and 1, "om" 0.5 and 1, "ul" 0 and 0,
    // "mitte" 0.5 twice.
    antworten({_alle, links ? 0 : 0.5,
               _lage == "mitte" ? 0.5
               : _lage == "ul"  ? 0
                                : 1,
               *_breite.wert(), *_hoehe.wert(), _skalieren});
  }

  // A change in either field sets the format to "eigene", so the choice does not go on naming a
  // paper whose size is no longer entered.
  Knoten mmFeld(const char* schluessel, std::string text, const ZahlSteuerung& wert) {
    return Zahlfeld({.steuerung = wert,
                     .beiAenderung = [this](std::optional<double>) { neuBauen([&] { _format = "eigene"; }); },
                     .min = 10,
                     .max = GROESSTE_MM,
                     .nachkomma = 1,
                     .beschriftung = std::move(text),
                     .einheit = "mm"})
        .als(schluessel)
        .dehnen();
  }

  Knoten bauen() override {
    std::vector<Wahl> formate = formatWahl(FORMATE);
    // Once a size was typed, the choice needs this entry to have something to show.
    formate.push_back(wahl("eigene", tr("Eigene")));
    // Makes the handler for one member: a bool becomes true for "quer", a string takes the new
    // value. `feld` is held by reference beyond this call, so it must be a member and not a local.
    const auto setzen = [this](auto& feld) {
      return [this, &feld](std::string neu) {
        neuBauen([&] {
          if constexpr (std::is_same_v<std::remove_cvref_t<decltype(feld)>, bool>)
            feld = neu == "quer";
          else
            feld = neu;
          // Runs for a new paper and for a new orientation, inside the rebuild, so that the fields
          // show the matching size at once.
          formatSetzen();
        });
      };
    };
    return DialogRahmen(
        {.titel = tr("Seitengröße ändern"),
         .inhalt = Spalte(
             {klein(tr("Jetzt {0} × {1} mm", {kurzeZahl(frage().breiteMm), kurzeZahl(frage().hoeheMm)})),
              Zeile(
                  {Auswahl({.werte = formate, .wert = _format, .bei = setzen(_format)}).als("groesse_format").dehnen(),
                   Segmente({.werte = {wahl("hoch", tr("Hoch##Ausrichtung"), "groesse_hoch"),
                                       wahl("quer", tr("Quer"), "groesse_quer")},
                             .wert = _quer ? "quer" : "hoch",
                             .bei = setzen(_quer)})
                       .als("groesse_ausrichtung")},
                  12),
              Zeile({mmFeld("groesse_breite", tr("Breite"), _breite), mmFeld("groesse_hoehe", tr("Höhe"), _hoehe)}, 12),
              haken("groesse_skalieren", tr("Inhalt an die neue Größe anpassen"), _skalieren,
                    tr("Aus: Inhalt behält seine Größe, es entsteht Rand")),
              auswahl("groesse_lage", tr("Lage des Inhalts"),
                      {wahl("mitte", tr("Mitte")), wahl("ol", tr("Oben links")), wahl("om", tr("Oben Mitte")),
                       wahl("ul", tr("Unten links"))},
                      _lage),
              haken("groesse_alle", alleSonst(frage().umfang), _alle)},
             12),
         .knoepfe = {abbrechen(), bestaetigen("groesse_ok", tr("Ändern"), [this] { fertig(); })},
         .breite = 440});
  }
};

// ---------------------------------------------------------------- crop

class ZuschnittDialog : public Fragebogen<std::string, ZuschnittAntwort> {
  std::string _art = "rand";
  // Order: left, top, right, bottom. SEITEN in bauen() and the answer in fertig() rely on the same
  // order.
  const std::array<ZahlSteuerung, 4> _raender{ZahlSteuerung(10), ZahlSteuerung(10), ZahlSteuerung(10),
                                              ZahlSteuerung(10)};
  bool _alle = false;

  void fertig() {
    const bool automatisch = _art == "auto";
    // With "auto" the margins do not count, so an empty or wrong field must not hold the answer
    // back.
    if (!automatisch && !zahlenGueltig({_raender.begin(), _raender.end()})) return;
    // With "auto" a field may be empty, and then 0 is sent; with "rand" the check above has made
    // sure of a number.
    const auto mm = [this](size_t i) { return _raender[i].wert().value_or(0); };
    antworten({_alle, automatisch, mm(0), mm(1), mm(2), mm(3)});
  }

  Knoten bauen() override {
    // Entry i belongs to `_raender[i]`. The labels stay untranslated in the constant, and tr()
    // turns them when the fields are built.
    constexpr std::array<std::pair<const char*, std::string_view>, 4> SEITEN{{{"zuschnitt_links", trSpaeter("Links")},
                                                                              {"zuschnitt_oben", trSpaeter("Oben")},
                                                                              {"zuschnitt_rechts", trSpaeter("Rechts")},
                                                                              {"zuschnitt_unten", trSpaeter("Unten")}}};
    Kinder felder;
    // With "auto" the fields stay in place but inactive, so what was typed is there again when the
    // user goes back to "rand".
    for (size_t i = 0; i < SEITEN.size(); ++i)
      felder.dazu(Zahlfeld({.steuerung = _raender[i],
                            .max = GROESSTE_MM,
                            .nachkomma = 1,
                            .beschriftung = tr(SEITEN[i].second),
                            .einheit = "mm",
                            .knoepfe = false})
                      .als(SEITEN[i].first)
                      .aktiv(_art == "rand")
                      .dehnen());
    return DialogRahmen(
        {.titel = tr("Seiten zuschneiden"),
         .inhalt = Spalte({optionen("zuschnitt_art",
                                    {wahl("rand", tr("Ränder abschneiden"), "zuschnitt_rand"),
                                     wahl("auto", tr("Weißen Rand automatisch entfernen"), "zuschnitt_auto")},
                                    _art),
                           Zeile(std::move(felder), 8), haken("zuschnitt_alle", alleSonst(frage()), _alle),
                           klein(tr("Rückgängig macht das Zuschneiden wieder rückgängig.")),
                           klein(tr("Was abgeschnitten ist, bleibt unsichtbar in der Datei, bis Sie das Dokument "
                                    "bereinigen."))},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("zuschnitt_ok", tr("Zuschneiden"), [this] { fertig(); })},
         .breite = 480});
  }
};

// ---------------------------------------------------------------- pieces, one size for all

class AufteilenDialog : public Fragebogen<int, AufteilenOptionen> {
  // Index into ARTEN as text, since the options work with string values.
  std::string _wahl = "0";
  bool _entfernen = true;

  Knoten bauen() override {
    struct Art {
      std::string_view text;
      const char* symbol;
      int spalten, zeilen;
    };
    // Static, because the handler of the button reads the table after bauen() has returned.
    static constexpr std::array<Art, 4> ARTEN{{{trSpaeter("Links und rechts (2 Teile)"), "geteilt", 2, 1},
                                               {trSpaeter("Oben und unten (2 Teile)"), "zeilen_uebereinander", 1, 2},
                                               {trSpaeter("Vier Viertel (2 × 2)"), "raster", 2, 2},
                                               {trSpaeter("Drei Spalten"), "tabelle", 3, 1}}};
    std::vector<Wahl> werte;
    for (size_t i = 0; i < ARTEN.size(); ++i)
      werte.push_back({.wert = std::to_string(i),
                       .text = tr(ARTEN[i].text),
                       .symbol = ARTEN[i].symbol,
                       .schluessel = "aufteilen_" + std::to_string(i)});
    return DialogRahmen(
        {.titel = tr("Seiten aufteilen"),
         .inhalt = Spalte({erklaerung(tr("{0} Seite(n) werden in gleich große Stücke geteilt, jedes Stück wird eine "
                                         "eigene Seite. Gut für A3-Pläne, die auf A4 gedruckt werden sollen.",
                                         {std::to_string(frage())})),
                           optionen("aufteilen_art", std::move(werte), _wahl),
                           haken("aufteilen_entfernen", tr("Inhalt außerhalb jedes Stücks entfernen"), _entfernen,
                                 tr("Sonst bleibt er unsichtbar in der Seite und die Suche findet ihn"))},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("aufteilen_ok", tr("Aufteilen"),
                                              [this] {
                                                // One digit is enough for four entries: "2" gives
                                                // index 2, which is two columns by two rows. From an
                                                // eleventh entry on, this conversion would no longer
                                                // do.
                                                const Art& a = ARTEN[size_t(_wahl[0] - '0')];
                                                antworten({_entfernen, a.spalten, a.zeilen});
                                              })},
         .breite = 440});
  }
};

// Offers the sizes that the caller suggests. The list needs at least one entry, because "0" is
// chosen from the start and is looked up on confirming.
class NormalisierenDialog : public Fragebogen<std::vector<Groessenvorschlag>, NormalisierenOptionen> {
  std::string _wahl = "0";
  bool _lage = true;

  Knoten bauen() override {
    std::vector<Wahl> werte;
    // The index is the value, so two suggestions with the same name stay apart.
    for (size_t i = 0; i < frage().size(); ++i) {
      const Groessenvorschlag& g = frage()[i];
      werte.push_back(wahl(std::to_string(i), g.name + "  (" + mmText(g.breite) + " × " + mmText(g.hoehe) + " mm)",
                           "normalisieren_" + std::to_string(i)));
    }
    return DialogRahmen(
        {.titel = tr("Seiten normalisieren"),
         .inhalt = Spalte(
             {erklaerung(tr("Bringt alle Seiten auf dieselbe Größe, der Inhalt wird eingepasst und mittig gesetzt.")),
              optionen("normalisieren_groesse", std::move(werte), _wahl),
              haken("normalisieren_lage", tr("Hoch- und Querformat je Seite beibehalten"), _lage)},
             12),
         .knoepfe = {abbrechen(), bestaetigen("normalisieren_ok", tr("Anpassen"),
                                              [this] {
                                                // The caller decides how long the list is, hence a
                                                // full conversion and not one digit: "12" gives
                                                // frage()[12].
                                                const Groessenvorschlag& g = frage()[std::stoul(_wahl)];
                                                // The numbers of the suggestion go out, not the text
                                                // of the label, so the rounding for display does not
                                                // get in.
                                                antworten({g.breite, g.hoehe, _lage});
                                              })},
         .breite = 440});
  }
};

// ---------------------------------------------------------------- several pages on a sheet

class ProBlattDialog : public Fragebogen<bool, ProBlattAntwort> {
  static constexpr const char* FORMATE[] = {"A4", "A3", "A2", "A1", "A0", "Letter"};
  // Columns, then rows. The start values fit together: two upright A4 pages side by side take 2 ×
  // 210 = 420 by 297 mm, which is A3 across.
  std::pair<int, int> _teilung{2, 1};
  std::string _papier = "A3";
  bool _quer = true;

  void fertig() {
    // `_papier` takes its values from FORMATE, so the lookup is used without a check; a name added
    // there must be known to papierformat(). The size goes out in points, while GroesseDialog
    // sends millimetres.
    const auto [breite, hoehe] = papierformat(_papier)->punkte();
    antworten({_quer ? hoehe : breite, _quer ? breite : hoehe, _teilung.first, _teilung.second});
  }

  Knoten bauen() override {
    std::vector<ChipArt> chips;
    for (const auto& [spalten, zeilen] :
         std::array<std::pair<int, int>, 6>{{{2, 1}, {1, 2}, {2, 2}, {3, 2}, {3, 3}, {4, 4}}}) {
      // For 3 columns and 2 rows the chip reads "6  (3 × 2)" and has the key "blatt_3x2".
      const std::string s = std::to_string(spalten), z = std::to_string(zeilen);
      chips.push_back({.text = std::to_string(spalten * zeilen) + "  (" + s + " × " + z + ")",
                       .gewaehlt = _teilung == std::pair(spalten, zeilen),
                       .bei =
                           [this, t = std::pair(spalten, zeilen)] {
                             // A new grid resets the orientation as well: more columns than rows
                             // lie across, so 3 × 2 is landscape, while 1 × 2 and 2 × 2 are
                             // upright. The landscape chip can flip it afterwards, until another
                             // grid is picked.
                             neuBauen([&] {
                               _teilung = t;
                               _quer = t.second < t.first;
                             });
                           },
                       .schluessel = "blatt_" + s + "x" + z});
    }
    return DialogRahmen(
        {.titel = tr("Mehrere Seiten pro Blatt"),
         .inhalt = Spalte(
             {erklaerung(tr("Speichert eine Kopie, in der die Seiten verkleinert nebeneinander auf größeren Blättern "
                            "stehen, z. B. zwei A4-Seiten auf A3. Kommentare und Formularfelder werden dabei fest "
                            "übernommen.")),
              klein(tr("Seiten je Blatt")), Chips(std::move(chips)),
              Zeile({auswahl("blatt_format", "", formatWahl(FORMATE), _papier).dehnen(),
                     Chip({.text = tr("Querformat"),
                           .gewaehlt = _quer,
                           .bei = [this] { neuBauen([&] { _quer = !_quer; }); }})
                         .als("blatt_quer")},
                    12)},
             12),
         .knoepfe = {abbrechen(), bestaetigen("blatt_ok", tr("Kopie speichern"), [this] { fertig(); })},
         .breite = 460,
         .symbol = "pro_blatt"});
  }
};

// ---------------------------------------------------------------- resolution of pictures

class BildExportDialog : public Fragebogen<bool, BildExportAntwort> {
  std::string _format = "png", _dpi = "150", _seiten;

  // The start value must match an entry that bauen() offers: "markiert" is offered under the same
  // condition, so the two have to change together.
  void start() override { _seiten = frage() ? "markiert" : "alle"; }

  Knoten bauen() override {
    std::vector<Wahl> seiten{wahl("alle", tr("Alle")), wahl("aktuell", tr("Aktuelle Seite"))};
    if (frage()) seiten.push_back(wahl("markiert", tr("Markierte Seiten")));
    return DialogRahmen(
        {.titel = tr("Als Bilder exportieren"),
         .inhalt = Spalte({auswahl("bilder_format", tr("Format"), {wahl("png", "PNG"), wahl("jpeg", "JPEG")}, _format),
                           auswahl("bilder_dpi", tr("Auflösung"),
                                   {wahl("72", tr("72 dpi (Bildschirm)")), wahl("150", tr("150 dpi")),
                                    wahl("300", tr("300 dpi (Druck)")), wahl("600", tr("600 dpi"))},
                                   _dpi),
                           auswahl("bilder_seiten", tr("Seiten"), std::move(seiten), _seiten)},
                          12),
         .knoepfe = {abbrechen(), bestaetigen("bilder_ok", tr("Exportieren"),
                                              [this] {
                                                // std::stoi() gets its text from the fixed list
                                                // above, so there is a number to read. `_seiten`
                                                // goes out as text: "alle", "aktuell" or "markiert".
                                                antworten({std::stoi(_dpi), _format == "jpeg", _seiten});
                                              })},
         .breite = 400});
  }
};

// The question is not read here; its bool merely fills the type that Fragebogen asks for.
class OptimierenDialog : public Fragebogen<bool, OptimierenAntwort> {
  std::string _dpi = "150", _qualitaet = "75";
  bool _farbbilder = false;

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Dateigröße verkleinern"),
         .inhalt = Spalte(
             {erklaerung(tr("Bilder mit mehr Auflösung als nötig werden heruntergerechnet und als JPEG gespeichert. "
                            "Schwarzweiß-Scans, Bilder mit Transparenz und mehrfach verwendete Bilder bleiben, wie sie "
                            "sind. Text und Vektorgrafik ändern sich nicht.")),
              auswahl("optimieren_dpi", tr("Auflösung"),
                      {wahl("72", tr("72 dpi (Bildschirm)")), wahl("100", tr("100 dpi (E-Mail)")),
                       wahl("150", tr("150 dpi (Standard)")), wahl("200", tr("200 dpi")),
                       wahl("300", tr("300 dpi (Druck)"))},
                      _dpi),
              auswahl("optimieren_qualitaet", tr("Bildqualität"),
                      {wahl("90", tr("Hoch")), wahl("75", tr("Mittel")), wahl("55", tr("Niedrig (klein)"))},
                      _qualitaet),
              haken("optimieren_farbbilder", tr("Verlustfreie Farbbilder als JPEG"), _farbbilder,
                    tr("Kleiner, aber Linien in Plänen können unscharf werden"))},
             12),
         .knoepfe = {abbrechen(), bestaetigen("optimieren_ok", tr("Verkleinern##Datei"),
                                              [this] {
                                                // The order is resolution, colour pictures, quality;
                                                // left untouched, the dialog answers 150, false, 75.
                                                antworten({std::stoi(_dpi), _farbbilder, std::stoi(_qualitaet)});
                                              })},
         .breite = 460});
  }
};

}  // namespace

// The dialog classes stay private to this file, and these functions are the way in. An empty
// result means that there is no answer, and the caller has to stop then.
Aufgabe<std::optional<GroesseAntwort>> groesseDialog(GroesseFrage f) { return ausfuellen<GroesseDialog>(std::move(f)); }
Aufgabe<std::optional<ZuschnittAntwort>> zuschnittDialog(std::string umfang) {
  return ausfuellen<ZuschnittDialog>(std::move(umfang));
}
Aufgabe<std::optional<AufteilenOptionen>> aufteilenDialog(int seiten) { return ausfuellen<AufteilenDialog>(seiten); }
Aufgabe<std::optional<NormalisierenOptionen>> normalisierenDialog(std::vector<Groessenvorschlag> groessen) {
  return ausfuellen<NormalisierenDialog>(std::move(groessen));
}
// The true is a filler, as ProBlattDialog does not read its question.
Aufgabe<std::optional<ProBlattAntwort>> seitenProBlattDialog() { return ausfuellen<ProBlattDialog>(true); }
Aufgabe<std::optional<BildExportAntwort>> bildExportDialog(bool markiert) {
  return ausfuellen<BildExportDialog>(markiert);
}
Aufgabe<std::optional<OptimierenAntwort>> optimierenDialog() { return ausfuellen<OptimierenDialog>(true); }

}  // namespace ostrel

// Dialogs about which pages: ranges to delete, turn or mark, pages to replace, parts to split into, labels.
#include <algorithm>
#include <array>
#include <utility>

#include "data/export/dokument_teile.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/lesbar.h"
#include "ui/bereichsfeld.h"
#include "ui/fragebogen.h"
#include "widgets/seiten/seiten_dialoge.h"

namespace ostrel {
namespace {

// An empty field gives 0 and a fraction is cut off. Callers check the fields first or cope with
// the 0 themselves.
int ganze(const ZahlSteuerung& feld) { return int(feld.wert().value_or(0)); }

// Page numbers in these fields count from 1 and include the last page, whereas page indexes
// elsewhere in these dialogs mostly count from 0.
Knoten seitenfeld(const char* schluessel, std::string beschriftung, const ZahlSteuerung& seite, int seitenzahl) {
  return Zahlfeld({.steuerung = seite, .min = 1, .max = double(seitenzahl), .beschriftung = std::move(beschriftung)})
      .als(schluessel)
      .dehnen();
}

// ---------------------------------------------------------------- a range of pages

class BereichDialog : public Fragebogen<BereichFrage, BereichAntwort> {
  // `_umfang` holds the key of the chosen scope. `_filter` and `_richtung` hold one digit each,
  // which is cast to the matching enum, so the keys in bauen() must follow the order of the enum
  // values.
  std::string _umfang, _filter = "0", _richtung = "0";
  TextSteuerung _eingabe;

  // Marked pages come first. Without them deleting starts with the current page, because all pages
  // would be refused at once; turning and marking start with the whole document.
  void start() override {
    const bool loeschen = frage().aktion == BereichsAktion::loeschen;
    _umfang = !frage().markierte.empty() ? "markierte" : loeschen ? "aktuelle" : "alle";
  }

  // Works out the affected pages from the scope and the filter. It changes no state, so bauen()
  // can call it on each rebuild; a typing mistake comes back through `fehler` with an empty
  // selection, which in turn disables OK.
  SeitenWahl seiten(std::string& fehler) const {
    const auto filter = static_cast<SeitenFilter>(_filter[0] - '0');
    SeitenWahl wahl;
    if (_umfang == "bereich") {
      try {
        // The parser is given the filter too and its result is returned directly, without the
        // filtering at the end of this method.
        return bereichLesen(_eingabe.text(), frage().seitenzahl, filter, frage().groesse);
      } catch (const FormatFehler& f) {
        fehler = f.what();
        return {};
      }
    }
    if (_umfang == "markierte") wahl = frage().markierte;
    if (_umfang == "aktuelle") wahl = {frage().aktuelle};
    // Inverting an empty selection gives all pages.
    if (_umfang == "alle") wahl = auswahlUmkehren({}, frage().seitenzahl);
    return seitenFiltern(wahl, filter, frage().groesse);
  }

  // "9" can be the name of another page.
  std::string summe(const SeitenWahl& betroffen) const {
    // `frage().name` is optional. Without it, or with no pages affected, the count stands alone;
    // calling an unset function would throw.
    std::string aus = tr("Betrifft {0} Seite(n)", {std::to_string(betroffen.size())});
    if (!frage().name || betroffen.empty()) return aus;
    std::vector<std::string> namen;
    for (const int i : betroffen) namen.push_back(frage().name(i));
    return aus + ": " + aufgezaehlt(std::move(namen));
  }

  // Called by the range field. Once it holds text, the scope switches to the typed range, so the
  // user need not pick the option as well.
  void bereichWaehlen() {
    neuBauen([&] {  // the empty field has the focus at first, and again after each list: nobody has chosen it
      if (!_eingabe.text().empty()) _umfang = "bereich";
    });
  }

  // The selection is worked out first, since the error line, the summary and the state of the OK
  // button all follow from it. Each change comes back here through a rebuild, so they stay in
  // step.
  Knoten bauen() override {
    constexpr std::array<std::pair<std::string_view, std::string_view>, 3> TEXTE{
        {{trSpaeter("Seiten löschen"), trSpaeter("Löschen")},
         {trSpaeter("Seiten drehen"), trSpaeter("Drehen")},
         {trSpaeter("Seiten auswählen"), trSpaeter("Auswählen")}}};
    // The action is the index, so the table's rows must keep the order of BereichsAktion: delete,
    // turn, mark.
    const auto& [titel, ok] = TEXTE[size_t(frage().aktion)];
    std::string fehler;
    const SeitenWahl betroffen = seiten(fehler);
    const std::string alle = std::to_string(frage().seitenzahl);

    std::vector<Wahl> umfang{
        wahl("alle", tr("Alle Seiten ({0})", {alle}), "bereich_alle"),
        wahl("aktuelle", tr("Aktuelle Seite ({0})", {std::to_string(frage().aktuelle + 1)}), "bereich_aktuelle")};
    if (!frage().markierte.empty())
      umfang.push_back(wahl("markierte", tr("Markierte Seiten ({0})", {std::to_string(frage().markierte.size())}),
                            "bereich_markierte"));
    Knoten eingabe = Bereichsfeld({.steuerung = _eingabe,
                                   .platzhalter = tr("z. B. 1-3, 5 oder gerade"),
                                   .anfangsFokus = true,  // who types pages at once means them
                                   .klein = true},
                                  [this] { bereichWaehlen(); })
                         .als("bereich_eingabe")
                         .dehnen();
    // Deleting has to leave one page over: with 3 pages, a selection of 3 is refused and one of 2
    // goes through. Turning and marking may take them all.
    const bool zuViele = frage().aktion == BereichsAktion::loeschen && int(betroffen.size()) >= frage().seitenzahl;
    // The scope is split into two option groups that share `_umfang`, so that the last option can
    // stand in one row with its text field. A parse error shows only while that option is chosen.
    Kinder inhalt{Spalte({optionen("bereich_umfang", std::move(umfang), _umfang),
                          Zeile({optionen("bereich_umfang_text", {wahl("bereich", "", "bereich_bereich")}, _umfang)
                                     .vorlesen(tr("Seiten")),
                                 std::move(eingabe)},
                                4),
                          _umfang == "bereich" && !fehler.empty() ? fehlerzeile(fehler).rand(32, 2, 0, 0) : Knoten()}),
                  auswahl("bereich_filter", tr("Davon"),
                          {wahl("0", tr("Alle Seiten im Bereich")), wahl("1", tr("Nur gerade Seiten")),
                           wahl("2", tr("Nur ungerade Seiten")), wahl("3", tr("Nur Hochformat")),
                           wahl("4", tr("Nur Querformat"))},
                          _filter)};
    // The digits are cast to DrehRichtung when answering, so they have to match its values.
    if (frage().aktion == BereichsAktion::drehen)
      inhalt.dazu(Segmente({.werte = {{.wert = "0", .text = tr("90° rechts"), .symbol = "drehen_rechts"},
                                      {.wert = "1", .text = tr("90° links"), .symbol = "drehen_links"},
                                      {.wert = "2", .text = tr("180°"), .symbol = "drehen_180"}},
                            .wert = _richtung,
                            .bei = [this](std::string neu) { neuBauen([&] { _richtung = neu; }); }})
                      .als("bereich_richtung"));
    inhalt.dazu((zuViele ? Text(tr("Mindestens eine Seite muss bleiben")).klasse("fehler")
                         : Text(summe(betroffen), {.umbruch = true}))
                    .als("bereich_summe"));
    return DialogRahmen(
        {.titel = tr(titel),
         .inhalt = Spalte(std::move(inhalt), 14),
         .knoepfe = {abbrechen(), bestaetigen(
                                      "bereich_ok", tr(ok),
                                      [this, betroffen] {
                                        // The handler captures the selection by value, so the
                                        // answer holds the very pages the summary counted. The
                                        // direction is sent for deleting and marking too, where it
                                        // is still the preset "0".
                                        antworten({static_cast<DrehRichtung>(_richtung[0] - '0'), betroffen});
                                      },
                                      !betroffen.empty() && !zuViele)},
         .breite = 420});
  }
};

// ---------------------------------------------------------------- replace

class ErsetzenDialog : public Fragebogen<ErsetzenFrage, ErsetzenAntwort> {
  // All four count from 1, and both ends belong to the range. They are answered that way, without
  // conversion to indexes.
  const ZahlSteuerung _von, _bis, _quelleVon{1}, _quelleBis;
  std::string _fehler;

  // Suggests as many source pages as are being replaced, as far as the source has them: pages 3 to
  // 5 are three, but with a source of 2 pages the end becomes 2. std::max keeps the upper bound at
  // 1 or more, because std::clamp is undefined when its bounds are reversed.
  void start() override {
    _von.setzen(frage().erste);
    _bis.setzen(frage().letzte);
    _quelleBis.setzen(std::clamp(frage().letzte - frage().erste + 1, 1, std::max(1, frage().quellSeiten)));
  }

  // The fields are checked one by one first, then each pair for its order. The two ranges may
  // differ in length: 2 pages can be replaced by 5. A reversed pair ends in the error line and the
  // dialog stays open.
  void fertig() {
    if (!zahlenGueltig({_von, _bis, _quelleVon, _quelleBis})) return;
    if (ganze(_von) <= ganze(_bis) && ganze(_quelleVon) <= ganze(_quelleBis))
      return antworten({ganze(_von), ganze(_bis), ganze(_quelleVon), ganze(_quelleBis)});
    neuBauen([&] { _fehler = tr("Seitenangaben prüfen"); });
  }

  static Knoten paar(const char* von, const ZahlSteuerung& a, const char* bis, const ZahlSteuerung& b, int seiten) {
    return Zeile({seitenfeld(von, tr("von"), a, seiten), seitenfeld(bis, tr("bis"), b, seiten)}, 12);
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Seiten ersetzen"),
         .inhalt =
             Spalte({erklaerung(tr("Seiten in diesem Dokument ({0} Seiten):", {std::to_string(frage().seiten)})),
                     paar("ersetzen_von", _von, "ersetzen_bis", _bis, frage().seiten),
                     erklaerung(tr("ersetzen durch Seiten aus {0} ({1}):",
                                   {frage().name, std::to_string(frage().quellSeiten)})),
                     paar("ersetzen_quelle_von", _quelleVon, "ersetzen_quelle_bis", _quelleBis, frage().quellSeiten),
                     fehlerzeile(_fehler)},
                    8),
         .knoepfe = {abbrechen(), bestaetigen("ersetzen_ok", tr("Ersetzen"), [this] { fertig(); })},
         .breite = 420});
  }
};

// ---------------------------------------------------------------- split into files

struct TeilenFrage {
  // Shown below the bookmark option once that is chosen. Empty means that there are no bookmarks,
  // which disables the option.
  std::string nachLesezeichen;
  int seitenzahl;
};
// Three ways to split, each an option group of its own with one entry. They share `_art`, so they
// act as one choice while each can have its field directly below.
class TeilenDialog : public Fragebogen<TeilenFrage, TeilenAntwort> {
  std::string _art = "seiten", _fehler;
  const ZahlSteuerung _jeTeil{1};
  const TextSteuerung _bereiche;

  // Starts with the whole document as one range, e.g. "1-12" for 12 pages, as a pattern to edit.
  void start() override { _bereiche.setzen("1-" + std::to_string(frage().seitenzahl)); }

  // The ranges are parsed here just for the exception that a mistake raises; the parts are dropped
  // and the text itself is answered. On an error the message is stored and the method returns
  // before answering.
  void fertig() {
    try {
      if (_art == "bereiche") teileNachBereichen(_bereiche.text(), frage().seitenzahl);
    } catch (const FormatFehler& f) {
      return neuBauen([&] { _fehler = f.what(); });
    }
    // The page count is checked only if it is the chosen way, so a bad value in a hidden field
    // blocks nothing. All three values are answered regardless, and the receiver has to go by
    // `_art`.
    if (_art != "seiten" || zahlenGueltig({_jeTeil})) antworten({_art, _bereiche.text(), ganze(_jeTeil)});
  }

  Knoten bauen() override {
    // With bookmarks, the note at the bottom appears when that way is chosen. Without them it
    // stays visible and says why the option is disabled.
    const bool zeichen = !frage().nachLesezeichen.empty();
    return DialogRahmen(
        {.titel = tr("Dokument teilen"),
         .inhalt = Spalte(
             {optionen("teilen_art_seiten", {wahl("seiten", tr("Nach Seitenzahl"), "teilen_seiten")}, _art),
              _art == "seiten" ? Zahlfeld({.steuerung = _jeTeil, .min = 1, .beschriftung = tr("Seiten je Teil")})
                                     .als("teilen_je")
                                     .rand(28, 0, 0, 4)
                               : Knoten(),
              optionen("teilen_art_bereiche", {wahl("bereiche", tr("Nach Seitenbereichen"), "teilen_bereiche")}, _art),
              _art == "bereiche" ? feld("teilen_bereiche_text", tr("Bereiche"), _bereiche, "",
                                        tr("z. B. 1-3, 4, 5-9 (je Bereich eine Datei)"))
                                       .rand(28, 0, 0, 4)
                                 : Knoten(),
              _art == "bereiche" ? fehlerzeile(_fehler) : Knoten(),
              optionen("teilen_art_lesezeichen",
                       {{.wert = "lesezeichen",
                         .text = tr("Nach Lesezeichen (oberste Ebene)"),
                         .aktiv = zeichen,
                         .schluessel = "teilen_lesezeichen"}},
                       _art),
              zeichen && _art != "lesezeichen"
                  ? Knoten()
                  : klein(zeichen ? frage().nachLesezeichen : tr("Das Dokument hat keine Lesezeichen"))
                        .rand(28, 0, 0, 0)
                        .als("teilen_lesezeichen_teile")},
             2),
         .knoepfe = {abbrechen(), bestaetigen("teilen_ok", tr("Teilen"), [this] { fertig(); })},
         .breite = 420});
  }
};

// ---------------------------------------------------------------- labels

class BeschriftungDialog : public Fragebogen<BeschriftungFrage, BeschriftungOptionen> {
  // `_von` and `_bis` are page positions counted from 1, while `_erste` is the number the first
  // label starts with.
  const ZahlSteuerung _von, _bis, _erste{1};
  const TextSteuerung _praefix;
  std::string _stil = std::to_string(int(NummernStil::roemischKlein)), _fehler;

  // The question counts pages from 0 and the fields from 1; fertig() subtracts the 1 again.
  void start() override {
    _von.setzen(frage().von + 1);
    _bis.setzen(frage().bis + 1);
  }

  // Relies on one-digit keys: "0" to "5" in bauen() have to match the values of NummernStil.
  NummernStil stil() const { return static_cast<NummernStil>(_stil[0] - '0'); }

  // Shows the first three labels: prefix "A-", style "1, 2, 3" and start 5 give "A-5, A-6, A-7".
  // While the start field is empty, ganze() returns 0 and the preview begins at 1 instead.
  std::string vorschau() const {
    const int n = std::max(1, ganze(_erste));
    std::vector<std::string> namen;
    for (int i = 0; i < 3; ++i) namen.push_back(_praefix.text() + nummerText(stil(), n + i));
    return tr("Vorschau: {0} …", {verbunden(namen, ", ")});
  }

  // Serves OK and the reset button. A reset needs just the page range, so a wrong start number
  // must not hold it up. Whatever does not return with an answer falls through to the end with a
  // message.
  void fertig(bool standard) {
    if (!zahlenGueltig(standard ? std::vector{_von, _bis} : std::vector{_von, _bis, _erste})) return;
    const int von = ganze(_von), bis = ganze(_bis);
    std::string fehler;
    if (von > bis) {
      fehler = tr("Seitenbereich prüfen");
    } else if (standard) {
      // No style and no prefix is what marks a reset. The next branch refuses that same pair for
      // OK, so the receiver can tell the two apart.
      return antworten({von - 1, bis - 1, 1, "", NummernStil::keiner});
    } else if (stil() == NummernStil::keiner && _praefix.text().empty()) {
      fehler = tr("Ohne Nummer braucht es einen Präfix");
    } else {
      return antworten({von - 1, bis - 1, ganze(_erste), _praefix.text(), stil()});
    }
    neuBauen([&] { _fehler = fehler; });
  }

  // The start field rebuilds the dialog on each change so that the preview follows it.
  Knoten bauen() override {
    const std::vector<Wahl> stile{wahl("0", "1, 2, 3"),    wahl("1", "I, II, III"),
                                  wahl("2", "i, ii, iii"), wahl("3", "A, B, C"),
                                  wahl("4", "a, b, c"),    wahl("5", tr("Ohne Nummer (nur Präfix)"))};
    return DialogRahmen(
        {.titel = tr("Seitenbeschriftung"),
         .inhalt = Spalte(
             {erklaerung(tr("Legt fest, welche Seitennummer PDF-Programme anzeigen, z. B. römisch für das Vorwort. "
                            "Der Seiteninhalt ändert sich nicht.")),
              Zeile({seitenfeld("beschriftung_von", tr("Von Seite"), _von, frage().seitenzahl),
                     seitenfeld("beschriftung_bis", tr("Bis Seite"), _bis, frage().seitenzahl)},
                    12),
              auswahl("beschriftung_stil", tr("Stil"), stile, _stil),
              Zeile({feld("beschriftung_praefix", tr("Präfix"), _praefix, "", tr("z. B. A-")).dehnen().oben(),
                     Zahlfeld({.steuerung = _erste,
                               .beiAenderung = [this](std::optional<double>) { neuBauen(); },
                               .min = 1,
                               .max = 99999,
                               .beschriftung = tr("Beginnen mit")})
                         .als("beschriftung_erste")
                         .dehnen()
                         .oben()},
                    12),
              Text(vorschau(), {.umbruch = true}).als("beschriftung_vorschau"), fehlerzeile(_fehler)},
             12),
         .knoepfe = {abbrechen(), bestaetigen("beschriftung_ok", tr("Übernehmen"), [this] { fertig(false); })},
         .breite = 480,
         .knoepfeLinks = {Knopf({.text = tr("Auf Standard zurücksetzen"), .bei = [this] { fertig(true); }})
                              .als("beschriftung_standard")}});
  }
};

// ---------------------------------------------------------------- pages that come twice

class DoppelteDialog : public Fragebogen<std::vector<std::vector<int>>, std::string> {
  // The question is a list of groups of equal pages, as indexes counted from 0, with the page that
  // stays at the front of its group.
  Knoten bauen() override {
    size_t anzahl = 0;
    // Counts repetitions, not groups: {0, 4, 7} and {2, 3} give 2 + 1 = 3. No group may be empty,
    // since the unsigned subtraction would wrap around and the line below reads its first entry.
    for (const auto& g : frage()) anzahl += g.size() - 1;
    const auto zeile = [](const std::vector<int>& gruppe) {
      std::vector<std::string> nummern;
      // Starts at 1 to skip the page that stays. The group {0, 4, 7} is listed as pages 5 and 8
      // being like page 1.
      for (size_t i = 1; i < gruppe.size(); ++i) nummern.push_back(std::to_string(gruppe[i] + 1));
      return Text(tr("Seite {0} wie Seite {1}", {verbunden(nummern, ", "), std::to_string(gruppe[0] + 1)}),
                  {.umbruch = true});
    };
    return DialogRahmen(
        {.titel = tr("Doppelte Seiten"),
         .inhalt = Spalte({erklaerung(tr("{0} Seite(n) kommen mehrfach vor. Die jeweils erste bleibt, die "
                                         "Wiederholungen lassen sich markieren oder löschen.",
                                         {std::to_string(anzahl)})),
                           Spalte(jedes(frage(), zeile), 4)},
                          12),
         .knoepfe =
             {abbrechen(),
              Knopf({.text = tr("Markieren"), .bei = [this] { antworten("markieren"); }}).als("doppelt_markieren"),
              bestaetigen("doppelt_loeschen", tr("Wiederholungen löschen"), [this] { antworten("loeschen"); })},
         .breite = 460,
         .symbol = "doppelte_seiten"});
  }
};

}  // namespace

// The answer holds page indexes with the filter already applied, so the caller need not filter
// again.
Aufgabe<std::optional<BereichAntwort>> seitenBereichDialog(BereichFrage f) {
  return ausfuellen<BereichDialog>(std::move(f));
}
Aufgabe<std::optional<ErsetzenAntwort>> ersetzenDialog(ErsetzenFrage f) {
  return ausfuellen<ErsetzenDialog>(std::move(f));
}
// `seitenzahl` sets the suggested range and is the limit the typed ranges are parsed against.
Aufgabe<std::optional<TeilenAntwort>> teilenDialog(std::string nachLesezeichen, int seitenzahl) {
  return ausfuellen<TeilenDialog>({std::move(nachLesezeichen), seitenzahl});
}
Aufgabe<std::optional<BeschriftungOptionen>> beschriftungDialog(BeschriftungFrage f) {
  return ausfuellen<BeschriftungDialog>(f);
}
// The answer is a key, "markieren" or "loeschen"; acting on it is up to the caller, who still has
// the groups only if it kept a copy.
Aufgabe<std::optional<std::string>> doppelteSeitenDialog(std::vector<std::vector<int>> gruppen) {
  return ausfuellen<DoppelteDialog>(std::move(gruppen));
}

}  // namespace ostrel

// Dialogs about what pages get in addition: another PDF, a background, headers, page numbers and watermarks.
#include <algorithm>
#include <array>
#include <cmath>

#include "grund/text.h"
#include "l10n/lesbar.h"
#include "ui/fragebogen.h"
#include "widgets/seiten/seiten_dialoge.h"

namespace ostrel {
namespace {

// The question is whether pages are marked. The OK button stays disabled until a PDF is loaded,
// which is what allows its handler to dereference `_datei`.
class UeberlagernDialog : public Fragebogen<bool, UeberlagernOptionen> {
  std::optional<DateiInhalt> _datei;
  std::string _lage = "vorne", _zuordnung = "erste";
  bool _einpassen = true, _nurMarkierte = false;

  // Marked pages preset the restriction to them. Without marks its tick box is not built, so the
  // value stays false up to the answer.
  void start() override { _nurMarkierte = frage(); }

  // The dialog may have gone while the file picker was open, hence the check after the wait. A
  // cancelled picker leaves the file chosen before in place.
  Aufgabe<> waehlen() {
    auto datei = co_await gewaehlt(pdfWaehlen());
    if (datei && gezeigt()) neuBauen([&] { _datei = std::move(datei); });
  }

  Knoten bauen() override {
    return DialogRahmen(
        {.titel = tr("Seiten überlagern"),
         .inhalt = Spalte(
             {erklaerung(tr("Legt die Seiten eines anderen PDFs auf diese Seiten, z. B. einen Planrahmen, Briefbogen "
                            "oder eine Stempelvorlage.")),
              Knopf({.text = _datei ? _datei->name : tr("PDF wählen …"),
                     .symbol = _datei ? "haken" : "oeffnen",
                     .bei = [this] { return waehlen(); },
                     .stil = KnopfStil::umrandet})
                  .als("ueberlagern_datei")
                  .links(),
              auswahl("ueberlagern_lage", tr("Lage"),
                      {wahl("vorne", tr("Vor dem Inhalt")), wahl("hinten", tr("Hinter dem Inhalt"))}, _lage),
              auswahl("ueberlagern_zuordnung", tr("Welche Seite"),
                      {wahl("erste", tr("Immer die erste Seite")),
                       wahl("gleiche", tr("Seite für Seite (1 auf 1, 2 auf 2 …)")),
                       wahl("wiederholen", tr("Der Reihe nach wiederholen"))},
                      _zuordnung),
              haken("ueberlagern_einpassen", tr("Auf die Seitengröße einpassen"), _einpassen),
              frage() ? haken("ueberlagern_markierte", tr("Nur markierte Seiten"), _nurMarkierte) : Knoten()},
             12),
         .knoepfe = {abbrechen(), bestaetigen(
                                      "ueberlagern_ok", tr("Überlagern"),
                                      [this] {
                                        // The position leaves as a bool, true for in front of the
                                        // content, while the page mapping leaves as its option
                                        // key.
                                        antworten({*_datei, _einpassen, _nurMarkierte, _lage == "vorne", _zuordnung});
                                      },
                                      _datei.has_value())},
         .breite = 460,
         .symbol = "ueberlagern"});
  }
};

struct HintergrundFrage {
  bool markiert;
  // Counted from 0; the dialog adds 1 for display.
  int aktuelleSeite;
};
// Offers a colour or an image as background. The image takes precedence: while one is set, no
// colour dot looks selected and the answer carries no colour. Tapping a dot drops the image again.
class HintergrundDialog : public Fragebogen<HintergrundFrage, HintergrundOptionen> {
  static constexpr std::array<uint32_t, 6> FARBEN{0xFFFFF8E1, 0xFFF5F5F5, 0xFFE3F2FD,
                                                  0xFFE8F5E9, 0xFFFCE4EC, 0xFFFFFFFF};
  uint32_t _farbe = FARBEN[0];
  std::optional<Bytes> _bild;
  std::string _seiten;

  // "markiert" may be preset only when pages are marked, because bauen lists that option under the
  // same condition.
  void start() override { _seiten = frage().markiert ? "markiert" : "alle"; }

  // As with the overlay, the dialog has to be still on show after the wait. `_farbe` keeps its
  // value when an image comes in; the image just outranks it.
  Aufgabe<> waehlen() {
    auto bild = co_await gewaehlt(bildDateiWaehlen());
    if (bild && gezeigt()) neuBauen([&] { _bild = std::move(bild); });
  }

  Knoten bauen() override {
    Kinder punkte;
    // The tap handler runs long after the loop, so it captures the index by value.
    for (size_t i = 0; i < FARBEN.size(); ++i)
      punkte.dazu(FarbPunkt({.farbe = FARBEN[i],
                             .ausgewaehlt = !_bild && _farbe == FARBEN[i],
                             .beiTippen =
                                 [this, i] {
                                   // Both members change in one rebuild. Without the reset the old
                                   // image would still win over the colour just tapped.
                                   neuBauen([&] {
                                     _farbe = FARBEN[i];
                                     _bild.reset();
                                   });
                                 },
                             .groesse = 36})
                      .als("hintergrund_farbe_" + std::to_string(i)));
    std::vector<Wahl> seiten{wahl("alle", tr("Alle Seiten")),
                             wahl("aktuell", tr("Aktuelle Seite ({0})", {std::to_string(frage().aktuelleSeite + 1)}))};
    if (frage().markiert) seiten.push_back(wahl("markiert", tr("Markierte Seiten")));
    return DialogRahmen(
        {.titel = tr("Hintergrund"),
         .inhalt = Spalte(
             {erklaerung(tr("Farbe hinter dem Seiteninhalt, z. B. für Entwürfe oder zum Unterscheiden von "
                            "Planständen.")),
              Umbruch(std::move(punkte), 10),
              Knopf({.text = _bild ? tr("Bild gewählt, wird eingepasst") : tr("Bild wählen (z. B. Briefbogen) …"),
                     .symbol = _bild ? "haken" : "bild",
                     .bei = [this] { return waehlen(); },
                     .stil = KnopfStil::umrandet})
                  .als("hintergrund_bild")
                  .links(),
              auswahl("hintergrund_seiten", tr("Seiten"), std::move(seiten), _seiten)},
             12),
         .knoepfe = {abbrechen(),
                     Knopf({.text = tr("Entfernen"),
                            .bei =
                                [this] {
                                  // Neither image nor colour, just the pages: this is how removal
                                  // differs from an OK, which sends one of the two.
                                  antworten({{}, {}, _seiten});
                                }})
                         .als("hintergrund_entfernen"),
                     bestaetigen("hintergrund_ok", tr("Übernehmen"),
                                 [this] {
                                   // Exactly one of image and colour is set here, the colour when
                                   // there is no image.
                                   antworten({_bild, _bild ? std::nullopt : std::optional(_farbe), _seiten});
                                 })},
         .breite = 460});
  }
};

// ---------------------------------------------------------------- headers, footers, watermarks

struct ZusatzFrage {
  // `vorhanden` brings up the button that removes all; `wasserzeichen` switches the dialog between
  // its two forms.
  bool vorhanden, wasserzeichen;
  SeitenWahl markierte;  // none: it is for all
  // Counted from 0.
  int aktuelleSeite;
};
// One dialog for two jobs, told apart by wasserzeichen(). Headers and footers have a position and,
// if the text holds {nr}, number fields; a watermark has an angle and an opacity and sits in the
// middle. Text and sliders live in members, and a change to them rebuilds the dialog, because the
// number fields and the OK button depend on the text.
class ZusatzDialog : public Fragebogen<ZusatzFrage, ZusatzAntwort> {
  const TextSteuerung _text;
  const ZahlSteuerung _erste{1}, _stellen{0};
  // The choice lists work with string keys, so the enum value and the colour are kept as decimal
  // text and turned back into numbers in fertig().
  std::string _lage = std::to_string(int(ZusatzLage::untenMitte));
  std::string _farbe = std::to_string(0xFF000000);
  // These values suit headers and footers; start() replaces them for a watermark.
  double _groesse = 10, _winkel = 0, _deckkraft = 1;
  bool _nurAktuelle = false;
  bool _getippt = false;  // the field has a cursor

  bool wasserzeichen() const { return frage().wasserzeichen; }

  void start() override {
    _text.setzen(wasserzeichen() ? tr("ENTWURF") : tr("Seite {seite} von {seiten}"));
    if (!wasserzeichen()) return;
    _groesse = 72;
    _winkel = 45;
    _deckkraft = 0.25;
  }

  // Puts a placeholder where the cursor is, or at the end while the user has not touched the text.
  // Afterwards the field counts as touched, so a second chip goes to the cursor instead of being
  // forced to the end.
  void platzhalter(const std::string& text) {
    const auto [von, bis] = _text.auswahl();
    // A watermark field selects its whole text on focus, and inserting over that would wipe the
    // example, so an untouched one is appended to even with a selection. In a header a selection
    // is replaced by the placeholder.
    if (!_getippt && (von == bis || wasserzeichen())) _text.auswaehlen(_text.text().size(), _text.text().size());
    // Two of them are two words: a date behind the number of pages made "Seite 1 von 302.01.2027".
    const size_t ort = _text.auswahl().first;
    // `ort > 0` guards the look at the character before the insertion point. In the untouched
    // "Seite {seite} von {seiten}" that character is '}', so the date goes in as " {datum}"; after
    // "Blatt " nothing is added.
    const bool nachAnderem = ort > 0 && _text.text()[ort - 1] == '}';
    _text.einfuegen((nachAnderem ? " " : "") + text);
    neuBauen([&] { _getippt = true; });
  }

  // Numbers go through the whole document, also where only some pages show them.
  Knoten nummerDerErsten() const {
    // The first page, counted from 0, that will show a number: the current one if the box is
    // ticked, otherwise the first marked one, or 0 when nothing is marked. The check for an empty
    // selection has to come before the dereference.
    const int seite = _nurAktuelle ? frage().aktuelleSeite : frage().markierte.empty() ? 0 : *frage().markierte.begin();
    const auto erste = _erste.wert();
    // On the document's first page the number equals the one typed in, so the note would add
    // nothing. With a start of 100 and page index 4 it says that page 5 gets 104.
    if (seite == 0 || !erste) return {};
    return klein(tr("Gezählt wird ab der ersten Seite des Dokuments: Seite {0} bekommt die Nummer {1}",
                    {std::to_string(seite + 1), std::to_string(std::lround(*erste) + seite)}))
        .als("zusatz_zaehlt");
  }

  // A {nr} in a watermark does not count: its dialog has no number fields, so fertig() must not
  // hold up the answer over them.
  bool nummeriert() const { return !wasserzeichen() && _text.text().find("{nr}") != std::string::npos; }

  // The number fields are checked only while they are on show. In the other cases they still go
  // into the answer, with 1 and 0 standing in for missing values.
  void fertig() {
    if (nummeriert() && !zahlenGueltig({_erste, _stellen})) return;
    // The position key is read from its first character, which holds as long as the enum values
    // have one digit. The colour keeps its lower 24 bits and gets the opacity as its top byte:
    // 0.25 * 255 = 63.75 rounds to 64, so black becomes 0x40000000.
    SeitenZusatz z{.text = _text.text(),
                   .lage = wasserzeichen() ? ZusatzLage::mitte : static_cast<ZusatzLage>(_lage[0] - '0'),
                   .groesse = std::round(_groesse),
                   .farbe = (uint32_t(std::stoul(_farbe)) & 0xFFFFFF) | uint32_t(std::lround(_deckkraft * 255)) << 24,
                   .winkel = std::round(_winkel),
                   .rand = 28,
                   .startnummer = int(_erste.wert().value_or(1)),
                   .stellen = int(_stellen.wert().value_or(0))};
    antworten({false, _nurAktuelle, std::move(z)});
  }

  // `wert` has to be a member of the dialog, not a local: the slider's handler keeps the reference
  // and writes through it after this function has returned. Clamping affects what the slider
  // shows; the member changes when the slider is moved.
  Knoten regler(const char* schluessel, std::string text, double& wert, double min, double max,
                std::function<std::string(double)> anzeige) {
    // The label width grows with the text size and is the same for each slider, so the sliders
    // start in one line.
    return Zeile({Text(std::move(text), {.umbruch = true}).groesse(int(110 * Fenster::textFaktor()), -1),
                  Schieber({.wert = std::clamp(wert, min, max),
                            .min = min,
                            .max = max,
                            .bei = [this, &wert](double neu) { neuBauen([&] { wert = neu; }); },
                            .text = std::move(anzeige)})
                      .als(schluessel)
                      .dehnen()},
                 8);
  }

  Knoten bauen() override {
    // Rounds the same way as fertig() does for size and angle, so a slider at 10.4 shows "10 pt"
    // and 10 is what gets answered.
    const auto zahl = [](double w) { return std::to_string(std::lround(w)); };
    Kinder chips;
    // The handler holds its own std::string copy of the placeholder, as the table is gone when the
    // chip is tapped.
    for (const auto& [schluessel, text, wert] : std::array<std::tuple<const char*, std::string_view, const char*>, 5>{
             {{"seite", trSpaeter("Seite"), "{seite}"},
              {"seiten", trSpaeter("Seitenzahl"), "{seiten}"},
              {"datum", trSpaeter("Datum"), "{datum}"},
              {"datei", trSpaeter("Dateiname"), "{datei}"},
              {"nr", trSpaeter("Nummer (Bates)"), "{nr}"}}})
      chips.dazu(Chip({.text = tr(text), .bei = [this, w = std::string(wert)] { platzhalter(w); }})
                     .als(std::string("zusatz_platz_") + schluessel));
    // Positions from `mitte` on are left out, since the middle is what a watermark uses.
    std::vector<Wahl> lagen;
    for (const ZusatzLage l : alle<ZusatzLage>())
      if (l < ZusatzLage::mitte) lagen.push_back(wahl(std::to_string(int(l)), tr(bezeichnungVon(l))));
    // The keys come from std::to_string just like the preset `_farbe`; written differently, the
    // preset colour would match no entry.
    std::vector<Wahl> farben;
    for (const auto& [farbe, name] :
         std::array<std::pair<uint32_t, std::string_view>, 5>{{{0xFF000000, trSpaeter("Schwarz")},
                                                               {0xFF808080, trSpaeter("Grau")},
                                                               {0xFFC62828, trSpaeter("Rot")},
                                                               {0xFF1565C0, trSpaeter("Blau")},
                                                               {0xFF12304A, trSpaeter("Ostrel-Tinte")}}})
      farben.push_back({.wert = std::to_string(farbe), .text = tr(name), .farbe = farbe});

    // Each change of the text rebuilds the dialog: {nr} brings the number fields in or out, and
    // blank text disables OK. The same handler records that the cursor position now means
    // something.
    Kinder inhalt{Eingabe({.steuerung = _text,
                           .beschriftung = tr("Text"),
                           .anfangsFokus = true,
                           .allesBeiFokus = wasserzeichen(),  // typing replaces the example
                           .beiAenderung = [this](std::string) { neuBauen([&] { _getippt = true; }); }})
                      .als("zusatz_text"),
                  Umbruch(std::move(chips), 6, 6)};
    if (!wasserzeichen()) inhalt.dazu(auswahl("zusatz_lage", tr("Position"), std::move(lagen), _lage));
    inhalt.dazu(auswahl("zusatz_farbe", tr("Farbe"), std::move(farben), _farbe));
    // The presets from start() and the member defaults, 72 and 10, lie inside their ranges; a new
    // preset has to do so as well, or the slider would show a clamped value while the answer
    // carries the other.
    inhalt.dazu(regler("zusatz_groesse", tr("Schriftgröße"), _groesse, wasserzeichen() ? 12 : 6,
                       wasserzeichen() ? 160 : 36, [zahl](double w) { return zahl(w) + " pt"; }));
    if (wasserzeichen()) {
      inhalt.dazu(regler("zusatz_winkel", tr("Winkel"), _winkel, -90, 90, [zahl](double w) { return zahl(w) + "°"; }));
      inhalt.dazu(regler("zusatz_deckkraft", tr("Deckkraft"), _deckkraft, 0.05, 1, prozentText));
    } else if (nummeriert()) {
      // A new first number rebuilds the dialog because the note below it shows a number derived
      // from it. Nothing on show depends on the count of digits, so that field has no handler.
      inhalt.dazu(Zeile({Zahlfeld({.steuerung = _erste,
                                   .beiAenderung = [this](std::optional<double>) { neuBauen(); },
                                   .min = -2e9,
                                   .max = 2e9,
                                   .beschriftung = tr("Erste Nummer")})
                             .als("zusatz_erste")
                             .dehnen(),
                         Zahlfeld({.steuerung = _stellen, .max = 12, .beschriftung = tr("Stellen (z. B. 6 → 000001)")})
                             .als("zusatz_stellen")
                             .dehnen()},
                        12));
      inhalt.dazu(nummerDerErsten());
    }
    // The hint says what an unticked box means when pages are marked: those pages, not the whole
    // document. It disappears once the box is ticked.
    inhalt.dazu(haken(
        "zusatz_aktuelle", tr("Nur auf der aktuellen Seite") + " (" + std::to_string(frage().aktuelleSeite + 1) + ")",
        _nurAktuelle,
        !frage().markierte.empty() && !_nurAktuelle
            ? tr("Sonst nur auf den markierten: {0}", {tr("{0} Seite(n)", {std::to_string(frage().markierte.size())})})
            : ""));
    inhalt.dazu(
        klein(tr("Wird beim Speichern fest in die Seiten geschrieben. Bis dahin lässt es sich mit Rückgängig "
                 "oder hier entfernen.")));
    // OK needs more than blanks in the text. The button on the left answers with the removal flag
    // alone, so text and numbers are not checked on that way.
    return DialogRahmen(
        {.titel = wasserzeichen() ? tr("Wasserzeichen") : tr("Kopf-/Fußzeile und Seitenzahlen"),
         .inhalt = Spalte(std::move(inhalt), 12),
         .knoepfe = {abbrechen(),
                     bestaetigen(
                         "zusatz_ok", tr("Übernehmen"), [this] { fertig(); }, !getrimmt(_text.text()).empty())},
         .breite = 500,
         .knoepfeLinks = frage().vorhanden ? Kinder{Knopf({.text = tr("Alle entfernen"),
                                                           .bei = [this] { antworten({.entfernen = true}); }})
                                                        .als("zusatz_entfernen")}
                                           : Kinder()});
  }
};

}  // namespace

// `markiert` says whether there is a selection at all; which pages it holds is not known to the
// dialog.
Aufgabe<std::optional<UeberlagernOptionen>> ueberlagernDialog(bool markiert) {
  return ausfuellen<UeberlagernDialog>(markiert);
}
Aufgabe<std::optional<HintergrundOptionen>> hintergrundDialog(bool markiert, int aktuelleSeite) {
  return ausfuellen<HintergrundDialog>({markiert, aktuelleSeite});
}
// `markierte` may be empty, which stands for all pages. It matters here for the hint and for the
// note on numbering; the answer does not repeat it, so the caller has to apply it.
Aufgabe<std::optional<ZusatzAntwort>> zusatzDialog(bool vorhanden, bool wasserzeichen, SeitenWahl markierte,
                                                   int aktuelleSeite) {
  return ausfuellen<ZusatzDialog>({vorhanden, wasserzeichen, std::move(markierte), aktuelleSeite});
}

}  // namespace ostrel

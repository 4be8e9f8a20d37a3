/*
 * Asks for changes to a text on the page, its wording, font, size, style, colour and paragraph
 * settings, and hands them back as one TextAenderung. The dialog starts from a change already
 * begun and keeps a draft: switches and choices write into it or into the two fields beside it and
 * rebuild the dialog, while wording, size and line spacing stay in their own controls. Only OK
 * brings both together, in fertig, and sends the result through the Ausgang; cancelling ends that
 * Ausgang without a result. What equals the text as it stands is mostly left unset, so that the
 * change names just what differs.
 */
#include "widgets/text/text_dialog.h"

#include <array>
#include <cmath>

#include "data/modell/text/absatz.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// The empty id stands for keeping the font and becomes an unset schrift in the change. Titles pass
// through tr only when the dialog is built, as the table itself is constant.
constexpr std::array<std::pair<const char*, std::string_view>, 8> SCHRIFTEN{
    {{"", trSpaeter("Originalschrift")},
     {"arial", "Arial"},
     {"timesnewroman", "Times New Roman"},
     {"couriernew", "Courier New"},
     {"calibri", "Calibri"},
     {"helvetica", trSpaeter("Helvetica (Standardschrift)")},
     {"times", trSpaeter("Times (Standardschrift)")},
     {"courier", trSpaeter("Courier (Standardschrift)")}}};
// The number of a colour is also part of its widget's id: 0xFF000000 gives
// "text_farbe_4278190080". The value 0 must not be added, as "text_farbe_0" is the button for the
// original colour.
constexpr std::array<uint32_t, 5> FARBEN{0xFF000000, 0xFFD32F2F, 0xFF1565C0, 0xFF2E7D32, 0xFF757575};
// Ties an alignment to the id that the segments report when pressed. The way back goes by that id
// alone, so the ids must differ.
struct Lage {
  TextAusrichtung wert;
  const char* id;
  const char* symbol;
  std::string_view titel;
};
constexpr std::array<Lage, 4> LAGEN{{{TextAusrichtung::links, "links", "linksbuendig", trSpaeter("Linksbündig")},
                                     {TextAusrichtung::zentriert, "zentriert", "zentriert", trSpaeter("Zentriert")},
                                     {TextAusrichtung::rechts, "rechts", "rechtsbuendig", trSpaeter("Rechtsbündig")},
                                     {TextAusrichtung::block, "block", "blocksatz", trSpaeter("Blocksatz")}}};

// What the dialog is opened with: the text as it stands, the change begun so far, and where the
// result goes.
struct Eingaben {
  TextObjektInfo info;
  TextAenderung bisher;
  Ausgang<TextAenderung> aus;
};
class TextDialog : public ZustandMit<Eingaben> {
  const TextSteuerung _text;
  const ZahlSteuerung _groesse, _abstand;
  // The draft. Its alt, neu, groesse and zeilenabstand are not kept up to date while the dialog is
  // open; fertig fills them in.
  TextAenderung _a;
  // Whether the whole paragraph is edited or just the one piece of text. It can be true only if
  // info() has a paragraph, since start sets it from that and the switch is shown only then.
  bool _absatz = false;
  TextAusrichtung _ausrichtung = TextAusrichtung::links;

  const TextObjektInfo& info() const { return ein().info; }
  SchriftStil stil() const { return SchriftStil(info().schrift); }

  // Fills controls and draft from the change begun so far. The wording comes from its neu, so
  // whoever opens the dialog has to put the text there even if nothing has been changed yet.
  void start() override {
    _a = ein().bisher;
    _absatz = info().absatz.has_value();
    _text.setzen(_a.neu);
    _groesse.setzen(_a.groesse.value_or(info().groesse));
    // Without a value the field stays empty and shows its placeholder, which means the spacing as
    // it is.
    _abstand.setzen(_a.zeilenabstand);
    // A change that was begun says its alignment: none means left then.
    _ausrichtung = _a.alt.empty() ? info().ausrichtung : _a.ausrichtung.value_or(TextAusrichtung::links);
  }

  // Checks the numbers, builds the result from the draft and sends it. With an invalid number it
  // returns early and the dialog stays open.
  void fertig() {
    constexpr double gleich = 0.05;
    // The spacing is checked only while its field is shown; else a wrong number left in it would
    // block OK with nothing to be seen.
    if (!zahlenGueltig(_absatz ? std::vector{_groesse, _abstand} : std::vector{_groesse})) return;
    TextAenderung a = _a;
    a.rechteck = info().rahmen;
    // The old text has to be of the same extent as the new one, paragraph or single piece, as it
    // says what is being replaced.
    a.alt = _absatz ? info().bearbeitungsText() : info().text;
    a.neu = _text.text();
    const auto groesse = _groesse.wert();
    // The field shows one decimal, so a difference of up to 0.05 is taken for rounding: 12.0 for a
    // size of 11.96 is no change, 12.1 is one. An empty field also means no change.
    a.groesse = groesse && std::fabs(*groesse - info().groesse) > gleich ? groesse : std::nullopt;
    a.zeilen = _absatz ? info().absatz : std::nullopt;
    // Left is sent as unset. When such a change is opened again, start reads it back as left,
    // because its alt is filled.
    a.ausrichtung = _absatz && _ausrichtung != TextAusrichtung::links ? std::optional(_ausrichtung) : std::nullopt;
    a.zeilenabstand = _absatz ? _abstand.wert() : std::nullopt;
    // A style that the font has anyway is no change, for instance after bold was switched off and
    // on again.
    if (a.fett == stil().fett) a.fett.reset();
    if (a.kursiv == stil().kursiv) a.kursiv.reset();
    // For a single piece the paragraph settings go back to none, as they may still be there from
    // before the switch was turned off.
    if (!_absatz) a.silbentrennung = false, a.einzugLinks = a.einzugRechts = a.einzugErsteZeile = a.abstandDavor = 0;
    ein().aus(std::move(a));
  }

  // Each button changes the draft inside neuBauen, so that the row is built again with the new
  // state.
  Knoten schnitt() {
    const auto knopf = [&](const char* id, const char* symbol, std::string hinweis, bool an,
                           std::function<void()> bei) {
      return SymbolKnopf({.symbol = symbol,
                          .hinweis = std::move(hinweis),
                          .bei = [this, bei = std::move(bei)] { neuBauen(bei); },
                          .gewaehlt = an,
                          .groesse = 18})
          .als(std::string("text_schnitt_") + id);
    };
    // What counts is the draft's value, or else the font's own. The buttons hold the value of this
    // build: with a bold font the first press sets false, and after the rebuild the next one sets
    // true.
    const bool fett = _a.fett.value_or(stil().fett), kursiv = _a.kursiv.value_or(stil().kursiv);
    return Zeile({knopf("fett", "fett", tr("Fett"), fett, [this, fett] { _a.fett = !fett; }),
                  knopf("kursiv", "kursiv", tr("Kursiv"), kursiv, [this, kursiv] { _a.kursiv = !kursiv; }),
                  knopf("unter", "unterstrichen", tr("Unterstrichen"), _a.unterstrichen,
                        [this] { _a.unterstrichen = !_a.unterstrichen; }),
                  knopf("durch", "durchstreichen", tr("Durchgestrichen"), _a.durchgestrichen,
                        [this] { _a.durchgestrichen = !_a.durchgestrichen; })})
        .als("text_schnitt");
  }

  // An unset colour means the original one. If the draft has a colour that is not in FARBEN,
  // neither the button nor a dot is marked.
  Knoten farben() {
    Kinder k{SymbolKnopf({.symbol = "farbroller",
                          .hinweis = tr("Originalfarbe"),
                          .bei = [this] { neuBauen([&] { _a.farbe.reset(); }); },
                          .gewaehlt = !_a.farbe,
                          .groesse = 18})
                 .als("text_farbe_0")};
    for (const uint32_t f : FARBEN)
      k.dazu(FarbPunkt({.farbe = f,
                        .ausgewaehlt = _a.farbe == f,
                        .beiTippen = [this, f] { neuBauen([&] { _a.farbe = f; }); },
                        .groesse = 26})
                 .als("text_farbe_" + std::to_string(f)));
    return Zeile(std::move(k), 4);
  }

  // Shown only while the whole paragraph is edited. Its values live in the dialog, not in this
  // row, so they are still there when the switch is turned off and on.
  Knoten absatzZeile() {
    std::vector<Wahl> lagen;
    for (const Lage& l : LAGEN) lagen.push_back({.wert = l.id, .symbol = l.symbol, .hinweis = tr(l.titel)});
    std::string jetzt;
    for (const Lage& l : LAGEN)
      if (l.wert == _ausrichtung) jetzt = l.id;
    return Umbruch({Segmente({.werte = std::move(lagen),
                              .wert = jetzt,
                              .bei =
                                  [this](std::string id) {
                                    neuBauen([&] {
                                      // The segments report only an id, so the alignment is looked
                                      // up by it; an unknown id would leave the old one.
                                      for (const Lage& l : LAGEN)
                                        if (id == l.id) _ausrichtung = l.wert;
                                    });
                                  }})
                        .als("text_ausrichtung"),
                    Zahlfeld({.steuerung = _abstand,
                              .min = 0.1,
                              .max = 10,
                              .schritt = 0.1,
                              .nachkomma = 2,
                              .beschriftung = tr("Zeilenabstand"),
                              .einheit = "×",
                              .platzhalter = tr("wie bisher"),
                              .leerErlaubt = true,
                              .klein = true})
                        .groesse(150, -1)
                        .als("text_zeilenabstand"),
                    Chip({.text = tr("Silbentrennung"),
                          .gewaehlt = _a.silbentrennung,
                          .bei = [this] { neuBauen([&] { _a.silbentrennung = !_a.silbentrennung; }); }})
                        .als("text_silbentrennung")});
  }

  // Builds everything from the present state after each change. The limits of the size field
  // stretch to take in the text's own size: for 0.5 pt the lower one is 0.5 instead of 1, so that
  // OK works without touching the size.
  Knoten bauen() override {
    const std::string name = info().schrift.empty() ? "unbekannt" : info().schrift;
    std::vector<Wahl> schriften;
    for (const auto& [id, titel] : SCHRIFTEN) schriften.push_back({.wert = id, .text = tr(titel)});
    // Copied, so that the cancel button needs only this and not the dialog object.
    const auto aus = ein().aus;
    return DialogRahmen(
        {.titel = tr("Text bearbeiten"),
         .inhalt = Spalte({info().absatz
                               ? Schalter({.text = tr("Ganzen Absatz bearbeiten ({0} Zeilen)",
                                                      {std::to_string(info().absatz->size())}),
                                           .an = _absatz,
                                           .bei =
                                               [this](bool an) {
                                                 // The field then gets the text of the chosen extent,
                                                 // replacing what stood in it; fertig picks the old
                                                 // text by the same switch, so the two fit together.
                                                 neuBauen([&] { _absatz = an; });
                                                 _text.setzen(an ? info().bearbeitungsText() : info().text);
                                               },
                                           .erklaerung = tr("Der Text wird auf die Breite des Absatzes neu umbrochen")})
                                     .als("text_absatz")
                               : Knoten(),
                           Eingabe({.steuerung = _text,
                                    .mehrzeilig = true,
                                    .zeilenMin = 1,
                                    .zeilenMax = _absatz ? 10 : 3,
                                    .anfangsFokus = true})
                               .als("text_neu"),
                           Zeile({Zahlfeld({.steuerung = _groesse,
                                            .min = std::min(1.0, info().groesse),
                                            .max = std::max(1000.0, info().groesse),
                                            .nachkomma = 1,
                                            .beschriftung = tr("Größe"),
                                            .einheit = "pt",
                                            .leerErlaubt = true,
                                            .klein = true})
                                      .groesse(120, -1)
                                      .als("text_groesse"),
                                  Text(tr("Schrift: {0}{1}", {name, info().eingebettet ? " (eingebettet)" : ""}))
                                      .klasse("klein")
                                      .dehnen()},
                                 12),
                           Umbruch({Auswahl({.werte = std::move(schriften),
                                             .wert = _a.schrift.value_or(""),
                                             .bei =
                                                 [this](std::string id) {
                                                   neuBauen([&] {
                                                     // The empty id of the first entry turns into an
                                                     // unset font here, the reverse of value_or("")
                                                     // above.
                                                     _a.schrift = id.empty() ? std::nullopt : std::optional(id);
                                                   });
                                                 },
                                             .klein = true})
                                        .groesse(220, -1)
                                        .als("text_schrift"),
                                    schnitt(), farben()}),
                           _absatz ? absatzZeile() : Knoten()},
                          12),
         .knoepfe =
             {Knopf({.text = tr("Abbrechen"), .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
              Knopf({.text = tr("OK"), .bei = [this] { fertig(); }, .stil = KnopfStil::gefuellt}).als("text_ok")},
         .breite = 568});
  }
};

}  // namespace

// Waits for the dialog and gives the change, or nothing when it was cancelled. The builder passes
// on copies of info and bisher and keeps its own, so it can be called more than once.
Aufgabe<std::optional<TextAenderung>> textBearbeitenDialog(TextObjektInfo info, TextAenderung bisher) {
  co_return co_await dialogZeigen<TextAenderung>(
      [info = std::move(info), bisher = std::move(bisher)](Ausgang<TextAenderung> aus) {
        return teil<TextDialog>({info, bisher, aus});
      });
}

}  // namespace ostrel

// The gallery: every control in every state on a few pages. With OSTREL_BILDER=FOLDER the test writes their pictures in
// both themes, to be looked at.
#include <cairo.h>
#include <gtest/gtest.h>

#include <cstdlib>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/thema.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

// Two sample pages are built from fixed data and driven through a Treiber, which presses keys,
// taps, hovers and takes pictures. Galerie keeps its current choices in members: a control reports
// a change to its callback, the callback writes the member inside neuBauen, and the page is built
// again from the members. The tests reach controls by the keys given with als, so a key that a
// test names must change in both places. The theme is shared by all tests in the process, so a
// test that turns it dark sets it back to light before it ends.
const std::vector<Wahl> schriften = {{.wert = "s", .text = "Noto Sans"},
                                     {.wert = "r", .text = "Noto Serif"},
                                     {.wert = "m", .text = "Noto Sans Mono"},
                                     {.wert = "x", .text = "Nicht da", .aktiv = false}};
// The second colour equals the start value of _farbe, so one field is chosen from the beginning.
// The last one has alpha 0x80, below 255, which makes Farbklecks draw its chequered ground beneath
// the colour.
const std::vector<uint32_t> farben = {0xFFD32F2F, 0xFF1565C0, 0xFF2E7D32, 0xFFEF6C00,
                                      0xFF000000, 0xFFFFFFFF, 0x80FFEB3B};

// The children come by value and are moved on, so a caller can pass a braced list or hand over a
// Kinder it has filled in a loop, as knoepfe does.
Knoten gruppe(const char* titel, Kinder inhalt) {
  return Spalte({Text(titel).klasse("beschriftung"), Spalte(std::move(inhalt), 8)}, 6);
}

// Callbacks capture this and write through neuBauen; a plain assignment would change the member
// without asking for a new build, and the control would go on showing the old value.
class Galerie : public ZustandMit<> {
  bool _haken = true, _schalter = true;
  // Each start value must match the wert of an entry in its control: "r" is Noto Serif, "b" is
  // Mitte, "2" is Inhalt and "1" is Alle Seiten.
  std::string _schrift = "r", _segment = "b", _reiter = "2", _option = "1";
  double _zahl = 12.5, _schieber = 0.4;
  uint32_t _farbe = 0xFF1565C0;
  // _text serves two fields, "name" and the locked "gesperrt", so both work on the same text.
  TextSteuerung _text{"Vertrag 2024"}, _lang{"Mehrere Zeilen,\ndie wachsen."}, _kennwort{"geheim"}, _leer;

  // Three rows, one for each state, hold the same five text buttons and four symbol buttons. The
  // row's name is put before the button's own name to form the key, as in "NormalSpeichern" and
  // "GesperrtSpeichern".
  Knoten knoepfe() {
    Kinder zeilen;
    // The first entry spells out std::tuple and so fixes the element type; the bare braces after
    // it are converted to that type.
    for (const auto& [name, aktiv, gewaehlt] :
         {std::tuple{"Normal", true, false}, {"Gewählt", true, true}, {"Gesperrt", false, false}}) {
      Kinder k;
      for (const auto& [text, stil] : {std::pair{"Speichern", KnopfStil::gefuellt},
                                       {"Scannen", KnopfStil::getoent},
                                       {"Öffnen", KnopfStil::umrandet},
                                       {"Abbrechen", KnopfStil::schlicht},
                                       {"Löschen", KnopfStil::gefahr}}) {
        // The outlined style alone gets a symbol, so the row shows text buttons both with and
        // without one.
        k.dazu(Knopf({.text = text,
                      .symbol = stil == KnopfStil::umrandet ? "oeffnen" : "",
                      .stil = stil,
                      .gewaehlt = gewaehlt})
                   .aktiv(aktiv)
                   .als(std::string(name) + text));
      }
      // The symbol's name serves as tooltip and as the end of the key too, so an added symbol
      // needs no further entry.
      for (const char* s : {"stift", "hervorheben", "radierer"}) {
        k.dazu(SymbolKnopf({.symbol = s, .hinweis = s, .gewaehlt = gewaehlt}).aktiv(aktiv).als(std::string(name) + s));
      }
      // This button takes no gewaehlt, so the second row repeats the first here; only the locked
      // row differs.
      k.dazu(SymbolKnopf({.symbol = "text", .hinweis = "Farbe", .farbe = 0xFFD32F2F})
                 .aktiv(aktiv)
                 .als(std::string(name) + "farbe"));
      zeilen.dazu(Zeile(std::move(k), 8).links());
    }
    return gruppe("Knöpfe", std::move(zeilen));
  }

  // The number field reports an optional value, and _zahl cannot be empty, so value_or(0) stores 0
  // when no number is given. The locked field has the same kind of input as the others and differs
  // by aktiv(false).
  Knoten felder() {
    return gruppe(
        "Felder",
        {Zeile({Eingabe({.steuerung = _text, .beschriftung = "Name", .hilfe = "Wie im Vertrag"}).als("name").dehnen(),
                Eingabe({.steuerung = _leer, .beschriftung = "Leer", .platzhalter = "Suchen …", .symbol = "suchen"})
                    .als("leer")
                    .dehnen(),
                KennwortFeld({.eingabe = _kennwort, .beschriftung = "Kennwort", .fehler = "Das Kennwort stimmt nicht"})
                    .als("kennwort")
                    .dehnen()},
               12),
         Zeile({Auswahl({.werte = schriften,
                         .wert = _schrift,
                         .beschriftung = "Schrift",
                         .bei = [this](std::string w) { neuBauen([&] { _schrift = w; }); }})
                    .als("schrift")
                    .dehnen(),
                Zahlfeld({.wert = _zahl,
                          .bei = [this](std::optional<double> w) { neuBauen([&] { _zahl = w.value_or(0); }); },
                          .max = 100,
                          .schritt = 0.5,
                          .nachkomma = 1,
                          .beschriftung = "Größe",
                          .einheit = "pt"})
                    .als("zahl")
                    .dehnen(),
                Eingabe({.steuerung = _text, .beschriftung = "Gesperrt"}).aktiv(false).als("gesperrt").dehnen()},
               12),
         Eingabe({.steuerung = _lang, .beschriftung = "Kommentar", .mehrzeilig = true, .zeilenMin = 2, .zeilenMax = 5})
             .als("lang")});
  }

  Knoten schaltbar() {
    // The returned callback keeps a reference to the bool it was made for. That bool must outlive
    // the built controls, which holds for the members _haken and _schalter; a local variable
    // passed here would be gone by the time of the first click.
    const auto setzen = [this](bool& ziel) { return [this, &ziel](bool an) { neuBauen([&] { ziel = an; }); }; };
    // Only the first checkbox and the first switch have a callback. The others get constants, so
    // they come back in the same state with every build, among them the checkbox with
    // std::nullopt, which is neither on nor off.
    return Zeile(
        {gruppe("Haken", {Haken({.text = "An", .an = _haken, .bei = setzen(_haken)}).als("haken"),
                          Haken({.text = "Teils", .an = std::nullopt}).als("teils"),
                          Haken({.text = "Aus", .an = false, .erklaerung = "Mit einer Erklärung darunter"}).als("aus"),
                          Haken({.text = "Gesperrt", .an = true}).aktiv(false).als("haken_gesperrt")})
             .oben()
             .dehnen(),
         gruppe("Schalter", {Schalter({.text = "An", .an = _schalter, .bei = setzen(_schalter)}).als("schalter"),
                             Schalter({.text = "Aus", .an = false}).als("schalter_aus"),
                             Schalter({.text = "Gesperrt", .an = true}).aktiv(false).als("schalter_gesperrt")})
             .oben()
             .dehnen(),
         gruppe("Optionen", {Optionen({.werte = {{.wert = "1", .text = "Alle Seiten"},
                                                 {.wert = "2", .text = "Aktuelle Seite"},
                                                 {.wert = "3", .text = "Bereich", .aktiv = false}},
                                       .wert = _option,
                                       .bei = [this](std::string w) { neuBauen([&] { _option = w; }); }})
                                 .als("optionen")})
             .oben()
             .dehnen()},
        16);
  }

  // The chips bring their keys in schluessel, since they are entries of one control and not
  // controls that could be given als. Removing "Ada" calls an empty function, so the chip stays.
  Knoten linkeSeite() {
    return Spalte({knoepfe(), felder(), schaltbar(),
                   gruppe("Segmente und Chips",
                          {Zeile({Segmente({.werte = {{.wert = "a", .text = "Links", .symbol = "linksbuendig"},
                                                      {.wert = "b", .text = "Mitte", .symbol = "zentriert"},
                                                      {.wert = "c", .text = "Rechts", .symbol = "rechtsbuendig"}},
                                            .wert = _segment,
                                            .bei = [this](std::string w) { neuBauen([&] { _segment = w; }); }})
                                      .als("segmente"),
                                  Chips({{.text = "Alle", .gewaehlt = true, .schluessel = "alle"},
                                         {.text = "Ada", .symbol = "person", .beiWeg = [] {}, .schluessel = "ada"},
                                         {.text = "Offen", .schluessel = "offen"}})
                                      .dehnen()},
                                 16)})},
                  18);
  }

  // The tiles have empty callbacks and can be pressed without any effect on the page. The slider's
  // text adds .5 before int cuts off the fraction: 0.4 gives 40.5 and then "40 %", and 0.29, whose
  // product can fall just below 29, still gives "29 %".
  Knoten rechteSeite() {
    return Spalte(
        {Reiter({.reiter = {{.wert = "1", .text = "Seiten", .symbol = "seiten"},
                            {.wert = "2", .text = "Inhalt", .symbol = "inhaltsverzeichnis"},
                            {.wert = "3", .text = "Kommentare", .symbol = "kommentar", .zaehler = 12}},
                 .wert = _reiter,
                 .bei = [this](std::string w) { neuBauen([&] { _reiter = w; }); },
                 .symbolOben = true})
             .als("reiter"),
         Spalte({Kachel({.titel = "Mietvertrag.pdf",
                         .unter = "/home/ada/Dokumente/Mietvertrag.pdf",
                         .symbol = "pdf",
                         .bei = [] {},
                         .dahinter = {SymbolKnopf(
                                          {.symbol = "schliessen", .hinweis = "Aus der Liste entfernen", .groesse = 16})
                                          .als("weg")}})
                     .als("k1"),
                 Kachel({.titel = "Gewählt", .unter = "2 Seiten", .symbol = "dokument", .bei = [] {}, .gewaehlt = true})
                     .als("k2"),
                 Kachel({.titel = "Dichte Zeile", .symbol = "ebenen", .bei = [] {}, .dicht = true}).als("k3")}),
         Spalte({Schieber({.wert = _schieber,
                           .bei = [this](double w) { neuBauen([&] { _schieber = w; }); },
                           .text = [](double w) { return std::to_string(int(w * 100 + .5)) + " %"; }})
                     .als("schieber"),
                 Fortschritt(0.6), Fortschritt(std::nullopt), Kreisel(24).links()},
                10)
             .rand(8, 0),
         Trenner(),
         Farbfelder({.farben = farben,
                     .farbe = _farbe,
                     .bei = [this](uint32_t f) { neuBauen([&] { _farbe = f; }); },
                     .keine = "Ohne Farbe"})
             .als("farben"),
         Karte(Text("Ein Text, der in der Karte umbricht, weil er länger ist als eine Zeile.", {.umbruch = true}),
               "Karte")},
        12);
  }

  // The right column has a width of 320 and leaves its height open with -1, while the left one
  // stretches. Both start at the top, so unequal heights do not shift them against each other.
  Knoten bauen() override {
    return Spalte({Text("Überschrift").klasse("gross"),
                   Zeile({linkeSeite().dehnen().oben(), rechteSeite().groesse(320, -1).oben()}, 28).hoch()},
                  14)
        .rand(24)
        .voll()
        .klasse("flaeche");
  }
};

// Each button keeps its own copy of aus, because the buttons are pressed long after this function
// has returned. Cancelling ends the dialog without a value, the other button ends it with true;
// the page number and the checkbox do not go into the result.
Knoten dialog(Ausgang<bool> aus) {
  return DialogRahmen(
      {.titel = "Seiten löschen",
       .inhalt =
           Spalte({Text("Die gewählten Seiten werden aus dem Dokument entfernt. Das lässt sich rückgängig machen.",
                        {.umbruch = true}),
                   Zahlfeld({.wert = 3, .beschriftung = "Seite"}).als("seite"),
                   Haken({.text = "Nicht mehr fragen", .an = false}).als("nie")},
                  12),
       .knoepfe = {Knopf({.text = "Abbrechen", .bei = [aus] { aus.abbrechen(); }}).als("abbrechen"),
                   Knopf({.text = "Löschen", .bei = [aus] { aus(true); }, .stil = KnopfStil::gefuellt}).als("ok")},
       .symbol = "loeschen"});
}

// getenv gives null for an unset variable, and then no picture is written while the checks of the
// tests still run. With the folder /tmp/b the name "hinweis" becomes /tmp/b/hinweis.png.
void bild(Treiber& t, const std::string& name) {
  if (const char* ordner = std::getenv("OSTREL_BILDER")) t.bild(std::string(ordner) + "/" + name + ".png");
}

TEST(Galerie, ZeigtAllesInBeidenThemen) {
  Treiber t([] { return teil<Galerie>(); }, 1240, 900);
  // Both rounds use the same window, so each must close what it opened; a layer left open would
  // get in the way of the next round's taps and pictures.
  for (const auto& [name, art] : {std::pair{"hell", Helligkeit::hell}, {"dunkel", Helligkeit::dunkel}}) {
    Thema::setzen(art);
    // The colours move to the new theme over time, so the clock goes on before the page is checked
    // and pictured; otherwise the picture could show a mixture.
    t.zeitVor(300);
    EXPECT_EQ(Thema::dunkel(), art == Helligkeit::dunkel);
    EXPECT_TRUE(t.da("farben"));
    bild(t, std::string("galerie_") + name);
    // The coroutine outlives the lambda object, which is destroyed at the end of this statement.
    // That is why the lambda captures nothing: a capture read after co_await would point into a
    // dead object. The same holds for the menu below.
    starten([]() -> Aufgabe<> { co_await dialogZeigen<bool>(dialog); }());
    t.ruhe();
    bild(t, std::string("dialog_") + name);
    t.taste("Escape");
    // The path has two parts: "schrift" is the key given on this page, "feld" the one that the
    // drop-down gives to its own inner field.
    t.tippe("schrift/feld");
    bild(t, std::string("auswahl_") + name);
    t.taste("Escape");
    // The entries cover a shortcut, a locked row, a separator, a ticked row with a second line and
    // a submenu. No one uses the answer, since the menu is closed with Escape.
    starten([]() -> Aufgabe<> {
      co_await menueZeigen(
          Punkt{300, 200},
          {{.id = "a", .text = "Kopieren", .symbol = "kopieren", .kuerzel = "Strg+C"},
           {.id = "b", .text = "Einfügen", .symbol = "einfuegen", .kuerzel = "Strg+V", .aktiv = false},
           {.trenner = true},
           {.id = "c",
            .text = "Raster und Lineale",
            .symbol = "raster",
            .haken = true,
            .hinweis = "Mit einer zweiten Zeile"},
           {.id = "d", .text = "Seiten drehen", .symbol = "drehen_rechts", .unter = {{.id = "e", .text = "Rechts"}}}});
    }());
    // The message is shown while the menu is still open, so one picture holds both.
    meldungZeigen("Datei gespeichert", {.aktion = "Öffnen"});
    t.ruhe();
    bild(t, std::string("menue_") + name);
    t.taste("Escape");
    meldungSchliessen();
  }
  // Later tests in the same process read the same theme, so light is put back, and the change is
  // given time to finish while the window still exists.
  Thema::setzen(Helligkeit::hell);
  t.zeitVor(300);
}

// Without a window there is nothing to animate, so a new theme has to give its final colours at
// once. The test reads them right after each change, then opens a window to see that they do not
// move any more.
TEST(Thema, StehtOhneFensterSofortFest) {
  { Treiber t([] { return Abstand(); }); }  // GTK runs, and its window is gone
  const auto grund = [] { return Thema::farbe(Farbrolle::flaeche); };
  Thema::setzen(Helligkeit::hell);
  const uint32_t hell = grund();
  Thema::setzen(Helligkeit::dunkel);
  const uint32_t dunkel = grund();
  // Equal values would mean that the second change had not yet taken hold when its colour was
  // read.
  EXPECT_NE(dunkel, hell);
  Treiber t([] { return Abstand(); });
  t.zeitVor(300);
  EXPECT_EQ(grund(), dunkel) << "the first picture was on its way there";
  Thema::setzen(Helligkeit::hell);
  t.zeitVor(300);
}

// The values are constants and no control has a callback, so the page keeps no state of its own.
// The column's width of 300 is what forces the long button text to be cut and the long checkbox
// text to wrap.
class Zweite : public ZustandMit<> {
  Knoten bauen() override {
    std::vector<Wahl> viele;
    // 200 entries lie above the limit of 60 in the drop-down's list, so this page runs the branch
    // with Liste, while the four fonts of the gallery run the one that builds all rows.
    for (int i = 1; i <= 200; i++) viele.push_back({.wert = std::to_string(i), .text = "Eintrag " + std::to_string(i)});
    return Zeile(
               {Spalte({SymbolKnopf({.symbol = "stift", .hinweis = "Freihand zeichnen"}).als("stift").links(),
                        Knopf({.text = "Ein Knopf mit sehr langem Text, der gekürzt wird", .stil = KnopfStil::umrandet})
                            .als("lang"),
                        Haken({.text =
                                   "Ein Haken, dessen langer Text in die nächste Zeile umbricht, statt zu verschwinden",
                               .an = true})
                            .als("haken"),
                        Auswahl({.werte = viele, .wert = "120", .beschriftung = "Lange Liste"}).als("viele"),
                        Segmente({.werte = {{.wert = "a", .text = "Hoch"}, {.wert = "b", .text = "Quer"}}, .wert = "a"})
                            .als("segmente"),
                        Schieber({.wert = 0.3}).als("schieber"),
                        Text("Dieser Text lässt sich mit der Maus auswählen und kopieren.",
                             {.umbruch = true, .auswaehlbar = true})
                            .als("text")},
                       12)
                    .groesse(300, -1)},
               20)
        .rand(20)
        .voll()
        .klasse("flaeche");
  }
};

TEST(Galerie, ZeigtFokusHinweisUndLangeListen) {
  Treiber t([] { return teil<Zweite>(); }, 760, 460);
  // The names stand in the order of the page, so Tab goes forward from one to the next; the
  // drop-down "viele" is passed on the way. Each name must be able to take the focus, because the
  // loop ends only when it has it.
  for (const char* name : {"stift", "lang", "haken", "segmente", "schieber"}) {
    while (!t.fokus(name)) t.taste("Tab");
    bild(t, std::string("fokus_") + name);
  }
  t.schwebe("stift");
  // The tooltip comes after a delay, so the pointer has to rest before the text is looked for.
  t.zeitVor(1500);
  EXPECT_TRUE(t.da("=Freihand zeichnen"));
  bild(t, "hinweis");
  t.tippe("viele/feld");
  // Entry 120 has index 119, so the list jumps to (119 - 5) * 32 = 3648 and shows 352 from there.
  // The row starts at 3808 and is inside; entry 20 starts at 608 and is far above.
  EXPECT_TRUE(t.da("120")) << "the chosen row is in sight";
  EXPECT_FALSE(t.da("20"));
  // The space is part of the search here, as letters were typed before it. The highlight ends on
  // "Eintrag 55"; capitals do not matter, as both sides are compared in lower case.
  t.schreibe("eintrag 55");
  bild(t, "lange_liste");
  t.taste("Escape");
  // The drag is measured from the text's own corner, so changes to the controls above it do not
  // move it off the text.
  const Rechteck r = t.ort("text");
  t.zieheVon({r.x + 30, r.y + 5}, {r.x + 120, r.y + 25});
  bild(t, "textauswahl");
}

}  // namespace
}  // namespace ostrel

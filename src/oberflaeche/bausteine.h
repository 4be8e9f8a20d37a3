// All controls and layouts that screens are made of. Each answers a Knoten; name it with `.als("schluessel")`.
// Texts are passed already translated (`tr`). Sizes are pixels.
#pragma once
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "grund/bytes.h"
#include "oberflaeche/symbole.h"
#include "oberflaeche/tastatur.h"
#include "oberflaeche/zustand.h"

typedef struct _cairo cairo_t;
typedef struct _GtkWidget GtkWidget;

namespace ostrel {

struct MenueZeile;

// =============================================================== layouts (anordnung.cpp)

// Children in a row, each in its natural width and centred; `.dehnen()` shares the rest, `.hoch()` fills the height.
Knoten Zeile(Kinder kinder, int abstand = 0);
// Children below each other over the whole width; `.hoch()` shares the free height, `.links()` keeps a natural width.
Knoten Spalte(Kinder kinder, int abstand = 0);
// A row that goes on in the next line when it is full; `.dehnen()` takes what is left of a line, `.mitte()` centres
// all.
Knoten Umbruch(Kinder kinder, int abstand = 8, int zeilenAbstand = 8);
// On top of each other: the first gives the size, later ones lie above it, each at its `.platz({…})`.
Knoten Schichten(Kinder kinder);
// Shows the child with this key. The others stay alive, hidden.
Knoten Wechsler(std::string gezeigt, std::vector<Knoten> kinder);
Knoten Begrenzt(Knoten inhalt, int maxBreite, int maxHoehe = -1);  // never larger; centred when there is more room
Knoten Abstand(int b = 0, int h = 0);                              // an empty place
Knoten Fueller();                                                  // takes the free room of a Zeile or Spalte
// Builds its content for the room it got, in the same frame.
Knoten MitPlatz(std::function<Knoten(int breite, int hoehe)> bauer);
// =============================================================== scrolling and lists (rollen.cpp, liste.cpp)

struct RollArt {
  std::optional<RollSteuerung> steuerung;
  bool waagrecht = false;
  int maxHoehe = -1;  // as tall as its content, but not more than this
  bool leiste = true;
};
Knoten Rollen(Knoten inhalt, RollArt art = {});

// Rows that are built only while they are near the visible part: for everything over about 100 rows. Those with a
// `schluessel` keep their own state when they scroll away, the latest 50 of them. What must last belongs to yours.
struct ListenArt {
  int anzahl = 0;
  std::function<Knoten(int)> bauer;
  std::function<std::string(int)> schluessel;  // a row's identity: its height, focus and state belong to it
  double schaetzung = 40;                      // height of rows not yet seen
  std::function<double(int)> hoehe;            // exact heights, when they are known
  std::function<bool(int)> behalten;           // stays alive when out of sight (being edited)
  std::optional<RollSteuerung> steuerung;
  int oben = 0, unten = 0;  // room before the first and after the last row
  bool waagrecht = false;
};
Knoten Liste(ListenArt art);

// Children that can be dragged to other places. It scrolls by itself while one is dragged to its edge.
struct UmordnenArt {
  std::optional<RollSteuerung> steuerung;
  bool senkrecht = false;
  int abstand = 2;
  Rueckruf<int, int> bei;                  // from index, to index (counted without the moved one)
  std::function<bool(const Zeiger&)> rad;  // the wheel over it, before it scrolls
  Rueckruf<> beiMassen;                    // after layout, when its content or its room changed
  std::function<bool(int)> darf;           // which children can be dragged
  bool nurGriff = false;                   // only by a child's part with the class "griff"
};
Knoten Umordnen(std::vector<Knoten> kinder, UmordnenArt art);

// =============================================================== painting and pointer surfaces

// Paints with Cairo. The same `stand` (not 0) is not painted again.
struct MalArt {
  std::function<void(cairo_t*, double b, double h)> malen;
  size_t stand = 0;
  std::function<bool(Punkt)> treffer;  // where it takes presses; default: everywhere
};
Knoten Malen(MalArt art);
inline Knoten Malen(std::function<void(cairo_t*, double b, double h)> f, size_t stand = 0) {
  return Malen(MalArt{.malen = std::move(f), .stand = stand});
}
// zeiger.h: Zeigerflaeche, Ziehquelle, Ablage.

// A surface to press, the base of all buttons: hover, pressed, focus and keys (Enter, Space) are done here. It shows
// nothing by itself: give it content and a style class. Selected ones have the CSS state :checked.
struct DruckArt {
  Knoten inhalt;
  Rueckruf<> bei;
  Rueckruf<Zeiger> zweitTipp, langDruck, doppelTipp, mittelTipp;
  bool gewaehlt = false;
  bool fokussierbar = true;    // with Tab
  bool fokusBeiKlick = false;  // else a text being edited keeps the focus
  bool anfangsFokus = false;
  Rolle rolle = Rolle::knopf;
  bool wiederholt = false;  // again and again while it is held (arrows of number fields)
  std::string text;         // its visible text, for tests and screen readers
};
Knoten Druck(DruckArt art);

// A value that glides to its new target on the one clock: content is built again for each step.
Knoten Gleitend(double ziel, int ms, std::function<Knoten(double)> bauer);

// The bare text field inside `Eingabe` and `Zahlfeld`: text, undo, context menu and keys, without label or frame.
struct FeldArt {
  TextSteuerung steuerung = nullptr;
  std::optional<FokusGriff> fokus;
  std::string platzhalter;
  bool mehrzeilig = false, verdeckt = false, nurLesen = false;
  int zeilenMin = 1, zeilenMax = 0;  // several lines: it grows between these; 0: no limit
  bool anfangsFokus = false, allesBeiFokus = false;
  size_t maxZeichen = 0;
  int zellen = 0;   // one line whose letters stand in so many equal cells
  int drehung = 0;  // its text lies turned in it: quarter turns, clockwise
  double ausrichtung = 0;
  std::string schrift;     // Pango description, "Sans Bold 12"; empty: the theme's
  double zeilenhoehe = 0;  // pixels from one line to the next; 0: the font's
  uint32_t farbe = 0;      // ARGB, of text and cursor; 0: the theme's
  std::function<std::vector<std::pair<size_t, size_t>>(const std::string&)> marken;  // see EingabeArt
  std::function<std::vector<MenueZeile>()> menue;  // further rows for its context menu, and what they do
  Rueckruf<std::string> beiMenue;
  Rueckruf<std::string> beiAenderung;  // once for each turn of the loop
  Rueckruf<std::string> beiEnter;      // several lines: with Ctrl+Enter
  Rueckruf<bool> beiFokus;
  std::function<bool(const Taste&)> tasten;  // before the field sees them
  bool zahl = false;  // one line for one number: the cells of a spreadsheet stay several when they are pasted
};
Knoten Feld(FeldArt art);

// =============================================================== simple controls (steuer_*.cpp)

struct TextArt {
  bool umbruch = false;    // wraps; otherwise it is cut with "…"
  int maxZeilen = 0;       // with `umbruch`
  double ausrichtung = 0;  // 0 left, 0.5 centre, 1 right
  bool kuerzen = true;
  bool auswaehlbar = false;
  bool markup = false;      // Pango markup
  bool endeZeigen = false;  // what is too long loses its beginning: for paths
  bool operator==(const TextArt&) const = default;
};
Knoten Text(std::string text, TextArt art = {});

// Icons by name; `symbolNamen()` lists them all. An empty name leaves the place free.
Knoten Symbol(std::string name, int groesse = 20);
// A picture from PNG, JPEG … bytes.
struct BildArt {
  Bytes daten;
  int breite = -1, hoehe = -1;
  bool einpassen = true;  // keeps its proportions
};
Knoten Bild(BildArt art);

enum class KnopfStil { schlicht, umrandet, gefuellt, getoent, gefahr };
struct KnopfArt {
  std::string text, symbol;
  Rueckruf<> bei;
  KnopfStil stil = KnopfStil::schlicht;
  bool gewaehlt = false;
  bool fokusBeiKlick = false, anfangsFokus = false;
  bool pfeil = false;  // opens a menu
  Rueckruf<Zeiger> zweitTipp;
  Kinder inhalt;  // in place of text and symbol
};
Knoten Knopf(KnopfArt art);
struct SymbolKnopfArt {
  std::string symbol, hinweis;  // the tooltip is its accessible name, too
  Rueckruf<> bei;
  bool gewaehlt = false;
  int groesse = 20;
  Rueckruf<Zeiger> zweitTipp;
  std::optional<uint32_t> farbe;  // a bar in this colour below the icon, ARGB
};
Knoten SymbolKnopf(SymbolKnopfArt art);

// Controlled: they show what the state says, and tell what the user wants.
struct HakenArt {
  std::string text;
  std::optional<bool> an;  // empty: partly
  Rueckruf<bool> bei;
  std::string erklaerung;  // small text below
};
Knoten Haken(HakenArt art);
Knoten Schalter(HakenArt art);
struct Wahl {  // one entry of the controls below
  std::string wert, text, symbol;
  bool aktiv = true;
  std::string hinweis;
  std::string schluessel;         // of its row, segment or tab; otherwise `wert`
  std::optional<uint32_t> farbe;  // drop-down lists: a colour point before the text, ARGB
  int zaehler = 0;                // tabs: a small number beside the icon
};
struct AuswahlArt {  // a drop-down list
  std::vector<Wahl> werte;
  std::string wert, beschriftung;
  Rueckruf<std::string> bei;
  std::string platzhalter;
  std::string hilfe, fehler;
  bool klein = false;
};
Knoten Auswahl(AuswahlArt art);
struct OptionenArt {  // radio buttons below each other, or beside
  std::vector<Wahl> werte;
  std::string wert;
  Rueckruf<std::string> bei;
  bool waagrecht = false;
};
Knoten Optionen(OptionenArt art);
struct SegmentArt {  // one of a few, side by side in one frame
  std::vector<Wahl> werte;
  std::string wert;
  Rueckruf<std::string> bei;
};
Knoten Segmente(SegmentArt art);
struct ChipArt {
  std::string text, symbol;
  bool gewaehlt = false;
  Rueckruf<> bei;
  Rueckruf<> beiWeg;  // with a small cross
  std::string schluessel;
  std::string hinweis;
};
Knoten Chip(ChipArt art);
Knoten Chips(std::vector<ChipArt> chips);  // wraps

struct EingabeArt {  // a text field with label, frame, help and error text
  TextSteuerung steuerung = nullptr;
  std::optional<FokusGriff> fokus;
  std::string beschriftung, platzhalter, hilfe, fehler;
  bool mehrzeilig = false, verdeckt = false, nurLesen = false;
  int zeilenMin = 1, zeilenMax = 0;
  bool anfangsFokus = false, allesBeiFokus = false;
  size_t maxZeichen = 0;
  double ausrichtung = 0;
  std::string symbol;      // at its start
  Kinder davor, dahinter;  // inside the frame: a fixed text ("1:"), a unit, small buttons
  Rueckruf<std::string> beiAenderung;
  Rueckruf<std::string> beiEnter;
  Rueckruf<bool> beiFokus;
  std::function<bool(const Taste&)> tasten;
  // Several lines only: parts of the text to mark, such as hits of a search. Bytes, from and up to.
  std::function<std::vector<std::pair<size_t, size_t>>(const std::string&)> marken;
  bool klein = false;
};
Knoten Eingabe(EingabeArt art);
struct KennwortFeldArt {  // hidden behind dots until the user shows it
  TextSteuerung eingabe;
  std::string beschriftung, fehler, hinweis;  // `hinweis`: help text below
  bool autofokus = false;
  Rueckruf<std::string> beiAbschicken;  // Enter
};
Knoten KennwortFeld(KennwortFeldArt art);
// Numbers, as people type them (getippteZahl), with arrows and keys to step through them. There are two ways to use it:
// With `steuerung`, for dialogs: what was typed stays, and what is wrong with it is written below. With `wert` and
// `bei`, for values that follow at once: the next best one is taken.
struct ZahlfeldArt {
  ZahlSteuerung steuerung = nullptr;
  Rueckruf<std::optional<double>> beiAenderung;  // with `steuerung`: at each key
  Rueckruf<> beiEnter;                           // with `steuerung`; none: Enter presses the dialog's button
  std::optional<double> wert;
  Rueckruf<std::optional<double>> bei;  // when it is left, at Enter and at each step; limited to min and max
  double min = 0, max = 1e9, schritt = 1;
  int nachkomma = 0;  // with `steuerung`: how the program writes numbers; only 0 keeps people from typing more
  std::string beschriftung, davor, einheit, platzhalter, hilfe, fehler;
  bool leerErlaubt = false, klein = false;
  bool knoepfe = true, anfangsFokus = false;
  bool tausender = false;  // "1.000" is a thousand although there may be decimals: for scales
  bool nullen = false;     // with `steuerung`: the program writes all decimals, "25,0"
};
Knoten Zahlfeld(ZahlfeldArt art);
struct SchieberArt {
  double wert = 0, min = 0, max = 1, schritt = 0;  // 0: continuous
  Rueckruf<double> bei;                            // while it moves
  Rueckruf<double> beiEnde;                        // at the end of the drag, and after keys
  std::function<std::string(double)> text;         // the value in words, shown at its end
};
Knoten Schieber(SchieberArt art);

Knoten Fortschritt(std::optional<double> anteil);  // a bar, 0 to 1; empty: unknown
Knoten Kreisel(int groesse = 20);                  // waiting
struct KachelArt {                                 // a row of a list: icon, title, line below, something at its end
  std::string titel, unter, symbol;
  Rueckruf<> bei;
  Rueckruf<Zeiger> zweitTipp;
  Kinder davor, dahinter;
  bool gewaehlt = false;
  bool dicht = false;
  bool anfangsFokus = false;
};
Knoten Kachel(KachelArt art);
// A colour that is only shown, never pressed; transparent ones on a chequered ground.
Knoten Farbklecks(uint32_t farbe, int groesse = 16, bool rund = true, bool gewaehlt = false);
struct FarbfelderArt {           // colour points to choose from
  std::vector<uint32_t> farben;  // ARGB
  std::optional<uint32_t> farbe;
  Rueckruf<uint32_t> bei;
  int groesse = 24;
  bool rund = true;
  std::optional<std::string> keine;  // a first point "no colour" with this name
  Rueckruf<> beiKeine;
};
Knoten Farbfelder(FarbfelderArt art);
struct FarbPunktArt {  // a single one; its tooltip and accessible name is the colour's name
  uint32_t farbe = 0xff000000;
  bool ausgewaehlt = false;
  Rueckruf<> beiTippen;  // none: it cannot be used
  int groesse = 24;
  bool rund = true, fokussierbar = true;
};
Knoten FarbPunkt(FarbPunktArt art);
std::string farbName(uint32_t farbe);  // "Rot", "Dunkel: Blau" … in the active language
struct ReiterArt {                     // tabs above a content
  std::vector<Wahl> reiter;
  std::string wert;
  Rueckruf<std::string> bei;
  bool nurSymbole = false;
  bool symbolOben = false;  // above the text, for narrow panels; the tabs share the width
};
Knoten Reiter(ReiterArt art);
Knoten Trenner(bool senkrecht = false);
// Title, content that scrolls when it is too long, and buttons at the lower right.
struct DialogArt {
  std::string titel;
  Knoten inhalt;
  Kinder knoepfe;
  int breite = 480;
  std::string symbol;
  Kinder dahinter;  // at the right of the title
  bool rollen = true;
  Kinder knoepfeLinks;
};
Knoten DialogRahmen(DialogArt art);
// Something with a title and a frame of its own.
Knoten Karte(Knoten inhalt, std::string titel = {});

}  // namespace ostrel

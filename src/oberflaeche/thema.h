// Colours and text styles. All colours come from one seed colour, in a light and a dark form; painting code asks for
// them by role, everything else uses style classes.
//
// Text classes for `.klasse("…")`: "gross" (headline), "titel", "untertitel", "klein", "winzig", "fett", "fest"
// (monospaced), "beschriftung" (label above a control); "blass" (less important), "akzent", "fehler", "warnung",
// "erfolg". Surfaces: "flaeche", "tief" (tool bars), "erhoben", "arbeitsflaeche" (behind pages), "karte", "rahmen",
// "auswahl" (selected row), "schatten", "linie_oben", "linie_unten", "linie_links", "linie_rechts".
#pragma once
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>

typedef struct _cairo cairo_t;

namespace ostrel {

enum class Farbrolle {
  primaer,
  aufPrimaer,
  primaerBehaelter,
  aufPrimaerBehaelter,
  sekundaer,
  aufSekundaer,
  sekundaerBehaelter,
  aufSekundaerBehaelter,
  flaeche,
  aufFlaeche,
  aufFlaecheBlass,
  flaecheTief,
  flaecheErhoben,
  umriss,
  umrissBlass,
  fehler,
  aufFehler,
  fehlerBehaelter,
  aufFehlerBehaelter,
  umgekehrt,
  aufUmgekehrt,
  schleier,
  arbeitsflaeche,
};

enum class Helligkeit { system, hell, dunkel };

inline constexpr char LEERES_THEMA[] = "ostrel-leeres-thema";  // data of the GtkSettings: see vomDesktop

struct Thema {
  static void einrichten();  // once GTK runs: loads the style sheet. The window does it.
  // The program starts with an empty theme in the place of GTK's own (runner/gtk_start.cpp). Before anything shows that
  // GTK itself paints, this reads the true one.
  static void vomDesktop();
  static void setzen(Helligkeit art);  // in an open window it glides there; `system` follows the desktop
  static bool dunkel();
  static uint32_t farbe(Farbrolle rolle);                               // ARGB
  static void nehmen(cairo_t* c, Farbrolle rolle, double deckung = 1);  // as the source of the next painting
  static long stand();  // changes with the colours: part of a `Malen`'s `stand`
};
void nehmen(cairo_t* c, uint32_t argb);
uint32_t lesbar(uint32_t argb);  // opaque, and nearer to the text's colour where it would hardly be seen on a surface
void abgerundet(cairo_t* c, double x, double y, double b, double h, double radius);  // adds this path

}  // namespace ostrel

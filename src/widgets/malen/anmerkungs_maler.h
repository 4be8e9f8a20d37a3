// Paints annotations over a page: on the editor's pages, as previews and on thumbnails. Outlines and texts are those
// that the saved file gets. `c` is in layer space (see seitenebene.h).
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "grund/melder.h"
#include "widgets/malen/seiten_lage.h"

typedef struct _cairo_surface cairo_surface_t;

namespace ostrel {

void anmerkungMalen(cairo_t* c, const SeitenAnsicht& s, const Anmerkung& a, bool entwurf = false);
void anmerkungenMalen(cairo_t* c, const SeitenAnsicht& s, const std::vector<AnmerkungPtr>& liste);

// What a press on an annotation can grab.
enum class GriffTeil {
  koerper,
  drehen,      // `nr` 1: below what is selected
  rahmenEcke,  // `nr` as in Anmerkung::rahmenEcken
  linienEnde,  // `nr` 0 or 1
  eckpunkt,    // `nr` in `punkte`
  kastenEcke,  // `nr` as in Anmerkung::kastenEcken
  knick,       // of a callout
  spitze,
  kasten,        // the tip stays
  beschriftung,  // of a measurement
};
// The handles of what is selected: painted by griffeMalen, and grabbed where they are painted. Pixels. Several turn
// together, and the first of them keeps its corners.
struct GriffOrt {
  GriffTeil teil = GriffTeil::koerper;
  int nr = 0;
  Punkt ort;
  double radius = 0;
};
std::vector<GriffOrt> griffe(const std::vector<AnmerkungPtr>& auswahl, const SeitenAnsicht& s);
void griffeMalen(cairo_t* c, const SeitenAnsicht& s, const std::vector<AnmerkungPtr>& auswahl);
void auswahlRahmenMalen(cairo_t* c, const SeitenAnsicht& s, const Anmerkung& a);
// The green one lies above the selection, or below it where the view ends above.
enum class Drehgriff { keiner, oben, unten };
Drehgriff drehgriff(const std::vector<AnmerkungPtr>& auswahl, const SeitenAnsicht& s);

constexpr Farbe AUSWAHL_FARBE = 0xFF1AA3D6;
void rahmenMalen(cairo_t* c, const Rechteck& r, Farbe linie, double breite = 1.5, Farbe flaeche = 0);
void gummibandMalen(cairo_t* c, const Rechteck& r);

// What a note's icon looks like, in this rectangle.
void notizSymbolMalen(cairo_t* c, const Rechteck& r, NotizSymbol symbol, Farbe farbe);
// The font that stands for a text format on the screen, as a Pango description ("Helvetica, Arial, … Bold 12px").
std::string schriftBeschreibung(const TextFormat& format, double pixel);
std::string genaueSchrift(const TextFormat& format, double pixel);        // the same, not rounded to whole pixels
double gemalteBreite(const std::string& text, const TextFormat& format);  // of a painted line, at font size 1
void satzMalen(cairo_t* c, const std::vector<SatzZeile>& zeilen);         // in the space in which they were set
// A text in place, its upper left corner at `ort`.
void textMalen(cairo_t* c, Punkt ort, const std::string& text, const TextFormat& format, double pixel, Farbe farbe);

// Decoded pictures of annotations, made in the background; listen to paint again when one is ready.
class BildSpeicher : public Melder {
 public:
  static BildSpeicher& instanz();
  // At least as fine as asked for, if the picture is; null until it is there.
  std::shared_ptr<cairo_surface_t> bild(const std::shared_ptr<const BildDaten>& daten, double breite, double hoehe);

 private:
  struct Eintrag;
  std::vector<std::shared_ptr<Eintrag>> _eintraege;
};

const char* ersatzSchriften(TextSchrift schrift);  // families, as Pango takes them

}  // namespace ostrel

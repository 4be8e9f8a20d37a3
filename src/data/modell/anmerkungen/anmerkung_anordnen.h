// Copies and turns of annotations: each answers a new annotation, or the same object when the change does not apply.
// Below them what concerns several: their order on the page, and their places on another one.
#pragma once
#include <optional>
#include <string_view>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/seiten/seiten_sicht.h"

namespace ostrel {

bool lageAenderbar(const Anmerkung& a);  // its points may be turned and mirrored freely
bool drehbar(const Anmerkung& a);        // at least by whole quarters

bool beweglich(const Anmerkung& a);  // marks on text stay on their text

// A copy to the right and below, without replies, state, lock and mark.
AnmerkungPtr dupliziert(const Anmerkung& a, double versatz = 10);
// Clockwise about its centre. Rectangles, ellipses and clouds become polygons when it is no right angle.
AnmerkungPtr gedrehtUmGrad(const Anmerkung& a, double grad);
// Text about its middle, so that what lay beside it still does. One reads it from below or from the right, as on
// drawings: nothing stands on its head on a page that is turned by `sicht`.
AnmerkungPtr schriftGedreht(const Anmerkung& a, int viertel, int sicht);
AnmerkungPtr gespiegelt(const Anmerkung& a, bool waagrecht);  // left and right change places, or top and bottom

// Several as one thing, so that a symbol stays whole, on a page that is turned by `sicht` quarters. In the
// order they came.
std::vector<AnmerkungPtr> zusammenGedreht(const std::vector<AnmerkungPtr>& alle, double grad, int sicht = 0);
std::vector<AnmerkungPtr> zusammenGespiegelt(const std::vector<AnmerkungPtr>& alle, bool waagrecht);
// Pictures, stamps and signatures, each about its centre; what was drawn on a picture grows with it.
std::vector<AnmerkungPtr> zusammenSkaliert(const std::vector<AnmerkungPtr>& alle, double faktor);
PdfPunkt gemeinsameMitte(std::vector<AnmerkungPtr> alle);  // about which they turn

PdfRechteck lageVon(const Anmerkung& a);  // what people mean by its place and size: of texts their box
// It fills another frame. Callouts go on pointing at the same place; a single point is only moved.
AnmerkungPtr inRechteck(const Anmerkung& a, const PdfRechteck& neu);

// Other kinds out of the same points. Null or an empty list when the kind cannot become that. Author, replies and
// review state stay.
std::vector<PdfPunkt> konturPunkte(const Anmerkung& a);  // of a closed shape, clockwise; ellipses have 32 corners
std::vector<PdfPunkt> offenerZug(std::vector<PdfPunkt> punkte);  // without a last point that only repeats the first
std::string textAlsForm(const Anmerkung& a);  // of a measurement: the value that somebody typed, and what was said
AnmerkungPtr alsVieleck(const Anmerkung& a);
AnmerkungPtr alsStreckenzug(const Anmerkung& a);
std::vector<AnmerkungPtr> alsLinien(const Anmerkung& a);
AnmerkungPtr alsRechteck(const Anmerkung& a);     // links and marks for redaction
AnmerkungPtr alsSchwaerzung(const Anmerkung& a);  // rectangles
AnmerkungPtr alsLink(const Anmerkung& a, std::string_view ziel);

bool hatTextformat(AnmerkungsArt art);  // texts, text boxes, callouts
// The look of one annotation, to be given to others: each takes what its kind can have.
struct AnmerkungsStil {
  Farbe farbe = 0xFF000000;
  double breite = 1, deckkraft = 1;
  bool gefuellt = false;
  std::optional<Farbe> fuellfarbe{};
  std::vector<double> strichmuster{};
  int wolkig = 0;
  struct Schrift {
    TextFormat format{};
    double groesse = 12;
    std::optional<Farbe> farbe{};
  };
  std::optional<Schrift> schrift{};  // of texts
};
AnmerkungsStil stilVon(const Anmerkung& a);
AnmerkungPtr mitAussehen(const Anmerkung& a, const AnmerkungsStil& s);
AnmerkungPtr mitStil(const Anmerkung& a, const AnmerkungsStil& s);  // the look, and the format of text
AnmerkungPtr mitTextformat(const Anmerkung& a, const AnmerkungsStil& s);

enum class Stapel { nachVorn, vordergrund, nachHinten, hintergrund };
// A page's annotations, the topmost last, with the chosen ones one step or all the way up or down.
std::vector<AnmerkungPtr> umstapeln(std::vector<AnmerkungPtr> liste, const std::vector<AnmerkungPtr>& gewaehlt,
                                    Stapel wohin);

// The annotations that are now what these were: themselves, or what took their places in a list that otherwise stayed
// the same.
std::vector<AnmerkungPtr> nachfolger(const std::vector<AnmerkungPtr>& alle, const std::vector<AnmerkungPtr>& vorher,
                                     const std::vector<AnmerkungPtr>& nachher);

// For a copy: what was said to the original stays there.
AnmerkungPtr ohneAntworten(const AnmerkungPtr& a);
std::vector<AnmerkungPtr> ohneAntworten(std::vector<AnmerkungPtr> alle);

// With its value on the page: what hangs over the edge is cut off on paper, and "L: 13,70 m" says "L: 1".
AnmerkungPtr mitWertAufSeite(const AnmerkungPtr& a, const SeitenSicht& sicht);

PdfRechteck umrissVon(const std::vector<AnmerkungPtr>& alle);  // around all that they draw
// The place that they take together, without the thickness of their lines.
PdfRechteck platzVon(const std::vector<AnmerkungPtr>& alle);

// As they lie on another page, as the reader sees both: upright, together as far from the nearer edges as on their own
// one, and always on the page.
std::vector<AnmerkungPtr> sammelAnpassen(const std::vector<AnmerkungPtr>& vorlage, const SeitenSicht& ziel,
                                         const SeitenSicht& quelle);

}  // namespace ostrel

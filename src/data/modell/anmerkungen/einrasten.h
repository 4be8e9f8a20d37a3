// Snapping while drawing and dragging: to other annotations, lines of the page, guide lines and the grid. The search
// works in screen coordinates (pixels, y downwards), because its thresholds are distances on the screen.
#pragma once
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/anmerkungen/fang_optionen.h"

namespace ostrel {

using Strecke = std::pair<PdfPunkt, PdfPunkt>;

struct FangGeometrie {
  std::vector<PdfPunkt> endpunkte;
  std::vector<PdfPunkt> mitten;   // of the segments
  std::vector<PdfPunkt> zentren;  // of the shapes
  std::vector<Strecke> strecken;

  bool leer() const { return endpunkte.empty() && mitten.empty() && zentren.empty() && strecken.empty(); }
};

enum class FangArt { endpunkt, schnittpunkt, mittelpunkt, zentriert, kante, gitter, hilfslinie };

struct Fang {
  FangArt art;
  PdfPunkt ort;
};

// `aufSchirm` turns a point of the page into a place on the screen; `linien` are lines of the page's content.
FangGeometrie fangGeometrie(const std::vector<AnmerkungPtr>& anmerkungen,
                            const std::function<PdfPunkt(PdfPunkt)>& aufSchirm, const std::vector<Strecke>& linien);
// `geometrie` may be null. `gitter` is the distance of its lines; guide lines are given by their x and their y.
std::optional<Fang> fangen(PdfPunkt ort, const FangGeometrie* geometrie, const FangOptionen& optionen,
                           std::optional<double> gitter = {}, const std::vector<double>& senkrechte = {},
                           const std::vector<double>& waagerechte = {});

std::vector<Strecke> linienNahe(const std::vector<Strecke>& linien, PdfPunkt p, double rand);

// On the page: the point turned about the anchor to the nearest multiple of 15 degrees.
PdfPunkt winkelEingerastet(PdfPunkt anker, PdfPunkt p);
// The corners of a frame being drawn from `start`.
std::vector<PdfPunkt> rahmenAufgezogen(PdfPunkt start, PdfPunkt p, bool quadrat, bool ausMitte);

}  // namespace ostrel

// Gives the gradients of a file other colours: along a line, between circles, over an area, and in meshes.
#pragma once
#include <optional>

#include "data/seiteninhalt/farben/bild_umwandeln.h"
#include "data/seiteninhalt/farben/probenseite.h"

namespace ostrel {

// `verlauf` is a shading or a reference to one. Nothing when it cannot be read.
std::optional<PdfWert> verlaufMitFarben(PdfRoh& roh, const PdfWert& verlauf, const Farbabbildung& farbe,
                                        Farbrechner& rechner);

}  // namespace ostrel

// Pictures of a part of a page, and how to make one unreadable.
#pragma once
#include <optional>

#include "data/bilder/bildpunkte.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/geometrie.h"

namespace ostrel {

struct BereichOptionen {
  double dpi = 200;      // less for areas that would become too large
  bool aufrecht = true;  // turned as the page is displayed
};
// RGBA; nothing when the engine cannot draw the page.
Aufgabe<std::optional<Bildpunkte>> bereichRendern(PdfPagePtr seite, PdfRechteck bereich, BereichOptionen optionen = {});

// Coarse blocks, or a blur, in the tones of the picture; nothing that it shows can be won back from them. `breite` and
// `hoehe` are the size on the page in points.
Bildpunkte ueberdecken(const Bildpunkte& bild, bool verpixeln, double breite, double hoehe);

}  // namespace ostrel

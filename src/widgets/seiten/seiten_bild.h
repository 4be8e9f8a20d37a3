// Pictures of pages as they would be printed, and stamps made of them.
#pragma once
#include <optional>

#include "data/bilder/bildpunkte.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

struct SeitenBildArt {
  std::optional<PdfRechteck> bereich{};  // none: the whole page
  double dpi = 200;
  int laengste = 0;  // pixels of the longer side at most; 0: as large as pictures may be
};
// RGBA on white, upright, as the window shows it. Nothing when the engine cannot draw it.
Aufgabe<std::optional<Bildpunkte>> seitenBild(EditorPtr e, int seite, SeitenBildArt art);

// Asks for its name, and keeps the stamp.
Aufgabe<> stempelAusSeite(EditorPtr e, int seite, std::optional<PdfRechteck> bereich = {});

}  // namespace ostrel

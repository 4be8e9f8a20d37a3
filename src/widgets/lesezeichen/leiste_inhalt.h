// The tab of the side bar with the bookmarks, or the headings that were recognised.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Knoten InhaltsReiter(EditorPtr editor, RollSteuerung rollen);

// A bookmark's title in its own style; `gewicht` 0: as the text around it.
Knoten lesezeichenTitel(const std::string& titel, int gewicht, bool kursiv, std::optional<uint32_t> farbe, int zeilen);

}  // namespace ostrel

// The button with saved styles: the user's comment styles, and the presets of the tool or kind at hand.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Knoten StilPalette(EditorPtr editor);

}  // namespace ostrel

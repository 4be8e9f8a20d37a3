// The tab of the side bar with the pages as thumbnails.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Knoten SeitenReiter(EditorPtr editor, RollSteuerung rollen);

}  // namespace ostrel

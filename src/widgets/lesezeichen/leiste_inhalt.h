// The tab of the side bar with the bookmarks, or the headings that were recognised.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Knoten InhaltsReiter(EditorPtr editor, RollSteuerung rollen);

}  // namespace ostrel

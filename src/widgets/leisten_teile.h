// The tabs of the side bar, each in a file of its own.
#pragma once
#include "widgets/editor_kontext.h"

namespace ostrel {

Knoten SeitenReiter(EditorPtr editor, RollSteuerung rollen);   // thumbnails
Knoten InhaltsReiter(EditorPtr editor, RollSteuerung rollen);  // bookmarks, or headings that were recognised
Knoten EbenenReiter(EditorPtr editor, RollSteuerung rollen);

}  // namespace ostrel

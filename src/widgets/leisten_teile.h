// The tabs of the side bar that have a file of their own.
#pragma once
#include "widgets/editor_kontext.h"

namespace ostrel {

Knoten SeitenListenReiter(EditorPtr editor, RollSteuerung rollen);  // thumbnails
Knoten InhaltsReiter(EditorPtr editor, RollSteuerung rollen);       // bookmarks or headings
Knoten EbenenReiter(const EditorPtr& editor);

}  // namespace ostrel

// The tab of the side bar with the layers of the document.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Knoten EbenenReiter(EditorPtr editor, RollSteuerung rollen);

}  // namespace ostrel

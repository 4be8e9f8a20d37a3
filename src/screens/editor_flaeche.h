// The middle of the reading view: the pages with everything beside and over them. Panels stand beside the pages where
// there is room, and lie over them where there is not.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {
Knoten EditorFlaeche(EditorPtr editor);
}

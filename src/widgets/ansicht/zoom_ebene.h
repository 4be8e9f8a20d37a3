// The zoom tool: a layer over the viewer. A click zooms in, with Alt or the secondary button out, a frame is filled.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {
Knoten ZoomEbene(EditorPtr editor);
}

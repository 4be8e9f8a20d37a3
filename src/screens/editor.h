// The editor of one tab. The workspace page shows one for each open document; all of them live at the same time.
#pragma once
#include "app/editor_schnittstelle.h"
#include "oberflaeche/zustand.h"

namespace ostrel {
Knoten PdfEditor(EditorEingaben eingaben);
}

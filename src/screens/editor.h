// The editor of one tab. The workspace page shows one for each open document; all of them live at the same time.
#pragma once
#include "app/editor_schnittstelle.h"
#include "oberflaeche/zustand.h"

namespace ostrel {

class EditorKontext;

Knoten PdfEditor(EditorEingaben eingaben);
std::shared_ptr<EditorKontext> vordererEditor();  // of the tab that is shown; null when there is none

}  // namespace ostrel

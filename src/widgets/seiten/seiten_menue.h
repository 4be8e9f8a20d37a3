// The menu of one page's thumbnail.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Aufgabe<> seitenMenue(EditorPtr editor, int seite, Punkt fenster);

}  // namespace ostrel

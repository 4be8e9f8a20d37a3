// The bar below the page sorter, with the commands on the marked pages.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Knoten SeitenLeiste(EditorPtr editor);

void vorschauAendern(EditorKontext& e, int richtung);  // larger or smaller pictures of pages, everywhere

}  // namespace ostrel

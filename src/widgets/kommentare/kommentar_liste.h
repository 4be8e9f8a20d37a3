// All comments of the document as cards in groups, with search, filter and view options.
#pragma once
#include <memory>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

struct KommentarListenStand;  // search, filter, grouping, folds: as long as the side bar is open
std::shared_ptr<KommentarListenStand> neuerListenStand();

Knoten KommentarListe(EditorPtr editor, std::shared_ptr<KommentarListenStand> stand);

}  // namespace ostrel

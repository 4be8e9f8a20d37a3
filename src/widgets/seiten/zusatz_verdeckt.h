// Headers, page numbers and watermarks behind photos that were placed on the page: these are comments, which lie above.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

// The numbers of the pages on which photos hide most of this text; `seiten`: where it stands, none for all.
std::string hinterFotos(const EditorKontext& e, const SeitenZusatz& zusatz, const std::optional<SeitenWahl>& seiten);

}  // namespace ostrel

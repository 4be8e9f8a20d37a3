// The list of what an editor is made of. Parts of the same place or layer stand in their order, the first one before.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {
std::vector<std::shared_ptr<EditorTeil>> editorTeile(const EditorPtr& e);
}

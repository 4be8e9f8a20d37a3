// The rulers of a page as handles for guide lines: drag one out of a ruler, move it where it crosses a ruler, or drag
// it back to be rid of it.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class LinealTeil : public EditorTeil {
 public:
  explicit LinealTeil(EditorPtr editor);
  std::vector<std::shared_ptr<SeitenEbene>> ebenen() override { return {_ebene}; }  // above all others

 private:
  const std::shared_ptr<SeitenEbene> _ebene;
};

}  // namespace ostrel

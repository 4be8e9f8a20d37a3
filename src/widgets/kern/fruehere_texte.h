// Remembers what was written over or deleted on pages that were written anew since, as for a deleted picture: their
// entries no longer tell it, but a title or a bookmark may.
#pragma once
#include <set>
#include <string>
#include <utility>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class FruehereTexte : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void geaendert(const SeitenStand& vorher) override;

  void geloescht(std::string text) { _wechsel.emplace(std::move(text), ""); }
  const std::set<std::pair<std::string, std::string>>& wechsel() const { return _wechsel; }  // old and new wording

 private:
  std::set<std::pair<std::string, std::string>> _wechsel;
};

}  // namespace ostrel

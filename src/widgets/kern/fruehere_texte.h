// Remembers what was written over or deleted and no entry of a page tells any more, though a title, a comment or a
// bookmark may: on pages that were written anew since, as for a deleted picture, and for the person before, in whose
// name the form was saved.
#pragma once
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class FruehereTexte : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override { gespeichert(); }
  void geaendert(const SeitenStand& vorher) override;

  void gespeichert();  // compares fields and typed texts with those of the last time
  void geloescht(std::string text) { _wechsel.emplace(std::move(text), ""); }
  const std::set<std::pair<std::string, std::string>>& wechsel() const { return _wechsel; }  // old and new wording

 private:
  std::set<std::pair<std::string, std::string>> _wechsel;
  std::map<std::string, std::string> _felder;             // by name
  std::map<int64_t, std::vector<AnmerkungPtr>> _getippt;  // by page
};

}  // namespace ostrel

// Where in a page's /Annots the application's own annotations stand, and what belongs to them.
#pragma once
#include <string>
#include <vector>

namespace ostrel {

// The note of an answer; -1: it has none. `eigene`: it was written here.
struct Notizstelle {
  int stelle = -1;
  bool eigene = true;
};

// An entry that leads to an annotation of no page. Programs that copy pages leave it to the old one, with all its text.
struct LoserVerweis {
  int stelle = 0;  // of the annotation that has it
  std::string schluessel{};
  int ziel = 0;    // the object
  int statt = -1;  // the place of the copy that is meant; -1: none is
};

struct EigeneStellen {
  std::vector<std::vector<int>> eigene;  // of each, in the order of `anmerkungen`: itself, then what belongs to it
  std::vector<std::vector<Notizstelle>> antworten;  // of each annotation's answers
  std::vector<int> waisen;                          // notes that were written here, and whose comment is gone
  std::vector<LoserVerweis> lose;
};

}  // namespace ostrel

// A file whose pages join a document becomes independent of the name of anything there: from then on, one name means
// one thing, and all later steps may go by it.
#pragma once
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "data/modell/seiten/ebenen.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

struct Vergeben {  // in the document, as it is now
  std::set<std::string> felder{};
  Ebenen ebenen{};
  std::vector<std::shared_ptr<const PdfDatei>> dateien{};  // whose tags it has
  bool eigeneSeiten = false;  // copies of its own pages: names that they do not explain mean places in it
};

// Fields get free names and keep the defaults of their form. Links name pages; those whose place stayed behind lead
// nowhere. A layer shares its name only with one that is as visible as itself, a tag only with one of the same meaning.
void beitreten(PdfRoh& roh, const Vergeben& vergeben);

}  // namespace ostrel

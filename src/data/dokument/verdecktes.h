// Names that people cover with a filled shape in place of a redaction: everybody can take the shape away, or copy the
// text below it.
#pragma once
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

// The pages on which own shapes cover text, or a part of a picture that is not of one colour.
Aufgabe<std::set<int>> verdeckteSeiten(std::shared_ptr<const PdfBearbeitung> b);
// A sentence for the user; empty when there are none.
Aufgabe<std::string> verdecktesHinweis(std::shared_ptr<const PdfBearbeitung> b);
// The same about all that the document's file tells though no page shows it: also what its form keeps.
Aufgabe<std::vector<std::string>> nochZuLesen(std::shared_ptr<const PdfBearbeitung> b);

}  // namespace ostrel

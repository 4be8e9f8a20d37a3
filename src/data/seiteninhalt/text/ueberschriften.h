// Headings of a document without bookmarks, recognised by how its lines look.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

struct Ueberschrift {
  int tiefe = 0;  // 0 is the top level
  std::optional<double> oben{};
  int seite = 0;  // from 1
  std::string titel{};
  std::optional<double> links{};
};

// Reads at most the first 400 pages. Empty when the document is closed meanwhile.
Aufgabe<std::vector<Ueberschrift>> ueberschriftenErkennen(std::shared_ptr<PdfDocument> dokument);

}  // namespace ostrel

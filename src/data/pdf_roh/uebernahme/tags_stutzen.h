// Takes out of the tag structure what belongs to pages and annotations that are gone, or whose text must not be
// repeated there.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <utility>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Pages, annotations and tags that are gone, as the objects that they are. `marken`: content that is gone from pages
// which stay, by /MCID.
using LeereMarken = std::unordered_map<int, std::set<int64_t>>;
void tagsStutzen(PdfRoh& roh, const std::unordered_set<int>& seiten, const std::unordered_set<int>& weggefallene = {},
                 const LeereMarken& marken = {});

// Tags with content on these pages keep their kind and their order, but nothing that could repeat a text from there.
void tagTexteTilgen(PdfRoh& roh, const std::unordered_set<int>& seiten);

// The old and the new wording of what was changed on a page.
struct Textwechselstelle {
  std::string alt{}, neu{};
  std::shared_ptr<const std::function<std::string(const std::string&)>> ueberall{};  // see TextAenderung
};
using Textwechsel = std::vector<Textwechselstelle>;
// Tags and links may repeat text for screen readers: where they repeat the old one, they say the new one or nothing.
void tagTexteAendern(PdfRoh& roh, const std::unordered_map<int, Textwechsel>& seiten);  // by page object

}  // namespace ostrel

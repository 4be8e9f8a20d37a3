// Bookmarks in the file: its outline.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// A bookmark as the file gets it; all of them are a flat list in tree order.
struct LesezeichenEintrag {
  std::string titel;
  int tiefe = 0;                  // 0 is the top level
  int seite = 0;                  // index of its page in the file; -1: a heading, or one with an action
  std::optional<double> oben;     // above the lower edge of the page's visible box; none: the whole page
  std::optional<double> links;    // from its left edge, where that is known
  std::optional<uint32_t> farbe;  // RGB
  bool fett = false;
  bool kursiv = false;
  bool offen = true;
  std::string aktion{};     // in place of a page: see Lesezeichen
  int objekt = 0;           // the file's own one that it is; 0: a new one
  bool zielBleibt = false;  // where that one leads
};

// Makes them the file's outline. Those without a title, or whose page is not there, are left out. Bookmarks that the
// file has already keep whatever else they say.
void lesezeichenSchreiben(PdfRoh& roh, std::vector<LesezeichenEintrag> eintraege);

}  // namespace ostrel

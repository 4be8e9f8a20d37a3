// Pages that were divided: links and bookmarks lead to the sheet that shows their place now.
#pragma once
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

#include "data/pdf_roh/datei/pdf_wert.h"
#include "grund/geometrie.h"

namespace ostrel {

// Where a destination leads on its page, as far as it says so.
struct Zielort {
  std::optional<double> links{}, oben{};
};
// `angaben`: the destination without its page, as [/XYZ left top zoom].
Zielort zielort(const std::vector<PdfWert>& angaben);

// The area that shows the place, or the nearest one. There is at least one.
size_t flaecheBei(const std::vector<PdfRechteck>& flaechen, const Zielort& ort);

struct Seitenteil {
  int64_t kennung = 0;    // see SeitenKennungen
  PdfRechteck flaeche{};  // on the page as it was at first, in the file's coordinates
};

struct Seitenteile {
  std::map<int64_t, std::vector<Seitenteil>> nachSeite{};  // by the number of the whole page

  // The number of the part; that of the page itself when it is whole.
  int64_t bei(int64_t kennung, const Zielort& ort) const;
};

}  // namespace ostrel

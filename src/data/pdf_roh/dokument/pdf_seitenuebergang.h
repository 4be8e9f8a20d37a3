// The page transition of presentations: the same for every page.
#pragma once
#include <optional>
#include <string>

#include "data/pdf_roh/datei/pdf_nachtrag.h"

namespace ostrel {

struct Seitenuebergang {
  std::string stil{};  // "Fade", "Wipe" …; "R" is none
  double dauer = 1;    // seconds
  bool operator==(const Seitenuebergang&) const = default;
};

std::optional<Seitenuebergang> seitenuebergangLesen(const PdfObjekte& roh);  // that of the first page
void seitenuebergangSchreiben(PdfRoh& roh, const Seitenuebergang& uebergang);

}  // namespace ostrel

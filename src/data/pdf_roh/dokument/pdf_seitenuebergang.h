// How presentations come from one page to the next. Files may say it for each page; here it is set for all at once.
#pragma once
#include <optional>
#include <string>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

struct Seitenuebergang {
  std::string stil{};  // "Fade", "Wipe" …; "R" is none. Empty: pages have different ones
  double dauer = 1;    // seconds
  bool operator==(const Seitenuebergang&) const = default;
};

Seitenuebergang seitenuebergangLesen(const PdfObjekte& roh, const PdfSeite& seite);  // "R" where there is none
void seitenuebergangSchreiben(PdfRoh& roh, const Seitenuebergang& uebergang);

}  // namespace ostrel

#include "data/pdf_roh/datei/pdf_rettung.h"

#include <algorithm>
#include <unordered_set>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

namespace {

// Whether all that the document leads to stands in the file, to its last byte.
bool ganzDa(const PdfDatei& datei) {
  std::vector<PdfWert> offen{datei.wurzel()};
  std::unordered_set<int> gesehen;
  while (!offen.empty()) {
    PdfWert w = std::move(offen.back());
    offen.pop_back();
    if (const int n = w.verweis(); n != 0) {
      if (!gesehen.insert(n).second) continue;
      w = datei.objekt(n);
      if (w.istNull() || (datei.ort(n) && !datei.spanne(n))) return false;
    }
    offen.insert(offen.end(), w.liste().begin(), w.liste().end());
    for (const auto& [schluessel, kind] : w.eintraege()) offen.push_back(kind);
  }
  return true;
}

// The table would say how to read it.
bool verschluesselt(const PdfDatei& datei) {
  return std::ranges::any_of(datei.nummern(), [&](int n) {
    const PdfWert w = datei.objekt(n);
    return w.hat("/O") && w.hat("/U") && w.hat("/P") && w.hat("/V");
  });
}

}  // namespace

std::optional<Bytes> mitEndeVersehen(const std::shared_ptr<const PdfDatei>& datei) {
  if (!datei->beschaedigt() || datei->seitenNummern().empty() || verschluesselt(*datei) || !ganzDa(*datei)) return {};
  PdfRoh roh(datei);
  for (const int n : datei->mitSchluessel("/Producer"))  // its title and author: only the table names them
    if (datei->objekt(n).istDict()) roh.infoSetzen(PdfWert::verweis(n));
  return roh.schreiben();
}

}  // namespace ostrel

/*
 * Flattens name and number trees into one list, with a stack of open nodes instead of recursion,
 * and turns arrays into plain numbers.
 */
#include "data/pdf_roh/datei/pdf_sammeln.h"

#include <unordered_set>

namespace ostrel {

std::vector<std::pair<PdfWert, PdfWert>> baumEintraege(const PdfObjekte& roh, PdfWert wurzel, std::string_view liste) {
  std::vector<std::pair<PdfWert, PdfWert>> aus;
  std::unordered_set<int> gesehen;
  std::vector<PdfWert> offen{std::move(wurzel)};
  while (!offen.empty()) {
    const PdfWert knoten = std::move(offen.back());
    offen.pop_back();
    // A node that comes up again by reference is skipped, so a tree that leads back into itself
    // still ends.
    if (knoten.istVerweis() && !gesehen.insert(knoten.verweis()).second) continue;
    const PdfWert d = roh.dict(knoten), paare = roh.array(d[liste]), kinder = roh.array(d["/Kids"]);
    // A last key without a value is dropped.
    for (size_t i = 0; i + 1 < paare.size(); i += 2) aus.emplace_back(paare[i], paare[i + 1]);
    // Pushed backwards, so that the first child is taken first: this keeps the order of the keys.
    offen.insert(offen.end(), kinder.liste().rbegin(), kinder.liste().rend());
  }
  return aus;
}

std::vector<double> zahlenAus(const PdfObjekte& roh, const PdfWert& array) {
  std::vector<double> aus;
  for (const PdfWert& w : roh.array(array).liste()) aus.push_back(roh.zahl(w).value_or(0));
  return aus;
}

}  // namespace ostrel

#include "engine/seitenstruktur.h"

#include <algorithm>
#include <array>
#include <string>

#include "engine/pdfium_griffe.h"

namespace ostrel {

namespace {

// What stands in a line beside other words of its paragraph.
bool istTeilDerZeile(const std::string& art) {
  constexpr std::array INNERE{"Span", "Quote", "Reference", "BibEntry", "Code",      "Link", "Annot", "Ruby",
                              "RB",   "RT",    "RP",        "Warichu",  "NonStruct", "Em",   "Strong"};
  return std::ranges::find(INNERE, art) != INNERE.end();
}

class Baum {
 public:
  using Ort = Seitenstruktur::Ort;
  explicit Baum(std::unordered_map<int, Ort>& orte) : _orte(orte) {}

  void lesen(FPDF_STRUCTELEMENT element, Ort ort, int tiefe = 0) {
    constexpr int TIEFSTE = 100;  // files can nest without end
    if (!element || tiefe > TIEFSTE) return;
    const std::string art =
        breitLesen([&](auto* buf, unsigned long bytes) { return FPDF_StructElement_GetType(element, buf, bytes); });
    // The sign of a list belongs to its entry.
    if (!istTeilDerZeile(art) && art != "Lbl" && art != "LBody") ort.absatz = ++_absaetze;
    if (art == "Table") ort.tabelle = _tabellen++;
    if (art == "TR") ort.reihe = _reihen++;
    const int kinder = FPDF_StructElement_CountChildren(element);
    for (int i = 0; i < kinder; ++i) {
      if (art == "TR") ort.spalte = i;  // cells of other pages and empty ones count
      if (const int inhalt = FPDF_StructElement_GetChildMarkedContentID(element, i); inhalt >= 0)
        _orte.emplace(inhalt, ort);
      lesen(FPDF_StructElement_GetChildAtIndex(element, i), ort, tiefe + 1);
    }
  }

 private:
  std::unordered_map<int, Ort>& _orte;
  int _absaetze = 0, _tabellen = 0, _reihen = 0;
};

}  // namespace

Seitenstruktur::Seitenstruktur(FPDF_PAGE seite) {
  const StrukturGriff baum(FPDF_StructTree_GetForPage(seite));
  if (!baum) return;
  Baum leser(_orte);
  const int wurzeln = FPDF_StructTree_CountChildren(baum.get());
  for (int i = 0; i < wurzeln; ++i) leser.lesen(FPDF_StructTree_GetChildAtIndex(baum.get(), i), {});
}

const Seitenstruktur::Ort* Seitenstruktur::von(FPDF_PAGEOBJECT objekt) const {
  const auto ort = _orte.find(FPDFPageObj_GetMarkedContentID(objekt));
  return ort == _orte.end() ? nullptr : &ort->second;
}

}  // namespace ostrel

#include "engine/seitenstruktur.h"

#include <algorithm>
#include <array>
#include <unordered_set>
#include <vector>

#include "engine/pdfium_griffe.h"

namespace ostrel {

namespace {

// What stands in a line beside other words of its paragraph.
bool istTeilDerZeile(const std::string& art) {
  constexpr std::array INNERE{"Span", "Quote", "Reference", "BibEntry", "Code",      "Link", "Annot", "Ruby",
                              "RB",   "RT",    "RP",        "Warichu",  "NonStruct", "Em",   "Strong"};
  return std::ranges::find(INNERE, art) != INNERE.end();
}

bool beginntAbsatz(const std::string& art) {
  constexpr std::array ABSAETZE{"P",  "H",  "H1", "H2",   "H3",      "H4",   "H5",         "H6",    "Title",
                                "LI", "TD", "TH", "TOCI", "Caption", "Note", "BlockQuote", "FENote"};
  return std::ranges::find(ABSAETZE, art) != ABSAETZE.end();
}

// How many columns or rows a cell covers, as its attribute says.
int ueberspannt(FPDF_STRUCTELEMENT zelle, const char* name) {
  constexpr float MEISTE = 1000;
  for (int i = 0, n = FPDF_StructElement_GetAttributeCount(zelle); i < n; ++i) {
    const void* attribut = FPDF_StructElement_GetAttributeAtIndex(zelle, i);
    const void* wert = attribut ? FPDF_StructElement_Attr_GetValue(attribut, name) : nullptr;
    if (float zahl = 0; wert && FPDF_StructElement_Attr_GetNumberValue(wert, &zahl) && zahl >= 1 && zahl <= MEISTE)
      return int(zahl);
  }
  return 1;
}

class Baum {
 public:
  using Ort = Seitenstruktur::Ort;
  using Gitter = std::vector<int>;  // how many more rows each column is covered by a cell above
  Baum(std::unordered_map<int, Ort>& orte, std::unordered_map<int, int>& breiten) : _orte(orte), _breiten(breiten) {}

  void lesen(FPDF_STRUCTELEMENT element, Ort ort, Gitter* gitter = nullptr, int tiefe = 0) {
    constexpr int TIEFSTE = 100;  // files can nest without end
    if (!element || tiefe > TIEFSTE || !_gelesen.insert(element).second) return;
    const std::string art =
        breitLesen([&](auto* buf, unsigned long bytes) { return FPDF_StructElement_GetType(element, buf, bytes); });
    // The sign of a list belongs to its entry.
    if (!istTeilDerZeile(art) && art != "Lbl" && art != "LBody") ort.absatz = ++_absaetze;
    if (beginntAbsatz(art)) ort.benannt = true;
    if (art == "Figure" || art == "Formula") ort.benannt = false;  // the labels of a drawing
    Gitter eigenes;
    if (art == "Table") ort.tabelle = _tabellen++, gitter = &eigenes;
    if (art == "TR" && gitter) return reihe(element, ort, *gitter, tiefe);
    for (int i = 0, n = FPDF_StructElement_CountChildren(element); i < n; ++i) {
      inhalt(element, i, ort);
      lesen(FPDF_StructElement_GetChildAtIndex(element, i), ort, gitter, tiefe + 1);
    }
  }

 private:
  void inhalt(FPDF_STRUCTELEMENT element, int kind, const Ort& ort) {
    if (const int nummer = FPDF_StructElement_GetChildMarkedContentID(element, kind); nummer >= 0)
      _orte.emplace(nummer, ort);
  }

  // Cells of other pages and empty ones count.
  void reihe(FPDF_STRUCTELEMENT element, Ort ort, Gitter& gitter, int tiefe) {
    constexpr size_t MEISTE = 1000;
    ort.reihe = _reihen++;
    size_t spalte = 0;
    for (int i = 0, n = FPDF_StructElement_CountChildren(element); i < n; ++i) {
      const FPDF_STRUCTELEMENT zelle = FPDF_StructElement_GetChildAtIndex(element, i);
      while (spalte < gitter.size() && gitter[spalte] > 0) ++spalte;
      ort.spalte = int(spalte);
      ort.spalten = zelle ? ueberspannt(zelle, "ColSpan") : 1;
      ort.reihen = zelle ? ueberspannt(zelle, "RowSpan") : 1;
      inhalt(element, i, ort);
      if (FPDF_StructElement_GetChildMarkedContentID(element, i) >= 0) continue;  // the colour of the row, no cell
      lesen(zelle, ort, nullptr, tiefe + 1);
      const size_t danach = std::min(spalte + size_t(ort.spalten), MEISTE);
      gitter.resize(std::max(gitter.size(), danach));
      for (; spalte < danach; ++spalte) gitter[spalte] = ort.reihen;
    }
    int breite = 0;
    for (size_t i = 0; i < gitter.size(); ++i)
      if (gitter[i] > 0) breite = int(i) + 1, --gitter[i];
    _breiten[ort.reihe] = breite;
  }

  std::unordered_map<int, Ort>& _orte;
  std::unordered_map<int, int>& _breiten;
  std::unordered_set<FPDF_STRUCTELEMENT> _gelesen{};  // files can name one twice, on each level
  int _absaetze = 0, _tabellen = 0, _reihen = 0;
};

}  // namespace

Seitenstruktur::Seitenstruktur(FPDF_PAGE seite) {
  const StrukturGriff baum(FPDF_StructTree_GetForPage(seite));
  if (!baum) return;
  Baum leser(_orte, _breiten);
  const int wurzeln = FPDF_StructTree_CountChildren(baum.get());
  for (int i = 0; i < wurzeln; ++i) leser.lesen(FPDF_StructTree_GetChildAtIndex(baum.get(), i), {});
}

const Seitenstruktur::Ort* Seitenstruktur::von(FPDF_PAGEOBJECT objekt) const {
  const auto ort = _orte.find(FPDFPageObj_GetMarkedContentID(objekt));
  return ort == _orte.end() ? nullptr : &ort->second;
}

int Seitenstruktur::breite(int reihe) const {
  const auto da = _breiten.find(reihe);
  return da == _breiten.end() ? 0 : da->second;
}

}  // namespace ostrel

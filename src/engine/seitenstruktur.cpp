#include "engine/seitenstruktur.h"

#include <algorithm>
#include <array>
#include <charconv>

#include "engine/pdfium_griffe.h"

namespace ostrel {

namespace {

constexpr std::string_view MARKE = "OstrelText";

// All else groups paragraphs, as sections do, or is part of one. Browsers use the same tag for both.
bool beginntAbsatz(const std::string& art) {
  constexpr std::array ABSAETZE{"P",  "H",  "H1", "H2",   "H3",      "H4",   "H5",         "H6",    "Title",
                                "LI", "TD", "TH", "TOCI", "Caption", "Note", "BlockQuote", "FENote"};
  return std::ranges::find(ABSAETZE, art) != ABSAETZE.end();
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
    if (beginntAbsatz(art)) ort.absatz = ++_absaetze;
    if (art == "Figure" || art == "Formula") ort.absatz = 0;  // the labels of a drawing
    if (art == "Table") ort.tabelle = _tabellen++;
    if (art == "TR") ort.reihe = _reihen++;
    const int kinder = FPDF_StructElement_CountChildren(element);
    for (int i = 0; i < kinder; ++i) {
      if (art == "TR") ort.spalte = i;  // cells of other pages and empty ones count
      if (const int inhalt = FPDF_StructElement_GetChildMarkedContentID(element, i); inhalt >= 0 && ort.absatz > 0)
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

std::optional<Seitenstruktur::Ort> Seitenstruktur::von(FPDF_PAGEOBJECT objekt) const {
  for (int i = FPDFPageObj_CountMarks(objekt); i-- > 0;) {  // the innermost first
    std::array<char16_t, 40> name{};
    unsigned long bytes = 0;
    if (!FPDFPageObjMark_GetName(FPDFPageObj_GetMark(objekt, static_cast<unsigned long>(i)), name.data(), sizeof name,
                                 &bytes))
      continue;
    if (const auto ort = gemerkt(zuUtf8(name.data()))) return ort->absatz == 0 ? std::nullopt : ort;
  }
  if (_orte.empty()) return {};
  const auto ort = _orte.find(FPDFPageObj_GetMarkedContentID(objekt));
  return ort == _orte.end() ? std::nullopt : std::optional(ort->second);
}

std::string Seitenstruktur::marke(int absatz, int reihe) {
  return "/" + std::string(MARKE) + std::to_string(absatz) + (reihe > 0 ? "R" + std::to_string(reihe) : "") + " BMC";
}

std::optional<Seitenstruktur::Ort> Seitenstruktur::gemerkt(std::string_view marke) {
  if (marke.starts_with('/')) marke.remove_prefix(1);
  if (!marke.starts_with(MARKE)) return {};
  Ort ort{.gemerkt = true};
  const char* const ende = marke.data() + marke.size();
  const auto zahl = std::from_chars(marke.data() + MARKE.size(), ende, ort.absatz);
  if (zahl.ec != std::errc()) return {};
  if (zahl.ptr != ende && *zahl.ptr == 'R' && std::from_chars(zahl.ptr + 1, ende, ort.reihe).ec == std::errc())
    ort.tabelle = 0;
  return ort;
}

}  // namespace ostrel

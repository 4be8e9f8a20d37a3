/*
 * Walks the outline with a stack of its own instead of recursion and reads the style of single
 * entries. The limits on depth and number and the set of visited objects make the walk end even
 * when links form a loop.
 */
#include "data/pdf_roh/dokument/pdf_lesezeichen_stile.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr int TIEFE = 64;
constexpr size_t HOECHSTENS = 100'000;

// Black is what bookmarks without a colour have.
std::optional<uint32_t> farbeAus(const PdfObjekte& roh, const PdfWert& wert) {
  const PdfWert kanaele = roh.array(wert);
  if (kanaele.size() != 3) return {};
  // Three shifts move this into the top byte as full opacity: [1 0.5 0] gives 0xFFFF8000, as 127.5
  // rounds to 128.
  uint32_t farbe = 0xFF;
  for (const PdfWert& kanal : kanaele.liste())
    farbe = farbe << 8 | uint32_t(std::lround(std::clamp(roh.zahl(kanal).value_or(0), 0.0, 1.0) * 255));
  return farbe == 0xFF000000 ? std::nullopt : std::optional(farbe);
}

}  // namespace

LesezeichenStil lesezeichenStil(const PdfObjekte& roh, const PdfWert& eintrag) {
  const PdfWert titel = roh.wert(eintrag, "/Title");
  // Clamped before the cast, which is undefined for numbers beyond int; 2.9 becomes 2, bold only.
  const int merkmale = int(std::clamp(roh.zahl(eintrag["/F"]).value_or(0), 0.0, 1e6));
  return {.farbe = farbeAus(roh, eintrag["/C"]),
          .fett = (merkmale & 2) != 0,
          .kursiv = (merkmale & 1) != 0,
          .offen = roh.zahl(eintrag["/Count"]).value_or(0) >= 0,
          .titel = titel.istZeichenkette() ? getrimmt(titel.text()) : ""};
}

void gliederungDurchlaufen(const PdfObjekte& roh, const std::function<void(const PdfWert&, int, int)>& f) {
  size_t anzahl = 0;
  std::set<int> besucht;
  std::vector<std::pair<PdfWert, int>> offen{{roh.dict(roh.katalog()["/Outlines"])["/First"], 0}};
  while (!offen.empty() && anzahl < HOECHSTENS) {
    const auto [wert, tiefe] = std::move(offen.back());
    offen.pop_back();
    // Only references can be remembered; entries written in place are bounded by the limits alone.
    if (tiefe >= TIEFE || (wert.istVerweis() && !besucht.insert(wert.verweis()).second)) continue;
    const PdfWert eintrag = roh.dict(wert);
    if (eintrag.istNull()) continue;
    f(eintrag, tiefe, wert.verweis());
    ++anzahl;
    offen.emplace_back(eintrag["/Next"], tiefe);  // after all that lies below the entry
    offen.emplace_back(eintrag["/First"], tiefe + 1);
  }
}

}  // namespace ostrel

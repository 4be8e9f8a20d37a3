#include "engine/akzente_verbinden.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "grund/akzente.h"

namespace ostrel {
namespace {

// How much room is between an accent and the letter that it stands above or below. What stands beside a letter, or as
// far off as the next line, is none.
std::optional<double> luecke(const PdfRechteck& akzent, const PdfRechteck& buchstabe, bool gedreht) {
  const PdfRechteck &a = akzent, &b = buchstabe;
  const PdfPunkt m = a.mitte();
  if (gedreht ? m.y <= b.unten || m.y >= b.oben : m.x <= b.links || m.x >= b.rechts) return {};
  const double weit =
      gedreht ? std::max(a.links - b.rechts, b.links - a.rechts) : std::max(a.unten - b.oben, b.unten - a.oben);
  return weit < 0.5 * std::max(b.breite(), b.hoehe()) ? std::optional(weit) : std::nullopt;
}

// Where the letter of this accent stands: the nearest one. Capitals have theirs so high that PDFium takes it for a line
// of its own.
std::optional<size_t> buchstabeVon(const PdfPageRawText& roh, size_t akzent, bool gedreht) {
  const auto passt = [&](size_t i) { return mitAkzent(roh.fullText[i], roh.fullText[akzent]) != 0; };
  const auto weit = [&](size_t i) { return luecke(roh.charRects[akzent], roh.charRects[i], gedreht); };
  if (akzent + 1 < roh.fullText.size() && weit(akzent + 1) && passt(akzent + 1)) return akzent + 1;
  std::optional<size_t> naechster;
  for (size_t i = 0; i < roh.fullText.size(); ++i)
    if (const auto hier = weit(i); hier && !istAkzent(roh.fullText[i]) && (!naechster || *hier < *weit(*naechster)))
      naechster = i;
  return naechster && passt(*naechster) ? naechster : std::nullopt;
}

}  // namespace

void akzenteVerbinden(PdfPageRawText& roh, bool gedreht) {
  constexpr size_t MEISTE = 5000;  // each may look through the whole page
  std::vector<bool> weg(roh.fullText.size());
  const auto verbinden = [&](size_t buchstabe, size_t akzent) {
    roh.fullText[buchstabe] = mitAkzent(roh.fullText[buchstabe], roh.fullText[akzent]);
    roh.charRects[buchstabe] = roh.charRects[buchstabe].vereint(roh.charRects[akzent]);
    weg[akzent] = true;
  };
  size_t anzahl = 0;
  for (size_t i = 0, davor = 0; i < weg.size(); ++i) {
    if (istAkzent(roh.fullText[i])) {
      if (const auto b = anzahl++ < MEISTE ? buchstabeVon(roh, i, gedreht) : std::nullopt) verbinden(*b, i);
    } else if (i > 0 && mitAkzent(roh.fullText[davor], roh.fullText[i])) {  // behind its letter, as Unicode has it
      verbinden(davor, i);
    }
    if (!weg[i]) davor = i;
  }
  size_t n = 0;
  for (size_t i = 0; i < weg.size(); ++i) {
    if (weg[i]) continue;
    roh.fullText[n] = roh.fullText[i];
    roh.charRects[n++] = roh.charRects[i];
  }
  roh.fullText.resize(n);
  roh.charRects.resize(n);
}

}  // namespace ostrel

#include "engine/akzente_verbinden.h"

#include <algorithm>
#include <optional>
#include <vector>

#include "grund/akzente.h"

namespace ostrel {
namespace {

// Accents set this way have hardly a width of their own: what stands beside a letter is an apostrophe.
bool uebereinander(const PdfRechteck& akzent, const PdfRechteck& buchstabe, bool gedreht) {
  const PdfPunkt m = akzent.mitte();
  const bool dabei = buchstabe.erweitert(std::max(buchstabe.breite(), buchstabe.hoehe())).enthaelt(m);
  return dabei &&
         (gedreht ? m.y > buchstabe.unten && m.y < buchstabe.oben : m.x > buchstabe.links && m.x < buchstabe.rechts);
}

// Where the letter of this accent stands. Capitals have theirs so high that PDFium takes it for a line of its own.
std::optional<size_t> buchstabeVon(const PdfPageRawText& roh, size_t akzent, bool gedreht) {
  const auto passt = [&](size_t i) {
    return i < roh.fullText.size() && mitAkzent(roh.fullText[i], roh.fullText[akzent]) &&
           uebereinander(roh.charRects[akzent], roh.charRects[i], gedreht);
  };
  if (passt(akzent + 1)) return akzent + 1;
  for (size_t i = 0; i < roh.fullText.size(); ++i)
    if (passt(i)) return i;
  return std::nullopt;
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

#include "betrachter/sichtbarer_text.h"

#include <cmath>
#include <set>
#include <tuple>

namespace ostrel {

SichtbarerText& sichtbarerText() {
  static SichtbarerText leser;
  return leser;
}

std::u16string nurGesehenes(const PdfPageTextRange& bereich, const PdfPageText& gesehen) {
  const PdfPageText& alles = *bereich.pageText;
  if (alles.fullText == gesehen.fullText) return std::u16string(bereich.text());
  // By the letters' own boxes: those of the text are as high as all words of their line.
  const auto stelle = [](const PdfPageText& t, size_t i) {
    const PdfPunkt mitte = (t.tinte.size() == t.fullText.size() ? t.tinte : t.charRects)[i].mitte();
    return std::tuple(t.fullText[i], std::lround(mitte.x * 20), std::lround(mitte.y * 20));
  };
  std::set<std::tuple<char16_t, long, long>> da;
  for (size_t i = 0; i < gesehen.fullText.size(); ++i) da.insert(stelle(gesehen, i));
  std::u16string aus, zeile;
  bool etwas = false, verborgen = false;  // in this line
  for (size_t i = size_t(bereich.start); i < size_t(bereich.end); ++i) {
    const char16_t c = alles.fullText[i];
    const bool luecke = c == u' ' || c == u'\n' || c == u'\r';
    const bool hier = luecke || da.contains(stelle(alles, i));
    if (hier) zeile += c;
    etwas = etwas || (hier && !luecke);
    verborgen = verborgen || !hier;
    if (c != u'\n' && i + 1 < size_t(bereich.end)) continue;
    if (etwas || !verborgen) aus += zeile;
    zeile.clear();
    etwas = verborgen = false;
  }
  if (!aus.empty() && aus.back() == u'\n' && !bereich.text().ends_with(u'\n')) aus.pop_back();
  return aus;
}

}  // namespace ostrel

/*
 * Finds the letters that one reading of a page has and another lacks, and extends the marks to the
 * blanks of lines left without letters; the function that supplies the other reading is held here
 * once for the whole program.
 */
#include "betrachter/sichtbarer_text.h"

#include <cmath>
#include <set>
#include <tuple>

namespace ostrel {
namespace {

bool leer(char16_t c) { return c == u' ' || c == u'\n' || c == u'\r'; }

}  // namespace

SichtbarerText& sichtbarerText() {
  static SichtbarerText leser;
  return leser;
}

std::vector<bool> verborgen(const PdfPageText& alles, const PdfPageText& gesehen) {
  std::vector<bool> aus(alles.fullText.size());
  if (alles.fullText == gesehen.fullText) return aus;
  // By the letters' own boxes: those of the text are as high as all words of their line.
  const auto stelle = [](const PdfPageText& t, size_t i) {
    const PdfPunkt mitte = (t.tinte.size() == t.fullText.size() ? t.tinte : t.charRects)[i].mitte();
    // Rounded to twentieths of a point, so tiny differences between the readings mostly vanish: x
    // 10.01 and 10.02 both give 200, while 10.04 gives 201.
    return std::tuple(t.fullText[i], std::lround(mitte.x * 20), std::lround(mitte.y * 20));
  };
  std::set<std::tuple<char16_t, long, long>> da;
  for (size_t i = 0; i < gesehen.fullText.size(); ++i) da.insert(stelle(gesehen, i));
  for (size_t i = 0; i < aus.size(); ++i) aus[i] = !leer(alles.fullText[i]) && !da.contains(stelle(alles, i));
  ganzeZeilen(alles.fullText, aus);
  return aus;
}

void ganzeZeilen(std::u16string_view text, std::vector<bool>& ohne) {
  for (size_t von = 0; von < text.size();) {
    // Without a further line break `find` gives npos, and the minimum lets the last line end with
    // the text.
    const size_t bis = std::min(text.find(u'\n', von), text.size() - 1) + 1;
    bool etwas = false, fehlt = false;
    for (size_t i = von; i < bis; ++i)
      if (!leer(text[i])) (ohne[i] ? fehlt : etwas) = true;
    if (fehlt && !etwas) std::fill(ohne.begin() + long(von), ohne.begin() + long(bis), true);
    von = bis;
  }
}

}  // namespace ostrel

// Text that reads from the right. PDFium takes its letters for painted from the left and turns them round, which is
// wrong for programs that write them in the order in which they are read.
#pragma once
#include <algorithm>
#include <numeric>
#include <string_view>
#include <utility>
#include <vector>

#include "grund/leserichtung.h"

namespace ostrel {

// One glyph can stand for several letters: lam with alef comes as alef and lam.
inline bool verkehrteLigatur(char32_t erster, char32_t zweiter) {
  return zweiter == 0x644 && (erster == 0x622 || erster == 0x623 || erster == 0x625 || erster == 0x627);
}

// It stands above or below its letter.
inline bool vokalzeichen(char32_t c) { return (c >= 0x591 && c < 0x5C8) || (c >= 0x64B && c < 0x660) || c == 0x670; }

// Letters that read from the right but run to the right; `orte`: where each character stands along its line.
template <class Text>
std::vector<std::pair<size_t, size_t>> verkehrteLaeufe(const Text& text, const std::vector<double>& orte) {
  std::vector<std::pair<size_t, size_t>> aus;
  for (size_t i = 0, bis; i < text.size(); i = bis) {
    bis = i + 1;
    if (!buchstabeVonRechts(text[i])) continue;
    double letzter = orte[i];
    for (; bis < text.size() && buchstabeVonRechts(text[bis]); ++bis) {
      if (vokalzeichen(text[bis])) continue;
      if (orte[bis] < letzter) break;
      letzter = orte[bis];
    }
    if (letzter > orte[i]) aus.emplace_back(i, bis);
  }
  return aus;
}

struct Leseteil {                            // a word or a part of one
  double ort = 0;                            // along the line
  bool vonRechts = false, vonLinks = false;  // has such letters; numbers have neither
};

// The order in which the parts of a line are read that as a whole reads from the right.
inline std::vector<size_t> vonRechtsGelesen(const std::vector<Leseteil>& teile) {
  std::vector<size_t> folge(teile.size());
  std::iota(folge.begin(), folge.end(), 0);
  std::ranges::sort(folge, {}, [&](size_t i) { return std::pair(-teile[i].ort, i); });
  const auto fremd = [&](size_t i) { return teile[i].vonLinks && !teile[i].vonRechts; };
  for (auto von = folge.begin(); (von = std::find_if(von, folge.end(), fremd)) != folge.end();) {
    const auto rest = std::find_if(von, folge.end(), [&](size_t i) { return teile[i].vonRechts; });
    auto bis = rest;
    while (!fremd(*(bis - 1))) --bis;
    std::reverse(von, bis);  // foreign words, with what stands between them
    von = rest;
  }
  return folge;
}

// What stands in a line from left to right, in the order in which it is read: each run of one direction for itself;
// what has none goes by its neighbours.
std::vector<size_t> gelesenAus(std::u16string_view sichtbar, bool vonRechts);

// Whether each character of a text runs to the left; `vonRechts`: the text as a whole does.
std::vector<bool> nachLinks(std::u16string_view text, bool vonRechts);

// Whether the line as a whole reads from the right: so do its ends, or else most of its words.
bool beginntRechts(std::u16string_view sichtbar);

// A bracket that reads from the right is drawn with the picture of the other one, and files mix them up: those that
// have to be turned round.
std::vector<size_t> verkehrteKlammern(std::u16string_view gelesen);

}  // namespace ostrel

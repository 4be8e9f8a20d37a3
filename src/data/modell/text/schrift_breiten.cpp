#include "data/modell/text/schrift_breiten.h"

#include <unicode/brkiter.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <memory>
#include <utility>

#include "grund/text.h"

namespace ostrel {
namespace {

// Advance widths of the characters 32 to 126 in thousandths of the font size, as the standard fonts publish them.
using Breiten = std::array<short, 95>;
constexpr Breiten HELVETICA{
    278,  278, 355, 556, 556, 889, 667, 191, 333, 333, 389, 584, 278, 333, 278, 278,  // space to /
    556,  556, 556, 556, 556, 556, 556, 556, 556, 556, 278, 278, 584, 584, 584, 556,  // 0 to ?
    1015, 667, 667, 722, 722, 667, 611, 778, 722, 278, 500, 667, 556, 833, 722, 778,  // @ to O
    667,  778, 722, 667, 611, 722, 667, 944, 667, 667, 611, 278, 278, 278, 469, 556,  // P to _
    333,  556, 556, 500, 556, 556, 278, 556, 556, 222, 222, 500, 222, 833, 556, 556,  // ` to o
    556,  556, 333, 500, 278, 556, 500, 722, 500, 500, 500, 334, 260, 334, 584,       // p to ~
};
constexpr Breiten TIMES{
    250, 333, 408, 500, 500, 833, 778, 180, 333, 333, 500, 564, 250, 333, 250, 278,  // space to /
    500, 500, 500, 500, 500, 500, 500, 500, 500, 500, 278, 278, 564, 564, 564, 444,  // 0 to ?
    921, 722, 667, 667, 722, 611, 556, 722, 722, 333, 389, 722, 611, 889, 722, 722,  // @ to O
    556, 722, 667, 556, 611, 722, 722, 944, 722, 722, 611, 333, 278, 333, 469, 500,  // P to _
    333, 444, 500, 444, 500, 444, 333, 500, 500, 278, 278, 500, 278, 778, 500, 500,  // ` to o
    500, 500, 333, 389, 278, 500, 500, 722, 500, 500, 444, 480, 200, 480, 541,       // p to ~
};

// Letters with accents are as wide as those without.
char32_t ohneAkzent(char32_t c) {
  switch (c) {
    case 0xA0:
      return ' ';
    case U'Ä':
    case U'Á':
    case U'À':
    case U'Â':
      return 'A';
    case U'Ö':
    case U'Ó':
    case U'Ò':
    case U'Ô':
      return 'O';
    case U'Ü':
    case U'Ú':
    case U'Ù':
    case U'Û':
      return 'U';
    case U'ß':
      return 'B';
    case U'ä':
    case U'á':
    case U'à':
    case U'â':
    case U'ã':
    case U'å':
      return 'a';
    case U'ö':
    case U'ó':
    case U'ò':
    case U'ô':
    case U'õ':
      return 'o';
    case U'ü':
    case U'ú':
    case U'ù':
    case U'û':
      return 'u';
    case U'é':
    case U'è':
    case U'ê':
    case U'ë':
      return 'e';
    case U'–':
      return '-';
    default:
      return c;
  }
}

// Chinese and Japanese characters, and emoji: as wide as high, in every font.
bool breitesZeichen(char32_t c) {
  constexpr char32_t erstes = 0x1100;
  if (c < erstes) return false;
  const int breite = u_getIntPropertyValue(UChar32(c), UCHAR_EAST_ASIAN_WIDTH);
  return breite == U_EA_WIDE || breite == U_EA_FULLWIDTH;
}

// The parts of a word between which a line may end: Chinese, Japanese or Thai text has no blanks.
std::vector<std::string> umbruchteile(const std::string& wort) {
  constexpr char32_t ersteOhneLuecken = 0xE00;
  if (std::ranges::none_of(zuUtf32(wort), [](char32_t c) { return c >= ersteOhneLuecken; })) return {wort};
  // Making one takes as long as parting many words.
  static thread_local const std::unique_ptr<icu::BreakIterator> stellen = [] {
    UErrorCode fehler = U_ZERO_ERROR;
    std::unique_ptr<icu::BreakIterator> neu(icu::BreakIterator::createLineInstance(icu::Locale::getRoot(), fehler));
    return U_FAILURE(fehler) ? nullptr : std::move(neu);
  }();
  if (!stellen) return {wort};
  const std::u16string text = zuUtf16(wort);
  const icu::UnicodeString gelesen(text.data(), int32_t(text.size()));  // it reads from there to the end
  stellen->setText(gelesen);
  std::vector<std::string> aus;
  for (int32_t von = stellen->first(), bis = stellen->next(); bis != icu::BreakIterator::DONE;
       von = std::exchange(bis, stellen->next()))
    aus.push_back(zuUtf8(std::u16string_view(text).substr(size_t(von), size_t(bis - von))));
  return aus;
}

}  // namespace

double standardTextBreite(std::string_view text, bool fett, std::string_view familie) {
  const std::u32string zeichen = zuUtf32(text);
  const auto breite = double(std::ranges::count_if(zeichen, breitesZeichen));
  if (familie == "courier") return (double(zeichen.size()) - breite) * 0.6 + breite;
  const bool times = familie == "times";
  const Breiten& breiten = times ? TIMES : HELVETICA;
  double summe = breite * 1000;
  for (const char32_t c : zeichen) {
    if (breitesZeichen(c)) continue;
    const char32_t f = ohneAkzent(c);
    summe += f >= 32 && f <= 126 ? breiten[f - 32] : times ? 500 : 556;
  }
  return summe / 1000 * (fett ? 1.06 : 1);
}

std::vector<std::string> textUmbrechen(std::string_view text, const std::function<double(std::string_view)>& messen,
                                       double breite) {
  constexpr double RUNDUNG = 1e-6;
  std::vector<std::string> zeilen;
  for (const std::string& absatz : geteilt(text, "\n")) {
    std::string zeile;
    double belegt = 0;
    for (const std::string& wort : geteilt(absatz, " ")) {
      std::string luecke = " ";
      for (const std::string& teil : umbruchteile(wort)) {
        const double mehr = zeile.empty() ? 0 : messen(luecke + teil);
        if (zeile.empty() || belegt + mehr > breite + RUNDUNG) {
          if (!zeile.empty()) zeilen.push_back(std::move(zeile));
          zeile = teil;
          belegt = messen(teil);
        } else {
          zeile += luecke + teil;
          belegt += mehr;
        }
        luecke.clear();
      }
    }
    zeilen.push_back(std::move(zeile));
  }
  return zeilen;
}

}  // namespace ostrel

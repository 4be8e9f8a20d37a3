/*
 * Turns a text selection into the rectangles of its lines and into the address of a web search for
 * it.
 */
#include "data/dokument/auswahl_zeilen.h"

#include <algorithm>

#include "grund/text.h"

namespace ostrel {

namespace {

constexpr std::string_view websuche = "https://www.google.com/search?q=";

// As forms send it: a blank is a plus sign.
std::string formularText(std::string_view text) {
  constexpr std::string_view ziffern = "0123456789ABCDEF";
  std::string aus;
  for (const char c : text) {
    // Unsigned, as a plain char above 127 may be negative and the shift would index wrongly: "ä"
    // in UTF-8 becomes %C3%A4.
    const auto b = static_cast<unsigned char>(c);
    if ((b >= '0' && b <= '9') || (b >= 'A' && b <= 'Z') || (b >= 'a' && b <= 'z') || c == '*' || c == '-' ||
        c == '.' || c == '_')
      aus += c;
    else if (c == ' ')
      aus += '+';
    else
      aus += {'%', ziffern[b >> 4], ziffern[b & 15]};
  }
  return aus;
}

}  // namespace

std::vector<PdfRechteck> auswahlZeilen(const SeitenZeichen& zeichen, int64_t start, int64_t ende) {
  return bereichRechtecke(zeichen, size_t(std::max<int64_t>(start, 0)), size_t(std::max<int64_t>(ende, 0)));
}

// The words are joined by one blank and cut to 200 before they are encoded, so the cut never
// splits a %XX escape.
std::string websucheAdresse(std::string_view text) {
  return std::string(websuche) + formularText(utf16Teil(verbunden(woerter(text), " "), 0, 200));
}

}  // namespace ostrel

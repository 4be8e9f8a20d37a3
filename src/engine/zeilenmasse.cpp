/*
 * Judges blanks, baselines and letter spacing from the boxes of a page's characters. The functions
 * keep no state; those that take a page use one index for its text, its ink boxes and its details.
 * Letter steps are measured on boxes turned into reading direction, so turned lines need no case
 * of their own.
 */
#include "engine/zeilenmasse.h"

#include <algorithm>
#include <cmath>

#include "grund/lesetext.h"

namespace ostrel {

// More than a tenth of the blanks must have a box: of 50, 5 are too few and 6 enough. Without
// blanks it is false.
bool schreibtLeerzeichen(const PdfPageText& text) {
  size_t luecken = 0, eigene = 0;
  for (size_t i = 0; i < text.fullText.size(); ++i) {
    luecken += text.fullText[i] == u' ';
    eigene += text.fullText[i] == u' ' && !text.tinte[i].leer();
  }
  return eigene * 10 > luecken;
}

bool hochGeschrieben(char16_t z) { return (z >= '0' && z <= '9') || (z >= 'A' && z <= 'Z'); }

double standhoehe(char16_t z, const PdfRechteck& r) { return istHochgestellt(z) ? r.unten - r.hoehe() : r.unten; }

// Negated edges swap places, so left stays below right: upward text at x 10 to 12, y 50 to 56
// becomes x 50 to 56, y -12 to -10.
PdfRechteck gelesen(const PdfRechteck& r, PdfTextDirection richtung) {
  if (richtung == PdfTextDirection::hinauf) return {r.unten, -r.rechts, r.oben, -r.links};
  if (richtung == PdfTextDirection::vrtl) return {-r.oben, r.links, -r.unten, r.rechts};
  return r;
}

// Only a negative `luecke` counts as the file's own blank: with -0.25 and size 10, `weit` must
// exceed 7.5.
bool gedehnt(const PdfPageText& text, size_t leerzeichen, double weit, double schriftgroesse) {
  constexpr double MEHR = 0.5;  // font sizes
  const double eigenes = text.angaben.empty() ? 0 : -text.angaben[leerzeichen].luecke;
  return eigenes > 0 && weit > (eigenes + MEHR) * schriftgroesse;
}

double gleicherSchritt(const PdfPageText& text, size_t von, size_t bis) {
  if (text.erkannt) return 0;  // text recognition gives all letters of a word the same room
  constexpr std::u16string_view SCHMALE = u"iljtfrI.,:;()'!|/-", LEITPUNKTE = u"._·";  // all fonts set these evenly
  constexpr double GENAU = 0.2;  // of the step: letters do not all stand in the middle of theirs
  const auto schmal = [&](char16_t z) { return SCHMALE.find(z) != SCHMALE.npos; };
  const auto mitte = [&](size_t i) {
    return gelesen(text.tinte[i], text.getFragmentForTextIndex(int(i))->direction).mitte().x;
  };
  struct Schritt {
    double weit;
    bool schmal;
  };
  std::vector<Schritt> alle;
  const auto ziffer = [](char16_t z) { return z >= u'0' && z <= u'9'; };
  double ziffern = 0, marken = 0;  // from digit to digit, and to the mark behind it
  size_t zahlZiffern = 0, zahlMarken = 0;
  for (size_t i = von; i + 1 < bis; ++i)
    if (const char16_t a = text.fullText[i], b = text.fullText[i + 1];
        a > u' ' && b > u' ' && !(a == b && LEITPUNKTE.find(a) != LEITPUNKTE.npos)) {
      alle.push_back({std::fabs(mitte(i + 1) - mitte(i)), schmal(a) || schmal(b)});
      if (ziffer(a) && ziffer(b)) ziffern += alle.back().weit, ++zahlZiffern;
      if (ziffer(a) && (b == u'.' || b == u',')) marken += alle.back().weit, ++zahlMarken;
    }
  if (alle.size() < 4) return 0;
  constexpr double ENGER = 0.9;  // than that, in lines that hardly have other letters
  // Even digits alone prove nothing: if they stand 6 apart but their marks only 5, the font is
  // proportional, as 5 < 5.4.
  if (zahlZiffern > 1 && zahlMarken > 1 && marken / double(zahlMarken) < ENGER * ziffern / double(zahlZiffern))
    return 0;
  const auto median = alle.begin() + long(alle.size() / 2);
  std::ranges::nth_element(alle, median, {}, &Schritt::weit);
  const double schritt = median->weit;
  const auto gleich = [&](const Schritt& s) { return std::fabs(s.weit - schritt) < GENAU * schritt; };
  const auto schmale = std::ranges::count_if(alle, &Schritt::schmal), gleiche = std::ranges::count_if(alle, gleich),
             gleicheSchmale = std::ranges::count_if(alle, [&](const Schritt&s) { return s.schmal && gleich(s); });
  // Without a thin letter nothing tells the fonts apart, so the result is 0. Of 20 steps, 5 of
  // them thin, 18 must be even, and 4 of the thin ones.
  return schmale > 0 && 10 * gleiche >= 9 * std::ssize(alle) && 10 * gleicheSchmale >= 8 * schmale ? schritt : 0;
}

}  // namespace ostrel

/*
 * Joins lines into a paragraph, restores runs of blanks from the gaps between characters, and
 * recognises alignment from the rectangles of the lines. These are separate steps without shared
 * state. Where the evidence does not agree, the blanks stay as the text has them, and the
 * alignment is taken as left.
 */
#include "data/modell/text/absatz.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "data/modell/text/silbentrennung.h"
#include "data/modell/text/trennstriche.h"
#include "grund/text.h"
#include "grund/trennstrich.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

constexpr double BUENDIG = 1.5;               // edges this close count as aligned
constexpr double LEERZEICHEN_BREITE = 0.278;  // of the font size …
constexpr double SCHREIBMASCHINE = 0.6;       // … where all letters are as wide as each other

using Kante = std::function<double(const PdfRechteck&)>;

// The lines from `von` up to but not including `bis` are compared with the first of them, not with
// their neighbours, so small shifts cannot add up.
bool buendig(const std::vector<PdfRechteck>& zeilen, size_t von, size_t bis, const Kante& kante) {
  for (size_t i = von; i < bis; ++i)
    if (std::fabs(kante(zeilen[i]) - kante(zeilen[von])) > BUENDIG) return false;
  return true;
}

double abweichung(const std::vector<PdfRechteck>& zeilen, const Kante& kante) {
  double aus = 0;
  for (const PdfRechteck& z : zeilen) aus = std::max(aus, std::fabs(kante(z) - kante(zeilen[0])));
  return aus;
}

}  // namespace

std::string absatzVerbinden(const std::vector<std::string>& zeilen) {
  std::string aus;
  for (const std::string& zeile : zeilen) zeileAnhaengen(aus, getrimmt(mitTrennstrichen(zeile)));
  // Comes after the loop, since deutscherText is given the whole paragraph.
  stricheAufloesen({&aus}, deutscherText("", aus));
  return aus;
}

std::string leerzeichenAusAbstaenden(std::string_view text, std::vector<TextZeichen> zeichen, bool festeBreite) {
  std::erase_if(zeichen, [](const TextZeichen& z) { return z.code == ' '; });
  std::sort(zeichen.begin(), zeichen.end(),
            [](const TextZeichen& a, const TextZeichen& b) { return a.links < b.links; });
  std::string aus;
  int offen = 0;  // blanks not written yet
  size_t k = 0;
  for (const char32_t c : zuUtf32(text)) {
    if (c == ' ') {
      ++offen;
      continue;
    }
    // Text and characters must agree one by one from left to right; at the first difference the
    // text is returned unchanged.
    if (k == zeichen.size() || zeichen[k].code != c) return std::string(text);
    // Blanks before the first character are dropped here, and those after the last are never
    // written.
    if (offen > 0 && k > 0) {
      const double breite = (festeBreite ? SCHREIBMASCHINE : LEERZEICHEN_BREITE) * zeichen[k].groesse;
      const double luecke = zeichen[k].links - zeichen[k - 1].rechts;
      // At size 10 a blank is 2.78 points wide: a gap of 8.34 makes three, while one of 4 leaves
      // the count as it was. Gaps matter only where the text already has a blank.
      if (breite > 0 && luecke > 1.6 * breite)
        offen = std::max(offen, int(std::min(std::round(luecke / breite), 12.0)));
      aus.append(std::min(offen, 12), ' ');
    }
    offen = 0;
    aus += zeichenUtf8(c);
    ++k;
  }
  return k == zeichen.size() ? aus : std::string(text);
}

TextAusrichtung ausrichtungErkennen(const std::vector<PdfRechteck>& zeilen) {
  const size_t n = zeilen.size();
  if (n < 2) return TextAusrichtung::links;
  const Kante links = [](const PdfRechteck& r) { return r.links; };
  const Kante rechts = [](const PdfRechteck& r) { return r.rechts; };
  const Kante mitte = [](const PdfRechteck& r) { return r.mitte().x; };
  const bool alleLinks = buendig(zeilen, 0, n, links);
  // The first line may be indented, the last one is short.
  if (n > 2 && (alleLinks || buendig(zeilen, 1, n, links)) && buendig(zeilen, 0, n - 1, rechts) &&
      zeilen[n - 1].rechts < zeilen[0].rechts - BUENDIG)
    return TextAusrichtung::block;
  // Justified text can be aligned on the left too, so this answer has to wait until block is ruled
  // out.
  if (alleLinks) return TextAusrichtung::links;
  // People leave a blank behind the last word.
  constexpr double BREITESTES = 0.4;  // of the line's height
  const double leer = std::max(BUENDIG, BREITESTES * zeilen[0].hoehe());
  // Lines as wide as each other nearly agree in both.
  const double amRand = abweichung(zeilen, rechts), inDerMitte = abweichung(zeilen, mitte);
  if (std::min(amRand, inDerMitte) > leer) return TextAusrichtung::links;
  return amRand <= inDerMitte ? TextAusrichtung::rechts : TextAusrichtung::zentriert;
}

// 1.2 is a whole number of tenths and passes 1 to zahlText, 1.15 is not and passes 2.
std::string zeilenabstandText(double faktor) { return zahlText(std::lround(100 * faktor) % 10 == 0 ? 1 : 2, faktor); }

}  // namespace ostrel

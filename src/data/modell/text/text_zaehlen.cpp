/*
 * Counts line by line, so that line breaks are not characters; `\r` is removed beforehand for the
 * same reason. Characters are code points, and blank lines do not count as lines.
 */
#include "data/modell/text/text_zaehlen.h"

#include <string>

#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

TextZaehlung textZaehlen(std::string_view text) {
  // A single joining sign keeps a word together, two part it: "E-Mail" is one, "a--b" two.
  static const Muster WORT("[\\p{L}\\p{N}]+(?:[-’'.][\\p{L}\\p{N}]+)*");
  const std::string ohne = ersetzt(text, "\r", "");
  TextZaehlung aus;
  for (const std::string& zeile : geteilt(ohne, "\n")) {
    aus.woerter += int(WORT.alle(zuUtf16(zeile), std::string::npos).size());
    aus.zeichen += int(zuUtf32(zeile).size());
    aus.ohneLeerraum += int(zuUtf32(verbunden(woerter(zeile), "")).size());
    aus.zeilen += !getrimmt(zeile).empty();
  }
  return aus;
}

}  // namespace ostrel

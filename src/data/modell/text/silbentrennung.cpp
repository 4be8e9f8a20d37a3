/*
 * Finds the places where a German word may be parted, and judges whether a text is German at all.
 * The constructor turns pattern lines into a table from letters to digits, which `stellen` lays
 * over the lower-case word. `stellenImText` cuts its text at the hyphens, strips punctuation and
 * hands the bare letters to `stellen`. Places count UTF-16 units from the start of what was passed
 * in.
 */
#include "data/modell/text/silbentrennung.h"

#include <algorithm>
#include <set>

#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

bool deutscherText(std::string_view sprache, std::string_view text) {
  static const std::set<std::string, std::less<>> deutsche{"der",  "die", "das",  "und",  "ist", "nicht", "ein",
                                                           "eine", "mit", "für",  "auf",  "von", "zu",    "den",
                                                           "dem",  "im",  "wird", "sind", "zur", "bei",   "auch"};
  static const std::set<std::string, std::less<>> andere{"the", "of",  "and", "to",  "is",  "for", "with", "le",
                                                         "la",  "les", "et",  "des", "une", "est", "que",  "el",
                                                         "de",  "los", "il",  "che", "di",  "een", "het",  "van"};
  int dafuer = 0, dagegen = 0;
  for (const std::string& wort : woerter(klein(text))) {
    dafuer += int(deutsche.contains(wort)) + int(wort.find("ß") != std::string::npos);
    dagegen += int(andere.contains(wort));
  }
  // Many programs write their own language into every file: the text itself knows better.
  if (dafuer != dagegen) return dafuer > dagegen;
  // On a tie the first part of the language code decides: "de-AT" gives "de". Without a code the
  // text counts as German.
  const std::string kurz = kleinAscii(sprache.substr(0, sprache.find_first_of("-_")));
  return kurz.empty() || kurz == "de" || kurz == "deu" || kurz == "ger";
}

Silbentrennung::Silbentrennung(std::string_view text) {
  for (const std::string& zeile : geteilt(text, "\n")) {
    const std::u16string muster = zuUtf16(getrimmt(zeile));
    if (muster.empty() || muster[0] == '%') continue;
    std::u16string buchstaben;
    std::vector<char> gewichte{0};
    for (const char16_t c : muster) {
      // A digit belongs to the gap before the next letter, so there is one weight more than
      // letters: "t1t" becomes "tt" with 0, 1, 0.
      if (c >= '0' && c <= '9') {
        gewichte.back() = char(c - '0');
      } else {
        buchstaben += c;
        gewichte.push_back(0);
      }
    }
    _laengstes = std::max(_laengstes, buchstaben.size());
    _muster[std::move(buchstaben)] = std::move(gewichte);
  }
}

std::vector<int> Silbentrennung::stellen(std::u16string_view wort) const {
  static const Muster trennbar("^[a-zäöüßéèêàâçñ]+$");
  const std::u16string klein = zuUtf16(ostrel::klein(zuUtf8(wort)));
  // Places found in the lower-case word are used for the given one, so both must have the same
  // length.
  if (wort.size() <= 3 || klein.size() != wort.size() || !trennbar.suchen(klein)) return {};
  const std::u16string t = u"." + klein + u".";
  std::vector<char> gewichte(t.size() + 1);
  for (size_t i = 0; i < t.size(); ++i)
    for (size_t n = 1; n <= std::min(_laengstes, t.size() - i); ++n) {
      const auto ort = _muster.find(t.substr(i, n));
      if (ort == _muster.end()) continue;
      for (size_t k = 0; k <= n; ++k) gewichte[i + k] = std::max(gewichte[i + k], ort->second[k]);
    }
  std::vector<int> aus;
  // Two letters stay on each side. The leading "." shifts the weights by one: "t1t" matches at 3
  // in ".mutter.", sets weight 4 and so allows place 3.
  for (size_t p = 2; p + 2 <= klein.size(); ++p)
    if (gewichte[p + 1] % 2 == 1) aus.push_back(int(p));
  return aus;
}

std::vector<Trennstelle> Silbentrennung::stellenImText(std::string_view wort) const {
  static const Muster buchstaben("^\\P{L}*(\\p{L}+)\\P{L}*$");
  const std::u16string text = zuUtf16(wort);
  std::vector<Trennstelle> aus;
  for (size_t von = 0; von < text.size();) {
    const size_t strich = std::min(text.find(u'-', von), text.size());
    const std::u16string teil = text.substr(von, strich - von);
    if (const auto treffer = buchstaben.suchen(teil)) {
      const auto [anfang, ende] = *treffer->gruppen[0];
      for (const int p : stellen(std::u16string_view(teil).substr(anfang, ende - anfang)))
        aus.push_back({int(von + anfang) + p, true});
    }
    von = strich + 1;
    // Here the hyphen is in the text already, so none is to be added; one at the very end gives no
    // place.
    if (von < text.size()) aus.push_back({int(von), false});
  }
  return aus;
}

}  // namespace ostrel

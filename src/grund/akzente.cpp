/*
 * Takes letters and accents apart, joins them, and spells letters without their accents or
 * umlauts. ICU's NFC data does the composing and splitting. Small tables add what it does not
 * give: the combining mark for an accent that stands alone, and plain letters for those with a
 * stroke. No failure of ICU is reported: texts and letters then stay uncomposed or unsplit, and
 * `mitAkzent` answers 0.
 */
#include "grund/akzente.h"

#include <unicode/normalizer2.h>

#include <algorithm>
#include <array>
#include <utility>

namespace ostrel {
namespace {

constexpr std::array<std::pair<char16_t, char16_t>, 13> VERBINDENDE{{{0x60, 0x300},
                                                                     {0xA8, 0x308},
                                                                     {0xAF, 0x304},
                                                                     {0xB4, 0x301},
                                                                     {0xB8, 0x327},
                                                                     {0x2C6, 0x302},
                                                                     {0x2C7, 0x30C},
                                                                     {0x2D8, 0x306},
                                                                     {0x2D9, 0x307},
                                                                     {0x2DA, 0x30A},
                                                                     {0x2DB, 0x328},
                                                                     {0x2DC, 0x303},
                                                                     {0x2DD, 0x30B}}};

// An accent that is not in the table comes back as it is, so combining marks pass through: 0xB4
// gives 0x301, and 0x301 gives 0x301.
char16_t verbindend(char16_t akzent) {
  const auto da = std::ranges::find(VERBINDENDE, akzent, &std::pair<char16_t, char16_t>::first);
  return da == VERBINDENDE.end() ? akzent : da->second;
}

// Accents take the place of the dot.
char16_t mitPunkt(char16_t c) { return c == 0x131 ? u'i' : c == 0x237 ? u'j' : c; }

}  // namespace

std::string komponiert(std::string_view text) {
  const auto einfach = [](char c) { return static_cast<unsigned char>(c) < 0x80; };
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::Normalizer2* const form = icu::Normalizer2::getNFCInstance(fehler);
  if (U_FAILURE(fehler) || std::ranges::all_of(text, einfach)) return std::string(text);
  std::string aus;
  icu::StringByteSink<std::string> senke(&aus, int32_t(text.size()));
  form->normalizeUTF8(0, icu::StringPiece(text.data(), int32_t(text.size())), senke, nullptr, fehler);
  return U_SUCCESS(fehler) ? aus : std::string(text);
}

// No entry maps to itself, so a changed value means a hit. Combining marks answer false.
bool istAkzent(char16_t c) { return verbindend(c) != c; }

std::u16string zerlegt(char16_t c) {
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::Normalizer2* const form = icu::Normalizer2::getNFCInstance(fehler);
  icu::UnicodeString teile;
  if (U_FAILURE(fehler) || !form->getRawDecomposition(c, teile)) return {c};
  return {teile.getBuffer(), size_t(teile.length())};
}

std::u16string ohneAkzente(std::u16string_view text) {
  constexpr std::u16string_view MIT_STRICH = u"łŁđĐøØı", OHNE = u"lLdDoOi";  // no accents, but written so
  std::u16string aus(text);
  for (char16_t& c : aus) {
    if (c < 0x80) continue;
    if (const size_t i = MIT_STRICH.find(c); i != MIT_STRICH.npos) c = OHNE[i];
    // The raw decomposition goes one step at a time, so two accents need two rounds: "ế" becomes
    // "ê", then "e". Keeping one unit each time leaves the length of the text as it was.
    for (std::u16string teile = zerlegt(c); teile.size() > 1; teile = zerlegt(c)) c = teile[0];
  }
  return aus;
}

std::u16string ohneUmlaute(std::u16string_view text) {
  // The three strings belong together by index: "Ü" is at 5 and gives "U" and "e", "å" is at 12
  // and gives "a" and "a".
  constexpr std::u16string_view EINE = u"äöüÄÖÜæœøÆŒØåÅ", ERSTE = u"aouAOUaooAOOaA", ZWEITE = u"eeeeeeeeeeeeaa";
  std::u16string aus;
  aus.reserve(text.size() + text.size() / 16);
  for (const char16_t c : text) {
    const size_t i = c < 0x80 ? EINE.npos : EINE.find(c);
    aus += i == EINE.npos ? c : ERSTE[i];
    if (i != EINE.npos) aus += ZWEITE[i];
  }
  return aus;
}

char16_t mitAkzent(char16_t buchstabe, char16_t akzent) {
  const char16_t zeichen = verbindend(akzent);
  // Accents that stand alone have become combining marks by now; whatever is still outside this
  // range cannot join a letter.
  if (zeichen < 0x300 || zeichen > 0x36F) return 0;
  UErrorCode fehler = U_ZERO_ERROR;
  const icu::Normalizer2* const form = icu::Normalizer2::getNFCInstance(fehler);
  const UChar32 c = U_SUCCESS(fehler) ? form->composePair(mitPunkt(buchstabe), zeichen) : -1;
  // `composePair` answers a negative number when the two do not join, and a char16_t holds nothing
  // above 0xFFFF.
  return c > 0 && c <= 0xFFFF ? char16_t(c) : char16_t(0);
}

}  // namespace ostrel

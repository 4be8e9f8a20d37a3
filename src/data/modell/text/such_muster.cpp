/*
 * Builds the text of a regular expression that finds a term as the options ask. `suchMusterText`
 * goes through the term sign by sign and adds for each either a class of signs that count as equal
 * or the sign itself. Raised digits come first, then accented forms, then what `gleichbedeutend`
 * knows, then blanks.
 */
#include "data/modell/text/such_muster.h"

#include <array>

#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// A base letter and its accented forms.
constexpr std::array<std::u32string_view, 15> formen{U"aàáâãäåāăą", U"cçćčĉ", U"dď",       U"eèéêëēėęě", U"gğ",
                                                     U"iìíîïīįı",   U"lł",    U"nñńň",     U"oòóôõöøō",  U"rř",
                                                     U"sśšş",       U"tť",    U"uùúûüūůű", U"yýÿ",       U"zźżž"};

// A price has a protected blank, often a narrow one: nobody sees which.
constexpr std::string_view LEERE = "[ \u00A0\u2000-\u200A\u202F\u205F\u3000]";

// What the search takes for the same sign, too: D'Amico and D’Amico; İbrahim and ibrahim, IŞIK and Işık. "i" and "ı"
// are two letters.
std::string_view gleichbedeutend(std::u32string_view begriff, size_t i, bool grossKlein) {
  // `(?-i:` makes case count inside the group, since the class names its forms itself: "i" finds
  // "I" and "İ" but not "ı".
  constexpr std::array<std::pair<char32_t, std::string_view>, 4> TUERKISCH{
      {{U'i', "(?-i:[iIİ])"}, {U'I', "(?-i:[Iiı])"}, {U'ı', "(?-i:[ıI])"}, {U'İ', "(?-i:[İi])"}}};
  const auto paar = std::ranges::find(TUERKISCH, begriff[i], &std::pair<char32_t, std::string_view>::first);
  if (!grossKlein && paar != TUERKISCH.end()) return paar->second;
  const bool apostroph = begriff[i] == U'\'' || begriff[i] == U'’';
  return i > 0 && i + 1 < begriff.size() && apostroph ? "['’]" : "";
}

}  // namespace

char32_t ohneHochstellung(char32_t c) {
  constexpr std::u32string_view HOCH = U"⁰¹²³⁴⁵⁶⁷⁸⁹";
  const size_t ort = HOCH.find(c);
  return ort == HOCH.npos ? c : char32_t('0' + ort);
}

std::string suchMusterText(std::string_view begriff, const ErsetzenOptionen& optionen) {
  std::string muster;
  const std::u32string gesucht = zuUtf32(begriff);
  for (size_t i = 0; i < gesucht.size(); ++i) {
    const char32_t zeichen = gesucht[i];
    const std::string text = zeichenUtf8(zeichen);
    const std::u32string unten = zuUtf32(klein(text));
    const std::u32string_view* klasse = nullptr;
    if (optionen.diakritikIgnorieren && unten.size() == 1)
      for (const auto& f : formen)
        if (f.find(unten[0]) != std::u32string_view::npos) klasse = &f;
    // A raised digit finds the plain one, too: "m²" becomes "m[²2]". A plain "2" in the term stays
    // as it is.
    if (const char32_t ziffer = ohneHochstellung(zeichen); ziffer != zeichen) {
      muster += "[" + text + zeichenUtf8(ziffer) + "]";
      continue;
    }
    if (!klasse) {
      const std::string_view andere = gleichbedeutend(gesucht, i, optionen.grossKlein);
      muster += !andere.empty() ? andere : zeichen == ' ' ? LEERE : Muster::woertlich(text);
      continue;
    }
    const std::string alle = zuUtf8(*klasse);
    // The classes are in lower case, so a capital needs them raised where case counts: "Ä" then
    // gives "[AÀÁÂÃÄÅĀĂĄ]".
    muster += "[" + (optionen.grossKlein && unten[0] != zeichen ? gross(alle) : alle) + "]";
  }
  // Neither a letter nor a digit may touch the term. Unlike `\b`, this also works for a term that
  // ends in a sign, such as "5%".
  return optionen.ganzesWort ? R"((?<![\p{L}\p{N}]))" + muster + R"((?![\p{L}\p{N}]))" : muster;
}

}  // namespace ostrel

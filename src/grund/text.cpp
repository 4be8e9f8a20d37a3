/*
 * Converts text between UTF-8, UTF-16 and UTF-32, translates positions between bytes and UTF-16
 * units, and offers case, comparison, trimming, splitting, joining, hex and Base64 on top. Most
 * functions that read UTF-8 go through one walk over its characters, which turns invalid bytes
 * into U+FFFD instead of failing. Results are new strings, and only the comparison keeps something
 * between calls, its collators behind a lock.
 */
#include "grund/text.h"

#include <unicode/coll.h>
#include <unicode/locid.h>
#include <unicode/normalizer2.h>
#include <unicode/uchar.h>
#include <unicode/unistr.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>

namespace ostrel {
namespace {

// Calls f(character, start, end) for every character; invalid bytes give U+FFFD.
template <class F>
void jedesZeichen(std::string_view s, F&& f) {
  const auto* p = reinterpret_cast<const uint8_t*>(s.data());
  for (size_t i = 0; i < s.size();) {
    const size_t anfang = i;
    UChar32 c = 0;
    U8_NEXT_OR_FFFD(p, i, s.size(), c);
    // A callback that returns false ends the walk early; the position functions stop that way.
    if (!f(char32_t(c), anfang, i)) return;
  }
}

bool istLeerraum(char32_t c) {
  if (c < 0x80) return c == ' ' || (c >= '\t' && c <= '\r');  // nearly all text; asking ICU takes much longer
  // U+FEFF does not have the Unicode property White_Space, so it is named separately.
  return u_isUWhiteSpace(static_cast<UChar32>(c)) || c == 0xFEFF;
}

}  // namespace

std::string zeichenUtf8(char32_t zeichen) {
  char puffer[4];
  int32_t n = 0;
  UBool fehler = false;
  U8_APPEND(reinterpret_cast<uint8_t*>(puffer), n, 4, static_cast<UChar32>(zeichen), fehler);
  // Surrogates and values beyond U+10FFFF cannot be encoded and become U+FFFD.
  return fehler ? std::string("\xEF\xBF\xBD") : std::string(puffer, n);
}

std::u16string zuUtf16(std::string_view utf8) {
  std::u16string aus;
  // Enough in any case: no character needs more UTF-16 units than UTF-8 bytes.
  aus.reserve(utf8.size());
  jedesZeichen(utf8, [&](char32_t c, size_t, size_t) {
    if (c > 0xFFFF) {
      aus += U16_LEAD(c);
      aus += U16_TRAIL(c);
    } else {
      aus += char16_t(c);
    }
    return true;
  });
  return aus;
}

std::string zuUtf8(std::u16string_view s) {
  std::string aus;
  aus.reserve(s.size());
  for (size_t i = 0; i < s.size(); ++i) {
    char32_t c = s[i];
    // A pair is read as one character. A surrogate without its partner goes on alone and ends as
    // U+FFFD in zeichenUtf8.
    if (U16_IS_LEAD(c) && i + 1 < s.size() && U16_IS_TRAIL(s[i + 1])) c = U16_GET_SUPPLEMENTARY(c, s[++i]);
    if (c < 0x80) {
      aus += char(c);
    } else {
      aus += zeichenUtf8(c);
    }
  }
  return aus;
}

std::u32string zuUtf32(std::string_view utf8) {
  std::u32string aus;
  aus.reserve(utf8.size());
  jedesZeichen(utf8, [&](char32_t c, size_t, size_t) {
    aus += c;
    return true;
  });
  return aus;
}

std::string zuUtf8(std::u32string_view text) {
  std::string aus;
  aus.reserve(text.size());
  for (const char32_t c : text) {
    if (c < 0x80)
      aus += char(c);
    else
      aus += zeichenUtf8(c);
  }
  return aus;
}

bool istUtf8(std::string_view s) {
  const auto* p = reinterpret_cast<const uint8_t*>(s.data());
  for (size_t i = 0; i < s.size();) {
    UChar32 c = 0;
    U8_NEXT(p, i, s.size(), c);
    // U8_NEXT gives a negative value for malformed bytes. An empty text passes.
    if (c < 0) return false;
  }
  return true;
}

size_t utf16Laenge(std::string_view utf8) { return utf16BeiByte(utf8, utf8.size()); }

// A unit in the middle of a surrogate pair leads to the start of its character: in "a😀b" both 1
// and 2 give byte 1. Past the end it gives the length.
size_t byteBeiUtf16(std::string_view utf8, size_t einheit) {
  size_t stand = 0, ort = utf8.size();
  jedesZeichen(utf8, [&](char32_t c, size_t von, size_t) {
    const size_t weite = c > 0xFFFF ? 2 : 1;
    if (stand + weite > einheit) {
      ort = von;
      return false;
    }
    stand += weite;
    return true;
  });
  return ort;
}

size_t utf16BeiByte(std::string_view utf8, size_t byte) {
  size_t stand = 0;
  jedesZeichen(utf8, [&](char32_t c, size_t, size_t bis) {
    // Only characters that end by `byte` count: in "äb", byte 1 lies inside "ä" and gives 0.
    if (bis > byte) return false;
    stand += c > 0xFFFF ? 2 : 1;
    return true;
  });
  return stand;
}

std::string utf16Teil(std::string_view utf8, size_t von, size_t bis) {
  if (bis < von) return {};
  const size_t a = byteBeiUtf16(utf8, von);
  // Both borders fall on starts of characters, so none is cut in two.
  const size_t b = bis == std::string::npos ? utf8.size() : byteBeiUtf16(utf8, bis);
  return std::string(utf8.substr(a, b - a));
}

// The language matters: under Turkish rules "I" becomes "ı". The length may change; where
// positions must hold, kleinGleichLang is the one to use.
std::string klein(std::string_view text, const char* sprache) {
  std::string aus;
  icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), int32_t(text.size())))
      .toLower(icu::Locale(sprache))
      .toUTF8String(aus);
  return aus;
}

std::string gross(std::string_view text, const char* sprache) {
  std::string aus;
  icu::UnicodeString::fromUTF8(icu::StringPiece(text.data(), int32_t(text.size())))
      .toUpper(icu::Locale(sprache))
      .toUTF8String(aus);
  return aus;
}

std::u16string kleinGleichLang(std::u16string_view text) {
  std::u16string aus(text);
  // `von = i` runs after each round, so `von` is the start of the character that U16_NEXT has just
  // passed.
  for (int32_t i = 0, von = 0, n = int32_t(aus.size()); i < n; von = i) {
    UChar32 c = 0;
    U16_NEXT(aus, i, n, c);
    c = u_tolower(c);
    // A small form of another length is left out, so that every index into the old text fits the
    // new one.
    if (U16_LENGTH(c) == i - von) U16_APPEND_UNSAFE(aus, von, c);
  }
  return aus;
}

std::string kleinAscii(std::string_view text) {
  std::string aus(text);
  // Bytes of other characters lie outside A to Z and stay, so UTF-8 remains intact.
  for (char& c : aus)
    if (c >= 'A' && c <= 'Z') c = char(c + 32);
  return aus;
}

int vergleichen(std::string_view a, std::string_view b, const char* sprache) {
  static std::mutex schloss;
  static std::map<std::string, std::unique_ptr<icu::Collator>> ordnungen;
  // Held until the comparison is done, since the map of collators is shared by all threads.
  std::lock_guard wache(schloss);
  auto& ordnung = ordnungen[sprache];
  UErrorCode fehler = U_ZERO_ERROR;
  if (!ordnung) ordnung.reset(icu::Collator::createInstance(icu::Locale(sprache), fehler));
  // Without a collator the order is that of the bytes. The empty entry stays, and the next call
  // tries again.
  if (!ordnung) return a.compare(b);
  fehler = U_ZERO_ERROR;
  return ordnung->compareUTF8(icu::StringPiece(a.data(), int32_t(a.size())),
                              icu::StringPiece(b.data(), int32_t(b.size())), fehler);
}

// Makes passwords that look alike the same bytes, however a keyboard or system enters them. Any
// change here gives other bytes for the same input.
std::string kennwortVereinheitlicht(std::string_view kennwort) {
  std::u32string text;
  for (const char32_t z : zuUtf32(kennwort)) {
    // Characters that show nothing, such as the soft hyphen and the zero-width space, are dropped.
    const bool nichts = z == 0xAD || z == 0x34F || z == 0x1806 || (z >= 0x180B && z <= 0x180D) || z == 0x200B ||
                        z == 0x200C || z == 0x200D || z == 0x2060 || (z >= 0xFE00 && z <= 0xFE0F) || z == 0xFEFF;
    // Every kind of blank, the no-break space too, becomes a plain one.
    if (!nichts) text += u_charType(static_cast<UChar32>(z)) == U_SPACE_SEPARATOR ? U' ' : z;
  }
  UErrorCode fehler = U_ZERO_ERROR;
  // NFKC joins "a" and a combining diaeresis into "ä" and spells the ligature "ﬁ" as "fi".
  const icu::Normalizer2* nfkc = icu::Normalizer2::getNFKCInstance(fehler);
  if (U_FAILURE(fehler)) return std::string(kennwort);
  std::string aus;
  nfkc->normalize(icu::UnicodeString::fromUTF8(zuUtf8(text)), fehler).toUTF8String(aus);
  return aus;
}

std::string getrimmt(std::string_view text) {
  // Start values the wrong way round: if only blanks follow, `von` stays behind `bis` and the
  // result is empty.
  size_t von = text.size(), bis = 0;
  jedesZeichen(text, [&](char32_t c, size_t a, size_t b) {
    if (istLeerraum(c)) return true;
    von = std::min(von, a);
    bis = b;
    return true;
  });
  return von >= bis ? std::string() : std::string(text.substr(von, bis - von));
}

std::string ohneLeerraumAmEnde(std::string_view text) {
  size_t ende = 0;
  jedesZeichen(text, [&](char32_t c, size_t, size_t b) {
    if (!istLeerraum(c)) ende = b;
    return true;
  });
  return std::string(text.substr(0, ende));
}

std::vector<std::string> woerter(std::string_view text) {
  std::vector<std::string> aus;
  bool imWort = false;
  jedesZeichen(text, [&](char32_t c, size_t a, size_t b) {
    const bool leer = istLeerraum(c);
    // A word begins only where something follows a blank or the start, so runs of blanks leave no
    // empty entries.
    if (!leer && !imWort) aus.emplace_back();
    if (!leer) aus.back().append(text.substr(a, b - a));
    imWort = !leer;
    return true;
  });
  return aus;
}

// Gives at least one part, and empty ones too: "a,,b" has three. An empty separator returns the
// text whole, as it would otherwise be found at the same place forever.
std::vector<std::string> geteilt(std::string_view text, std::string_view trenner) {
  std::vector<std::string> teile;
  for (size_t von = 0;;) {
    const size_t bis = trenner.empty() ? std::string_view::npos : text.find(trenner, von);
    teile.emplace_back(text.substr(von, bis == std::string_view::npos ? bis : bis - von));
    if (bis == std::string_view::npos) return teile;
    von = bis + trenner.size();
  }
}

std::string verbunden(const std::vector<std::string>& teile, std::string_view trenner) {
  std::string aus;
  for (size_t i = 0; i < teile.size(); ++i) {
    if (i) aus += trenner;
    aus += teile[i];
  }
  return aus;
}

std::string ersetzt(std::string_view text, std::string_view alt, std::string_view neu) {
  // Split and joined in one pass, so `neu` is not searched again even if it contains `alt`.
  return alt.empty() ? std::string(text) : verbunden(geteilt(text, alt), neu);
}

std::string gefuellt(std::string_view muster, const std::vector<std::string>& werte) {
  return benanntGefuellt(muster, [&](std::string_view name) -> std::optional<std::string> {
    // At most three digits, so the sum below stays under 1000 and cannot overflow.
    if (name.empty() || name.size() > 3 || name.find_first_not_of("0123456789") != std::string_view::npos) return {};
    size_t i = 0;
    for (char c : name) i = i * 10 + size_t(c - '0');
    if (i >= werte.size()) return {};
    return werte[i];
  });
}

std::string hexText(std::string_view bytes) {
  constexpr char ziffern[] = "0123456789abcdef";
  std::string aus;
  aus.reserve(bytes.size() * 2);
  // Unsigned, as a negative char would give an index outside the table.
  for (unsigned char b : bytes) {
    aus += ziffern[b >> 4];
    aus += ziffern[b & 15];
  }
  return aus;
}

std::string base64(std::string_view bytes) {
  constexpr char zeichen[] = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
  std::string aus;
  aus.reserve((bytes.size() + 2) / 3 * 4);
  for (size_t i = 0; i < bytes.size(); i += 3) {
    const size_t n = std::min<size_t>(3, bytes.size() - i);
    uint32_t v = 0;
    for (size_t k = 0; k < 3; ++k) v = v << 8 | (k < n ? static_cast<unsigned char>(bytes[i + k]) : 0);
    // n bytes give n + 1 characters, the rest is "=": "M" becomes "TQ==".
    for (size_t k = 0; k < 4; ++k) aus += k <= n ? zeichen[v >> (18 - 6 * k) & 63] : '=';
  }
  return aus;
}

// Reads both the usual alphabet and the one for URLs, and skips blanks and line ends. An empty
// text gives an empty string, not a failure.
std::optional<std::string> base64Lesen(std::string_view text) {
  std::string aus;
  uint32_t v = 0;
  int bits = 0, fuellung = 0;
  for (char c : text) {
    int w = 0;
    if (c == ' ' || c == '\n' || c == '\r' || c == '\t') continue;
    if (c == '=') {
      ++fuellung;
      continue;
    }
    if (c >= 'A' && c <= 'Z')
      w = c - 'A';
    else if (c >= 'a' && c <= 'z')
      w = c - 'a' + 26;
    else if (c >= '0' && c <= '9')
      w = c - '0' + 52;
    else if (c == '+' || c == '-')
      w = 62;
    else if (c == '/' || c == '_')
      w = 63;
    else
      return {};
    // After "=" only more of them or blanks may follow.
    if (fuellung) return {};
    // Old bits leave `v` at the top; only the lowest `bits` are still needed.
    v = v << 6 | uint32_t(w);
    bits += 6;
    if (bits >= 8) {
      bits -= 8;
      aus += char(v >> bits & 255);
    }
  }
  // Six bits left over mean a single character that makes no whole byte. Two or four are normal:
  // "TQ" gives "M" and leaves four, even without "=".
  if (fuellung > 2 || bits >= 6) return {};
  return aus;
}

}  // namespace ostrel

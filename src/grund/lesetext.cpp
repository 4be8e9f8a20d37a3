/*
 * Turns a page's text into forms in which words can be compared, and keeps the way back to the
 * page. `lesetext` settles blanks and line ends, then `gefaltet` folds the result letter by
 * letter; both write one entry of `stelle` and `ende` for each UTF-16 unit they put out, so the
 * three lists stay equally long. A dash at a line end can be part of a word or not, so `lesarten`
 * offers the differing readings side by side. `stellenDazu` merges what was found in them, which
 * works only because their places all refer to the same page text.
 */
#include "grund/lesetext.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "grund/akzente.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

bool zeilenumbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

bool leerraum(char16_t c) {
  return c == u' ' || zeilenumbruch(c) || c == u'\t' || c == 0xA0 || (c >= 0x2000 && c <= 0x200B) || c == 0x202F ||
         c == 0x205F || c == 0x3000;
}

bool strich(char16_t c) {
  return istTrennstrich(c) || (c >= 0x2010 && c <= 0x2015) || c == 0x2212 || c == 0x2E17;  // the last one in Fraktur
}
bool apostroph(char16_t c) { return c == u'\'' || c == 0x2018 || c == 0x2019 || c == 0x2BC || c == 0xB4 || c == u'`'; }
bool anfuehrung(char16_t c) { return (c >= 0x201C && c <= 0x201F) || c == 0xAB || c == 0xBB; }

constexpr char16_t DEHNSTRICH = 0x640;  // makes Arabic words longer

// Signs that are written or left out: accents of Hebrew and Arabic vowels.
bool vokalzeichen(char16_t c) {
  return (c >= 0x591 && c < 0x5C8 && c != 0x5BE && c != 0x5C0 && c != 0x5C3 && c != 0x5C6) ||
         (c >= 0x64B && c < 0x660) || c == 0x670 || c == DEHNSTRICH;
}

bool marke(char16_t c) { return c >= 0x300 && (U_GET_GC_MASK(c) & U_GC_M_MASK) != 0; }

// Persian and Arabic keyboards have letters of their own for what looks the same, many people leave out the signs on an
// alif, Greek capitals have no accents, Russians seldom write "ё", and numbers have the digits of each script.
char16_t wieAnderswo(char16_t c) {
  // Both strings are read with one index, so a new sign needs its partner at the same place in the
  // other: "ё" is last above, "е" last below.
  constexpr std::u16string_view HIER =
                                    u"\u06CC\u0649\u06A9\u0623\u0625\u0622\u0671\u0629\u06C0\u06C1\u06D5άέήίόύώϊϋΐΰё",
                                DORT =
                                    u"\u064A\u064A\u0643\u0627\u0627\u0627\u0627\u0647\u0647\u0647\u0647αεηιουωιυιυе";
  if (c < 0x370) return c;
  if (c >= 0x1F00 && c < 0x2000) return ohneAkzente({&c, 1})[0];  // Greek as it was written until 1982
  if (const size_t i = HIER.find(c); i != HIER.npos) return DORT[i];
  // Gives -1 for what is no decimal digit; U+0663, for instance, has the value 3 and becomes "3".
  const int32_t wert = u_charDigitValue(c);
  return wert < 0 ? c : char16_t(u'0' + wert);
}

// A letter with its marks.
std::u16string einBuchstabe(std::u16string_view text, bool genau) {
  static const UNormalizer2* const weit = [] {
    UErrorCode fehler = U_ZERO_ERROR;
    return unorm2_getNFKCCasefoldInstance(&fehler);
  }();
  static const UNormalizer2* const wieGeschrieben = [] {
    UErrorCode fehler = U_ZERO_ERROR;
    return unorm2_getNFKCInstance(&fehler);
  }();
  // Single units are settled by hand where normalizing would do too much or too little; the order
  // counts, as the first rule that fits wins.
  if (text.size() == 1) {
    const char16_t c = text[0];
    if (!genau && c >= u'A' && c <= u'Z') return {char16_t(c + 32)};
    if (apostroph(c)) return u"'";
    if (c < 0x80) return {c};
    if (c == 0xAD) return {};
    if (strich(c)) return u"-";
    if (anfuehrung(c)) return u"\"";
    // The case folding form drops such invisible signs by itself, plain NFKC does not.
    if (genau && u_hasBinaryProperty(c, UCHAR_DEFAULT_IGNORABLE_CODE_POINT)) return {};
    if (genau && ohneHochstellung(c) != c) return {c};
    if (c == 0x131) return genau ? u"ı" : u"i";
    // NFKC would make a blank and a combining mark of each of these, and the blank would split the
    // word.
    if (c == 0xA8 || c == 0xAF || c == 0xB8) return {c};
  }
  std::u16string aus(text.size() * 4 + 20, u'\0');  // one sign can stand for eighteen
  UErrorCode fehler = U_ZERO_ERROR;
  const int32_t n = unorm2_normalize(genau ? wieGeschrieben : weit, text.data(), int32_t(text.size()), aus.data(),
                                     int32_t(aus.size()), &fehler);
  // Also covers a buffer that is too small: the letter then stays as it was.
  if (U_FAILURE(fehler)) return std::u16string(text);
  aus.resize(size_t(n));
  if (!genau) std::ranges::replace(aus, u'ı', u'i');
  if (aus.starts_with(u"i\u0307")) aus.erase(1, 1);  // İ
  // Only when something else is there: a vowel sign that stands alone is kept.
  if (aus.size() > 1) std::erase_if(aus, vokalzeichen);
  if (!genau) std::ranges::transform(aus, aus.begin(), wieAnderswo);
  return aus;
}

// "Breiten-|10  bacher": how much stands before the rest of a divided word where lines are counted in the margin.
size_t zeilennummer(std::u16string_view rest) {
  constexpr size_t MEISTE = 3;  // digits
  size_t i = 0, wort = 0;
  while (i < rest.size() && rest[i] >= u'0' && rest[i] <= u'9') ++i;
  for (wort = i; wort < rest.size() && leerraum(rest[wort]) && !zeilenumbruch(rest[wort]);) ++wort;
  return i > 0 && i <= MEISTE && wort > i && wort < rest.size() && u_islower(rest[wort]) ? wort : 0;
}

// Behind the marks that mails put before each line of an answer: "> ", ">> ", "> > ".
size_t hinterZitatzeichen(std::u16string_view t, size_t i) {
  size_t bis = i;
  for (; i < t.size() && (t[i] == u'>' || t[i] == u' '); ++i)
    if (t[i] == u'>') bis = i + 1;
  return bis;
}

// Joins two mappings: `lesetext` counts in the text without marks, `rest` leads from there to the
// page. An end is excluded, so the unit before it is looked up; `e` itself could lie behind the
// last entry or beyond marks that were left out.
Lesetext zitatGelesen(std::u16string_view t, Zeilenende zeilenende) {
  const Lesetext rest = ohneZitatzeichen(t);
  Lesetext aus = lesetext(rest.text, zeilenende);
  for (int& s : aus.stelle) s = rest.stelle[size_t(s)];
  for (int& e : aus.ende) e = rest.ende[size_t(e) - 1];
  return aus;
}

}  // namespace

Lesetext ohneZitatzeichen(std::u16string_view text) {
  Lesetext aus;
  for (size_t i = 0; i < text.size(); ++i) {
    aus.text += text[i];
    aus.stelle.push_back(int(i));
    aus.ende.push_back(int(i) + 1);
    // The loop adds one again, hence the -1. Marks are looked for only behind a break, so a ">" at
    // the very start of the text stays.
    if (zeilenumbruch(text[i]) || text[i] == TRENNMARKE) i = hinterZitatzeichen(text, i + 1) - 1;
  }
  return aus;
}

// "Breiten-\nbacher" becomes "Breiten- bacher" with `leer`, "Breitenbacher" with `getrennt` and
// "Breiten-bacher" with `verbunden`. A run of blanks shrinks to one, which has the place of the
// first.
Lesetext lesetext(std::u16string_view t, Zeilenende zeilenende) {
  Lesetext aus;
  aus.text.reserve(t.size());
  const auto dazu = [&](char16_t c, size_t i) {
    aus.text += c;
    aus.stelle.push_back(int(i));
    aus.ende.push_back(int(i) + 1);
  };
  for (size_t i = 0; i < t.size(); ++i) {
    const bool trennt = strich(t[i]), umbruch = i + 1 < t.size() && zeilenumbruch(t[i + 1]);
    const bool amEnde = t[i] == TRENNMARKE || ((trennt || t[i] == u'/') && umbruch);
    if (zeilenende != Zeilenende::leer && amEnde) {
      if (zeilenende == Zeilenende::verbunden || !trennt) dazu(trennt ? u'-' : t[i], i);
      // With `getrennt`, a slash keeps the blank behind it; only a dash pulls the next line up.
      if (zeilenende == Zeilenende::verbunden || trennt)
        while (i + 1 < t.size() && leerraum(t[i + 1])) ++i;
      if (zeilenende == Zeilenende::getrennt && trennt) i += zeilennummer(t.substr(i + 1));
      continue;
    }
    if (!leerraum(t[i])) {
      dazu(t[i] == TRENNMARKE ? u'-' : t[i], i);
    } else if (aus.text.empty() || aus.text.back() != u' ') {
      dazu(u' ', i);
    }
  }
  return aus;
}

// The plain reading is always the first. The others cost further passes, so they are made only if
// the text has quoted lines or a divided line end, and kept only if their text is new.
std::vector<Lesetext> lesarten(std::u16string_view text) {
  std::vector<Lesetext> aus{lesetext(text)};
  const auto amEnde = [&](size_t i) {
    return text[i] == TRENNMARKE || (zeilenumbruch(text[i]) && i > 0 && (strich(text[i - 1]) || text[i - 1] == u'/'));
  };
  const auto dazu = [&](Lesetext neu) {
    if (std::ranges::none_of(aus, [&](const Lesetext& l) { return l.text == neu.text; })) aus.push_back(std::move(neu));
  };
  if (text.find(u"\n>") != text.npos)
    for (const Zeilenende z : {Zeilenende::leer, Zeilenende::getrennt, Zeilenende::verbunden})
      dazu(zitatGelesen(text, z));
  size_t i = 0;
  while (i < text.size() && !amEnde(i)) ++i;
  if (i == text.size()) return aus;
  dazu(lesetext(text, Zeilenende::getrennt));
  dazu(lesetext(text, Zeilenende::verbunden));
  return aus;
}

namespace {
constexpr std::u16string_view HOCH = u"⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻", UNTEN = u"0123456789+-";
}

char16_t hochgestellt(char16_t ziffer) {  // or its sign
  const size_t ort = UNTEN.find(strich(ziffer) ? u'-' : ziffer);
  return ort == UNTEN.npos ? ziffer : HOCH[ort];
}

// Gives a length, not a number. In "1.284,50¹²" the digits end at 8 and the comma is at 5, so two
// decimals are complete and the raised digits are a mark. Without them, two or more raised digits
// may be cents, and the whole length is returned.
size_t ohneFussnote(std::u16string_view zahl) {
  constexpr size_t CENT = 2;
  const auto ziffer = [](char16_t c) { return c >= u'0' && c <= u'9'; };
  size_t ende = zahl.size();
  while (ende > 0 && istHochgestellt(zahl[ende - 1])) --ende;
  const std::u16string_view davor = zahl.substr(0, ende);
  const size_t marke = davor.find_last_of(u".,");
  const bool mitCent = marke != davor.npos && ende - marke == CENT + 1,
             zehn = davor == u"10" || davor.ends_with(u" 10");
  return davor.empty() || !ziffer(davor.back()) || zehn || (zahl.size() - ende >= CENT && !mitCent) ? zahl.size()
                                                                                                    : ende;
}

char16_t ohneHochstellung(char16_t c) {
  const size_t ort = HOCH.find(c);
  return ort == HOCH.npos ? c : UNTEN[ort];
}

Lesetext gefaltet(const Lesetext& t, Faltung faltung) {
  Lesetext aus;
  aus.text.reserve(t.text.size());
  aus.stelle.reserve(t.text.size());
  aus.ende.reserve(t.text.size());
  for (size_t i = 0; i < t.text.size();) {
    size_t bis = i + 1;
    // A surrogate pair must reach the normalizer in one piece, and the marks behind it belong to
    // the same letter.
    if (U16_IS_LEAD(t.text[i]) && bis < t.text.size()) ++bis;
    while (bis < t.text.size() && (marke(t.text[bis]) || t.text[bis] == DEHNSTRICH)) ++bis;
    const std::u16string neu = einBuchstabe(std::u16string_view(t.text).substr(i, bis - i), faltung == Faltung::genau);
    // "2009¹" is not 20091, and "10⁻³" not 10-3.
    const bool fussnote = i > 0 && istHochgestellt(t.text[i]) &&
                          (istHochgestellt(t.text[i - 1]) || (t.text[i - 1] >= u'0' && t.text[i - 1] <= u'9'));
    aus.text += fussnote ? t.text.substr(i, 1) : neu;
    // All units of a folded letter get the place of the whole letter: both of the "ss" from "ß"
    // point to that one sign. A letter that folds to nothing, such as a soft hyphen, leaves no
    // entry.
    aus.stelle.resize(aus.text.size(), t.stelle[i]);
    aus.ende.resize(aus.text.size(), t.ende[bis - 1]);
    i = bis;
  }
  return aus;
}

std::u16string gefaltet(std::u16string_view text, Faltung faltung) { return gefaltet(lesetext(text), faltung).text; }

// `alle` must come in order and without overlaps, as the binary search relies on it. With (0,4)
// and (10,14) there, (3,6) is dropped because it cuts into the first, while (4,10) only touches
// both and is added. New places are compared with the old ones alone, so `neue` must not overlap
// in itself.
void stellenDazu(Stellenliste& alle, Stellenliste neue) {
  const size_t davor = alle.size();
  for (const auto& n : neue) {
    const auto danach = std::lower_bound(alle.begin(), alle.begin() + long(davor), n,
                                         [](const auto& a, const auto& b) { return a.second <= b.first; });
    if (danach == alle.begin() + long(davor) || danach->first >= n.second) alle.push_back(n);
  }
  std::ranges::sort(alle);
}

}  // namespace ostrel

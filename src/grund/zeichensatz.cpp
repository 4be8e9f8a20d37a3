/*
 * Decodes bytes of a named or guessed character set into UTF-8 through ICU, and finds the Windows
 * code page for a language. The decoder also serves the other way round: `westeuropaeischGelesen`
 * encodes a letter in several sets and has `textAusBytes` read the bytes as Windows-1252.
 */
#include "grund/zeichensatz.h"

#include <unicode/ucnv.h>
#include <unicode/unistr.h>

#include <utility>

#include "grund/text.h"

namespace ostrel {

std::string textAusBytes(std::string_view bytes, std::string satz) {
  UErrorCode fehler = U_ZERO_ERROR;
  int32_t marke = 0;
  if (const char* name =
          ucnv_detectUnicodeSignature(bytes.data(), int32_t(std::min<size_t>(bytes.size(), 16)), &marke, &fehler);
      name && U_SUCCESS(fehler)) {
    // The signature replaces the caller's name, and its bytes are removed so that they do not show
    // up as a character in the text.
    satz = name;
    bytes.remove_prefix(size_t(marke));
  }
  satz = kleinAscii(getrimmt(satz));
  if (satz == "iso-8859-1" || satz == "latin1" || satz == "us-ascii") satz = "windows-1252";  // as browsers read them
  if (satz.empty()) satz = istUtf8(bytes) ? "utf-8" : "windows-1252";
  if (satz == "utf-8" || satz == "utf8") return zuUtf8(zuUtf16(bytes));
  fehler = U_ZERO_ERROR;
  UConverter* wandler = ucnv_open(satz.c_str(), &fehler);
  // The second call has no name, so the choice is made from the bytes alone.
  if (U_FAILURE(fehler)) return textAusBytes(bytes);  // a character set that nobody knows
  const icu::UnicodeString text(bytes.data(), int32_t(bytes.size()), wandler, fehler);
  ucnv_close(wandler);
  std::string aus;
  return text.toUTF8String(aus);
}

std::string alteCodeseite(std::string_view sprache) {
  static constexpr std::pair<std::string_view, int> seiten[] = {
      {"pl", 1250}, {"cs", 1250}, {"sk", 1250}, {"hu", 1250}, {"sl", 1250}, {"hr", 1250}, {"ro", 1250},
      {"ru", 1251}, {"uk", 1251}, {"bg", 1251}, {"be", 1251}, {"sr", 1251}, {"el", 1253}, {"tr", 1254},
      {"he", 1255}, {"ar", 1256}, {"lt", 1257}, {"lv", 1257}, {"et", 1257}, {"vi", 1258}};
  // Only the part before the first separator is compared: "pl_PL.UTF-8" is looked up as "pl".
  for (const auto& [name, nummer] : seiten)
    if (sprache.substr(0, sprache.find_first_of("_.@-")) == name) return "windows-" + std::to_string(nummer);
  return {};
}

std::vector<std::string> westeuropaeischGelesen(std::string_view buchstabe) {
  constexpr char ERSATZ = 0x1A;  // the set lacks it
  const std::u16string text = zuUtf16(buchstabe);
  const icu::UnicodeString zeichen(text.data(), int32_t(text.size()));
  std::vector<std::string> aus;
  for (const char* satz : {"utf-8", "windows-1250", "iso-8859-2", "windows-1254", "ibm-850", "ibm-852", "ibm-857"}) {
    char bytes[8];
    const int32_t anzahl = zeichen.extract(0, zeichen.length(), bytes, sizeof bytes, satz);
    if (anzahl <= 0 || anzahl > int32_t(sizeof bytes) || bytes[0] == ERSATZ) continue;
    const std::string falsch = textAusBytes({bytes, size_t(anzahl)}, "windows-1252");
    // Letters that read the same in Windows-1252 are no misreading. The result can hold
    // duplicates: windows-1250 and iso-8859-2 both store "ł" as 0xB3, which reads as "³".
    if (falsch != buchstabe) aus.push_back(falsch);
  }
  return aus;
}

}  // namespace ostrel

// Text helpers. Texts are UTF-8 in std::string; wherever a position counts UTF-16 units (text selections, annotation
// text, form values), it is converted here and nowhere else.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

std::u16string zuUtf16(std::string_view utf8);  // invalid bytes become U+FFFD
std::string zuUtf8(std::u16string_view utf16);  // lone surrogates become U+FFFD
std::u32string zuUtf32(std::string_view utf8);
std::string zuUtf8(std::u32string_view text);
std::string zeichenUtf8(char32_t zeichen);
bool istUtf8(std::string_view bytes);

size_t utf16Laenge(std::string_view utf8);
size_t byteBeiUtf16(std::string_view utf8, size_t einheit);  // a place inside a character counts as its start
size_t utf16BeiByte(std::string_view utf8, size_t byte);
std::string utf16Teil(std::string_view utf8, size_t von, size_t bis = std::string::npos);

// Case mapping. `sprache` is a language code ("tr" keeps ı and i apart); empty is the language-neutral mapping.
std::string klein(std::string_view text, const char* sprache = "");
std::string gross(std::string_view text, const char* sprache = "");
std::string kleinAscii(std::string_view text);
// Lower case unit for unit, so that positions stay those of the text: for searching without regard to case.
std::u16string kleinGleichLang(std::u16string_view text);
int vergleichen(std::string_view a, std::string_view b, const char* sprache = "de");  // as in a dictionary

std::string getrimmt(std::string_view text);  // without blanks and line breaks at both ends (Unicode white space)
std::string ohneLeerraumAmEnde(std::string_view text);
std::vector<std::string> woerter(std::string_view text);  // between white space, none of them empty
std::vector<std::string> geteilt(std::string_view text, std::string_view trenner);
std::string verbunden(const std::vector<std::string>& teile, std::string_view trenner);
std::string ersetzt(std::string_view text, std::string_view alt, std::string_view neu);

// Fills "{0}", "{1}" … in one pass: an argument that itself contains "{1}" stays as it is.
std::string gefuellt(std::string_view muster, const std::vector<std::string>& werte);
// The same for named places such as "{nr}": `wert` answers nothing for names that it does not know.
template <class F>
std::string benanntGefuellt(std::string_view muster, F&& wert) {
  std::string aus;
  for (size_t i = 0; i < muster.size();) {
    const size_t zu = muster[i] == '{' ? muster.find('}', i) : std::string_view::npos;
    if (zu != std::string_view::npos) {
      if (std::optional<std::string> w = wert(muster.substr(i + 1, zu - i - 1))) {
        aus += *w;
        i = zu + 1;
        continue;
      }
    }
    aus += muster[i++];
  }
  return aus;
}

// The form that passwords of encrypted documents are brought into (SASLprep): characters without a look of their own
// fall away, and ª counts as a.
std::string kennwortVereinheitlicht(std::string_view kennwort);

std::string hexText(std::string_view bytes);  // lower case
std::string base64(std::string_view bytes);
std::optional<std::string> base64Lesen(std::string_view text);  // white space is skipped

}  // namespace ostrel

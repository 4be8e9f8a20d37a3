// What a changed text has kept of the old one.
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/text/texteingaben.h"

namespace ostrel {

// The shortest single change that leads from one text to the other: alt[von, bis) becomes `neu`.
struct Textunterschied {
  Textunterschied() = default;
  Textunterschied(std::u32string_view alt, std::u32string_view neuerText);
  Textunterschied(const std::u32string& alt, const std::u32string& neuerText, const Texteingaben& eingaben);
  size_t von = 0, bis = 0;
  std::u32string neu{};
};

struct Textherkunft {
  int alt = -1;      // the character that this one was; -1: it is new
  int vorbild = -1;  // the old character whose place a new one takes; -1: none
};
// For each character of the new text. Words are matched as a whole, so that several changes leave what is between them.
// Where it is known what was typed, no word of that counts as an old one that nobody touched.
std::vector<Textherkunft> herkunft(const std::u32string& alt, const std::u32string& neu,
                                   const Texteingaben& eingaben = {});

// The single changes, from left to right, that leave the words between them alone.
std::vector<Textunterschied> unterschiede(const std::u32string& alt, const std::u32string& neu,
                                          const Texteingaben& eingaben = {});

// A text whose look changes at `grenze`, as allergens behind a dish, is replaced as a whole: where the second look
// begins in the new one, told by the sign at which it did. Nothing: there was none.
std::optional<size_t> neueGrenze(std::u32string_view alt, size_t grenze, std::u32string_view neu);

// Web and e-mail addresses of the old text that read otherwise in the new one; empty: it has other words there.
std::vector<std::pair<std::string, std::string>> geaenderteAdressen(const std::u32string& alt,
                                                                    const std::u32string& neu);

// Other control characters are letters of fonts that do not tell what they show.
inline bool trenntWoerter(char32_t c) { return c == ' ' || (c >= '\t' && c <= '\r') || c == 0; }
bool istListenzeichen(std::u32string_view wort);   // "•", "2.", "b)" before an entry of a list
bool istAnkreuzzeichen(std::u32string_view wort);  // to be ticked, or ticked
bool istOstasiatisch(char32_t c);                  // written without blanks: a line may end behind every character

}  // namespace ostrel

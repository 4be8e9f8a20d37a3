// Raised and lowered text inside an ordinary string: three private characters switch the position. They never reach
// the page.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ostrel {

constexpr char32_t MARKE_HOCH = 0xE000;
constexpr char32_t MARKE_TIEF = 0xE001;
constexpr char32_t MARKE_ENDE = 0xE002;

enum class TextLage { normal, hoch, tief };

struct TextTeil {
  TextLage lage = TextLage::normal;
  std::string text;

  bool operator==(const TextTeil&) const = default;
};

std::string ohneMarken(std::string_view text);
bool hatMarken(std::string_view text);
std::vector<TextTeil> markenTeile(std::string_view text);  // without empty parts

using ZeileMitEnde = std::pair<std::string, bool>;  // text, and whether it ends a paragraph
// Repeats the position in force at the start of each line and ends it at its end, so that each line stands alone.
std::vector<ZeileMitEnde> markenJeZeile(const std::vector<ZeileMitEnde>& zeilen);

}  // namespace ostrel

// What a spreadsheet gets of a cell's text: a number that it can add up, in a format that shows it as the page does.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

using ZellenTabelle = std::vector<std::vector<std::string>>;  // rows; they may be shorter than others

// The number of a cell, as it stands in the file: "1.234,5" gives "1234.5". Nothing for texts, and for digits that are
// no quantity, such as "0123" or account numbers.
std::optional<std::string> deutscheZahl(std::string_view text);

// "1,056" is a thousand in one document, and about one in another.
enum class Zahlschrift { deutsch, franzoesisch, englisch };  // 1.056,00 · 1 056,00 · 1,056.00
Zahlschrift zahlschrift(const ZellenTabelle& tabelle);

struct Zellwert {
  std::string zahl;
  std::string format{};  // Excel's; empty: the usual one
  bool operator==(const Zellwert&) const = default;
};
std::optional<Zellwert> zellwert(const std::string& text, Zahlschrift schrift, bool kurzeDaten = false);

// Whether "03.12.26" is a day here, and no number of a section.
bool hatKurzeDaten(const ZellenTabelle& tabelle);

// Decimals of an amount such as "1.513,56 €", however it is written; nothing for other texts.
std::optional<size_t> nachkommastellen(const std::string& text);

bool istDatum(const std::string& text);

}  // namespace ostrel

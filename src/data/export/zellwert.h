// What a spreadsheet gets of a cell's text: a number that it can add up, in a format that shows it as the page does.
#pragma once
#include <map>
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "grund/betrag.h"

namespace ostrel {

using ZellenTabelle = std::vector<std::vector<std::string>>;  // rows; they may be shorter than others

// The amount of a cell that can be added up. Nothing for texts and rates, and for digits that are no quantity, such as
// "0123" or account numbers. `klammern`: "(87)" is less than nothing here, and no note.
std::optional<Betrag> menge(const std::string& text, bool klammern = false);

// How a document writes its amounts.
struct Zahlschrift {
  char dezimal = 0;       // nothing decides what "1,250" is: it stays text
  bool luecken = false;   // "12 345" is one number
  bool klammern = false;  // amounts in brackets are negative
  bool soll = false;      // some are marked "DR": those with "CR" are not the negative ones
  // Where the month stands in "12/31/2026": 1 or 2, when the dates of the document tell it, and all of them the same.
  int monat = 0;
};
Zahlschrift zahlschrift(const ZellenTabelle& tabelle);

struct Zellwert {
  std::string zahl;
  std::string format{};  // Excel's; empty: the usual one
  bool operator==(const Zellwert&) const = default;
};
std::optional<Zellwert> zellwert(const std::string& text, const Zahlschrift& schrift, bool kurzeDaten = false);

// Whether "03.12.26" is a day here, and no number of a section.
bool hatKurzeDaten(const ZellenTabelle& tabelle);

// Numbers, by row and column, that name things as those below or above them do, "47110" between "0815" and "5512-B", or
// as the heading of their column says: "1.10" below "Room". Nobody adds them up, and a column is looked up as text or
// as numbers, not as both.
std::set<std::pair<size_t, size_t>> kennungsZellen(const ZellenTabelle& tabelle);

// Numbers in brackets that are less than nothing only among amounts, by row and column: elsewhere "(34,2)" names a
// place in a text.
std::set<std::pair<size_t, size_t>> verweisZellen(const ZellenTabelle& tabelle);

// Whole numbers whose sign only their column tells: "+8" among other numbers, "412-" below "1.250,00-". Elsewhere they
// begin a telephone number or a range, or are a mark at school.
std::map<std::pair<size_t, size_t>, Zellwert> ganzeMitVorzeichen(const ZellenTabelle& tabelle);

bool istDatum(const std::string& text);

}  // namespace ostrel

// Numbers in files: always a point, never a comma, whatever locale GTK has set. nan and inf are no numbers here.
// And, last of all, numbers as people type them.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

// Shortest text that reads back as the same number, never with an exponent ("0.1", "12", "-3.25"). nan, inf: "0".
std::string zahlText(double wert);
// At most `stellen` decimal places, rounded half away from zero, without trailing zeros: what PDF contents need.
std::string zahlText(double wert, int stellen);
// Exactly `stellen` decimal places.
std::string festText(double wert, int stellen);

// The whole text must be one finite number; blanks around it are not allowed. A leading "+" is.
std::optional<double> zahlLesen(std::string_view text);
std::optional<long long> ganzLesen(std::string_view text);

// "1.234,5", "1,234.5", "1 234,5", "20.125", "20,125": the last mark is the decimal mark, whichever it is, and groups
// have three digits. A mark that stands there more than once groups. For a whole number (`ganz`), so does a single one
// before three digits: "1.000" copies. Nothing for what is no number ("2x", "12.03.2024").
std::optional<double> getippteZahl(std::string_view text, bool ganz = false);

// Rounds half away from zero to this many decimal places, judged by the decimal text of the number
// (1.005 gives 1.01, although its binary value is a little less).
double gerundet(double wert, int stellen = 0);

}  // namespace ostrel

// Numbers in files: always a point, never a comma, whatever locale GTK has set. nan and inf are no numbers here.
// What people type is read by `betragLesen`.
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

// Rounds half away from zero to this many decimal places, judged by the decimal text of the number
// (1.005 gives 1.01, although its binary value is a little less).
double gerundet(double wert, int stellen = 0);

}  // namespace ostrel

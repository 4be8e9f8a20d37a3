/*
 * Converts numbers to decimal text and back without regard to the locale. Rounding works on the
 * shortest decimal text instead of the binary value; `festText`, the shortening `zahlText` and
 * `gerundet` share it through `dezimal`.
 */
#include "grund/zahl.h"

#include <charconv>
#include <cmath>

namespace ostrel {
namespace {

// Rounds the shortest decimal text of the number, digit by digit.
std::string dezimal(double wert, int stellen) {
  std::string t = zahlText(std::fabs(wert));
  size_t punkt = t.find('.');
  if (punkt == std::string::npos) {
    punkt = t.size();
    t += '.';
  }
  // Index of the first digit to drop. For 1.005 and two places it is 4; the "5" there rounds
  // "1.00" up to "1.01".
  const size_t ende = punkt + 1 + size_t(stellen);
  bool auf = t.size() > ende && t[ende] >= '5';
  t.resize(ende, '0');
  for (size_t i = ende; auf && i-- > 0;) {
    if (t[i] == '.') continue;
    if (t[i] == '9') {
      t[i] = '0';
    } else {
      ++t[i];
      auf = false;
    }
  }
  // A carry that is left over has passed every digit: 9.99 to one place becomes "0.0" and then
  // "10.0".
  if (auf) t.insert(t.begin(), '1');
  if (stellen == 0) t.pop_back();
  // What rounds to zero loses its sign, so -0.001 to two places is "0.00".
  if (std::signbit(wert) && t.find_first_not_of("0.") != std::string::npos) t.insert(t.begin(), '-');
  return t;
}

}  // namespace

std::string zahlText(double wert) {
  if (!std::isfinite(wert) || wert == 0) return "0";
  char puffer[400];
  const auto r = std::to_chars(puffer, puffer + sizeof puffer, wert, std::chars_format::fixed);
  return {puffer, r.ptr};
}

std::string zahlText(double wert, int stellen) {
  std::string t = festText(wert, stellen);
  // Without a point the zeros at the end count: "100" must not become "1".
  if (t.find('.') == std::string::npos) return t;
  t.erase(t.find_last_not_of('0') + 1);
  if (t.back() == '.') t.pop_back();
  return t;
}

std::string festText(double wert, int stellen) { return dezimal(std::isfinite(wert) ? wert : 0, stellen); }

std::optional<double> zahlLesen(std::string_view text) {
  // from_chars takes a minus but no plus. The second condition keeps "+-5" invalid.
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  double wert = 0;
  const auto r = std::from_chars(text.data(), text.data() + text.size(), wert);
  // from_chars also reads "inf" and "nan", hence the last test.
  if (r.ec != std::errc() || r.ptr != text.data() + text.size() || !std::isfinite(wert)) return {};
  return wert;
}

std::optional<long long> ganzLesen(std::string_view text) {
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  long long wert = 0;
  const auto r = std::from_chars(text.data(), text.data() + text.size(), wert);
  if (r.ec != std::errc() || r.ptr != text.data() + text.size()) return {};
  return wert;
}

double gerundet(double wert, int stellen) {
  if (!std::isfinite(wert)) return wert;
  if (stellen == 0) return std::round(wert);
  return zahlLesen(dezimal(wert, stellen)).value_or(wert);
}

}  // namespace ostrel

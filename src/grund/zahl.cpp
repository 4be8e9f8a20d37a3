#include "grund/zahl.h"

#include <algorithm>
#include <charconv>
#include <cmath>

#include "grund/text.h"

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
  if (auf) t.insert(t.begin(), '1');
  if (stellen == 0) t.pop_back();
  if (std::signbit(wert) && t.find_first_not_of("0.") != std::string::npos) t.insert(t.begin(), '-');
  return t;
}

bool nurZiffern(std::string_view t) {
  return std::ranges::all_of(t, [](char c) { return c >= '0' && c <= '9'; });
}

// "1.234.567" without its marks; nothing when they do not part groups of three digits.
std::optional<std::string> ohneGruppen(std::string text) {
  const size_t erste = text.find_first_not_of("0123456789");
  if (erste == std::string::npos) return text;
  if (std::string_view(" .,'").find(text[erste]) == std::string_view::npos) return {};
  const std::vector<std::string> gruppen = geteilt(text, text.substr(erste, 1));
  const bool gut = !gruppen[0].empty() && gruppen[0].size() <= 3 && gruppen[0][0] != '0' &&
                   std::all_of(gruppen.begin() + 1, gruppen.end(), [](const auto& g) { return g.size() == 3; });
  text = verbunden(gruppen, "");
  return gut && nurZiffern(text) ? std::optional(text) : std::nullopt;
}

}  // namespace

std::optional<double> getippteZahl(std::string_view text, bool ganz) {
  std::string t = getrimmt(text);
  for (const char* leer : {"\u00A0", "\u202F"}) t = ersetzt(t, leer, " ");
  for (const std::string_view minus : {"−", "-"})
    if (t.starts_with(minus)) {
      const auto betrag = getippteZahl(t.substr(minus.size()), ganz);
      return betrag && *betrag >= 0 ? std::optional(0 - *betrag) : std::nullopt;
    }
  if (t.starts_with('+')) t.erase(0, 1);
  std::string bruch;
  if (const size_t letzte = t.find_last_of(".,"); letzte != std::string::npos) {
    const char marke = t[letzte], andere = marke == '.' ? ',' : '.';
    const bool gruppiert = t.find(marke) != letzte || (ganz && t.find(andere) == std::string::npos && ohneGruppen(t));
    if (!gruppiert) {
      bruch = t.substr(letzte + 1);
      t.resize(letzte);
      if (t.empty() && !bruch.empty()) t = "0";
    }
  }
  const auto ganze = ohneGruppen(std::move(t));
  if (!ganze || ganze->empty() || !nurZiffern(bruch)) return {};
  return zahlLesen(*ganze + "." + (bruch.empty() ? "0" : bruch));
}

std::string zahlText(double wert) {
  if (!std::isfinite(wert) || wert == 0) return "0";
  char puffer[400];
  const auto r = std::to_chars(puffer, puffer + sizeof puffer, wert, std::chars_format::fixed);
  return {puffer, r.ptr};
}

std::string zahlText(double wert, int stellen) {
  std::string t = festText(wert, stellen);
  if (t.find('.') == std::string::npos) return t;
  t.erase(t.find_last_not_of('0') + 1);
  if (t.back() == '.') t.pop_back();
  return t;
}

std::string festText(double wert, int stellen) { return dezimal(std::isfinite(wert) ? wert : 0, stellen); }

std::optional<double> zahlLesen(std::string_view text) {
  if (text.size() > 1 && text[0] == '+' && text[1] != '-') text.remove_prefix(1);
  double wert = 0;
  const auto r = std::from_chars(text.data(), text.data() + text.size(), wert);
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

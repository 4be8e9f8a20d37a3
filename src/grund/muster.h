// Patterns for searching texts: PCRE2 with limits, so that no pattern, however hostile, can stall the program. The
// syntax is that of web browsers: \d and \w mean ASCII, \s all white space, \p{…} any Unicode property.
#pragma once
#include <compare>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ostrel {

// The pattern cannot be read, or matching it costs more than any sensible search.
struct MusterFehler : std::runtime_error {
  using std::runtime_error::runtime_error;
};

struct MusterOptionen {
  bool ohneGrossKlein = false;  // case does not matter, in all scripts
  bool mehrzeilig = false;      // "^" and "$" also match at line breaks
  bool punktAlles = false;      // "." also matches line breaks
};

struct TextStelle {  // UTF-16 units of a text; `bis` is excluded
  size_t von = 0, bis = 0;
  auto operator<=>(const TextStelle&) const = default;
};

struct MusterTreffer : TextStelle {
  std::vector<std::optional<std::pair<size_t, size_t>>> gruppen;  // groups 1, 2, …
};

class Muster {
 public:
  explicit Muster(std::string_view muster, MusterOptionen optionen = {});
  static std::string woertlich(std::string_view text);  // a pattern that matches exactly this text

  std::optional<MusterTreffer> suchen(std::u16string_view text, size_t ab = 0) const;
  std::vector<MusterTreffer> alle(std::u16string_view text, size_t hoechstens = 100'000) const;
  // The first match in a UTF-8 text: the match itself, then its groups (a group that took no part is empty).
  // Nothing at all when the pattern does not match.
  std::vector<std::string> teile(std::string_view text) const;

 private:
  struct Lauf;
  std::shared_ptr<const void> _code;
};

}  // namespace ostrel

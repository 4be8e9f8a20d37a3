#include "grund/json.h"

namespace ostrel {
namespace {

constexpr int TIEFE = 200;

// The parser itself is recursive when values are destroyed: refuse hostile nesting before it.
bool zuTief(std::string_view text) {
  int tiefe = 0;
  bool imText = false;
  for (size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (imText) {
      if (c == '\\') ++i;
      else if (c == '"') imText = false;
    } else if (c == '"') {
      imText = true;
    } else if (c == '{' || c == '[') {
      if (++tiefe > TIEFE) return true;
    } else if (c == '}' || c == ']') {
      --tiefe;
    }
  }
  return false;
}

}  // namespace

std::optional<Json> jsonLesen(std::string_view text) {
  if (zuTief(text)) return {};
  Json wert = Json::parse(text, nullptr, false);
  if (wert.is_discarded()) return {};
  return wert;
}

std::string jsonText(const Json& wert, int einzug) {
  return wert.dump(einzug, ' ', false, Json::error_handler_t::replace);
}

}  // namespace ostrel

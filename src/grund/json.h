// JSON with its key order kept and integers told apart from reals. Stored forms rely on both.
#pragma once
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

using Json = nlohmann::ordered_json;

// Nothing when the text is not JSON, or nested deeper than any form of ours.
std::optional<Json> jsonLesen(std::string_view text);
std::string jsonText(const Json& wert, int einzug = -1);  // invalid UTF-8 is replaced, never thrown

}  // namespace ostrel

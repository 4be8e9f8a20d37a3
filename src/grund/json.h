// JSON with its key order kept and integers told apart from reals. Stored forms rely on both.
#pragma once
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>

#include "grund/json_vor.h"

namespace ostrel {

// Nothing when the text is not JSON, or nested deeper than any form of ours.
std::optional<Json> jsonLesen(std::string_view text);
std::string jsonText(const Json& wert, int einzug = -1);  // invalid UTF-8 is replaced, never thrown

// Strict reading of stored forms. A missing key and null give the default; a value of another type throws FormatFehler,
// also a real number where an integer belongs.
const Json* jsonFeld(const Json& form, std::string_view name);  // null when missing or null
std::string textFeld(const Json& form, std::string_view name, std::string_view vorgabe = {});
double zahlFeld(const Json& form, std::string_view name, double vorgabe = 0);
long long ganzFeld(const Json& form, std::string_view name, long long vorgabe = 0);
bool wahrFeld(const Json& form, std::string_view name, bool vorgabe = false);
const Json& listenFeld(const Json& form, std::string_view name);  // an empty list when missing
// The same for a value by itself; `name` is what the message calls it.
std::string alsText(const Json& wert, std::string_view name);
double alsZahl(const Json& wert, std::string_view name);
long long alsGanz(const Json& wert, std::string_view name);
bool alsWahr(const Json& wert, std::string_view name);

}  // namespace ostrel

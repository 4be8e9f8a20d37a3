// What a user types as the target of a link: a web address, an e-mail address or a page number.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

// "seite:12", "mailto:…", "https://…". Nothing for an empty text, and for schemes that are never opened.
std::optional<std::string> linkZielAus(std::string_view eingabe);

}  // namespace ostrel

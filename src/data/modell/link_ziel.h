// What a user types as the target of a link: a web address, an e-mail address or a page number.
#pragma once
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

std::optional<std::string> linkZielAus(std::string_view eingabe);  // "seite:12", "mailto:…", "https://…"; none: empty

}  // namespace ostrel

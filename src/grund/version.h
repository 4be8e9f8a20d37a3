// The program's version, as logs, the update check and saved files name it.
#pragma once
#include <string_view>

namespace ostrel {
inline constexpr std::string_view VERSION = "0.70.0";
}

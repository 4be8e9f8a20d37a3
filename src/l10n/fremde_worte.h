// Words that stand in files, in whatever language the program spoke that wrote them.
#pragma once
#include <string_view>

namespace ostrel {

bool sagtIrgendwo(std::string_view deutsch, std::string_view text);  // some language says this for the German text

}  // namespace ostrel

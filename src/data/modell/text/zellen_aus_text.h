// Rows and cells from plain text, as it is pasted into a table.
#pragma once
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// Cells end at tabs, in lines without a tab at semicolons; quoted ones may hold both, and line breaks. All rows get the
// same length; blank lines are left out.
std::vector<std::vector<std::string>> zellenAusText(std::string_view text);

}  // namespace ostrel

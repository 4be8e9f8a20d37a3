// Text widths of the standard fonts from fixed tables, so that a text box has the same size on every machine.
#pragma once
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

// At font size 1. Families: "courier", "times"; any other is Helvetica.
double standardTextBreite(std::string_view text, bool fett, std::string_view familie);

// Breaks at blanks only; a word that is too wide stands alone on its line. `messen` is asked for single words.
std::vector<std::string> textUmbrechen(std::string_view text, const std::function<double(std::string_view)>& messen,
                                       double breite);

}  // namespace ostrel

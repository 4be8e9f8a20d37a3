// What can be done with text that is selected on a page.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_einrasten.h"

namespace ostrel {

// The selected lines, from top to bottom. Ends beyond the text count as its ends; `ende` is exclusive.
std::vector<PdfRechteck> auswahlZeilen(const SeitenZeichen& zeichen, int64_t start, int64_t ende);
std::string websucheAdresse(std::string_view text);

}  // namespace ostrel

// Dates as PDF files write them: "D:20260131120000+01'00'".
#pragma once
#include <ctime>
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

std::string pdfDatum(std::time_t zeit, int versatzMinuten);
std::string pdfDatum(std::time_t zeit);  // in local time
std::optional<std::time_t> pdfDatumLesen(std::string_view text);

}  // namespace ostrel

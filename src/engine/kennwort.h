#pragma once
#include <string>
#include <string_view>

namespace ostrel {

// The first 127 bytes of a password count; PDFium would take all of them.
constexpr size_t KENNWORT_BYTES = 127;
inline std::string kennwortAnfang(std::string_view kennwort) { return std::string(kennwort.substr(0, KENNWORT_BYTES)); }

}  // namespace ostrel

// PDFium knows the 14 standard fonts by heart: files may leave out how wide their letters are.
#pragma once
#include <array>
#include <string>

namespace ostrel {

// Of all codes, in 1/1000 em; `kodierung` as it stands in files. For the worker.
std::array<double, 256> standardbreiten(const std::string& grundname, const std::string& kodierung);

}  // namespace ostrel

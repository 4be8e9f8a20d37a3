// Comments as FDF. Such files hold what XFDF holds, so both directions go through an XFDF text.
#pragma once
#include <string>

#include "grund/bytes.h"

namespace ostrel {

Bytes xfdfZuFdf(const std::string& xfdf, const std::string& name);
std::string fdfZuXfdf(const Bytes& fdf);  // throws FormatFehler

}  // namespace ostrel

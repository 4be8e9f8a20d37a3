// Recognising text in pictures needs a recogniser, and this system brings none. Whoever adds one sets this; until then
// no command and no scan offers it.
#pragma once
#include <functional>

namespace ostrel {

inline std::function<bool()> texterkennungVorhanden = [] { return false; };

}  // namespace ostrel

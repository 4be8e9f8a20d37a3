// Letters whose accent is a character of its own.
#pragma once
#include <string>

namespace ostrel {

bool istAkzent(char16_t c);                               // one that stands alone, as TeX sets them: ¨ ´ ˇ …
std::u16string zerlegt(char16_t c);                       // such as "u" and the accent that joins it
char16_t mitAkzent(char16_t buchstabe, char16_t akzent);  // both as one character; 0 when there is none

}  // namespace ostrel

// Letters whose accent is a character of its own.
#pragma once
#include <string>
#include <string_view>

namespace ostrel {

// Each letter one character with its accents, where there is such a one (NFC). Macs and some PDF readers put them on
// the clipboard apart, and many a font has no shape for an accent alone.
std::string komponiert(std::string_view text);

bool istAkzent(char16_t c);                               // one that stands alone, as TeX sets them: ¨ ´ ˇ …
std::u16string zerlegt(char16_t c);                       // such as "u" and the accent that joins it
std::u16string ohneAkzente(std::u16string_view text);     // unit for unit: "Żółkiewski" as "Zolkiewski"
std::u16string ohneUmlaute(std::u16string_view text);     // "Müller" as "Mueller", "cælum" as "caelum"
char16_t mitAkzent(char16_t buchstabe, char16_t akzent);  // both as one character; 0 when there is none

}  // namespace ostrel

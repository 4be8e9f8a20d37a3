// Character maps (ToUnicode): which text each code of a font stands for, and the repair of maps that say two things.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

class PdfRoh;

// Rewrites the maps that define a code both in a range and on its own with different results, or that spell ligatures
// with turned bytes. Never fails: a map that cannot be read stays as it is.
void toUnicodeReparieren(PdfRoh& roh);

// What each code of a map stands for: codes as their bytes, texts as UTF-16BE.
std::map<std::string, std::string> cmapLesen(std::string_view text);
// Ghostscript turns round the bytes of ligatures: "ff" reads "昀昀" everywhere. Only these codes, and what they stand
// for.
std::map<std::string, std::string> cmapVertauschte(std::string_view text);
std::string cmapSchreiben(const std::map<std::string, std::string>& codes);  // the blocks of a map, without its frame
std::string cmapDatei(const std::map<std::string, std::string>& codes);      // all of it; the codes are equally long

// One code stands for so much text that PDFium, which repeats it for each letter, would fill the memory.
bool cmapUeberlang(std::string_view text);

// The rewritten map, in which each code stands once; nothing when it needs no repair.
std::optional<std::string> cmapReparieren(std::string_view text);

}  // namespace ostrel

// Paragraphs for other programs, as text editing finds them on the page, too.
#pragma once
#include <string>
#include <vector>

#include "data/export/word_export.h"

namespace ostrel {

class Seitenaufbau;

// Around what is struck out, in the text of a paragraph; these are no characters of any text.
constexpr char16_t STREICHUNG = 0xFDD0, STREICHUNG_ENDE = 0xFDD1;

// `stuecke`: what each line of the layout says. Hyphens at line ends stay open until `stricheAufloesen`.
std::vector<WordAbsatz> absaetzeLesen(const Seitenaufbau& aufbau, std::vector<std::vector<TextZeile>> stuecke);

void zeileAnhaengen(std::string& text, const std::string& zeile);

// Whether a hyphen at a line's end divided a word, or belongs to it ("re-sign"): German ones divide, others when the
// document has the whole word elsewhere, or divides most words.
void stricheAufloesen(std::vector<std::string*> texte, bool deutsch);

}  // namespace ostrel

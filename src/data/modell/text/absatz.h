// Paragraphs out of the lines that text extraction delivers: joined words, kept gaps, recognised alignment.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_aenderung.h"

namespace ostrel {

std::string absatzVerbinden(const std::vector<std::string>& zeilen);  // which tell alone what their hyphens mean

struct TextZeichen {
  char32_t code = 0;
  double groesse = 0;  // font size
  double links = 0;
  double rechts = 0;
};
// The text with its blanks widened to the gaps on the page, or unchanged when the characters are not those of the text.
std::string leerzeichenAusAbstaenden(std::string_view text, std::vector<TextZeichen> zeichen, bool festeBreite = false);

TextAusrichtung ausrichtungErkennen(const std::vector<PdfRechteck>& zeilen);
std::string zeilenabstandText(double faktor);  // "1,15"

}  // namespace ostrel

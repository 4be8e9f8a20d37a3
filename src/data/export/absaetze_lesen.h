// Paragraphs for other programs, as text editing finds them on the page, too.
#pragma once
#include <string>
#include <vector>

#include "data/export/word_export.h"

namespace ostrel {

class Seitenaufbau;

// Around what is struck out, in the text of a paragraph; these are no characters of any text.
constexpr char16_t STREICHUNG = 0xFDD0, STREICHUNG_ENDE = 0xFDD1;
std::string ohneStreichungen(const std::string& text);

struct GeleseneAbsaetze {
  std::vector<WordAbsatz> absaetze{};
  std::vector<Satzspiegel> spiegel{};
};
// `stuecke`: what each line of the layout says, without those of the tables. Hyphens at line ends stay open until
// `stricheAufloesen`. `folge`: where each line stands in the text of the page, or -1; columns are read in this order.
GeleseneAbsaetze absaetzeLesen(const Seitenaufbau& aufbau, std::vector<std::vector<TextZeile>> stuecke,
                               const std::vector<Seitentabelle>& tabellen = {}, const GetippteTexte& getippt = {},
                               const std::vector<int>& folge = {});
// What was typed, by itself: rows of several texts are a table.
std::vector<WordAbsatz> eigeneAbsaetze(const GetippteTexte& getippt);

}  // namespace ostrel

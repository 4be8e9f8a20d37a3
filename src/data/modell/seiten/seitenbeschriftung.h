// Page labels: the numbers that viewers show for pages, such as i, ii, iii for a preface. The editor keeps one text for
// each page; PDF files keep ranges.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "grund/aufzaehlung.h"

namespace ostrel {

enum class NummernStil { dezimal, roemischGross, roemischKlein, buchstabeGross, buchstabeKlein, keiner };
const std::array<MitgliedTexte, 6>& texte(NummernStil);

struct LabelBereich {
  int erste = 1;        // number of its first page
  std::string praefix;  // before every number
  int start = 0;        // index of its first page
  NummernStil stil = NummernStil::dezimal;

  bool operator==(const LabelBereich&) const = default;
};

using Beschriftungen = std::vector<std::optional<std::string>>;  // by page; none: no label

std::string nummerText(NummernStil stil, int n);
// The labels of the pages `start` to `ende`, both included.
Beschriftungen beschriftungenFuer(int start, int ende, NummernStil stil, const std::string& praefix, int erste);
// Without numbers that are those of their pages, when that holds for all plain ones: nobody has given these labels, and
// they go on counting when pages come or go.
Beschriftungen ohneSeitenzahlen(Beschriftungen beschriftungen);
// Ranges that give every page its label; empty when plain page numbers do.
std::vector<LabelBereich> bereicheAus(const Beschriftungen& beschriftungen);

}  // namespace ostrel

// The numbers in a text, as people print them: "1.234,50", "1'250.75", "−5".
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_einrasten.h"

namespace ostrel {

struct Zahlen {
  int stellen = 0;  // decimals to show results with
  std::vector<double> werte{};

  double summe() const;
};
Zahlen zahlenAusText(std::string_view text);
std::string textImBereich(SeitenZeichen zeichen, PdfRechteck bereich);

std::string rechnerZahl(int stellen, double zahl);  // as the active language writes it, with its thousands
std::string rechnerErgebnis(const Zahlen& zahlen);  // "Summe: 12,50 (3 Werte)"

}  // namespace ostrel

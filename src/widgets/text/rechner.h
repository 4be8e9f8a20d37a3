// Adds up the numbers in an area that was marked with the calculator.
#pragma once
#include <vector>

#include "data/modell/text/summen.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class Rechner : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;

 private:
  std::vector<BetragAmOrt> getippteBetraege(int seite) const;
  Aufgabe<> rechnen(int seite, PdfRechteck bereich);
};

}  // namespace ostrel

// The amounts on a page, for adding them up. Each counts whole or not at all.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_einrasten.h"
#include "grund/betrag.h"

namespace ostrel {

struct Zahlen {
  int stellen = 0;  // decimals to show results with
  std::vector<double> werte{};

  double summe() const;
};

std::vector<Betrag> betraegeIm(std::string_view text);  // among other words

struct BetragAmOrt {
  Betrag betrag;
  PdfRechteck ort;
  bool allein = false;  // no word stands beside it
};
std::vector<BetragAmOrt> betraegeAuf(SeitenZeichen zeichen, const PdfRechteck& bereich);  // read as one reads there
// Those whose middle lies in a dragged area, also in a narrow one down a column. Who begins or ends on a number means
// its whole row.
std::vector<Betrag> betraegeImBereich(const std::vector<BetragAmOrt>& betraege, PdfRechteck bereich);

// What can mean two things is read as the others are, and else as the active language writes.
Zahlen zahlenAus(const std::vector<Betrag>& betraege);

std::string rechnerZahl(int stellen, double zahl);  // as the active language writes it, with its thousands
std::string rechnerErgebnis(const Zahlen& zahlen);  // "Summe: 12,50 (3 Werte)"

}  // namespace ostrel

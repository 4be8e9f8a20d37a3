// Where text stands that is typed on a printed page: who taps a line, a blank of dots, or a row of a table means it.
#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "data/modell/text/text_einrasten.h"

namespace ostrel {

struct Schreibzeile {
  double unter = 0;     // how far the baseline of the first line is below the tapped point
  double naechste = 0;  // from there to the next blank to write on, right below this one; 0: there is none
  double davor = 0;     // how far before the tapped point the text begins: a cross stands in the middle of its box
};

bool istKaestchen(char32_t c);  // a printed box to tick

// The baseline is that of the words or dots at this height, else a little above the rule there, or in the middle of the
// cell; where nothing is printed, the letters have the point in their middle. `linien`: what is drawn on the page;
// `drehung`: how the text will lie on it.
Schreibzeile schreibzeile(const SeitenZeichen& zeichen, const std::vector<std::pair<PdfPunkt, PdfPunkt>>& linien,
                          PdfPunkt punkt, int drehung, double groesse);

struct Zellenplatz {
  PdfRechteck zelle;
  PdfPunkt anfang;  // at its left, as high in it as the point before
};
// The next free cell of the drawn table behind the one at this point, also in the row below, or the one before it.
// Nothing where cells have headings of their own: there nobody can tell which one is free. On a blank of strokes or
// dots, or on a rule to write on, the next one.
std::optional<Zellenplatz> naechsteZelle(const SeitenZeichen& zeichen,
                                         const std::vector<std::pair<PdfPunkt, PdfPunkt>>& linien, PdfPunkt punkt,
                                         int drehung, double groesse, bool zurueck = false);

}  // namespace ostrel

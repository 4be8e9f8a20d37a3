// What a form field shows, line by line: the window paints it, every saved file and every copy has it.
#pragma once
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_satz.h"
#include "data/modell/formular/formular.h"

namespace ostrel {

constexpr double FELDTEXT_RAND = 2;   // points between a field's edge and its text
constexpr double LISTENSCHRIFT = 12;  // of lists that name no size

// From the field's top edge down to the baseline, all in the same unit. Capital letters stand in the middle; the first
// of several lines has room for the dots of an "Ä".
constexpr double grundlinieEinzeilig(double feldhoehe, double groesse) { return feldhoehe / 2 + 0.35 * groesse; }
constexpr double grundlinieMehrzeilig(double rand, double groesse) { return rand + 0.95 * groesse; }

struct Feldbild {
  std::vector<SatzZeile> zeilen;
  std::vector<PdfRechteck> gewaehlt;  // entries of a list, behind their lines
};
// In points, upright, with the field's lower left corner at the origin.
Feldbild feldbild(const FormFeld& feld, double breite, double hoehe);
bool textZuLang(const FormFeld& feld, double breite, double hoehe);  // a part of it shows nowhere, nor on paper

}  // namespace ostrel

// The lines of text that an annotation shows, each with its place: screen and saved file set the same ones. Who sets a
// line measures it, shrinks it into its room and moves it there by `ausrichtung`.
#pragma once
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

struct SatzZeile {
  std::string text{};
  TextFormat format{};
  double groesse = 12;
  Farbe farbe = 0xFF000000;
  PdfPunkt anfang{};       // left end of the line's room, on the baseline
  SichtAchsen achsen{};    // along the line, and down
  double platz = 0;        // length of the room
  double ausrichtung = 0;  // 0 left, 0.5 centred, 1 right
  bool einpassen = false;  // letters become narrower when the room does not suffice
  int richtung = 0;        // of the paragraph that the line is part of: 1 from the right, -1 from the left

  struct Lage {
    PdfPunkt anfang;   // where the line begins
    double enger = 1;  // factor along the line
  };
  Lage lage(double breite) const;
  std::string gemalt() const;                           // the text, read the way its paragraph is
  std::vector<Linienzug> striche(double breite) const;  // below and through the text
  double strichBreite() const { return 0.06 * groesse > 0.5 ? 0.06 * groesse : 0.5; }
};

std::vector<SatzZeile> gesetzterText(const Anmerkung& a);
void absatzweiseRichten(std::vector<SatzZeile>& zeilen,
                        const std::string& text);  // the text that they are the lines of

Farbe gedeckt(const Anmerkung& a, Farbe farbe);  // this colour with the annotation's opacity, if its kind has one

}  // namespace ostrel

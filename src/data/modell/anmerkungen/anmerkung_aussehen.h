// The ready-made styles for shapes, and the choice of frames. What an annotation's kind cannot have stays as it is.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

struct FormStil {
  std::string_view schluessel, name;  // `name` is for `tr`
  Farbe farbe, fuellfarbe;
  bool gefuellt;
};
extern const std::array<FormStil, 11> formStile;
AnmerkungPtr mitFormStil(const Anmerkung& a, const FormStil& s);

// Frames by a key: "S" solid, "C1" and "C2" clouds, "D:4.0 3.0" a dash pattern.
struct RahmenWahl {
  std::string schluessel, text;  // translated
};
std::vector<RahmenWahl> rahmenAuswahl(const Anmerkung& a);
std::string rahmenWert(const Anmerkung& a);
AnmerkungPtr mitRahmen(const Anmerkung& a, std::string_view schluessel);
std::vector<double> musterAus(std::string_view schluessel);  // of a dash key; empty for all others

}  // namespace ostrel

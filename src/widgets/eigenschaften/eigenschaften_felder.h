// The text fields of the properties panel: what stands in each for an annotation, and what a typed text changes.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/seiten/seiten_sicht.h"

namespace ostrel {

using AnmerkungsAenderung = std::function<AnmerkungPtr(const Anmerkung&)>;

inline constexpr const char* EIGENSCHAFTEN_FELDER[] = {
    "autor",       "betreff", "text",        "farbe", "fuellfarbe", "breite", "schrift", "massstab", "linienfaktor",
    "eckenradius", "einheit", "bezeichnung", "x",     "y",          "b",      "h",       "drehen"};

// `einheit`: points in one unit of its page.
std::string feldText(std::string_view feld, const Anmerkung& a, const SeitenSicht& sicht, double einheit = 1);

struct FeldAenderung {
  AnmerkungsAenderung aendern;
  bool auchGesperrte = false, nurErste = false;
  double drehung = 0;  // degrees: they turn as one thing, in place of `aendern`
};
// `a` is the annotation that the field was filled from. Nothing for a text that cannot be read or is out of range, and
// for one that says what is there already.
std::optional<FeldAenderung> feldAenderung(std::string_view feld, const std::string& text, const Anmerkung& a,
                                           const SeitenSicht& sicht, double einheit = 1);

// What is wrong with a typed number; empty: nothing, or the field takes texts.
std::string feldFehler(std::string_view feld, const std::string& text);

std::string hexVon(Farbe farbe);                  // "#D32F2F"
AnmerkungsAenderung mitLinienfarbe(Farbe farbe);  // each keeps its own opacity

}  // namespace ostrel

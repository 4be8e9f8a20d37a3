// Where the text of a form field stands: while it is typed, painted and in the saved file. From the field's top edge
// down to the baseline, all in the same unit.
#pragma once

namespace ostrel {

// Capital letters stand in the middle.
constexpr double grundlinieEinzeilig(double feldhoehe, double groesse) { return feldhoehe / 2 + 0.35 * groesse; }
// The first line has room for the dots of an "Ä"; the next ones follow as closely as the font is high.
constexpr double grundlinieMehrzeilig(double rand, double groesse) { return rand + 0.95 * groesse; }
constexpr double FELDTEXT_RAND = 2;      // points
constexpr double FELDTEXT_KLEINSTE = 4;  // automatic size goes down to this font size
// Several lines of automatic size take the first of these that lets them all in.
constexpr double FELDTEXT_GROESSEN[] = {12, 10, 9, 8, 6, 4};

}  // namespace ostrel

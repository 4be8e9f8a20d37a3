// How far apart the letters of a word are set: certificates and headings have spaced ones.
#pragma once
#include <string_view>
#include <vector>

namespace ostrel {

// Of the gaps between letters, in font sizes; 0: they stand as usual, as nearly always.
double sperrung(const std::vector<double>& luecken);
// Digits of which some touch and others stand far apart are the numbers of narrow columns: "4 5 9 180".
bool einzelneZahlen(const std::vector<double>& luecken);
// A gap that is wider than this parts two words. Where some have blanks of their own, others have to be wider.
double wortgrenze(const std::vector<double>& luecken, bool mitLeerzeichen);
// Which of these letters are dots up to a page number: they stand apart, and tell nothing of the letters before them.
std::vector<bool> fuehrungspunkte(std::u32string_view letter);
// How far apart the letters are that stand one by one in the boxes of a form, by their middles; 0: they do not. Narrow
// ones have wide gaps there.
double kaestchen(const std::vector<double>& mitten, double groesse);

}  // namespace ostrel

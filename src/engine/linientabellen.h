// Tables whose cells are drawn: their rules say which text stands in which cell, however it is broken or centred there.
#pragma once
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {

struct Buchstabe;
struct Inhaltsstrom;

// Tells the letters in such tables their cells, behind those in `zellen`. Letters that have one keep it.
void linienzellenZuordnen(const Inhaltsstrom& seite, std::vector<Buchstabe>& buchstaben,
                          std::vector<Dateizelle>& zellen);

// Where the cells of these tables are, each with the row in which it stands, whether something is written there or not;
// also those of tables in which nothing is printed at all, as in a seating plan: their labels may stand beside them.
// Other boxes, as those of a form, come last, and are in no row.
struct Linienfeld {
  PdfRechteck zelle, reihe{};
  bool inLeerer = false;
};
std::vector<Linienfeld> linienfelder(const Inhaltsstrom& seite, const std::vector<Buchstabe>& buchstaben);

// Small squares and circles that are drawn apart from others: boxes to tick.
std::vector<PdfRechteck> ankreuzkaesten(const Inhaltsstrom& seite);

}  // namespace ostrel

/*
 * Breaks a table of contents into sheets: each line gets a sheet number and a position, in one
 * pass from top to bottom.
 */
#include "data/modell/lesezeichen/inhaltsseiten.h"

#include <algorithm>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr double ERSTE_ZEILE = 95.6, EINZUG = 14;  // below the heading; for each level
constexpr int TIEFSTE = 6;

std::string einzeilig(std::string_view text) { return verbunden(woerter(text), " "); }

}  // namespace

Verzeichnis verzeichnisSetzen(const std::vector<LesezeichenZeile>& zeilen, double seitenhoehe) {
  Verzeichnis v;
  double y = ERSTE_ZEILE;
  for (const LesezeichenZeile& z : zeilen) {
    // The first sheet may stay empty: with a height of 60, three lines end up on four sheets.
    if (y + v.zeilenhoehe > seitenhoehe - VERZEICHNIS_RAND && y > VERZEICHNIS_RAND) {
      ++v.blaetter;
      y = VERZEICHNIS_RAND;
    }
    v.eintraege.push_back({v.blaetter - 1, z.tiefe == 0, z.seite, einzeilig(z.titel),
                           std::min(z.tiefe, TIEFSTE) * EINZUG + VERZEICHNIS_RAND, y});
    y += v.zeilenhoehe;
  }
  return v;
}

}  // namespace ostrel

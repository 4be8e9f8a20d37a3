/*
 * Places the pages of a document in document space, either one below another or in rows of two
 * around a common binding line. paaren settles which pages share a row; seitenAnordnen then
 * measures the columns and sets the rows from top to bottom.
 */
#include "betrachter/seitenlayout.h"

#include <algorithm>

namespace ostrel {
namespace {

constexpr double RAND = 8, ZEILENABSTAND = 8, HALBER_BUND = 4;

struct Zeile {
  int links = -1, rechts = -1;  // pages; −1: none
};

// Five pages give (0, 1), (2, 3), (4, -1); with a cover (-1, 0), (1, 2), (3, 4).
std::vector<Zeile> paaren(int anzahl, SeitenLayout layout) {
  std::vector<Zeile> zeilen;
  int i = 0;
  if (layout == SeitenLayout::doppeltDeckblatt && anzahl > 0) zeilen.push_back({-1, i++});
  for (; i < anzahl; i += 2) zeilen.push_back({i, i + 1 < anzahl ? i + 1 : -1});
  return zeilen;
}

SeitenAnordnung untereinander(const std::vector<Seitengroesse>& seiten) {
  SeitenAnordnung a;
  double breiteste = 0, y = RAND;
  for (const auto& s : seiten) breiteste = std::max(breiteste, s.breite);
  for (const auto& s : seiten) {
    a.seiten.push_back({RAND + (breiteste - s.breite) / 2, y, s.breite, s.hoehe});
    y += s.hoehe + ZEILENABSTAND;
  }
  a.breite = breiteste + 2 * RAND;
  // Holds the gap after the last page, which serves as the lower margin.
  a.hoehe = y;
  return a;
}

}  // namespace

SeitenAnordnung seitenAnordnen(const std::vector<Seitengroesse>& seiten, SeitenLayout layout) {
  if (layout == SeitenLayout::einzeln) return untereinander(seiten);
  const auto zeilen = paaren(int(seiten.size()), layout);
  const auto groesse = [&](int i) { return i < 0 ? Seitengroesse{} : seiten[i]; };
  double links = 0, rechts = 0;
  for (const Zeile& z : zeilen) {
    links = std::max(links, groesse(z.links).breite);
    rechts = std::max(rechts, groesse(z.rechts).breite);
  }
  SeitenAnordnung a;
  a.seiten.resize(seiten.size());
  // The widest left page fixes the binding for all rows: 600 wide puts it at 8 + 600 + 4 = 612.
  const double mitte = RAND + links + HALBER_BUND;
  double y = RAND;
  for (const Zeile& z : zeilen) {
    const double hoehe = std::max(groesse(z.links).hoehe, groesse(z.rechts).hoehe);
    const auto platz = [&](int i, double x) {
      // The lower page is centred: 600 high in a row of 800 begins 100 down.
      if (i >= 0) a.seiten[i] = {x, y + (hoehe - seiten[i].hoehe) / 2, seiten[i].breite, seiten[i].hoehe};
    };
    platz(z.links, mitte - HALBER_BUND - groesse(z.links).breite);
    platz(z.rechts, mitte + HALBER_BUND);
    y += hoehe + ZEILENABSTAND;
  }
  a.breite = links + rechts + 2 * (RAND + HALBER_BUND);
  a.hoehe = y;
  return a;
}

}  // namespace ostrel

/*
 * Collects how far texts reach, sorts them into rows, and asks the rows around a line whether
 * white runs through a range between two places. The rows are built only when a question comes,
 * and thrown away with each new text. A question turns the texts and gaps of the near rows into
 * borders along the range and sweeps over these from left to right, counting how many rows have
 * text and how many have white there. These counts give yes, no or nothing.
 */
#include "data/seiteninhalt/text/reihenweiss.h"

#include <algorithm>
#include <cmath>
#include <functional>

#include "data/seiteninhalt/text/aufbaumasse.h"

namespace ostrel {

using namespace mass;

void Reihenweiss::dazu(double grundlinie, double groesse, double von, double bis) {
  _texte.push_back({grundlinie, groesse, von, bis});
  _reihen.clear();
}

void Reihenweiss::ordnen() const {
  if (!_reihen.empty()) return;
  std::vector<Text> alle = _texte;
  std::ranges::stable_sort(alle, std::greater(), &Text::y);
  for (const Text& t : alle) {
    // Measured from the first and highest text of the row, so that a row cannot drift down text by
    // text.
    if (_reihen.empty() || _reihen.back().y - t.y > REIHE * t.groesse) _reihen.push_back({t.y});
    _reihen.back().texte.emplace_back(t.von, t.bis);
  }
  for (Reihe& r : _reihen) {
    std::ranges::sort(r.texte);
    // The furthest end so far: 0 to 50, 10 to 20 and 60 to 80 give 50, 50, 80. It never falls, as
    // the binary search needs, and no gap is seen inside a longer text.
    for (const auto& [von, bis] : r.texte) r.enden.push_back(r.enden.empty() ? bis : std::max(r.enden.back(), bis));
  }
}

std::optional<bool> Reihenweiss::durchgehend(double grundlinie, double groesse, double von, double bis,
                                             double breite) const {
  constexpr double HOECHSTE = 5;  // font sizes, of a row
  return durchgehend(grundlinie, groesse, von, bis, breite, HOECHSTE);
}

bool Reihenweiss::zwischenSpalten(double grundlinie, double groesse, double von, double bis, double breite) const {
  constexpr double ZEILE = 1.8;  // font sizes to the next one
  // When the nearest lines tell nothing, that does not count against it; only their clear no does.
  return durchgehend(grundlinie, groesse, von, bis, breite) == true &&
         durchgehend(grundlinie, groesse, von, bis, breite, ZEILE) != false;
}

std::optional<bool> Reihenweiss::durchgehend(double grundlinie, double groesse, double von, double bis, double breite,
                                             double hoechste) const {
  constexpr int NAHE = 8;                   // rows up and down
  constexpr int FAST_ALLE = 3, ZEUGEN = 3;  // for each that is not white; of wide white
  ordnen();
  bis = std::max(von, bis);
  const double kante = LETTERRAND * groesse;
  struct Grenze {
    double x = 0;
    bool ende = false;
    int volle = 0, weisse = 0;  // rows that have text or white from there on
  };
  std::vector<Grenze> grenzen{{von, false}, {bis, true}};
  const auto dazu = [&](double a, double b, bool voll) {
    if (a > b || a > bis || b < von) return;
    grenzen.push_back({std::max(a, von), false, voll, !voll});
    grenzen.push_back({std::min(b, bis), true, voll, !voll});
  };
  const auto hier = std::ranges::lower_bound(_reihen, -grundlinie, {}, [](const Reihe& r) { return -r.y; });
  for (const int schritt : {-1, 1}) {
    double y = grundlinie;
    int reihen = 0;
    for (auto r = hier; reihen < NAHE && (schritt > 0 ? r != _reihen.end() : r != _reihen.begin());) {
      if (schritt < 0) --r;
      const Reihe& andere = *r;
      if (schritt > 0) ++r;
      if (std::fabs(andere.y - grundlinie) < NAECHSTE * groesse) continue;
      // From row to row, not from the line itself: a chain of close rows may lead far away.
      if (std::fabs(andere.y - y) > hoechste * groesse) break;
      y = andere.y;
      ++reihen;
      // Before the first text and behind the last one a row tells nothing.
      const auto erster = std::ranges::lower_bound(andere.enden, von - kante);
      for (size_t i = size_t(erster - andere.enden.begin()); i < andere.texte.size(); ++i) {
        const auto& [a, b] = andere.texte[i];
        dazu(a + kante, b - kante, true);
        const double ende = i > 0 ? andere.enden[i - 1] : 1e9;
        // With an edge of 1, texts at 0 to 50 and 60 to 100 give text at 1 to 49 and 61 to 99, and
        // white at 49 to 61.
        if (a - ende >= breite && a > ende - 2 * kante) dazu(ende - kante, a + kante, false);
        if (a - kante > bis) break;
      }
    }
  }
  // Starts come before ends at the same place, so that a range with von equal to bis is counted,
  // too.
  std::ranges::sort(grenzen, {}, [](const Grenze& g) { return std::pair(g.x, g.ende); });
  bool bedeckt = true;
  int volle = 0, weisse = 0;
  for (size_t i = 0; i + 1 < grenzen.size(); ++i) {
    const Grenze &g = grenzen[i], &danach = grenzen[i + 1];
    volle += g.ende ? -g.volle : g.volle;
    weisse += g.ende ? -g.weisse : g.weisse;
    if (danach.x == g.x && danach.ende == g.ende) continue;
    // Against 2 rows with text it takes 6 white ones.
    if (weisse >= (breite > 0 ? ZEUGEN : 1) && weisse >= FAST_ALLE * volle) return true;
    bedeckt = bedeckt && volle > 0 && volle >= weisse;
  }
  return bedeckt ? std::optional(false) : std::nullopt;
}

}  // namespace ostrel

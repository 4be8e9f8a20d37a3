#include "engine/zellenlage.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>

namespace ostrel {
namespace {

constexpr double GENAUSO = 1.05;  // times as far

enum class Lage { oben, mitte, unten };  // of a cell's lines beside the values of its row

class Zellensuche {
 public:
  explicit Zellensuche(const Tabellenspalten& tabelle) : _t(tabelle) {
    std::vector<double> schritte;
    double engster = KEINER;
    for (const auto& spalte : _t.spalten)
      for (size_t i = 1; i < spalte.size(); ++i) {
        if (spalte[i].hoehe >= _t.reihen.front() || spalte[i - 1].hoehe <= _t.reihen.back()) continue;
        schritte.push_back(spalte[i - 1].hoehe - spalte[i].hoehe);
        if (!(reiheBei(spalte[i - 1]) && reiheBei(spalte[i]))) engster = std::min(engster, schritte.back());
      }
    // Rows can be closer than the lines of their cells: where there are nearly equal steps, nobody can tell.
    constexpr double AEHNLICH = 1.2;  // times as far
    if (std::ranges::none_of(schritte, [&](double d) { return d > GENAUSO * engster && d < AEHNLICH * engster; }))
      _abstand = engster;
  }

  std::vector<std::vector<Spaltenzelle>> zellen() const {
    if (_abstand == KEINER) return {};
    std::vector<std::vector<Spaltenzelle>> aus;
    double beste = std::numeric_limits<double>::max();
    for (const Lage lage : {Lage::oben, Lage::mitte, Lage::unten}) {
      double kosten = 0;
      std::vector<std::vector<Spaltenzelle>> hier;
      for (const auto& spalte : _t.spalten) hier.push_back(aufteilen(spalte, lage, kosten));
      if (kosten < beste) beste = kosten, aus = std::move(hier);
    }
    return eindeutig(aus) ? aus : std::vector<std::vector<Spaltenzelle>>();
  }

 private:
  static constexpr double KEINER = std::numeric_limits<double>::max();

  std::optional<double> reiheBei(const Spaltenzeile& z) const { return reiheBei(z.hoehe, z.groesse); }
  std::optional<double> reiheBei(double hoehe, double groesse) const {
    constexpr double GLEICH = 0.25;  // of the highest letter
    const auto r = std::ranges::lower_bound(_t.reihen, hoehe + GLEICH * groesse, std::greater());
    return r != _t.reihen.end() && *r > hoehe - GLEICH * groesse ? std::optional(*r) : std::nullopt;
  }

  // Two lines of a cell stand as far apart as in all others.
  bool gehtWeiter(const Spaltenzeile& oben, const Spaltenzeile& unten) const {
    return oben.hoehe - unten.hoehe < GENAUSO * _abstand;
  }

  // The lines that stand in the rows, below their headings.
  std::pair<size_t, size_t> inReihen(const std::vector<Spaltenzeile>& spalte) const {
    size_t von = 0, bis = spalte.size();
    while (von < bis && spalte[von].hoehe > _t.reihen.front() && !reiheBei(spalte[von])) ++von;
    while (bis > von && spalte[bis - 1].hoehe < _t.reihen.back() && !reiheBei(spalte[bis - 1])) --bis;
    if (von == bis) return {von, bis};
    while (von > 0 && gehtWeiter(spalte[von - 1], spalte[von]) &&
           spalte[von - 1].hoehe < _t.kopf - spalte[von - 1].groesse / 2)
      --von;
    while (bis < spalte.size() && gehtWeiter(spalte[bis - 1], spalte[bis])) ++bis;
    return {von, bis};
  }

  // The lowest cells that these lines can form, each beside the values of its row; as few as can be stand alone.
  std::vector<Spaltenzelle> aufteilen(const std::vector<Spaltenzeile>& spalte, Lage lage, double& kosten) const {
    constexpr size_t MEISTE = 12;   // lines of a cell
    constexpr double ALLEIN = 1e4;  // points
    struct Teilung {                // up to a line: what it costs, and the last cell
      double kosten = KEINER;
      Spaltenzelle zelle{};
    };
    const auto [von, bis] = inReihen(spalte);
    std::vector<Teilung> beste(bis - von + 1);
    beste[0].kosten = 0;
    for (size_t ende = von + 1; ende <= bis; ++ende)
      for (size_t k = ende; k-- > von && ende - k <= MEISTE;) {
        const Spaltenzeile &erste = spalte[k], &letzte = spalte[ende - 1];
        if (k + 1 < ende && !(untereinander(erste, spalte[k + 1]) && gehtWeiter(erste, spalte[k + 1]))) break;
        const double hoehe = lage == Lage::oben    ? erste.hoehe
                             : lage == Lage::unten ? letzte.hoehe
                                                   : (erste.hoehe + letzte.hoehe) / 2;
        const auto reihe = reiheBei(hoehe, erste.groesse);
        if (!reihe && k + 1 < ende) continue;
        const double hier = beste[k - von].kosten + (reihe ? erste.hoehe - letzte.hoehe : ALLEIN);
        if (hier < beste[ende - von].kosten) beste[ende - von] = {hier, {k, ende, reihe.value_or(hoehe), !reihe}};
      }
    kosten += beste.back().kosten;
    std::vector<Spaltenzelle> aus;
    for (size_t ende = bis; ende > von; ende = aus.back().von) aus.push_back(beste[ende - von].zelle);
    std::ranges::reverse(aus);
    return aus;
  }

  // Whether rows stand further apart than the lines of their cells: else headings among them look like these.
  bool eindeutig(const std::vector<std::vector<Spaltenzelle>>& zellen) const {
    constexpr size_t SELTEN = 4;  // one in so many
    size_t alle = 0, einsame = 0, mehrzeilige = 0;
    for (size_t s = 0; s < zellen.size(); ++s)
      for (size_t i = 0; i < zellen[s].size(); ++i) {
        const Spaltenzelle& z = zellen[s][i];
        ++alle, einsame += z.allein, mehrzeilige += z.bis - z.von > 1;
        if (i > 0 && !z.allein && !zellen[s][i - 1].allein &&
            gehtWeiter(_t.spalten[s][z.von - 1], _t.spalten[s][z.von]))
          return false;
      }
    return mehrzeilige > 0 && SELTEN * einsame <= alle;
  }

  const Tabellenspalten& _t;
  double _abstand = KEINER;  // of two lines of a cell
};

}  // namespace

bool untereinander(const Spaltenzeile& a, const Spaltenzeile& b) {
  constexpr double BUENDIG = 2;  // points
  const double weit = std::fabs(a.hoehe - b.hoehe) / std::max(a.groesse, b.groesse);
  return weit > 0.8 && weit < 2.2 &&
         (std::fabs(a.links - b.links) < BUENDIG || std::fabs(a.rechts - b.rechts) < BUENDIG ||
          std::fabs(a.links + a.rechts - b.links - b.rechts) < 2 * BUENDIG);
}

std::vector<std::vector<Spaltenzelle>> zellenNachLage(Tabellenspalten tabelle) {
  if (tabelle.reihen.empty()) return {};
  std::ranges::sort(tabelle.reihen, std::greater());
  return Zellensuche(tabelle).zellen();
}

}  // namespace ostrel

#include "data/seiteninhalt/text/blattzellen.h"

#include <algorithm>
#include <cmath>

#include "data/seiteninhalt/text/aufbaumasse.h"

namespace ostrel {

namespace {

using namespace mass;

constexpr double GENAU = 0.05;  // font sizes off the place that all cells of a row have

enum class Lage { unten, mitte, oben };

struct Zelle {
  std::vector<int> zeilen{};
  PdfRechteck box{};
  double oben = 0, unten = 0;  // the first and the last baseline

  double ort(Lage lage) const { return lage == Lage::unten ? unten : lage == Lage::oben ? oben : (oben + unten) / 2; }
};

struct Reihe {
  std::vector<Zelle> zellen{};  // from left to right
  double oben = -1e9, unten = 1e9;
  bool ganz = true;                               // none stands above another
  bool freiDarueber = true, freiDarunter = true;  // with more white above and below than between lines

  // Where all cells have several lines, these can be rows that stand as close.
  bool fraglich() const {
    return std::ranges::none_of(zellen, [](const Zelle& z) { return z.zeilen.size() == 1; });
  }
  // Cells beside others of more lines tell how all of them stand. Where the lines of a page are as far apart as its
  // rows, only what is half a line higher does.
  int zeugen(Lage lage) const {
    if (fraglich()) return 0;
    size_t meiste = 0;
    for (const Zelle& z : zellen) meiste = std::max(meiste, z.zeilen.size());
    const auto kuerzere = std::ranges::count_if(zellen, [&](const Zelle& z) {
      const size_t mehr = meiste - z.zeilen.size();
      return lage == Lage::mitte ? mehr % 2 == 1 : mehr > 0;
    });
    return lage == Lage::mitte ? int(kuerzere) : int(kuerzere > 0 && freiDarueber && freiDarunter);
  }
};

bool untereinander(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.rechts, b.rechts) > std::max(a.links, b.links);
}

class Blatt {
 public:
  explicit Blatt(const std::vector<Satzzeile>& zeilen) : _zeilen(zeilen), _aus(zeilen.size()) {
    std::vector<double> groessen;
    for (const Satzzeile& z : zeilen) groessen.push_back(z.groesse);
    const auto mitte = groessen.begin() + long(groessen.size() / 2);
    std::ranges::nth_element(groessen, mitte);
    _em = *mitte;
  }

  std::vector<Blattzelle> lesen() {
    constexpr double WEITESTE = 1.5;  // times as far as the next line: labels and products stand further apart
    for (const double schritt : schritte())
      for (const Lage lage : {Lage::unten, Lage::mitte, Lage::oben}) {
        std::vector<Reihe> tabelle;
        for (Reihe& r : reihen(geteilt(zellen(schritt), lage), lage)) {
          const double weg = tabelle.empty() ? 1e9 : tabelle.back().unten - r.oben;
          const bool folgt = weg > schritt - MEHR_WEISS;
          if (!folgt || !r.ganz || weg > WEITESTE * schritt) {
            if (!folgt) tabelle.pop_back();
            eintragen(std::exchange(tabelle, {}), lage);
          }
          if (!folgt || !r.ganz) continue;
          r.freiDarueber = weg > schritt + MEHR_WEISS;
          if (!r.freiDarueber && !tabelle.empty()) tabelle.back().freiDarunter = false;
          tabelle.push_back(std::move(r));
        }
        eintragen(tabelle, lage);
      }
    return std::move(_aus);
  }

 private:
  bool gleichGross(const Satzzeile& z) const { return std::fabs(z.groesse - _em) < GLEICH * _em; }

  // From line to line in a cell, if there are cells of several lines: no two rows are as close.
  std::vector<double> schritte() const {
    constexpr double ENG = 1.6;  // font sizes
    constexpr size_t MEISTE = 3;
    std::vector<double> alle;
    for (size_t i = 0; i < _zeilen.size(); ++i)
      for (size_t k = i + 1; k < _zeilen.size(); ++k) {
        const double weg = _zeilen[i].grundlinie - _zeilen[k].grundlinie;
        if (weg > ENG * _em) break;
        if (weg < ENGSTE * _em || !gleichGross(_zeilen[i]) || !gleichGross(_zeilen[k]) ||
            !untereinander(_zeilen[i].box, _zeilen[k].box))
          continue;
        alle.push_back(weg);
        break;
      }
    std::ranges::sort(alle);
    std::vector<double> aus;
    for (const double weg : alle)
      if (aus.size() < MEISTE && (aus.empty() || weg > aus.back() + MEHR_WEISS)) aus.push_back(weg);
    return aus;
  }

  std::vector<Zelle> zellen(double schritt) const {
    constexpr double HOECHSTE = 20;  // lines
    std::vector<Zelle> aus;
    for (size_t i = 0; i < _zeilen.size(); ++i) {
      const Satzzeile& z = _zeilen[i];
      if (_aus[i].reihe) continue;
      Zelle* zelle = nullptr;
      for (size_t k = aus.size(); k-- > 0 && !zelle;) {
        if (aus[k].oben - z.grundlinie > HOECHSTE * schritt) break;
        const Satzzeile& davor = _zeilen[size_t(aus[k].zeilen.back())];
        const double weg = aus[k].unten - z.grundlinie;
        if (std::fabs(weg - schritt) < MEHR_WEISS && gleichGross(z) && gleichGross(davor) &&
            untereinander(davor.box, z.box))
          zelle = &aus[k];
      }
      if (!zelle) zelle = &aus.emplace_back(Zelle{{}, z.box, z.grundlinie});
      zelle->zeilen.push_back(int(i));
      zelle->box = zelle->box.vereint(z.box);
      zelle->unten = z.grundlinie;
    }
    return aus;
  }

  // Rounding can leave no more white between two cells than between their lines. But each has its first or last line or
  // its middle where those of one line stand beside it.
  std::vector<Zelle> geteilt(const std::vector<Zelle>& zellen, Lage lage) const {
    std::vector<double> orte;  // from the lowest to the highest
    for (const Zelle& z : zellen)
      if (z.zeilen.size() == 1) orte.push_back(z.oben);
    std::ranges::sort(orte);
    const auto einzeilig = [&](double ort) {
      const auto o = std::ranges::lower_bound(orte, ort - GENAU * _em);
      return o != orte.end() && *o < ort + GENAU * _em;
    };
    std::vector<Zelle> aus;
    for (const Zelle& z : zellen) {
      const auto y = [&](size_t i) { return _zeilen[size_t(z.zeilen[i])].grundlinie; };
      for (size_t von = 0, bis = 0; von < z.zeilen.size(); von = bis) {
        const auto endet = [&](size_t i) {  // before this line
          return einzeilig(lage == Lage::mitte ? (y(von) + y(i - 1)) / 2 : y(lage == Lage::oben ? i : i - 1));
        };
        for (bis = von + 1; bis < z.zeilen.size() && !endet(bis);) ++bis;
        Zelle& teil = aus.emplace_back(Zelle{{}, _zeilen[size_t(z.zeilen[von])].box, y(von), y(bis - 1)});
        teil.zeilen.assign(z.zeilen.begin() + long(von), z.zeilen.begin() + long(bis));
        for (const int i : teil.zeilen) teil.box = teil.box.vereint(_zeilen[size_t(i)].box);
      }
    }
    return aus;
  }

  std::vector<Reihe> reihen(std::vector<Zelle> zellen, Lage lage) const {
    std::ranges::stable_sort(zellen, {}, [&](const Zelle& z) { return -z.ort(lage); });
    std::vector<Reihe> aus;
    double ort = 1e9;
    for (Zelle& z : zellen) {
      if (ort - z.ort(lage) > GENAU * _em) aus.emplace_back();
      ort = z.ort(lage);
      Reihe& r = aus.back();
      r.oben = std::max(r.oben, z.oben);
      r.unten = std::min(r.unten, z.unten);
      r.zellen.push_back(std::move(z));
    }
    for (Reihe& r : aus) {
      std::ranges::sort(r.zellen, {}, [](const Zelle& z) { return z.box.links; });
      r.ganz = std::ranges::adjacent_find(r.zellen, [](const Zelle& a, const Zelle& b) {
                 return untereinander(a.box, b.box);
               }) == r.zellen.end();
    }
    return aus;
  }

  void eintragen(std::vector<Reihe> tabelle, Lage lage) {
    constexpr size_t SPALTEN = 3;
    constexpr int VOLLE = 3, ZEUGEN = 2;  // rows; rows, or cells half a line higher
    const auto breite = [](const Reihe& r) { return r.zellen.size(); };
    while (!tabelle.empty() && breite(tabelle.back()) == 1) tabelle.pop_back();  // the text below
    tabelle.erase(tabelle.begin(), std::ranges::find_if(tabelle, [&](const Reihe& r) { return breite(r) > 1; }));
    int zeugen = 0;
    for (const Reihe& r : tabelle) zeugen += r.zeugen(lage);
    if (zeugen < ZEUGEN || std::ranges::count_if(tabelle, [&](const Reihe& r) { return breite(r) >= SPALTEN; }) < VOLLE)
      return;
    const std::vector<Zelle>& spalten = std::ranges::max_element(tabelle, {}, breite)->zellen;
    const auto spalte = [&](const Zelle& z) {
      const auto neben = [&](const Zelle& s) {
        return std::max(s.box.links, z.box.links) - std::min(s.box.rechts, z.box.rechts);
      };
      return int(std::ranges::min_element(spalten, {}, neben) - spalten.begin()) + 1;
    };
    for (const Reihe& r : tabelle) {
      if (r.fraglich()) continue;
      ++_reihen;
      for (const Zelle& z : r.zellen) {
        ++_nummer;
        for (const int i : z.zeilen) _aus[size_t(i)] = {_nummer, _reihen, spalte(z)};
      }
    }
  }

  const std::vector<Satzzeile>& _zeilen;
  std::vector<Blattzelle> _aus;
  double _em = 0;
  int _reihen = 0, _nummer = 0;
};

}  // namespace

std::vector<Blattzelle> blattzellen(const std::vector<Satzzeile>& zeilen) {
  constexpr size_t MEISTE = 1000;  // a plan has more
  if (zeilen.empty() || zeilen.size() > MEISTE) return std::vector<Blattzelle>(zeilen.size());
  return Blatt(zeilen).lesen();
}

}  // namespace ostrel

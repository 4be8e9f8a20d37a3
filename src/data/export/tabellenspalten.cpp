#include "data/export/tabellenspalten.h"

#include <algorithm>
#include <set>
#include <span>

namespace ostrel {
namespace {

constexpr double NAHE = 1.5;  // points
constexpr auto ANFANG = &std::pair<double, double>::second;

bool einesZwischen(const std::vector<double>& orte, double von, double bis) {
  const auto ort = std::ranges::lower_bound(orte, von);
  return ort != orte.end() && *ort <= bis;
}

// Those at which another one follows closely.
std::vector<double> mehrfache(std::vector<double> orte) {
  std::ranges::sort(orte);
  std::vector<double> aus;
  for (size_t i = 1; i < orte.size(); ++i)
    if (orte[i] - orte[i - 1] < 1) aus.push_back(orte[i]);
  return aus;
}

template <class F>
void jeZeile(const std::vector<Fuge>& fugen, F&& tun) {
  for (auto von = fugen.begin(); von != fugen.end();) {
    const auto bis = std::find_if(von, fugen.end(), [&](const Fuge& f) { return f.zeile != von->zeile; });
    tun(std::span(von, bis));
    von = bis;
  }
}

// Cells may meet here: no blank stands between them.
bool weit(const Fuge& f) { return !f.leerzeichen && f.weite() > f.groesse; }

// A line of running text that was stretched to the width of its column.
bool gesperrt(std::span<const Fuge> zeile) {
  const auto [enge, weite] = std::ranges::minmax(zeile, {}, &Fuge::weite);
  return zeile.size() > 1 && weite.weite() - enge.weite() < 0.1 * weite.groesse;
}

}  // namespace

Tabellenspalten::Tabellenspalten(std::vector<Textlage> texte, const std::vector<Fuge>& fugen) {
  nebeneinander(std::move(texte), fugen);
  enge(fugen);
  ueberschriften(fugen);
}

bool Tabellenspalten::vielleichtZwischen(double von, double bis) const {
  const auto eng = std::ranges::lower_bound(_enge, von, {}, ANFANG);
  return einesZwischen(_anfaenge, von, bis) || einesZwischen(_enden, von, bis) ||
         (eng != _enge.end() && eng->second < bis);
}

bool Tabellenspalten::trennen(const Fuge& f) const {
  if (f.weite() > f.groesse && (einesZwischen(_anfaenge, f.anfang - NAHE, f.anfang + NAHE) ||
                                (!f.leerzeichen && einesZwischen(_enden, f.ende - NAHE, f.ende + NAHE))))
    return true;
  if (!f.getrennt || f.leerzeichen) return false;
  for (auto e = std::ranges::lower_bound(_enge, f.anfang - 1, {}, ANFANG); e != _enge.end() && e->second < f.anfang + 1;
       ++e)
    if (f.ende < e->first + 1) return true;
  return false;
}

// Where texts of at least two rows begin and end that stand beside another one, or words far from each other.
void Tabellenspalten::nebeneinander(std::vector<Textlage> texte, const std::vector<Fuge>& fugen) {
  std::ranges::sort(texte);
  std::vector<double> anfaenge, enden;
  for (size_t i = 1; i < texte.size(); ++i)
    if (texte[i].grundlinie == texte[i - 1].grundlinie) {
      anfaenge.push_back(texte[i].von);
      enden.push_back(texte[i - 1].bis);
    }
  jeZeile(fugen, [&](std::span<const Fuge> zeile) {
    if (gesperrt(zeile)) return;
    for (const Fuge& f : zeile)
      if (weit(f)) {
        anfaenge.push_back(f.anfang);
        enden.push_back(f.ende);
      }
  });
  _anfaenge = mehrfache(std::move(anfaenge));
  _enden = mehrfache(std::move(enden));
}

// Numbers stand at the right of their cells, and the texts of the next ones follow at once. In running text no words
// meet at the same place line by line, unless they are the same ones.
void Tabellenspalten::enge(std::vector<Fuge> fugen) {
  constexpr size_t mindestens = 4, verschiedene = 3;
  constexpr double gleich = 0.3;
  std::erase_if(fugen, [](const Fuge& f) { return !f.getrennt || f.leerzeichen || f.wort == 0; });
  std::ranges::sort(fugen, {}, &Fuge::anfang);
  for (auto von = fugen.begin(); von != fugen.end();) {
    auto bis = von + 1;
    while (bis != fugen.end() && bis->anfang - (bis - 1)->anfang < gleich) ++bis;
    std::ranges::sort(von, bis, {}, &Fuge::ende);
    for (auto f = von; f != bis;) {
      const auto erste = f++;
      while (f != bis && f->ende - (f - 1)->ende < gleich) ++f;
      std::set<size_t> worte;
      for (auto i = erste; i != f && worte.size() < verschiedene; ++i) worte.insert(i->wort);
      if (size_t(f - erste) >= mindestens && worte.size() == verschiedene)
        _enge.emplace_back(erste->ende, erste->anfang);
    }
    von = bis;
  }
  std::ranges::sort(_enge, {}, ANFANG);
}

// Where one gap of a line lies between columns, those that are as wide do, too: headings do not reach as far as what
// stands below them.
void Tabellenspalten::ueberschriften(const std::vector<Fuge>& fugen) {
  std::vector<double> weitere;
  jeZeile(fugen, [&](std::span<const Fuge> zeile) {
    if (std::ranges::none_of(zeile, [&](const Fuge& f) { return weit(f) && trennen(f); })) return;
    for (const Fuge& f : zeile)
      if (weit(f)) weitere.push_back(f.anfang);
  });
  _anfaenge.insert(_anfaenge.end(), weitere.begin(), weitere.end());
  std::ranges::sort(_anfaenge);
}

}  // namespace ostrel

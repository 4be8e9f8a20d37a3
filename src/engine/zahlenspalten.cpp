#include "engine/zahlenspalten.h"

#include <algorithm>
#include <cmath>

namespace ostrel {
namespace {

constexpr double GLEICH = 0.02;  // font sizes: right edges of one column

bool istZiffer(char16_t c) { return c >= u'0' && c <= u'9'; }

struct Zahl {
  std::vector<size_t> orte{};  // its letters
  size_t zeile = 0;
  PdfPunkt richtung{};
  double von = 0, bis = 0, groesse = 0;
  bool anders(const Zahl& z) const { return skalar(richtung, z.richtung) < 0.99; }
};

class Zahlenspalten {
 public:
  Zahlenspalten(std::span<const Buchstabe> b, const std::vector<std::vector<size_t>>& zeilen) : _b(b) {
    for (size_t z = 0; z < zeilen.size(); ++z) lesen(zeilen[z], z);
    for (size_t i = 0; i < _zahlen.size(); ++i)
      if (std::isfinite(_zahlen[i].bis)) _nachEnde.emplace_back(_zahlen[i].bis, i);  // sorting needs numbers
    std::ranges::sort(_nachEnde);
  }

  std::set<size_t> alle() const {
    std::set<size_t> aus;
    for (const Zahl& z : _zahlen)
      for (size_t k = 1; k < z.orte.size(); ++k)
        if (istZiffer(zeichen(z.orte[k - 1])) && zweiZahlen(z, k) && trennt(z, k)) aus.insert(z.orte[k]);
    nachWeiss(aus);
    return aus;
  }

 private:
  struct Luecke {  // in what looks like one number
    double kante = 0;
    size_t zeile = 0, ort = 0;
    bool gruppe = false;  // three digits follow, as behind a thousand
  };

  double weiss(const Zahl& z, size_t k) const {  // before its letter `k`, in font sizes
    return (skalar(_b[z.orte[k]].ursprung, z.richtung) - ende(z.orte[k - 1])) / z.groesse;
  }

  // Within numbers, digits stand as the font has them. Tight columns leave a little more, row by row at one place; so
  // do groups of three digits.
  void nachWeiss(std::set<size_t>& aus) const {
    constexpr double GERUNDET = 0.012, DEUTLICH = 1.5;  // font sizes; times as much as between most others
    constexpr size_t GENUG = 3, GRUPPE = 3;
    std::vector<Luecke> luecken;
    for (const Zahl& z : _zahlen) {
      std::vector<double> alle;
      for (size_t k = 1; k < z.orte.size(); ++k) alle.push_back(std::fabs(weiss(z, k)));
      if (alle.size() < GENUG || !std::ranges::all_of(alle, [](double w) { return std::isfinite(w); })) continue;
      std::ranges::nth_element(alle, alle.begin() + long(alle.size() / 2));
      const double wenigstes = GERUNDET + DEUTLICH * alle[alle.size() / 2];
      for (size_t k = 1; k < z.orte.size(); ++k) {
        if (!istZiffer(zeichen(z.orte[k - 1])) || !zweiZahlen(z, k) || weiss(z, k) < wenigstes) continue;
        size_t bis = k;
        while (bis < z.orte.size() && istZiffer(zeichen(z.orte[bis]))) ++bis;
        luecken.push_back({ende(z.orte[k - 1]), z.zeile, z.orte[k], bis - k == GRUPPE});
      }
    }
    std::ranges::sort(luecken, {}, &Luecke::kante);
    for (auto von = luecken.begin(), bis = von; von != luecken.end(); von = bis) {
      const double gleich = 2 * GLEICH * _b[von->ort].groesse;
      bis = std::find_if(von, luecken.end(), [&](const Luecke& l) { return l.kante - von->kante > gleich; });
      std::set<size_t> zeilen;
      for (auto l = von; l != bis; ++l) zeilen.insert(l->zeile);
      if (zeilen.size() < GENUG || 2 * std::count_if(von, bis, [](const Luecke& l) { return l.gruppe; }) > bis - von)
        continue;
      for (auto l = von; l != bis; ++l) aus.insert(l->ort);
    }
  }

  char16_t zeichen(size_t i) const { return _b[i].text[0]; }
  double ende(size_t i) const { return skalar(_b[i].ursprung, _b[i].richtung) + _b[i].weite; }

  // What stands without white between, as if it were one number.
  void lesen(std::vector<size_t> orte, size_t zeile) {
    constexpr double LUECKE = 0.2;  // font sizes
    const auto x = [&](size_t i) { return skalar(_b[i].ursprung, _b[i].richtung); };
    std::ranges::stable_sort(orte, {}, x);
    bool offen = false;
    for (const size_t i : orte) {
      const Buchstabe& b = _b[i];
      const char16_t c = b.text.size() == 1 ? b.text[0] : u' ';
      if (!istZiffer(c) && c != u',' && c != u'.' && c != u'-') {
        offen = false;
        continue;
      }
      if (!offen || x(i) - _zahlen.back().bis > LUECKE * b.groesse)
        _zahlen.push_back({.zeile = zeile, .richtung = b.richtung, .von = x(i), .groesse = b.groesse});
      offen = true;
      _zahlen.back().orte.push_back(i);
      _zahlen.back().bis = ende(i);
    }
  }

  // No number begins with "03", or with a comma.
  bool zweiZahlen(const Zahl& z, size_t k) const {
    const auto da = [&](size_t i) { return i < z.orte.size() ? zeichen(z.orte[i]) : u' '; };
    const char16_t erste = da(k) == u'-' ? da(k + 1) : da(k);
    const char16_t zweite = da(k) == u'-' ? da(k + 2) : da(k + 1);
    return istZiffer(erste) && (erste != u'0' || !istZiffer(zweite));
  }

  // Each of both is one text of the file, and no single digit: some programs write digit by digit.
  bool eigeneTexte(const Zahl& z, size_t k) const {
    const auto objekt = [&](size_t i) { return i < z.orte.size() ? _b[z.orte[i]].objekt : nullptr; };
    return k > 1 && objekt(k - 1) != objekt(k) && objekt(k - 2) == objekt(k - 1) && objekt(k) == objekt(k + 1);
  }

  // Or a column does in it, and the next one touches that.
  bool endetBis(const Zahl& z, double kante, double gleich) const {
    return z.bis < kante ||
           std::ranges::any_of(z.orte, [&](size_t i) { return std::fabs(ende(i) + gleich - kante) < gleich; });
  }

  // Other rows have a number that ends there, and the next one apart from it. Numbers of one length may be the parts of
  // a telephone.
  bool trennt(const Zahl& z, size_t k) const {
    constexpr size_t WENIGSTE = 2;
    constexpr double WEISS = 0.4;  // font sizes: more than between the groups of a number
    const double kante = ende(z.orte[k - 1]), gleich = GLEICH * z.groesse;
    std::set<size_t> reihen;
    double kuerzeste = 1e9, laengste = 0;
    const auto erste = std::ranges::lower_bound(_nachEnde, kante - gleich, {}, &std::pair<double, size_t>::first);
    for (auto n = erste; n != _nachEnde.end() && n->first < kante + gleich; ++n) {
      const Zahl& a = _zahlen[n->second];
      if (a.zeile == z.zeile || a.anders(z) || n->second + 1 == _zahlen.size()) continue;
      const Zahl& b = _zahlen[n->second + 1];
      if (b.zeile != a.zeile || b.von - a.bis < WEISS * z.groesse || !endetBis(b, z.bis + gleich, gleich)) continue;
      reihen.insert(a.zeile);
      kuerzeste = std::min(kuerzeste, a.bis - a.von);
      laengste = std::max(laengste, a.bis - a.von);
    }
    return reihen.size() >= WENIGSTE && (eigeneTexte(z, k) || laengste - kuerzeste > WEISS * z.groesse);
  }

  std::span<const Buchstabe> _b;
  std::vector<Zahl> _zahlen{};
  std::vector<std::pair<double, size_t>> _nachEnde{};  // right edges
};

}  // namespace

std::set<size_t> beruehrendeSpalten(std::span<const Buchstabe> buchstaben,
                                    const std::vector<std::vector<size_t>>& zeilen) {
  return Zahlenspalten(buchstaben, zeilen).alle();
}

}  // namespace ostrel

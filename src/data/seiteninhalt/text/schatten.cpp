/*
 * Pairs each text piece with the latest earlier one that it repeats at nearly the same place.
 * schattenFinden goes through the pieces once, asks the Raster for a partner among those already
 * entered, and enters the piece itself only afterwards. None is covered twice, so three copies 0,
 * 1 and 2 give the pairs (0, 1) and (1, 2).
 */
#include "data/seiteninhalt/text/schatten.h"

#include <bit>
#include <cmath>
#include <optional>
#include <unordered_map>

#include "data/seiteninhalt/text/verdeckt.h"

namespace ostrel {
namespace {

constexpr double WEIT = 0.15;  // font sizes from one to the other

// Pieces by their place and size. Pages hold thousands, and nearly none has a second one.
class Raster {
 public:
  // The number of heads is a power of two because fach() masks with it: 3 pieces get 8.
  explicit Raster(size_t anzahl) : _kopf(std::bit_ceil(2 * anzahl + 1), -1), _davor(anzahl, -1) {}

  void dazu(size_t i, const Textstueck& s) {
    const double feld = 2 * WEIT * s.groesse;
    int& kopf = _kopf[fach(nummer(s.lage.e / feld), nummer(s.lage.f / feld))];
    _davor[i] = std::exchange(kopf, int(i));
  }

  // The newest one near this piece for which `passt`.
  template <class F>
  std::optional<size_t> neuestes(const Textstueck& s, F&& passt) const {
    const double x = s.lage.e / (2 * WEIT * s.groesse), y = s.lage.f / (2 * WEIT * s.groesse);
    int aus = -1;
    // Half a cell each way is just WEIT: at size 10 cells are 3 wide and this reaches 1.5. Chains
    // run from high to low indices, as dazu() gets them ascending, so each ends at the best one
    // found.
    for (long i = nummer(x - 0.5), n = nummer(x + 0.5); i <= n; ++i)
      for (long j = nummer(y - 0.5), m = nummer(y + 0.5); j <= m; ++j)
        for (int k = _kopf[fach(i, j)]; k > aus; k = _davor[size_t(k)])
          if (passt(size_t(k))) aus = k;
    return aus < 0 ? std::nullopt : std::optional(size_t(aus));
  }

 private:
  // NaN and huge values go to cell 0, since casting them to long would be undefined.
  static long nummer(double n) { return std::fabs(n) < 1e9 ? long(std::floor(n)) : 0; }
  // Distant cells can share a head, so `passt` has to check the place itself.
  size_t fach(long x, long y) const { return (size_t(x) * 73856093 ^ size_t(y) * 19349663) & (_kopf.size() - 1); }

  std::vector<int> _kopf, _davor;
};

// What stands on layers can be shown without the other.
bool inEbene(FPDF_PAGEOBJECT objekt) { return hatMarke(objekt, "OC"); }

bool gleicheGlyphen(const Textstueck& a, const Textstueck& b) {
  const double spiel = 0.02 * a.groesse;
  const FPDF_FONT eine = FPDFTextObj_GetFont(a.objekt), andere = FPDFTextObj_GetFont(b.objekt);
  if (eine == andere)
    return std::fabs(a.kasten.breite() - b.kasten.breite()) < spiel &&
           std::fabs(a.kasten.hoehe() - b.kasten.hoehe()) < spiel;
  return schriftName(eine).empty() && schriftName(andere).empty();  // drawn glyphs: the same ones, blurred
}

}  // namespace

std::vector<std::pair<size_t, size_t>> schattenFinden(const Textstuecke& alle,
                                                      const std::function<std::u32string_view(size_t)>& text) {
  // Holds views only: what `text` returns must stay valid until the end.
  std::unordered_map<size_t, std::u32string_view> geerbt;  // by those without a text of their own
  const auto worte = [&](size_t i) {
    const auto erbe = geerbt.find(i);
    const std::u32string_view t = erbe == geerbt.end() ? text(i) : erbe->second;
    return t.substr(0, t.find_last_not_of(U' ') + 1);
  };
  std::vector<std::pair<size_t, size_t>> aus;
  std::vector<bool> uebermalt(alle.size());
  Raster raster(alle.size());
  for (size_t i = 0; i < alle.size(); ++i) {
    const Textstueck& s = alle[i];
    if (!(s.groesse > 0)) continue;
    const double weit = WEIT * s.groesse;
    const auto darunter = raster.neuestes(s, [&](size_t k) {
      const Textstueck& u = alle[k];
      if (uebermalt[k] || u.richtung != s.richtung || std::fabs(u.groesse - s.groesse) > 0.01 * s.groesse ||
          std::fabs(u.lage.e - s.lage.e) > weit || std::fabs(u.lage.f - s.lage.f) > weit)
        return false;
      const std::u32string_view oben = worte(i), unten = worte(k);
      // One side may lack words, but not both.
      if (oben.empty() ? unten.empty() : !unten.empty() && oben != unten) return false;
      return gleicheGlyphen(u, s) && !inEbene(u.objekt) && !inEbene(s.objekt);
    });
    if (darunter) {
      uebermalt[*darunter] = true;
      // A third copy can then still be compared with the words of the first.
      if (worte(i).empty()) geerbt[i] = worte(*darunter);
      aus.emplace_back(*darunter, i);
    }
    raster.dazu(i, s);
  }
  return aus;
}

}  // namespace ostrel

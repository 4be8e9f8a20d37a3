#include "engine/zellenfolge.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

constexpr size_t KEINE = size_t(-1);

struct Wort {
  size_t von = 0, bis = 0;
  double links = 0, rechts = 0;
  bool zahl = false;
};

struct Zeile {
  size_t von = 0, bis = 0;  // with its break
  double hoehe = 0;         // of the baseline
  double groesse = 0;       // of its highest letter
  std::vector<Wort> worte{};
  size_t reihe = KEINE;  // the line whose row it belongs to

  double links() const { return worte.front().links; }
  double rechts() const { return worte.back().rechts; }
};

constexpr double GLEICH_HOCH = 0.25;  // of the highest letter

bool gleichHoch(const Zeile& a, const Zeile& b) {
  return std::fabs(a.hoehe - b.hoehe) < GLEICH_HOCH * std::max(a.groesse, b.groesse);
}

bool haettenPlatz(const Zeile& a, const Zeile& b) {
  constexpr double BERUEHRT = 0.5;  // points
  return std::ranges::none_of(a.worte, [&](const Wort& v) {
    return std::ranges::any_of(
        b.worte, [&](const Wort& w) { return std::min(v.rechts, w.rechts) - std::max(v.links, w.links) > BERUEHRT; });
  });
}

constexpr double BUENDIG = 1;  // points

bool beginntDort(const Zeile& z, double links) {
  return std::ranges::any_of(z.worte, [&](const Wort& w) { return std::fabs(w.links - links) < BUENDIG; });
}

bool endetDort(const Zeile& z, double rechts) {
  return std::ranges::any_of(z.worte, [&](const Wort& w) { return std::fabs(w.rechts - rechts) < BUENDIG; });
}

// Rows of one table: their cells begin or end at the same places, and some are numbers.
bool gleicheSpalten(const Zeile& a, const Zeile& b) {
  constexpr size_t WENIGSTE = 2;
  size_t gleiche = 0;
  bool zahl = false;
  for (const Wort& w : b.worte) {
    if (!beginntDort(a, w.links) && !endetDort(a, w.rechts)) continue;
    ++gleiche;
    zahl = zahl || w.zahl;
  }
  return zahl && gleiche >= WENIGSTE;
}

// Lines of one cell.
bool untereinander(const Zeile& a, const Zeile& b) {
  const double weit = std::fabs(a.hoehe - b.hoehe) / std::max(a.groesse, b.groesse);
  return weit > 0.8 && weit < 2.2 &&
         (std::fabs(a.links() - b.links()) < 2 * BUENDIG || std::fabs(a.rechts() - b.rechts()) < 2 * BUENDIG ||
          std::fabs(a.links() + a.rechts() - b.links() - b.rechts()) < 4 * BUENDIG);
}

class Zellenfolge {
 public:
  explicit Zellenfolge(const PdfPageRawText& text) : _text(text) {
    const std::u16string& t = text.fullText;
    for (size_t von = 0, bis = 0; von < t.size(); von = bis) {
      bis = std::min(t.find_first_of(std::u16string{u'\n', TRENNMARKE}, von), t.size() - 1) + 1;
      if (Zeile z = messen(von, bis); !z.worte.empty()) _zeilen.push_back(std::move(z));
    }
  }

  // Whether there are such cells.
  bool einordnen() {
    constexpr size_t WENIGSTE = 2;
    for (size_t i = 0; i < _zeilen.size(); ++i) _hoehen.emplace_back(_zeilen[i].hoehe, i);
    std::ranges::sort(_hoehen);
    const auto inSpalte = [this](size_t reihe, size_t zeile) {
      return gehoertIn(reihe, zeile) && andereDazwischen(reihe, zeile);
    };
    size_t erste = KEINE, letzte = 0, anzahl = 0;
    for (size_t i = 0; i < _zeilen.size(); ++i) {
      Zeile& z = _zeilen[i];
      if (z.reihe != KEINE) continue;
      z.reihe = reiheBei(z.hoehe, i, inSpalte);
      const bool zwei = i + 1 < _zeilen.size() && untereinander(z, _zeilen[i + 1]);
      if (z.reihe == KEINE && zwei)  // centred: the others stand beside the middle of both
        _zeilen[i + 1].reihe = z.reihe = reiheBei((z.hoehe + _zeilen[i + 1].hoehe) / 2, i, [&](size_t reihe, size_t) {
          return gehoertIn(reihe, i) && gehoertIn(reihe, i + 1) && andereDazwischen(reihe, i);
        });
      if (z.reihe == KEINE) continue;
      erste = std::min(erste, i);
      letzte = i;
      ++anzahl;
    }
    if (anzahl < WENIGSTE || _vergleiche == 0) return false;
    const auto inZahlenspalte = [&](const Zeile& z) {
      constexpr long WENIGSTE = 3;
      return std::ranges::count_if(_zeilen, [&](const Zeile& a) { return endetDort(a, z.rechts()); }) > WENIGSTE;
    };
    // The last cells of their rows, and totals.
    for (size_t i = erste; i < _zeilen.size(); ++i)
      if (_zeilen[i].reihe == KEINE && !istReihe(i) && (i < letzte || inZahlenspalte(_zeilen[i])))
        _zeilen[i].reihe = reiheBei(_zeilen[i].hoehe, i, [&](size_t reihe, size_t zeile) {
          return reihe < erste && haettenPlatz(_zeilen[reihe], _zeilen[zeile]);
        });
    for (size_t i = letzte + 1; i-- > 0;) mitnehmen(i, i + 1);
    for (size_t i = erste; i < _zeilen.size(); ++i) mitnehmen(i, i - 1);
    return true;
  }

  std::vector<SpaeteZelle> spaete() const {
    std::vector<SpaeteZelle> aus;
    for (const Zeile& z : _zeilen)
      if (z.reihe != KEINE) aus.push_back({z.von, z.bis, _zeilen[z.reihe].von, _zeilen[z.reihe].bis});
    return aus;
  }

  PdfPageRawText fertig() {
    std::map<size_t, std::vector<size_t>> reihen;
    for (size_t i = 0; i < _zeilen.size(); ++i)
      if (_zeilen[i].reihe != KEINE) reihen[_zeilen[i].reihe].push_back(i);
    for (size_t i = 0; i < _zeilen.size(); ++i) {
      if (_zeilen[i].reihe != KEINE) continue;
      const auto reihe = reihen.find(i);
      if (reihe == reihen.end())
        dazu(_zeilen[i].von, _zeilen[i].bis);
      else
        schreiben(i, reihe->second);
      if (_aus.fullText.back() != u'\n' && (_aus.fullText.back() != TRENNMARKE || !folgt(i))) umbrechen();
    }
    _aus.fullText.pop_back();
    _aus.charRects.pop_back();
    if (!_aus.angaben.empty()) _aus.angaben.pop_back();
    _aus.drehung.assign(_aus.fullText.size(), 0);
    _aus.erkannt = _text.erkannt;
    return std::move(_aus);
  }

 private:
  Zeile messen(size_t von, size_t bis) const {
    Zeile z{.von = von, .bis = bis};
    std::vector<double> unten;
    bool imWort = false;
    for (size_t i = von; i < bis; ++i) {
      const char16_t c = _text.fullText[i];
      const PdfRechteck& r = _text.charRects[i];
      if (c == u' ' || c == u'\r' || c == u'\n') {
        imWort = false;
        continue;
      }
      if (!imWort) z.worte.push_back({i, i, r.links, r.rechts});
      imWort = true;
      Wort& w = z.worte.back();
      w.bis = i + 1;
      w.zahl = w.zahl || (c >= u'0' && c <= u'9');
      w.links = std::min(w.links, r.links);
      w.rechts = std::max(w.rechts, r.rechts);
      unten.push_back(r.unten);
      z.groesse = std::max(z.groesse, r.hoehe());
    }
    if (unten.empty()) return z;
    std::ranges::nth_element(unten, unten.begin() + long(unten.size() / 2));
    z.hoehe = unten[unten.size() / 2];
    return z;
  }

  // The first line of the file at this height, before `zeile`, for which this holds.
  template <class F>
  size_t reiheBei(double hoehe, size_t zeile, F&& gilt) {
    const double spielraum = GLEICH_HOCH * _zeilen[zeile].groesse;
    size_t aus = KEINE;
    for (auto h = std::ranges::lower_bound(_hoehen, std::pair(hoehe - spielraum, size_t(0)));
         h != _hoehen.end() && h->first < hoehe + spielraum && _vergleiche > 0; ++h, --_vergleiche)
      if (h->second < std::min(zeile, aus) && _zeilen[h->second].reihe == KEINE && gilt(h->second, zeile))
        aus = h->second;
    return aus;
  }

  // It stands in a gap of the row, or where a row like that has a cell. Columns of text do neither.
  bool gehoertIn(size_t reihe, size_t zeile) const {
    constexpr size_t NAH = 12;  // lines
    const Zeile &r = _zeilen[reihe], &z = _zeilen[zeile];
    if (!haettenPlatz(r, z)) return false;
    if (r.links() < z.rechts() && z.links() < r.rechts()) return true;
    for (size_t i = reihe - std::min(reihe, NAH); i < std::min(_zeilen.size(), reihe + NAH); ++i)
      if (i != reihe && i != zeile && (beginntDort(_zeilen[i], z.links()) || endetDort(_zeilen[i], z.rechts())) &&
          gleicheSpalten(_zeilen[i], r))
        return true;
    return false;
  }

  // Text processors write row by row: what follows there belongs to the row all the same.
  bool andereDazwischen(size_t reihe, size_t zeile) const {
    return std::any_of(_zeilen.begin() + long(reihe) + 1, _zeilen.begin() + long(zeile), [&](const Zeile& z) {
      return (z.reihe != KEINE && z.reihe != reihe) || gleicheSpalten(z, _zeilen[reihe]);
    });
  }

  // Others are there already: it stays where it is.
  bool istReihe(size_t zeile) const {
    return std::ranges::any_of(_zeilen, [&](const Zeile& z) { return z.reihe == zeile; });
  }

  // The other lines of a cell go where the one beside them in the file goes.
  void mitnehmen(size_t zeile, size_t nachbar) {
    if (nachbar >= _zeilen.size() || _zeilen[zeile].reihe != KEINE || _zeilen[nachbar].reihe == KEINE) return;
    if (!istReihe(zeile) && untereinander(_zeilen[zeile], _zeilen[nachbar]))
      _zeilen[zeile].reihe = _zeilen[nachbar].reihe;
  }

  bool folgt(size_t zeile) const {
    return zeile + 1 < _zeilen.size() && _zeilen[zeile + 1].reihe == KEINE &&
           std::ranges::none_of(_zeilen, [&](const Zeile& z) { return z.reihe == zeile || z.reihe == zeile + 1; });
  }

  // From the highest line of the row to the lowest, each from left to right.
  void schreiben(size_t reihe, std::vector<size_t> zeilen) {
    zeilen.push_back(reihe);
    std::ranges::stable_sort(zeilen, std::ranges::greater(), [&](size_t i) { return _zeilen[i].hoehe; });
    for (size_t i = 0, bis = 0; i < zeilen.size(); i = bis) {
      std::vector<Wort> worte;
      for (; bis < zeilen.size() && gleichHoch(_zeilen[zeilen[i]], _zeilen[zeilen[bis]]); ++bis)
        worte.insert(worte.end(), _zeilen[zeilen[bis]].worte.begin(), _zeilen[zeilen[bis]].worte.end());
      std::ranges::stable_sort(worte, {}, &Wort::links);
      if (i > 0) umbrechen();
      for (size_t k = 0; k < worte.size(); ++k) {
        const size_t davor = k > 0 ? worte[k - 1].bis : worte[k].von;
        if (davor < worte[k].von && _text.fullText.find_first_not_of(u' ', davor) == worte[k].von)
          dazu(davor, worte[k].von);
        else if (k > 0)
          zeichen(u' ', float(std::max(0.0, worte[k].links - worte[k - 1].rechts) / _zeilen[reihe].groesse));
        dazu(worte[k].von, worte[k].bis);
      }
    }
  }

  void dazu(size_t von, size_t bis) {
    _aus.fullText.append(_text.fullText, von, bis - von);
    const auto kaesten = _text.charRects.begin();
    _aus.charRects.insert(_aus.charRects.end(), kaesten + long(von), kaesten + long(bis));
    if (_text.angaben.empty()) return;
    const auto angaben = _text.angaben.begin();
    _aus.angaben.insert(_aus.angaben.end(), angaben + long(von), angaben + long(bis));
  }
  void zeichen(char16_t c, float luecke = 0) {
    _aus.fullText += c;
    _aus.charRects.emplace_back();
    if (!_text.angaben.empty()) _aus.angaben.push_back({.luecke = luecke});
  }
  void umbrechen() {
    if (_aus.fullText.back() == TRENNMARKE) _aus.fullText.back() = u'-';
    zeichen(u'\n');
  }

  const PdfPageRawText& _text;
  std::vector<Zeile> _zeilen{};
  std::vector<std::pair<double, size_t>> _hoehen{};  // of all lines, from the lowest one
  size_t _vergleiche = 50'000;                       // no table that people read needs as many
  PdfPageRawText _aus{};
};

}  // namespace

std::optional<PdfPageRawText> zellenEinordnen(const PdfPageRawText& text) {
  if (std::ranges::any_of(text.drehung, [](uint8_t d) { return d != 0; })) return {};
  Zellenfolge folge(text);
  return folge.einordnen() ? std::optional(folge.fertig()) : std::nullopt;
}

std::vector<SpaeteZelle> spaeteZellen(const PdfPageRawText& text) {
  Zellenfolge folge(text);
  return folge.einordnen() ? folge.spaete() : std::vector<SpaeteZelle>();
}

}  // namespace ostrel

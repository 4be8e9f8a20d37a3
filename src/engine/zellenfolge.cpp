#include "engine/zellenfolge.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <numeric>
#include <utility>

#include "engine/tabellenreihen.h"
#include "engine/zeilenmasse.h"
#include "engine/zellenlage.h"
#include "grund/leserichtung.h"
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

Spaltenzeile alsSpaltenzeile(const Zeile& z) { return {z.hoehe, z.groesse, z.links(), z.rechts()}; }

bool untereinander(const Zeile& a, const Zeile& b) { return untereinander(alsSpaltenzeile(a), alsSpaltenzeile(b)); }

Zeile messen(const PdfPageRawText& text, size_t von, size_t bis) {
  Zeile z{.von = von, .bis = bis};
  std::vector<double> unten;
  bool imWort = false;
  for (size_t i = von; i < bis; ++i) {
    const char16_t c = text.fullText[i];
    const PdfRechteck& r = text.charRects[i];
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
    unten.push_back(standhoehe(c, r));
    z.groesse = std::max(z.groesse, r.hoehe());
  }
  if (unten.empty()) return z;
  std::ranges::nth_element(unten, unten.begin() + long(unten.size() / 2));
  z.hoehe = unten[unten.size() / 2];
  return z;
}

std::vector<Zeile> zeilenVon(const PdfPageRawText& text) {
  std::vector<Zeile> aus;
  const std::u16string& t = text.fullText;
  for (size_t von = 0, bis = 0; von < t.size(); von = bis) {
    bis = std::min(t.find_first_of(std::u16string{u'\n', TRENNMARKE}, von), t.size() - 1) + 1;
    if (Zeile z = messen(text, von, bis); !z.worte.empty()) aus.push_back(std::move(z));
  }
  return aus;
}

// The text anew, in another order.
class Abschrift {
 public:
  explicit Abschrift(const PdfPageRawText& text) : _text(text) {}

  void dazu(size_t von, size_t bis) {
    _aus.fullText.append(_text.fullText, von, bis - von);
    const auto kaesten = _text.charRects.begin();
    _aus.charRects.insert(_aus.charRects.end(), kaesten + long(von), kaesten + long(bis));
    if (!_text.drehung.empty())
      _aus.drehung.insert(_aus.drehung.end(), _text.drehung.begin() + long(von), _text.drehung.begin() + long(bis));
    if (_text.angaben.empty()) return;
    const auto angaben = _text.angaben.begin();
    _aus.angaben.insert(_aus.angaben.end(), angaben + long(von), angaben + long(bis));
  }

  // What stands side by side, from left to right.
  void zeile(const std::vector<const Zeile*>& teile) {
    std::vector<Wort> worte;
    double groesse = 0;
    for (const Zeile* z : teile) {
      worte.insert(worte.end(), z->worte.begin(), z->worte.end());
      groesse = std::max(groesse, z->groesse);
    }
    std::ranges::stable_sort(worte, {}, &Wort::links);
    for (size_t k = 0; k < worte.size(); ++k) {
      const size_t davor = k > 0 ? worte[k - 1].bis : worte[k].von;
      if (davor < worte[k].von && _text.fullText.find_first_not_of(u' ', davor) == worte[k].von)
        dazu(davor, worte[k].von);
      else if (k > 0)
        zeichen(u' ', float(std::max(0.0, worte[k].links - worte[k - 1].rechts) / groesse));
      dazu(worte[k].von, worte[k].bis);
      if (k + 1 < worte.size() && _aus.fullText.back() == TRENNMARKE) _aus.fullText.back() = u'-';
    }
  }

  void umbrechen() {
    if (_aus.fullText.back() == TRENNMARKE) _aus.fullText.back() = u'-';
    zeichen(u'\n');
  }

  char16_t letztes() const { return _aus.fullText.back(); }

  PdfPageRawText fertig() {  // without its last break
    _aus.fullText.pop_back();
    _aus.charRects.pop_back();
    if (!_aus.angaben.empty()) _aus.angaben.pop_back();
    _aus.drehung.resize(_aus.fullText.size());
    _aus.erkannt = _text.erkannt;
    return std::move(_aus);
  }

 private:
  void zeichen(char16_t c, float luecke = 0) {
    _aus.fullText += c;
    _aus.charRects.emplace_back();
    if (!_text.drehung.empty()) _aus.drehung.push_back(_aus.drehung.back());
    if (!_text.angaben.empty()) _aus.angaben.push_back({.luecke = luecke});
  }

  const PdfPageRawText& _text;
  PdfPageRawText _aus{};
};

class Zellenfolge {
 public:
  explicit Zellenfolge(const PdfPageRawText& text) : _zeilen(zeilenVon(text)), _aus(text) {}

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
      anzahl += zwei ? 2 : 1;  // a single cell has several lines
    }
    if (anzahl < WENIGSTE || _vergleiche == 0) return false;
    const auto inZahlenspalte = [&](const Zeile& z) {
      constexpr long WENIGSTE = 3;
      return std::ranges::count_if(_zeilen, [&](const Zeile& a) { return endetDort(a, z.rechts()); }) > WENIGSTE;
    };
    // The lines of the first cell that stand above its row are no row of their own.
    for (; erste > 0; --erste) {
      mitnehmen(erste - 1, erste);
      if (_zeilen[erste - 1].reihe == KEINE) break;
    }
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
        _aus.dazu(_zeilen[i].von, _zeilen[i].bis);
      else
        schreiben(i, reihe->second);
      if (_aus.letztes() != u'\n' && (_aus.letztes() != TRENNMARKE || !folgt(i))) _aus.umbrechen();
    }
    return _aus.fertig();
  }

 private:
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

  // From the highest line of the row to the lowest.
  void schreiben(size_t reihe, std::vector<size_t> zeilen) {
    zeilen.push_back(reihe);
    std::ranges::stable_sort(zeilen, std::ranges::greater(), [&](size_t i) { return _zeilen[i].hoehe; });
    for (size_t i = 0, bis = 0; i < zeilen.size(); i = bis) {
      std::vector<const Zeile*> nebeneinander;
      for (; bis < zeilen.size() && gleichHoch(_zeilen[zeilen[i]], _zeilen[zeilen[bis]]); ++bis)
        nebeneinander.push_back(&_zeilen[zeilen[bis]]);
      if (i > 0) _aus.umbrechen();
      _aus.zeile(nebeneinander);
    }
  }

  std::vector<Zeile> _zeilen;
  std::vector<std::pair<double, size_t>> _hoehen{};  // of all lines, from the lowest one
  size_t _vergleiche = 50'000;                       // no table that people read needs as many
  Abschrift _aus;
};

// The boxes as one reads most of the text.
PdfPageRawText aufrecht(PdfPageRawText text) {
  std::array<size_t, 4> gezaehlt{};
  for (const uint8_t d : text.drehung) ++gezaehlt.at(d & 3);
  const auto meiste = uint8_t(std::ranges::max_element(gezaehlt) - gezaehlt.begin());
  if (meiste == 0) return text;
  for (PdfRechteck& r : text.charRects)
    r = meiste == 1   ? gelesen(r, PdfTextDirection::hinauf)
        : meiste == 2 ? PdfRechteck{-r.rechts, -r.oben, -r.links, -r.unten}
                      : gelesen(r, PdfTextDirection::vrtl);
  for (uint8_t& d : text.drehung) d = uint8_t((d + 4 - meiste) & 3);
  return text;
}

// Lines that follow one another downwards, as those of a column do.
struct Block {
  size_t von = 0, bis = 0;  // lines
  size_t werte = 0;         // among them
  size_t kopf = 0;          // lines before the first value
  size_t gruppe = 0;        // the first of the blocks that are columns of one table
};

// Many programs write a table column by column, all amounts behind all texts, or go back up for the next cell of a row.
// A column of values is never running text: what stands beside it belongs to its rows.
class Wertspalten {
 public:
  explicit Wertspalten(const PdfPageRawText& text) : _text(text) {
    const PdfPageRawText gerade = aufrecht(text);
    _zeilen = zeilenVon(gerade);
    for (Zeile& z : _zeilen) {
      _werte.push_back(istWert(z));
      if (!gerade.drehung.empty() && gerade.drehung[z.von] != 0) z.hoehe = std::nan("");  // it stands beside nothing
    }
    bloeckeBilden();
  }

  // Whether there are such columns, or single cells beside the one before them.
  bool verbinden() {
    for (size_t i = 0; i < _bloecke.size(); ++i) {
      if (istSpalte(_bloecke[i])) {
        for (size_t k = 0; k < _bloecke.size() && _vergleiche > 0; ++k)
          if (k != i && (passtNeben(_bloecke[i], _bloecke[k]) || zellenNeben(_bloecke[i], _bloecke[k]))) vereinen(i, k);
      } else if (_bloecke[i].werte == _bloecke[i].bis - _bloecke[i].von && !mittigNebenAnderen(_bloecke[i])) {
        // The other lines of the cell before may come between.
        constexpr size_t DAZWISCHEN = 3;
        for (size_t k = i, andere = 0; k-- > 0 && andere < DAZWISCHEN;)
          if (alleNeben(_bloecke[i], _bloecke[k]))
            vereinen(i, k);
          else if (++andere; !liegtUnter(_bloecke[k], _bloecke[i]))
            break;
        for (size_t k = i + 1; k < _bloecke.size() && alleNeben(_bloecke[i], _bloecke[k]); ++k) vereinen(i, k);
      }
    }
    return _verbunden;
  }

  // `zellenweise`: as text processors write, with all lines of a cell before the next one.
  PdfPageRawText fertig(bool zellenweise) const {
    struct Tabelle {
      double oben = -std::numeric_limits<double>::max(), unten = -oben;
      std::vector<size_t> zeilen{};
      Zellenreihen reihen{};
    };
    std::map<size_t, Tabelle> tabellen;
    std::vector<size_t> anzahl(_bloecke.size());
    std::vector<size_t> laengste(_bloecke.size());
    for (const Block& b : _bloecke) {
      ++anzahl[b.gruppe];
      laengste[b.gruppe] = std::max(laengste[b.gruppe], b.bis - b.von);
    }
    for (const Block& b : _bloecke) {
      constexpr size_t ZELLE = 8;  // lines: a row is told from its first one on, wherever its values stand
      const bool werte = istSpalte(b) || b.werte == b.bis - b.von;
      if (anzahl[b.gruppe] < 2 || !(werte || laengste[b.gruppe] <= ZELLE)) continue;
      Tabelle& t = tabellen[b.gruppe];
      for (size_t i = b.von; i < b.bis; ++i) {
        if (i >= b.von + b.kopf) t.unten = std::min(t.unten, _zeilen[i].hoehe - GENAU * _zeilen[i].groesse);
        t.oben = std::max(t.oben, _zeilen[i].hoehe + GENAU * _zeilen[i].groesse);
      }
    }
    std::vector<size_t> tabelleVon(_zeilen.size(), KEINE);
    for (const Block& b : _bloecke)
      if (const auto t = tabellen.find(b.gruppe); t != tabellen.end())
        for (size_t i = b.von; i < b.bis; ++i)
          if (_zeilen[i].hoehe < t->second.oben && _zeilen[i].hoehe > t->second.unten) {
            tabelleVon[i] = b.gruppe;
            t->second.zeilen.push_back(i);
          }
    for (auto& [gruppe, t] : tabellen) {
      if (zellenweise) t.reihen = zellenreihen(gruppe);
      for (const auto& [_, zellen] : t.reihen)
        for (const Zelle& z : zellen)
          for (size_t i = z.von; i < z.bis; ++i) {
            tabelleVon[i] = gruppe;
            std::erase(t.zeilen, i);
          }
    }
    Abschrift aus(_text);
    for (size_t i = 0; i < _zeilen.size(); ++i) {
      if (tabelleVon[i] == KEINE) {
        aus.dazu(_zeilen[i].von, _zeilen[i].bis);
        const bool geteilt = aus.letztes() == TRENNMARKE && i + 1 < _zeilen.size() && tabelleVon[i + 1] == KEINE;
        if (aus.letztes() != u'\n' && !geteilt) aus.umbrechen();
      } else if (const auto t = tabellen.find(tabelleVon[i]); t != tabellen.end()) {
        reihenSchreiben(aus, t->second.zeilen);
        zellenSchreiben(aus, t->second.reihen);
        tabellen.erase(t);
      }
    }
    return aus.fertig();
  }

 private:
  struct Zelle {
    size_t von = 0, bis = 0;  // lines
  };
  using Zellenreihen = std::map<double, std::vector<Zelle>, std::greater<>>;  // by the height of their values

  static constexpr size_t SPALTE = 3;    // values, at least
  static constexpr double GENAU = 0.12;  // of the highest letter: centred cells stand a little higher or lower

  static bool aufEinerZeile(const Zeile& a, const Zeile& b) {
    return std::fabs(a.hoehe - b.hoehe) < GENAU * std::max(a.groesse, b.groesse);
  }

  // "12,50 EUR", "10.02.2026", "01 Mar 2026", "Kundennummer:"
  bool istWert(const Zeile& z) const {
    constexpr size_t EINHEIT = 4;
    size_t zahlen = 0, andere = 0;
    for (const Wort& w : z.worte) {
      const std::u16string_view wort = std::u16string_view(_text.fullText).substr(w.von, w.bis - w.von);
      if (istZahl(wort) || istMinus(wort))
        ++zahlen;
      else if (wort.size() <= EINHEIT)
        ++andere;
      else
        return &w == &z.worte.back() && wort.back() == u':';
    }
    return zahlen > 0 && zahlen >= andere;
  }

  void bloeckeBilden() {
    constexpr size_t KOPF = 3;  // lines of headings
    for (size_t i = 0; i < _zeilen.size(); ++i) {
      if (i == 0 || !folgtDarunter(i)) _bloecke.push_back({.von = i, .bis = i, .gruppe = _bloecke.size()});
      Block& b = _bloecke.back();
      ++b.bis;
      if (_werte[i]) ++b.werte;
      if (b.werte == 0) ++b.kopf;
    }
    for (Block& b : _bloecke)
      if (b.kopf > KOPF) b.kopf = 0;
  }

  bool folgtDarunter(size_t i) const {
    const Zeile &davor = _zeilen[i - 1], &z = _zeilen[i];
    if (!(z.hoehe < davor.hoehe - GENAU * z.groesse) || davor.links() >= z.rechts() || z.links() >= davor.rechts())
      return false;
    // Headings of several columns are no part of the first one. Behind the last value of a row the next one begins, and
    // may end at the same place.
    if (_werte[i]) return _werte[i - 1] || !hatZellen(davor) || hatZellen(z);
    return !_werte[i - 1] || std::fabs(davor.links() - z.links()) < 2 * BUENDIG ||
           std::fabs(davor.links() + davor.rechts() - z.links() - z.rechts()) < 4 * BUENDIG;
  }

  static bool hatZellen(const Zeile& z) {
    for (size_t i = 1; i < z.worte.size(); ++i)
      if (z.worte[i].links - z.worte[i - 1].rechts > 1.5 * z.groesse) return true;
    return false;
  }

  bool liegtUnter(const Block& b, const Block& a) const {
    return _zeilen[b.von].hoehe < _zeilen[a.bis - 1].hoehe - GENAU * _zeilen[b.von].groesse;
  }

  static bool istSpalte(const Block& b) { return b.werte >= SPALTE && 5 * b.werte >= 3 * (b.bis - b.von - b.kopf); }

  // How many lines of `a` have one of `b` beside them, and how many could have.
  std::pair<size_t, size_t> nebeneinander(const Block& a, const Block& b) {
    size_t paare = 0, hier = 0;
    for (size_t i = a.von; i < a.bis && _vergleiche > 0; ++i) {
      const Zeile& z = _zeilen[i];
      const double spiel = GENAU * z.groesse;
      if (z.hoehe > _zeilen[b.von].hoehe + spiel || z.hoehe < _zeilen[b.bis - 1].hoehe - spiel) continue;
      ++hier;
      for (size_t k = b.von; k < b.bis && _vergleiche > 0; ++k, --_vergleiche)
        if (aufEinerZeile(_zeilen[k], z)) {
          paare += haettenPlatz(_zeilen[k], z);
          break;
        }
    }
    return {paare, hier};
  }

  // Most cells of the emptier column have one of the other beside them.
  bool passtNeben(const Block& werte, const Block& b) {
    const auto [paare, hier] = nebeneinander(werte, b);
    return paare > 0 && 10 * paare >= 7 * std::min(hier, nebeneinander(b, werte).second) && !laufenderText(werte, b);
  }

  // The heights of the rows that these values have.
  std::vector<double> reihenhoehen(const Block& werte) const {
    std::vector<double> aus;
    for (size_t i = werte.von + werte.kopf; i < werte.bis; ++i)
      if (_werte[i]) aus.push_back(_zeilen[i].hoehe);
    return aus;
  }

  std::vector<Spaltenzeile> spaltenzeilen(const Block& b) const {
    std::vector<Spaltenzeile> aus;
    for (size_t i = b.von; i < b.bis; ++i) aus.push_back(alsSpaltenzeile(_zeilen[i]));
    return aus;
  }

  // Texts of several lines in most rows of these values.
  bool zellenNeben(const Block& werte, const Block& b) {
    if (_vergleiche < b.bis - b.von || laufenderText(werte, b)) return false;
    _vergleiche -= b.bis - b.von;
    const std::vector<double> reihen = reihenhoehen(werte);
    const auto spalten = zellenNachLage({reihen, kopfUeber(werte), {spaltenzeilen(b)}});
    if (spalten.empty()) return false;
    const auto platz = [&](const Spaltenzelle& z) {
      return std::none_of(_zeilen.begin() + long(werte.von), _zeilen.begin() + long(werte.bis), [&](const Zeile& w) {
        return std::any_of(_zeilen.begin() + long(b.von + z.von), _zeilen.begin() + long(b.von + z.bis),
                           [&](const Zeile& a) { return aufEinerZeile(a, w) && !haettenPlatz(a, w); });
      });
    };
    const auto daneben = size_t(std::ranges::count(spalten[0], false, &Spaltenzelle::allein));
    return daneben >= SPALTE && 10 * daneben >= 7 * reihen.size() && std::ranges::all_of(spalten[0], platz);
  }

  // The lowest of the headings above these values.
  double kopfUeber(const Block& werte) const {
    return werte.kopf > 0 ? _zeilen[werte.von + werte.kopf - 1].hoehe : std::numeric_limits<double>::max();
  }

  // A value that its cell has broken has lines of its own.
  bool hatGeteilte(const Block& werte) const {
    const auto text = [&](size_t i) {
      const Zeile& z = _zeilen[i];
      return std::u16string_view(_text.fullText).substr(z.worte.front().von, z.worte.back().bis - z.worte.front().von);
    };
    for (size_t i = werte.von + werte.kopf + 1; i < werte.bis; ++i)
      if (istGeteilterWert(text(i - 1), text(i)) && untereinander(_zeilen[i - 1], _zeilen[i])) return true;
    return false;
  }

  Zellenreihen zellenreihen(size_t gruppe) const {
    Tabellenspalten tabelle;
    std::vector<const Block*> bloecke;
    for (const Block& b : _bloecke) {
      if (b.gruppe != gruppe) continue;
      bloecke.push_back(&b);
      tabelle.spalten.push_back(spaltenzeilen(b));
      if (!istSpalte(b)) continue;
      if (hatGeteilte(b)) return {};
      std::ranges::move(reihenhoehen(b), std::back_inserter(tabelle.reihen));
      tabelle.kopf = std::min(tabelle.kopf, kopfUeber(b));
    }
    Zellenreihen aus;
    const auto spalten = zellenNachLage(std::move(tabelle));
    for (size_t s = 0; s < spalten.size(); ++s)
      for (const Spaltenzelle& z : spalten[s])
        aus[z.reihe].push_back({bloecke[s]->von + z.von, bloecke[s]->von + z.bis});
    return aus;
  }

  void zellenSchreiben(Abschrift& aus, Zellenreihen& reihen) const {
    for (auto& [_, zellen] : reihen) {
      std::ranges::sort(zellen, {}, [&](const Zelle& z) { return _zeilen[z.von].links(); });
      std::vector<const Zeile*> hier;  // side by side
      for (const Zelle& z : zellen)
        for (size_t i = z.von; i < z.bis; ++i) {
          if (!hier.empty() && (i > z.von || !aufEinerZeile(*hier.back(), _zeilen[i]))) {
            aus.zeile(std::exchange(hier, {}));
            if (i == z.von || aus.letztes() != TRENNMARKE) aus.umbrechen();
          }
          hier.push_back(&_zeilen[i]);
        }
      aus.zeile(hier);
      aus.umbrechen();
    }
  }

  // Where cells are centred, lines of others stand half a line higher or lower.
  bool mittigNebenAnderen(const Block& b) const {
    constexpr size_t NAH = 12;  // lines
    for (size_t k = b.von - std::min(b.von, NAH); k < std::min(_zeilen.size(), b.bis + NAH); ++k)
      for (size_t i = b.von; i < b.bis; ++i)
        if (!aufEinerZeile(_zeilen[i], _zeilen[k]) && haettenPlatz(_zeilen[i], _zeilen[k]) &&
            std::fabs(_zeilen[i].hoehe - _zeilen[k].hoehe) < std::max(_zeilen[i].groesse, _zeilen[k].groesse))
          return true;
    return false;
  }

  // A word that goes on in the next line of its cell is not torn for them.
  bool alleNeben(const Block& werte, const Block& b) {
    const auto geteilt = [&](const Zeile& z) { return _text.fullText[z.bis - 1] == TRENNMARKE; };
    const auto [paare, hier] = nebeneinander(werte, b);
    return paare > 0 && paare == hier &&
           std::none_of(_zeilen.begin() + long(b.von), _zeilen.begin() + long(b.bis), geteilt);
  }

  // Beside those values.
  bool laufenderText(const Block& werte, const Block& b) const {
    constexpr size_t LANG = 20;  // letters
    size_t alle = 0, lange = 0, kleine = 0;
    for (size_t i = b.von; i < b.bis; ++i) {
      const Zeile& z = _zeilen[i];
      if (z.hoehe > _zeilen[werte.von].hoehe + z.groesse || z.hoehe < _zeilen[werte.bis - 1].hoehe - z.groesse)
        continue;
      ++alle;
      lange += z.bis - z.von >= LANG;
      kleine += bool(u_islower(_text.fullText[z.worte.front().von]));
    }
    return 4 * lange >= 3 * alle && 5 * kleine >= 2 * alle;
  }

  void vereinen(size_t a, size_t b) {
    const size_t erste = std::min(_bloecke[a].gruppe, _bloecke[b].gruppe),
                 zweite = std::max(_bloecke[a].gruppe, _bloecke[b].gruppe);
    _verbunden = true;
    if (erste == zweite) return;
    for (Block& x : _bloecke)
      if (x.gruppe == zweite) x.gruppe = erste;
  }

  void reihenSchreiben(Abschrift& aus, std::vector<size_t>& zeilen) const {
    std::ranges::stable_sort(zeilen, std::ranges::greater(), [&](size_t i) { return _zeilen[i].hoehe; });
    for (size_t i = 0, bis = 0; i < zeilen.size(); i = bis) {
      std::vector<const Zeile*> reihe;
      for (; bis < zeilen.size() && aufEinerZeile(_zeilen[zeilen[i]], _zeilen[zeilen[bis]]); ++bis)
        reihe.push_back(&_zeilen[zeilen[bis]]);
      aus.zeile(reihe);
      const bool geteilt = aus.letztes() == TRENNMARKE && reihe.size() == 1 && bis < zeilen.size() &&
                           zeilen[bis] == zeilen[i] + 1 &&
                           (bis + 1 == zeilen.size() || !aufEinerZeile(_zeilen[zeilen[bis]], _zeilen[zeilen[bis + 1]]));
      if (!geteilt) aus.umbrechen();
    }
  }

  const PdfPageRawText& _text;
  std::vector<Zeile> _zeilen{};
  std::vector<bool> _werte{};
  std::vector<Block> _bloecke{};
  size_t _vergleiche = 2'000'000;
  bool _verbunden = false;
};

}  // namespace

std::optional<PdfPageRawText> zellenEinordnen(const PdfPageRawText& text) {
  if (std::ranges::any_of(text.drehung, [](uint8_t d) { return d != 0; })) return {};
  Zellenfolge folge(text);
  return folge.einordnen() ? std::optional(folge.fertig()) : std::nullopt;
}

std::optional<PdfPageRawText> reihenOrdnen(const PdfPageRawText& text, bool zellenweise) {
  if (std::ranges::any_of(text.fullText, [](char16_t c) { return buchstabeVonRechts(c); })) return {};
  Wertspalten spalten(text);
  return spalten.verbinden() ? std::optional(spalten.fertig(zellenweise)) : std::nullopt;
}

std::vector<SpaeteZelle> spaeteZellen(const PdfPageRawText& text) {
  Zellenfolge folge(text);
  return folge.einordnen() ? folge.spaete() : std::vector<SpaeteZelle>();
}

}  // namespace ostrel

// Lines out of letters. Programs write the letters of one line in any order: those of a second font come last, over
// gaps that were left for them. So their places decide, not the file.
#include <algorithm>
#include <cmath>
#include <optional>
#include <ranges>

#include "engine/sperrung.h"
#include "engine/textlesung.h"
#include "engine/von_rechts.h"
#include "engine/zahlenspalten.h"
#include "engine/zeilenmasse.h"
#include "grund/akzente.h"
#include "grund/leserichtung.h"
#include "grund/lesetext.h"
#include "grund/trennstrich.h"

#include <unicode/uchar.h>

namespace ostrel {
namespace {

// All measures along a line are in points of its direction, all tolerances in font sizes.
struct Lauf {  // letters that follow one another closely, in the order of the file
  std::vector<size_t> buchstaben{};
  PdfPunkt ursprung{}, richtung{};
  double von = 0, bis = 0, groesse = 0;
  bool akzent = false;  // drawn apart: it stands above its letter
};

struct Strecke {
  double von = 0, bis = 0;
};

struct Zeile {
  PdfPunkt ursprung{}, richtung{};
  double groesse = 0;
  std::vector<size_t> buchstaben{};
  std::vector<Strecke> strecken{};
  bool gebogen = false;  // along a curve: the letters stay in their order
};

// Where a rectangle begins and ends along a line.
std::pair<double, double> kanten(const PdfRechteck& r, PdfPunkt richtung) {
  const auto [p, q] = r.ecken();
  return std::minmax({skalar(p, richtung), skalar(q, richtung)});
}

// Spreadsheets frame each cell that is too narrow for its text: the next one begins without a gap. So may what was
// typed onto the page.
bool andereZelle(const Buchstabe& a, const Buchstabe& b) {
  constexpr double GLEICH = 0.5;  // points
  if (a.gemalt != b.gemalt) return true;
  if (a.objekt == b.objekt) return false;
  if (a.imBlatt && b.imBlatt) return a.zelle != b.zelle;
  return (a.rahmen && skalar(b.ursprung, b.richtung) > kanten(*a.rahmen, b.richtung).second - GLEICH) ||
         (b.rahmen && skalar(a.ursprung, b.richtung) + a.weite < kanten(*b.rahmen, b.richtung).first + GLEICH);
}

// Nobody sees more of a letter at the edge of its cell.
void amRahmenEnden(Buchstabe& b) {
  const double rest = kanten(*b.rahmen, b.richtung).second - skalar(b.ursprung, b.richtung);
  if (rest < 0) b.ursprung = b.ursprung + b.richtung * rest;
  b.weite = std::min(b.weite, std::max(rest, 0.0));
  constexpr double STRICH = 0.1;  // points: what is left of a letter that begins at the very edge
  const PdfRechteck r = *b.rahmen;
  if (b.tinte.leer() || r.breite() <= STRICH || r.hoehe() <= STRICH) return;
  PdfRechteck& t = b.tinte;
  t.links = std::clamp(t.links, r.links, r.rechts - STRICH);
  t.unten = std::clamp(t.unten, r.unten, r.oben - STRICH);
  t.rechts = std::clamp(t.rechts, t.links + STRICH, r.rechts);
  t.oben = std::clamp(t.oben, t.unten + STRICH, r.oben);
}

// The last letters in a narrow cell would stand above or behind the first ones of the next.
void amRahmenEnden(std::vector<Buchstabe>& buchstaben) {
  for (size_t i = 0; i < buchstaben.size(); ++i) {
    const Buchstabe& letzter = buchstaben[i];
    if (!letzter.rahmen || (i + 1 < buchstaben.size() && buchstaben[i + 1].objekt == letzter.objekt)) continue;
    const double kante = kanten(*letzter.rahmen, letzter.richtung).second;
    // All of a long text is written, whatever is seen of it.
    if (skalar(letzter.ursprung, letzter.richtung) - kante > std::max(letzter.weite, letzter.groesse)) continue;
    const auto reichtWeiter = [&](const Buchstabe& b) {
      return b.objekt == letzter.objekt && b.rahmen && skalar(b.ursprung, b.richtung) + b.weite > kante;
    };
    amRahmenEnden(buchstaben[i]);
    for (size_t k = i; k-- > 0 && reichtWeiter(buchstaben[k]);) amRahmenEnden(buchstaben[k]);
  }
}

constexpr size_t ZURUECK = 40;  // so many lines may still get letters

class Zeilenbau {
 public:
  Zeilenbau(std::vector<Buchstabe>& b, bool erkannt) : _b(b), _erkannt(erkannt) {}

  std::vector<Zeile> zeilen() {
    std::optional<Lauf> lauf;
    for (size_t i = 0; i < _b.size(); ++i) {
      const Buchstabe& b = _b[i];
      if (b.leer()) {
        if (lauf) einordnen(*lauf);
        lauf.reset();
        _leere.push_back(i);
        continue;
      }
      const bool akzent = b.text.size() == 1 && istAkzent(b.text[0]);
      if (lauf && !akzent && !lauf->akzent && schliesstAn(*lauf, b)) {
        lauf->buchstaben.push_back(i);
        const double x = ort(b, lauf->richtung);
        lauf->von = std::min(lauf->von, x);
        lauf->bis = std::max(lauf->bis, x + b.weite);
        lauf->groesse = std::max(lauf->groesse, b.groesse);
        continue;
      }
      if (lauf) einordnen(*lauf);
      const double x = ort(b, b.richtung);
      lauf = Lauf{{i}, b.ursprung, b.richtung, x, x + b.weite, b.groesse, akzent};
    }
    if (lauf) einordnen(*lauf);
    leereEinordnen();
    return std::move(_zeilen);
  }

 private:
  static double ort(const Buchstabe& b, PdfPunkt richtung) { return skalar(b.ursprung, richtung); }

  bool schliesstAn(const Lauf& l, const Buchstabe& b) const {
    const Buchstabe& davor = _b[l.buchstaben.back()];
    if (davor.gemalt != b.gemalt) return false;
    if (skalar(b.richtung, l.richtung) < 0.999 || std::fabs(b.groesse - l.groesse) > 0.1 * l.groesse) return false;
    const double hoehe = skalar(b.ursprung - l.ursprung, nachLinks(l.richtung)), g = l.groesse;
    const double luecke = ort(b, l.richtung) - ort(davor, l.richtung) - davor.weite;
    const double darunter = u_ispunct(UChar32(b.text[0])) ? 0.5 : 0.3;  // the full stop below the arm of an "r"
    return std::fabs(hoehe) < 0.05 * g && luecke > -darunter * std::min(g, davor.weite + 0.01) && luecke < 0.1 * g;
  }

  void einordnen(const Lauf& l) {
    const size_t anzahl = _zeilen.size();
    for (size_t n = 0; n < std::min(anzahl, ZURUECK); ++n) {
      // The line that was written last first, then the others from the newest one on.
      const size_t i = n == 0 ? _hier : anzahl - n - (anzahl - n <= _hier ? 1 : 0);
      if (i >= anzahl || !passt(_zeilen[i], l, n == 0)) continue;
      dazu(_zeilen[i], l);
      _hier = i;
      return;
    }
    if (anzahl > 0 && folgtDemBogen(_zeilen[_hier], l)) {
      _zeilen[_hier].gebogen = true;
      dazu(_zeilen[_hier], l);
      return;
    }
    _hier = anzahl;
    _zeilen.push_back({l.ursprung, l.richtung, l.groesse});
    dazu(_zeilen.back(), l);
  }

  bool folgtDemBogen(const Zeile& z, const Lauf& l) const {
    const Buchstabe& davor = _b[z.buchstaben.back()];
    const double drehung = skalar(davor.richtung, l.richtung);
    return drehung > 0.7 && drehung < 0.999 && std::fabs(davor.groesse - l.groesse) < 0.1 * l.groesse &&
           abstand(davor.ursprung + davor.richtung * davor.weite, l.ursprung) < 0.4 * l.groesse;
  }

  bool passt(const Zeile& z, const Lauf& l, bool letzte) const {
    if (z.gebogen || skalar(z.richtung, l.richtung) < 0.996) return false;
    const Buchstabe &erster = _b[l.buchstaben.front()], &letzter = _b[z.buchstaben.back()];
    if (erster.imBlatt && erster.zelle != letzter.zelle && !letzte) return false;
    const double gross = std::max(z.groesse, l.groesse), klein = std::min(z.groesse, l.groesse);
    const double hinauf = skalar(l.ursprung - z.ursprung, nachLinks(z.richtung)), hoehe = std::fabs(hinauf);
    if (hoehe > 0.65 * gross) return false;
    if (l.akzent) return hoehe < 0.45 * gross && (letzte || anStrecke(z, l, 0.3 * gross));
    const double von = skalar(l.ursprung, z.richtung), bis = von + l.bis - l.von;
    bool links = false, rechts = false, eng = false, davor = false, danach = false;
    for (const Strecke& s : z.strecken) {
      const double ueber = std::min(s.bis, bis) - std::max(s.von, von);
      if (ueber > 0.3 * std::min({klein, bis - von, s.bis - s.von}) + 0.05 * gross && !zwilling(z, l)) return false;
      const double nah = std::max(von - s.bis, s.von - bis);
      eng = eng || nah < 0.2 * gross;
      (s.von < von ? links : rechts) |= nah < 1.0 * gross;
      (s.von < von ? davor : danach) = true;
    }
    // What a redaction writes on its bar: the initial in place of a name.
    const bool inLuecke = davor && danach && l.groesse < 0.75 * z.groesse;
    if (hoehe < 0.25 * klein) return letzte || eng || inLuecke || (links && rechts) || (_erkannt && (links || rechts));
    if (klein > 0.85 * gross || _b[z.buchstaben.front()].gemalt != _b[l.buchstaben.front()].gemalt) return false;
    // A raised number; a small bullet stands in the middle of its line.
    const double mitte = (l.groesse < z.groesse ? hinauf : -hinauf) + 0.35 * klein;
    return eng || (letzte && mitte > 0.1 * gross && mitte < 0.6 * gross);
  }

  static bool anStrecke(const Zeile& z, const Lauf& l, double weit) {
    const double von = skalar(l.ursprung, z.richtung), bis = von + l.bis - l.von;
    return std::ranges::any_of(z.strecken, [&](const Strecke& s) { return von < s.bis + weit && s.von - weit < bis; });
  }

  // The same letters drawn once more: bold, or with a shadow.
  bool zwilling(const Zeile& z, const Lauf& l) const {
    const Buchstabe& b = _b[l.buchstaben.front()];
    return std::ranges::any_of(z.buchstaben, [&](size_t i) { return istZwilling(_b[i], b); });
  }

 public:
  static bool istZwilling(const Buchstabe& a, const Buchstabe& b) {
    const bool amRand = a.objekt == b.objekt && std::min(a.weite, b.weite) == 0;  // the edge of a cell hides both
    if (a.text != b.text || amRand || andereZelle(a, b)) return false;
    const PdfPunkt weg = b.ursprung - a.ursprung;
    return std::fabs(skalar(weg, a.richtung)) < 0.45 * std::min(a.weite, b.weite) + 0.01 * a.groesse &&
           std::fabs(skalar(weg, nachLinks(a.richtung))) < 0.25 * a.groesse;
  }

 private:
  static void dazu(Zeile& z, const Lauf& l) {
    if (l.groesse > 1.15 * z.groesse) {
      z.groesse = l.groesse;
      z.ursprung = l.ursprung;
    }
    const double von = skalar(l.ursprung, z.richtung);
    if (!l.akzent) z.strecken.push_back({von, von + l.bis - l.von});
    z.buchstaben.insert(z.buchstaben.end(), l.buchstaben.begin(), l.buchstaben.end());
  }

  // Blanks count where they stand beside letters of their own object.
  void leereEinordnen() {
    std::vector<size_t> zeileVon(_b.size(), _zeilen.size());
    for (size_t z = 0; z < _zeilen.size(); ++z)
      for (const size_t i : _zeilen[z].buchstaben) zeileVon[i] = z;
    for (const size_t i : _leere) {
      const auto bei = [&](size_t k) {
        if (k >= _b.size() || zeileVon[k] == _zeilen.size()) return false;
        Zeile& z = _zeilen[zeileVon[k]];
        if (std::fabs(skalar(_b[i].ursprung - z.ursprung, nachLinks(z.richtung))) > 0.7 * z.groesse) return false;
        z.buchstaben.push_back(i);
        zeileVon[i] = zeileVon[k];
        return true;
      };
      if (i == 0 || !bei(i - 1)) bei(i + 1);
    }
  }

  std::vector<Buchstabe>& _b;
  const bool _erkannt;
  std::vector<Zeile> _zeilen{};
  std::vector<size_t> _leere{};
  size_t _hier = 0;
};

// Text recognition tells a list column by column: its rows are lines all the same. Columns of sentences are none, nor
// those of a directory.
class Listenreihen {
 public:
  Listenreihen(const std::vector<Buchstabe>& b, std::vector<Zeile> zeilen) : _b(b), _zeilen(std::move(zeilen)) {}

  std::vector<Zeile> verbunden() {
    constexpr long WENIGSTE = 8;  // rows; the foot of a letter has fewer
    finden();
    const auto zaehlt = [this](const Reihe& r) { return istReihe(r); };
    const auto anzahl = std::ranges::count_if(_reihen, zaehlt);
    if (anzahl < WENIGSTE) return std::move(_zeilen);
    double unten = 1e9, oben = -1e9;
    for (const Reihe& r : _reihen | std::views::filter(zaehlt)) {
      unten = std::min(unten, r.hoehe);
      oben = std::max(oben, r.hoehe);
    }
    std::erase_if(_reihen, [&](const Reihe& r) { return r.hoehe < unten || r.hoehe > oben; });
    if (2 * anzahl < std::ssize(_reihen)) return std::move(_zeilen);
    std::ranges::stable_sort(_reihen, std::ranges::greater(), &Reihe::hoehe);
    std::vector<bool> darin(_zeilen.size());
    for (const Reihe& r : _reihen)
      for (const size_t i : r.zeilen) darin[i] = true;
    const size_t erste = size_t(std::ranges::find(darin, true) - darin.begin());
    const auto davor = [&](size_t i) { return i < erste || hoehe(_zeilen[i]) > oben; };  // its title may come later
    std::vector<Zeile> aus;
    for (size_t i = 0; i < _zeilen.size(); ++i)
      if (!darin[i] && davor(i)) aus.push_back(_zeilen[i]);
    for (const Reihe& r : _reihen) aus.push_back(ganz(r));
    for (size_t i = 0; i < _zeilen.size(); ++i)
      if (!darin[i] && !davor(i)) aus.push_back(_zeilen[i]);
    return aus;
  }

 private:
  struct Reihe {
    std::vector<size_t> zeilen{};  // from left to right
    double hoehe = 0, bis = 0;     // of its first line; where the last one ends
  };

  double hoehe(const Zeile& z) const { return skalar(z.ursprung, nachLinks(_richtung)); }

  // Scans are askew: each cell stands as high as the one beside it.
  void finden() {
    constexpr double GLEICH = 0.4;  // font sizes
    if (_zeilen.empty()) return;
    const auto laenge = [](const Zeile& z) { return z.buchstaben.size(); };
    _richtung = std::ranges::max(_zeilen, {}, laenge).richtung;
    std::vector<std::pair<double, size_t>> folge;
    for (size_t i = 0; i < _zeilen.size(); ++i)
      if (const Zeile& z = _zeilen[i]; !z.gebogen && !z.strecken.empty() && skalar(z.richtung, _richtung) > 0.99)
        folge.emplace_back(std::ranges::min(z.strecken, {}, &Strecke::von).von, i);
    std::ranges::sort(folge);
    for (const auto& [von, i] : folge) {
      const Zeile& z = _zeilen[i];
      Reihe* beste = nullptr;
      double naechste = GLEICH * z.groesse;
      for (Reihe& r : _reihen) {
        const double weit = std::fabs(hoehe(z) - hoehe(_zeilen[r.zeilen.back()]));
        if (weit >= naechste || r.bis > von) continue;
        naechste = weit;
        beste = &r;
      }
      if (!beste) beste = &_reihen.emplace_back(Reihe{.hoehe = hoehe(z)});
      beste->zeilen.push_back(i);
      beste->bis = std::ranges::max(z.strecken, {}, &Strecke::bis).bis;
    }
  }

  // Three cells or more side by side, and one is a number.
  bool istReihe(const Reihe& r) const {
    constexpr size_t LANG = 20;  // letters
    const auto lang = [&](size_t i) { return _zeilen[i].buchstaben.size() > LANG; };
    const auto zahl = [&](size_t i) { return u_isdigit(UChar32(_b[_zeilen[i].buchstaben[0]].text[0])) != 0; };
    return r.zeilen.size() > 2 && std::ranges::count_if(r.zeilen, lang) < 2 && std::ranges::any_of(r.zeilen, zahl);
  }

  Zeile ganz(const Reihe& r) const {
    Zeile aus = _zeilen[r.zeilen[0]];
    for (const size_t i : r.zeilen | std::views::drop(1)) {
      const Zeile& z = _zeilen[i];
      aus.groesse = std::max(aus.groesse, z.groesse);
      aus.buchstaben.insert(aus.buchstaben.end(), z.buchstaben.begin(), z.buchstaben.end());
      aus.strecken.insert(aus.strecken.end(), z.strecken.begin(), z.strecken.end());
    }
    return aus;
  }

  const std::vector<Buchstabe>& _b;
  std::vector<Zeile> _zeilen;
  std::vector<Reihe> _reihen{};
  PdfPunkt _richtung{};  // of its longest line
};

// Some programs write both columns of a page line by line: then each is read by itself.
class Spaltensatz {
 public:
  Spaltensatz(const std::vector<Buchstabe>& b, std::vector<Zeile> zeilen) : _b(b), _zeilen(std::move(zeilen)) {}

  std::vector<Zeile> getrennt() {
    std::vector<Zeile> aus;
    for (size_t i = 0; i < _zeilen.size();) {
      const size_t bis = satzAb(i);
      if (bis == i) {
        aus.push_back(std::move(_zeilen[i++]));
        continue;
      }
      for (Zeile Teile::*seite : {&Teile::links, &Teile::rechts})
        for (Teile& t : _satz)
          if (!(t.*seite).buchstaben.empty()) aus.push_back(std::move(t.*seite));
      i = bis;
    }
    return aus;
  }

 private:
  static constexpr size_t WENIGSTE = 5, LANG = 15;  // lines of such columns; letters in most of them
  static constexpr double LUECKE = 0.8;             // between the columns, in font sizes

  struct Teile {
    Zeile links, rechts;
    double ende = -1e9, anfang = 1e9;  // of the left part and of the right one
  };

  double ort(size_t i, const Zeile& z) const { return skalar(_b[i].ursprung, z.richtung); }

  Teile teilen(const Zeile& z, double mitte) const {
    Teile aus{{z.ursprung, z.richtung, z.groesse}, {z.ursprung, z.richtung, z.groesse}};
    for (const size_t i : z.buchstaben) {
      const double x = ort(i, z);
      (x < mitte ? aus.links : aus.rechts).buchstaben.push_back(i);
      if (_b[i].leer()) continue;
      if (x < mitte)
        aus.ende = std::max(aus.ende, x + _b[i].weite);
      else
        aus.anfang = std::min(aus.anfang, x);
    }
    return aus;
  }

  // The middle of the widest gap in a line.
  std::optional<double> luecke(const Zeile& z) const {
    if (z.gebogen || z.buchstaben.size() < 2 * LANG) return {};
    std::vector<std::pair<double, double>> orte;
    for (const size_t i : z.buchstaben)
      if (!_b[i].leer()) orte.emplace_back(ort(i, z), ort(i, z) + _b[i].weite);
    std::ranges::sort(orte);
    double weiteste = LUECKE * z.groesse, ende = orte.empty() ? 0 : orte.front().second;
    std::optional<double> aus;
    for (const auto& [von, bis] : orte) {
      if (von - ende > weiteste) {
        weiteste = von - ende;
        aus = (von + ende) / 2;
      }
      ende = std::max(ende, bis);
    }
    return aus;
  }

  bool folgt(const Zeile& davor, const Zeile& z) const {
    const double hinab = -skalar(z.ursprung - davor.ursprung, nachLinks(z.richtung)), g = davor.groesse;
    return !z.gebogen && skalar(davor.richtung, z.richtung) > 0.999 && std::fabs(z.groesse - g) < 0.1 * g &&
           hinab > 0.8 * g && hinab < 2.2 * g;
  }

  // Sentences go on in small letters, the cells of a table seldom do.
  bool laufend(Zeile Teile::*seite) const {
    size_t lange = 0, kleine = 0;
    for (const Teile& t : _satz) {
      const std::vector<size_t>& zeile = (t.*seite).buchstaben;
      const auto erster =
          std::ranges::min_element(zeile, {}, [&](size_t i) { return _b[i].leer() ? 1e9 : ort(i, t.*seite); });
      lange += zeile.size() >= LANG;
      kleine += erster != zeile.end() && u_islower(UChar32(_b[*erster].text[0]));
    }
    return 4 * lange >= 3 * _satz.size() && 5 * kleine >= 2 * _satz.size();
  }

  // The line behind such columns; `von` itself when none begin there. `_satz` has their lines.
  size_t satzAb(size_t von) {
    const std::optional<double> mitte = luecke(_zeilen[von]);
    _satz.clear();
    if (!mitte) return von;
    double links = -1e9, rechts = 1e9;
    size_t i = von;
    for (; i < _zeilen.size() && (i == von || folgt(_zeilen[i - 1], _zeilen[i])); ++i) {
      Teile t = teilen(_zeilen[i], *mitte);
      links = std::max(links, t.ende);
      rechts = std::min(rechts, t.anfang);
      if (rechts - links < LUECKE * _zeilen[i].groesse) break;
      _satz.push_back(std::move(t));
    }
    return _satz.size() >= WENIGSTE && laufend(&Teile::links) && laufend(&Teile::rechts) ? i : von;
  }

  const std::vector<Buchstabe>& _b;
  std::vector<Zeile> _zeilen;
  std::vector<Teile> _satz{};
};

class Zeilentext {
 public:
  Zeilentext(std::vector<Buchstabe>& b, PdfPageRawText& aus, std::set<size_t> spalten)
      : _b(b), _aus(aus), _spalten(std::move(spalten)) {}

  void zeile(Zeile& z) {
    const auto x = [&](size_t i) { return skalar(_b[i].ursprung, z.richtung); };
    if (!z.gebogen) std::ranges::stable_sort(z.buchstaben, {}, x);
    ohneZwillinge(z);
    if (!z.gebogen) fussnotenHeben(z);
    std::vector<Stueck> stuecke = mitLuecken(z);
    lesefolge(stuecke);
    schreiben(stuecke, z.richtung, !z.buchstaben.empty() && _b[z.buchstaben.front()].imBlatt);
  }

 private:
  struct Stueck {
    std::u16string text{};
    PdfRechteck kasten{};
    Zeichenangabe angabe{};
    char32_t zeichen() const { return text.empty() ? 0 : text[0]; }
  };

  void ohneZwillinge(Zeile& z) {
    std::vector<size_t> aus;
    for (const size_t i : z.buchstaben) {
      bool nochmal = false;
      for (size_t k = aus.size(), n = 0; k-- > 0 && n < 12 && !nochmal && !_b[i].leer(); ++n)
        if (Zeilenbau::istZwilling(_b[aus[k]], _b[i])) {
          if (!_b[i].tinte.leer()) _b[aus[k]].tinte = _b[aus[k]].tinte.vereint(_b[i].tinte);
          nochmal = true;
        }
      if (!nochmal) aus.push_back(i);
    }
    z.buchstaben = std::move(aus);
  }

  static bool istZiffer(char16_t c) { return c >= u'0' && c <= u'9'; }

  // How many digits follow here in one text: the marks of footnotes have two at most, amounts have more.
  size_t ziffernAb(const Zeile& z, size_t von) const {
    size_t aus = 0;
    const FPDF_PAGEOBJECT objekt = _b[z.buchstaben[von]].objekt;
    for (size_t k = von; k < z.buchstaben.size(); ++k) {
      const Buchstabe& b = _b[z.buchstaben[k]];
      if (b.leer() || b.objekt != objekt) break;
      aus += istZiffer(b.text[0]);
    }
    return aus;
  }

  // A digit, or the sign of the number behind it.
  bool hebbar(const Zeile& z, size_t k) const {
    const Buchstabe& b = _b[z.buchstaben[k]];
    if (b.text.size() != 1 || istZiffer(b.text[0])) return b.text.size() == 1;
    if (hochgestellt(b.text[0]) == b.text[0] || k + 1 == z.buchstaben.size()) return false;
    const Buchstabe& danach = _b[z.buchstaben[k + 1]];
    return danach.objekt == b.objekt && !danach.leer() && istZiffer(danach.text[0]);
  }

  // A raised digit right behind a number would make it another one: "2009¹" is not 20091, and "10⁻³" not 10-3.
  void fussnotenHeben(const Zeile& z) {
    constexpr double HOCH = 0.15, KLEIN = 0.85, NAH = 0.4;  // font sizes
    constexpr size_t ZIFFERN = 2;
    const Buchstabe *davor = nullptr, *grund = nullptr;  // the last letter that stands on the line
    for (size_t k = 0; k < z.buchstaben.size(); ++k) {
      Buchstabe& b = _b[z.buchstaben[k]];
      const bool gehoben = davor && grund && b.gemalt == grund->gemalt && hebbar(z, k) &&
                           (istZiffer(davor->text.back()) || istHochgestellt(davor->text.back())) &&
                           b.groesse < KLEIN * grund->groesse &&
                           skalar(b.ursprung - grund->ursprung, nachLinks(z.richtung)) > HOCH * grund->groesse &&
                           skalar(b.ursprung - davor->ursprung, z.richtung) - davor->weite < NAH * grund->groesse &&
                           ziffernAb(z, k) <= ZIFFERN;
      if (gehoben)
        b.text[0] = hochgestellt(b.text[0]);
      else if (!b.leer())
        grund = &b;
      davor = b.leer() ? nullptr : &b;
    }
  }

  // A single name with spaced letters, as rulings have them: the file's own blanks tell where it begins and ends.
  void gesperrteWoerter(const std::vector<size_t>& sichtbare, const std::vector<std::optional<size_t>>& leere,
                        const std::vector<double>& luecken, std::vector<double>& grenzen) const {
    constexpr double WEITESTE = 0.5;  // font sizes; crosses in a row of cells stand farther apart
    for (size_t von = 0, bis = 0; von < sichtbare.size(); von = bis) {
      bool ziffern = false;
      for (bis = von; bis == von || (bis < sichtbare.size() && !leere[bis]); ++bis)
        ziffern = ziffern || u_isdigit(_b[sichtbare[bis]].text[0]);
      const std::vector<double> innen(luecken.begin() + long(von) + 1, luecken.begin() + long(bis));
      const double weit = ziffern ? 0 : sperrung(innen);
      if (weit > 0 && weit < WEITESTE)
        std::fill_n(grenzen.begin() + long(von) + 1, innen.size(), wortgrenze(innen, true));
    }
  }

  // "A x x R x x x R x" in a seating plan: no word with spaced letters has so many crosses.
  bool sindMarken(const std::vector<size_t>& sichtbare) const {
    constexpr long VIELE = 3;
    const auto ist = [&](std::u16string_view zeichen) {
      return [&, zeichen](size_t i) { return _b[i].text == zeichen; };
    };
    return std::max(std::ranges::count_if(sichtbare, ist(u"x")), std::ranges::count_if(sichtbare, ist(u"X"))) >=
               VIELE &&
           std::ranges::all_of(sichtbare, [&](size_t i) { return u_isalpha(_b[i].text[0]); });
  }

  std::vector<Stueck> mitLuecken(const Zeile& z) const {
    std::vector<double> luecken;  // before each letter, in font sizes
    std::vector<size_t> sichtbare;
    std::vector<std::optional<size_t>> leere;  // the file's own blank there
    std::vector<double> eigene;                // how wide that is, without what justified lines add to it
    double ende = 0;
    size_t davor = 0, blank = 0, blanks = 0;
    for (const size_t i : z.buchstaben) {
      const Buchstabe& b = _b[i];
      if (b.leer()) {
        ++blanks;
        blank = i;
        continue;
      }
      const double x = z.gebogen && !sichtbare.empty()
                           ? ende + skalar(b.ursprung - _b[davor].ursprung, _b[davor].richtung) - _b[davor].weite
                           : skalar(b.ursprung, z.richtung);
      const double g = std::max(0.01, sichtbare.empty() ? b.groesse : std::min(b.groesse, _b[davor].groesse));
      luecken.push_back(sichtbare.empty() ? 0 : (x - ende) / g);
      // Some programs write blanks and take them back: what touches is one word.
      const bool einText = !sichtbare.empty() && _b[davor].objekt == b.objekt && _b[blank].objekt == b.objekt;
      const bool eigenes = einText && luecken.back() * g >= 0.3 * _b[blank].weite;
      leere.push_back(blanks > 0 && (luecken.back() > 0.06 || eigenes) ? std::optional(blank) : std::nullopt);
      eigene.push_back(einText && blanks == 1 ? std::min(luecken.back(), _b[blank].weite / g) : luecken.back());
      blanks = 0;
      ende = sichtbare.empty() ? x + b.weite : std::max(ende, x + b.weite);
      sichtbare.push_back(i);
      davor = i;
    }
    std::u32string letter;
    for (const size_t i : sichtbare) letter += _b[i].text[0];
    const std::vector<bool> punkte = fuehrungspunkte(letter);
    std::vector<double> enge, ohnePunkte;
    bool mitLeeren = false;
    for (size_t k = 1; k < sichtbare.size(); ++k) {
      if (!leere[k]) enge.push_back(luecken[k]);
      if (!leere[k] && !punkte[k - 1] && !punkte[k]) ohnePunkte.push_back(luecken[k]);
      mitLeeren = mitLeeren || leere[k].has_value();
    }
    // More digits than letters: else it is a spaced word with a number behind it. Dashes are empty cells.
    long ziffern = 0;
    for (const size_t i : sichtbare) ziffern += istZiffer(_b[i].text[0]) ? 1 : u_isalpha(_b[i].text[0]) ? -1 : 0;
    const bool marken = sindMarken(sichtbare);
    if ((ziffern > 0 && einzelneZahlen(ohnePunkte)) || marken) enge.clear(), ohnePunkte.clear();
    std::vector<double> grenzen(sichtbare.size(), wortgrenze(ohnePunkte, mitLeeren));
    if (ohnePunkte.size() < enge.size()) {
      const double beiPunkten = wortgrenze(enge, mitLeeren);
      for (size_t k = 1; k < sichtbare.size(); ++k)
        if (punkte[k - 1] || punkte[k]) grenzen[k] = beiPunkten;
    }
    if (mitLeeren) gesperrteWoerter(sichtbare, leere, luecken, grenzen);
    std::vector<double> mitten;
    if (!mitLeeren && !z.gebogen && !marken)
      for (const size_t i : sichtbare) mitten.push_back(skalar(_b[i].ursprung, z.richtung) + _b[i].weite / 2);
    const double kasten = kaestchen(mitten, z.groesse);
    // Cells of spreadsheets stand closer beside the amounts next to them than words do: how much, in font sizes. What
    // begins with a sign behind digits is another amount, however close it stands.
    const auto naeher = [&](size_t k) {
      const Buchstabe &a = _b[sichtbare[k - 1]], &b = _b[sichtbare[k]];
      if (a.objekt == b.objekt)  // printed to a file once more, a whole row is one text
        return mitLeeren && ((u_isdigit(a.text.back()) && u_isalpha(b.text[0])) ||
                             (u_isalpha(a.text.back()) && u_isdigit(b.text[0])))
                   ? 0.05
                   : 0.0;
      const bool zeichen = !u_isalnum(b.text[0]);
      const Buchstabe& erste = zeichen ? _b[sichtbare[std::min(k + 1, sichtbare.size() - 1)]] : b;
      const bool davor = u_isdigit(a.text.back()), danach = u_isdigit(erste.text[0]);
      if (davor && danach && zeichen && u_charType(b.text[0]) != U_OTHER_PUNCTUATION) return mitLeeren ? 0.16 : 0.09;
      return mitLeeren && (davor || danach) ? 0.08 : 0.0;
    };
    // A rule runs between them, and no blank had room beside it.
    const auto ueberLinie = [&](size_t k) {
      const Buchstabe &a = _b[sichtbare[k - 1]], &b = _b[sichtbare[k]];
      return a.objekt == b.objekt && a.zelle > 0 && b.zelle > 0 && a.zelle != b.zelle;
    };
    const auto naechstesWort = [&](size_t k) {
      if (ueberLinie(k) || _spalten.contains(sichtbare[k])) return true;
      return kasten > 0 ? mitten[k] - mitten[k - 1] > 1.5 * kasten : luecken[k] > grenzen[k] - naeher(k);
    };
    std::vector<Stueck> aus;
    for (size_t k = 0; k < sichtbare.size(); ++k) {
      const Buchstabe& b = _b[sichtbare[k]];
      const bool amRahmen = k > 0 && andereZelle(_b[sichtbare[k - 1]], b);
      if (k > 0 && (leere[k] || naechstesWort(k) || amRahmen)) {
        const PdfPunkt e = _b[sichtbare[k - 1]].ursprung + _b[sichtbare[k - 1]].richtung * _b[sichtbare[k - 1]].weite;
        const int zelle = _b[sichtbare[k - 1]].zelle == b.zelle ? b.zelle : 0;
        aus.push_back({u" ",
                       leere[k] ? _b[*leere[k]].tinte : PdfRechteck{e.x, e.y, e.x, e.y},
                       {zelle, float(leere[k] ? -eigene[k] : luecken[k])}});
      }
      if ((amRahmen && _b[sichtbare[k - 1]].gemalt == b.gemalt) || (k > 0 && _spalten.contains(sichtbare[k])))
        aus.back().kasten = zellenrand(b.ursprung);
      aus.push_back({b.text, b.tinte, {b.zelle}});
    }
    return aus;
  }

  // By the rules, "+963 21 555 0123" in an Arabic line would be the number "0123 555 21 963+". People mean what they
  // see.
  static void rufnummernWenden(std::vector<Stueck>& stuecke) {
    constexpr size_t WENIGSTE = 8;  // digits
    const auto ziffer = [&](size_t i) { return istZiffer(stuecke[i].zeichen()); };
    for (size_t plus = 1; plus < stuecke.size(); ++plus) {
      if (stuecke[plus].zeichen() != u'+' || !ziffer(plus - 1)) continue;
      size_t von = plus, ziffern = 0;
      while (von > 0 && (ziffer(von - 1) || (stuecke[von - 1].zeichen() == u' ' && ziffer(von))))
        ziffern += ziffer(--von);
      while (!ziffer(von)) ++von;
      if (ziffern < WENIGSTE) continue;
      const auto anfang = stuecke.begin() + long(von), ende = stuecke.begin() + long(plus) + 1;
      std::reverse(anfang, ende);
      for (auto gruppe = anfang; gruppe != ende;) {
        const auto danach = std::find_if(gruppe, ende, [](const Stueck& s) { return s.zeichen() == u' '; });
        std::reverse(gruppe + (gruppe == anfang), danach);
        gruppe = danach == ende ? ende : danach + 1;
      }
    }
  }

  // Each cell that the file tells reads its own way: "רבקה | 1909 | Odessa".
  static void lesefolge(std::vector<Stueck>& stuecke) {
    if (std::ranges::none_of(stuecke, [](const Stueck& s) { return buchstabeVonRechts(s.zeichen()); })) return;
    std::u16string sichtbar;
    for (const Stueck& s : stuecke) sichtbar += s.text[0];
    std::vector<std::vector<Stueck>> zellen;
    for (size_t von = 0, bis = 0; von < stuecke.size(); von = bis) {
      while (bis < stuecke.size() && stuecke[bis].angabe.zelle == stuecke[von].angabe.zelle) ++bis;
      const std::u16string_view hier = std::u16string_view(sichtbar).substr(von, bis - von);
      const GeleseneZeile gelesen = zeileLesen(hier, gemaltVonRechts(hier));
      std::vector<Stueck>& zelle = zellen.emplace_back();
      for (const size_t i : gelesen.folge) {
        zelle.push_back(std::move(stuecke[von + i]));
        zelle.back().text[0] = gelesen.text[zelle.size() - 1];
      }
      rufnummernWenden(zelle);
    }
    if (gemaltVonRechts(sichtbar)) std::ranges::reverse(zellen);
    stuecke.clear();
    for (std::vector<Stueck>& zelle : zellen) std::ranges::move(zelle, std::back_inserter(stuecke));
  }

  void schreiben(const std::vector<Stueck>& stuecke, PdfPunkt richtung, bool imBlatt) {
    if (stuecke.empty()) return;
    if (!_aus.fullText.empty() && !trennt(stuecke.front().zeichen(), imBlatt)) {
      const PdfRechteck kante = _aus.charRects.back();
      dazu(u"\r\n", {kante.rechts, kante.unten, kante.rechts, kante.unten}, _aus.drehung.back(), {});
    }
    const int drehung = (int(std::lround(std::atan2(richtung.y, richtung.x) * 2 / std::numbers::pi)) + 4) % 4;
    for (const Stueck& s : stuecke) dazu(s.text, s.kasten, uint8_t(drehung), s.angabe);
  }

  // A word that goes on in the next line: the hyphen becomes a mark, as PDFium sets it.
  // Spreadsheets break "Ott-Schulz" there, and hardly ever divide words.
  bool trennt(char32_t danach, bool imBlatt) {
    std::u16string& t = _aus.fullText;
    if (imBlatt && !u_islower(UChar32(danach))) return false;
    if (t.size() < 2 || !istTrennstrich(t.back()) || !u_isalpha(t[t.size() - 2]) || !u_isalpha(UChar32(danach)))
      return false;
    t.back() = TRENNMARKE;
    return true;
  }

  void dazu(std::u16string_view text, const PdfRechteck& kasten, uint8_t drehung, const Zeichenangabe& angabe) {
    _aus.fullText += text;
    _aus.charRects.resize(_aus.fullText.size(), kasten);
    _aus.drehung.resize(_aus.fullText.size(), drehung);
    _aus.angaben.resize(_aus.fullText.size(), angabe);
  }

  std::vector<Buchstabe>& _b;
  PdfPageRawText& _aus;
  const std::set<size_t> _spalten;  // numbers of the next column that begin without a gap
};

// Marks that have no room of their own belong to the letter that they stand on.
void zeichenVerbinden(std::vector<Buchstabe>& b) {
  const auto haengt = [](char16_t c) {
    const int8_t art = u_charType(c);
    return art == U_NON_SPACING_MARK || art == U_ENCLOSING_MARK;
  };
  for (size_t i = 0; i < b.size(); ++i) {
    if (b[i].text.empty() || !haengt(b[i].text[0])) continue;
    const double anfang = skalar(b[i].ursprung, b[i].richtung);
    // Fonts place points by their ink; where that is unknown, by their beginning.
    const bool gezeichnet = !b[i].tinte.leer() && b[i].tinte.breite() < b[i].groesse;
    const double x = gezeichnet ? skalar(b[i].tinte.mitte(), b[i].richtung) : anfang + b[i].weite / 2;
    std::optional<size_t> bester;
    double naechster = 1e9;
    for (size_t k = i > 3 ? i - 3 : 0; k < std::min(b.size(), i + 4); ++k) {
      if (k == i || b[k].text.empty() || b[k].leer() || haengt(b[k].text[0])) continue;
      if (std::fabs(skalar(b[k].ursprung - b[i].ursprung, nachLinks(b[i].richtung))) > b[i].groesse) continue;
      const double von = skalar(b[k].ursprung, b[i].richtung), nah = 0.01 * b[i].groesse;
      // In lines from the right, points without a width come before their letter, at its beginning.
      const bool davor = k > i && b[i].weite < nah && std::fabs(von - anfang) < nah && buchstabeVonRechts(b[k].text[0]);
      // Of a mark without a width PDFium tells where the letter behind it ends.
      const bool darauf = k + 1 == i && b[i].weite < nah && b[i].tinte.breite() > 0 &&
                          kanten(b[i].tinte, b[i].richtung).first < anfang - 10 * nah &&
                          std::fabs(von + b[k].weite - anfang) < 5 * nah && !buchstabeVonRechts(b[k].text[0]);
      const double weit = davor || darauf ? -1 : std::max({0.0, von - x, x - von - b[k].weite}) + (k < i ? 0 : nah);
      if (weit < naechster) naechster = weit, bester = k;
    }
    if (!bester || naechster > 0.6 * b[i].groesse) continue;
    const double ende = anfang + b[i].weite - skalar(b[*bester].ursprung, b[i].richtung);
    const bool dahinter = *bester + 1 == i && std::fabs(ende - b[i].weite - b[*bester].weite) < 0.01 * b[i].groesse;
    if (dahinter) b[*bester].weite = ende;  // a mark with room of its own leaves no gap
    b[*bester].text += b[i].text;
    if (!b[i].tinte.leer()) b[*bester].tinte = b[*bester].tinte.vereint(b[i].tinte);
    b[i].text.clear();
  }
  std::erase_if(b, [](const Buchstabe& x) { return x.text.empty(); });
}

// TeX opens a quotation with a closing mark that it lowers.
void anfuehrungenHeben(std::vector<Buchstabe>& b) {
  for (size_t i = 0; i + 1 < b.size(); ++i) {
    if (b[i].text != u"”" && b[i].text != u"’") continue;
    const PdfPunkt weg = b[i + 1].ursprung - b[i].ursprung, hinauf = nachLinks(b[i].richtung);
    const double hoehe = skalar(weg, hinauf), g = b[i].groesse;
    if (hoehe < 0.3 * g || hoehe > 0.8 * g || std::fabs(skalar(weg, b[i].richtung) - b[i].weite) > 0.5 * g) continue;
    b[i].text = b[i].text == u"”" ? u"„" : u"‚";
    b[i].ursprung = b[i].ursprung + hinauf * hoehe;
  }
}

}  // namespace

PdfPageRawText zeilenAusBuchstaben(std::vector<Buchstabe> buchstaben, bool erkannt) {
  PdfPageRawText aus;
  amRahmenEnden(buchstaben);
  zeichenVerbinden(buchstaben);
  anfuehrungenHeben(buchstaben);
  std::vector<Zeile> zeilen = Zeilenbau(buchstaben, erkannt).zeilen();
  if (erkannt) zeilen = Listenreihen(buchstaben, std::move(zeilen)).verbunden();
  std::vector<std::vector<size_t>> gedruckte;
  if (!erkannt)
    for (const Zeile& z : zeilen) gedruckte.push_back(z.buchstaben);
  Zeilentext text(buchstaben, aus, beruehrendeSpalten(buchstaben, gedruckte));
  for (Zeile& z : Spaltensatz(buchstaben, std::move(zeilen)).getrennt()) text.zeile(z);
  if (std::ranges::all_of(aus.angaben, [](const Zeichenangabe& a) { return a == Zeichenangabe(); }))
    aus.angaben.clear();
  return aus;
}

}  // namespace ostrel

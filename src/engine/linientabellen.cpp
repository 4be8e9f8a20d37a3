#include "engine/linientabellen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <deque>
#include <functional>
#include <map>
#include <numeric>
#include <optional>
#include <unordered_map>
#include <utility>

#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "engine/dateitabellen.h"
#include "engine/spaltenweiss.h"
#include "engine/tabellenreihen.h"
#include "engine/textlesung.h"
#include "engine/zeilenmasse.h"
#include "grund/betrag.h"
#include "grund/leserichtung.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Damaged matrices lead anywhere, and sorting needs numbers.
bool endlich(const PdfRechteck& r) { return std::isfinite(r.links + r.unten + r.rechts + r.oben); }

// What belongs to one border is one rule, whatever it was put together from.
Striche verbunden(Striche striche) {
  constexpr double KURZ = 6;  // points: no cell is as small
  std::ranges::sort(striche, {}, &Strich::ort);
  Striche aus;
  for (auto von = striche.begin(), bis = von; von != striche.end(); von = bis) {
    bis = std::find_if(von, striche.end(), [&](const Strich& s) { return s.ort - von->ort > DICK; });
    const double ort = (von->ort + (bis - 1)->ort) / 2;
    std::sort(von, bis, [](const Strich& a, const Strich& b) { return a.von < b.von; });
    const size_t anfang = aus.size();
    for (auto s = von; s != bis; ++s)
      if (aus.size() > anfang && s->von < aus.back().bis + DICK)
        aus.back().bis = std::max(aus.back().bis, s->bis);
      else
        aus.push_back({ort, s->von, s->bis});
  }
  std::erase_if(aus, [](const Strich& s) { return s.bis - s.von < KURZ; });
  return aus;
}

// The straight lines of a page, as one reads most of its text.
class Zeichnung {
 public:
  Zeichnung(const Inhaltsstrom& seite, PdfTextDirection richtung, const std::vector<Buchstabe>& buchstaben)
      : _richtung(richtung), _buchstaben(buchstaben) {
    lesen(seite, {});
    if (_punkte < 0) return;  // a plan
    _stuecke = _waagerecht;
    for (const PdfRechteck& f : _flaechen)
      for (const double y : {f.unten, f.oben}) _stuecke.push_back({y, f.links, f.rechts});
    _waagerecht = verbunden(std::move(_waagerecht));
    _senkrecht = verbunden(std::move(_senkrecht));
    _zwischenReihen = ohneSpalten();
    flaechenEinordnen();
  }

  // Rules and edges of bands that no upright rule meets but at their ends.
  const Striche& zwischenReihen() const { return _zwischenReihen; }
  const Striche& stuecke() const { return _stuecke; }  // of which these were put together

  // Those that hang together.
  std::vector<std::pair<Striche, Striche>> teile() const {
    constexpr size_t MEISTE = 4'000'000;  // comparisons; no table that people read needs as many
    const size_t w = _waagerecht.size(), s = _senkrecht.size();
    if (_punkte < 0 || w * s > MEISTE) return {};
    std::vector<size_t> gruppe(w + s);
    std::iota(gruppe.begin(), gruppe.end(), 0);
    const auto wurzel = [&](size_t i) {
      while (gruppe[i] != i) i = gruppe[i] = gruppe[gruppe[i]];
      return i;
    };
    for (size_t i = 0; i < w; ++i)
      for (size_t k = 0; k < s; ++k)
        if (_waagerecht[i].beruehrt(_senkrecht[k].ort, _senkrecht[k].von, _senkrecht[k].bis))
          gruppe[wurzel(i)] = wurzel(w + k);
    std::map<size_t, std::pair<Striche, Striche>> aus;
    for (size_t i = 0; i < w; ++i) aus[wurzel(i)].first.push_back(_waagerecht[i]);
    for (size_t k = 0; k < s; ++k) aus[wurzel(w + k)].second.push_back(_senkrecht[k]);
    std::vector<std::pair<Striche, Striche>> alle;
    for (auto& [_, teil] : aus)
      if (teil.first.size() > 1 && !teil.second.empty()) alle.push_back(std::move(teil));
    return alle;
  }

 private:
  void lesen(const Inhaltsstrom& strom, const PdfMatrix& hin) {
    for (const Malobjekt& o : strom.objekte) {
      if (_punkte < 0) return;
      if (o.kinder) lesen(*o.kinder, o.matrix.dann(hin));
      if (o.art == Malart::pfad) pfad(o, hin);
    }
  }

  void pfad(const Malobjekt& o, const PdfMatrix& hin) {
    _punkte -= long(o.punkte.size());
    _rahmen = o.rahmen ? std::optional(hin.rahmen(*o.rahmen)) : std::nullopt;
    const PdfMatrix matrix = o.matrix.dann(hin);
    std::optional<PdfRechteck> davor;
    Linienzug zug;
    const auto fertig = [&] {
      if (zug.size() > 1) davor = teil(zug, o.strich, davor);
      zug.clear();
    };
    for (const PfadPunkt& p : o.punkte) {
      if (p.art == PfadPunkt::Art::anfang) fertig();
      if (p.art == PfadPunkt::Art::kurve) return;  // no rule, and no frame
      zug.push_back(matrix.punkt(p.x, p.y));
    }
    fertig();
  }

  // Answers the area that it fills; `davor`: the one that its path filled last.
  std::optional<PdfRechteck> teil(const Linienzug& zug, bool strich, const std::optional<PdfRechteck>& davor) {
    constexpr double KAESTCHEN = 11;  // points: boxes to tick are no cells
    const PdfRechteck kasten = PdfRechteck::ausPunkten(zug);
    const double dick = std::min(kasten.breite(), kasten.hoehe()), lang = std::max(kasten.breite(), kasten.hoehe());
    if (dick <= DICK) {
      dazu(kasten);
      return {};
    }
    if (lang < KAESTCHEN) return {};
    const bool rahmen = !strich && davor && davor->ungefaehr(kasten, DICK);  // what is left between two of them
    if (strich || rahmen)
      for (size_t i = 1; i < zug.size(); ++i) dazu(PdfRechteck::ausPunkten(zug[i - 1], zug[i]));
    else if (zug.size() > 3 && endlich(kasten))
      _flaechen.push_back(gelesen(kasten, _richtung));
    return kasten;
  }

  void dazu(PdfRechteck r) {
    if (_rahmen) {
      r = gemeinsam(r, *_rahmen);
      if (r.links > r.rechts || r.unten > r.oben) return;
    }
    if (!endlich(r)) return;
    r = gelesen(r, _richtung);
    const PdfPunkt mitte = r.mitte();
    if (r.hoehe() <= DICK && r.breite() > r.hoehe()) _waagerecht.push_back({mitte.y, r.links, r.rechts});
    if (r.breite() <= DICK && r.hoehe() > r.breite()) _senkrecht.push_back({mitte.x, r.unten, r.oben});
  }

  Striche ohneSpalten() const {
    constexpr size_t MEISTE = 20'000;
    if (_stuecke.size() + _senkrecht.size() > MEISTE) return {};
    Striche aus = verbunden(_stuecke);
    std::erase_if(aus, [&](const Strich& w) {
      return std::ranges::any_of(_senkrecht, [&](const Strich& s) {
        return w.von + DICK < s.ort && s.ort < w.bis - DICK && w.beruehrt(s.ort, s.von, s.bis);
      });
    });
    return aus;
  }

  // Bands from rule to rule end where a row or a column does. Bars of a redaction have taken the rules that they touch,
  // also all those between the rows over which they reach.
  void flaechenEinordnen() {
    constexpr size_t MEISTE = 2'000;
    if (_flaechen.size() > MEISTE || _waagerecht.size() + _senkrecht.size() > MEISTE) return;
    const auto liegtAuf = [](const Striche& striche, double ort, double von, double bis) {
      return std::ranges::any_of(striche, [&](const Strich& s) {
        return std::fabs(s.ort - ort) < DICK / 2 && s.von < bis - DICK && von + DICK < s.bis;
      });
    };
    std::vector<PdfPunkt> mitten;  // of the letters' ink: below a bar over their upper half, dots and hyphens are left
    if (!_flaechen.empty())
      for (const Buchstabe& b : _buchstaben)
        if (!b.leer()) mitten.push_back(gelesen(b.tinte.leer() ? b.platz() : b.tinte, _richtung).mitte());
    const auto istBalken = [&](const PdfRechteck& f) {
      return std::ranges::none_of(mitten, [&](PdfPunkt p) { return f.enthaelt(p); });
    };
    const auto fehltZwischen = [](const Strich& s, double davor, double dahinter, double von, double bis) {
      return davor - DICK < s.ort && s.ort < dahinter + DICK &&
             (std::fabs(s.bis - von) < DICK || std::fabs(s.von - bis) < DICK);
    };
    Striche waagerecht = _waagerecht, senkrecht = _senkrecht;
    for (const PdfRechteck& f : _flaechen) {
      const bool spalten =
                     liegtAuf(_senkrecht, f.links, f.unten, f.oben) && liegtAuf(_senkrecht, f.rechts, f.unten, f.oben),
                 reihen = liegtAuf(_waagerecht, f.unten, f.links, f.rechts) &&
                          liegtAuf(_waagerecht, f.oben, f.links, f.rechts);
      if (!spalten && !reihen && istBalken(f)) {
        for (const Strich& s : _waagerecht)
          if (fehltZwischen(s, f.unten, f.oben, f.links, f.rechts)) waagerecht.push_back({s.ort, f.links, f.rechts});
        for (const Strich& s : _senkrecht)
          if (fehltZwischen(s, f.links, f.rechts, f.unten, f.oben)) senkrecht.push_back({s.ort, f.unten, f.oben});
      }
      if (spalten)
        for (const double y : {f.unten, f.oben}) waagerecht.push_back({y, f.links, f.rechts});
      if (reihen)
        for (const double x : {f.links, f.rechts}) senkrecht.push_back({x, f.unten, f.oben});
    }
    if (waagerecht.size() > _waagerecht.size()) _waagerecht = verbunden(std::move(waagerecht));
    if (senkrecht.size() > _senkrecht.size()) _senkrecht = verbunden(std::move(senkrecht));
  }

  const PdfTextDirection _richtung;
  const std::vector<Buchstabe>& _buchstaben;
  long _punkte = 200'000;  // that are still looked at
  std::optional<PdfRechteck> _rahmen{};
  Striche _waagerecht{}, _senkrecht{}, _stuecke{}, _zwischenReihen{};
  std::vector<PdfRechteck> _flaechen{};
};

struct Linienzelle {
  size_t reihe = 0, spalte = 0, reihen = 0, spalten = 0;
  PdfRechteck kasten = PdfRechteck::ausPunkten(std::vector<PdfPunkt>());
  bool rechteckig = true;
};

// The cells between rules that hang together. One without a rule through it spans several rows or columns.
class Gitter {
 public:
  Gitter(const Striche& waagerecht, const Striche& senkrecht)
      : _x(grenzen(senkrecht, waagerecht)), _y(grenzen(waagerecht, senkrecht)) {
    constexpr size_t MEISTE = 20'000;
    if (breite() < 1 || hoehe() < 1 || breite() * hoehe() > MEISTE) return;
    _rechtsZu.resize(breite() * hoehe());
    _obenZu.resize(breite() * hoehe());
    waende(_rechtsZu, senkrecht, _x, _y, 1, breite());
    waende(_obenZu, waagerecht, _y, _x, breite(), 1);
    _feld.assign(breite() * hoehe(), OHNE);
    for (size_t i = 0; i < _feld.size(); ++i)
      if (_feld[i] == OHNE) fuellen(i);
  }

  const std::vector<Linienzelle>& zellen() const { return _zellen; }
  size_t breite() const { return _x.size() - 1; }
  size_t hoehe() const { return _y.size() - 1; }
  PdfRechteck flaeche() const { return {_x.front(), _y.front(), _x.back(), _y.back()}; }
  double spaltenbreite(size_t spalte) const { return _x[spalte + 1] - _x[spalte]; }
  size_t spalteBei(double x) const { return feldBei(_x, x); }
  size_t reiheBei(double y) const { return hoehe() - 1 - feldBei(_y, y); }
  Linienzelle feld(size_t reihe, size_t spalte) const {
    const size_t z = hoehe() - 1 - reihe;
    return {.reihe = reihe,
            .spalte = spalte,
            .reihen = 1,
            .spalten = 1,
            .kasten = {_x[spalte], _y[z], _x[spalte + 1], _y[z + 1]}};
  }

  const Linienzelle* bei(PdfPunkt p) const {
    const size_t s = feldBei(_x, p.x), z = feldBei(_y, p.y);
    return _zellen.empty() || s >= breite() || z >= hoehe() ? nullptr : &_zellen[_feld[z * breite() + s]];
  }

 private:
  static constexpr size_t OHNE = size_t(-1);

  static size_t feldBei(const std::vector<double>& grenzen, double ort) {  // outside: as many as there are, or OHNE
    return size_t(std::ranges::upper_bound(grenzen, ort) - grenzen.begin()) - 1;
  }

  // Tables may be open at their sides.
  static std::vector<double> grenzen(const Striche& quer, const Striche& laengs) {
    constexpr double OFFEN = 8;  // points
    std::vector<double> aus;
    for (const Strich& s : quer) aus.push_back(s.ort);
    std::ranges::sort(aus);
    aus.erase(std::ranges::unique(aus).begin(), aus.end());
    const double von = std::ranges::min(laengs, {}, &Strich::von).von,
                 bis = std::ranges::max(laengs, {}, &Strich::bis).bis;
    if (von < aus.front() - OFFEN) aus.insert(aus.begin(), von);
    if (bis > aus.back() + OFFEN) aus.push_back(bis);
    return aus;
  }

  // Between which fields there is a rule: `schritt` from one to the next across it, `entlang` along it.
  static void waende(std::vector<bool>& zu, const Striche& striche, const std::vector<double>& quer,
                     const std::vector<double>& laengs, size_t schritt, size_t entlang) {
    constexpr double MEIST = 0.6;
    for (const Strich& s : striche) {
      const size_t k = size_t(std::ranges::lower_bound(quer, s.ort) - quer.begin());
      for (size_t i = 0; k > 0 && i + 1 < laengs.size(); ++i)
        if (std::min(s.bis, laengs[i + 1]) - std::max(s.von, laengs[i]) > MEIST * (laengs[i + 1] - laengs[i]))
          zu[(k - 1) * schritt + i * entlang] = true;
    }
  }

  void fuellen(size_t anfang) {
    Linienzelle zelle{.reihe = hoehe(), .spalte = breite()};
    size_t felder = 0, letzteReihe = 0, letzteSpalte = 0;
    std::vector<size_t> offen{anfang};
    _feld[anfang] = _zellen.size();
    const auto weiter = [&](size_t feld, bool wand) {
      if (wand || _feld[feld] != OHNE) return;
      _feld[feld] = _zellen.size();
      offen.push_back(feld);
    };
    while (!offen.empty()) {
      const size_t i = offen.back(), s = i % breite(), z = i / breite(), reihe = hoehe() - 1 - z;
      offen.pop_back();
      ++felder;
      zelle.kasten = zelle.kasten.vereint({_x[s], _y[z], _x[s + 1], _y[z + 1]});
      zelle.reihe = std::min(zelle.reihe, reihe), letzteReihe = std::max(letzteReihe, reihe);
      zelle.spalte = std::min(zelle.spalte, s), letzteSpalte = std::max(letzteSpalte, s);
      if (s + 1 < breite()) weiter(i + 1, _rechtsZu[i]);
      if (s > 0) weiter(i - 1, _rechtsZu[i - 1]);
      if (z + 1 < hoehe()) weiter(i + breite(), _obenZu[i]);
      if (z > 0) weiter(i - breite(), _obenZu[i - breite()]);
    }
    zelle.reihen = letzteReihe - zelle.reihe + 1;
    zelle.spalten = letzteSpalte - zelle.spalte + 1;
    zelle.rechteckig = felder == zelle.reihen * zelle.spalten;
    _zellen.push_back(zelle);
  }

  std::vector<double> _x, _y;
  std::vector<bool> _rechtsZu{}, _obenZu{};  // of the fields between two rules each, from the lowest row on
  std::vector<size_t> _feld{};               // to which cell each belongs
  std::vector<Linienzelle> _zellen{};
};

struct Wort {
  size_t von = 0, bis = 0;  // letters
  PdfRechteck kasten{};     // as one reads the page
  double groesse = 0;
  bool folgt = false;   // right behind the one before it, in one text
  bool gerade = false;  // it runs as most of the page does
};

struct Zeile {  // of a cell
  std::vector<const Wort*> worte{};
  double hoehe = 0, links = 0, rechts = 0;
  int absatz = 0;
  std::u16string text{};
};

// The texts between the rules of one grid.
class Linientabelle {
 public:
  Linientabelle(const Gitter& gitter, const std::vector<Buchstabe>& buchstaben,
                Spaltenlinien spalten = Spaltenlinien::gezeichnet)
      : _gitter(gitter), _b(buchstaben), _spalten(spalten) {}

  // Whether the rules are those of a table; `worteVon`: how many each text object has.
  bool lesen(const std::vector<Wort>& worte, const std::unordered_map<FPDF_PAGEOBJECT, size_t>& worteVon) {
    constexpr size_t WENIGSTE = 4, QUER = 20;  // words; one in so many may lie on a rule
    size_t quer = 0, alle = 0;
    std::unordered_map<FPDF_PAGEOBJECT, size_t> hier;
    const Linienzelle* davor = nullptr;
    for (const Wort& w : worte) {
      const Linienzelle* dort = _gitter.bei(w.kasten.mitte());
      if (!w.folgt) davor = nullptr;
      if (!dort && !davor) continue;
      _leer = false;
      if (_b[w.von].zelle > 0 || (dort && !dort->rechteckig)) return false;
      ++alle;
      ++hier[_b[w.von].objekt];
      const PdfRechteck innen = w.kasten.erweitert(-std::min(1.0, 0.1 * w.groesse));
      const Linienzelle* anfang = _gitter.bei({innen.links, innen.mitte().y});
      quer += anfang != _gitter.bei({innen.rechts, innen.mitte().y}) ||
              _gitter.bei({innen.mitte().x, innen.unten}) != _gitter.bei({innen.mitte().x, innen.oben});
      if (!davor) davor = anfang ? anfang : dort;  // what is too wide for its cell goes over the next one
      _worte[davor].push_back(&w);
    }
    if (alle < WENIGSTE || QUER * quer > alle) return false;
    if (std::ranges::any_of(hier, [&](const auto& o) { return worteVon.at(o.first) != o.second; })) return false;
    zeilenBilden();
    if (hatSpaltenOhneLinie()) return false;
    const bool spalten = spaltenTrennen(), reihen = reihenTrennen();
    if (spalten || reihen) {
      _zeilen.clear();
      zeilenBilden();
    }
    if (!hatReihenUndSpalten() || istRahmen() || (_spalten == Spaltenlinien::gezeichnet && istKamm()) ||
        hatReihenOhneLinie())
      return false;
    summenDazu(worte, worteVon);
    return true;
  }

  bool leer() const { return _leer; }

  // The letters of each cell, in the order of the table; columns without any text only count where most rows have them.
  template <class F>
  void zellen(F&& dazu) const {
    constexpr double ENG = 6;  // points
    std::vector<size_t> anfaenge(_gitter.breite());
    for (const Linienzelle& z : _gitter.zellen()) anfaenge[z.spalte] += z.reihen;
    for (size_t& n : anfaenge) n = 2 * n > _gitter.hoehe();
    for (const auto& [zelle, _] : _zeilen) anfaenge[zelle->spalte] = 1;
    // The frame of a field stands within its cell.
    for (size_t s = 0; s + 1 < anfaenge.size(); ++s)
      if (_gitter.spaltenbreite(s) < ENG && anfaenge[s] > 0) anfaenge[s] = 0, anfaenge[s + 1] = 1;
    std::vector<size_t> nummern(anfaenge.size());
    std::exclusive_scan(anfaenge.begin(), anfaenge.end(), nummern.begin(), size_t(0));
    for (const auto& [zelle, zeilen] : _zeilen)
      for (const Zeile& z : zeilen)
        for (const Wort* w : z.worte) dazu(*w, int(zelle->reihe), int(nummern[zelle->spalte]), z.absatz);
  }

 private:
  void zeilenBilden() {
    double rand = 1e9;  // between the rules and their texts
    for (const auto& [zelle, worte] : _worte)
      for (const Wort* w : worte)
        if (zelle->kasten.enthaelt(w->kasten.mitte()))
          rand = std::min({rand, w->kasten.links - zelle->kasten.links, zelle->kasten.rechts - w->kasten.rechts});
    for (auto& [zelle, worte] : _worte) {
      std::vector<Zeile>& zeilen = _zeilen[zelle];
      std::ranges::stable_sort(worte, std::greater(), [](const Wort* w) { return w->kasten.unten; });
      for (const Wort* w : worte) {
        if (zeilen.empty() || (w->gerade && zeilen.back().hoehe - w->kasten.unten > w->groesse / 2))
          zeilen.push_back({.hoehe = w->kasten.unten, .links = w->kasten.links, .rechts = w->kasten.rechts});
        Zeile& z = zeilen.back();
        z.worte.push_back(w);
        z.links = std::min(z.links, w->kasten.links);
        z.rechts = std::max(z.rechts, w->kasten.rechts);
      }
      for (Zeile& z : zeilen) {
        std::ranges::stable_sort(z.worte, {}, [](const Wort* w) { return w->kasten.links; });
        for (const Wort* w : std::exchange(z.worte, {})) zeileErgaenzen(z, *w);
        if (_spalten == Spaltenlinien::keine && zelle->spalten == 1)
          _textbreiten[zelle->spalte] = std::max(_textbreiten[zelle->spalte], z.rechts - z.links);
      }
    }
    for (auto& [zelle, zeilen] : _zeilen)
      for (size_t i = 1; i < zeilen.size(); ++i)
        zeilen[i].absatz = zeilen[i - 1].absatz + beginntAbsatz(zeilen[i - 1], zeilen[i], *zelle, rand);
  }

  // Striped tables may have the rules between their columns in every other row alone. In the rows without, there is
  // wide white around the places of these rules.
  bool spaltenTrennen() {
    bool getrennt = false;
    for (const Linienzelle& zelle : _gitter.zellen()) {
      const auto worte = _worte.find(&zelle);
      if (worte == _worte.end() || zelle.reihen > 1 || zelle.spalten < _gitter.breite()) continue;
      std::map<size_t, std::vector<const Wort*>> spalten;
      for (const Wort* w : worte->second) spalten[_gitter.spalteBei(w->kasten.links)].push_back(w);
      if (!istReiheOhneLinien(spalten)) continue;
      _worte.erase(worte);
      for (auto& [spalte, hier] : spalten)
        _worte[&_getrennt.emplace_back(_gitter.feld(zelle.reihe, spalte))] = std::move(hier);
      getrennt = true;
    }
    return getrennt;
  }

  // Others leave out the rules of their first column: then each of its lines begins beside another row.
  bool reihenTrennen() {
    constexpr size_t VIELE = 4;
    std::multimap<size_t, double> anfaenge;
    for (const auto& [zelle, zeilen] : _zeilen)
      if (zelle->reihen == 1) anfaenge.emplace(zelle->reihe, zeilen.front().hoehe);
    bool getrennt = false;
    for (const Linienzelle& zelle : _gitter.zellen()) {
      if (zelle.reihen < VIELE || zelle.spalten > 1) continue;
      const auto worte = _worte.find(&zelle);
      if (worte == _worte.end()) continue;
      std::map<size_t, std::vector<const Wort*>> reihen;
      for (const Wort* w : worte->second) reihen[_gitter.reiheBei(w->kasten.mitte().y)].push_back(w);
      if (reihen.size() < VIELE || !stehenNeben(reihen, anfaenge, zelle.reihe == 0)) continue;
      _worte.erase(worte);
      for (auto& [reihe, hier] : reihen)
        _worte[&_getrennt.emplace_back(_gitter.feld(reihe, zelle.spalte))] = std::move(hier);
      getrennt = true;
    }
    return getrennt;
  }

  // The lines of an address may stand beside rows of one line each, too: there are few of them, in even steps, and none
  // beside the headings.
  static bool stehenNeben(const std::map<size_t, std::vector<const Wort*>>& reihen,
                          const std::multimap<size_t, double>& anfaenge, bool mitKopf) {
    constexpr size_t ADRESSE = 6;
    std::vector<double> schritte;
    std::optional<double> davor;
    for (const auto& [reihe, worte] : reihen) {
      const double hoehe =
          (*std::ranges::max_element(worte, {}, [](const Wort* w) { return w->kasten.unten; }))->kasten.unten;
      const auto [von, bis] = anfaenge.equal_range(reihe);
      if (std::none_of(von, bis, [&](const auto& a) { return std::fabs(a.second - hoehe) < DICK; })) return false;
      if (davor) schritte.push_back(*davor - hoehe);
      davor = hoehe;
    }
    const auto [kleinster, groesster] = std::ranges::minmax(schritte);
    return mitKopf || reihen.size() > ADRESSE || groesster - kleinster > DICK;
  }

  // Two labels in a wide box of a form are none.
  bool istReiheOhneLinien(const std::map<size_t, std::vector<const Wort*>>& spalten) const {
    constexpr size_t VIELE = 3;
    constexpr double WEIT = 1;  // font sizes
    if (spalten.size() < 2) return false;
    std::optional<double> davor;
    for (const auto& [spalte, worte] : spalten) {
      double rechts = worte.front()->kasten.rechts;
      for (const Wort* w : worte) {
        if (!w->gerade || spalte >= _gitter.breite() || spalte != _gitter.spalteBei(w->kasten.rechts) ||
            (davor && w->kasten.links - *davor < WEIT * w->groesse))
          return false;
        rechts = std::max(rechts, w->kasten.rechts);
      }
      davor = rechts;
    }
    Zeile letzte;
    for (const Wort* w : spalten.rbegin()->second) zeileErgaenzen(letzte, *w);
    return spalten.size() >= std::min(VIELE, _gitter.breite()) || istBetrag(letzte);
  }

  // Its first word would have had room in the line above. Changed texts remember theirs, which may be narrower.
  bool beginntAbsatz(const Zeile& davor, const Zeile& zeile, const Linienzelle& zelle, double rand) const {
    constexpr double LEER = 0.5;  // font sizes, with what programs take for a hyphen
    const Wort& wort = *zeile.worte.front();
    const std::optional<Lesemarke> marke = lesemarke(_b[wort.von].objekt);
    const auto text = zelle.spalten == 1 ? _textbreiten.find(zelle.spalte) : _textbreiten.end();
    const double raum = marke && marke->breite > 0   ? marke->breite
                        : text != _textbreiten.end() ? text->second
                                                     : zelle.kasten.breite() - 2 * std::max(rand, 0.0);
    return !istGeteilterWert(davor.text, zeile.text) &&
           davor.rechts - davor.links + wort.kasten.breite() + LEER * wort.groesse < raum;
  }

  // Heads, and the beginnings of rows to fill in.
  bool istVordruck(const std::map<size_t, size_t>& reihen) const {
    constexpr size_t WENIGSTE = 3;
    const auto kopf = reihen.find(0);
    return kopf != reihen.end() && kopf->second >= WENIGSTE && kopf->second == _gitter.breite() &&
           reihen.size() == _gitter.hoehe();
  }

  // In a drawing no row is full. The last row of a table may stand alone on its page.
  bool hatReihenUndSpalten() const {
    if (_gitter.hoehe() == 1) return 2 * _zeilen.size() > _gitter.breite();
    std::map<size_t, size_t> reihen, spalten, gefuellt;
    for (const auto& [zelle, _] : _zeilen)
      ++reihen[zelle->reihe], ++spalten[zelle->spalte], gefuellt[zelle->reihe] += zelle->spalten;
    const auto mehrere = [](const auto& r) { return r.second > 1; };
    return istVordruck(reihen) ||
           (std::ranges::count_if(reihen, mehrere) > 1 && std::ranges::count_if(spalten, mehrere) > 1 &&
            std::ranges::any_of(gefuellt, [&](const auto& r) { return 2 * r.second > _gitter.breite(); }));
  }

  // Rules between the texts of a page, or around all of it, make no cells.
  bool istRahmen() const {
    constexpr size_t LANG = 12;  // lines
    size_t lange = 0, alle = 0;
    for (const auto& [_, zeilen] : _zeilen) {
      alle += zeilen.size();
      if (zeilen.size() > LANG) lange += zeilen.size();
    }
    return 3 * lange > alle;
  }

  // A form has a box for each letter of a number.
  bool istKamm() const {
    constexpr size_t WENIGSTE = 4;
    constexpr double SCHMAL = 1.8;  // font sizes
    const auto einzelne = std::ranges::count_if(_zeilen, [](const auto& z) {
      const Zeile& erste = z.second.front();
      return z.second.size() == 1 && erste.text.size() == 1 &&
             z.first->kasten.breite() < SCHMAL * erste.worte.front()->groesse;
    });
    return size_t(einzelne) >= WENIGSTE && 3 * size_t(einzelne) > _zeilen.size();
  }

  // Where a redaction took rules along, several columns are left in one cell: the white between them runs down through
  // its lines. In justified text there may be as much in a line, but not below it.
  bool hatSpaltenOhneLinie() const {
    constexpr double WEIT = 2;  // font sizes
    for (const auto& [_, zeilen] : _zeilen) {
      std::vector<std::pair<double, double>> davor;
      for (const Zeile& z : zeilen) {
        std::vector<std::pair<double, double>> hier;
        for (size_t i = 1; i < z.worte.size(); ++i) {
          const double von = z.worte[i - 1]->kasten.rechts, bis = z.worte[i]->kasten.links,
                       weit = WEIT * z.worte[i]->groesse;
          if (bis - von < weit) continue;
          hier.emplace_back(von, bis);
          if (std::ranges::any_of(
                  davor, [&](const auto& d) { return std::min(d.second, bis) - std::max(d.first, von) > weit / 2; }))
            return true;
        }
        davor = std::move(hier);
      }
    }
    return false;
  }

  // Invoices often have rules between their columns alone, and lists have one after every few rows: then two amounts
  // stand below one another, or several lines of a row begin beside those of its first cell.
  bool hatReihenOhneLinie() const {
    constexpr size_t ZU_VIELE = 4, ANTEIL = 3;
    size_t reihen = 0, mehrfache = 0;
    for (auto von = _zeilen.begin(), bis = von; von != _zeilen.end(); von = bis) {
      bis = std::find_if(von, _zeilen.end(), [&](const auto& z) { return z.first->reihe != von->first->reihe; });
      const std::vector<double> erste = absatzanfaenge(von->second);
      size_t daneben = 0;
      for (auto z = von; z != bis; ++z) {
        if (hatMehrereBetraege(z->second)) return true;
        if (z == von) continue;
        const std::vector<double> hier = absatzanfaenge(z->second);
        const auto gleichHoch = [&](double h) {
          return std::ranges::any_of(erste, [&](double e) { return std::fabs(e - h) < DICK; });
        };
        daneben = std::max(daneben, size_t(std::ranges::count_if(hier, gleichHoch)));
      }
      if (daneben >= ZU_VIELE) return true;
      reihen += std::distance(von, bis) > 1;
      mehrfache += daneben > 1;
    }
    return mehrfache > 0 && ANTEIL * mehrfache >= reihen;
  }

  static std::vector<double> absatzanfaenge(const std::vector<Zeile>& zeilen) {
    std::vector<double> aus;
    for (size_t i = 0; i < zeilen.size(); ++i)
      if (i == 0 || zeilen[i].absatz != zeilen[i - 1].absatz) aus.push_back(zeilen[i].hoehe);
    return aus;
  }

  static bool istBetrag(const Zeile& zeile) {
    const auto betrag = betragLesen(zuUtf8(zeile.text));
    return betrag && betrag->dezimal != 0;
  }

  static bool hatMehrereBetraege(const std::vector<Zeile>& zeilen) {
    const Zeile* davor = nullptr;
    for (const Zeile& z : zeilen) {
      if (!istBetrag(z)) continue;
      if (davor && !istGeteilterWert(davor->text, z.text)) return true;
      davor = &z;
    }
    return false;
  }

  // Totals often stand below the last rule, in the columns of the table all the same.
  void summenDazu(const std::vector<Wort>& worte, const std::unordered_map<FPDF_PAGEOBJECT, size_t>& worteVon) {
    constexpr double TIEFER = 2.5;  // font sizes, from row to row
    const PdfRechteck tabelle = _gitter.flaeche();
    std::vector<const Wort*> darunter;
    for (const Wort& w : worte)
      if (_b[w.von].zelle == 0 && w.gerade && w.kasten.mitte().y < tabelle.unten && w.kasten.rechts > tabelle.links &&
          w.kasten.links < tabelle.rechts)
        darunter.push_back(&w);
    std::ranges::stable_sort(darunter, std::greater(), [](const Wort* w) { return w->kasten.unten; });
    double unten = tabelle.unten;
    for (auto von = darunter.begin(), bis = von; von != darunter.end(); von = bis) {
      const Wort& w = **von;
      bis = std::find_if(von, darunter.end(),
                         [&](const Wort* d) { return w.kasten.unten - d->kasten.unten > w.groesse / 2; });
      if (unten - w.kasten.oben > TIEFER * w.groesse || !summeDazu({von, bis}, worteVon)) return;
      unten = w.kasten.unten;
    }
  }

  bool summeDazu(std::vector<const Wort*> worte, const std::unordered_map<FPDF_PAGEOBJECT, size_t>& worteVon) {
    constexpr double LUECKE = 0.7;  // font sizes, between two cells
    std::ranges::stable_sort(worte, {}, [](const Wort* w) { return w->kasten.links; });
    std::vector<Zeile> texte;
    std::unordered_map<FPDF_PAGEOBJECT, size_t> hier;
    for (const Wort* w : worte) {
      if (texte.empty() || w->kasten.links - texte.back().rechts > LUECKE * w->groesse)
        texte.push_back({.hoehe = w->kasten.unten, .links = w->kasten.links});
      texte.back().rechts = w->kasten.rechts;
      zeileErgaenzen(texte.back(), *w);
      ++hier[_b[w->von].objekt];
    }
    if (texte.size() < 2 || !stehtUnterBetraegen(texte.back()) ||
        std::ranges::any_of(hier, [&](const auto& o) { return worteVon.at(o.first) != o.second; }))
      return false;
    std::vector<size_t> spalten;
    for (const Zeile& z : texte) spalten.push_back(_gitter.spalteBei(z.links));
    spalten.back() = _gitter.spalteBei(texte.back().rechts);
    if (std::ranges::adjacent_find(spalten, std::greater_equal()) != spalten.end() ||
        spalten.back() >= _gitter.breite())
      return false;
    const size_t reihe = _gitter.hoehe() + _summen.size();
    for (size_t i = 0; i < texte.size(); ++i)
      _zeilen[&_summen.emplace_back(Linienzelle{.reihe = reihe, .spalte = spalten[i], .reihen = 1, .spalten = 1})] = {
          std::move(texte[i])};
    return true;
  }

  bool stehtUnterBetraegen(const Zeile& summe) const {
    constexpr double BUENDIG = 2;  // points
    return istBetrag(summe) && std::ranges::any_of(_zeilen, [&](const auto& zelle) {
             return std::ranges::any_of(zelle.second, [&](const Zeile& z) {
               return std::fabs(z.rechts - summe.rechts) < BUENDIG && istBetrag(z);
             });
           });
  }

  void zeileErgaenzen(Zeile& zeile, const Wort& w) const {
    if (!zeile.text.empty()) zeile.text += u' ';
    for (size_t k = w.von; k < w.bis; ++k) zeile.text += _b[k].text;
    zeile.worte.push_back(&w);
  }

  struct NachOrt {
    bool operator()(const Linienzelle* a, const Linienzelle* b) const {
      return std::pair(a->reihe, a->spalte) < std::pair(b->reihe, b->spalte);
    }
  };

  const Gitter& _gitter;
  const std::vector<Buchstabe>& _b;
  const Spaltenlinien _spalten;
  std::map<size_t, double> _textbreiten{};  // of each column, where no rules tell how wide it is
  bool _leer = true;                        // no word lies there
  std::map<const Linienzelle*, std::vector<const Wort*>, NachOrt> _worte{};
  std::map<const Linienzelle*, std::vector<Zeile>, NachOrt> _zeilen{};
  std::deque<Linienzelle> _summen{};    // below the rules
  std::deque<Linienzelle> _getrennt{};  // where rules between columns or rows are missing
};

// That of most texts: headings that run upwards may have more letters than all crosses below them.
std::optional<PdfTextDirection> haeufigsteRichtung(const std::vector<Buchstabe>& buchstaben) {
  std::array<size_t, 4> gezaehlt{};
  FPDF_PAGEOBJECT davor = nullptr;
  const auto vonRechts = std::ranges::count_if(buchstaben, [](const auto& b) { return buchstabeVonRechts(b.text[0]); });
  if (2 * vonRechts > std::ssize(buchstaben)) return {};  // columns that run to the left are told by places
  for (const Buchstabe& b : buchstaben) {
    if (const auto r = b.lauf(); r && std::exchange(davor, b.objekt) != b.objekt) ++gezaehlt.at(size_t(*r));
  }
  const auto meiste = std::ranges::max_element(gezaehlt);
  return *meiste > 0 ? std::optional(PdfTextDirection(meiste - gezaehlt.begin())) : std::nullopt;
}

// Spreadsheets cut off what is too wide for its cell: the rest lies behind the rule, where nobody sees it.
PdfRechteck sichtbar(const Buchstabe& b) {
  const PdfRechteck r = b.platz();
  if (!b.rahmen) return r;
  const auto in = [](double x, double von, double bis) { return std::min(std::max(x, von), bis); };
  const PdfRechteck& f = *b.rahmen;
  return {in(r.links, f.links, f.rechts), in(r.unten, f.unten, f.oben), in(r.rechts, f.links, f.rechts),
          in(r.oben, f.unten, f.oben)};
}

// "7,50|Business trip", "Hours|Note": programs that print a file once more make one text of the cells of a row. Where
// it has the blanks between its words, narrow white without one is that of two cells.
bool beginntZelle(const std::vector<Buchstabe>& b, size_t i, double luecke) {
  constexpr double ENG = 0.1;  // font sizes
  if (i == 0 || luecke < ENG * b[i].groesse) return false;
  if (i > 1 && b[i - 2].objekt == b[i].objekt && !b[i - 2].leer()) {  // spaced letters
    const double davor = skalar(b[i - 1].ursprung - b[i - 2].ursprung, b[i].richtung) - b[i - 2].weite;
    if (davor > luecke / 2) return false;
  }
  const char16_t letztes = b[i - 1].text[0], erstes = b[i].text[0];
  return u_isdigit(letztes) ? u_isalpha(erstes) != 0 : u_islower(letztes) && u_isupper(erstes);
}

std::vector<Wort> worteAus(const std::vector<Buchstabe>& b, PdfTextDirection richtung) {
  constexpr double ENG = 0.2, LEER = 0.45;  // font sizes: between letters, and between words
  const bool mitLeeren = std::ranges::any_of(b, &Buchstabe::leer);
  std::vector<Wort> aus;
  for (size_t i = 0; i < b.size(); ++i) {
    if (b[i].leer()) continue;
    const PdfRechteck r = gelesen(sichtbar(b[i]), richtung);
    if (!endlich(r)) continue;
    Wort* davor = aus.empty() || b[aus.back().von].objekt != b[i].objekt ? nullptr : &aus.back();
    const double luecke =
        davor ? skalar(b[i].ursprung - b[davor->bis - 1].ursprung, b[i].richtung) - b[davor->bis - 1].weite : 0;
    if (davor && davor->bis == i && luecke < ENG * b[i].groesse && !(mitLeeren && beginntZelle(b, i, luecke))) {
      davor->bis = i + 1;
      davor->kasten = davor->kasten.vereint(r);
      continue;
    }
    aus.push_back({.von = i,
                   .bis = i + 1,
                   .kasten = r,
                   .groesse = b[i].groesse,
                   // Where a file writes blanks, words without one are not those of one text.
                   .folgt = davor && luecke < LEER * b[i].groesse && (davor->bis < i || !mitLeeren),
                   .gerade = b[i].lauf() == richtung});
  }
  return aus;
}

std::vector<Textlauf> laeufe(const std::vector<Wort>& worte) {
  std::vector<Textlauf> aus;
  for (const Wort& w : worte)
    if (w.folgt && !aus.empty())
      aus.back().kasten = aus.back().kasten.vereint(w.kasten);
    else
      aus.push_back({w.kasten, w.groesse});
  return aus;
}

// `jede` gets those whose rules are those of a table, with their letters, and those without any; `andere` the rest.
template <class F, class G>
void tabellenFinden(const Inhaltsstrom& seite, const std::vector<Buchstabe>& buchstaben, PdfTextDirection richtung,
                    F&& jede, G&& andere) {
  const Zeichnung zeichnung(seite, richtung, buchstaben);
  std::vector<Gitter> gitter;
  for (const auto& [waagerecht, senkrecht] : zeichnung.teile()) {
    Gitter g(waagerecht, senkrecht);
    if (g.zellen().size() > 3)
      gitter.push_back(std::move(g));
    else
      andere(g);
  }
  constexpr size_t MEISTE = 50'000'000;  // comparisons
  const std::vector<Wort> worte =
      gitter.empty() && zeichnung.zwischenReihen().empty() ? std::vector<Wort>() : worteAus(buchstaben, richtung);
  if (gitter.size() * worte.size() > MEISTE) return;
  std::unordered_map<FPDF_PAGEOBJECT, size_t> worteVon;
  for (const Wort& w : worte) ++worteVon[buchstaben[w.von].objekt];
  // A table in the cell of another one comes first.
  std::ranges::sort(gitter, {}, [](const Gitter& g) { return g.flaeche().flaeche(); });
  std::vector<PdfRechteck> ohneSpaltenlinien;
  for (const Reihenlinien& l : mitSpaltenweiss(zeichnung.zwischenReihen(), zeichnung.stuecke(), laeufe(worte))) {
    const Gitter g(l.waagerecht, l.senkrecht);
    Linientabelle t(g, buchstaben, l.art);
    if (!t.lesen(worte, worteVon) || t.leer()) continue;
    jede(g, t);
    ohneSpaltenlinien.push_back(g.flaeche());
  }
  for (const Gitter& g : gitter) {
    const auto darin = [&](const PdfRechteck& r) { return r.enthaelt(g.flaeche().mitte()); };
    if (std::ranges::any_of(ohneSpaltenlinien, darin)) continue;  // bands behind some of its rows
    if (Linientabelle t(g, buchstaben); t.lesen(worte, worteVon) || t.leer())
      jede(g, t);
    else
      andere(g);
  }
}

// Boxes to tick, in points: square or round, as an outline, a ring or a filled one.
constexpr double KLEINSTES_KAESTCHEN = 5, GROESSTES_KAESTCHEN = 16;

bool quadratisch(const PdfRechteck& r) {
  constexpr double SCHIEF = 1.3;  // the longer side by the shorter one
  const double kurz = std::min(r.breite(), r.hoehe()), lang = std::max(r.breite(), r.hoehe());
  return kurz >= KLEINSTES_KAESTCHEN && lang <= GROESSTES_KAESTCHEN && lang <= SCHIEF * kurz;
}

bool istKaestchen(const Linienzug& punkte) {
  constexpr double RAND = 0.8;  // points: how thick its edge may be
  const PdfRechteck r = PdfRechteck::ausPunkten(punkte);
  return punkte.size() > 3 && quadratisch(r) && std::ranges::all_of(punkte, [&](PdfPunkt p) {
           return std::min({p.x - r.links, r.rechts - p.x, p.y - r.unten, r.oben - p.y}) < RAND;
         });
}

bool kleinerStrich(const PdfRechteck& r) {
  constexpr double DICK = 1.2;  // points
  const double lang = std::max(r.breite(), r.hoehe());
  return std::min(r.breite(), r.hoehe()) < DICK && lang >= KLEINSTES_KAESTCHEN && lang <= GROESSTES_KAESTCHEN;
}

// Some programs draw each side for itself.
template <class F>
void ausStrichen(const std::vector<PdfRechteck>& striche, F&& kaestchen) {
  constexpr double NAH = 1;  // points
  for (const PdfRechteck& links : striche)
    for (const PdfRechteck& rechts : striche) {
      const PdfRechteck r = links.vereint(rechts);
      if (links.hoehe() < links.breite() || rechts.hoehe() < rechts.breite() || links.links >= rechts.links ||
          !quadratisch(r) || std::fabs(links.unten - rechts.unten) > NAH || std::fabs(links.oben - rechts.oben) > NAH)
        continue;
      const auto quer = [&](double y) {
        return std::ranges::any_of(striche, [&](const PdfRechteck& s) {
          return s.breite() > s.hoehe() && std::fabs(s.mitte().y - y) < NAH && std::fabs(s.links - r.links) < NAH &&
                 std::fabs(s.rechts - r.rechts) < NAH;
        });
      };
      if (quer(r.unten) && quer(r.oben)) kaestchen(r);
    }
}

}  // namespace

void linienzellenZuordnen(const Inhaltsstrom& seite, std::vector<Buchstabe>& buchstaben,
                          std::vector<Dateizelle>& zellen) {
  const auto richtung = haeufigsteRichtung(buchstaben);
  if (!richtung) return;
  int tabelle = zellen.empty() ? 0 : std::ranges::max(zellen, {}, &Dateizelle::tabelle).tabelle + 1;
  const auto zuordnen = [&](const Gitter&, const Linientabelle& t) {
    if (t.leer()) return;
    t.zellen([&](const Wort& w, int reihe, int spalte, int absatz) {
      const Dateizelle zelle{tabelle, reihe, spalte, absatz};
      if (zellen.empty() || zellen.back() != zelle) zellen.push_back(zelle);
      for (size_t i = w.von; i < w.bis; ++i) buchstaben[i].zelle = int(zellen.size());
    });
    ++tabelle;
  };
  tabellenFinden(seite, buchstaben, *richtung, zuordnen, [](const Gitter&) {});
  for (size_t i = 1; i < buchstaben.size(); ++i)  // blanks go with the word before them
    if (buchstaben[i].leer() && buchstaben[i].zelle == 0 && buchstaben[i].objekt == buchstaben[i - 1].objekt)
      buchstaben[i].zelle = buchstaben[i - 1].zelle;
}

std::vector<Linienfeld> linienfelder(const Inhaltsstrom& seite, const std::vector<Buchstabe>& buchstaben) {
  std::vector<Linienfeld> aus;
  const auto richtung = buchstaben.empty() ? PdfTextDirection::ltr : haeufigsteRichtung(buchstaben);
  if (!richtung) return aus;
  const PdfTextDirection zurueck = *richtung == PdfTextDirection::hinauf ? PdfTextDirection::vrtl
                                   : *richtung == PdfTextDirection::vrtl ? PdfTextDirection::hinauf
                                                                         : *richtung;
  constexpr double WEIT = 1e5;  // the whole page
  std::vector<Linienfeld> kaesten;
  const auto felder = [&](const Gitter& g, const Linientabelle& t) {
    const PdfRechteck tabelle = t.leer() ? PdfRechteck{-WEIT, 0, WEIT, 0} : g.flaeche();
    for (const Linienzelle& z : g.zellen())
      aus.push_back({gelesen(z.kasten, zurueck),
                     gelesen({tabelle.links, z.kasten.unten, tabelle.rechts, z.kasten.oben}, zurueck), t.leer()});
  };
  tabellenFinden(seite, buchstaben, *richtung, felder, [&](const Gitter& g) {
    for (const Linienzelle& z : g.zellen())
      if (z.rechteckig) kaesten.push_back({gelesen(z.kasten, zurueck)});
  });
  aus.insert(aus.end(), kaesten.begin(), kaesten.end());
  return aus;
}

std::vector<PdfRechteck> ankreuzkaesten(const Inhaltsstrom& seite) {
  constexpr size_t MEISTE = 1'000;  // on no form that people fill in
  std::vector<PdfRechteck> alle, striche;
  const auto dazu = [&](const PdfRechteck& r) {
    if (std::ranges::none_of(alle, [&](const PdfRechteck& a) { return a.ungefaehr(r, 1); })) alle.push_back(r);
  };
  const std::function<void(const Inhaltsstrom&, const PdfMatrix&)> sammeln = [&](const Inhaltsstrom& strom,
                                                                                 const PdfMatrix& hin) {
    for (const Malobjekt& o : strom.objekte) {
      if (alle.size() > MEISTE) return;
      if (o.kinder) sammeln(*o.kinder, o.matrix.dann(hin));
      if (o.art != Malart::pfad) continue;
      Linienzug punkte;
      const PdfMatrix dorthin = o.matrix.dann(hin);
      for (const PfadPunkt& p : o.punkte) punkte.push_back(dorthin.punkt(p.x, p.y));
      if (punkte.size() > 1 && kleinerStrich(PdfRechteck::ausPunkten(punkte)))
        striche.push_back(PdfRechteck::ausPunkten(punkte));
      else if (istKaestchen(punkte))
        dazu(PdfRechteck::ausPunkten(punkte));
    }
  };
  sammeln(seite, {});
  if (alle.size() > MEISTE) return {};
  if (striche.size() <= MEISTE) ausStrichen(striche, dazu);  // combs and dashes have more
  std::vector<PdfRechteck> aus;                              // those for one digit each touch one another
  for (const PdfRechteck& r : alle)
    if (std::ranges::count_if(alle, [&](const PdfRechteck& a) { return a.erweitert(1).schneidet(r); }) == 1)
      aus.push_back(r);
  return aus;
}

}  // namespace ostrel

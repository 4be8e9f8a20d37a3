#include "data/seiteninhalt/text/schreibfolge.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "data/seiteninhalt/text/aufbaumasse.h"

namespace ostrel {

using namespace mass;

Schreibfolge::Schreibfolge(std::vector<Schreibzeile> zeilen) : _zeilen(std::move(zeilen)), _plaetze(_zeilen.size()) {
  for (size_t i = 0; i < _zeilen.size(); ++i)
    if (!_zeilen[i].zeichen) _folge.push_back(i);
  std::ranges::stable_sort(_folge, {}, [&](size_t i) { return _zeilen[i].von; });
  for (size_t i = 0; i < _folge.size(); ++i) _plaetze[_folge[i]] = i;
  _mitLeeren = leereLesen();
  _zeilenweise = !_mitLeeren && zeilenweise();
  if (!_mitLeeren) return;
  spaltenLesen();
  _enden.resize(_zeilen.size());
  _gebrochen.resize(_zeilen.size());
  for (size_t i = 0; i < _zeilen.size(); ++i) {
    const std::optional<size_t> k = danach(i);
    if (k && _zeilen[i].endetLeer) _gebrochen[i] = reihtSichEin(i, *k);
    if (k && !_zeilen[i].endetLeer) _enden[i] = ende(i);
  }
}

std::optional<bool> Schreibfolge::einText(size_t oben, size_t unten) const {
  const Schreibzeile &a = _zeilen[oben], &b = _zeilen[unten];
  if (b.von <= a.bis && a.von <= b.bis) return {};  // both are written in parts
  if (!folgt(oben, unten)) return _zeilenweise ? std::nullopt : std::optional(false);
  if (!_mitLeeren || a.andereSchrift) return {};
  if (a.endetLeer && (a.frage || hattePlatz(oben, unten))) return false;
  if (a.endetLeer) return _gebrochen[oben] ? std::optional(true) : std::nullopt;
  if (a.trennstrich) return true;
  if (_enden[oben] == Ende::gedehnt) return {};
  if (_enden[oben] == Ende::offen) return false;
  // There was no room for a blank, or the longest line of its column is a text of its own, as names and remarks are.
  if (!a.komma && !lang(oben)) return false;
  bool bekannt = false;
  for (const auto& [groesse, schritt] : _schritte) {
    if (std::fabs(groesse - a.groesse) > GLEICH * a.groesse) continue;
    if (std::fabs(schritt - (a.grundlinie - b.grundlinie)) < MEHR_WEISS) return true;
    bekannt = true;
  }
  return bekannt ? std::optional(false) : std::nullopt;
}

std::optional<size_t> Schreibfolge::danach(size_t zeile) const {
  const size_t platz = _plaetze[zeile] + 1;
  if (_zeilen[zeile].zeichen || platz >= _folge.size() || !darunter(zeile, _folge[platz])) return {};
  return _folge[platz];
}

bool Schreibfolge::eineZelle(size_t oben, size_t unten) const {
  size_t platz = _plaetze[unten];
  while (platz + 1 < _folge.size() && darunter(_folge[platz], _folge[platz + 1])) ++platz;
  if (!folgt(oben, unten) || platz + 1 >= _folge.size()) return false;
  return _zeilen[_folge[platz + 1]].grundlinie > _zeilen[oben].grundlinie - REIHE * _zeilen[oben].groesse;
}

bool Schreibfolge::folgt(size_t oben, size_t unten) const { return _plaetze[unten] == _plaetze[oben] + 1; }

bool Schreibfolge::darunter(size_t oben, size_t unten) const {
  const Schreibzeile &a = _zeilen[oben], &b = _zeilen[unten];
  const double weg = a.grundlinie - b.grundlinie;
  return weg > NAECHSTE * a.groesse && weg < FERNSTE * a.groesse && a.kasten.links < b.kasten.rechts &&
         b.kasten.links < a.kasten.rechts;
}

// Whether the next word would have fitted: then somebody ended the line.
bool Schreibfolge::hattePlatz(size_t oben, size_t unten) const {
  constexpr double KNAPP = 1.05;  // of a word that just fits
  const PdfRechteck &a = _zeilen[oben].kasten, &b = _zeilen[unten].kasten;
  return std::min(b.rechts - a.rechts, b.breite() - a.breite()) > KNAPP * _zeilen[unten].wort;
}

// Where columns of running text begin, from left to right.
void Schreibfolge::spaltenLesen() {
  constexpr int MEHRERE = 3;  // lines that go on below
  for (const Schreibzeile& z : _zeilen) {
    const auto gleiche = std::ranges::count_if(_zeilen, [&](const Schreibzeile& k) {
      return k.endetLeer && std::fabs(k.kasten.links - z.kasten.links) < BUENDIG;
    });
    if (z.endetLeer && gleiche >= MEHRERE) _spalten.push_back(z.kasten.links);
  }
  std::ranges::sort(_spalten);
}

// Titles reach over the next column: they say nothing of this one.
double Schreibfolge::spaltenende(const Schreibzeile& z) const {
  const auto naechste = std::ranges::upper_bound(_spalten, z.kasten.rechts);
  return naechste == _spalten.end() ? 1e9 : *naechste;
}

// Whether no line near it that begins there was as long as it would be with the next word. People type blanks, too.
bool Schreibfolge::reihtSichEin(size_t oben, size_t unten) const {
  constexpr double UMKREIS = 20;  // font sizes
  const Schreibzeile& a = _zeilen[oben];
  const double grenze = spaltenende(a);
  return std::ranges::none_of(_zeilen, [&](const Schreibzeile& z) {
    return std::fabs(z.kasten.links - a.kasten.links) < BUENDIG && z.kasten.rechts < grenze &&
           std::fabs(z.groesse - a.groesse) < GLEICH * a.groesse &&
           std::fabs(z.grundlinie - a.grundlinie) < UMKREIS * a.groesse &&
           z.kasten.rechts > a.kasten.rechts + _zeilen[unten].wort;
  });
}

// A line lacks its blank when there is no room for that, or when its gaps were stretched.
Schreibfolge::Ende Schreibfolge::ende(size_t zeile) const {
  constexpr double ANDERS = 0.02;  // font sizes
  const Schreibzeile& a = _zeilen[zeile];
  // Beside a picture some leave out all blanks at the ends of lines: there a sentence goes on without.
  const auto imSatz = [&](size_t platz) {
    const size_t hier = _folge[platz], danach = _folge[platz + 1];
    return _zeilen[hier].satz && lang(hier) && _zeilen[danach].beginntKlein;
  };
  const auto ohneLeere = [&](size_t platz) {  // and the next one goes on below it
    return platz + 1 < _folge.size() && !_zeilen[_folge[platz]].endetLeer &&
           darunter(_folge[platz], _folge[platz + 1]) &&
           std::fabs(_zeilen[_folge[platz]].kasten.links - _zeilen[_folge[platz + 1]].kasten.links) < BUENDIG;
  };
  size_t von = _plaetze[zeile], bis = von;
  while (von > 0 && ohneLeere(von - 1)) --von;
  while (ohneLeere(bis)) ++bis;
  for (; von < bis; ++von)
    if (imSatz(von)) return Ende::gedehnt;
  Ende aus = Ende::voll;
  const double grenze = spaltenende(a);
  for (const Schreibzeile& z : _zeilen) {
    if (std::fabs(z.kasten.rechts - a.kasten.rechts) < BUENDIG && z.luecke > 0 && a.luecke > 0 &&
        std::fabs(z.luecke - a.luecke) > ANDERS)
      return Ende::gedehnt;
    if (std::fabs(z.kasten.links - a.kasten.links) < BUENDIG && z.kasten.rechts < grenze &&
        z.kasten.rechts > a.kasten.rechts + LEERE * a.groesse)
      aus = Ende::offen;
  }
  return aus;
}

// Other programs have a blank at the end of each line, or at none.
bool Schreibfolge::leereLesen() {
  constexpr size_t SELTEN = 10;  // one in so many: people type blanks, too
  constexpr size_t MEHRERE = 3;
  size_t weiter = 0, andere = 0, ohne = 0, saetze = 0;
  for (size_t i = 0; i + 1 < _folge.size(); ++i) {
    const size_t hier = _folge[i], danach = _folge[i + 1];
    const Schreibzeile &a = _zeilen[hier], &b = _zeilen[danach];
    if (!a.endetLeer) {
      if (darunter(hier, danach) && a.komma && b.beginntKlein) return false;
      ohne += !a.trennstrich;
    } else if (darunter(hier, danach)) {
      if (a.frage || hattePlatz(hier, danach)) {
        ++andere;
        continue;
      }
      ++weiter;
      saetze += b.beginntKlein;
      _schritte.emplace_back(a.groesse, a.grundlinie - b.grundlinie);
    } else {
      andere += b.grundlinie < a.grundlinie + FERNSTE * a.groesse;  // else it goes on in the next column
    }
  }
  return (saetze > 0 || weiter >= MEHRERE) && ohne > 0 && SELTEN * andere <= weiter;
}

// Longer than a name.
bool Schreibfolge::lang(size_t zeile) const {
  constexpr double SATZ = 15;  // font sizes
  return _zeilen[zeile].kasten.breite() > SATZ * _zeilen[zeile].groesse;
}

// What goes on behind a comma or in the middle of a word is surely one text. And where sentences go on in small
// letters, hardly a line had room for the next word; remarks end where they like.
bool Schreibfolge::zeilenweise() const {
  constexpr int MEHRERE = 2, GENUG = 4;
  constexpr double FAST_ALLE = 0.8;
  std::map<std::pair<long, long>, double> raender;  // by size and beginning
  const auto rand = [&](const Schreibzeile& z) -> double& {
    return raender.try_emplace({std::lround(z.groesse), std::lround(z.kasten.links / BUENDIG)}, -1e9).first->second;
  };
  for (const Schreibzeile& z : _zeilen) rand(z) = std::max(rand(z), z.kasten.rechts);
  int ganze = 0, getrennte = 0, alle = 0;
  std::set<std::pair<double, double>> volle;  // remarks are short and repeated: they count once
  for (size_t i = 0; i < _zeilen.size(); ++i) {
    const Schreibzeile& a = _zeilen[i];
    if (a.zeichen || !(a.satz || a.komma || a.trennstrich)) continue;
    for (size_t k = i + 1; k < _zeilen.size(); ++k) {
      const Schreibzeile& b = _zeilen[k];
      if (a.grundlinie - b.grundlinie > FERNSTE * a.groesse) break;
      if (!darunter(i, k) || std::fabs(a.kasten.links - b.kasten.links) > BUENDIG) continue;
      if (!b.beginntKlein) break;
      if (a.komma || a.trennstrich) ++(folgt(i, k) ? ganze : getrennte);
      if (a.satz && !folgt(i, k)) {
        ++alle;
        if (a.kasten.rechts + b.wort <= rand(a)) break;
        volle.emplace(lang(i) ? double(i) : -std::round(a.kasten.breite()), std::round(a.wort));
      }
      break;
    }
  }
  return (getrennte >= MEHRERE && getrennte > ganze) ||
         (std::ssize(volle) >= GENUG && std::ssize(volle) > FAST_ALLE * alle);
}

}  // namespace ostrel

/*
 * Reorders the glyphs inside a CFF font while the file keeps its length and each table its place.
 * `schrift` goes from the header over the font names and the dictionary to the list of glyphs, and
 * `mitZeichen` writes glyphs back into the same room. `cffOrdnen` serves fonts that find glyphs by
 * number, `cffNachNamen` those that find them by name. A SchriftBeschaedigt thrown on the way ends
 * in both as an empty result.
 */
#include "data/pdf_roh/inhalt/cff.h"

#include <algorithm>
#include <map>
#include <numeric>
#include <set>

#include "data/pdf_roh/inhalt/schriftzahl.h"

namespace ostrel {
namespace {

struct Liste {                              // an INDEX, as the format calls it
  size_t stellen = 0, daten = 0, ende = 0;  // where its offsets begin, the byte before its data, and what follows
  int breite = 1;                           // of an offset
  std::vector<std::string_view> teile{};
};

// Offsets count from 1, so `daten` is one byte before the data. With two entries, offsets of one
// byte and `ort` 10, the offsets stand at 13 to 15, `daten` is 15 and the data begin at 16.
Liste liste(std::string_view s, size_t ort) {
  const uint32_t anzahl = schriftzahl(s, ort, 2);
  if (anzahl == 0) return {.ende = ort + 2};
  Liste aus{.stellen = ort + 3, .breite = int(schriftzahl(s, ort + 2, 1))};
  if (aus.breite < 1 || aus.breite > 4) throw SchriftBeschaedigt();
  aus.daten = aus.stellen + (size_t(anzahl) + 1) * size_t(aus.breite) - 1;
  const auto stelle = [&](uint32_t i) {
    return aus.daten + schriftzahl(s, aus.stellen + size_t(i) * size_t(aus.breite), aus.breite);
  };
  for (uint32_t i = 0; i < anzahl; ++i) {
    const size_t von = stelle(i), bis = stelle(i + 1);
    if (von > bis || bis > s.size()) throw SchriftBeschaedigt();
    aus.teile.push_back(s.substr(von, bis - von));
  }
  aus.ende = stelle(anzahl);
  return aus;
}

constexpr int ZWEITE = 1200;  // operators of two bytes begin with 12
constexpr int ZEICHENSATZ = 15, KODIERUNG = 16, ZEICHEN = 17, ROS = ZWEITE + 30, GRUPPEN = ZWEITE + 37;

// The last whole number before each operator.
std::map<int, size_t> angaben(std::string_view d) {
  std::map<int, size_t> aus;
  size_t wert = 0;
  for (size_t i = 0; i < d.size();) {
    const uint32_t b = schriftzahl(d, i++, 1);
    if (b == 12) {
      aus[ZWEITE + int(schriftzahl(d, i++, 1))] = wert;
    } else if (b <= 21) {
      aus[int(b)] = wert;
    } else if (b == 28) {
      wert = schriftzahl(d, i, 2), i += 2;
    } else if (b == 29) {
      wert = schriftzahl(d, i, 4), i += 4;
    } else if (b == 30) {  // a real number: half bytes up to an F
      while ((schriftzahl(d, i, 1) & 0xF) != 0xF && schriftzahl(d, i, 1) >> 4 != 0xF) ++i;
      ++i;
    } else if (b >= 247) {
      // 248 followed by 10 gives 256 + 10 + 108 = 374. Negative numbers become 0, as only offsets
      // and the presence of operators matter here.
      wert = b < 251 ? (b - 247) * 256 + schriftzahl(d, i, 1) + 108 : 0, ++i;
    } else {
      wert = b >= 139 ? b - 139 : 0;
    }
  }
  return aus;
}

// Whether each glyph has its own number as its name, and all share what the format keeps for groups of them.
bool nachNummern(std::string_view s, const std::map<int, size_t>& dict, uint32_t anzahl) {
  if (!dict.contains(ROS) || !dict.contains(ZEICHENSATZ)) return false;
  const size_t satz = dict.at(ZEICHENSATZ);
  // Formats 1 and 2 must cover the glyphs with one run from 1. Its length field has as many bytes
  // as the format's number and does not count the run's first glyph: for 100 glyphs, with glyph 0
  // among them, it must be at least 98.
  const uint32_t art = schriftzahl(s, satz, 1);
  if (art == 0) {
    for (uint32_t i = 1; i < anzahl; ++i)
      if (schriftzahl(s, satz + 1 + 2 * (size_t(i) - 1), 2) != i) return false;
  } else if (art > 2 || schriftzahl(s, satz + 1, 2) != 1 || schriftzahl(s, satz + 3, int(art)) + 2 < anzahl) {
    return false;
  }
  // A group brings its own subroutines and default widths, so a glyph could not take a number that
  // belongs to another group.
  if (!dict.contains(GRUPPEN)) return true;
  const size_t gruppen = dict.at(GRUPPEN);
  // Format 3 lists ranges, and a single one means a single group. Otherwise there is one byte for
  // each glyph, which must equal that of glyph 0.
  if (schriftzahl(s, gruppen, 1) == 3) return schriftzahl(s, gruppen + 1, 2) == 1;
  for (uint32_t i = 1; i < anzahl; ++i)
    if (schriftzahl(s, gruppen + 1 + i, 1) != schriftzahl(s, gruppen + 1, 1)) return false;
  return true;
}

struct Schrift {
  std::map<int, size_t> dict{};
  Liste zeichen{};
};

Schrift schrift(std::string_view datei) {
  const Liste namen = liste(datei, schriftzahl(datei, 2, 1)), dicts = liste(datei, namen.ende);
  if (dicts.teile.size() != 1) throw SchriftBeschaedigt();
  Schrift aus{.dict = angaben(dicts.teile[0])};
  if (!aus.dict.contains(ZEICHEN)) throw SchriftBeschaedigt();
  aus.zeichen = liste(datei, aus.dict.at(ZEICHEN));
  if (aus.zeichen.teile.empty()) throw SchriftBeschaedigt();
  return aus;
}

// The same file with these in place of its glyphs, which take as much room.
std::string mitZeichen(std::string_view datei, const Liste& zeichen, const std::vector<std::string>& neue) {
  // Needs as many glyphs as before and the same total length: the closing offset is not written,
  // and stays right only then.
  std::string aus(datei), stellen, daten;
  for (const std::string& z : neue) {
    for (int i = zeichen.breite; i-- > 0;) stellen += char((daten.size() + 1) >> (8 * i));
    daten += z;
  }
  aus.replace(zeichen.stellen, stellen.size(), stellen);
  aus.replace(zeichen.daten + 1, daten.size(), daten);
  return aus;
}

}  // namespace

std::optional<std::string> cffOrdnen(std::string_view datei, const std::vector<int>& glyphen) try {
  constexpr char ENDE = 14;
  const auto [dict, zeichen] = schrift(datei);
  if (!nachNummern(datei, dict, uint32_t(zeichen.teile.size()))) return {};

  std::set<size_t> uebrig;
  for (size_t i = 1; i < zeichen.teile.size(); ++i) uebrig.insert(i);
  std::vector<std::string> neue{std::string(zeichen.teile.at(0))};
  for (const int g : glyphen) {
    // Glyph 0, a number beyond the font and one given twice are not in `uebrig`, and end the
    // attempt.
    if (!uebrig.erase(size_t(g))) return {};
    neue.emplace_back(zeichen.teile[size_t(g)]);
  }
  // The rest keeps its room, so that nothing else moves.
  size_t leer = 0;
  for (const size_t i : uebrig) leer += zeichen.teile[i].size();
  if (leer < uebrig.size()) return {};
  // Each leftover needs at least the byte that ends a glyph, and the first takes the spare room:
  // leftovers of 20, 5 and 7 bytes become 30, 1 and 1.
  for (size_t i = 0; i < uebrig.size(); ++i) neue.emplace_back(i == 0 ? leer - (uebrig.size() - 1) : 1, ENDE);
  return mitZeichen(datei, zeichen, neue);
} catch (const SchriftBeschaedigt&) {
  return {};
}

std::optional<std::string> cffNachNamen(std::string_view datei) try {
  const auto [dict, zeichen] = schrift(datei);
  const auto stelle = [&](int angabe) { return dict.contains(angabe) ? dict.at(angabe) : 0; };
  const size_t namen = stelle(ZEICHENSATZ), codes = stelle(KODIERUNG), anzahl = zeichen.teile.size() - 1;
  constexpr size_t VORGEGEBENE = 2;  // up to this number these are tables that all know
  if (dict.contains(ROS) || namen <= VORGEGEBENE || schriftzahl(datei, namen, 1) != 0) return {};
  const bool eigeneCodes = codes >= VORGEGEBENE;
  // The codes must be a plain list with one for each glyph after glyph 0, or they could not be
  // moved along.
  if (eigeneCodes && (schriftzahl(datei, codes, 1) != 0 || schriftzahl(datei, codes + 1, 1) != anzahl)) return {};

  schriftzahl(datei, namen + 2 * anzahl - 1, 2);  // they are all there
  const auto name = [&](size_t glyphe) { return schriftzahl(datei, namen + 2 * glyphe - 1, 2); };
  std::vector<size_t> folge(anzahl);
  std::iota(folge.begin(), folge.end(), size_t{1});
  // Names 36, 34 and 35 of the glyphs 1 to 3 give the order 2, 3, 1.
  std::ranges::stable_sort(folge, {}, name);
  std::vector<std::string> neue{std::string(zeichen.teile[0])};
  for (const size_t g : folge) neue.emplace_back(zeichen.teile[g]);
  std::string aus = mitZeichen(datei, zeichen, neue);
  for (size_t i = 0; i < anzahl; ++i) {
    // Read from `datei`, as earlier rounds have already written over these places in `aus`. Name
    // and code travel with their glyph.
    aus.replace(namen + 1 + 2 * i, 2, datei.substr(namen + 2 * folge[i] - 1, 2));
    if (eigeneCodes) aus[codes + 2 + i] = char(schriftzahl(datei, codes + 1 + folge[i], 1));
  }
  return aus;
} catch (const SchriftBeschaedigt&) {
  return {};
}

}  // namespace ostrel

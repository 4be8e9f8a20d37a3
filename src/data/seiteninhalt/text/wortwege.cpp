/*
 * Keeps where each character of the old text stood and collects where it stands now. The layout
 * reports new places through `zeichen` or, for a whole line, `zeile`; only after that do the const
 * `zeichen` and `fertig` give the full picture, by character or by word. A character may have
 * several new places, and one without any counts as gone. The old text is held by reference and
 * must outlive the object.
 */
#include "data/seiteninhalt/text/wortwege.h"

#include <algorithm>
#include <cmath>
#include <iterator>
#include <optional>

namespace ostrel {

Wortwege::Wortwege(const std::vector<Absatzzeile>& zeilen, const Zeilensystem& system, const std::u32string& alt,
                   Absatzglyphen glyphen)
    : _system(system), _alt(alt), _glyphen(std::move(glyphen)) {
  for (const Absatzzeile& z : zeilen) {
    const PdfRechteck r = system.rahmen(z.stuecke);
    // The heights are kept relative to the baseline: letters from 697.5 to 708 on a baseline of
    // 700 give -2.5 and 8. They can then be set on any new baseline. The order of the lines
    // matters, since glyphs refer to them by number.
    const double y = z.stuecke[0].matrix.dann(system.hin).f;
    _hoehen.push_back({r.unten - y, r.oben - y, y, z.stuecke[0].groesse});
  }
}

const Absatzglyphe* Wortwege::glyphe(size_t zeichen) const {
  const int g = zeichen < _glyphen.vonZeichen.size() ? _glyphen.vonZeichen[zeichen] : -1;
  return g < 0 ? nullptr : &_glyphen.glyphen[size_t(g)];
}

void Wortwege::zeichen(size_t alt, double links, double rechts, double grundlinie, double faktor, bool ganzesWort) {
  const Absatzglyphe* g = glyphe(alt);
  if (!g) return;
  const Hoehe& h = _hoehen[size_t(g->zeile)];
  // Adds a place and replaces none, so reporting a character twice gives it two. With a `faktor`
  // of 0.5, heights of -2.5 and 8 become -1.25 and 4.
  _neue.emplace(alt, PdfRechteck{links, grundlinie + faktor * h.unten, rechts, grundlinie + faktor * h.oben});
  if (ganzesWort) _mitWort.insert(alt);
}

void Wortwege::zeile(size_t nummer, double hoch) {
  // Nothing moves sideways: each glyph keeps its old left and right edge.
  for (size_t i = 0; i < _alt.size(); ++i)
    if (const Absatzglyphe* g = glyphe(i); g && g->zeile == int(nummer))
      zeichen(i, g->x, g->x + g->breite, _hoehen[nummer].grundlinie + hoch);
}

std::vector<Wortwege::Zeichen> Wortwege::zeichen() const {
  std::vector<Zeichen> aus;
  for (size_t i = 0; i < _alt.size(); ++i) {
    const Absatzglyphe* g = glyphe(i);
    if (!g) continue;
    const Hoehe& h = _hoehen[size_t(g->zeile)];
    Zeichen z{.alt = {g->x, h.grundlinie + h.unten, g->x + g->breite, h.grundlinie + h.oben},
              .grundlinie = h.grundlinie,
              .groesse = h.groesse,
              .linie = _alt[i] == U'_'};
    for (auto [von, bis] = _neue.equal_range(i); von != bis; ++von) z.neu.push_back(von->second);
    aus.push_back(std::move(z));
  }
  return aus;
}

namespace {

// Whether the word [von, bis) reads otherwise after this change; a full stop behind it makes no other word.
bool aendert(const Textunterschied& u, const std::u32string& alt, size_t von, size_t bis) {
  const auto zeichen = [](char32_t c) {
    // The subtraction is unsigned, so signs before the letter a wrap to huge values and fail the
    // test; `| 32` makes capitals small first.
    return (c >= '0' && c <= '9') || (c | 32) - 'a' < 26 || (c > 0xBF && (c < 0x2000 || c > 0x206F));
  };
  if (u.von < u.bis) {
    if (u.von >= bis || u.bis <= von) return false;
    size_t anfang = von, ende = bis;
    while (anfang < ende && !zeichen(alt[anfang])) ++anfang;
    while (anfang < ende && !zeichen(alt[ende - 1])) --ende;
    const std::u32string wort = alt.substr(anfang, ende - anfang);
    // A word that still stands whole in the new text has not changed. "Haus" is found in "das
    // Haus." but not in "Haushalt", where a letter follows.
    for (size_t i = u.neu.find(wort); !wort.empty() && i != u.neu.npos; i = u.neu.find(wort, i + 1))
      if ((i == 0 || !zeichen(u.neu[i - 1])) && (i + wort.size() == u.neu.size() || !zeichen(u.neu[i + wort.size()])))
        return false;  // in another sentence
    const std::u32string weg = alt.substr(std::max(von, u.von), std::min(bis, u.bis) - std::max(von, u.von));
    // Taking out or exchanging mere punctuation does not change the word.
    return std::ranges::any_of(weg, zeichen) || std::ranges::any_of(u.neu, zeichen);
  }
  if (u.neu.empty() || u.von < von || u.von > bis) return false;
  // For a pure insertion at the edge, the sign that touches the word decides: behind "Haus", "es"
  // changes it, while "." or " es" does not.
  return u.von == bis ? zeichen(u.neu.front()) : u.von == von ? zeichen(u.neu.back()) : true;
}

}  // namespace

std::vector<Textumzug::Wort> Wortwege::fertig(PdfPunkt ursprung, const std::vector<Textunterschied>& geaendert) const {
  std::vector<Textumzug::Wort> aus;
  const auto seite = [&](const PdfRechteck& r) {
    return _system.zurueck.rahmen(r).verschoben(-ursprung.x, -ursprung.y);
  };
  for (size_t i = 0; i < _alt.size();) {
    const Absatzglyphe* erste = glyphe(i);
    if (!erste) {
      ++i;
      continue;
    }
    const size_t von = i;
    const Hoehe& h = _hoehen[size_t(erste->zeile)];
    PdfRechteck alt{erste->x, h.grundlinie + h.unten, erste->x + erste->breite, h.grundlinie + h.oben};
    std::vector<PdfRechteck> neue;  // in more than one line when the word is divided now
    // A word is an unbroken run of characters with glyphs on one old line, so one divided between
    // lines comes out as two.
    for (; i < _alt.size() && glyphe(i) && glyphe(i)->zeile == erste->zeile; ++i) {
      const Absatzglyphe& g = *glyphe(i);
      alt.links = std::min(alt.links, g.x);
      alt.rechts = std::max(alt.rechts, g.x + g.breite);
      for (auto [von, bis] = _neue.equal_range(i); von != bis; ++von) {
        // Places whose bottoms differ by less than half a point are joined into one box, so each
        // new line yields one.
        const auto hier = std::ranges::find_if(
            neue, [&](const PdfRechteck& r) { return std::fabs(r.unten - von->second.unten) < 0.5; });
        if (hier == neue.end())
          neue.push_back(von->second);
        else
          *hier = hier->vereint(von->second);
      }
    }
    const bool anders =
        std::ranges::any_of(geaendert, [&](const Textunterschied& u) { return aendert(u, _alt, von, i); });
    // A word that is gone still gets its entry, with no new place.
    if (neue.empty()) aus.push_back({seite(alt), {}, anders});
    for (const PdfRechteck& r : neue) aus.push_back({seite(alt), seite(r), anders});
    // The mark of a footnote can be a link, and a field can lie on a box. Whole words reach over their marks, not over
    // the boxes behind them.
    double ende = alt.rechts;
    for (size_t k = von; k < i; ++k)
      for (const int a : glyphe(k)->anhang)
        if (const Absatzglyphe& marke = _glyphen.glyphen[size_t(a)]; marke.balken < 0)
          ende = std::max(ende, marke.x + marke.breite);
    for (size_t k = von; k < i; ++k)
      for (const int a : glyphe(k)->anhang) {
        const Absatzglyphe &marke = _glyphen.glyphen[size_t(a)], &davor = *glyphe(k);
        // Its middle lies over the letter, so the letter's box already stands for it.
        if (marke.x + marke.breite / 2 < davor.x + davor.breite) continue;  // an accent
        std::optional<PdfRechteck> neu;
        // It stays behind what is left of its word, and behind what was typed on to that.
        if (const auto danach = _neue.upper_bound(k); danach != _neue.begin() && std::prev(danach)->first >= von) {
          const auto& [letztes, r] = *std::prev(danach);
          // Keeps the old gap. With a letter that ended at 150, a mark at 151 and a new right edge
          // of 240, it goes to 241. If the place is that of the whole word, it already covers the
          // marks: with `ende` at 155, the mark goes to 236.
          const double links = r.rechts + marke.x - (_mitWort.contains(letztes) ? ende : davor.x + davor.breite);
          neu = seite({links, r.unten, links + marke.breite, r.oben});
        }
        aus.push_back({seite({marke.x, alt.unten, marke.x + marke.breite, alt.oben}), neu});
      }
  }
  return aus;
}

}  // namespace ostrel

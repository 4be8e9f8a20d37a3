// The columns of a page where all of it is set in some: what stands in one of them has nothing to do with what happens
// to be beside it in the next.
#pragma once
#include <algorithm>
#include <map>
#include <vector>

#include "data/seiteninhalt/text/seitenaufbau.h"
#include "grund/geometrie.h"

namespace ostrel {

class Nebenspalten {
 public:
  explicit Nebenspalten(const std::vector<Seitenaufbau::Zeile>& zeilen) {
    std::map<int, PdfRechteck> stuecke;
    for (const Seitenaufbau::Zeile& z : zeilen)
      if (z.seitenspalte >= 0)
        if (const auto [ort, neu] = stuecke.try_emplace(z.seitenspalte, z.box); !neu)
          ort->second = ort->second.vereint(z.box);
    // Below a gap, as a deleted text leaves it, they begin anew: what stands below each other is one.
    for (auto& [nummer, box] : stuecke) {
      _stuecke.push_back(box);
      const auto dieselbe = [&](const PdfRechteck& s) {
        return std::min(s.rechts, box.rechts) - std::max(s.links, box.links) > std::min(s.breite(), box.breite()) / 2;
      };
      for (auto s = std::ranges::find_if(_spalten, dieselbe); s != _spalten.end();
           s = std::ranges::find_if(_spalten, dieselbe)) {
        box = box.vereint(*s);
        _spalten.erase(s);
      }
      _spalten.push_back(box);
    }
  }

  // Whether each stands in one column alone, and these are two.
  bool verschieden(const PdfRechteck& text, const PdfRechteck& ding) const {
    const int hier = imSatz(text) ? spalte(text) : -1, dort = spalte(ding);
    return hier >= 0 && dort >= 0 && hier != dort;
  }

  // As wide as the page, up to the middle of the white before the next column: photos are wider than theirs.
  PdfRechteck daneben(const PdfRechteck& r, const PdfRechteck& seite) const {
    PdfRechteck aus{seite.links, r.unten, seite.rechts, r.oben};
    const int hier = imSatz(r) ? spalte(r) : -1;
    if (hier < 0) return aus;
    const PdfRechteck& eigene = _spalten[size_t(hier)];
    for (const PdfRechteck& box : _spalten) {
      if (box.links > eigene.rechts) aus.rechts = std::min(aus.rechts, (box.links + eigene.rechts) / 2);
      if (box.rechts < eigene.links) aus.links = std::max(aus.links, (box.rechts + eigene.links) / 2);
    }
    return aus;
  }

 private:
  // On a slip below the columns, a field can stand far from its label.
  bool imSatz(const PdfRechteck& r) const {
    return std::ranges::any_of(_stuecke, [&](const PdfRechteck& s) { return r.unten < s.oben && r.oben > s.unten; });
  }

  int spalte(const PdfRechteck& r) const {
    constexpr double UNMERKLICH = 0.5;  // points
    int aus = -1;
    for (size_t i = 0; i < _spalten.size(); ++i)
      if (r.rechts > _spalten[i].links + UNMERKLICH && r.links < _spalten[i].rechts - UNMERKLICH)
        aus = aus == -1 ? int(i) : -2;
    return aus;
  }

  std::vector<PdfRechteck> _spalten{};
  std::vector<PdfRechteck> _stuecke{};  // of these, between what lies across the page
};

}  // namespace ostrel

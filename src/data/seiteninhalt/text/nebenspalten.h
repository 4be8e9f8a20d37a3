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
    for (const Seitenaufbau::Zeile& z : zeilen)
      if (z.seitenspalte >= 0)
        if (const auto [ort, neu] = _spalten.try_emplace(z.seitenspalte, z.box); !neu)
          ort->second = ort->second.vereint(z.box);
  }

  // Whether each stands in one column alone, and these are two.
  bool verschieden(const PdfRechteck& a, const PdfRechteck& b) const {
    const int hier = spalte(a), dort = spalte(b);
    return hier >= 0 && dort >= 0 && hier != dort;
  }

  // As wide as the page, up to the middle of the white before the next column: photos are wider than theirs.
  PdfRechteck daneben(const PdfRechteck& r, const PdfRechteck& seite) const {
    PdfRechteck aus{seite.links, r.unten, seite.rechts, r.oben};
    const int hier = spalte(r);
    if (hier < 0) return aus;
    const PdfRechteck& eigene = _spalten.at(hier);
    for (const auto& [nummer, box] : _spalten) {
      if (nummer == hier) continue;
      if (box.links > eigene.rechts) aus.rechts = std::min(aus.rechts, (box.links + eigene.rechts) / 2);
      if (box.rechts < eigene.links) aus.links = std::max(aus.links, (box.rechts + eigene.links) / 2);
    }
    return aus;
  }

 private:
  int spalte(const PdfRechteck& r) const {
    constexpr double UNMERKLICH = 0.5;  // points
    int aus = -1;
    for (const auto& [nummer, box] : _spalten)
      if (r.rechts > box.links + UNMERKLICH && r.links < box.rechts - UNMERKLICH) aus = aus == -1 ? nummer : -2;
    return aus;
  }

  std::map<int, PdfRechteck> _spalten{};
};

}  // namespace ostrel

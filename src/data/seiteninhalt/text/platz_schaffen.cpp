#include "data/seiteninhalt/text/platz_schaffen.h"

#include <algorithm>
#include <cmath>

namespace ostrel {

namespace {

struct Reihe {
  PdfRechteck rahmen{};
  std::vector<int> objekte{};
};

bool selbeHoehe(const PdfRechteck& a, const PdfRechteck& b) {
  const double ya = a.mitte().y, yb = b.mitte().y;
  return (ya >= b.unten && ya <= b.oben) || (yb >= a.unten && yb <= a.oben);
}

bool uebereinander(const PdfRechteck& a, const PdfRechteck& b) { return a.rechts > b.links && a.links < b.rechts; }

// What stands side by side, raised signs and frames included; from top to bottom.
std::vector<Reihe> reihen(std::vector<Platzstueck> stuecke, double luecke) {
  std::ranges::sort(stuecke, {}, [](const Platzstueck& s) { return std::pair(-s.rahmen.oben, s.index); });
  std::vector<Reihe> fertige, offene;
  for (const Platzstueck& s : stuecke) {
    Reihe neu{s.rahmen, {s.index}};
    std::erase_if(offene, [&](Reihe& o) {
      if (o.rahmen.unten > s.rahmen.oben) {
        fertige.push_back(std::move(o));
        return true;
      }
      if (std::max(s.rahmen.links - o.rahmen.rechts, o.rahmen.links - s.rahmen.rechts) > luecke ||
          !selbeHoehe(s.rahmen, o.rahmen))
        return false;
      neu.rahmen = neu.rahmen.vereint(o.rahmen);
      neu.objekte.insert(neu.objekte.end(), o.objekte.begin(), o.objekte.end());
      return true;
    });
    offene.push_back(std::move(neu));
  }
  std::ranges::move(offene, std::back_inserter(fertige));
  std::ranges::sort(fertige, {}, [](const Reihe& r) { return std::pair(-r.rahmen.oben, r.objekte[0]); });
  return fertige;
}

}  // namespace

std::map<int, double> platzSchaffen(std::vector<Platzstueck> alle, const Platzbedarf& b) {
  std::vector<PdfRechteck> daneben, umher;  // a column beside the text goes its own way; frames around it stay
  std::erase_if(alle, [&](const Platzstueck& s) {
    const PdfRechteck& r = s.rahmen;
    // Boxes of close lines overlap a little.
    if (r.oben < b.text.unten + 0.5 || (r.mitte().y < b.text.unten && r.oben < b.text.unten + 0.35 * b.groesse))
      return false;
    const bool rahmen = r.links < b.text.mitte().x && r.rechts > b.text.mitte().x;
    if (r.unten < b.text.oben) (rahmen ? umher : daneben).push_back(r);
    return true;
  });
  std::erase_if(alle, [&](const Platzstueck& s) {  // their lower line
    return s.rahmen.hoehe() < 3 && std::ranges::any_of(umher, [&](const PdfRechteck& r) {
             return std::fabs(r.unten - s.rahmen.mitte().y) < 1.5;
           });
  });
  const auto inSpalte = [&](const PdfRechteck& r) {
    return std::ranges::any_of(daneben, [&](const PdfRechteck& d) { return uebereinander(d, r); });
  };
  std::vector<Reihe> folgende;
  double unten = b.text.unten;
  for (Reihe& r : reihen(std::move(alle), 1.5 * b.groesse)) {
    if (!uebereinander(r.rahmen, b.text) && inSpalte(r.rahmen)) continue;
    if (unten - r.rahmen.oben > b.abstand + b.wachstum) break;
    unten = std::min(unten, r.rahmen.unten);
    folgende.push_back(std::move(r));
  }

  std::map<int, double> aus;
  double weg = b.wachstum, darunter = -1e9;  // of the row below, and its upper edge
  for (auto r = folgende.rbegin(); r != folgende.rend(); ++r) {
    const double luecke = r->rahmen.unten - darunter, engste = 0.15 * b.groesse;
    weg = std::min(b.wachstum, weg + std::max(0.0, luecke - engste));
    if (r->rahmen.oben > b.seitenende) weg = std::min(weg, std::max(0.0, r->rahmen.unten - b.seitenende));
    darunter = r->rahmen.oben;
    for (const int objekt : r->objekte) aus[objekt] = weg;
  }
  return aus;
}

}  // namespace ostrel

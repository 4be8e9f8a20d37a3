// A frame around something in a page's content, to move, stretch, scale and turn it by hand. It changes nothing itself:
// a finished drag tells what it means.
#pragma once
#include <array>
#include <functional>
#include <optional>
#include <variant>

#include "oberflaeche/bausteine.h"
#include "widgets/malen/seiten_lage.h"

namespace ostrel {

// All in page space.
struct RahmenVerschoben {
  double dx = 0, dy = 0;
};
struct RahmenSkaliert {  // as a whole, about this point
  double faktor = 1;
  PdfPunkt anker{};
};
struct RahmenSeite {  // one side, "l", "r", "o" or "u", outwards by this much
  char seite = 'r';
  double betrag = 0;
};
struct RahmenGedreht {  // counter-clockwise
  double grad = 0;
  PdfPunkt zentrum{};
};
using RahmenAktion = std::variant<RahmenVerschoben, RahmenSkaliert, RahmenSeite, RahmenGedreht>;

// What the action does to every point, as a PDF matrix; nothing when a side reaches its opposite.
std::optional<std::array<double, 6>> rahmenMatrix(const RahmenAktion& aktion, const PdfRechteck& rahmen);

struct ObjektRahmenArt {
  SeitenAnsicht seite;
  PdfRechteck rahmen{};
  std::function<void(RahmenAktion)> beiAktion{};
  std::function<void(PdfPunkt)> beiTippen{};
  std::function<void(Punkt fenster)> beiMenue{};
  std::function<Kinder()> leiste{};  // the controls beside it
};
// Covers the page to the right end of the view: where it ends, so do the controls.
Knoten ObjektRahmen(ObjektRahmenArt art);

}  // namespace ostrel

// The line icons of the interface: SVG files in assets/symbole/, embedded at build time and painted with Cairo in any
// size and colour. They may use <path> only, on a grid of 24 × 24, with outlines and shapes filled in the current
// colour.
#pragma once
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

typedef struct _cairo cairo_t;

namespace ostrel {

struct SymbolQuelle {
  const char* name;
  const char* svg;
};
extern const std::vector<SymbolQuelle> symbolQuellen;  // sorted by name

std::vector<std::string> symbolNamen();

// Paints the icon into the square at (x, y). An unknown name paints nothing and is reported once.
void symbolMalen(cairo_t* c, std::string_view name, double x, double y, double groesse, uint32_t argb,
                 double strich = 1.75);

}  // namespace ostrel

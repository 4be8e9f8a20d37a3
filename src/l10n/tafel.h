// The translations as werkzeuge/texte.py writes them from po/*.po: one row for each German text, sorted by its bytes.
#pragma once
#include <cstddef>
#include <string_view>

namespace ostrel {

struct TafelZeile {
  std::string_view deutsch;
  std::string_view uebersetzt[6];  // en, es, fr, it, pt, tr; empty: missing
};
extern const TafelZeile textTafel[];
extern const size_t textAnzahl;

}  // namespace ostrel

// The translations as werkzeuge/texte.py writes them from po/*.po: one row for each German text, sorted by its bytes.
#pragma once
#include <cstddef>
#include <string_view>

namespace ostrel {

struct TafelZeile {
  std::string_view deutsch;
  std::string_view uebersetzt[6];  // en, es, fr, it, pt, tr; empty: missing; plural forms are separated by '\0'
};
extern const TafelZeile textTafel[];
extern const size_t textAnzahl;

using MehrzahlRegel = size_t (*)(unsigned long);  // which plural form belongs to a number
extern const MehrzahlRegel mehrzahlRegeln[6];

}  // namespace ostrel

// The stamp picker: standard stamps, the user's own texts and pictures, favourites and collections. What lasts is
// written into the settings at once; the stamp that was chosen is the first of `stempelZuletzt`.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/plattform/bild_stempel.h"
#include "data/plattform/stempel_listen.h"
#include "grund/aufgabe.h"

namespace ostrel {

struct StempelWahl {
  TextStempel text{};                 // as it stands on the page
  std::optional<BildStempel> bild{};  // in its place
};
Aufgabe<std::optional<StempelWahl>> stempelDialog(std::string autor, std::vector<BildStempel> bilder);

Aufgabe<std::optional<BildStempel>> neuerBildStempel(bool ausAblage);  // from the clipboard, else from a file

}  // namespace ostrel

// What an annotation of the application said and where it stood when it was written. Its private data hold more than
// the standard entries do, so they win when the file is read again; but what another program has changed since, wins
// over them.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

struct Stand {
  PdfRechteck rechteck;                      // from the lower left corner of the visible box
  std::string text;                          // /Contents
  std::optional<Farbe> farbe{}, fuellung{};  // only as read: the private data hold what was written
  std::optional<double> deckkraft{};
};

bool fastGleich(Farbe a, Farbe b);  // but for their alpha and what files round

std::string standText(const Stand& stand);  // for the private key /OstrelStand
std::optional<Stand> standLesen(std::string_view text);

// The annotation with the changes that lie between the two. Without `geschrieben` (older files), what its own data give
// counts as written. A new text is its own one; where that means something else (a file's name, a measured value), a
// reply by `autor`.
AnmerkungPtr mitAenderungen(AnmerkungPtr a, const std::optional<Stand>& geschrieben, const Stand& jetzt,
                            const Antwort& alsAntwort);

}  // namespace ostrel

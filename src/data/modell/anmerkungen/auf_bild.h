// What was drawn on a picture, as the findings on a photo, stays on the same place of it when both are changed
// together.
#pragma once
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/seiten/messbereich.h"

namespace ostrel {

bool liegtAufBild(const Anmerkung& a, const Anmerkung& bild);  // false when that is no picture
// Whether its picture is one of these: a ruler on a photo says the same wherever both go.
bool mitSeinemBild(const Anmerkung& a, const std::vector<AnmerkungPtr>& alle);

// As the picture has grown or shrunk; lengths measured on it stay what they are.
AnmerkungPtr mitgewachsen(const Anmerkung& a, const Anmerkung& bild, const Anmerkung& neuesBild);

// The scales of a page after these have become others: what was measured out for a placed picture goes with it.
std::vector<Messbereich> mitBildern(std::vector<Messbereich> bereiche, const std::vector<AnmerkungPtr>& alte,
                                    const std::vector<AnmerkungPtr>& neue);

// Without those of deleted pictures: what lay below them has another one.
std::vector<Messbereich> ohneBilder(std::vector<Messbereich> bereiche, const std::vector<AnmerkungPtr>& weg);
// Those that photos bring along to a page where another scale holds, as their rulers tell.
std::vector<Messbereich> vonFotos(const std::vector<Messbereich>& bereiche, const std::vector<AnmerkungPtr>& neue);

}  // namespace ostrel

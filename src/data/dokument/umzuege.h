// What a page asks before its text makes other text move (see textumzuege in seiteninhalt/lauf/seiten_inhalt.h).
#pragma once
#include <set>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "grund/geometrie.h"

namespace ostrel {

class SeitenEintrag;

// Places that are taken beside the page's own content: fields, and what is typed or placed there, such as labels of
// forms and photos.
std::vector<PdfRechteck> belegt(const SeitenEintrag& seite,
                                const std::set<AnmerkungsArt>& arten = {AnmerkungsArt::text, AnmerkungsArt::bild});

}  // namespace ostrel

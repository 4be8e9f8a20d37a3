// Reads the objects that a page is made of, and their lines, for selecting and snapping.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::vector<SeitenObjekt>> seitenObjekteLesen(PdfPagePtr seite);  // those that have a size

// The straight lines of its paths, also in forms, as far as they are painted: not on these layers, nor beyond a clip.
// Of curves there are the ends, as lines without a length.
Aufgabe<std::vector<std::pair<PdfPunkt, PdfPunkt>>> seitenLinienLesen(PdfPagePtr seite,
                                                                      std::vector<std::string> versteckteEbenen = {});

}  // namespace ostrel

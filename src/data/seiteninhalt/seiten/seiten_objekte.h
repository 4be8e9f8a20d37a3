// Reads the objects that a page is made of, and their lines, for selecting and snapping.
#pragma once
#include <utility>
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::vector<SeitenObjekt>> seitenObjekteLesen(PdfPagePtr seite);  // those that have a size

// The straight lines of its paths, also in forms; curves give their chords. At most about 200,000.
Aufgabe<std::vector<std::pair<PdfPunkt, PdfPunkt>>> seitenLinienLesen(PdfPagePtr seite);

}  // namespace ostrel

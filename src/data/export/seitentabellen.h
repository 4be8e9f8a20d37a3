// The tables that the file itself names, with what was typed and filled in.
#pragma once
#include <vector>

#include "data/export/word_export.h"

namespace ostrel {

// `viertel`: how most of the page runs, in quarter turns to the left. Takes what stands in them out of `getippt`.
std::vector<Seitentabelle> tabellenDerDatei(const PdfPageRawText& seite, int viertel, GetippteTexte& getippt);

// What was typed into this table, or close beside its rows. Where it has few words of its own, its cells reach farther
// than these: who has filled in two cells of a row means the others, too.
GetippteTexte herausnehmen(GetippteTexte& getippt, const PdfRechteck& tabelle);

}  // namespace ostrel

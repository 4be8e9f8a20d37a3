// Many programs put the letters of a font into the file in the order in which a document first shows them. "Klage Łuksz
// Żół…" can be read there even when the words are gone from the pages.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Sorts the letters of such fonts. `nurGezeigte` leaves only those that the document still shows; whoever corrects a
// text wants to go on writing with the others.
void buchstabenSortieren(PdfRoh& roh, bool nurGezeigte = true);

}  // namespace ostrel

// What a file tells beside its pages: XMP packets, thumbnails, private data of programs, names of places, answers of
// forms that no page shows, details of cameras in its pictures, and scripts that run by themselves. Finds them, and
// takes them out.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

struct PdfSpuren {
  int angaben = 0;  // objects that carry any
  int skripte = 0;  // at the opening of the document, and in actions of it, its pages and their links
  int dateien = 0;  // embedded ones that no list of attachments names, but the data of a page, a formula, a table
};
PdfSpuren spurenFinden(const PdfObjekte& roh);

// Drawing programs keep a copy of their own beside a page, with all that was ever on it; others a small picture.
void begleitdatenTilgen(PdfRoh& roh, int seite);
// Answers of forms that no page shows.
void ungezeigtesTilgen(PdfRoh& roh);
// All that counts as `angaben`. Pictures keep their pixels as they are: only the notes beside them go.
void angabenTilgen(PdfRoh& roh);
// The scripts of form fields stay: they calculate and format.
void aktionsSkripteTilgen(PdfRoh& roh);

// Without these entries nothing leads to such files any more.
void zuordnungenTilgen(PdfRoh& roh);

}  // namespace ostrel

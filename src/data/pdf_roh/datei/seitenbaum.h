// The order of a file's pages, changed in its own page tree: branches and pages that stay where they are stay
// untouched.
#pragma once
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Whether each page is an object of its own that stands in the tree once: only then can it be found by its number.
bool seitenEindeutig(const std::vector<int>& nummern);

// `folge`: the pages that the file is to have. Those not in the tree yet are complete but for their /Parent; those that
// leave it remain as objects.
void seitenfolgeSetzen(PdfRoh& roh, const std::vector<int>& folge);

// Whether what the pages consist of stands where the file's table says, and the file's last object, too: bytes that are
// missing or too many misplace all behind them. Other programs do not look for it elsewhere.
bool seitenAmOrt(const PdfDatei& datei);
// Objects that stand elsewhere are written once more, where they can be found. The table forgets those that are
// nowhere.
void verlegtesErneuern(PdfRoh& roh);

// Whether all that a page lists as its content and its annotations is there, and it calls itself a page. PDFium copies
// a page without the whole list when one entry of it leads nowhere, and takes no annotations to what is called
// otherwise.
bool seitenHeil(const PdfObjekte& roh);
void seitenHeilen(PdfRoh& roh);  // leaves out what is not there

// A tree without branches and with the right count, for files in which others see more or fewer pages. Each page is an
// object of its own then.
void seitenbaumErneuern(PdfRoh& roh);

// A page with all of its own entries gets this branch above it, and inherits nothing from there.
void seiteEinhaengen(const PdfObjekte& roh, PdfWert& seite, int eltern);

}  // namespace ostrel

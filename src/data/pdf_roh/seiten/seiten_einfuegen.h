// Pages of one file come into another, with all that belongs to them: annotations, form fields, tags and layers.
#pragma once
#include <functional>
#include <map>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

struct Seitenziel {
  int nummer = 0;         // the object that the page is to be
  bool gibtEs = false;    // a page of the file that others lead to: nothing of the new one is copied
  bool ersetzt = false;   // that object is an older version of the page: links, bookmarks and tags that name it hold
  bool ohneTags = false;  // except the tags
  bool fremd = false;     // the same, but the new page shows something else and brings its own tags
};

// `ziele`: for each page of `quelle`. The pages still have to be put into the page tree.
void seitenEinfuegen(PdfRoh& roh, const PdfDatei& quelle, const std::vector<Seitenziel>& ziele);

// A link whose page is gone leads nowhere: readers warn of destinations without a page. False: it is none of these.
bool zielLoesen(const PdfObjekte& roh, PdfWert& link, const std::function<bool(const PdfWert& seite)>& weg);

// Content and resources of the i-th page of `quelle` for the page object `seiten[i]`, which keeps all else. What the
// page had before is not copied again.
void seiteninhaltErsetzen(PdfRoh& roh, const PdfDatei& quelle, const std::vector<int>& seiten);

}  // namespace ostrel

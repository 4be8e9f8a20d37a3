// The names that a file gives to places in it, for links and for other documents. Many programs make them out of
// headings, so they tell what stands there.
#pragma once
#include <unordered_set>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Of the places on these pages, by object number.
void zielnamenTilgen(PdfRoh& roh, const std::unordered_set<int>& seiten);

// Links, bookmarks and actions name the page itself in place of a name or its number. Where the file does not know the
// name, they lead nowhere, unless `fremdeBleiben`.
void zielnamenAufloesen(PdfRoh& roh, bool fremdeBleiben);
// Only those that count pages, before these change their places.
void seitenzahlenAufloesen(PdfRoh& roh);

bool zielnamenSagenEtwas(const PdfObjekte& roh);
// Numbers take the place of the names; links and bookmarks follow.
void zielnamenErsetzen(PdfRoh& roh);

}  // namespace ostrel

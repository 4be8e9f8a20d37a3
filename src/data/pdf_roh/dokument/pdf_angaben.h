// What a document says of itself: the information dictionary and, beside it, the XMP packet.
#pragma once
#include <map>
#include <string>

#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Brings the file's own information up to date: changed entries, and that this program has just written it. All else
// stays, unless `neu` is empty: then nothing of it is left.
void angabenAendern(PdfRoh& roh, const std::map<std::string, std::string>& alt,
                    const std::map<std::string, std::string>& neu);

// Whether its metadata call it an invoice that programs can book (ZUGFeRD, Factur-X).
bool istERechnung(const PdfObjekte& roh);

}  // namespace ostrel

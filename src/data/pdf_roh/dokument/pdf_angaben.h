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

// Title, author, subject and keywords as the XMP packet has them: newer files have no others.
std::map<std::string, std::string> xmpAngaben(const PdfObjekte& roh);

// What the file says of itself beyond the entries that every program shows, such as a company or a manager.
PdfWert weitereAngaben(const PdfObjekte& roh);

// The part of PDF/UA that the file declares to keep, "1"; nothing when a page of it stands outside its tags.
std::string pdfUaTeil(const PdfObjekte& roh);

bool istArchiv(const PdfObjekte& roh);  // it declares itself as PDF/A

// Whether its metadata call it an invoice that programs can book (ZUGFeRD, Factur-X).
bool istERechnung(const PdfObjekte& roh);

}  // namespace ostrel

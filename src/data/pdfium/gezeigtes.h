// A document's file for all ways out on which it is no document any more: paper, pictures, other formats. They show
// what the window shows, and nothing that it hides.
#pragma once
#include "data/pdf_roh/dokument/pdf_ebenen.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

// Comments and fields on layers that are switched off go, which PDFium would paint. Answers whether there were any.
bool verborgeneEntfernen(PdfRoh& roh);
// For the screen: they stay at their places, unseen.
void verborgeneVerstecken(PdfRoh& roh, const Ebenensicht& sicht);
// Pages say themselves what they inherit. PDFium forgets some of it when it puts pages together or writes on them.
void geerbtesNennen(PdfRoh& roh);

// Without a password. Fields and comments get the pictures that they lack.
Aufgabe<Bytes> nurGezeigtes(Bytes pdf);

}  // namespace ostrel

// The annotation writer can only set text entries. What has to be a name, an array or a reference it leaves under a
// private key, and these passes turn that into the standard entry. Each does nothing when no annotation has its key.
#pragma once
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Annotations that stand directly in a page's /Annots become objects of their own: the other passes rely on it. And
// pop-ups belong to their annotations again, which PDFium forgets when it copies pages.
void annotationenIndirekt(PdfRoh& roh);
void annotationenIndirekt(PdfRoh& roh, int seite);  // of this page object alone, without the pop-ups

// /OstrelUeber: comments of other programs come up above as many of our own annotations, which PDFium puts behind all.
void fremdesEinreihen(PdfRoh& roh);

void namenSchreiben(PdfRoh& roh);        // /OstrelName: the icon's /Name
void korrekturenSchreiben(PdfRoh& roh);  // /OstrelCaret, /OstrelErsetzen: carets, grouped with their strike-outs
void linkZieleSchreiben(PdfRoh& roh);    // /OstrelLinkSeite: a /Dest on that page
void antwortenVerknuepfen(PdfRoh& roh);  // /OstrelIRT: /IRT to the annotation with that /OstrelID
void linienSchreiben(PdfRoh& roh);       // /OstrelLinie: ink becomes /Line or /PolyLine, a square /Polygon
void stilSchreiben(PdfRoh& roh);         // /OstrelStil: /BS and /BE
void mischmodusSchreiben(PdfRoh& roh);   // /OstrelMischen: /BM, also in the appearance

}  // namespace ostrel

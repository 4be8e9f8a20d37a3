// What everything needs that reads or changes annotations, fields or page content through PDFium. For jobs of the
// engine's worker: `dokument->useNativeDocumentHandle([…](FPDF_DOCUMENT d) { … })`.
#pragma once
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"
#include "engine/pdfium_griffe.h"
#include "grund/geometrie.h"

namespace ostrel {

SeitenGriff seiteLaden(FPDF_DOCUMENT dokument, int index);  // throws "Seite … ließ sich nicht laden"

// The lower left corner of the page's visible box. The model counts from there, PDFium from the page's own origin.
PdfPunkt seitenUrsprung(FPDF_PAGE seite);

struct Kanaele {
  unsigned rot = 0, gruen = 0, blau = 0, alpha = 0;
};
constexpr Kanaele kanaele(Farbe argb) { return {argb >> 16 & 255, argb >> 8 & 255, argb & 255, argb >> 24}; }
Farbe mitDeckkraft(Farbe farbe, double deckkraft);  // its alpha replaced

// Annotations. PDFium can create some subtypes only; for the others this throws.
AnmerkungsGriff anlegen(FPDF_PAGE seite, int subtyp);
void textSetzen(FPDF_ANNOTATION annotation, const char* schluessel, std::string_view text);  // keys without "/"
std::string textLesen(FPDF_ANNOTATION annotation, const char* schluessel);                   // empty when missing
void rechteckSetzen(FPDF_ANNOTATION annotation, const PdfRechteck& rechteck);
PdfRechteck rechteckLesen(FPDF_ANNOTATION annotation, PdfPunkt ursprung);  // from the origin, normalised

// Loads a JPEG file into a picture object: its very pixels, without what cameras note beside them. False when it is
// none; the object is as before then.
bool jpegLaden(FPDF_PAGEOBJECT bild, const Bytes& foto);

// Stores the bytes of an embedded file; false when PDFium refuses it, or there is no such attachment.
bool dateiSetzen(FPDF_DOCUMENT dokument, FPDF_ATTACHMENT datei, const Bytes& daten);

}  // namespace ostrel

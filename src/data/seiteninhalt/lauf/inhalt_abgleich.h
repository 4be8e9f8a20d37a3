// PDFium finds, measures and renders; the content stream tells which operators to change. Both must mean the same
// objects: compare them before every change.
#pragma once
#include <string>

#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "engine/pdfium_griffe.h"
#include "engine/standardbreiten.h"
#include "grund/matrix.h"

namespace ostrel {

// Why the content does not fit the page's objects; empty when it does.
std::string unterschied(const Inhaltsstrom& strom, FPDF_PAGE seite);

double standardbreite(const std::string& grundname, unsigned code);  // of a standard font, in WinAnsiEncoding
PdfMatrix matrixVon(FPDF_PAGEOBJECT objekt);

}  // namespace ostrel

// Small readings that all readers of a page's dictionary need.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_objekte.h"
#include "grund/geometrie.h"

namespace ostrel {

class PdfDatei;
struct PdfDocumentUse;

// The open document's own file, for whoever was given none; null when it cannot be read.
std::shared_ptr<const PdfDatei> dateiVon(const PdfDocumentUse& nutzung, std::shared_ptr<const PdfDatei> datei);

// The page's visible box, as the engine measures it, and its lower left corner. `seite` has the inherited boxes.
PdfRechteck sichtbareBox(const PdfObjekte& roh, const PdfWert& seite);
PdfPunkt seitenUrsprung(const PdfObjekte& roh, const PdfWert& seite);
// Where print shops cut (/TrimBox) and how far the ink reaches beyond that (/BleedBox): all such boxes that the page
// has become what `neu` makes of them; empty ones go.
void druckboxenAendern(const PdfObjekte& roh, PdfWert& seite, const std::function<PdfRechteck(PdfRechteck)>& neu);
PdfRechteck rechteckLesen(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung);
std::vector<PdfRechteck> markierteZeilen(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung);
Linienzug punkteLesen(const PdfObjekte& roh, const PdfWert& liste, PdfPunkt ursprung);
// What /L, /Vertices or /InkList draw; empty for all else.
std::vector<Linienzug> gezeichneteLinien(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung);
// The box of a text or shape within its /Rect. Programs disagree about the order in /RD: a callout's pointer ends at
// it.
PdfRechteck kastenLesen(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung);
int wolkenrand(const PdfObjekte& roh, const PdfWert& annotation);  // as `AnmerkungsDaten::wolkig`
std::vector<double> strichmusterLesen(const PdfObjekte& roh, const PdfWert& annotation);
int subtypVon(const PdfWert& name);  // PDFium's number; 0: unknown
// Entries that should be texts are names in some files, and the other way round. Empty when it is neither.
std::string textLesen(const PdfObjekte& roh, const PdfWert& dict, std::string_view schluessel);
std::string kommentartext(const PdfObjekte& roh, const PdfWert& annotation);  // some write nothing but formatted text
std::string formatierterText(const PdfObjekte& roh, const PdfWert& annotation);  // /RC
std::string mitZeilenenden(std::string text);  // "\n", whatever the program that wrote it used

}  // namespace ostrel

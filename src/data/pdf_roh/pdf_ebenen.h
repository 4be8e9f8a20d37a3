// Layers in the file: its optional content groups and which annotations belong to them.
#pragma once
#include <string>
#include <vector>

#include "data/modell/ebenen.h"
#include "data/pdf_roh/pdf_nachtrag.h"

namespace ostrel {

Ebenen ebenenAus(const PdfObjekte& roh);  // never fails
// Makes the groups that are missing and puts each annotation with the private key /OstrelEbene into its own.
void ebenenZuordnen(PdfRoh& roh, const std::vector<std::string>& namen);
// Writes which of the file's groups are hidden. No layers at all leave the file as it is.
void ebenenSchreiben(PdfRoh& roh, const Ebenen& ebenen);

// For a file that has layers of its own: new ones join them, and those change of which `neu` says something else than
// `alt`. Groups that share a name stay several.
void ebenenAendern(PdfRoh& roh, const Ebenen& alt, const Ebenen& neu);

}  // namespace ostrel

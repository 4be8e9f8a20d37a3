// Links store the number of a sheet; people read and type the label that the page bears.
#pragma once
#include <string>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

// What was typed as a link's target, with the sheet's number in place of a page's label.
std::string mitBlattnummer(const PdfBearbeitung& b, const std::string& eingabe);
// The other way round: for texts that `kommentarZumTippen` answers.
std::string mitSeitenname(const SeitenListe& seiten, const std::string& blattnummer);

}  // namespace ostrel

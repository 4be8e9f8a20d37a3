// Comments whose words are lost when they become part of the page: their windows are no part of it.
#pragma once
#include <string>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

// A sentence for the user; empty when all that comments say can be read on the pages.
std::string stummeKommentare(const PdfBearbeitung& b, const Sichtwahl& wahl,
                             const std::optional<std::set<int>>& seiten);

}  // namespace ostrel

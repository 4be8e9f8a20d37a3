// Comments whose words stand only in their windows: pages do not show them, and they are lost when a comment becomes part
// of its page.
#pragma once
#include <string>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

int stummeZahl(const PdfBearbeitung& b, const Sichtwahl& wahl = {}, const std::optional<std::set<int>>& seiten = {});
// A sentence for the user; empty when all that comments say can be read on the pages.
std::string stummeKommentare(const PdfBearbeitung& b, const Sichtwahl& wahl,
                             const std::optional<std::set<int>>& seiten);

}  // namespace ostrel

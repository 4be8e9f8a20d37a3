// Which fonts the texts of a document use.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

Aufgabe<std::vector<SchriftEintrag>> schriftenAuflisten(std::shared_ptr<PdfDocument> dokument);

// The name by which a font is listed and chosen: without its subset prefix.
std::string schriftSchluessel(const std::string& name);

}  // namespace ostrel

// Which fonts the texts of a document use.
#pragma once
#include <memory>
#include <vector>

#include "data/pdfium/inhalt_auftraege.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

Aufgabe<std::vector<SchriftEintrag>> schriftenAuflisten(std::shared_ptr<PdfDocument> dokument);

}  // namespace ostrel

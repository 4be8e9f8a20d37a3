// The tables that a file itself tells: by tags, where they agree with what one sees, or by the rules around their cells
// (linientabellen.h). Copied text, Excel and Word take their rows and columns as they are. Where a file says nothing of
// them, or nonsense, places tell (tabellenraster.h).
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "engine/seitentext.h"

namespace ostrel {

struct Buchstabe;
struct Inhaltsstrom;

// Tells the letters of a page their cells, and puts those of a table in order, row by row. What was written into a
// table without a tag, as into a form, belongs to the cell in which it stands.
std::vector<Dateizelle> zellenZuordnen(FPDF_PAGE seite, const Inhaltsstrom& inhalt,
                                       std::vector<Buchstabe>& buchstaben);

std::optional<Lesemarke> lesemarke(FPDF_PAGEOBJECT objekt);  // how it was read before the page was changed here

struct Dateitabelle {
  int nummer = 0;
  PdfRechteck ort{};                                  // on the page
  std::vector<std::vector<std::u16string>> reihen{};  // of cells; line breaks part the paragraphs of one
  std::vector<std::vector<PdfRechteck>> orte{};       // of the same cells
};
// Of the characters for which `dabei` holds.
std::vector<Dateitabelle> dateitabellen(const PdfPageText& text, const std::function<bool(size_t)>& dabei);

// The rows of tables in one line each, where their cells follow one another.
PdfPageRawText reihenInEinerZeile(const PdfPageRawText& text);

PdfPageRawText ohneDateitabellen(const PdfPageRawText& text);

}  // namespace ostrel

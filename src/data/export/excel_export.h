// The text of PDF pages as an Excel workbook: tables come out as cells, and numbers as numbers.
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/export/seiten_bilder.h"
#include "data/modell/text/text_aenderung.h"

namespace ostrel {

Aufgabe<Bytes> pdfAlsExcel(Bytes pdf, SeitenFortschritt fortschritt = {});

using ZellenTabelle = std::vector<std::vector<std::string>>;  // rows; they may be shorter than others
ZellenTabelle tabelleAusZeilen(const std::vector<TextZeile>& zeilen);

// The number of a cell, as it stands in the file: "1.234,5" gives "1234.5". Nothing for texts, and for digits that are
// no quantity, such as "0123" or account numbers.
std::optional<std::string> deutscheZahl(std::string_view text);
std::string spaltenName(int spalte);  // "A", "Z", "AA"

Bytes xlsxErzeugen(const std::vector<std::pair<std::string, ZellenTabelle>>& blaetter);

}  // namespace ostrel

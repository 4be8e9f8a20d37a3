// The text of PDF pages as an Excel workbook: tables come out as cells, and numbers as numbers.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "data/export/getipptes.h"
#include "data/export/seiten_bilder.h"
#include "data/export/zellwert.h"
#include "data/modell/text/text_aenderung.h"

namespace ostrel {

Aufgabe<Bytes> pdfAlsExcel(Bytes pdf, SeitenFortschritt fortschritt = {});

// Cells of `getippt` are marked.
ZellenTabelle tabelleAusZeilen(const std::vector<TextZeile>& zeilen, const GetippteTexte& getippt = {});
std::string spaltenName(int spalte);  // "A", "Z", "AA"

Bytes xlsxErzeugen(const std::vector<std::pair<std::string, ZellenTabelle>>& blaetter);

}  // namespace ostrel

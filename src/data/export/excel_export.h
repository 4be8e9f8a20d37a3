// The text of PDF pages as an Excel workbook: tables come out as cells, and numbers as numbers.
#pragma once
#include <string>
#include <utility>
#include <vector>

#include "data/export/gegenprobe.h"
#include "data/export/getipptes.h"
#include "data/export/seiten_bilder.h"
#include "data/export/zellwert.h"
#include "data/modell/text/text_aenderung.h"

namespace ostrel {

// `hinweis` belongs to whoever awaits this: a sentence for the user about rows that may not say what the page says.
Aufgabe<Bytes> pdfAlsExcel(Bytes pdf, SeitenFortschritt fortschritt = {}, std::string* hinweis = nullptr);

struct Excelblatt {
  std::string name{};
  ZellenTabelle zellen{};
  std::vector<Abweichung> zweifel{};  // against the cells that were found first
  bool schlicht = false;              // line by line instead, and all is right
  bool gestrichenes = false;          // the page has words that are struck out
};
Aufgabe<std::vector<Excelblatt>> excelblaetter(Bytes pdf, SeitenFortschritt fortschritt = {});  // of all its pages

// Cells of `getippt` are marked.
ZellenTabelle tabelleAusZeilen(const std::vector<TextZeile>& zeilen, const GetippteTexte& getippt = {});
std::string spaltenName(int spalte);  // "A", "Z", "AA"

Bytes xlsxErzeugen(const std::vector<std::pair<std::string, ZellenTabelle>>& blaetter);

}  // namespace ostrel

// Form data as files: tables (CSV) with one filled form in each row, and XFDF documents.
#pragma once
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"

namespace ostrel {

std::vector<FeldWerte> csvLesen(std::string_view text);  // cells by the names in the first row
// "03/04/2026" can be two days. When another date of the same file has only one reading, all are read like that, and
// written as yyyy-mm-dd, with two digits of the year as dd.mm.yy.
void tageKlaeren(std::vector<FeldWerte>& zeilen, const std::vector<FormFeldPtr>& felder);
// So can "60,000" be two amounts. Of a table, where people wrote them.
void betraegeKlaeren(std::vector<FeldWerte>& zeilen, const std::vector<FormFeldPtr>& felder);
FeldWerte csvWerteFuerFelder(const FeldWerte& zeile, const std::vector<FormFeldPtr>& felder);

// What of a table would be lost or false in the form.
struct CsvBefund {
  struct Zelle {
    size_t zeile;  // from 1, below the names
    std::string spalte, wert;
    bool operator==(const Zelle&) const = default;
  };
  std::vector<std::string> ohneFeld;  // columns
  std::vector<Zelle> unpassend;
  std::vector<std::string> ungerechnet;  // only scripts of the form could
};
CsvBefund csvPruefen(const std::vector<FeldWerte>& zeilen, const std::vector<FormFeldPtr>& felder);

FeldWerte xfdfLesen(std::string_view text);  // throws FormatFehler when it is not XML
// `mehrfach`: lists with a value on each line.
std::string xfdfSchreiben(const FeldWerte& werte, std::string_view dateiname,
                          const std::set<std::string>& mehrfach = {});

}  // namespace ostrel

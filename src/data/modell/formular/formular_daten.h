// Form data as files: tables (CSV) with one filled form in each row, and XFDF documents.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"

namespace ostrel {

std::vector<FeldWerte> csvLesen(std::string_view text);  // cells by the names in the first row
FeldWerte csvWerteFuerFelder(const FeldWerte& zeile, const std::vector<FormFeldPtr>& felder);

FeldWerte xfdfLesen(std::string_view text);  // throws FormatFehler when it is not XML
std::string xfdfSchreiben(const FeldWerte& werte, std::string_view dateiname);

}  // namespace ostrel

// Values of form fields: calculated out of others, and checked when they are typed.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"

namespace ostrel {

// `werte` and every calculated field that they change. `folge` names calculated fields in their order; others follow.
FeldWerte neuBerechnen(const std::vector<FormFeldPtr>& felder, FeldWerte werte, const std::vector<std::string>& folge);

// Numbers as people type them into forms: "1.234,50 €", "12,5 %".
std::optional<double> eingabeZahl(std::string_view text);
std::string zahlSchreiben(bool komma, double zahl);  // at most two decimals
std::string zahlMitKomma(int stellen, double zahl);

struct FeldPruefung {
  std::string_view meldung;        // German key for `tr`; empty: the value is acceptable
  std::vector<std::string> werte;  // what its places are filled with
  std::string wert;                // the text to store
};
FeldPruefung feldWertPruefen(const FormFeld& feld, std::string_view text);

}  // namespace ostrel

// The small scripts in which form fields carry their formats, ranges and calculations, and the scripts of the whole
// form. They are written and recognised here, never run.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/formular/formular.h"

namespace ostrel {

// The document's named scripts and the full names of its calculated fields, in the order of calculation.
struct FormularSkripte {
  std::map<std::string, std::string> js;
  std::vector<std::string> rechenfolge;
  bool empty() const { return js.empty() && rechenfolge.empty(); }
  bool operator==(const FormularSkripte&) const = default;
};

using FeldSkripte = std::vector<std::pair<std::string, std::string>>;  // "/F", "/K", "/V" and their scripts
FeldSkripte formatSkripte(const FormFeld& feld);
// Free boxes say "Off", chosen entries "12,50", and some programs make "NaN" of the total: with `auswahl`, it is right.
std::string berechnungJs(const Berechnung& berechnung, bool auswahl = false);

// Takes over how a number, a share or a time is written; whatever else the script does is not known here.
void formatLesen(std::string_view skript, FeldDaten& feld);
bool zeigtKomma(std::string_view skript);               // only that: "12.5" as "12,5"
std::string datumMusterLesen(std::string_view skript);  // "mm/dd/yyyy"; empty when it names none
struct WertBereich {
  std::optional<double> minimum, maximum;
  bool operator==(const WertBereich&) const = default;
};
WertBereich bereichLesen(std::string_view skript);
std::optional<Berechnung> berechnungLesen(std::string_view skript);

// The fields to which a script writes, by their names there.
std::vector<std::string> geschriebeneFelder(std::string_view skript);
std::vector<std::string> eingeblendeteFelder(std::string_view skript);  // that it may make visible
using Skriptfunktionen = std::map<std::string, std::string>;            // by their names
Skriptfunktionen skriptfunktionen(const std::map<std::string, std::string>& js);
// With all functions that it calls.
std::string mitFunktionen(std::string skript, const Skriptfunktionen& funktionen);

std::string jsZahl(double x);

}  // namespace ostrel

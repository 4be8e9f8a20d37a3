// Working with the fields of a form: calculated values, checks of what was typed, alignment, the order of the Tab key,
// names for new fields and the clipboard.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <unordered_set>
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

// `modus`: "links", "rechts", "oben", "unten", "mitte_h", "mitte_v", "breite", "hoehe", "groesse" follow the frame at
// `bezug`; "verteilen_h" and "verteilen_v" make the gaps equal.
std::vector<PdfRechteck> rahmenAusrichten(std::vector<PdfRechteck> rahmen, size_t bezug, std::string_view modus);
std::vector<FormFeldPtr> tabFolge(const std::vector<FormFeldPtr>& felder, bool spalten);

using Feldnamen = std::unordered_set<std::string>;
std::string freierFeldname(std::string_view basis, const Feldnamen& vergeben);  // always with a number

// The clipboard for fields, shared by all open documents.
class FeldAblage {
 public:
  static FeldAblage& instanz();

  void setzen(std::vector<FormFeldPtr> felder);
  bool leer() const { return _felder.empty(); }
  // New fields with free names: at `ziel` (top left corner of the first), else a bit further down with every paste.
  std::vector<FormFeldPtr> holen(Feldnamen vergeben, std::optional<PdfPunkt> ziel = {});

 private:
  std::vector<FormFeldPtr> _felder;
  int _eingefuegt = 0;
};

}  // namespace ostrel

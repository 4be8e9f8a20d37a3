// What a barcode field shows: a fixed content, or the values of other fields.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/formular/formular.h"
#include "grund/aufgabe.h"

namespace ostrel {

// The changed field; nothing when it was cancelled. `felder`: all of the document.
Aufgabe<std::optional<FormFeldPtr>> barcodeFeldDialog(FormFeldPtr feld, std::vector<FormFeldPtr> felder);

// Why the barcode cannot be made from the values of the fields, as a sentence that names the first of them to blame;
// empty when it can.
std::string barcodeHindernis(const std::vector<FormFeldPtr>& felder, const FormFeld& barcode);

}  // namespace ostrel

// What a form field is like, asked while a form is being designed; with the names and icons of the kinds of fields.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/formular/formular.h"
#include "grund/aufgabe.h"

namespace ostrel {

struct FeldAntwort {
  FormFeldPtr feld;  // as it is to be; null when it is to be deleted
  bool loeschen = false;
};
// `alle`: all fields of the document. `anlegen`: it was only just drawn. Nothing when it was cancelled.
Aufgabe<std::optional<FeldAntwort>> feldEigenschaften(FormFeldPtr feld, const std::vector<FormFeldPtr>& alle,
                                                      bool anlegen);

std::string feldGrundname(FeldTyp typ);  // translated; new fields are numbered after it
const char* feldSymbol(FeldTyp typ);

}  // namespace ostrel

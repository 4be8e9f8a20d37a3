// Proposes form fields for a page that only shows a form: at lines and boxes to fill in, named after the text beside.
#pragma once
#include <vector>

#include "data/modell/formular.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::vector<FormFeldPtr>> formularErkennen(PdfPagePtr seite);

}  // namespace ostrel

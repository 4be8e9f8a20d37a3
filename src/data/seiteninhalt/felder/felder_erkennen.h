// Proposes form fields for a page that only shows a form: at lines and boxes to fill in, named after the text beside.
#pragma once
#include <memory>
#include <vector>

#include "data/modell/formular/formular.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::vector<FormFeldPtr>> formularErkennen(PdfPagePtr seite);

Aufgabe<bool> hatSignaturfeld(std::shared_ptr<PdfDocument> dokument);  // signed or not, also on no page

}  // namespace ostrel

// Proposes form fields for a page that only shows a form: at lines and boxes to fill in, named after the text beside.
#pragma once
#include <memory>
#include <vector>

#include "data/modell/formular/formular.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

// `auchBelegte`: where the file has fields already, too.
Aufgabe<std::vector<FormFeldPtr>> formularErkennen(PdfPagePtr seite, bool auchBelegte = false);

Aufgabe<bool> hatSignaturfeld(std::shared_ptr<PdfDocument> dokument);  // signed or not, also on no page

}  // namespace ostrel

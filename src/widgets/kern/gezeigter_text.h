// The text of a page without what lies on layers that are switched off, beside its visible part, or black on black.
#pragma once
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::shared_ptr<const PdfPageText>> gezeigterText(PdfPagePtr seite);

}  // namespace ostrel

// Forms may ask each program to draw their fields anew ("/NeedAppearances"). Programs do so in different ways: ticks
// and choices get lost, on paper too. Whoever fills in such a form gives all of its fields their picture, and the form
// asks no longer.
#pragma once
#include <memory>

#include "data/modell/formular/feld_werte.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfRoh;

// Fills in the values as `formularAusfuellen` does, whatever the form asks for.
Aufgabe<> formularMitBildernAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte);

}  // namespace ostrel

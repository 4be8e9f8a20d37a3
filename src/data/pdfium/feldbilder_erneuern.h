// Forms may ask each program to draw their fields anew ("/NeedAppearances"), or leave pictures out. Programs do so in
// different ways: letters, ticks and choices get lost, on paper too. Here all fields get the picture that the window
// shows, and the form asks no longer.
#pragma once
#include <memory>

#include "data/modell/formular/feld_werte.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfRoh;

// Fills in the values as `formularAusfuellen` does, whatever the form asks for.
Aufgabe<> formularMitBildernAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte);

// For what goes out as it is seen: also where the form asks for nothing, or is signed.
Aufgabe<> feldbilderErgaenzen(std::shared_ptr<PdfRoh> roh);

}  // namespace ostrel

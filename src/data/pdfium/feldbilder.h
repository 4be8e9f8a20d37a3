// Values of form fields in a file, and their pictures. Every value has one picture, made here as the window paints it
// (feld_satz.h), in each place of its field. PDFium and other programs draw values each in its own way, and lose
// letters.
#pragma once
#include <memory>
#include <optional>
#include <set>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_objekte.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfRoh;

// Fills in texts and choices by the full names of their fields; menus also take a text that is no choice of theirs.
// Only values and appearances change in the file. Check boxes, buttons and images that are named get their picture
// anew.
Aufgabe<> formularAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte);

// Forms may ask each program to draw their fields ("/NeedAppearances"), or have no picture of some: then these get the
// one that the window shows, and the form asks no longer. To be called before a form becomes paper, a picture, text
// or a signed file. Signed forms stay as they are, but for copies that are none any more.
struct Feldbildwahl {
  std::optional<std::set<int>> seiten{};  // by index; nothing: all
  bool auchSignierte = false;
};
Aufgabe<> feldbilderErgaenzen(std::shared_ptr<PdfRoh> roh, Feldbildwahl wahl = {});
// Whether the form asks for them, or has values whose letters no picture shows.
bool feldbilderFehlen(const PdfRoh& roh);
// Whether PDFium would draw this value in its own way, without the field's format or some of its letters. The file may
// stay so, as signed ones have to: other programs draw theirs, too. What is seen and printed here is ours.
bool wertOhneBild(const PdfObjekte& roh, const PdfWert& widget, const FormFeld& feld);

}  // namespace ostrel

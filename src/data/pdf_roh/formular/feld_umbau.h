// Changes to fields that a file has already, beyond their flags and scripts: the entries of lists, and what buttons
// stand for, say and do. Whatever else the file says about them stays.
#pragma once
#include <string>
#include <vector>

#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Entries that are left keep the values behind them. `widgets`: those of the field.
void optionenAendern(PdfRoh& roh, int feld, const std::vector<int>& widgets, const std::vector<std::string>& optionen);

// Of one check box or radio button.
void exportwertAendern(PdfRoh& roh, int feld, int widget, const std::string& wert);
// The name of the state in which a button is on; null when it has no appearance for it.
PdfWert zustandAn(const PdfObjekte& roh, const PdfWert& widget);
void zustandUmbenennen(PdfRoh& roh, int widget, const PdfWert& alt, const PdfWert& neu);
PdfWert zustandsname(const std::string& exportwert);

// Caption and action of a push button, as far as they are not those that it was read with.
void druckknopfAendern(PdfRoh& roh, int widget, const FormFeld& neu);
// Widgets and pages may be turned by quarters.
int viertel(const PdfWert& grad);                              // 0 to 3
PdfWert drehmatrix(int viertel, double breite, double hoehe);  // of a picture of that size; null for none

PdfWert knopfAktion(const std::string& art);  // "zuruecksetzen", "drucken", "url:…"; null for anything else

}  // namespace ostrel

// Changes to fields that a file has already, beyond their flags and scripts: the entries of lists, and what buttons
// stand for, say and do. Whatever else the file says about them stays.
#pragma once
#include <string>
#include <vector>

#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// Entries that are left keep the values behind them, unless `codes` has others.
void optionenAendern(PdfRoh& roh, int feld, const std::vector<std::string>& optionen,
                     const std::vector<std::string>& codes);

// The appearance of a text, date, menu or list without its value, which goes between "/Tx BMC" and "EMC"; and that of a
// push button, a check box or a radio button that is on in the state `an`. In the colours that the file names.
PdfWert feldkasten(PdfRoh& roh, int widget);
PdfWert druckknopfBild(PdfRoh& roh, int widget);
PdfWert schalterBild(PdfRoh& roh, int widget, const PdfWert& an);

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
// The same of a button that another program made; empty when it does anything else.
std::string knopfartLesen(const PdfObjekte& roh, const PdfWert& widget);

}  // namespace ostrel

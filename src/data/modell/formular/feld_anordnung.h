// Form fields on their page: alignment, the order of the Tab key, and what they hide.
#pragma once
#include <string_view>
#include <vector>

#include "data/modell/formular/formular.h"

namespace ostrel {

// The rectangle on the upright page, as one sees it.
PdfRechteck gesehen(const PdfRechteck& r, int drehung);

// `modus`: "links", "rechts", "oben", "unten", "mitte_h", "mitte_v", "breite", "hoehe", "groesse" follow the frame at
// `bezug`; "verteilen_h" and "verteilen_v" make the gaps equal. Left is where one sees it on the turned page.
std::vector<PdfRechteck> rahmenAusrichten(std::vector<PdfRechteck> rahmen, size_t bezug, std::string_view modus,
                                          int seitendrehung = 0);
// How far below a field its copies stand, as the page is seen: in the rows of the fields beside it while these go on,
// else in those that are printed there to be filled in, and never on other fields.
std::vector<double> zeilenDarunter(const PdfRechteck& feld, const std::vector<FormFeldPtr>& seite, size_t anzahl,
                                   int seitendrehung = 0, const std::vector<FormFeldPtr>& gedruckte = {});
// In the direction in which most of the fields are read. New ones are upright on their page, which is turned as told.
std::vector<FormFeldPtr> tabFolge(const std::vector<FormFeldPtr>& felder, bool spalten, int seitendrehung = 0);
// Fields lie above their page: whether something would be hidden there as a part of it.
bool verdeckt(const std::vector<FormFeldPtr>& felder, const PdfRechteck& etwas);

}  // namespace ostrel

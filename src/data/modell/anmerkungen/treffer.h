// What lies under the pointer: an annotation, one of its handles or a measurement's label. All lengths in points.
#pragma once
#include <optional>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

constexpr double TREFFER_TOLERANZ = 6;

bool getroffen(const Anmerkung& a, PdfPunkt p);
bool beschriftungGetroffen(const Anmerkung& a, PdfPunkt p, double toleranz);

std::optional<int> eckgriffBei(const Anmerkung& a, PdfPunkt p, double toleranz);      // as in Anmerkung::rahmenEcken
std::optional<int> streckenEndeBei(const Anmerkung& a, PdfPunkt p, double toleranz);  // 0 or 1
std::optional<int> eckpunktBei(const Anmerkung& a, PdfPunkt p, double toleranz);      // index in `punkte`

bool endenVerbunden(const Anmerkung& a);  // a polyline that ends where it began
PdfPunkt naechsterAufStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b);
double abstandZuStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b);

}  // namespace ostrel

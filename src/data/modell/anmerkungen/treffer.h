// What lies under the pointer: an annotation or a measurement's label. All lengths in points.
#pragma once
#include <optional>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

// How far it is from the point to what the annotation paints: 0 on it, hardly more inside an empty shape, which can be
// grabbed there, too, but leaves the press to whatever is painted inside.
double abstandZu(const Anmerkung& a, PdfPunkt p);
double abstandZurBeschriftung(const Anmerkung& a, PdfPunkt p);  // infinite without one
constexpr double IM_LEEREN = 0.001;
// Below the letters of a text, or of a box that is no larger than its text: who types line by line means the next one.
bool unterDemText(const Anmerkung& a, PdfPunkt p);

// Which of so many things (the topmost last) a pointer means: the uppermost that holds it, else the nearest within
// reach. `abstand` answers how far away the i-th is, as above.
template <class F>
std::optional<size_t> unterZeiger(size_t anzahl, double reichweite, F abstand) {
  std::optional<size_t> bester;
  double naechster = reichweite;
  for (size_t i = anzahl; i-- > 0;) {
    const double d = abstand(i);
    if (d <= 0) return i;
    if (!(bester ? d < naechster : d <= naechster)) continue;
    bester = i;
    naechster = d;
  }
  return bester;
}

bool endenVerbunden(const Anmerkung& a);  // a polyline that ends where it began
PdfPunkt naechsterAufStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b);
double abstandZuStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b);

}  // namespace ostrel

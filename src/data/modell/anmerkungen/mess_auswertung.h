// Shapes turned into measurements and back, the scale that holds at a place of the page, and sums over measurements.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/seiten/messbereich.h"

namespace ostrel {

enum class MessZiel { strecke, linienzug, flaeche, umfang, ohne };
const std::array<MitgliedTexte, 5>& texte(MessZiel);  // labels for the menu

std::vector<MessZiel> messUmwandlungen(const Anmerkung& a);  // what the annotation can become
// `massstab` is that of a new measurement; a measurement keeps its own. Null when the target is not offered.
AnmerkungPtr messungUmwandeln(const Anmerkung& a, MessZiel ziel, double massstab);

// The smallest area around the point, else the one for the whole page.
std::optional<Messbereich> messbereichBei(const std::vector<Messbereich>& bereiche, PdfPunkt p);

bool hatMassstab(AnmerkungsArt art);
std::string massstabZahl(double massstab);  // "100", "12,5", "0,945"
std::string massstabText(double massstab);  // "1:100"
int sichtbareStellen(double wert);          // decimals: two, or more where they would leave nothing of a small value
// A page that has no scale of its own has that of its last measurement outside of the given areas.
void massstabErgaenzen(std::vector<Messbereich>& bereiche, const std::vector<AnmerkungPtr>& anmerkungen);

// A measurement that was moved, with the scale of its new place, if it had that of its old one.
AnmerkungPtr umgemessen(const Anmerkung& alt, const AnmerkungPtr& neu, const std::vector<Messbereich>& dort,
                        const std::vector<Messbereich>& hier);

// Words that the user has written around the measured value keep it when it changes, as in "85,25 m² Fichte".
AnmerkungPtr mitNeuemWert(const Anmerkung& alt, const AnmerkungPtr& neu);

struct MessSumme {
  std::string groesse;  // "Länge", "Fläche", "Umfang", "Winkel", "Anzahl"
  std::string einheit;
  int anzahl = 0;
  double summe = 0, mittel = 0, min = 0, max = 0;
  int stellen = 2;
};
std::vector<MessSumme> messAuswertung(const std::vector<AnmerkungPtr>& anmerkungen);

double zugLaengeMm(const Anmerkung& a);  // of the drawn line, on paper

}  // namespace ostrel

// Geometry of displayed pages, and what a page shows at a glance: its content box, and whether it is blank.
#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "data/modell/seiten/seiten_sicht.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"
#include "grund/geometrie.h"

namespace ostrel {

class SeitenEintrag;

struct Raender {
  double links = 0, oben = 0, rechts = 0, unten = 0;  // points, of the page as displayed
};

struct Seitenmasse {
  double breite = 0, hoehe = 0;
};

// Boxes count from the lower left corner of the visible box, before the page's rotation.
Seitenmasse ungedrehteGroesse(const PdfPage& seite);
SeitenSicht sichtVon(const PdfPage& seite);
// Comments are listed as one reads them: from top to bottom, then from left to right.
std::pair<double, double> leseort(const SeitenEintrag& seite, const PdfRechteck& kommentar);
PdfPunkt sichtbarZuInhalt(double x, double y, Seitenmasse ungedreht, int drehung);
// Empty when the margins leave nothing.
PdfRechteck sichtbarerRandZuBox(const PdfPage& seite, const Raender& rand);
std::vector<PdfRechteck> teilBoxen(Seitenmasse ungedreht, int drehung, int spalten, int zeilen);
std::vector<PdfRechteck> schnittBoxen(Seitenmasse ungedreht, int drehung, const std::vector<double>& xAnteile,
                                      const std::vector<double>& yAnteile);
std::vector<PdfRechteck> aussenFlaechen(Seitenmasse ungedreht, const PdfRechteck& box);

// `k` is pixels per point; nothing when the engine cannot draw the page.
Aufgabe<std::optional<PdfImage>> ungedrehtesBild(PdfPagePtr seite, double k, bool mitAnmerkungen = true);
Aufgabe<std::optional<PdfRechteck>> inhaltsRahmen(PdfPagePtr seite, double rand = 8);
Aufgabe<bool> seiteLeer(PdfPagePtr seite);
// A QR code or another one that holds text, but for those in these places.
Aufgabe<bool> seiteMitCode(PdfPagePtr seite, std::vector<PdfRechteck> bekannte = {});

}  // namespace ostrel

// Changes to the shape of one annotation: dragged corners, ends, vertices, callout parts and labels, and what the
// context menu does. Each answers the changed annotation, or the same object when the change does not apply.
// Displacements count from the start of the drag and belong to the annotation as it was then.
#pragma once
#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

AnmerkungPtr gespiegelt(const Anmerkung& a);               // the points in reverse order
AnmerkungPtr skaliert(const Anmerkung& a, double faktor);  // its frame, about the centre
AnmerkungPtr mitPunktBei(const Anmerkung& a, PdfPunkt p);  // a new vertex on the nearest edge
std::vector<PdfPunkt> rahmenUm(PdfPunkt mitte, double breite, double hoehe, int drehung);

// Text boxes and callouts. Those whose box follows the text get a fixed one first where it has to keep its size.
AnmerkungPtr alsFesteLegende(const Anmerkung& a);
AnmerkungPtr mitStandardKnick(const Anmerkung& a);
AnmerkungPtr armAusgerichtet(const Anmerkung& a);
AnmerkungPtr anTextAngepasst(const Anmerkung& a);
AnmerkungPtr kastenEckeGezogen(const Anmerkung& a, int ecke, double dx, double dy);  // clockwise from the top left
AnmerkungPtr knickVerschoben(const Anmerkung& a, double dx, double dy);
AnmerkungPtr kastenVerschoben(const Anmerkung& a, double dx, double dy);  // the tip stays
AnmerkungPtr spitzeVerschoben(const Anmerkung& a, double dx, double dy);  // only the tip moves

AnmerkungPtr beschriftungVerschoben(const Anmerkung& a, double dx, double dy);  // near its standard place it snaps back
bool behaeltVerhaeltnis(AnmerkungsArt art);  // pictures, signatures and stamps keep their proportions in any case
// `ecke` as in Anmerkung::rahmenEcken.
AnmerkungPtr eckeGezogen(const Anmerkung& a, int ecke, bool quadrat, bool verhaeltnis, double dx, double dy);
// `einrasten`: the line's angle snaps to steps of 15 degrees.
AnmerkungPtr streckenEndeGezogen(const Anmerkung& a, int ende, PdfPunkt neu, bool einrasten);
AnmerkungPtr eckpunktGezogen(const Anmerkung& a, int punkt, PdfPunkt neu, bool einrasten);

}  // namespace ostrel

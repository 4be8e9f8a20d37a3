// Pages as pictures of themselves. Processes of their own draw them: a page that cannot be cut into pieces is often one
// that PDFium does not digest either.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "data/bilder/bildpunkte.h"
#include "data/modell/anmerkungen/anmerkung.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

// Of their height: so much of a word's ink may lie beyond its area, where its neighbours must stay.
constexpr double UEBERSTAND = 0.1;

// What takes the place of an area, in points from the lower left corner of the visible box.
struct Deckung {
  PdfRechteck flaeche{};
  uint32_t farbe = 0xFF000000;
  std::shared_ptr<const BildDaten> bild{};  // stretched over the area, in place of the colour
};

// Pixels a point for pictures of whole pages. A strip a mile long has few pixels, but more in a row than files can
// hold.
double bildSkala(double breite, double hoehe, double dpi, double meiste = 40'000'000);

// Without annotations. A page that cannot be drawn has none. `nurRest`: of what the areas leave at the edges, which
// gets all the pixels. `qualitaet` 0: without loss, as plain RGB in place of a JPEG file.
Aufgabe<Seitenbilder> seitenbilder(Bytes pdf, std::map<int, std::vector<Deckung>> seiten, double dpi,
                                   std::function<void(int nummer, int anzahl)> fortschritt = {}, bool nurRest = false,
                                   int qualitaet = 88);

// The picture becomes the page's content. Annotations stay. True when content beyond the visible box is gone, which the
// page had for cutting.
bool alsBildSetzen(InhaltLauf& lauf, int index, const Seitenbild& bild);
int bildDpi(InhaltLauf& lauf, int index, const Seitenbild& bild);

}  // namespace ostrel

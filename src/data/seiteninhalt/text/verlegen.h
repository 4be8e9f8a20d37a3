// Moves what is drawn on a page, as it is.
#pragma once
#include <functional>
#include <vector>

#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "grund/matrix.h"

namespace ostrel {

// Operators that paint all letters of a text elsewhere, in the mark that says what it reads as: "ff" for a joined sign.
// Other programs find that text where the mark ends, so it has to go along. Unchanged when others share the mark.
std::string mitTextmarke(InhaltLauf& lauf, const Inhaltsseite& seite, const Malobjekt& text, std::string befehl);

// `index` is the object's among those of the page. `marken` tell of the move (aufbaumarken.h).
void verlegen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const PdfMatrix& weg,
              const std::vector<Platzmarke>& marken = {});
// A path, each point of which finds its own new place on the page.
void umformen(InhaltLauf& lauf, const Inhaltsseite& seite, int index, const std::function<PdfPunkt(PdfPunkt)>& neuerOrt,
              const std::vector<Platzmarke>& marken = {});

}  // namespace ostrel

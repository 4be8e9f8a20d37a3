// Finds out what changes of text will move, by making them on a page of their own.
#pragma once
#include <vector>

#include "data/modell/text/textumzug.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "engine/seite.h"

namespace ostrel {

// `bisher`: what waits to be written on this page already, as a file of one page.
Aufgabe<Textumzug> textumzugLesen(PdfPagePtr seite, InhaltAuftrag bisher, std::vector<TextAenderung> neue);

}  // namespace ostrel

// What a frame drawn over pictures and drawings means: the page's objects below it.
#pragma once
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::vector<PdfRechteck>> markierungAmInhalt(PdfPagePtr seite, PdfRechteck bereich);  // none: nothing there
Aufgabe<bool> liegtAufBild(PdfPagePtr seite, PdfPunkt ort);                                   // a scan, above all

}  // namespace ostrel

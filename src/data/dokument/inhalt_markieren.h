// What a frame drawn over pictures and drawings means: the page's objects below it.
#pragma once
#include <optional>
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::vector<PdfRechteck>> markierungAmInhalt(PdfPagePtr seite, PdfRechteck bereich);  // none: nothing there
Aufgabe<bool> liegtAufBild(PdfPagePtr seite, PdfPunkt ort);                                   // a scan, above all
// The picture with both points on it, when another about as large lies apart from it: each may have its own scale.
Aufgabe<std::optional<PdfRechteck>> bildNebenAnderem(PdfPagePtr seite, PdfPunkt a, PdfPunkt b);

}  // namespace ostrel

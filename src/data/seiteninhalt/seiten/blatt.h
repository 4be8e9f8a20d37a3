// Several pages on one sheet.
#pragma once
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

// A new PDF of sheets of this size in points, on each of them `spalten` × `zeilen` pages, row by row.
Aufgabe<Bytes> mehrereSeitenProBlatt(Bytes pdf, int spalten, int zeilen, double breite, double hoehe);

}  // namespace ostrel

// Says what the printing colours of a file look like: for files that must look the same everywhere.
#pragma once
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

// They look as PDFium shows them. The same bytes when the file uses none.
Aufgabe<Bytes> druckfarbenFestlegen(Bytes pdf);

}  // namespace ostrel

// Copies of signed pages still show the signatures, but prove nothing.
#pragma once
#include <string>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

// A sentence for the user about pages taken from these files; empty when nobody has signed them.
Aufgabe<std::string> verloreneSignaturen(std::vector<Bytes> dateien);
Aufgabe<std::string> verloreneSignaturen(const PdfBearbeitung& b);  // from the file that was opened

}  // namespace ostrel

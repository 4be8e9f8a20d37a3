// How a document is cut into several.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/modell/lesezeichen/lesezeichen.h"

namespace ostrel {

// Parts of a document: page indices, and what they are called.
struct DokumentTeil {
  std::vector<int> seiten;
  std::string titel{};
  bool operator==(const DokumentTeil&) const = default;
};
std::vector<DokumentTeil> teileNachSeiten(int seitenzahl, int jeTeil);
std::vector<DokumentTeil> teileNachBereichen(std::string_view text, int seitenzahl);  // throws FormatFehler
std::vector<DokumentTeil> teileNachLesezeichen(const std::vector<Lesezeichen>& lesezeichen, const SeitenListe& seiten);

// The file from which each page of a bundle came; none for copies of pages.
std::vector<const PdfDocument*> herkunft(const PdfBearbeitung& b);

}  // namespace ostrel

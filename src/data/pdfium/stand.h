// What an annotation of the application said and where it stood when it was written. Its private data hold more than
// the standard entries do, so they win when the file is read again; but what another program has changed since, wins
// over them.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

struct Stand {
  PdfRechteck rechteck;  // from the lower left corner of the visible box
  std::string text;      // /Contents
  // Only as read: what was written follows from the private data. What the file does not say is empty.
  std::optional<Farbe> farbe{}, fuellung{};
  std::optional<double> deckkraft{}, breite{};
  std::vector<Linienzug> linien{};                               // /L, /Vertices or /InkList
  std::vector<PdfRechteck> zeilen{};                             // of marked text
  std::optional<std::pair<Linienende, Linienende>> enden{};      // /LE
  std::optional<std::string> autor{}, betreff{}, ebene{};        // /T, /Subj, the name of the layer in /OC
  std::optional<int> merkmale{};                                 // /F
  std::optional<std::string> ziel{};                             // of a link, as its text says it: "seite:3"
};
// All but the target of a link, for which one has to know the file's pages.
Stand standVon(const PdfObjekte& roh, const PdfWert& annotation, PdfPunkt ursprung);

bool fastGleich(Farbe a, Farbe b);  // but for their alpha and what files round

std::string standText(const Stand& stand);  // for the private key /OstrelStand
std::optional<Stand> standLesen(std::string_view text);

// The annotation with the changes that lie between the two. Without `geschrieben` (older files), what its own data give
// counts as written. A new text is its own one; where that means something else (a file's name, a measured value), a
// reply by `autor`. Null: another program made something of it that the application cannot say; it is that program's now.
AnmerkungPtr mitAenderungen(AnmerkungPtr a, const std::optional<Stand>& geschrieben, const Stand& jetzt,
                            const Antwort& alsAntwort);

}  // namespace ostrel

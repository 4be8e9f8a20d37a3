// Which pages of a new file show which pages of the opened documents.
#pragma once
#include <array>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/quellen_uebernahme.h"

namespace ostrel {

struct SeitenKarte {
  std::vector<int> dort;              // the source's page objects, in page order
  std::unordered_map<int, int> hier;  // by these the new file's; the first page when several show the same
};

// By source; sources without a page in the new file are missing. `nummern`: the new file's page objects.
std::map<int, SeitenKarte> seitenKarten(const std::vector<int>& nummern, const SeitenHerkuenfte& seiten,
                                        const PdfQuellen& quellen);

// The place of an annotation: left, bottom, right, top. Saving may move it by rounding.
using Ort = std::array<double, 4>;
std::optional<Ort> ortVon(const PdfObjekte& roh, const PdfWert& annotation);
bool gleicherOrt(const Ort& a, const Ort& b);

}  // namespace ostrel

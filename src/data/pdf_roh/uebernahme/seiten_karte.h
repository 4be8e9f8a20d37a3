// Which pages of a new file show which pages of the opened documents.
#pragma once
#include <array>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

namespace ostrel {

struct SeitenKarte {
  std::vector<int> dort;              // the source's page objects, in page order
  std::unordered_map<int, int> hier;  // by these the new file's; the first page when several show the same
};

// By source; sources without a page in the new file are missing. `nummern`: the new file's page objects.
std::map<int, SeitenKarte> seitenKarten(const std::vector<int>& nummern, const SeitenHerkuenfte& seiten,
                                        const PdfQuellen& quellen);

// The place of an annotation, out of its /Rect: left, bottom, right, top. Saving may move it by rounding.
using Ort = std::array<double, 4>;
std::optional<Ort> ortVon(const PdfObjekte& roh, const PdfWert& rechteck);

// Where an annotation stood in its source, when it has moved since: a private entry while a file is being written.
constexpr std::string_view ALTER_ORT = "/AlterOrt";

// The annotations of a page in the new file: those of its source are found again by what they are and where.
class Anmerkungsorte {
 public:
  Anmerkungsorte(const PdfObjekte& roh, int seite);

  // The object number of the first one there that was not taken yet, or 0.
  int nehmen(std::string_view art, const Ort& ort);

 private:
  struct Anmerkung {
    Ort ort;
    int stelle, nummer;
    std::string art;
  };
  std::vector<Anmerkung> _alle;  // from the bottom up
};

}  // namespace ostrel

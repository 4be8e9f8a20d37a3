// Sound notes in the file: standard sound annotations, whose recordings are streams of samples.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/ton.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// The WAV files of the application's own sound notes, by page index and in the order of the page's annotations. A note
// whose recording is missing or unreadable keeps its place.
using SeitenToene = std::map<int, std::vector<std::optional<Bytes>>>;
SeitenToene ostrelToeneLesen(const PdfObjekte& roh);

// Turns every placeholder annotation whose private key /OstrelTon names one of the WAV files into a sound annotation.
void tonAnnotationenSchreiben(PdfRoh& roh, const std::map<std::string, Bytes>& toene);

std::optional<Ton> ausPdfTon(const PdfObjekte& roh, const PdfWert& dict, const Bytes& daten);

}  // namespace ostrel

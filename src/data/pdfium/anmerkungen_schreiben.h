// Writes the application's annotations into a document that is about to be saved, as standard annotations with an
// appearance that every viewer shows. What the engine cannot write, the passes of data/pdf_roh complete afterwards.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

// By page index. A `schrift` (a TrueType file) is embedded and used for all text; without it the standard fonts serve,
// and embedded ones only for what those cannot show. Answers and states become notes, but for those of `beantwortet`.
Aufgabe<> anmerkungenInDokument(std::shared_ptr<PdfDocument> dokument,
                                std::map<int, std::vector<AnmerkungPtr>> anmerkungen, std::optional<Bytes> schrift = {},
                                std::set<AnmerkungPtr> beantwortet = {});

// What an annotation carries in /OstrelDaten. The points of a stroke stand in its /InkList: twice they would swell
// files full of handwriting. The first one stays, as older versions want one.
std::string privateDaten(const Anmerkung& a);

}  // namespace ostrel

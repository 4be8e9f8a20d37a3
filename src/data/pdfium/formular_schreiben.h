// Form fields in a document that is about to be saved: its pages get their widgets right, and placeholders for new
// ones, before the raw pass `acroFormSchreiben`. Afterwards the finished file is filled in (feldbilder.h).
#pragma once
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/formular/formular.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;

using SeitenFelder = std::map<int, std::vector<FormFeldPtr>>;  // by page index

// The key of a new field, by its page and its place in the page's list: also for AcroFormAuftrag::neueFelder.
inline std::string feldMarke(int seite, size_t platz) {
  return "f" + std::to_string(seite) + "x" + std::to_string(platz);
}

// Removes the widgets of deleted fields, moves those of moved ones, and puts placeholders where new ones belong.
Aufgabe<> formularVorbereiten(std::shared_ptr<PdfDocument> dokument,
                              std::map<int, std::vector<std::pair<std::string, FormFeldPtr>>> neue,
                              SeitenFelder entfernt, SeitenFelder verschoben);

}  // namespace ostrel

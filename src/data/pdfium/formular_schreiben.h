// Form fields in a document that is about to be saved, in two steps around the raw pass `acroFormSchreiben`: first the
// pages get their widgets right and placeholders for new fields, then the finished file is filled in.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/formular/feld_werte.h"
#include "data/modell/formular/formular.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;
class PdfRoh;

using SeitenFelder = std::map<int, std::vector<FormFeldPtr>>;  // by page index

// The key of a new field, by its page and its place in the page's list: also for AcroFormAuftrag::neueFelder.
inline std::string feldMarke(int seite, size_t platz) {
  return "f" + std::to_string(seite) + "x" + std::to_string(platz);
}

// Removes the widgets of deleted fields, moves those of moved ones, and puts placeholders where new ones belong.
Aufgabe<> formularVorbereiten(std::shared_ptr<PdfDocument> dokument,
                              std::map<int, std::vector<std::pair<std::string, FormFeldPtr>>> neue,
                              SeitenFelder entfernt, SeitenFelder verschoben);

// Fills in texts and choices by the full names of their fields, with appearances to match; combo boxes also take a text
// that is no choice of theirs. Only values and appearances change in the file.
Aufgabe<> formularAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte);

}  // namespace ostrel

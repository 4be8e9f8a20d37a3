// Prints a document on a network printer: as one PDF, or page by page as pictures when the printer takes no PDF.
#pragma once
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "data/druck/netzdrucker.h"
#include "engine/dokument.h"

namespace ostrel {

struct NetzDruckAuftrag {
  NetzDrucker drucker;
  std::vector<int> seiten;  // indices from 0, in the order of printing; repeats are printed again
  int kopien = 1;
  bool grau = false;
};

// `dokument` is what `pdf` holds. `fortschritt` hears of each job before it is sent. Answers the number of pages.
Aufgabe<int> netzDrucken(std::shared_ptr<IppKlient> klient, NetzDruckAuftrag auftrag,
                         std::shared_ptr<PdfDocument> dokument, std::function<void(int seite, int gesamt)> fortschritt,
                         Bytes pdf, std::string name);

}  // namespace ostrel

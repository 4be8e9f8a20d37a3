// Where links and bookmarks lead inside their document.
#pragma once
#include <string>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

// The destination of a link or bookmark as it stands there; null when it does something else than going to a place in
// its document.
PdfWert pdfZielVon(const PdfObjekte& roh, const PdfWert& link);
PdfWert pdfZielVon(const PdfObjekte& roh, const PdfStuecke& link);

class PdfZiele {
 public:
  explicit PdfZiele(const PdfObjekte& roh) : _roh(roh) {}

  // Destinations can be names, dictionaries and arrays: the array, [page /XYZ left top zoom], or null.
  PdfWert ausgeschrieben(PdfWert ziel);

 private:
  void namenLesen();

  const PdfObjekte& _roh;
  bool _gelesen = false;  // names are read when the first one is asked for
  std::unordered_map<std::string, PdfWert> _namen;
};

}  // namespace ostrel

// The pages of a copy that `fuerTextExport` has made, read for other formats: what they say themselves, and beside it
// what was filled in and typed.
#pragma once
#include <memory>
#include <string>
#include <vector>

#include "data/export/getipptes.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

class PdfDocument;
struct SichtbareZeilen;

class Textkopie {
 public:
  static Aufgabe<Textkopie> oeffnen(Bytes pdf);
  Aufgabe<> schliessen();

  const std::shared_ptr<PdfDocument>& dokument() const { return _ganz; }  // as one sees it
  const std::vector<PdfPagePtr>& seiten() const;
  Aufgabe<SichtbareZeilen> zeilen(size_t seite) const;
  Aufgabe<std::u16string> text(size_t seite) const;  // with the engine's marks for hyphens
  Aufgabe<PdfPageRawText> gesehenes(size_t seite) const;

 private:
  struct Schichten {
    PdfPagePtr seite;
    GetippteTexte getippt{};
  };
  Aufgabe<Schichten> schichten(size_t seite) const;

  std::shared_ptr<PdfDocument> _ganz,
      _gedruckt;  // the second one lacks what was filled in and typed; null: nothing was
};

Aufgabe<std::vector<PdfRechteck>> gezeichneteKaestchen(PdfPagePtr seite);  // to tick, on the page

}  // namespace ostrel

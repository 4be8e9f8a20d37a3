// What covers words on a page, and which words these are: they can still be read in the file. Places are counted from
// the lower left corner of the visible page; questions about pages are asked on the engine's worker.
#pragma once
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "engine/pdfium.h"
#include "grund/geometrie.h"

namespace ostrel {

using Vielecke = std::vector<std::vector<PdfPunkt>>;

// Which points are covered, by all shapes together: names are also scribbled over.
class Decke {
 public:
  Decke(const Vielecke& formen, const PdfRechteck& blatt);

  const PdfRechteck& ort() const { return _ort; }
  bool verbirgtWorte() const;  // under handwriting nothing disappears: its pages need not be loaded
  bool ueber(PdfPunkt p) const;
  bool verbirgt(const PdfRechteck& buchstabe) const;

 private:
  void malen(const std::vector<PdfPunkt>& v);

  PdfRechteck _ort;
  int _breite = 0, _hoehe = 0;
  std::vector<bool> _da;
};

bool bildDa(FPDF_PAGEOBJECT o, int tiefe = 0);  // a picture, or a form with one in it
std::vector<PdfRechteck> worteDarunter(FPDF_PAGE seite, const Decke& decke);
bool schriftDarunter(FPDF_PAGE seite, const Decke& decke);        // in a picture of text
bool schriftDarunter(const Anmerkung& foto, const Decke& decke);  // in one that was placed on the page
// Black on black, white on white, below boxes: what the page itself has painted over, or never showed.
std::vector<PdfRechteck> uebermalteWorte(FPDF_PAGE seite);

}  // namespace ostrel

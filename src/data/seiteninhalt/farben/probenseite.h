// A file of one page, made to ask PDFium how a single object of another file looks.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/bilder/bildpunkte.h"
#include "data/pdf_roh/datei/pdf_uebertrag.h"
#include "engine/pdfium_griffe.h"

namespace ostrel {

class Probenseite {
 public:
  Probenseite(const PdfObjekte& quelle, int breite, int hoehe);
  // A value of the source, with all that it refers to, under this name among the page's resources.
  void ressource(const char* art, const std::string& name, const PdfWert& wert);
  FPDF_PAGE laden(std::string inhalt);  // null when PDFium cannot read it
  Bildpunkte gemalt();                  // after `laden`: one RGB pixel a point, on white

 private:
  const int _breite, _hoehe;
  PdfRoh _roh;
  PdfUebertrag _uebertrag;
  Bytes _datei{};
  DokumentGriff _dokument{};
  SeitenGriff _seite{};
};

// How colours of any colour space look.
class Farbrechner {
 public:
  struct Frage {
    PdfWert raum{};
    std::vector<double> werte{};  // none: the colour that the space begins with
  };
  explicit Farbrechner(const PdfObjekte& quelle) : _quelle(quelle) {}
  std::vector<uint32_t> rgb(const std::vector<Frage>& fragen);

 private:
  void malen(const std::vector<Frage>& fragen, const std::vector<std::string>& schluessel,
             const std::vector<size_t>& offen);

  const PdfObjekte& _quelle;
  std::map<std::string, uint32_t> _bekannt{};
};

}  // namespace ostrel

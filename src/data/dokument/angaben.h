// All that a document says beside its pages. They alone are in the undo list: who changes something here keeps the
// whole as it was, and puts it back.
#pragma once
#include <optional>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

class PdfSchutz;

struct DokumentAngaben {
  Ebenen ebenen;
  std::vector<AnhangPtr> anhaenge;
  std::map<std::string, std::string> skripte;
  std::vector<std::string> rechenfolge;
  Lesehilfe lesehilfe;
  std::optional<SchutzAngaben> schutz;
  std::shared_ptr<const PdfSchutz> dateiSchutz;         // that of the opened file, as long as the user keeps it
  std::optional<std::vector<Lesezeichen>> lesezeichen;  // none: not read yet
  std::optional<std::string> tabReihenfolge;
  std::optional<Seitenuebergang> seitenuebergang;
  bool signaturenEntfernen = false, felderBeschriften = false;
  // Cleaned: the saved file is searched for their traces.
  bool ohneAngaben = false, ohneAktionsSkripte = false, ohneZuordnungen = false, ohneLeereEbenen = false;
  std::vector<std::string> getilgt{};  // redacted texts that links, descriptions and names must not go on telling
  PdfBearbeitung::Staende staende;
};

struct Angabenstand {
  DokumentAngaben angaben;
  Metadaten metadaten;
};

}  // namespace ostrel

// Form fields in the file: new ones from the editor, changed ones from the opened documents, and the form dictionary
// that lists them all.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/uebernahme/quellen_uebernahme.h"

namespace ostrel {

// Existing fields go by the name that they had when their document was opened.
struct AcroFormAuftrag {
  std::map<std::string, FormFeldPtr> neueFelder;  // by the key in their placeholder's /OstrelFeld
  // Existing fields whose properties changed: what stands for each of their widgets, in page order.
  std::map<std::string, std::vector<FormFeldPtr>> umgebauteFelder;
  std::map<std::string, std::string> schalterWerte;  // changed check boxes and radio buttons
  std::map<std::string, std::string> bildWerte;      // changed images, and the pictures of barcodes
  std::map<std::string, std::string> barcodeMarken;
  bool ohneSignaturen = false;  // empties all signature fields
  bool bestand = false;         // the form stands in this file: what is not worked on stays as it is
  // Where the pages come from: see formulareUebernehmen.
  SeitenHerkuenfte seiten;
  PdfQuellen quellen;
};

// Works on all widget annotations and on the placeholders marked with /OstrelFeld.
void acroFormSchreiben(PdfRoh& roh, const AcroFormAuftrag& auftrag);

// After signatures were emptied: other pages show them no longer, and no dictionary keeps a /ByteRange by which it
// would still count as one. In an incremental update the old bytes stay in the file; PdfRoh::schreiben leaves them out.
void signaturResteTilgen(PdfRoh& roh);

// Where the page's /Annots show signatures: those that stand for a field on another page, and with `felder` the fields.
std::set<int> signaturbilder(const PdfObjekte& roh, int seite, bool felder = true);

}  // namespace ostrel

// Form fields in the file: new ones from the editor, changed ones from the opened documents, and the form dictionary
// that lists them all.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "data/modell/formular.h"
#include "data/pdf_roh/pdf_nachtrag.h"

namespace ostrel {

// Existing fields go by the name that they had when their document was opened.
struct AcroFormAuftrag {
  std::map<std::string, FormFeldPtr> neueFelder;       // by the key in their placeholder's /OstrelFeld
  std::map<std::string, FormFeldPtr> umgebauteFelder;  // existing fields whose properties changed
  std::map<std::string, std::string> schalterWerte;    // changed check boxes and radio buttons
  std::map<std::string, std::string> bildWerte;        // changed images, and the pictures of barcodes
  std::map<std::string, std::string> barcodeMarken;
  bool ohneSignaturen = false;  // empties all signature fields
  // The opened documents: the fonts and defaults of their forms, which their fields rely on, are taken along.
  std::vector<std::shared_ptr<const PdfDatei>> quellen;
};

// Works on the annotations marked with /OstrelWidget and on the placeholders marked with /OstrelFeld.
void acroFormSchreiben(PdfRoh& roh, const AcroFormAuftrag& auftrag);

// After signatures were emptied: no dictionary keeps a /ByteRange by which it would still count as one.
void signaturResteTilgen(PdfRoh& roh);

}  // namespace ostrel

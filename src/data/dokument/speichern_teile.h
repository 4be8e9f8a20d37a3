// What both ways of saving need: a new file out of pages (speichern.cpp), and the opened file with its changes
// (fortschreiben.cpp).
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/modell/feld_werte.h"
#include "data/pdf_roh/pdf_nachtrag_acroform.h"

namespace ostrel {

// Runs passes one after another. One that cannot read the file leaves nothing behind and is named to the user.
struct Durchgaenge {
  PdfRoh& roh;
  std::vector<std::string>& hinweise;

  template <class F>
  void lauf(std::string_view was, F&& pass) {
    const size_t marke = roh.marke();
    try {
      pass();
    } catch (const PdfFormatFehler& fehler) {
      roh.zurueck(marke);
      melden(was, fehler);
    }
  }

 private:
  void melden(std::string_view was, const PdfFormatFehler& fehler);
};

AcroFormAuftrag formularAuftrag(const SeitenListe& seiten, bool ohneSignaturen);
// The texts that PDFium fills in, by the names that the fields have in the new file.
FeldWerte fuellWerte(const SeitenListe& seiten);

}  // namespace ostrel

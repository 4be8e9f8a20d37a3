// Everything that is read out of a document when it is opened, on files of any kind.
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdfium/dokument_lesen.h"
#include "data/pdfium/seite_lesen.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* daten, size_t laenge) {
  using namespace ostrel;
  try {
    const PdfDatei datei(Bytes(std::string(reinterpret_cast<const char*>(daten), laenge)));
    Feldleser felder(datei);
    for (const PdfSeite& seite : datei.seiten()) {
      const Seitenlesung s = seiteLesen(datei, seite.dict, felder);
      for (const Seitenlesung::Eigene& e : s.eigene)
        if (e.stellen.empty() || !e.anmerkung) __builtin_trap();
    }
    lesezeichenAus(datei);
    anhaengeAus(datei, {0, 1});
  } catch (const std::runtime_error&) {
  }
  return 0;
}

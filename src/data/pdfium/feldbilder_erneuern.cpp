#include "data/pdfium/feldbilder_erneuern.h"

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdfium/felder_lesen.h"
#include "data/pdfium/formular_schreiben.h"

namespace ostrel {
namespace {

template <class F>
void jedesWidget(const PdfObjekte& roh, F&& tun) {
  for (const PdfSeite& seite : roh.seiten())
    for (const PdfWert& verweis : roh.array(seite.dict["/Annots"]).liste())
      if (const PdfWert a = roh.dict(verweis); roh.wert(a, "/Subtype").istName("/Widget")) tun(a, verweis.verweis());
}

bool hatBild(const PdfObjekte& roh, const PdfWert& widget) { return roh.dict(widget["/AP"]).hat("/N"); }

// Signed forms stay as they are.
bool verlangtBilder(const PdfObjekte& roh) {
  const PdfWert formular = roh.dict(roh.katalog()["/AcroForm"]);
  return roh.wert(formular, "/NeedAppearances").wahr() && roh.wert(formular, "/SigFlags").ganz(0) == 0;
}

// The values that the pictures of other fields may lack. Formatted ones keep theirs: PDFium knows no formats.
FeldWerte mitUebrigen(const PdfObjekte& roh, FeldWerte werte) {
  Feldleser felder(roh);
  jedesWidget(roh, [&](const PdfWert& a, int nummer) {
    const PdfWert art = roh.geerbt(a, "/FT");
    if (!art.istName("/Tx") && !art.istName("/Ch")) return;
    const FormFeldPtr feld = felder.lesen(a, nummer, {});
    if (!feld || werte.finden(feld->name) || roh.geerbt(a, "/V").istListe()) return;
    const bool eigenes = feld->wert.empty() || roh.dict(roh.geerbt(a, "/AA")).hat("/F") || a.hat("/RV");
    if (!eigenes || !hatBild(roh, a)) werte.setzen(feld->name, feld->wert);
  });
  return werte;
}

void geltenLassen(PdfRoh& roh) {
  bool alle = true;
  jedesWidget(roh, [&](const PdfWert& a, int) { alle = alle && hatBild(roh, a); });
  if (!alle) return;
  PdfWert formular = roh.katalog()["/AcroForm"];
  dortAendern(roh, formular, [](PdfWert& f) { f.entfernen("/NeedAppearances"); });
  roh.katalogSetzen("/AcroForm", std::move(formular));
}

}  // namespace

Aufgabe<> formularMitBildernAusfuellen(std::shared_ptr<PdfRoh> roh, FeldWerte werte) {
  const bool verlangt = verlangtBilder(*roh);
  if (verlangt) werte = co_await imHintergrund([roh, werte] { return mitUebrigen(*roh, werte); });
  co_await formularAusfuellen(roh, std::move(werte));
  if (!verlangt) co_return;
  co_await imHintergrund([roh] {
    geltenLassen(*roh);
    return true;
  });
}

}  // namespace ostrel

#include "data/pdf_roh/pdf_anhaenge.h"

#include <map>

#include "data/pdf_roh/pdf_aendern.h"
#include "grund/text.h"

namespace ostrel {

void anhangTexteSchreiben(PdfRoh& roh) {
  std::map<int, PdfWert> texte;  // by the object number of the embedded file
  for (const int n : roh.mitSchluessel("/Params")) {
    PdfWert datei = roh.objekt(n);
    const PdfWert text = roh.wert(roh.dict(datei["/Params"]), "/OstrelText");
    if (text.istNull()) continue;
    eintragAendern(roh, datei, "/Params", [](PdfWert& angaben) { angaben.entfernen("/OstrelText"); });
    roh.setzen(n, std::move(datei));
    // PDFium writes UTF-8 without the mark that would say so.
    texte[n] = istUtf8(text.bytes()) ? PdfWert::text(text.bytes()) : text;
  }
  if (texte.empty()) return;
  for (const int n : roh.mitSchluessel("/EF")) {
    const auto text = texte.find(roh.dict(roh.objekt(n)["/EF"])["/F"].verweis());
    if (text != texte.end()) roh.setzen(n, "/Desc", text->second);
  }
}

}  // namespace ostrel

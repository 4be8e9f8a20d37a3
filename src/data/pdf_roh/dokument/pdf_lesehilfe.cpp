/*
 * Brings language, title display and field descriptions into the file, comparing first, so that a
 * file which already says the same is not changed.
 */
#include "data/pdf_roh/dokument/pdf_lesehilfe.h"

#include "data/pdf_roh/datei/pdf_aendern.h"
#include "grund/text.h"

namespace ostrel {

void lesehilfeSchreiben(PdfRoh& roh, const Lesehilfe& lesehilfe, bool felderBeschriften) {
  if (getrimmt(roh.wert(roh.katalog(), "/Lang").text()) != lesehilfe.sprache)
    roh.katalogSetzen("/Lang", lesehilfe.sprache.empty() ? PdfWert() : PdfWert::text(lesehilfe.sprache));
  if (lesehilfe.titelAnzeigen != roh.wert(roh.wert(roh.katalog(), "/ViewerPreferences"), "/DisplayDocTitle").wahr()) {
    PdfWert ansicht = roh.katalog()["/ViewerPreferences"];
    dortAendern(roh, ansicht, [&](PdfWert& a) { a.setzen("/DisplayDocTitle", lesehilfe.titelAnzeigen); });
    roh.katalogSetzen("/ViewerPreferences", ansicht);
  }
  if (!felderBeschriften) return;
  for (const int n : roh.mitSchluessel("/T")) {
    const PdfWert feld = roh.objekt(n);
    // /FT may stand at a parent field, so it is looked up with inheritance; a description that is
    // there already stays.
    if (roh.geerbt(feld, "/FT").istName() && !feld.hat("/TU")) roh.setzen(n, "/TU", feld["/T"]);
  }
}

}  // namespace ostrel

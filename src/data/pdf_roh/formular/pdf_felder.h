// The fields of a form beyond their widgets.
#pragma once
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/datei/pdf_roh.h"

namespace ostrel {

// After widgets were taken off their pages: fields that have none left go, from the form as from the fields above them.
void felderOhneWidgets(PdfRoh& roh, const std::unordered_set<int>& widgets);

// The widgets on the pages, and the fields above them.
std::unordered_set<int> felderAufSeiten(const PdfObjekte& roh);

struct UnterschriebenesFeld {
  int nummer = 0;  // its object; 0: it has none
  PdfWert feld;    // with the signature as its /V
};
std::vector<UnterschriebenesFeld> unterschriebeneFelder(const PdfObjekte& roh);
// Whether pages were changed since, or got what a certified document forbids, or the file was written anew: such a
// signature cannot break again.
bool signaturGebrochen(const PdfDatei& datei, const PdfWert& signatur);
// Who has signed the file; the names of the fields where the signatures do not say it.
std::vector<std::string> signaturNamen(const PdfObjekte& roh);
// What a certified document still allows: 1 nothing, 2 forms and signatures, 3 comments too. Nothing when it is none.
std::optional<int> zertifizierung(const PdfObjekte& roh);
// Where the field with the certifying signature is gone, the file no longer says that it is certified.
void zertifizierungPruefen(PdfRoh& roh);
// Rights that some readers grant a form are signed by its maker. In a changed file that fits no more, and they refuse
// it.
void nutzungsrechteTilgen(PdfRoh& roh);
// For a file that is no longer the one that was signed: what the signatures look like stays, but they vouch for
// nothing.
void signaturenAbloesen(PdfRoh& roh);
// Before that: programs show no picture on a field that is not signed. The fields go, their pictures become stamps.
void signaturbilderBewahren(PdfRoh& roh);
// Programs that take single pages out of a file may leave the fields behind that also stood on others. Nobody can fill
// in these places any more, but what they show stays, as stamps.
void feldloseBewahren(PdfRoh& roh);

}  // namespace ostrel

// What an opened document says about itself: its information entries, attached files, page labels, bookmarks and page
// origins. `datei` is the same file as the raw readers have it (Rohdaten::datei); null: it is opened anew.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "data/modell/lesezeichen/lesezeichen.h"
#include "data/modell/seiten/seitenbeschriftung.h"
#include "data/pdfium/anhang.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/geometrie.h"

namespace ostrel {

class PdfDatei;
class PdfObjekte;

// "Title", "Author", "Subject", "Keywords", "Creator", "Producer", "CreationDate", "ModDate", as far as they say
// something.
Aufgabe<std::map<std::string, std::string>> metadatenLesen(std::shared_ptr<PdfDocument> dokument);
// The document's own files, then those that annotations of other programs hold on these pages.
Aufgabe<std::vector<AnhangPtr>> anhaengeLesen(std::shared_ptr<PdfDocument> dokument, std::set<int> seiten,
                                              std::shared_ptr<const PdfDatei> datei = nullptr);
Aufgabe<Beschriftungen> seitenBeschriftungenLesen(std::shared_ptr<PdfDocument> dokument);  // one for each page
// In tree order, with their colours and weights. Headings and web addresses have no page.
Aufgabe<std::vector<Lesezeichen>> lesezeichenLaden(std::shared_ptr<PdfDocument> dokument,
                                                   std::shared_ptr<const PdfDatei> datei = nullptr);
// What a document has that is lost when PDFium writes its pages anew: "Signaturen" … `lesbar`: the raw readers can
// bring back most of it.
Aufgabe<std::vector<std::string>> nurInDerDatei(std::shared_ptr<PdfDocument> dokument, bool lesbar);
// The lower left corner of each page's visible box in the page's own coordinates; the pages may be of several
// documents.
Aufgabe<std::vector<PdfPunkt>> seitenUrsprunge(std::vector<PdfPagePtr> seiten);

// The same from the file alone, on any thread. The bookmarks' pages lack their document.
std::vector<AnhangPtr> anhaengeAus(const PdfObjekte& roh, const std::set<int>& seiten);
std::vector<Lesezeichen> lesezeichenAus(const PdfObjekte& roh);

}  // namespace ostrel

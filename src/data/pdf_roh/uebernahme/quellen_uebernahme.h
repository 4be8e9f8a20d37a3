// A save builds a new document out of pages. What these pages had in their old documents beyond their content comes
// back here: the tag structure, and links that lead to other pages.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/uebernahme/seitenteile.h"

namespace ostrel {

struct SeitenHerkunft {
  int quelle = 0;  // key among the sources
  int seite = 0;   // in that source, from 1
  bool ziel = true;  // links to the page lead here, and not to another copy of it
};
using SeitenHerkuenfte = std::vector<std::optional<SeitenHerkunft>>;  // by page of the new file
using PdfQuellen = std::map<int, std::shared_ptr<const PdfDatei>>;

// Equal numbers are versions of one page, the old one and those written anew.
struct SeitenKennungen {
  std::map<int, std::vector<int64_t>> nachQuelle{};  // for each of its pages
  std::map<int, std::map<int, Verlegung>> verlegt{};  // those that have another size than at first; from 0
  Seitenteile teile{};
};

// All three throw PdfFormatFehler when the new file does not fit the list.

// PDFium copies the widgets of a page without the fields above them, and leaves them with a /Parent that means an
// object of the old file. Brings back these fields, and the defaults of the forms that they stood in.
// When the new file is written more than once before that, the first time has to be followed by `elternMerken`: such
// numbers get lost, or come to mean something else.
void elternMerken(PdfRoh& roh);
void formulareUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen);
void tagStrukturUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen);
// With `platzhalter`, links whose pages are not in the new file lead to empty pages at its end: their numbers in
// `kennungen` are answered there, in order.
void linkZieleUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen,
                          const SeitenKennungen& kennungen = {}, std::vector<int64_t>* platzhalter = nullptr);

// Tags and links, after the passes of pdf_nachtrag_annotationen.h: annotations are recognised by what they are in the
// end, and there are far fewer objects to search before the tags are there. One that fails leaves nothing behind and
// does not keep the other from its work. `ohneTags`: indexes of pages that get no tags, because these would repeat
// redacted text. Answers what could not be taken over, in sentences for the user.
std::vector<std::string> ausQuellenUebernehmen(PdfRoh& roh, const SeitenHerkuenfte& seiten, const PdfQuellen& quellen,
                                               const std::set<int>& ohneTags = {},
                                               const SeitenKennungen& kennungen = {},
                                               std::vector<int64_t>* platzhalter = nullptr);

}  // namespace ostrel

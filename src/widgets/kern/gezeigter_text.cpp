/*
 * Reads a page's text, leaving out what `ungesehene` names, then blanks what is painted over and
 * builds the finished text under the page's own number.
 */
#include "widgets/kern/gezeigter_text.h"

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/seiten/decke.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/dokument.h"

namespace ostrel {

Aufgabe<std::shared_ptr<const PdfPageText>> gezeigterText(PdfPagePtr seite) {
  const int nummer = seite->pageNumber();
  co_return co_await aufSeiteMitDokument(
      std::move(seite), [nummer](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
        const auto ohne = ungesehene(s, nutzung, index);
        PdfPageRawText text = seitentextLesen(s, seitenUrsprung(s), nutzung.native.get(), index, ohne);
        // Blanks replace the covered letters instead of removing them, so `fullText` and
        // `charRects` keep the same index.
        for (const PdfRechteck& r : uebermalteWorte(s))
          for (size_t i = 0; i < text.charRects.size(); ++i)
            if (!text.charRects[i].leer() && r.enthaelt(text.charRects[i].mitte())) text.fullText[i] = u' ';
        return seitentextAufbauen(std::move(text), nummer);
      });
}

}  // namespace ostrel

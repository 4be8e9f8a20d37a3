// Questions about one page of an open document, asked on the engine's worker.
#pragma once
#include <memory>
#include <type_traits>
#include <utility>

#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "grund/fehler.h"

namespace ostrel {

// Answers f(page); a page that PDFium cannot load, or that harms it, gives an empty answer.
template <class F>
auto aufSeite(PdfPagePtr seite, F f) -> Aufgabe<std::invoke_result_t<F&, FPDF_PAGE>> {
  const std::shared_ptr<PdfDocument> dokument = seite->document();
  if (!dokument) throw ZustandFehler("Document is already disposed.");
  if (!co_await seite->harmlos()) co_return std::invoke_result_t<F&, FPDF_PAGE>();
  const int index = seite->pageNumber() - 1;
  co_return co_await BackgroundWorker::compute([index, nutzung = dokument->use(), f = std::move(f)]() mutable {
    const SeitenGriff griff(FPDF_LoadPage(nutzung->native->zumLesen(), index));
    return griff ? f(griff.get()) : std::invoke_result_t<F&, FPDF_PAGE>();
  });
}

// The same for questions that need the document, too: answers f(page, use, index).
template <class F>
auto aufSeiteMitDokument(PdfPagePtr seite, F f)
    -> Aufgabe<std::invoke_result_t<const F&, FPDF_PAGE, const PdfDocumentUse&, int>> {
  const std::shared_ptr<PdfDocument> dokument = seite->document();
  if (!dokument) throw ZustandFehler("Document is already disposed.");
  const int index = seite->pageNumber() - 1;
  co_return co_await aufSeite(std::move(seite), [index, nutzung = dokument->use(), f = std::move(f)](FPDF_PAGE s) {
    return f(s, *nutzung, index);
  });
}

}  // namespace ostrel

#include "engine/seite.h"

#include <algorithm>
#include <cmath>

#include "data/pdf_roh/datei/pdf_objekte.h"
#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/seite_pdfium.h"
#include "engine/seiteneinheit.h"
#include "engine/textlesung.h"
#include "engine/zeichner.h"

namespace ostrel {

Aufgabe<std::shared_ptr<const PdfPageText>> PdfPage::loadStructuredText(BackgroundWorkerPriority prioritaet) const {
  const auto roh = co_await loadText(prioritaet);
  co_return seitentextAufbauen(roh.value_or(PdfPageRawText{}), pageNumber());
}

PdfPagePtr PdfPage::rotatedTo(PdfPageRotation rotation) const {
  if (rotation == this->rotation()) return shared_from_this();
  PdfPagePtr darunter = shared_from_this();
  while (const auto gedreht = std::dynamic_pointer_cast<const PdfPageRotated>(darunter)) darunter = gedreht->basePage;
  return std::make_shared<PdfPageRotated>(darunter, rotation);
}

PdfPagePtr PdfPage::rotatedBy(PdfPageRotation quarterTurns) const {
  return rotatedTo(static_cast<PdfPageRotation>((int(rotation()) + int(quarterTurns)) % 4));
}

Aufgabe<std::optional<PdfImage>> PdfPageRotated::render(PdfRenderOptions optionen) const {
  if (!optionen.rotationOverride) optionen.rotationOverride = _rotation;
  return basePage->render(std::move(optionen));
}

double punkteJeEinheit(const PdfPagePtr& seite) {
  const auto darunter = unwrap<PdfPagePdfium>(seite);
  return darunter ? darunter->punkteJeEinheit : 1;
}

void punkteJeEinheitMerken(const PdfPagePtr& seite, double punkte) {
  if (const auto darunter = unwrap<PdfPagePdfium>(seite)) darunter->punkteJeEinheit = punkte;
}

void einheitenLesen(const PdfObjekte& roh, const std::vector<PdfPagePtr>& seiten) {
  const std::vector<PdfSeite> blaetter = roh.seiten();
  for (size_t i = 0; i < std::min(blaetter.size(), seiten.size()); ++i)
    if (const auto punkte = roh.zahl(blaetter[i].dict["/UserUnit"]); punkte && *punkte > 0 && std::isfinite(*punkte))
      punkteJeEinheitMerken(seiten[i], *punkte);
}

std::shared_ptr<PdfDocument> PdfPagePdfium::document() const {
  return std::const_pointer_cast<PdfDocument>(_dokument.lock());
}

std::shared_ptr<PdfDocument> PdfPagePdfium::offenesDokument() const {
  auto dokument = document();
  return dokument && !dokument->isDisposed() ? dokument : nullptr;
}

Aufgabe<bool> PdfPagePdfium::harmlos() const {
  const auto dokument = offenesDokument();
  co_return !dokument || co_await dokument->pruefen({_pageNumber - 1});
}

Aufgabe<std::optional<PdfPageRawText>> PdfPagePdfium::loadText(BackgroundWorkerPriority prioritaet) const {
  const bool gut = co_await harmlos();
  const auto dokument = offenesDokument();
  if (!dokument || !_isLoaded || !gut) co_return std::nullopt;
  co_return co_await BackgroundWorker::compute(
      [nutzung = dokument->use(), index = _pageNumber - 1, ursprung = mass.ursprung] {
        const SeitenGriff seite(FPDF_LoadPage(nutzung->native->zumLesen(), index));
        return seitentextLesen(seite.get(), ursprung, nutzung->native.get(), index);
      },
      prioritaet);
}

Aufgabe<std::vector<PdfLink>> PdfPagePdfium::loadLinks(bool enableAutoLinkDetection) const {
  const auto wache = co_await _linkSperre.nehmen();  // a second caller waits for the first one's answer
  auto& links = _links[enableAutoLinkDetection];
  if (links) co_return *links;
  const bool gut = co_await harmlos();
  const auto dokument = offenesDokument();
  if (!dokument || !_isLoaded || !gut) co_return std::vector<PdfLink>{};
  links = co_await BackgroundWorker::compute(
      [nutzung = dokument->use(), index = _pageNumber - 1, ursprung = mass.ursprung, enableAutoLinkDetection] {
        const auto leser = enableAutoLinkDetection ? Buchstabenleser::von(*nutzung->native) : nullptr;
        const FPDF_DOCUMENT d = nutzung->native->zumLesen();
        const bool anderes = d != nutzung->document();  // it has what was taken off the pages of the first
        return linksLesen(d, index, ursprung, enableAutoLinkDetection && !(leser && leser->zuVielText(index)),
                          anderes ? nutzung->native->vorlage->entfernte(index) : std::vector<int>());
      });
  co_return *links;
}

}  // namespace ostrel

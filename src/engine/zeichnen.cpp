// Rendering pages.
#include <cmath>

#include "engine/dokument.h"
#include "engine/malen.h"
#include "engine/seite_pdfium.h"
#include "engine/zeichner.h"

namespace ostrel {
namespace {

constexpr size_t PIXEL_HOECHSTENS = size_t{1} << 29;  // what PDFium's bitmaps can address

// By the program's own PDFium, which alone has the pages of a document that is being put together.
Gezeichnet hierZeichnen(const PdfDocumentUse& dokument, const Malauftrag& a) {
  PdfImage bild{a.breite, a.hoehe, std::shared_ptr<uint8_t[]>(new uint8_t[size_t(a.breite) * size_t(a.hoehe) * 4])};
  grosseSeiten(bild.pixels.get(), bild.size());
  if (!malen(dokument.document(), dokument.form(), a, bild.pixels.get())) return {};
  return {std::move(bild), getAndClearMissingFonts()};
}

}  // namespace

Aufgabe<std::optional<PdfImage>> PdfPagePdfium::render(PdfRenderOptions o) const {
  const auto dokument = offenesDokument();
  const auto abgebrochen = [&o] { return o.cancellationToken && o.cancellationToken->cancelled(); };
  const auto gueltig = [](double mass) { return mass >= 1 && mass < (1 << 30); };
  if (!dokument || abgebrochen() || !gueltig(o.fullWidth) || !gueltig(o.fullHeight)) co_return std::nullopt;

  const int ganzBreit = int(o.fullWidth), ganzHoch = int(o.fullHeight);
  const Malauftrag auftrag{
      .index = _pageNumber - 1,
      .x = o.x,
      .y = o.y,
      .breite = o.width.value_or(ganzBreit),
      .hoehe = o.height.value_or(ganzHoch),
      .ganzBreit = ganzBreit,
      .ganzHoch = ganzHoch,
      // PDFium applies the page's own rotation itself.
      .drehung = o.rotationOverride ? (int(*o.rotationOverride) - int(mass.rotation) + 4) % 4 : 0,
      .hintergrund = dokument->hintergrundFarbe.value_or(o.backgroundColor),
      .anmerkungen = o.annotationRenderingMode == PdfAnnotationRenderingMode::annotation ||
                     o.annotationRenderingMode == PdfAnnotationRenderingMode::annotationAndForms,
      .felder = o.annotationRenderingMode >= PdfAnnotationRenderingMode::annotationAndForms,
      .flags = o.flags,
      .vormultipliziert = o.premultiplied,
      .duenneLinien = o.duenneLinien,
      .halten = dokument->seitenHalten,
  };
  if (auftrag.breite < 1 || auftrag.hoehe < 1 || size_t(auftrag.breite) * size_t(auftrag.hoehe) > PIXEL_HOECHSTENS)
    co_return std::nullopt;

  try {
    Gezeichnet e;
    if (const auto vorlage = dokument->vorlage()) {
      e = co_await Zeichner::malen(vorlage, auftrag, o.cancellationToken, o.priority, o.ohneGrenze);
    } else {
      e = co_await BackgroundWorker::compute(
          [nutzung = dokument->use(), auftrag, abbruch = o.cancellationToken] {
            return abbruch && abbruch->cancelled() ? Gezeichnet{} : hierZeichnen(*nutzung, auftrag);
          },
          o.priority);
    }
    dokument->schriftenMelden(e.fehlendeSchriften);
    co_return std::move(e.bild);
  } catch (const std::exception&) {
    co_return std::nullopt;
  }
}

}  // namespace ostrel

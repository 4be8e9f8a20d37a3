// Rendering pages. On the worker, the last pages of documents on screen stay open: the viewer draws the same few pages
// again and again, and loading one means parsing all of its content.
#include <sys/mman.h>

#include <algorithm>
#include <cmath>
#include <list>
#include <new>
#include <vector>

#include "engine/dokument.h"
#include "engine/griffe.h"
#include "engine/schriften.h"
#include "engine/seite_pdfium.h"

namespace ostrel {
namespace {

constexpr size_t GEHALTENE_SEITEN = 3;                // over all documents
constexpr size_t PIXEL_HOECHSTENS = size_t{1} << 29;  // what PDFium's bitmaps can address

// Changes what PDFium has loaded, never the document.
void linienVerduennen(FPDF_PAGE seite) {
  std::vector<FPDF_PAGEOBJECT> offen;
  for (int i = FPDFPage_CountObjects(seite); i-- > 0;) offen.push_back(FPDFPage_GetObject(seite, i));
  while (!offen.empty()) {
    const FPDF_PAGEOBJECT objekt = offen.back();
    offen.pop_back();
    const int art = FPDFPageObj_GetType(objekt);
    if (art == FPDF_PAGEOBJ_PATH) FPDFPageObj_SetStrokeWidth(objekt, 0);
    if (art != FPDF_PAGEOBJ_FORM) continue;
    for (int i = FPDFFormObj_CountObjects(objekt); i-- > 0;)
      offen.push_back(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)));
  }
}

struct OffeneSeite {
  OffeneSeite(FPDF_DOCUMENT dokument, int index, bool duenn)
      : dokument(dokument), index(index), duenn(duenn), seite(FPDF_LoadPage(dokument, index)) {
    if (duenn && seite) linienVerduennen(seite.get());
  }
  OffeneSeite(const OffeneSeite&) = delete;
  ~OffeneSeite() {
    if (formular) FORM_OnBeforeClosePage(seite.get(), formular);
  }
  const FPDF_DOCUMENT dokument;
  const int index;
  const bool duenn;
  const SeitenGriff seite;
  FPDF_FORMHANDLE formular = nullptr;  // that has drawn fields here
};

std::list<std::shared_ptr<OffeneSeite>> gehalten;  // the latest first; touched by the worker alone

std::shared_ptr<OffeneSeite> gehalteneSeite(FPDF_DOCUMENT dokument, int index, bool duenn) {
  const auto alt = std::find_if(gehalten.begin(), gehalten.end(), [&](const auto& s) {
    return s->dokument == dokument && s->index == index && s->duenn == duenn;
  });
  if (alt != gehalten.end()) {
    gehalten.splice(gehalten.begin(), gehalten, alt);
    return gehalten.front();
  }
  auto neu = std::make_shared<OffeneSeite>(dokument, index, duenn);
  if (!neu->seite) return neu;
  gehalten.push_front(neu);
  if (gehalten.size() > GEHALTENE_SEITEN) gehalten.pop_back();
  return neu;
}

struct Auftrag {
  int index;
  int x, y, breite, hoehe;  // the wanted part
  int ganzBreit, ganzHoch;  // the whole page
  int drehung;
  uint32_t hintergrund;
  PdfAnnotationRenderingMode anmerkungen;
  int flags;
  bool vormultipliziert;
  bool duenneLinien;
  bool halten;
};

void vormultiplizieren(uint8_t* p, size_t pixel) {
  for (const uint8_t* ende = p + pixel * 4; p != ende; p += 4) {
    const unsigned a = p[3];
    for (int i = 0; i < 3; ++i) p[i] = static_cast<uint8_t>(p[i] * a / 255);
  }
}

// Memory in large pages: else the system interrupts the filling of a picture for every 4 KB.
void grosseSeiten(uint8_t* p, size_t bytes) {
  constexpr uintptr_t gross = 2 << 20;
  const uintptr_t von = reinterpret_cast<uintptr_t>(p), anfang = (von + gross - 1) / gross * gross,
                  ende = (von + bytes) / gross * gross;
  if (ende > anfang) madvise(reinterpret_cast<void*>(anfang), ende - anfang, MADV_HUGEPAGE);
}

PdfImage zeichnen(const PdfDocumentUse& dokument, const Auftrag& a) {
  const size_t pixel = size_t(a.breite) * size_t(a.hoehe);
  if (pixel > PIXEL_HOECHSTENS) throw std::bad_alloc();
  PdfImage bild{a.breite, a.hoehe, std::shared_ptr<uint8_t[]>(new uint8_t[pixel * 4])};
  const BildGriff flaeche(FPDFBitmap_CreateEx(a.breite, a.hoehe, FPDFBitmap_BGRA, bild.pixels.get(), a.breite * 4));
  if (!flaeche)
    throw PdfException("FPDFBitmap_CreateEx(" + std::to_string(a.breite) + ", " + std::to_string(a.hoehe) +
                       ") failed.");
  const auto offen = a.halten ? gehalteneSeite(dokument.document(), a.index, a.duenneLinien)
                              : std::make_shared<OffeneSeite>(dokument.document(), a.index, a.duenneLinien);
  const FPDF_PAGE seite = offen->seite.get();
  if (!seite) throw PdfException("FPDF_LoadPage(" + std::to_string(a.index + 1) + ") failed.");

  grosseSeiten(bild.pixels.get(), pixel * 4);
  // PDFium's own filling takes longer than drawing a page of text.
  std::fill_n(reinterpret_cast<uint32_t*>(bild.pixels.get()), pixel, a.hintergrund);
  const int mitAnmerkungen = a.anmerkungen == PdfAnnotationRenderingMode::none ? 0 : int{FPDF_ANNOT};
  FPDF_RenderPageBitmap(flaeche.get(), seite, -a.x, -a.y, a.ganzBreit, a.ganzHoch, a.drehung, a.flags | mitAnmerkungen);
  if (dokument.form() && a.anmerkungen == PdfAnnotationRenderingMode::annotationAndForms) {
    offen->formular = dokument.form();
    FPDF_FFLDraw(dokument.form(), flaeche.get(), seite, -a.x, -a.y, a.ganzBreit, a.ganzHoch, a.drehung, a.flags);
  }
  if (a.vormultipliziert && a.hintergrund >> 24 != 0xFF) vormultiplizieren(bild.pixels.get(), pixel);
  return bild;
}

}  // namespace

void gehalteneSeitenFreigeben(FPDF_DOCUMENT dokument) {
  gehalten.remove_if([&](const auto& s) { return s->dokument == dokument; });
}

Aufgabe<std::optional<PdfImage>> PdfPagePdfium::render(PdfRenderOptions o) const {
  const auto dokument = offenesDokument();
  const auto abgebrochen = [&o] { return o.cancellationToken && o.cancellationToken->cancelled(); };
  const auto gueltig = [](double mass) { return mass >= 1 && mass < (1 << 30); };
  if (!dokument || abgebrochen() || !gueltig(o.fullWidth) || !gueltig(o.fullHeight)) co_return std::nullopt;

  const int ganzBreit = static_cast<int>(o.fullWidth), ganzHoch = static_cast<int>(o.fullHeight);
  const Auftrag auftrag{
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
      .anmerkungen = o.annotationRenderingMode,
      .flags = o.flags,
      .vormultipliziert = o.premultiplied,
      .duenneLinien = o.duenneLinien,
      .halten = dokument->seitenHalten,
  };
  if (auftrag.breite < 1 || auftrag.hoehe < 1) co_return std::nullopt;

  struct Ergebnis {
    std::optional<PdfImage> bild;
    bool schriftenFehlen = false;
  };
  try {
    Ergebnis e = co_await BackgroundWorker::compute(
        [nutzung = dokument->use(), auftrag, abbruch = o.cancellationToken] {
          if (abbruch && abbruch->cancelled()) return Ergebnis{};
          Ergebnis e{zeichnen(*nutzung, auftrag)};
          e.schriftenFehlen = !getAndClearMissingFonts().empty();
          return e;
        },
        o.priority);
    if (e.schriftenFehlen) dokument->senden(PdfDocumentMissingFontsEvent{});
    co_return std::move(e.bild);
  } catch (const std::exception&) {
    co_return std::nullopt;
  }
}

}  // namespace ostrel

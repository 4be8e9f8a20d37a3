// A page of an open document: measures, pictures, text and links. Pages are immutable; a page measured anew is a new
// one. `rotatedTo` and `rotatedBy` show a page turned without touching the file until the document is assembled.
#pragma once
#include <atomic>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "engine/arbeiter.h"
#include "engine/seitentext.h"
#include "engine/verweise.h"
#include "engine/werte.h"
#include "grund/aufgabe.h"

namespace ostrel {

class PdfDocument;
using PdfPageRenderPriority = BackgroundWorkerPriority;

// Give a copy to a render. A render that has not started when `cancel` is called answers nothing.
class PdfPageRenderCancellationToken {
 public:
  void cancel() { _abgebrochen->store(true); }
  bool cancelled() const { return _abgebrochen->load(); }

 private:
  std::shared_ptr<std::atomic<bool>> _abgebrochen = std::make_shared<std::atomic<bool>>(false);
};

// Four bytes a pixel (blue, green, red, alpha), rows from the top without padding: what Cairo's ARGB32 takes as it is
// when the picture was asked for premultiplied.
struct PdfImage {
  int width = 0, height = 0;
  std::shared_ptr<uint8_t[]> pixels;
  size_t stride() const { return size_t(width) * 4; }
  size_t size() const { return stride() * size_t(height); }
};

struct PdfRenderOptions {
  double fullWidth = 0, fullHeight = 0;   // pixels of the whole page as drawn
  int x = 0, y = 0;                       // upper left corner of the wanted part in it
  std::optional<int> width, height;       // size of the part; the whole page without them
  uint32_t backgroundColor = 0xFFFFFFFF;  // ARGB; the document's `hintergrundFarbe` goes before it
  PdfAnnotationRenderingMode annotationRenderingMode = PdfAnnotationRenderingMode::annotationAndForms;
  int flags = 0;               // PDFium's render flags
  bool premultiplied = false;  // colours multiplied by alpha
  bool duenneLinien = false;   // every line as thin as can be
  std::optional<PdfPageRenderCancellationToken> cancellationToken;
  PdfPageRenderPriority priority = PdfPageRenderPriority::high;
  std::optional<PdfPageRotation> rotationOverride;  // the rotation to show instead of the page's own
  bool ohneGrenze = false;                          // however much time and memory it takes
};

class PdfPage : public std::enable_shared_from_this<PdfPage> {
 public:
  virtual ~PdfPage() = default;

  virtual std::shared_ptr<PdfDocument> document() const = 0;  // null once nobody holds the document
  virtual int pageNumber() const = 0;                         // from 1
  virtual double width() const = 0;                           // points, as displayed
  virtual double height() const = 0;
  virtual PdfPageRotation rotation() const = 0;
  virtual bool isLoaded() const = 0;  // false for a placeholder that has not been measured yet

  // Nothing when cancelled, when the document is closed, or when PDFium cannot draw the page, not within reasonable
  // time and memory. Never throws.
  virtual Aufgabe<std::optional<PdfImage>> render(PdfRenderOptions optionen) const = 0;
  // Nothing for a closed document or a placeholder.
  virtual Aufgabe<std::optional<PdfPageRawText>> loadText(
      BackgroundWorkerPriority prioritaet = BackgroundWorkerPriority::normal) const = 0;
  // Link areas and annotation texts; with `enableAutoLinkDetection` also the web addresses in the page's text. Cached.
  virtual Aufgabe<std::vector<PdfLink>> loadLinks(bool enableAutoLinkDetection = true) const = 0;

  // Whether PDFium survives this page. Ask before you give it to the program's own one for the first time.
  virtual Aufgabe<bool> harmlos() const = 0;

  // Never null: an empty text carries the page's number when there is none.
  Aufgabe<std::shared_ptr<const PdfPageText>> loadStructuredText(
      BackgroundWorkerPriority prioritaet = BackgroundWorkerPriority::normal) const;

  std::shared_ptr<const PdfPage> rotatedTo(PdfPageRotation rotation) const;
  std::shared_ptr<const PdfPage> rotatedBy(PdfPageRotation quarterTurns) const;
};
using PdfPagePtr = std::shared_ptr<const PdfPage>;

// Stands for another page, passing on all that it does not change.
class PdfPageProxy : public PdfPage {
 public:
  explicit PdfPageProxy(PdfPagePtr basePage) : basePage(std::move(basePage)) {}
  const PdfPagePtr basePage;

  std::shared_ptr<PdfDocument> document() const override { return basePage->document(); }
  int pageNumber() const override { return basePage->pageNumber(); }
  double width() const override { return basePage->width(); }
  double height() const override { return basePage->height(); }
  PdfPageRotation rotation() const override { return basePage->rotation(); }
  bool isLoaded() const override { return basePage->isLoaded(); }
  Aufgabe<std::optional<PdfImage>> render(PdfRenderOptions o) const override { return basePage->render(std::move(o)); }
  Aufgabe<std::optional<PdfPageRawText>> loadText(BackgroundWorkerPriority p) const override {
    return basePage->loadText(p);
  }
  Aufgabe<std::vector<PdfLink>> loadLinks(bool web) const override { return basePage->loadLinks(web); }
  Aufgabe<bool> harmlos() const override { return basePage->harmlos(); }
};

class PdfPageRotated final : public PdfPageProxy {
 public:
  PdfPageRotated(PdfPagePtr basePage, PdfPageRotation rotation)
      : PdfPageProxy(std::move(basePage)), _rotation(rotation) {}
  PdfPageRotation rotation() const override { return _rotation; }
  double width() const override { return quer() ? basePage->height() : basePage->width(); }
  double height() const override { return quer() ? basePage->width() : basePage->height(); }
  Aufgabe<std::optional<PdfImage>> render(PdfRenderOptions optionen) const override;

 private:
  bool quer() const { return (int(_rotation) + int(basePage->rotation())) % 2 == 1; }
  const PdfPageRotation _rotation;
};

class PdfPageRenumbered final : public PdfPageProxy {
 public:
  PdfPageRenumbered(PdfPagePtr basePage, int pageNumber) : PdfPageProxy(std::move(basePage)), _pageNumber(pageNumber) {}
  int pageNumber() const override { return _pageNumber; }

 private:
  const int _pageNumber;
};

// Follows proxies down to the first page of this kind; null when there is none.
template <class Art>
std::shared_ptr<const Art> unwrap(PdfPagePtr seite) {
  while (seite) {
    if (auto gefunden = std::dynamic_pointer_cast<const Art>(seite)) return gefunden;
    const auto* huelle = dynamic_cast<const PdfPageProxy*>(seite.get());
    seite = huelle ? huelle->basePage : nullptr;
  }
  return nullptr;
}

}  // namespace ostrel

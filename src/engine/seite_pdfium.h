// The pages that PDFium has. Made by PdfDocument alone; everybody else sees a PdfPage.
#pragma once
#include <array>

#include "engine/seite.h"

namespace ostrel {

class PdfPagePdfium final : public PdfPage {
 public:
  struct Mass {
    double width = 612, height = 792;  // as displayed
    PdfPageRotation rotation = PdfPageRotation::none;
    PdfPunkt ursprung;  // lower left corner of the page's bounding box
  };

  PdfPagePdfium(std::weak_ptr<const PdfDocument> dokument, int pageNumber, const Mass& mass, bool isLoaded)
      : mass(mass), _dokument(std::move(dokument)), _pageNumber(pageNumber), _isLoaded(isLoaded) {}

  const Mass mass;
  mutable double punkteJeEinheit = 1;  // see seiteneinheit.h

  std::shared_ptr<PdfDocument> document() const override;
  int pageNumber() const override { return _pageNumber; }
  double width() const override { return mass.width; }
  double height() const override { return mass.height; }
  PdfPageRotation rotation() const override { return mass.rotation; }
  bool isLoaded() const override { return _isLoaded; }
  Aufgabe<std::optional<PdfImage>> render(PdfRenderOptions optionen) const override;
  Aufgabe<std::optional<PdfPageRawText>> loadText(BackgroundWorkerPriority prioritaet) const override;
  Aufgabe<std::vector<PdfLink>> loadLinks(bool enableAutoLinkDetection) const override;
  Aufgabe<bool> harmlos() const override;

 private:
  std::shared_ptr<PdfDocument> offenesDokument() const;  // null when it is closed

  const std::weak_ptr<const PdfDocument> _dokument;
  const int _pageNumber;
  const bool _isLoaded;
  mutable std::array<std::optional<std::vector<PdfLink>>, 2> _links;  // without and with web addresses
  mutable Sperre _linkSperre;
};

}  // namespace ostrel

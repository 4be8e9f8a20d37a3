// Where a document leads to: destinations, and the links of a page. Plain values, read by the engine.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "engine/pdfium.h"
#include "engine/werte.h"

namespace ostrel {

// The position of a member is PDFium's view code.
enum class PdfDestCommand { unknown, xyz, fit, fitH, fitV, fitR, fitB, fitBH, fitBV };

struct PdfDest {
  int pageNumber = 0;  // from 1; 0 when PDFium names no page
  PdfDestCommand command = PdfDestCommand::unknown;
  std::vector<double> params;  // at most four, as the command has them
  bool operator==(const PdfDest&) const = default;
};

// The texts of an annotation; empty where it has none. Dates are PDF date texts as the file has them.
struct PdfAnnotation {
  std::string title, content, subject, modificationDate, creationDate;
  bool operator==(const PdfAnnotation&) const = default;
};

// An area that leads somewhere, or an annotation that has something to say. At most one of `url` and `dest` is set.
struct PdfLink {
  std::optional<std::string> url;
  std::optional<PdfDest> dest;
  std::vector<PdfRechteck> rects;
  std::optional<PdfAnnotation> annotation;
  bool operator==(const PdfLink&) const = default;
};

// For the worker. `ursprung` is the lower left corner of the page's bounding box, which becomes the origin.
// `ohne`: annotations (places on the page) that do not count.
std::vector<PdfLink> linksLesen(FPDF_DOCUMENT dokument, int index, PdfPunkt ursprung, bool webadressen,
                                const std::vector<int>& ohne = {});

}  // namespace ostrel

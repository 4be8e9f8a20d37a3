// What stands on a page, letter by letter. The content stream knows every glyph, its place and its width; PDFium tells
// how large it is drawn, and what it says where the font tells nothing.
#pragma once
#include <memory>
#include <optional>
#include <string>
#include <unordered_set>
#include <vector>

#include "engine/pdfium.h"
#include "engine/seitentext.h"

namespace ostrel {

struct NativeDocument;

struct Buchstabe {
  std::u16string text{};            // mostly one character; a ligature has several
  PdfPunkt ursprung{}, richtung{};  // on the baseline, and where that runs to
  double weite = 0, groesse = 0;    // without what programs put between letters; of the font, as it appears
  PdfRechteck tinte{};              // where it is drawn, as PDFium tells it
  FPDF_PAGEOBJECT objekt = nullptr;
  bool leer() const { return text == u" "; }
};

// The file behind a document, as far as reading needs it. For the worker.
class Buchstabenleser {
 public:
  // None when the document's pages are not those of its file.
  static std::shared_ptr<Buchstabenleser> von(NativeDocument& dokument);
  explicit Buchstabenleser(const NativeDocument& dokument);
  ~Buchstabenleser();

  // A font makes so much text of few codes that PDFium must not read it.
  bool zuVielText(int index);
  static bool zuVielText(NativeDocument& dokument, int index);
  // In the order of the file. Nothing when PDFium must read alone: it sees other objects, or the text runs downwards.
  std::optional<std::vector<Buchstabe>> lesen(FPDF_PAGE seite, FPDF_TEXTPAGE text, int index);

 private:
  struct Kern;
  std::unique_ptr<Kern> _kern;
};

// Lines out of letters, in reading order, as PDFium would tell them.
PdfPageRawText zeilenAusBuchstaben(std::vector<Buchstabe> buchstaben);

}  // namespace ostrel

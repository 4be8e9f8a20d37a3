// Pictures of a PDF as samples: decoded in their own colour space where that is possible, so that changing a few of
// them leaves all others exactly as they are.
#pragma once
#include <optional>
#include <string>

#include "data/bilder/bildpunkte.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "grund/matrix.h"

namespace ostrel {

struct BildProben {
  PdfWert dict{};       // of the picture, fitting the samples; without filter
  std::string daten{};  // rows begin at whole bytes
  int breite = 0, hoehe = 0;
  int bits = 8, anteile = 1;
  bool stanze = false;  // /ImageMask: paints where its samples say so

  size_t zeile() const { return (size_t(breite) * size_t(bits) * size_t(anteile) + 7) / 8; }
};

// How long PDFium may take for damaged pictures, which can keep it busy for ever. Each that does not end leaves a
// quarter of the time to the next one of its run, so that a file full of them costs little more than one.
struct Bildgeduld {
  int endlose = 0;
};

// `bild` is the stream, or a reference to it. Nothing when neither we nor PDFium can decode it. On the engine's worker;
// without PDFium's help (null) on any thread.
std::optional<BildProben> bildProben(const PdfObjekte& roh, const PdfWert& bild, Bildgeduld* mitPdfium);
PdfWert bildStrom(BildProben proben);  // compressed without loss

// What PDFium sees: grey or RGB, whatever the file's colours and compression are, without masks.
std::optional<Bildpunkte> bildPunkte(const PdfObjekte& roh, const PdfWert& bild, Bildgeduld& geduld);

// The transparency that a JPEG 2000 picture carries in its own data, as a soft mask; null when it has none.
PdfWert eingebauteMaske(const PdfObjekte& roh, const PdfWert& bild, Bildgeduld& geduld);

// The picture of an inline image, with its abbreviations written out.
PdfWert ausInlinebild(const PdfObjekte& roh, const struct Inhaltsstrom& strom, const struct PdfBefehl& befehl);

// The picture with black under these areas; `matrix` puts it on the page. The same value when no sample lies there,
// null when it cannot be decoded: then it has to go whole. Its masks are treated like itself.
PdfWert bildOhne(PdfRoh& roh, const PdfWert& bild, const PdfMatrix& matrix, const std::vector<PdfRechteck>& flaechen,
                 Bildgeduld& geduld);

}  // namespace ostrel

/*
 * Small helpers around PDFium's C interface: they turn handles, colours, texts and rectangles into
 * the application's types and back. Failing to load a page or create an annotation throws, while
 * reading a missing box or rectangle gives a zero value.
 */
#include "data/pdfium/arbeit.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "data/pdfium/rechteck.h"
#include "grund/fehler.h"
#include "grund/jpeg_notizen.h"
#include "l10n/sprache.h"

namespace ostrel {

SeitenGriff seiteLaden(FPDF_DOCUMENT dokument, int index) {
  SeitenGriff seite(FPDF_LoadPage(dokument, index));
  if (!seite) throw ZustandFehler(tr("Seite {0} ließ sich nicht laden", {std::to_string(index + 1)}));
  return seite;
}

PdfPunkt seitenUrsprung(FPDF_PAGE seite) {
  FS_RECTF box;
  if (!FPDF_GetPageBoundingBox(seite, &box)) return {};
  return {std::min(box.left, box.right), std::min(box.bottom, box.top)};
}

Farbe mitDeckkraft(Farbe farbe, double deckkraft) {
  // Half opacity gives 127.5, rounded to 128, so 0xFF336699 becomes 0x80336699.
  const double alpha = std::clamp(std::round(deckkraft * 255), 0.0, 255.0);
  return (farbe & 0xFFFFFF) | Farbe(alpha) << 24;
}

AnmerkungsGriff anlegen(FPDF_PAGE seite, int subtyp) {
  AnmerkungsGriff annotation(FPDFPage_CreateAnnot(seite, subtyp));
  if (!annotation) throw ZustandFehler("Annotation Typ " + std::to_string(subtyp) + " nicht angelegt");
  return annotation;
}

void textSetzen(FPDF_ANNOTATION annotation, const char* schluessel, std::string_view text) {
  FPDFAnnot_SetStringValue(annotation, schluessel, zuUtf16(text).c_str());
}

std::string textLesen(FPDF_ANNOTATION annotation, const char* schluessel) {
  return breitLesen([&](char16_t* puffer, unsigned long bytes) {
    return FPDFAnnot_GetStringValue(annotation, schluessel, puffer, bytes);
  });
}

void rechteckSetzen(FPDF_ANNOTATION annotation, const PdfRechteck& r) {
  // FS_RECTF wants left, top, right, bottom. No origin is added here, although rechteckLesen takes
  // one off: the caller passes PDFium's coordinates.
  const FS_RECTF rechteck{float(r.links), float(r.oben), float(r.rechts), float(r.unten)};
  FPDFAnnot_SetRect(annotation, &rechteck);
}

PdfRechteck rechteckLesen(FPDF_ANNOTATION annotation, PdfPunkt ursprung) {
  FS_RECTF r;
  if (!FPDFAnnot_GetRect(annotation, &r)) return {};
  return pdfRechteck(r).verschoben(-ursprung.x, -ursprung.y);
}

bool jpegLaden(FPDF_PAGEOBJECT bild, const Bytes& foto) {
  if (!foto.text().starts_with("\xFF\xD8\xFF")) return false;  // PDFium would take anything
  Bytes jpeg = jpegOhneNotizen(foto);                          // people see a photo, not where they live
  FPDF_FILEACCESS datei;
  // The reader points to a local, which suffices because the inline variant reads the data before
  // it returns.
  datei.length = jpeg.size();
  datei.param = &jpeg;
  datei.get = [](void* param, unsigned long ab, unsigned char* ziel, unsigned long laenge) -> int {
    const Bytes& daten = *static_cast<const Bytes*>(param);
    // The first test keeps the subtraction from wrapping below zero; adding the two numbers
    // instead could overflow.
    if (ab > daten.size() || laenge > daten.size() - ab) return 0;
    if (laenge) std::memcpy(ziel, daten.data() + ab, laenge);
    return 1;
  };
  return FPDFImageObj_LoadJpegFileInline(nullptr, 0, bild, &datei);
}

bool dateiSetzen(FPDF_DOCUMENT dokument, FPDF_ATTACHMENT datei, const Bytes& daten) {
  // An empty file still gets a valid address, with a length of 0.
  static const uint8_t nichts = 0;
  return datei && FPDFAttachment_SetFile(datei, dokument, daten.empty() ? &nichts : daten.data(), daten.size());
}

}  // namespace ostrel

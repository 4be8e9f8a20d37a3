/*
 * Builds a PDF from pictures: it starts from a skeleton with an empty page tree as object 2, adds
 * an image and a page for each entry, and enters the finished list of pages in the tree at the
 * end.
 */
#include "data/pdf_roh/seiten/bild_seiten.h"

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/dokument/pdf_nachtrag_dokument.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"

namespace ostrel {

namespace {

PdfWert bildStrom(const BildSeite& s) {
  PdfWert dict = PdfWert::aus("<< /Type /XObject /Subtype /Image /ColorSpace /DeviceRGB /BitsPerComponent 8 >>");
  dict.setzen("/Width", s.spalten);
  dict.setzen("/Height", s.zeilen);
  dict.setzen("/Filter", PdfWert::name(s.jpeg ? "/DCTDecode" : "/FlateDecode"));
  // A JPEG file goes in as it is, since /DCTDecode reads it; raw RGB is compressed first to match
  // /FlateDecode.
  return PdfWert::strom(std::move(dict), s.jpeg ? s.daten : Bytes(flateSchreiben(s.daten.text())));
}

}  // namespace

Bytes bildSeitenPdf(const std::vector<BildSeite>& seiten) {
  PdfRoh roh(
      Bytes(std::string("%PDF-1.7\n1 0 obj\n<< /Type /Catalog /Pages 2 0 R >>\nendobj\n2 0 obj\n<< /Type /Pages "
                        "/Kids [] /Count 0 >>\nendobj\ntrailer\n<< /Size 3 /Root 1 0 R >>\n%%EOF\n")));
  PdfWert kinder = PdfWert::liste({});
  for (const BildSeite& s : seiten) {
    const int bild = roh.neu(bildStrom(s));
    PdfWert seite = PdfWert::aus("<< /Type /Page /Parent 2 0 R >>");
    seite.setzen("/MediaBox", PdfWert::liste({0, 0, s.breite, s.hoehe}));
    const int nummer = roh.neu(std::move(seite));
    // An image is painted into the unit square, so the matrix stretches it: 595 by 842 points
    // gives 595 0 0 842 0 0.
    seiteninhaltSetzen(roh, nummer, inhaltMatrix({s.breite, 0, 0, s.hoehe, 0, 0}) + " /Bild Do",
                       PdfWert::aus("<< /XObject << /Bild " + std::to_string(bild) + " 0 R >> >>"));
    kinder.anfuegen(PdfWert::verweis(nummer));
  }
  roh.setzen(2, "/Kids", std::move(kinder));
  roh.setzen(2, "/Count", int(seiten.size()));
  metadatenSchreiben(roh, {{"Creator", "Ostrel PDF"}, {"Producer", "Ostrel PDF"}});
  return roh.schreiben();
}

}  // namespace ostrel

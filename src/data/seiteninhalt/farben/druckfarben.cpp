/*
 * Gives a PDF that uses DeviceCMYK a profile that reproduces the colours PDFium shows.
 * `druckfarbenFestlegen` first asks `hatDruckfarben` whether such colours occur, then has
 * `farbtafel` render a picture of sampled ink mixtures and builds the profile from the RGB bytes
 * that come back. The profile goes into the file once; resources refer to it as /DefaultCMYK,
 * which PDF viewers use in place of /DeviceCMYK. The samples must come in the order that
 * `cmykProfil` expects.
 */
#include "data/seiteninhalt/farben/druckfarben.h"

#include <algorithm>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_parser.h"
#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/dokument/pdfa.h"
#include "data/pdfium/arbeit.h"
#include "engine/arbeiter.h"
#include "engine/pdfium_griffe.h"

namespace ostrel {

namespace {

constexpr size_t GROESSTER_INHALT = size_t{1} << 28;

// Looks only through the value itself, to 20 levels of nesting; references are not followed, since
// `hatDruckfarben` visits each numbered object in turn.
bool nennt(const PdfWert& wert, std::string_view name, int tiefe = 0) {
  constexpr int tiefste = 20;
  if (wert.istName(name)) return true;
  const auto dort = [&](const PdfWert& w) { return tiefe < tiefste && nennt(w, name, tiefe + 1); };
  return std::ranges::any_of(wert.liste(), dort) ||
         std::ranges::any_of(wert.eintraege(), [&](const auto& e) { return dort(e.second); });
}

bool maltDamit(std::string_view inhalt) {
  PdfParser parser(inhalt);
  for (PdfBefehl b; parser.befehl(b);)
    if (b.name == "k" || b.name == "K" || (!b.werte.empty() && b.werte.back().istName("/DeviceCMYK"))) return true;
  return false;
}

bool hatDruckfarben(const PdfObjekte& roh) {
  for (const PdfSeite& seite : roh.seiten()) {
    const PdfWert stroeme = roh.aufloesen(seite.dict["/Contents"]);
    // /Contents is one stream or a list of them. They are looked at here because nothing in their
    // own dictionaries marks them as content for the search below.
    for (const PdfWert& teil : stroeme.istStrom() ? std::vector{stroeme} : stroeme.liste())
      if (maltDamit(roh.dekodiert(teil, GROESSTER_INHALT).bytes.text())) return true;
  }
  return std::ranges::any_of(roh.nummern(), [&](int n) {
    const PdfWert w = roh.objekt(n);
    // Forms and patterns hold operators of their own, so their data is parsed too; pictures are
    // judged by their dictionary alone.
    const bool inhalt = w.istStrom() && (w["/Subtype"].istName("/Form") || w.hat("/PatternType"));
    return nennt(w, "/DeviceCMYK") || (inhalt && maltDamit(roh.dekodiert(w, GROESSTER_INHALT).bytes.text()));
  });
}

// A picture with all steps of the four colours, as PDFium shows it.
std::string farbtafel() {
  constexpr int breite = CMYK_STUFEN * CMYK_STUFEN;
  std::string pixel;
  // The first ink changes slowest. With 9 steps the picture is 81 by 81, and pixel 729 has 729 /
  // 729 = 1 as its first step, hence the bytes 31 0 0 0.
  for (int i = 0; i < breite * breite; ++i)
    for (int teiler = breite * CMYK_STUFEN; teiler > 0; teiler /= CMYK_STUFEN)
      pixel += char(i / teiler % CMYK_STUFEN * 255 / (CMYK_STUFEN - 1));
  const std::string seite = std::to_string(breite), inhalt = "q " + seite + " 0 0 " + seite + " 0 0 cm /B Do Q";
  const std::string pdf =
      "%PDF-1.7\n1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
      "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
      "3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 " +
      seite + " " + seite +
      "] /Resources << /XObject << /B 5 0 R >> >> /Contents 4 0 R >> endobj\n4 0 obj << /Length " +
      std::to_string(inhalt.size()) + " >>\nstream\n" + inhalt +
      "\nendstream endobj\n5 0 obj << /Type /XObject /Subtype /Image /Width " + seite + " /Height " + seite +
      " /BitsPerComponent 8 /ColorSpace /DeviceCMYK /Length " + std::to_string(pixel.size()) + " >>\nstream\n" + pixel +
      "\nendstream endobj\ntrailer << /Root 1 0 R >>\n";
  const Bytes daten(pdf);
  const DokumentGriff dokument = dokumentOeffnen(daten);
  const BildGriff bild(FPDFBitmap_Create(breite, breite, 0));
  // One point is one pixel and smoothing is off, so each pixel shows a single sample.
  FPDF_RenderPageBitmap(bild.get(), seiteLaden(dokument.get(), 0).get(), 0, 0, breite, breite, 0,
                        FPDF_RENDER_NO_SMOOTHIMAGE);
  const auto* bgr = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(bild.get()));
  const int zeile = FPDFBitmap_GetStride(bild.get());
  std::string rgb;
  // Rows may be padded, hence the stride; a pixel's four bytes are blue, green, red and an unused
  // one.
  for (int y = 0; y < breite; ++y)
    for (int x = 0; x < breite; ++x)
      for (int k = 2; k >= 0; --k) rgb += char(bgr[y * zeile + 4 * x + k]);
  return rgb;
}

}  // namespace

Aufgabe<Bytes> druckfarbenFestlegen(Bytes pdf) {
  const bool ja = co_await imHintergrund([pdf] { return hatDruckfarben(PdfDatei(pdf)); });
  if (!ja) co_return pdf;
  const std::string rgb = co_await BackgroundWorker::compute(farbtafel);
  co_return co_await imHintergrund([pdf, rgb] {
    PdfRoh roh(pdf);
    const std::string profil = cmykProfil({reinterpret_cast<const uint8_t*>(rgb.data()), rgb.size()});
    const int farben =
        roh.neu(PdfWert::strom(PdfWert::aus("<< /N 4 /Filter /FlateDecode >>"), Bytes(flateSchreiben(profil))));
    const PdfWert raum =
        PdfWert::verweis(roh.neu(PdfWert::liste({PdfWert::name("/ICCBased"), PdfWert::verweis(farben)})));
    // Writes the category into the page or stream itself, so a dictionary shared with others stays
    // as it is. An existing /DefaultCMYK wins.
    const auto setzen = [&](int n, PdfWert ressourcen) {
      PdfWert raeume = roh.dict(ressourcen["/ColorSpace"]);
      if (raeume.hat("/DefaultCMYK")) return;
      raeume.setzen("/DefaultCMYK", raum);
      ressourcen.setzen("/ColorSpace", std::move(raeume));
      roh.setzen(n, "/Resources", std::move(ressourcen));
    };
    for (const PdfSeite& s : roh.seiten())
      if (s.nummer != 0) setzen(s.nummer, roh.dict(s.dict["/Resources"]));
    // A stream with its own /Resources does not see the page's /DefaultCMYK and needs an entry of
    // its own.
    for (const int n : roh.mitSchluessel("/Resources"))
      if (const PdfWert w = roh.objekt(n); w.istStrom() && w.hat("/Resources")) setzen(n, roh.dict(w["/Resources"]));
    return roh.nachtragen();
  });
}

}  // namespace ostrel

// Stamps and pictures.
#include <algorithm>
#include <cmath>
#include <numbers>

#include "data/pdfium/schreiber.h"
#include "grund/fehler.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// Builds stamp annotations from a framed text or a picture. Each writer creates the annotation,
// gathers page objects in a list, sets the blend mode on them and then moves the list into the
// annotation. Blending comes after the gathering so that it reaches every object; in normal mode
// nothing is set.
void mischen(const Objekte& objekte, const Anmerkung& a) {
  if (a.objektMischmodus == Mischmodus::normal) return;
  for (const ObjektGriff& o : objekte)
    FPDFPageObj_SetBlendMode(o.get(), std::string(pdfVon(a.objektMischmodus)).c_str());
}

bool pixelLaden(FPDF_PAGEOBJECT objekt, const BildDaten& bild) {
  // Negative sizes count as zero, and a buffer with fewer than four bytes a pixel is refused
  // before the copy could read past its end.
  const size_t anzahl = size_t(std::max(0, bild.breite)) * size_t(std::max(0, bild.hoehe));
  if (anzahl == 0 || bild.pixel.size() < anzahl * 4) return false;
  std::vector<uint8_t> bgra(bild.pixel.begin(), bild.pixel.begin() + anzahl * 4);
  bool durchsichtig = false;
  for (size_t i = 0; i < bgra.size(); i += 4) {
    std::swap(bgra[i], bgra[i + 2]);
    durchsichtig |= bgra[i + 3] != 255;
  }
  const int format = durchsichtig ? FPDFBitmap_BGRA : FPDFBitmap_BGRx;  // a mask only where there is need of one
  // The bitmap borrows the memory of `bgra`, which must therefore outlive it.
  const BildGriff bitmap(FPDFBitmap_CreateEx(bild.breite, bild.hoehe, format, bgra.data(), bild.breite * 4));
  return bitmap && FPDFImageObj_SetBitmap(nullptr, 0, objekt, bitmap.get());
}

}  // namespace

AnmerkungsGriff stempelSchreiben(FPDF_PAGE seite, Schrift& schrift, const Anmerkung& s) {
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  const PdfRechteck r = s.rahmen();
  // Odd turns swap the sides: a frame 40 wide and 100 high is laid out with a = 100 and b = 40,
  // which gives a line of 2.4.
  const bool quer = s.drehung & 1;
  const double a = quer ? r.hoehe() : r.breite(), b = quer ? r.breite() : r.hoehe();
  const double dicke = std::max(1.0, 0.06 * b);
  const PdfRechteck rand = PdfRechteck{-a / 2, -b / 2, a / 2, b / 2}.erweitert(-dicke / 2);

  // Laid out around the origin, then turned and put in its place.
  Objekte objekte;
  objekte.push_back(bemalt(rahmenPfad(rand, 0.15 * b), {.linie = mitDeckkraft(s.farbe, s.deckkraft), .breite = dicke}));
  const SichtAchsen achsen = sichtAchsen(s.drehung);
  const PdfPunkt mitte = r.mitte();
  transformieren(objekte, {float(achsen.x.x), float(achsen.x.y), float(-achsen.y.x), float(-achsen.y.y), float(mitte.x),
                           float(mitte.y)});
  // Added after the turn, because the text objects already stand in page coordinates.
  anfuegen(objekte, textObjekte(schrift, s));
  mischen(objekte, s);
  objekteAnhaengen(schrift.dokument, annotation.get(), std::move(objekte));
  textSetzen(annotation.get(), "Contents", ersetzt(s.text, "\n", " "));
  return annotation;
}

AnmerkungsGriff bildSchreiben(FPDF_DOCUMENT dokument, FPDF_PAGE seite, const Anmerkung& a) {
  if (!a.bild) throw ZustandFehler("Bild ohne Bilddaten");
  AnmerkungsGriff annotation = anlegen(seite, FPDF_ANNOT_STAMP);
  Objekte objekte;
  objekte.emplace_back(FPDFPageObj_NewImageObj(dokument));
  const FPDF_PAGEOBJECT bild = objekte[0].get();
  if (!jpegLaden(bild, a.bild->jpeg) && !pixelLaden(bild, *a.bild))
    throw ZustandFehler(tr("Bild ließ sich nicht ins PDF übernehmen"));
  // PDF draws an image in the unit square from its lower left corner, so the matrix needs that
  // corner and the two edges leaving it.
  const PdfPunkt ecke = a.inhaltPunkt(0, 1), rechts = a.inhaltPunkt(1, 1) - ecke, hoch = a.inhaltPunkt(0, 0) - ecke;
  FPDFImageObj_SetMatrix(bild, rechts.x, rechts.y, hoch.x, hoch.y, ecke.x, ecke.y);
  // Only the alpha matters here: an image has no fill colour, but the fill's opacity applies to
  // it.
  if (a.deckkraft < 1) fuellen(objekte, mitDeckkraft(0, a.deckkraft));
  mischen(objekte, a);
  objekteAnhaengen(dokument, annotation.get(), std::move(objekte));
  textSetzen(annotation.get(), "Contents", "Bild");
  return annotation;
}

}  // namespace ostrel

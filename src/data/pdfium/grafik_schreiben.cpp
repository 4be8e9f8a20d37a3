// Annotations that a content stream draws: shapes, lines, strokes and text markup.
#include "data/pdfium/erscheinungsbild.h"
#include "data/pdfium/schreiber.h"

namespace ostrel {
namespace {

// Clouds and polygons share the square subtype with rectangles. A kind without a case of its own
// falls to ink, and grafikSchreiben() then stores its points as strokes.
int subtyp(const Anmerkung& a) {
  switch (a.art) {
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::wolke:
    case AnmerkungsArt::vieleck:
      return FPDF_ANNOT_SQUARE;
    case AnmerkungsArt::ellipse:
      return FPDF_ANNOT_CIRCLE;
    case AnmerkungsArt::hervorheben:
      return FPDF_ANNOT_HIGHLIGHT;
    case AnmerkungsArt::unterstreichen:
      return a.gewellt ? FPDF_ANNOT_SQUIGGLY : FPDF_ANNOT_UNDERLINE;
    case AnmerkungsArt::durchstreichen:
    case AnmerkungsArt::ersetzen:
      return FPDF_ANNOT_STRIKEOUT;
    default:
      return FPDF_ANNOT_INK;
  }
}

// The corners as one reads the text: upper left, upper right, lower left, lower right.
void markierungspunkte(FPDF_ANNOTATION annotation, const PdfRechteck& r, int drehung) {
  // The outer loop goes from top to bottom, the inner one from left to right, so `werte` fills
  // with x, y pairs in the order of the fields of FS_QUADPOINTSF. Swapping the loops would
  // exchange the second and third corner.
  float werte[8], *ziel = werte;
  for (const int unten : {0, 1})
    for (const int rechts : {0, 1}) {
      const PdfPunkt p = rahmenPunkt(r, drehung, rechts, unten);
      *ziel++ = float(p.x);
      *ziel++ = float(p.y);
    }
  const FS_QUADPOINTSF ecken{werte[0], werte[1], werte[2], werte[3], werte[4], werte[5], werte[6], werte[7]};
  FPDFAnnot_AppendAttachmentPoints(annotation, &ecken);
}

void tintenstrich(FPDF_ANNOTATION annotation, const Linienzug& linie) {
  std::vector<FS_POINTF> punkte;
  for (const PdfPunkt& p : linie) punkte.push_back({float(p.x), float(p.y)});
  // An empty line adds no stroke, so the annotation keeps no entry for it.
  if (!punkte.empty()) FPDFAnnot_AddInkStroke(annotation, punkte.data(), punkte.size());
}

// A signature is several separate strokes. Other kinds are one stroke through their points,
// followed by one for each line ending.
void tinte(FPDF_ANNOTATION annotation, const Anmerkung& a) {
  if (a.art == AnmerkungsArt::unterschrift) {
    for (const Linienzug& strich : a.pdfStriche()) tintenstrich(annotation, strich);
    return;
  }
  tintenstrich(annotation, a.punkte);
  for (const Figur& ende : a.linienendenFormen()) tintenstrich(annotation, ende.punkte);
}

}  // namespace

AnmerkungsGriff grafikSchreiben(FPDF_PAGE seite, const Anmerkung& a) {
  const int typ = subtyp(a);
  AnmerkungsGriff annotation = anlegen(seite, typ);
  const FPDF_ANNOTATION griff = annotation.get();
  // Opacity travels in the top byte: alpha 0x80 with colour 0xFF112233 gives 0x80112233. The
  // colour's own top byte is masked off first, or the two would mix.
  const Farbe alpha = Farbe(alphaVon(a)) << 24;
  rechteckSetzen(griff, a.umriss());
  farbeSetzen(griff, (a.farbe & 0xFFFFFF) | alpha);
  if (fuellbar(a.art) && a.gefuellt)
    farbeSetzen(griff, (a.flaechenFarbe() & 0xFFFFFF) | alpha, FPDFANNOT_COLORTYPE_INTERIORCOLOR);
  if (const auto marke = linienMarke(a)) textSetzen(griff, "OstrelLinie", *marke);
  if (const auto marke = stilMarke(a)) textSetzen(griff, "OstrelStil", *marke);
  if (hatMischmodus(a.art)) textSetzen(griff, "OstrelMischen", pdfVon(a.mischmodus));
  if (!a.text.empty()) textSetzen(griff, "Contents", a.text);

  if (istMarkierung(a.art)) {
    for (const PdfRechteck& r : a.markierungsRechtecke()) markierungspunkte(griff, r, a.drehung);
    // Markup without a picture of its own ends here, with its corner points but neither border nor
    // appearance.
    if (!eigenesMarkierungsBild(a)) return annotation;
    if (a.hatBereichsRand()) FPDFAnnot_SetBorder(griff, 0, 0, float(a.breite));
  } else {
    FPDFAnnot_SetBorder(griff, 0, 0, float(a.breite));
    if (typ == FPDF_ANNOT_INK) tinte(griff, a);
  }
  // The picture has to come last, because FPDFAnnot_SetBorder removes an appearance stream that is
  // already there.
  erscheinungsbildSetzen(griff, a);
  return annotation;
}

}  // namespace ostrel

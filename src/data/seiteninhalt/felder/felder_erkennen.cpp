/*
 * Reads a PDF page through PDFium into a Feldspuren record of filled areas, pictures, line paths,
 * characters and existing widgets, then turns what felderVorschlagen proposes from it into form
 * fields. All traces are brought into the space of the page as it is seen, with origin and
 * rotation removed, so the proposals come in that space too and are turned back afterwards.
 * formularErkennen is the entry and does the PDFium work in one callback on the page; objects are
 * read until the record says it is full.
 */
#include "data/seiteninhalt/felder/felder_erkennen.h"

#include <algorithm>

#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/felder/feld_erkennung.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/textzeilen.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "engine/textlesung.h"

namespace ostrel {

namespace {

// ---------------------------------------------------------------- the drawing

using Farbleser = int (*)(FPDF_PAGEOBJECT, unsigned*, unsigned*, unsigned*, unsigned*);

// Unseen means alpha below 30, or all three channels above 234: 235/235/235 is gone, 235/235/200
// stays. A colour that cannot be read counts as visible, so no line is lost for it.
bool sichtbar(FPDF_PAGEOBJECT objekt, Farbleser lesen) {
  constexpr unsigned FAST_WEISS = 234, FAST_DURCHSICHTIG = 30;
  unsigned r = 0, g = 0, b = 0, a = 0;
  if (!lesen(objekt, &r, &g, &b, &a)) return true;
  return a >= FAST_DURCHSICHTIG && std::min({r, g, b}) <= FAST_WEISS;
}

// What can be read on it is written in black.
bool dunkel(FPDF_PAGEOBJECT pfad) {
  constexpr double KONTRAST = 128;
  unsigned r = 0, g = 0, b = 0, a = 0;
  // Weighted brightness: full red gives 76.5 and is dark, full green 150.45 and is not. Without a
  // readable, mostly opaque fill the ground is not dark.
  return FPDFPageObj_GetFillColor(pfad, &r, &g, &b, &a) && a > 127 && 0.3 * r + 0.59 * g + 0.11 * b < KONTRAST;
}

bool sichtbarGemalt(FPDF_PAGEOBJECT pfad) {
  int fuellung = 0, strich = 0;
  if (!FPDFPath_GetDrawMode(pfad, &fuellung, &strich)) return true;
  return (fuellung != FPDF_FILLMODE_NONE && sichtbar(pfad, FPDFPageObj_GetFillColor)) ||
         (strich && sichtbar(pfad, FPDFPageObj_GetStrokeColor));
}

// PDFium's bounds already include the object's own matrix, so callers pass the outer one alone.
// All four corners are mapped because a turn can make any of them the outermost.
PdfRechteck umriss(FPDF_PAGEOBJECT objekt, const PdfMatrix& aussen) {
  float l = 0, u = 0, r = 0, o = 0;
  if (!FPDFPageObj_GetBounds(objekt, &l, &u, &r, &o)) return {};
  return PdfRechteck::ausPunkten(
      Linienzug{aussen.punkt(l, u), aussen.punkt(r, u), aussen.punkt(r, o), aussen.punkt(l, o)});
}

void grundLesen(FPDF_PAGEOBJECT pfad, const PdfMatrix& aussen, Feldspuren& spuren) {
  constexpr double KLEINSTER = 8;
  int fuellung = 0, strich = 0;
  if (!FPDFPath_GetDrawMode(pfad, &fuellung, &strich) || fuellung == FPDF_FILLMODE_NONE) return;
  const PdfRechteck r = umriss(pfad, aussen);
  // Rules drawn as thin filled boxes are no ground. White fills are kept here, as not dark, though
  // pfadLesen skips them.
  if (r.breite() >= KLEINSTER && r.hoehe() >= KLEINSTER) spuren.gruende.push_back({r, dunkel(pfad)});
}

// A move ends the subpath before it, and the last one is filed after the loop. pfadEinordnen
// therefore also gets an empty path at the first move.
void pfadLesen(FPDF_PAGEOBJECT pfad, const PdfMatrix& matrix, Feldspuren& spuren) {
  if (!sichtbarGemalt(pfad)) return;
  Linienzug zug;
  for (int i = 0, n = FPDFPath_CountSegments(pfad); i < n && !spuren.voll(); ++i) {
    const FPDF_PATHSEGMENT segment = FPDFPath_GetPathSegment(pfad, i);
    if (FPDFPathSegment_GetType(segment) == FPDF_SEGMENT_MOVETO) {
      spuren.pfadEinordnen(zug);
      zug.clear();
    }
    float x = 0, y = 0;
    FPDFPathSegment_GetPoint(segment, &x, &y);
    zug.push_back(matrix.punkt(x, y));
    // Closing repeats the start point, so the last side of a box is there too.
    if (FPDFPathSegment_GetClose(segment)) zug.push_back(PdfPunkt(zug.front()));
  }
  spuren.pfadEinordnen(zug);
}

void objektLesen(FPDF_PAGEOBJECT objekt, const PdfMatrix& aussen, Feldspuren& spuren, int tiefe = 0) {
  constexpr int TIEFSTE = 40;
  const PdfMatrix matrix = matrixVon(objekt).dann(aussen);
  const int typ = FPDFPageObj_GetType(objekt);
  if (typ == FPDF_PAGEOBJ_PATH) {
    grundLesen(objekt, aussen, spuren);
    return pfadLesen(objekt, matrix, spuren);
  }
  if (typ == FPDF_PAGEOBJ_IMAGE || typ == FPDF_PAGEOBJ_SHADING) spuren.bilder.push_back(umriss(objekt, aussen));
  // Nested forms are opened at depths 0 to 40, which bounds the recursion.
  if (typ != FPDF_PAGEOBJ_FORM || tiefe > TIEFSTE) return;
  for (int i = 0, n = FPDFFormObj_CountObjects(objekt); i < n && !spuren.voll(); ++i)
    objektLesen(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), matrix, spuren, tiefe + 1);
}

// ---------------------------------------------------------------- characters

// Check boxes are often letters of a font that shows symbols in their place.
bool istSymbolkaestchen(FPDF_TEXTPAGE text, int i, char32_t code) {
  const unsigned byte = code & 0xFF;
  // Symbol fonts give their byte plainly or shifted to F000 to F0FF: 0xF06F has the low byte 111
  // and passes. The font name is read for these few candidates only.
  if ((code >= 0x100 && (code < 0xF000 || code > 0xF0FF)) || (byte != 168 && (byte < 111 || byte > 113))) return false;
  const std::string schrift = kleinAscii(schmalLesen(
      [&](char* puffer, unsigned long bytes) { return FPDFText_GetFontInfo(text, i, puffer, bytes, nullptr); }));
  if (schrift.find("wingding") != schrift.npos) return byte != 112;
  return (schrift.find("zapf") != schrift.npos || schrift.find("dingbat") != schrift.npos) && byte != 168;
}

void zeichenLesen(FPDF_PAGE seite, const PdfMatrix& lage, Feldspuren& spuren) {
  const Objekttexte texte(seite, Objekttexte::Lesart::lesbar);
  const FPDF_TEXTPAGE text = texte.seite();
  for (int i = 0, n = FPDFText_CountChars(text); i < n; ++i) {
    double links = 0, rechts = 0, unten = 0, oben = 0;
    const std::optional<char32_t> code = texte.gelesen(i);
    if (!code || !FPDFText_GetCharBox(text, i, &links, &rechts, &unten, &oben)) continue;
    // PDFium gives left, right, bottom, top; the rectangle wants left, bottom, right, top.
    spuren.zeichen.push_back(
        {istSymbolkaestchen(text, i, *code) ? U'☐' : *code, lage.rahmen({links, unten, rechts, oben})});
  }
}

void felderLesen(FPDF_PAGE seite, const PdfMatrix& lage, Feldspuren& spuren) {
  for (int i = 0, n = FPDFPage_GetAnnotCount(seite); i < n; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    if (a && FPDFAnnot_GetSubtype(a.get()) == FPDF_ANNOT_WIDGET)
      spuren.felder.push_back(lage.rahmen(rechteckLesen(a.get(), {})));
  }
}

// From the page's own space to how it is seen, turned clockwise by quarters.
PdfMatrix sicht(int viertel, double breite, double hoehe) {
  // One quarter takes (x, y) to (y, breite - x), so the lower left corner becomes the upper left
  // one. The shifts keep the page at the origin.
  switch (viertel) {
    case 1:
      return {0, -1, 1, 0, 0, breite};
    case 2:
      return {-1, 0, 0, -1, breite, hoehe};
    case 3:
      return {0, 1, -1, 0, hoehe, 0};
    default:
      return {};
  }
}

std::vector<Feldvorschlag> erkennen(FPDF_PAGE seite, int drehung, bool auchBelegte) {
  Feldspuren spuren;
  const PdfPunkt ursprung = seitenUrsprung(seite);
  FS_RECTF box;
  if (!FPDF_GetPageBoundingBox(seite, &box)) return {};
  spuren.breite = box.right - box.left;
  spuren.hoehe = box.top - box.bottom;
  const PdfMatrix gedreht = sicht(drehung, spuren.breite, spuren.hoehe);
  const PdfMatrix lage = PdfMatrix::verschiebung(-ursprung.x, -ursprung.y).dann(gedreht);
  // Swapped after the matrix is built, which needs the unturned measures.
  if (drehung % 2) std::swap(spuren.breite, spuren.hoehe);
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n && !spuren.voll(); ++i)
    objektLesen(FPDFPage_GetObject(seite, i), lage, spuren);
  zeichenLesen(seite, lage, spuren);
  if (!auchBelegte) felderLesen(seite, lage, spuren);
  std::vector<Feldvorschlag> aus = felderVorschlagen(spuren);
  // Only the turn is undone, not the shift, so results count from the page's own origin.
  for (Feldvorschlag& v : aus) v.rechteck = gedreht.umkehrung()->rahmen(v.rechteck);
  return aus;
}

}  // namespace

Aufgabe<std::vector<FormFeldPtr>> formularErkennen(PdfPagePtr seite, bool auchBelegte) {
  std::vector<FormFeldPtr> felder;
  // Read before the page is moved into the search below.
  const int drehung = int(seite->rotation());
  const auto suche = [drehung, auchBelegte](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
    if (Buchstabenleser::zuVielText(*nutzung.native, index)) return std::vector<Feldvorschlag>();
    ungeseheneEntfernen(s, nutzung, index);  // a hidden solution names no field
    return erkennen(s, drehung, auchBelegte);
  };
  for (Feldvorschlag& v : co_await aufSeiteMitDokument(std::move(seite), suche)) {
    FeldDaten daten{.name = std::move(v.name), .typ = v.typ, .rechteck = v.rechteck};
    if (v.typ == FeldTyp::kontrollkaestchen) daten.wert = "Off";
    daten.kamm = v.zellen > 0;
    daten.maxLaenge = v.zellen;
    constexpr double DREI_ZEILEN = 36;
    // The rectangle is in unturned page space, where a quarter turn makes its width the height one
    // sees. 56 points make several lines, 28 do not.
    const double hoehe = drehung % 2 ? v.rechteck.breite() : v.rechteck.hoehe();
    daten.mehrzeilig = v.typ == FeldTyp::text && hoehe >= DREI_ZEILEN && !daten.kamm;
    felder.push_back(neuesFeld(std::move(daten)));
  }
  co_return felder;
}

Aufgabe<bool> hatSignaturfeld(std::shared_ptr<PdfDocument> dokument) {
  // PDFium reports failure as a negative count, which is a no here as well.
  co_return co_await dokument->useNativeDocumentHandle([](FPDF_DOCUMENT d) { return FPDF_GetSignatureCount(d) > 0; });
}

}  // namespace ostrel

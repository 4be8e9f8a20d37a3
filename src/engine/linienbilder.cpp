#include "engine/linienbilder.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "engine/pdfium_griffe.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

using Punkte = std::vector<FS_POINTF>;
constexpr unsigned long MEISTE = 100'000;

Punkte punkteVon(FPDF_ANNOTATION a) {
  FS_POINTF anfang, ende;
  if (FPDFAnnot_GetLine(a, &anfang, &ende)) return {anfang, ende};
  Punkte punkte(std::min(FPDFAnnot_GetVertices(a, nullptr, 0), MEISTE));
  FPDFAnnot_GetVertices(a, punkte.data(), punkte.size());
  return punkte;
}

// "0.5 0 0 RG "
std::string farbe(FPDF_ANNOTATION a, int welche, const char* befehl) {
  unsigned f[4]{};
  FPDFAnnot_GetColor(a, welche, &f[0], &f[1], &f[2], &f[3]);
  std::string aus;
  for (int i = 0; i < 3; ++i) aus += zahlText(f[i] / 255.0, 3) + " ";
  return aus + befehl + " ";
}

// Empty when there is none.
std::string flaechenfarbe(FPDF_ANNOTATION a) {
  const std::string aus = FPDFAnnot_HasKey(a, "IC") ? farbe(a, 1, "rg") : "";
  // PDFium also calls it black when the file says "none", and a black ground would hide the page.
  return aus == "0 0 0 rg " ? "" : aus;
}

float strichbreite(FPDF_ANNOTATION a) {
  float rx, ry, breite = 1;
  return FPDFAnnot_GetBorder(a, &rx, &ry, &breite) ? breite : 1;
}

// Pictures are cut off at the rectangle, and files draw it close around the points.
void raumSchaffen(FPDF_ANNOTATION a, const Punkte& punkte, float rand) {
  FS_RECTF r;
  if (punkte.empty() || !FPDFAnnot_GetRect(a, &r)) return;
  for (const FS_POINTF& p : punkte) {
    r.left = std::min(r.left, p.x - rand);
    r.right = std::max(r.right, p.x + rand);
    r.bottom = std::min(r.bottom, p.y - rand);
    r.top = std::max(r.top, p.y + rand);
  }
  FPDFAnnot_SetRect(a, &r);
}

std::string weg(const Punkte& punkte) {
  std::string aus;
  const char* befehl = " m ";
  for (const FS_POINTF& p : punkte) {
    aus += zahlText(p.x, 3) + " " + zahlText(p.y, 3) + befehl;
    befehl = " l ";
  }
  return aus;
}

void malen(FPDF_ANNOTATION a, const std::string& inhalt) {
  const std::string deckkraft = FPDFAnnot_HasKey(a, "CA") ? "/GS gs " : "";  // PDFium adds this state only then
  FPDFAnnot_SetAP(a, 0, zuUtf16(deckkraft + inhalt).c_str());
}

void linieMalen(FPDF_ANNOTATION a, bool geschlossen) {
  const Punkte punkte = punkteVon(a);
  const std::string flaeche = geschlossen ? flaechenfarbe(a) : "";
  const float breite = strichbreite(a);
  if (punkte.size() < 2) return;
  raumSchaffen(a, punkte, breite);
  const char* befehl = flaeche.empty() ? "S" : breite > 0 ? "B" : "f";  // a line of no width is as thin as can be
  malen(a, farbe(a, 0, "RG") + flaeche + zahlText(breite, 3) + " w 1 j " + weg(punkte) + (geschlossen ? "h " : "") +
               befehl);
}

// PDFium draws these itself.
void freihandRaumSchaffen(FPDF_ANNOTATION a) {
  for (unsigned long i = 0, n = std::min(FPDFAnnot_GetInkListCount(a), MEISTE); i < n; ++i) {
    Punkte strich(std::min(FPDFAnnot_GetInkListPath(a, i, nullptr, 0), MEISTE));
    FPDFAnnot_GetInkListPath(a, i, strich.data(), strich.size());
    raumSchaffen(a, strich, strichbreite(a));
  }
}

// ---------------------------------------------------------------- marked text

// One marked line, from where its text begins to where it ends.
struct Zeile {
  FS_POINTF untenAnfang, untenEnde, obenAnfang, obenEnde;
};

// Most programs name the corners line by line from the upper left, some go around as the standard says.
Zeile zeile(const FS_QUADPOINTSF& q) {
  const FS_POINTF a{q.x1, q.y1}, b{q.x2, q.y2};
  FS_POINTF c{q.x3, q.y3}, d{q.x4, q.y4};
  const float dx = b.x - a.x, dy = b.y - a.y;
  if (dx * (d.x - c.x) + dy * (d.y - c.y) < 0) std::swap(c, d);
  const bool obenZuerst = dx * (a.y - c.y) - dy * (a.x - c.x) >= 0;
  return obenZuerst ? Zeile{c, d, a, b} : Zeile{a, b, c, d};
}

FS_POINTF zwischen(FS_POINTF a, FS_POINTF b, float t) { return {a.x + (b.x - a.x) * t, a.y + (b.y - a.y) * t}; }

Punkte wellen(const Zeile& z) {
  constexpr float schritt = 2;
  constexpr int meiste = 5000;
  const float laenge = std::hypot(z.untenEnde.x - z.untenAnfang.x, z.untenEnde.y - z.untenAnfang.y),
              hoehe = std::hypot(z.obenAnfang.x - z.untenAnfang.x, z.obenAnfang.y - z.untenAnfang.y);
  const int anzahl = std::isfinite(laenge) ? int(std::clamp(laenge / schritt, 1.0F, float(meiste))) : 1;
  Punkte aus;
  for (int i = 0; i <= anzahl; ++i) {
    const float t = float(i) / float(anzahl), auf = i % 2 ? std::min(schritt / std::max(hoehe, schritt), 0.5F) : 0;
    aus.push_back(zwischen(zwischen(z.untenAnfang, z.untenEnde, t), zwischen(z.obenAnfang, z.obenEnde, t), auf));
  }
  return aus;
}

// PDFium takes the second and the third corner of each line for the upper right and the lower left one, and every line
// for a level one. Highlights only need these corners right; the others are drawn here where the text stands upright.
void markierungRichten(FPDF_ANNOTATION a, int art) {
  const size_t anzahl = std::min<size_t>(FPDFAnnot_CountAttachmentPoints(a), MEISTE);
  std::string linien;
  Punkte alle;
  bool schief = false;
  for (size_t i = 0; i < anzahl; ++i) {
    FS_QUADPOINTSF q;
    if (!FPDFAnnot_GetAttachmentPoints(a, i, &q)) continue;
    const auto [links, rechts] = std::minmax({q.x1, q.x2, q.x3, q.x4});
    const auto [unten, oben] = std::minmax({q.y1, q.y2, q.y3, q.y4});
    const Zeile z = zeile(q);
    schief = schief || std::abs(z.untenEnde.y - z.untenAnfang.y) > std::abs(z.untenEnde.x - z.untenAnfang.x) / 100 ||
             z.untenEnde.x < z.untenAnfang.x;
    const Punkte linie = art == FPDF_ANNOT_STRIKEOUT  ? Punkte{zwischen(z.untenAnfang, z.obenAnfang, 0.5F),
                                                              zwischen(z.untenEnde, z.obenEnde, 0.5F)}
                         : art == FPDF_ANNOT_SQUIGGLY ? wellen(z)
                                                      : Punkte{z.untenAnfang, z.untenEnde};
    linien += weg(linie) + "S ";
    alle.insert(alle.end(), {{links, unten}, {rechts, oben}});
    if (q.x2 == rechts && q.y2 == oben && q.x3 == links && q.y3 == unten) continue;
    const FS_QUADPOINTSF gerade{links, oben, rechts, oben, links, unten, rechts, unten};
    FPDFAnnot_SetAttachmentPoints(a, i, &gerade);
  }
  if (alle.empty()) return;
  // Some files name a rectangle that lies elsewhere, over which the mark would be stretched.
  const FS_RECTF erster{alle[0].x, alle[1].y, alle[1].x, alle[0].y};
  FPDFAnnot_SetRect(a, &erster);
  raumSchaffen(a, alle, 1);
  if (schief && art != FPDF_ANNOT_HIGHLIGHT) malen(a, farbe(a, 0, "RG") + "1 w " + linien);
}

}  // namespace

void linienbilderErgaenzen(FPDF_PAGE seite) {
  for (int i = 0, n = FPDFPage_GetAnnotCount(seite); i < n; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    if (!a || FPDFAnnot_HasKey(a.get(), "AP")) continue;
    switch (const int art = FPDFAnnot_GetSubtype(a.get())) {
      case FPDF_ANNOT_LINE:
      case FPDF_ANNOT_POLYGON:
      case FPDF_ANNOT_POLYLINE:
        linieMalen(a.get(), art == FPDF_ANNOT_POLYGON);
        break;
      case FPDF_ANNOT_INK:
        freihandRaumSchaffen(a.get());
        break;
      case FPDF_ANNOT_HIGHLIGHT:
      case FPDF_ANNOT_UNDERLINE:
      case FPDF_ANNOT_SQUIGGLY:
      case FPDF_ANNOT_STRIKEOUT:
        markierungRichten(a.get(), art);
        break;
    }
  }
}

}  // namespace ostrel

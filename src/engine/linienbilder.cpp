#include "engine/linienbilder.h"

#include <string>
#include <vector>

#include "engine/griffe.h"
#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

std::vector<FS_POINTF> punkteVon(FPDF_ANNOTATION a) {
  constexpr unsigned long MEISTE = 100'000;
  FS_POINTF anfang, ende;
  if (FPDFAnnot_GetLine(a, &anfang, &ende)) return {anfang, ende};
  std::vector<FS_POINTF> punkte(std::min(FPDFAnnot_GetVertices(a, nullptr, 0), MEISTE));
  FPDFAnnot_GetVertices(a, punkte.data(), punkte.size());
  return punkte;
}

// "0.5 0 0 RG "; empty when the annotation has no such colour.
std::string farbe(FPDF_ANNOTATION a, const char* schluessel, int welche, const char* befehl) {
  unsigned f[4];
  if (!FPDFAnnot_HasKey(a, schluessel) || !FPDFAnnot_GetColor(a, welche, &f[0], &f[1], &f[2], &f[3])) return {};
  // PDFium also calls it black when the file says "none", and a black ground would hide the page.
  if (welche == 1 && f[0] + f[1] + f[2] == 0) return {};
  std::string aus;
  for (int i = 0; i < 3; ++i) aus += zahlText(f[i] / 255.0, 3) + " ";
  return aus + befehl + " ";
}

std::string bild(FPDF_ANNOTATION a, bool geschlossen) {
  const std::vector<FS_POINTF> punkte = punkteVon(a);
  const std::string linie = farbe(a, "C", 0, "RG"), flaeche = geschlossen ? farbe(a, "IC", 1, "rg") : "";
  if (punkte.size() < 2 || (linie.empty() && flaeche.empty())) return {};
  float rx, ry, breite = 1;
  if (!FPDFAnnot_GetBorder(a, &rx, &ry, &breite)) breite = 1;
  std::string aus = linie + flaeche + zahlText(breite, 3) + " w 1 j ";
  const char* befehl = " m ";
  for (const FS_POINTF& p : punkte) {
    aus += zahlText(p.x, 3) + " " + zahlText(p.y, 3) + befehl;
    befehl = " l ";
  }
  const bool strich = !linie.empty() && breite > 0;
  return aus + (geschlossen ? "h " : "") + (flaeche.empty() ? (strich ? "S" : "n") : (strich ? "B" : "f"));
}

}  // namespace

void linienbilderErgaenzen(FPDF_PAGE seite) {
  for (int i = 0, n = FPDFPage_GetAnnotCount(seite); i < n; ++i) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    const int art = a ? FPDFAnnot_GetSubtype(a.get()) : 0;
    if (art != FPDF_ANNOT_LINE && art != FPDF_ANNOT_POLYGON && art != FPDF_ANNOT_POLYLINE) continue;
    if (FPDFAnnot_HasKey(a.get(), "AP")) continue;
    if (const std::string inhalt = bild(a.get(), art == FPDF_ANNOT_POLYGON); !inhalt.empty())
      FPDFAnnot_SetAP(a.get(), 0, zuUtf16(inhalt).c_str());
  }
}

}  // namespace ostrel

/*
 * Finds texts that a large picture hides, by painting the page with and without them and comparing
 * the pixels where each one lies. Ansicht holds one size for both paintings, so that their rows
 * can be compared directly. Apart from that, it tells texts in the invisible render mode, except
 * those that carry a certain mark.
 */
#include "data/seiteninhalt/text/verdeckt.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <vector>

#include "data/pdfium/schrift_satz.h"
#include "engine/pdfium_griffe.h"
#include "grund/geometrie.h"
#include "grund/text.h"

namespace ostrel {
namespace {

std::optional<PdfRechteck> grenzen(FPDF_PAGEOBJECT objekt) {
  float links = 0, unten = 0, rechts = 0, oben = 0;
  if (!FPDFPageObj_GetBounds(objekt, &links, &unten, &rechts, &oben)) return {};
  return PdfRechteck{links, unten, rechts, oben};
}

struct Ansicht {
  static constexpr int LAENGE = 1000;

  explicit Ansicht(FPDF_PAGE seite) : _seite(seite) {
    const double breite = FPDF_GetPageWidthF(seite), hoehe = FPDF_GetPageHeightF(seite);
    // The longer side gets 1000 pixels: a page of 250 by 500 is painted as 500 by 1000. The 1.0
    // keeps an empty page from dividing by zero.
    const double mass = LAENGE / std::max({breite, hoehe, 1.0});
    _breite = std::max(1, int(breite * mass));
    _hoehe = std::max(1, int(hoehe * mass));
  }
  BildGriff malen() const {
    BildGriff bild(FPDFBitmap_Create(_breite, _hoehe, 0));
    if (!bild) return bild;
    FPDFBitmap_FillRect(bild.get(), 0, 0, _breite, _hoehe, 0xFFFFFFFF);
    FPDF_RenderPageBitmap(bild.get(), _seite, 0, 0, _breite, _hoehe, 0, 0);
    return bild;
  }
  bool gleich(FPDF_BITMAP a, FPDF_BITMAP b, const PdfRechteck& r) const {
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    FPDF_PageToDevice(_seite, 0, 0, _breite, _hoehe, 0, r.links, r.unten, &x1, &y1);
    FPDF_PageToDevice(_seite, 0, 0, _breite, _hoehe, 0, r.rechts, r.oben, &x2, &y2);
    // Corners can swap on the way to pixels, as y runs downwards there. One pixel more on each
    // side takes in soft edges: 10 to 20 becomes 9 to 21, with 22 as the end. A rectangle beside
    // the page leaves nothing to compare and counts as equal.
    const int von = std::clamp(std::min(x1, x2) - 1, 0, _breite), bis = std::clamp(std::max(x1, x2) + 2, von, _breite);
    const auto zeile = [](FPDF_BITMAP bild, int y) {
      return static_cast<const uint32_t*>(FPDFBitmap_GetBuffer(bild)) +
             size_t(y) * size_t(FPDFBitmap_GetStride(bild)) / 4;
    };
    for (int y = std::max(0, std::min(y1, y2) - 1); y < std::min(_hoehe, std::max(y1, y2) + 2); ++y)
      if (!std::equal(zeile(a, y) + von, zeile(a, y) + bis, zeile(b, y) + von)) return false;
    return true;
  }

 private:
  FPDF_PAGE _seite;
  int _breite = 1;
  int _hoehe = 1;
};

}  // namespace

bool hatMarke(FPDF_PAGEOBJECT objekt, std::string_view name) {
  for (int i = 0, n = FPDFPageObj_CountMarks(objekt); i < n; ++i) {
    const FPDF_PAGEOBJECTMARK marke = FPDFPageObj_GetMark(objekt, static_cast<unsigned long>(i));
    // Room for 15 characters and the closing zero; PDFium wants the size in bytes.
    std::array<char16_t, 16> da{};
    unsigned long bytes = 0;
    if (FPDFPageObjMark_GetName(marke, da.data(), sizeof da, &bytes) && zuUtf8(da.data()) == name) return true;
  }
  return false;
}

bool unsichtbarerText(FPDF_PAGEOBJECT text) {
  return FPDFTextObj_GetTextRenderMode(text) == FPDF_TEXTRENDERMODE_INVISIBLE && !hatMarke(text, GEMALTE_WORTE);
}

// Pictures can have holes: only the page with and without the texts tells what is seen.
std::unordered_set<FPDF_PAGEOBJECT> verdeckteTexte(FPDF_PAGE seite) {
  constexpr double SCAN = 0.5;  // of the page
  const double flaeche = double(FPDF_GetPageWidthF(seite)) * FPDF_GetPageHeightF(seite);
  int bild = FPDFPage_CountObjects(seite) - 1;
  std::optional<PdfRechteck> scan;
  // From the topmost object down to the first picture that covers more than half of the page.
  // Without one, `bild` ends at -1, no text is collected and nothing is painted.
  for (; bild >= 0; --bild) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, bild);
    if (FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_IMAGE) continue;
    scan = grenzen(o);
    if (scan && scan->breite() * scan->hoehe() > SCAN * flaeche) break;
  }
  std::unordered_set<FPDF_PAGEOBJECT> aus;
  for (int i = 0; i < bild; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    // Invisible texts would change no pixel and so pass for covered ones.
    if (FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_TEXT &&
        FPDFTextObj_GetTextRenderMode(o) != FPDF_TEXTRENDERMODE_INVISIBLE)
      aus.insert(o);
  }
  if (aus.empty()) return aus;
  const Ansicht ansicht(seite);
  const BildGriff mit = ansicht.malen();
  for (const FPDF_PAGEOBJECT o : aus) FPDFPageObj_SetIsActive(o, false);
  const BildGriff ohne = ansicht.malen();
  // Before any return, so that the page is left with its texts active again.
  for (const FPDF_PAGEOBJECT o : aus) FPDFPageObj_SetIsActive(o, true);
  if (!mit || !ohne) return {};
  // In doubt a text counts as seen: when it has no usable bounds, or when a neighbour that was
  // switched off with it changes a pixel in its box.
  std::erase_if(aus, [&](FPDF_PAGEOBJECT o) {
    const auto r = grenzen(o);
    return !r || !std::isfinite(r->breite() + r->hoehe()) || !ansicht.gleich(mit.get(), ohne.get(), *r);
  });
  return aus;
}

}  // namespace ostrel

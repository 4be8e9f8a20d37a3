/*
 * Paints the drawing aids: grid, rulers, guide lines and the snap mark. Grid, rulers and guides
 * are measured in millimetres from the upper left corner of the page as shown, and `pixelProMm`
 * turns these into pixels. `RasterEbene` paints grid and rulers if they are switched on, then the
 * page's guide lines over them.
 */
#include "widgets/anmerkungsebene/raster.h"

#include <cairo.h>

#include <algorithm>
#include <numbers>

#include "engine/seiteneinheit.h"
#include "oberflaeche/thema.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr uint32_t SCHRIFT = 0xFF12304A;

void linie(cairo_t* c, Punkt a, Punkt b) {
  cairo_move_to(c, a.x, a.y);
  cairo_line_to(c, b.x, b.y);
}

void gitterMalen(cairo_t* c, const SeitenAnsicht& s, double mm) {
  const double b = s.rechteck.b, h = s.rechteck.h;
  const int abstand = rasterAbstandMm(s);
  // A stroke has one colour and width, so the faint lines are drawn first and those at every 50 mm
  // in a second pass over them. With a spacing of 50 the first pass finds nothing.
  for (const bool stark : {false, true}) {
    for (int n = abstand; n * mm < std::max(b, h); n += abstand) {
      if ((n % 50 == 0) != stark) continue;
      if (n * mm < b) linie(c, {n * mm, 0}, {n * mm, h});
      if (n * mm < h) linie(c, {0, n * mm}, {b, n * mm});
    }
    nehmen(c, stark ? 0x551565C0 : 0x241565C0);
    cairo_set_line_width(c, stark ? 1 : 0.6);
    cairo_stroke(c);
  }
}

void linealeMalen(cairo_t* c, const SeitenAnsicht& s, double mm) {
  const double b = s.rechteck.b, h = s.rechteck.h;
  nehmen(c, 0xD9FFFFFF);
  cairo_rectangle(c, 0, 0, b, LINEAL);
  // Begins below the upper ruler: the white is translucent and would show twice as dense where the
  // two overlap.
  cairo_rectangle(c, 0, LINEAL, LINEAL, h - LINEAL);
  cairo_fill(c);
  // The finest step that leaves at least 3 pixels between marks: at 1 pixel per mm these are 5 mm,
  // at 0.5 they are 10.
  const int schritt = mm >= 3 ? 1 : 5 * mm >= 3 ? 5 : 10;
  for (int n = 0; n * mm < std::max(b, h); n += schritt) {
    const double ort = n * mm, lang = n % 10 == 0 ? 8 : n % 5 == 0 ? 5 : 3;
    if (ort < b) linie(c, {ort, LINEAL}, {ort, LINEAL - lang});
    if (ort < h) linie(c, {LINEAL, ort}, {LINEAL - lang, ort});
  }
  nehmen(c, SCHRIFT);
  cairo_set_line_width(c, 0.8);
  cairo_stroke(c);
  for (int n = 10; n * mm < std::max(b, h); n += 10) {
    // The numbers are centimetres. Where these lie less than 14 pixels apart, only every fifth is
    // written.
    if (10 * mm < 14 && n % 50 != 0) continue;
    const std::string text = std::to_string(n / 10);
    if (n * mm < b) textMalen(c, {n * mm + 2, 0}, text, {}, 9, SCHRIFT);
    if (n * mm < h) textMalen(c, {1, n * mm + 1}, text, {}, 9, SCHRIFT);
  }
}

void rasterMalen(cairo_t* c, const SeitenAnsicht& s) {
  const double mm = pixelProMm(s);
  // Must stay ahead of the painting: with 0 pixels per mm the loops would never reach the page's
  // end. Written this way it catches NaN as well.
  if (!(mm > 0)) return;
  gitterMalen(c, s, mm);
  linealeMalen(c, s, mm);
}

}  // namespace

double pixelProMm(const SeitenAnsicht& s) { return s.faktor * PUNKTE_JE_MM / punkteJeEinheit(s.seite); }
int rasterAbstandMm(const SeitenAnsicht& s) { return 10 * pixelProMm(s) >= 4 ? 10 : 50; }

const std::vector<Hilfslinie>& hilfslinienAuf(const EditorKontext& e, int seite) {
  // Static, because a reference is returned and must outlive the call.
  static const std::vector<Hilfslinie> keine;
  if (e.ansicht.hilfslinienAus || seite < 0 || seite >= e.bearbeitung->seitenzahl()) return keine;
  // Looked up by the page's `kennung` rather than its index, which is checked above before it is
  // used.
  const auto it = e.ansicht.hilfslinien.find(e.eintrag(seite)->kennung);
  return it == e.ansicht.hilfslinien.end() ? keine : it->second;
}

void hilfslinieMalen(cairo_t* c, const SeitenAnsicht& s, const Hilfslinie& h, bool gezogen) {
  const double ort = h.mm * pixelProMm(s);
  // A guide line beyond this page's edge, as on a smaller page, is not drawn.
  if (ort < 0 || ort > (h.waagrecht ? s.rechteck.h : s.rechteck.b)) return;
  cairo_new_path(c);
  h.waagrecht ? linie(c, {0, ort}, {s.rechteck.b, ort}) : linie(c, {ort, 0}, {ort, s.rechteck.h});
  nehmen(c, gezogen ? 0xFFE91E63 : 0xFF00A0E0);
  cairo_set_line_width(c, gezogen ? 1.5 : 1);
  cairo_stroke(c);
}

void fangMarkeMalen(cairo_t* c, const Fang& f) {
  constexpr double r = 6;
  const double x = f.ort.x, y = f.ort.y;
  const auto vieleck = [&](std::initializer_list<Punkt> ecken) {
    // After `cairo_new_path` the first call has no current point and only sets the start.
    for (const Punkt& p : ecken) cairo_line_to(c, x + p.x, y + p.y);
    cairo_close_path(c);
  };
  cairo_new_path(c);
  // Each case leaves a path behind, which the common stroke at the end draws.
  switch (f.art) {
    case FangArt::endpunkt:
      cairo_rectangle(c, x - r, y - r, 2 * r, 2 * r);
      break;
    case FangArt::mittelpunkt:
      vieleck({{0, -r}, {r, 0.8 * r}, {-r, 0.8 * r}});
      break;
    case FangArt::kante:
      vieleck({{-r, 0}, {0, -r}, {r, 0}, {0, r}});
      break;
    case FangArt::zentriert:
      nehmen(c, 0xFF2962FF);
      cairo_arc(c, x, y, 1.5, 0, 2 * std::numbers::pi);
      // Filling clears the path, so the dot is finished before the ring is laid out for the
      // stroke.
      cairo_fill(c);
      cairo_arc(c, x, y, r, 0, 2 * std::numbers::pi);
      break;
    case FangArt::schnittpunkt:
      linie(c, {x - r, y - r}, {x + r, y + r});
      linie(c, {x - r, y + r}, {x + r, y - r});
      break;
    case FangArt::hilfslinie:
    case FangArt::gitter:
      linie(c, {x - r, y}, {x + r, y});
      linie(c, {x, y - r}, {x, y + r});
      break;
  }
  nehmen(c, 0xFF2962FF);
  cairo_set_line_width(c, 1.6);
  cairo_stroke(c);
}

void RasterEbene::malen(cairo_t* c, const SeitenAnsicht& s) {
  if (_e->ansicht.raster) rasterMalen(c, s);
  for (const Hilfslinie& h : hilfslinienAuf(*_e, s.index)) hilfslinieMalen(c, s, h);
}

}  // namespace ostrel

// Painted, so that it is sharp at every scale and readable on light and dark.
#include <cairo.h>

#include "oberflaeche/thema.h"
#include "ui/logo.h"

namespace ostrel {
namespace {

constexpr double BREITE = 360, HOEHE = 96;

// A sheet with a folded corner and a ring on it, on a dark tile.
void zeichenMalen(cairo_t* c) {
  abgerundet(c, 4, 4, 88, 88, 20);
  nehmen(c, 0xff12304a);
  cairo_fill(c);
  cairo_move_to(c, 28, 18);
  cairo_line_to(c, 56, 18);
  cairo_line_to(c, 70, 32);
  cairo_line_to(c, 70, 78);
  cairo_line_to(c, 28, 78);
  cairo_close_path(c);
  nehmen(c, 0xfff4fafd);
  cairo_fill(c);
  cairo_move_to(c, 56, 18);
  cairo_line_to(c, 56, 32);
  cairo_line_to(c, 70, 32);
  cairo_close_path(c);
  nehmen(c, 0xff8fcbe4);
  cairo_fill(c);
  cairo_arc(c, 49, 54, 12, 0, 6.283185307179586);
  cairo_set_line_width(c, 7);
  nehmen(c, 0xff1aa3d6);
  cairo_stroke(c);
}

void malen(cairo_t* c, double b, double h) {
  const double f = std::min(b / BREITE, h / HOEHE);
  cairo_translate(c, (b - BREITE * f) / 2, (h - HOEHE * f) / 2);
  cairo_scale(c, f, f);
  zeichenMalen(c);
  cairo_set_font_size(c, 52);
  cairo_select_font_face(c, "sans-serif", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_BOLD);
  cairo_move_to(c, 108, 66);
  Thema::nehmen(c, Farbrolle::primaer);
  cairo_show_text(c, "Ostrel");
  cairo_select_font_face(c, "sans-serif", CAIRO_FONT_SLANT_NORMAL, CAIRO_FONT_WEIGHT_NORMAL);
  cairo_set_font_size(c, 22);
  cairo_rel_move_to(c, 8, 0);
  nehmen(c, 0xff1aa3d6);
  cairo_show_text(c, "PDF");
}

}  // namespace

Knoten Logo() {
  return Malen(malen, size_t(Thema::stand()) + 1).groesse(360, 96).rolle(Rolle::bild).vorlesen("Ostrel PDF").mitte();
}

}  // namespace ostrel

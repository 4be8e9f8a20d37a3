// Colours to choose from: points and rows of points.
#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/steuer/steuer_innen.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

// Colours given as 0xAARRGGBB are drawn as swatches, named in words and offered for choice.
// Farbfelder makes a FarbPunkt for each colour, which wraps the drawing from Farbklecks in a
// button and takes its spoken text and tooltip from farbName. The name depends on hue, saturation
// and brightness from hsv and ignores alpha, while the drawing shows alpha over a chequered
// ground.
struct Hsv {
  double h = 0, s = 0, v = 0;  // degrees; 0 to 1
};

Hsv hsv(uint32_t farbe) {
  const double r = (farbe >> 16 & 255) / 255.0, g = (farbe >> 8 & 255) / 255.0, b = (farbe & 255) / 255.0;
  const double gross = std::max({r, g, b}), weite = gross - std::min({r, g, b});
  // Greys have no hue, and the divisions below would be by zero.
  if (weite == 0) return {0, 0, gross};
  // Counts in sixths of the circle from the strongest channel. For 0xFF1565C0 blue leads: 4 + (21
  // - 101) / 171 is about 3.53, or 212 degrees.
  double h = gross == r ? (g - b) / weite : gross == g ? 2 + (b - r) / weite : 4 + (r - g) / weite;
  // A red with more blue than green comes out negative: 0xFFFF0080 gives about -0.5, then 5.5, or
  // 330 degrees.
  if (h < 0) h += 6;
  return {h * 60, weite / gross, gross};
}

// cairo_paint fills the whole clip, so the caller sets the clip first. Odd rows start one square
// further right, which makes the pattern alternate.
void karos(cairo_t* c, double b, double h) {
  nehmen(c, 0xFFFFFFFF);
  cairo_paint(c);
  nehmen(c, 0xFFC8CCD0);
  for (int y = 0; y * 5 < h; y++)
    for (int x = y % 2; x * 5 < b; x += 2) cairo_rectangle(c, x * 5, y * 5, 5, 5);
  cairo_fill(c);
}

}  // namespace

Knoten Farbklecks(uint32_t farbe, int groesse, bool rund, bool gewaehlt) {
  return Malen(
             [=](cairo_t* c, double b, double h) {
               const double strich = gewaehlt ? 3 : 1, r = rund ? b / 2 : 3;
               // The clip holds for the filling only; restoring drops it before the border is
               // drawn.
               cairo_save(c);
               abgerundet(c, 0, 0, b, h, r);
               cairo_clip(c);
               if (farbe >> 24 < 255) karos(c, b, h);
               nehmen(c, farbe);
               cairo_paint(c);
               cairo_restore(c);
               // A line lies half on each side of its path, so the path moves in by half the
               // width: at 3 it runs 1.5 inside and the border covers 0 to 3.
               abgerundet(c, strich / 2, strich / 2, b - strich, h - strich, r - strich / 2);
               cairo_set_line_width(c, strich);
               Thema::nehmen(c, gewaehlt ? Farbrolle::primaer : Farbrolle::umriss);
               cairo_stroke(c);
             },
             malStand({farbe, rund, gewaehlt}))
      .groesse(groesse, groesse);
}

Knoten FarbPunkt(FarbPunktArt a) {
  // Must be read before beiTippen is moved away below. A point without a callback is shown locked
  // and takes no focus.
  const bool benutzbar = bool(a.beiTippen);
  const std::string name = farbName(a.farbe);
  return Druck({.inhalt = Farbklecks(a.farbe, a.groesse, a.rund, a.ausgewaehlt),
                .bei = std::move(a.beiTippen),
                .gewaehlt = a.ausgewaehlt,
                .fokussierbar = a.fokussierbar && benutzbar})
      .klasse("farbpunkt")
      .aktiv(benutzbar)
      .vorlesen(name)
      .hinweis(name);
}

// For 0xFFFFCDD2 saturation is about 0.2 and brightness 1, so it counts as a tint and not as
// white; its hue of 354 degrees makes it a light red.
std::string farbName(uint32_t farbe) {
  const auto [h, s, v] = hsv(farbe);
  const bool hell = s >= 0.04 && s < 0.3 && v > 0.9;  // a tint, not white
  if (s < 0.15 && !hell) return v < 0.15 ? tr("Schwarz") : v > 0.9 ? tr("Weiß") : tr("Grau");
  // Red spans the end of the circle and so needs two conditions. Violet is what remains, from 260
  // up to 300.
  const std::string name = h < 15 || h >= 345 ? tr("Rot")
                           : h < 45           ? tr("Orange")
                           : h < 70           ? tr("Gelb")
                           : h < 170          ? tr("Grün")
                           : h < 200          ? tr("Türkis")
                           : h < 260          ? tr("Blau")
                           : h >= 300         ? tr("Pink")
                                              : tr("Violett");
  return v < 0.45 ? tr("Dunkel: {0}", {name}) : hell ? tr("Hell: {0}", {name}) : name;
}

Knoten Farbfelder(FarbfelderArt a) {
  Kinder punkte;
  if (a.keine) {
    punkte.dazu(Druck({.inhalt = Symbol("verboten", a.groesse), .bei = std::move(a.beiKeine), .gewaehlt = !a.farbe})
                    .klasse("farbpunkt")
                    .klasseWenn(!a.farbe, "keine_gewaehlt")
                    .vorlesen(*a.keine)
                    .hinweis(*a.keine)
                    .als("keine"));
  }
  for (const uint32_t f : a.farben) {
    char schluessel[9];
    // Six digits and the closing zero fit into nine bytes. Alpha is left out, so 0x80FFEB3B gets
    // the key "FFEB3B", and colours in one list must differ in more than alpha.
    std::snprintf(schluessel, sizeof schluessel, "%06X", f & 0xFFFFFF);
    // Each point keeps its own copy of bei and of its colour, as both are needed after this
    // function has returned.
    punkte.dazu(FarbPunkt({.farbe = f,
                           .ausgewaehlt = a.farbe == f,
                           .beiTippen = [bei = a.bei, f] { bei(f); },
                           .groesse = a.groesse,
                           .rund = a.rund})
                    .als(schluessel));
  }
  return Umbruch(std::move(punkte), 6, 6);
}

}  // namespace ostrel

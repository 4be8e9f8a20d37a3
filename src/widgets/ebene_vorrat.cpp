/*
 * Paints the annotations of one page, either directly or from strip pictures kept per page in
 * `_seiten`. `malen` chooses the way, drops pictures that no longer fit and walks the strips in
 * sight. A strip missing from the map is sorted into layers by `geschichtet`; `streifenMalen` then
 * has `gemalt` make each layer's picture the first time it is needed. Annotations are handled by
 * their index in `Bestand`, so stored layers hold good just as long as page, zoom, pixel scale,
 * `anzahl` and `stand` stay the same.
 */
#include "widgets/ebene_vorrat.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "widgets/ebene_maler.h"

namespace ostrel {
namespace {

constexpr size_t LOHNT = 150;       // with fewer, painting is as quick
constexpr size_t SCHICHTEN = 6;     // with more of them, too
constexpr int HOEHE = 256;          // of a strip, pixels
constexpr double BREITESTE = 4000;  // pages so large on the screen show few annotations at once
constexpr int DANEBEN = 6;          // strips out of sight that stay

using Bestand = AnmerkungsVorrat::Bestand;

// The stored mode counts only for kinds that have one; on other kinds the field is ignored.
bool multipliziert(const Anmerkung& a) { return hatMischmodus(a.art) && a.mischmodus == Mischmodus::multiplizieren; }
// A single one of these sends the whole page down the direct path in `malen`, since a layer knows
// just two ways to blend: over and multiply.
bool mischtAnders(const AnmerkungPtr& a) {
  return hatObjektMischmodus(a->art) && a->objektMischmodus != Mischmodus::normal;
}

// Which of them paint something in this part of the layer.
std::vector<size_t> darin(const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort) {
  const PdfRechteck r =
      PdfRechteck::ausPunkten(zuPdf(Punkt{ort.x, ort.y}, s), zuPdf(Punkt{ort.x + ort.b, ort.y + ort.h}, s))
          .erweitert(inPunkten(s, 2));
  std::vector<size_t> aus;
  // The indices come out ascending, which is the painting order. `umrisse` must reach at least as
  // far as `anzahl`, and entries behind that are not looked at.
  for (size_t i = 0; i < b.anzahl; ++i)
    if (b.umrisse[i].schneidet(r)) aus.push_back(i);
  return aus;
}

Rechteck sichtbar(cairo_t* c) {
  double links, oben, rechts, unten;
  cairo_clip_extents(c, &links, &oben, &rechts, &unten);
  return {links, oben, rechts - links, unten - oben};
}

// Painted in memory, which is quicker, then handed to the display once.
std::shared_ptr<cairo_surface_t> gemalt(cairo_t* c, const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort,
                                        const std::vector<size_t>& welche, bool aufWeiss) {
  cairo_surface_t* ziel = cairo_get_target(c);
  double pixel = 1, egal = 1;
  cairo_surface_get_device_scale(ziel, &pixel, &egal);
  // The size is in real pixels: at a scale of 2, a strip 256 high gets 512 rows. The device scale
  // set next lets the painting go on in the units of the view.
  cairo_surface_t* bild = cairo_image_surface_create(aufWeiss ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32,
                                                     static_cast<int>(ort.b * pixel), static_cast<int>(ort.h * pixel));
  cairo_surface_set_device_scale(bild, pixel, pixel);
  cairo_t* p = cairo_create(bild);
  // A layer to be multiplied is opaque on white, because multiplying with white leaves the page
  // below as it is.
  if (aufWeiss) {
    cairo_set_source_rgb(p, 1, 1, 1);
    cairo_paint(p);
  }
  cairo_translate(p, -ort.x, -ort.y);
  for (const size_t i : welche) anmerkungMalen(p, s, *b.alle[i]);
  cairo_destroy(p);

  // The size is without `pixel` here, because cairo gives a similar surface the device scale of
  // its model.
  std::shared_ptr<cairo_surface_t> aus(
      cairo_surface_create_similar(ziel, aufWeiss ? CAIRO_CONTENT_COLOR : CAIRO_CONTENT_COLOR_ALPHA,
                                   static_cast<int>(ort.b), static_cast<int>(ort.h)),
      cairo_surface_destroy);
  p = cairo_create(aus.get());
  // SOURCE copies colour and alpha as they are, instead of blending them with the new surface.
  cairo_set_operator(p, CAIRO_OPERATOR_SOURCE);
  cairo_set_source_surface(p, bild, 0, 0);
  cairo_paint(p);
  cairo_destroy(p);
  cairo_surface_destroy(bild);
  return aus;
}

}  // namespace

AnmerkungsVorrat::Streifen AnmerkungsVorrat::geschichtet(const SeitenAnsicht& s, const Bestand& b,
                                                         const Rechteck& ort) {
  Streifen aus;
  for (const size_t i : darin(s, b, ort)) {
    const bool m = multipliziert(*b.alle[i]);
    Schicht* ziel = nullptr;
    for (size_t k = aus.size(); k-- > 0;) {  // as far down as it still covers all that it has to
      // The match is noted before the overlap test, so an annotation may join the very layer it
      // touches: inside a layer the painting order is kept. With a normal A, a multiplied B and a
      // normal C, C joins A's layer if it is clear of B, which makes two layers; if it touches B,
      // the search ends there and C opens a third.
      if (aus[k].multipliziert == m) ziel = &aus[k];
      const auto beruehrt = [&](size_t j) { return b.umrisse[j].schneidet(b.umrisse[i]); };
      if (std::any_of(aus[k].welche.begin(), aus[k].welche.end(), beruehrt)) break;
    }
    if (!ziel) ziel = &aus.emplace_back(Schicht{.multipliziert = m});
    ziel->welche.push_back(i);
  }
  return aus;
}

void AnmerkungsVorrat::streifenMalen(cairo_t* c, const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort,
                                     Streifen& streifen) {
  cairo_save(c);
  // An annotation that crosses a border is painted for both strips. Without the clip its overhang
  // would be blended twice.
  cairo_rectangle(c, ort.x, ort.y, ort.b, ort.h);
  cairo_clip(c);
  // No picture is made for such a strip; what is visible of it is painted directly each time.
  if (streifen.size() > SCHICHTEN) {
    for (const size_t i : darin(s, b, sichtbar(c))) anmerkungMalen(c, s, *b.alle[i]);
  } else {
    for (Schicht& schicht : streifen) {
      // Multiplying with what was multiplied on white comes to the same.
      if (!schicht.bild) schicht.bild = gemalt(c, s, b, ort, schicht.welche, schicht.multipliziert);
      cairo_set_operator(c, schicht.multipliziert ? CAIRO_OPERATOR_MULTIPLY : CAIRO_OPERATOR_OVER);
      cairo_set_source_surface(c, schicht.bild.get(), ort.x, ort.y);
      cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_NEAREST);
      cairo_paint(c);
    }
  }
  cairo_restore(c);
}

void AnmerkungsVorrat::malen(cairo_t* c, const SeitenAnsicht& s, const Bestand& b) {
  const Rechteck sicht = sichtbar(c);
  const auto ende = b.alle.begin() + static_cast<ptrdiff_t>(b.anzahl);
  // Each of these cases paints directly and also gives up the page's stored strips, so that they
  // take no memory meanwhile.
  if (b.anzahl < LOHNT || s.rechteck.b > BREITESTE || std::any_of(b.alle.begin(), ende, mischtAnders)) {
    _seiten.erase(s.index);
    for (const size_t i : darin(s, b, sicht)) anmerkungMalen(c, s, *b.alle[i]);
    return;
  }
  double pixel = 1, egal = 1;
  cairo_surface_get_device_scale(cairo_get_target(c), &pixel, &egal);
  Seite& da = _seiten[s.index];
  // A fresh entry has `anzahl` 0 and at least 150 are needed to get here, so it is filled in this
  // way too. The assignment leaves `streifen` empty.
  if (da.seite != s.seite || da.faktor != s.faktor || da.pixel != pixel || da.anzahl != b.anzahl || da.stand != b.stand)
    da = {s.seite, s.faktor, pixel, b.anzahl, b.stand};
  // With 600 to 1100 in sight, `erster` is 2 and `letzter` is 4. A lower edge at exactly 1024
  // gives 3, so no strip is made that merely touches the view.
  const int erster = static_cast<int>(std::floor(sicht.y / HOEHE)),
            letzter = static_cast<int>(std::ceil((sicht.y + sicht.h) / HOEHE)) - 1;
  std::erase_if(da.streifen, [&](const auto& x) { return x.first < erster - DANEBEN || x.first > letzter + DANEBEN; });
  const double rand = std::floor(s.rechteck.b / 8);  // labels may stand beside the page
  for (int k = erster; k <= letzter; ++k) {
    // A page 800 wide has a margin of 100, so its strips start at -100 and are 1000 wide.
    const Rechteck ort{-rand, static_cast<double>(k) * HOEHE, std::ceil(s.rechteck.b + 2 * rand), HOEHE};
    auto it = da.streifen.find(k);
    if (it == da.streifen.end()) it = da.streifen.emplace(k, geschichtet(s, b, ort)).first;
    streifenMalen(c, s, b, ort, it->second);
  }
}

}  // namespace ostrel

/*
 * Paints the annotations of a page, and for crowded pages keeps them as pictures in strips of
 * fixed height. malen picks the strips in view, angleichen brings the contents of each up to date,
 * and streifenMalen makes missing pictures and lays them on the page. angleichen has to run first,
 * since it sorts the annotations into the pieces that streifenMalen paints. Pictures live until
 * the strip's contents, the page, the zoom or the pixel scale change, or the strip is far out of
 * sight.
 */
#include "widgets/anmerkungsebene/vorrat.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr size_t LOHNT = 150;       // with fewer, painting is as quick
constexpr int HOEHE = 128;          // of a strip, pixels
constexpr double BREITESTE = 4000;  // pages so large on the screen show few annotations at once
constexpr int DANEBEN = 6;          // strips out of sight that stay

using Bestand = AnmerkungsVorrat::Bestand;

bool multipliziert(const Anmerkung& a) { return hatMischmodus(a.art) && a.mischmodus == Mischmodus::multiplizieren; }
bool mischtAnders(const AnmerkungPtr& a) {
  return hatObjektMischmodus(a->art) && a->objektMischmodus != Mischmodus::normal;
}

// Those that paint something in this part of the layer.
std::vector<AnmerkungPtr> darin(const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort) {
  // The area is widened a little, so that strokes at its very edge are not missed. The order of
  // `alle` is kept, as it decides what covers what.
  const PdfRechteck r =
      PdfRechteck::ausPunkten(zuPdf(Punkt{ort.x, ort.y}, s), zuPdf(Punkt{ort.x + ort.b, ort.y + ort.h}, s))
          .erweitert(inPunkten(s, 2));
  std::vector<AnmerkungPtr> aus;
  for (size_t i = 0; i < b.alle.size(); ++i)
    if (b.umrisse[i].schneidet(r) && std::find(b.ohne.begin(), b.ohne.end(), b.alle[i]) == b.ohne.end())
      aus.push_back(b.alle[i]);
  return aus;
}

Rechteck sichtbar(cairo_t* c) {
  double links, oben, rechts, unten;
  cairo_clip_extents(c, &links, &oben, &rechts, &unten);
  return {links, oben, rechts - links, unten - oben};
}

using Bild = std::shared_ptr<cairo_surface_t>;
Bild halter(cairo_surface_t* s) { return {s, cairo_surface_destroy}; }

// In memory, which is quicker than on the display. `grund`: the grey below, or none.
Bild gemalt(const SeitenAnsicht& s, const Rechteck& ort, double pixel, const std::vector<AnmerkungPtr>& welche,
            std::optional<double> grund) {
  // On a grey ground the picture is opaque and needs no alpha. Its size is in device pixels: a
  // strip 128 high has 256 rows at a scale of 2.
  const Bild bild = halter(cairo_image_surface_create(grund ? CAIRO_FORMAT_RGB24 : CAIRO_FORMAT_ARGB32,
                                                      int(ort.b * pixel), int(ort.h * pixel)));
  cairo_surface_set_device_scale(bild.get(), pixel, pixel);
  cairo_t* c = cairo_create(bild.get());
  if (grund) {
    cairo_set_source_rgb(c, *grund, *grund, *grund);
    cairo_paint(c);
  }
  cairo_translate(c, -ort.x, -ort.y);
  anmerkungenMalen(c, s, welche);
  cairo_destroy(c);
  // Needed before abziehen reads the bytes directly.
  cairo_surface_flush(bild.get());
  return bild;
}

// What is left of white is the factor, once what was added is taken off.
void abziehen(cairo_surface_t* von, cairo_surface_t* was) {
  uint8_t* ziel = cairo_image_surface_get_data(von);
  const uint8_t* quelle = cairo_image_surface_get_data(was);
  if (!ziel || !quelle) return;
  const size_t bytes = size_t(cairo_image_surface_get_stride(von)) * size_t(cairo_image_surface_get_height(von));
  // Half-transparent grey 200 gives about 228 on white and 100 on black; the difference of 128 is
  // the factor, about one half. Over a page value of 80 that makes 40 + 100 = 140, the same as
  // painting it directly. The minimum keeps a byte from wrapping below zero.
  for (size_t i = 0; i < bytes; ++i) ziel[i] = uint8_t(ziel[i] - std::min(ziel[i], quelle[i]));
  cairo_surface_mark_dirty(von);
}

// Handed to the display once.
Bild beimSchirm(cairo_t* c, const Bild& bild, const Rechteck& ort) {
  const bool deckend = cairo_surface_get_content(bild.get()) == CAIRO_CONTENT_COLOR;
  const Bild aus = halter(cairo_surface_create_similar(
      cairo_get_target(c), deckend ? CAIRO_CONTENT_COLOR : CAIRO_CONTENT_COLOR_ALPHA, int(ort.b), int(ort.h)));
  cairo_t* p = cairo_create(aus.get());
  // Copies alpha as it is instead of blending it with the new surface.
  cairo_set_operator(p, CAIRO_OPERATOR_SOURCE);
  cairo_set_source_surface(p, bild.get(), 0, 0);
  cairo_paint(p);
  cairo_destroy(p);
  return aus;
}

}  // namespace

// A change elsewhere on the page leaves its pictures alone.
void AnmerkungsVorrat::angleichen(const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort, Streifen& streifen) {
  // Two steps: an unchanged state costs nothing, and a changed one still keeps the pictures if
  // this strip holds the same annotations as before.
  if (streifen.stand == b.stand && streifen.ohne == b.ohne) return;
  streifen.stand = b.stand;
  streifen.ohne = b.ohne;
  std::vector<AnmerkungPtr> neu = darin(s, b, ort);
  if (neu == streifen.inhalt) return;
  streifen.inhalt = std::move(neu);
  std::vector<Stueck>& aus = streifen.stuecke;
  aus.clear();
  for (const AnmerkungPtr& a : streifen.inhalt) {
    const bool anders = mischtAnders(a);
    // Neighbours share a piece until one with another blend mode comes: a, b, X, c become [a, b],
    // [X], [c]. A piece marked `anders` thus has exactly one annotation.
    if (aus.empty() || anders || aus.back().anders) aus.push_back({.anders = anders});
    aus.back().welche.push_back(a);
  }
}

void AnmerkungsVorrat::streifenMalen(cairo_t* c, const SeitenAnsicht& s, const Rechteck& ort, Streifen& streifen) {
  const auto legen = [&](const Bild& bild, cairo_operator_t wie) {
    if (!bild) return;
    cairo_set_operator(c, wie);
    cairo_set_source_surface(c, bild.get(), ort.x, ort.y);
    cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_NEAREST);
    cairo_paint(c);
  };
  double pixel = 1, egal = 1;
  cairo_surface_get_device_scale(cairo_get_target(c), &pixel, &egal);
  cairo_save(c);
  cairo_rectangle(c, ort.x, ort.y, ort.b, ort.h);
  // An annotation across two strips is painted in both. Without the clip, those painted directly
  // would blend twice where they reach over the border.
  cairo_clip(c);
  for (Stueck& t : streifen.stuecke) {
    // Other blend modes depend on what is already below, so no picture made in advance can stand
    // for them.
    if (t.anders) {
      cairo_set_operator(c, CAIRO_OPERATOR_OVER);
      anmerkungMalen(c, s, *t.welche.front());
      continue;
    }
    // Made when first shown; angleichen discards them together with the piece.
    if (!t.darueber && !t.mal) {
      const auto m =
          std::count_if(t.welche.begin(), t.welche.end(), [](const AnmerkungPtr& a) { return multipliziert(*a); });
      if (m == 0) {
        t.darueber = beimSchirm(c, gemalt(s, ort, pixel, t.welche, {}), ort);
      } else {
        const Bild weiss = gemalt(s, ort, pixel, t.welche, 1);
        // If all of them multiply, nothing is added over black, and the factor alone is enough.
        if (m < long(t.welche.size())) {
          const Bild schwarz = gemalt(s, ort, pixel, t.welche, 0);
          abziehen(weiss.get(), schwarz.get());
          t.plus = beimSchirm(c, schwarz, ort);
        }
        t.mal = beimSchirm(c, weiss, ort);
      }
    }
    legen(t.darueber, CAIRO_OPERATOR_OVER);
    // Multiplying must come before adding, or the added part would be darkened as well.
    legen(t.mal, CAIRO_OPERATOR_MULTIPLY);
    legen(t.plus, CAIRO_OPERATOR_ADD);
  }
  cairo_restore(c);
}

void AnmerkungsVorrat::malen(cairo_t* c, const SeitenAnsicht& s, const Bestand& b) {
  const Rechteck sicht = sichtbar(c);
  if (b.alle.size() < LOHNT || s.rechteck.b > BREITESTE) {
    // Frees the strips of a page that has become too sparse or too large for them.
    _seiten.erase(s.index);
    return anmerkungenMalen(c, s, darin(s, b, sicht));
  }
  double pixel = 1, egal = 1;
  cairo_surface_get_device_scale(cairo_get_target(c), &pixel, &egal);
  Seite& da = _seiten[s.index];
  // Pictures fit one page object, one zoom and one pixel scale; if any of them differs, all strips
  // of the page go.
  if (da.seite != s.seite || da.faktor != s.faktor || da.pixel != pixel) da = {s.seite, s.faktor, pixel};
  // A view from 300 to 800 gives strips 2 to 6. Rounding up and taking one off leaves out a strip
  // that the lower edge merely touches: at 768 the last is 5.
  const int erster = int(std::floor(sicht.y / HOEHE)), letzter = int(std::ceil((sicht.y + sicht.h) / HOEHE)) - 1;
  std::erase_if(da.streifen, [&](const auto& x) { return x.first < erster - DANEBEN || x.first > letzter + DANEBEN; });
  // Whole numbers keep the strips on the pixel grid. A page 1000 wide gets 125 on either side, so
  // its strips are 1250 wide.
  const double rand = std::floor(s.rechteck.b / 8);  // labels may stand beside the page
  for (int k = erster; k <= letzter; ++k) {
    const Rechteck ort{-rand, double(k) * HOEHE, std::ceil(s.rechteck.b + 2 * rand), HOEHE};
    Streifen& streifen = da.streifen[k];
    angleichen(s, b, ort, streifen);
    streifenMalen(c, s, ort, streifen);
  }
}

}  // namespace ostrel

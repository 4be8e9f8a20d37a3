/*
 * Paints the viewer from the bottom up: ground, page shadows, page images from `_lager`,
 * highlights and page layers. For a full frame, malen calls bilderHolen to ask for images, then
 * szene, which hands each page in view to seiteMalen; bewegtes goes over all of it. neuMalen and
 * bewegtZeichnen decide through `_nurBewegt` whether the next frame paints everything or reuses
 * the picture kept in `_ruhend`. Asking and painting both describe an image by wunsch, so they
 * name the same one for the same page and view.
 */
#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "betrachter/leinwand.h"
#include "betrachter/textsuche.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr uint32_t GRUND = 0xFF9E9E9E, NACHTGRUND = 0xFF2B2B2B, VERWEIS = 0x1F2196F3, AUSWAHL = 0x553390FF,
                   TREFFER = 0x66FFD600, TREFFER_AKTUELL = 0x99FF6D00;
constexpr int RUHE_MS = 90;  // after zooming, before pages are drawn sharply

// Black below the page, softly ending: offset 2, spread 2, blur 4.
void schatten(cairo_t* c, const Rechteck& r) {
  // Even-odd leaves out what the two rectangles share. `weit` runs through 4, 2.67, 1.33 and 0;
  // where all four rings lie on each other, black reaches 1 - 0.83^4, about 53 percent.
  cairo_set_fill_rule(c, CAIRO_FILL_RULE_EVEN_ODD);
  for (int i = 0; i < 4; ++i) {
    const double weit = 4 - i * 4 / 3.0;
    cairo_rectangle(c, r.x + 2 - weit, r.y + 2 - weit, r.b + 2 * weit, r.h + 2 * weit);
    cairo_rectangle(c, r.x, r.y, r.b, r.h);
    cairo_set_source_rgba(c, 0, 0, 0, 0.17);
    cairo_fill(c);
  }
  // szene calls this before its cairo_save, so the rule would otherwise stay, and overlapping
  // boxes of kaestenFuellen would cut holes.
  cairo_set_fill_rule(c, CAIRO_FILL_RULE_WINDING);
}

Rechteck schnitt(const Rechteck& a, const Rechteck& b) {
  const double x = std::max(a.x, b.x), y = std::max(a.y, b.y);
  return {x, y, std::max(0.0, std::min(a.x + a.b, b.x + b.b) - x), std::max(0.0, std::min(a.y + a.h, b.y + b.h) - y)};
}

// Text that lies beside its page is not seen, nor is that it was found or selected.
void kaestenFuellen(cairo_t* c, const SeitenAnsicht& s, const std::vector<PdfRechteck>& kaesten, uint32_t farbe) {
  for (const PdfRechteck& k : kaesten) {
    const Rechteck r = schnitt(s.zuBild(k), {0, 0, s.rechteck.b, s.rechteck.h});
    if (r.b <= 0 || r.h <= 0) continue;
    cairo_rectangle(c, std::floor(r.x), std::floor(r.y), std::ceil(r.x + r.b) - std::floor(r.x),
                    std::ceil(r.y + r.h) - std::floor(r.y));
  }
  nehmen(c, farbe);
  cairo_fill(c);  // at once: where they overlap, it is not darker
}

}  // namespace

// The whole page in device pixels, and the part of it that `teil` shows. A page 1000 high at y
// -300, in a view 600 high with `pixel` 2, is 2000 high; its part begins at 600 and is 1201 long.
Bildwunsch Leinwand::wunsch(const SeitenAnsicht& s, const Rechteck& teil) const {
  const double p = _kern->pixel;
  const Rechteck da = schnitt(s.rechteck, teil);
  Bildwunsch w{s.index, int(std::lround(s.rechteck.b * p)), int(std::lround(s.rechteck.h * p)), {}};
  const int x = int(std::floor((da.x - s.rechteck.x) * p)), y = int(std::floor((da.y - s.rechteck.y) * p));
  // The extra pixel makes up for the rounded start: 0.6 to 1.6 begins at 0 and needs 2, not 1. The
  // minimum keeps the part within the page.
  w.teil = {x, y, std::min(w.breite - x, int(std::ceil(da.b * p)) + 1),
            std::min(w.hoehe - y, int(std::ceil(da.h * p)) + 1)};
  return w;
}

// Enlarges about `ort`, which stays in place: with `ort.x` 100, `a.x` 20 and factor 2 the new x is
// -60, and what lay 80 from the origin lies at 160 - 60 = 100.
Leinwand::Blick Leinwand::lupenBlick(Punkt ort) const {
  const Ansicht& a = _kern->ansicht;
  const double f = lupeFaktor, r = lupeRadius;
  return {{ort.x - r, ort.y - r, 2 * r, 2 * r}, {a.skala * f, ort.x - (ort.x - a.x) * f, ort.y - (ort.y - a.y) * f}};
}

// Asks for what this frame lacks, and for the neighbouring pages in the direction of reading.
void Leinwand::bilderHolen() {
  const double jetzt = Schleife::instanz().jetzt();
  if (_kern->zoomtGerade()) _zoomZeit = jetzt;
  // While zooming, only pages that `_lager` has nothing for are asked for; without animation each
  // frame asks at once.
  const bool zoomt = animiert() && jetzt - _zoomZeit < RUHE_MS;
  // One timer at a time. If the zoom is still going on when it fires, the frame it causes starts
  // the next.
  if (zoomt && !_ruheNr) {
    _ruheNr = Schleife::instanz().in(RUHE_MS, [this] {
      _ruheNr = 0;
      neuMalen();
    });
  }
  std::vector<Bildwunsch> sichtbar, voraus;
  const auto dazu = [&](const Blick& b) {
    for (const int i : _kern->seitenIn(b.teil, b.ansicht)) {
      const Bildwunsch w = wunsch(_kern->seitenAnsicht(i, b.ansicht), b.teil);
      if (!zoomt || _lager->leer(i)) sichtbar.push_back(w);
    }
  };
  dazu(blick());
  if (art().lupe && _schwebt) dazu(lupenBlick(_schwebt->ort));
  const double y = std::exchange(_letztesY, _kern->ansicht.y);
  const auto seiten = _kern->sichtbareSeiten();
  if (!zoomt && !seiten.empty()) {
    const int vor = seiten.back() + 1, zurueck = seiten.front() - 1;
    // `ansicht.y` grows when the pages move down, that is towards the beginning; at rest the
    // following page goes first.
    const bool rueckwaerts = _kern->ansicht.y > y;
    for (const int i : {rueckwaerts ? zurueck : vor, rueckwaerts ? vor : zurueck}) {
      if (i < 0 || i >= int(_kern->seiten.size())) continue;
      const SeitenAnsicht s = _kern->seitenAnsicht(i);
      Rechteck naechster = s.rechteck;  // the part that scrolling shows first
      naechster.h = std::min(naechster.h, _kern->hoehe);
      // Going back shows the foot first: of a page 1000 high in a view of 600, the lower 600.
      if (i == zurueck) naechster.y = s.rechteck.y + s.rechteck.h - naechster.h;
      naechster.b = std::min(naechster.b, _kern->breite);
      voraus.push_back(wunsch(s, naechster));
    }
  }
  _lager->wuenschen(std::move(sichtbar), std::move(voraus));
}

bool Leinwand::scharf() const {
  for (const int i : _kern->sichtbareSeiten())
    if (!_lager->scharf(wunsch(_kern->seitenAnsicht(i), blick().teil))) return false;
  return true;
}

void Leinwand::neuMalen() {
  _ruhend.reset();
  _nurBewegt = false;
  Element::neuMalen();
}

// Keeps `_ruhend`; the first such frame after neuMalen finds none and builds it.
void Leinwand::bewegtZeichnen() {
  _nurBewegt = true;
  Element::neuMalen();
}

uint32_t Leinwand::grund() const { return art().dunkel ? NACHTGRUND : GRUND; }

void Leinwand::malen(cairo_t* c, double, double) {
  if (!_kern->bereit()) {
    nehmen(c, grund());
    cairo_paint(c);
    return;
  }
  cairo_rectangle(c, 0, 0, _kern->breite, _kern->hoehe);
  cairo_clip(c);
  const auto ruhendes = [this](cairo_t* ziel) {
    nehmen(ziel, grund());
    cairo_paint(ziel);
    bilderHolen();
    szene(ziel, blick());
  };
  if (!_nurBewegt) {
    ruhendes(c);
  } else {
    if (!_ruhend) {
      // Rounded up, or a broken width such as 800.5 would leave a strip at the edge bare.
      const auto breite = int(std::ceil(_kern->breite)), hoehe = int(std::ceil(_kern->hoehe));
      _ruhend.reset(cairo_surface_create_similar(cairo_get_target(c), CAIRO_CONTENT_COLOR, breite, hoehe),
                    cairo_surface_destroy);
      cairo_t* bild = cairo_create(_ruhend.get());
      ruhendes(bild);
      cairo_destroy(bild);
    }
    cairo_set_source_surface(c, _ruhend.get(), 0, 0);
    cairo_paint(c);
  }
  bewegtes(c, blick());
}

// Moves the drawing so that the place under the pointer comes to `mitte`. Its images are asked for
// by bilderHolen in malen, not here.
void Leinwand::lupeMalen(cairo_t* c, Punkt mitte) {
  if (!_schwebt || !_kern->bereit()) return;
  cairo_translate(c, mitte.x - _schwebt->ort.x, mitte.y - _schwebt->ort.y);
  nehmen(c, grund());
  cairo_paint(c);
  szene(c, lupenBlick(_schwebt->ort));
  bewegtes(c, lupenBlick(_schwebt->ort));
}

void Leinwand::bewegtes(cairo_t* c, const Blick& b) {
  if (art().ebenen.empty()) return;
  for (const int i : _kern->seitenIn(b.teil, b.ansicht)) {
    const SeitenAnsicht s = _kern->seitenAnsicht(i, b.ansicht);
    for (const auto& e : art().ebenen) {
      cairo_save(c);
      cairo_translate(c, s.rechteck.x, s.rechteck.y);
      geschuetzt([&] { e->malenBewegt(c, s); });
      cairo_restore(c);
    }
  }
}

void Leinwand::szene(cairo_t* c, const Blick& b) {
  for (const int i : _kern->seitenIn(b.teil, b.ansicht)) {
    const SeitenAnsicht s = _kern->seitenAnsicht(i, b.ansicht);
    schatten(c, s.rechteck);
    cairo_save(c);
    cairo_translate(c, s.rechteck.x, s.rechteck.y);
    seiteMalen(c, s, b);
    cairo_restore(c);
  }
}

void Leinwand::seiteMalen(cairo_t* c, const SeitenAnsicht& s, const Blick& b) {
  const auto ebenen = [&](auto f) {
    for (const auto& e : art().ebenen) {
      cairo_save(c);
      geschuetzt([&] { ((*e).*f)(c, s); });
      cairo_restore(c);
    }
  };
  const Bildwunsch w = wunsch(s, b.teil);
  // Clear pages get the layers below instead of paper. With paper, a plain sheet is laid down only
  // while the image is not sharp or when the page cannot be painted.
  if (!art().papier) {
    ebenen(&SeitenEbene::malenDarunter);
  } else if (!_lager->scharf(w) || _lager->unmalbar(s.index)) {
    cairo_rectangle(c, 0, 0, s.rechteck.b, s.rechteck.h);
    nehmen(c, art().dunkel ? 0xFF000000 : 0xFFFFFFFF);
    cairo_fill(c);
  }
  cairo_save(c);
  // `_lager` paints in device pixels: at `pixel` 2 an image 2000 wide fills 1000.
  cairo_scale(c, 1 / _kern->pixel, 1 / _kern->pixel);
  _lager->malen(c, w);
  cairo_restore(c);
  if (_verweisHell && _verweisHell->first == s.index) kaestenFuellen(c, s, {_verweisHell->second}, VERWEIS);
  trefferMalen(c, s);
  auswahlMalen(c, s);
  ebenen(&SeitenEbene::malen);
}

// The hits from `suche.auf` come first, then the parts on this page of those in `geteilte`; such a
// part counts as current when the current hit equals its `anfang`.
void Leinwand::trefferMalen(cairo_t* c, const SeitenAnsicht& s) {
  if (!art().suche) return;
  const TextSuche& suche = *art().suche;
  const auto malen = [&](const PdfPageTextRange& teil, bool aktuell) {
    std::vector<PdfRechteck> zeilen;
    for (const auto& t : teil.enumerateFragmentBoundingRects())
      if (!t.bounds.leer()) zeilen.push_back(t.bounds);
    kaestenFuellen(c, s, zeilen, aktuell ? TREFFER_AKTUELL : TREFFER);
  };
  const auto [von, bis] = suche.auf(s.index);
  for (int i = von; i < bis; ++i) malen(suche.treffer()[size_t(i)], suche.aktuell() == i);
  const auto [erster, danach] = suche.geteilte().equal_range(s.index);
  for (auto g = erster; g != danach; ++g)
    malen(g->second.rest, suche.aktuell() && suche.treffer()[size_t(*suche.aktuell())] == g->second.anfang);
}

void Leinwand::auswahlMalen(cairo_t* c, const SeitenAnsicht& s) {
  const auto teil = _kern->auswahl ? _kern->auswahl->auf(s.index) : std::nullopt;
  if (!teil) return;
  // Text that is not there yet shows no selection; textGelesen paints anew.
  if (const auto text = _kern->textDa(s.index)) kaestenFuellen(c, s, text->kaesten(teil->first, teil->second), AUSWAHL);
}

}  // namespace ostrel

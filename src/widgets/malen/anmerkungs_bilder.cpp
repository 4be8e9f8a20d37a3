// Decodes pictures of annotations in the background, in the size that the screen needs.
#include <cairo.h>

#include <algorithm>

#include "grund/aufgabe.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

using Flaeche = std::shared_ptr<cairo_surface_t>;

// The mean of `teiler` × `teiler` pixels, premultiplied.
Flaeche dekodiert(const BildDaten& d, int teiler) {
  // Division rounds down, so leftover pixels at the right and bottom are not read: 1001 columns at
  // `teiler` 4 give 250.
  const int b = std::max(1, d.breite / teiler), h = std::max(1, d.hoehe / teiler);
  Flaeche ziel(cairo_image_surface_create(CAIRO_FORMAT_ARGB32, b, h), cairo_surface_destroy);
  if (cairo_surface_status(ziel.get()) != CAIRO_STATUS_SUCCESS) return nullptr;
  cairo_surface_flush(ziel.get());
  unsigned char* pixel = cairo_image_surface_get_data(ziel.get());
  const int zeile = cairo_image_surface_get_stride(ziel.get());
  const uint8_t* quelle = d.pixel.data();
  const unsigned anzahl = unsigned(teiler) * unsigned(teiler);
  for (int y = 0; y < h; ++y) {
    auto* aus = reinterpret_cast<uint32_t*>(pixel + static_cast<ptrdiff_t>(y) * zeile);
    for (int x = 0; x < b; ++x) {
      unsigned rot = 0, gruen = 0, blau = 0, alpha = 0;
      for (int j = 0; j < teiler; ++j) {
        const uint8_t* p = quelle + (size_t(y * teiler + j) * size_t(d.breite) + size_t(x) * size_t(teiler)) * 4;
        for (int i = 0; i < teiler; ++i, p += 4) {
          // Weighting by alpha keeps the hidden colour of clear pixels out of the mean.
          rot += p[0] * p[3];
          gruen += p[1] * p[3];
          blau += p[2] * p[3];
          alpha += p[3];
        }
      }
      // One opaque red pixel among three clear ones gives alpha 255 / 4 = 63 and red 65025 / 1020
      // = 63, so no colour exceeds its alpha, as ARGB32 demands.
      const unsigned voll = anzahl * 255;
      aus[x] = (alpha / anzahl) << 24 | (rot / voll) << 16 | (gruen / voll) << 8 | blau / voll;
    }
  }
  cairo_surface_mark_dirty(ziel.get());
  return ziel;
}

}  // namespace

struct BildSpeicher::Eintrag {
  // Weak, so that the store does not keep a picture alive; `wer` serves for comparison alone.
  std::weak_ptr<const BildDaten> daten;
  const BildDaten* wer = nullptr;
  Flaeche bild;
  int teiler = 0;   // of `bild`
  int laufend = 0;  // being made; stays after a failure, so that nobody tries again
};

BildSpeicher& BildSpeicher::instanz() {
  static BildSpeicher* const speicher = new BildSpeicher;  // outlives the last window
  return *speicher;
}

std::shared_ptr<cairo_surface_t> BildSpeicher::bild(const std::shared_ptr<const BildDaten>& daten, double breite,
                                                    double hoehe) {
  // Must come before the search: a new picture may get the address of a freed one and would match
  // its entry.
  std::erase_if(_eintraege, [](const auto& e) { return e->daten.expired(); });
  const auto da =
      std::find_if(_eintraege.begin(), _eintraege.end(), [&](const auto& e) { return e->wer == daten.get(); });
  const auto eintrag = da != _eintraege.end() ? *da : std::make_shared<Eintrag>(Eintrag{daten, daten.get(), {}, 0, 0});
  if (da == _eintraege.end()) _eintraege.push_back(eintrag);

  // 4000 × 3000 shown at 600 × 450 gives 4, thus 1000 × 750; 8 would leave 500 columns, too few.
  int teiler = 1;  // at least as many pixels as the screen shows
  while (teiler < 64 && daten->breite / (2 * teiler) >= breite && daten->hoehe / (2 * teiler) >= hoehe) teiler *= 2;
  const bool fein = eintrag->bild && eintrag->teiler <= teiler;
  const auto pixel = size_t(std::max(0, daten->breite)) * size_t(std::max(0, daten->hoehe));
  // Returns what is there, perhaps nothing or a coarser picture, if it is fine enough, if work at
  // least as fine was begun, or if the pixel data is too short.
  if (fein || (eintrag->laufend && eintrag->laufend <= teiler) || daten->pixel.size() < pixel * 4) return eintrag->bild;
  eintrag->laufend = teiler;
  // Everything comes in as a parameter, because captures would die with the lambda while the
  // coroutine still waits.
  starten([](BildSpeicher* ich, std::shared_ptr<Eintrag> e, std::shared_ptr<const BildDaten> d, int t) -> Aufgabe<> {
    Flaeche neu = co_await imHintergrund([d, t] { return dekodiert(*d, t); });
    // A finer request has overtaken this one, so its result is dropped.
    if (!neu || e->laufend != t) co_return;
    e->bild = std::move(neu);
    e->teiler = t;
    ich->melden();
  }(this, eintrag, daten, teiler));
  return eintrag->bild;
}

}  // namespace ostrel

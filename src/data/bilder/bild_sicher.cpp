#include "data/bilder/bild_sicher.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>
#include <cmath>
#include <memory>

namespace ostrel {
namespace {

constexpr int64_t MAX_BILDPUNKTE = 120'000'000;

struct Frei {
  void operator()(void* objekt) const { g_object_unref(objekt); }
};
using Bild = std::unique_ptr<GdkPixbuf, Frei>;

// The header is there, the pixels are not yet.
void groesseBekannt(GdkPixbufLoader* leser, int breite, int hoehe, gpointer laengste) {
  const int seite = std::max(breite, hoehe), hoechstens = GPOINTER_TO_INT(laengste);
  if (int64_t{breite} * hoehe > MAX_BILDPUNKTE) {
    gdk_pixbuf_loader_set_size(leser, 0, 0);  // ends the reading
  } else if (hoechstens > 0 && seite > hoechstens) {
    const auto kleiner = [&](int n) { return std::max(1, int(std::lround(double(n) * hoechstens / seite))); };
    gdk_pixbuf_loader_set_size(leser, kleiner(breite), kleiner(hoehe));
  }
}

}  // namespace

std::optional<Bildpunkte> bildSicherDekodieren(const Bytes& datei, int laengste) {
  if (datei.empty()) return std::nullopt;
  const std::unique_ptr<GdkPixbufLoader, Frei> leser(gdk_pixbuf_loader_new());
  g_signal_connect(leser.get(), "size-prepared", G_CALLBACK(groesseBekannt), GINT_TO_POINTER(laengste));
  const bool gelesen = gdk_pixbuf_loader_write(leser.get(), datei.data(), datei.size(), nullptr);
  if (!gdk_pixbuf_loader_close(leser.get(), nullptr) || !gelesen) return std::nullopt;
  GdkPixbuf* roh = gdk_pixbuf_loader_get_pixbuf(leser.get());
  if (!roh) return std::nullopt;
  const Bild aufrecht(gdk_pixbuf_apply_embedded_orientation(roh));
  const Bild bild(aufrecht ? gdk_pixbuf_add_alpha(aufrecht.get(), FALSE, 0, 0, 0) : nullptr);
  if (!bild) return std::nullopt;
  Bildpunkte aus = leeresBild(gdk_pixbuf_get_width(bild.get()), gdk_pixbuf_get_height(bild.get()), 4);
  const guint8* pixel = gdk_pixbuf_read_pixels(bild.get());
  for (int y = 0; y < aus.hoehe; ++y)
    std::copy_n(pixel + size_t(y) * size_t(gdk_pixbuf_get_rowstride(bild.get())), size_t(aus.breite) * 4, aus.zeile(y));
  return aus;
}

}  // namespace ostrel

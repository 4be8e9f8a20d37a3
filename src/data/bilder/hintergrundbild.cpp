/*
 * Decodes a picture file with gdk-pixbuf and writes it anew as a JPEG. gelesen shrinks it while
 * loading and turns it upright; hintergrundbild then lays it over white and encodes it. A picture
 * with too many pixels is loaded as a single one, which hintergrundbild takes as the sign to
 * refuse it.
 */
#include "data/bilder/hintergrundbild.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "data/bilder/jpeg.h"

namespace ostrel {
namespace {

constexpr int LAENGSTE = 3000, QUALITAET = 85;
constexpr int64_t MEISTE = 150'000'000;  // pixels of the file

struct Loslassen {
  void operator()(gpointer p) const { g_object_unref(p); }
};
using Pixbuf = std::unique_ptr<GdkPixbuf, Loslassen>;

Pixbuf gelesen(const Bytes& datei) {
  const std::unique_ptr<GdkPixbufLoader, Loslassen> lader(gdk_pixbuf_loader_new());
  // The size stands in the header: nothing is unpacked for one that is too large.
  g_signal_connect(lader.get(), "size-prepared", G_CALLBACK(+[](GdkPixbufLoader* l, int b, int h, gpointer) {
                     if (int64_t(b) * h > MEISTE) return gdk_pixbuf_loader_set_size(l, 1, 1);
                     // LAENGSTE is among the maxima, so f never exceeds 1 and nothing is enlarged:
                     // 6000 by 4000 gives 0.5 and thus 3000 by 2000. The lower bound of 1 keeps
                     // the short side of a very narrow picture from becoming 0.
                     const double f = double(LAENGSTE) / std::max({b, h, LAENGSTE});
                     if (f < 1)
                       gdk_pixbuf_loader_set_size(l, std::max(1, int(std::lround(b * f))),
                                                  std::max(1, int(std::lround(h * f))));
                   }),
                   nullptr);
  const bool gut = gdk_pixbuf_loader_write(lader.get(), datei.data(), datei.size(), nullptr);
  // The loader has to be closed before it is released, even after a failed write; hence close is
  // called first and gut looked at afterwards.
  if (!gdk_pixbuf_loader_close(lader.get(), nullptr) || !gut) return nullptr;
  GdkPixbuf* bild = gdk_pixbuf_loader_get_pixbuf(lader.get());
  // The loader keeps its own picture; this call answers a new reference, which outlives the
  // loader.
  return Pixbuf(bild ? gdk_pixbuf_apply_embedded_orientation(bild) : nullptr);
}

}  // namespace

std::optional<Hintergrundbild> hintergrundbild(const Bytes& datei) {
  const Pixbuf bild = gelesen(datei);
  if (!bild) return std::nullopt;
  const int b = gdk_pixbuf_get_width(bild.get()), h = gdk_pixbuf_get_height(bild.get());
  const int kanaele = gdk_pixbuf_get_n_channels(bild.get()), zeile = gdk_pixbuf_get_rowstride(bild.get());
  if (b * h <= 1) return std::nullopt;
  const guint8* quelle = gdk_pixbuf_read_pixels(bild.get());
  Bildpunkte rgb = leeresBild(b, h, 3);
  for (int y = 0; y < h; ++y) {
    const guint8* p = quelle + ptrdiff_t(y) * zeile;
    uint8_t* q = rgb.zeile(y);
    for (int x = 0; x < b; ++x, p += kanaele, q += 3) {
      const int deckung = kanaele == 4 ? p[3] : 255;
      // Without alpha the value stays. Otherwise white shows through: 100 at a coverage of 51
      // gives (5100 + 52020) / 255 = 224.
      for (int k = 0; k < 3; ++k) q[k] = uint8_t((p[k] * deckung + 255 * (255 - deckung)) / 255);
    }
  }
  return Hintergrundbild{jpegSchreiben(rgb.pixel.data(), b, h, 3, QUALITAET), b, h};
}

}  // namespace ostrel

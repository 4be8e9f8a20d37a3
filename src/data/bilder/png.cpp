/*
 * Borrows the pixels for a GdkPixbuf, has it write a PNG into a GLib buffer, and returns a copy of
 * that buffer.
 */
#include "data/bilder/png.h"

#include <gdk-pixbuf/gdk-pixbuf.h>

#include <stdexcept>
#include <string>

namespace ostrel {

Bytes pngSchreiben(const Bildpunkte& bild, int dpi) {
  // Nothing is copied here and no release function is given, so `bild` has to keep its pixels
  // until the unref below.
  GdkPixbuf* pixbuf = gdk_pixbuf_new_from_data(bild.pixel.data(), GDK_COLORSPACE_RGB, bild.kanaele == 4, 8, bild.breite,
                                               bild.hoehe, bild.breite * bild.kanaele, nullptr, nullptr);
  gchar* daten = nullptr;
  gsize laenge = 0;
  const std::string genau = std::to_string(dpi);
  const bool gut = pixbuf && (dpi ? gdk_pixbuf_save_to_buffer(pixbuf, &daten, &laenge, "png", nullptr, "x-dpi",
                                                              genau.c_str(), "y-dpi", genau.c_str(), nullptr)
                                  : gdk_pixbuf_save_to_buffer(pixbuf, &daten, &laenge, "png", nullptr, nullptr));
  // Before the throw, so that a failed write leaks no pixbuf.
  if (pixbuf) g_object_unref(pixbuf);
  if (!gut) throw std::runtime_error("PNG");
  std::string aus(daten, laenge);
  g_free(daten);
  return Bytes(std::move(aus));
}

}  // namespace ostrel

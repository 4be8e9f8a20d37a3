#include "data/bilder/bild_sicher.h"

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gtest/gtest.h>

namespace ostrel {
namespace {

std::string png(int breite, int hoehe, guint32 rgba) {
  GdkPixbuf* bild = gdk_pixbuf_new(GDK_COLORSPACE_RGB, TRUE, 8, breite, hoehe);
  gdk_pixbuf_fill(bild, rgba);
  gchar* daten = nullptr;
  gsize laenge = 0;
  gdk_pixbuf_save_to_buffer(bild, &daten, &laenge, "png", nullptr, nullptr);
  std::string aus(daten, laenge);
  g_free(daten);
  g_object_unref(bild);
  return aus;
}

TEST(BildSicher, SiehtZuerstNachDerGroesse) {
  const auto bild = bildSicherDekodieren(png(40, 20, 0x10203040));
  ASSERT_TRUE(bild);
  EXPECT_EQ(bild->pixel.size(), 40U * 20 * 4);
  EXPECT_EQ(std::vector(bild->pixel.begin(), bild->pixel.begin() + 4), (std::vector<uint8_t>{0x10, 0x20, 0x30, 0x40}));
  const auto klein = bildSicherDekodieren(png(40, 20, 0xff0000ff), 10);
  ASSERT_TRUE(klein);
  EXPECT_EQ(klein->breite * 100 + klein->hoehe, 1005);

  std::string riesig = png(40, 20, 0);
  riesig.replace(16, 8, std::string("\0\0\x4e\x20\0\0\x4e\x20", 8));  // 20000 × 20000
  EXPECT_FALSE(bildSicherDekodieren(riesig));
  EXPECT_FALSE(bildSicherDekodieren(std::string("kein Bild")));
  EXPECT_FALSE(bildSicherDekodieren(Bytes()));
  EXPECT_FALSE(bildSicherDekodieren(png(40, 20, 0).substr(0, 45)));
}

}  // namespace
}  // namespace ostrel

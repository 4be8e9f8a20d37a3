/*
 * Feeds the decoder pictures built in memory and checks pixels, sizes and refusals. A helper
 * writes small PNG files of one colour, and single bytes of finished files are then overwritten to
 * make them claim another size. Two tests also measure what a refusal costs: one the peak memory
 * of the process, the other the time that passes. The last test changes the time limit that the
 * whole process shares, so it has to put it back.
 */
#include "data/bilder/bild_sicher.h"

#include <gdk-pixbuf/gdk-pixbuf.h>
#include <gtest/gtest.h>
#include <sys/resource.h>

#include <chrono>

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
  // The colour comes back as it was filled in: it is not multiplied by its opacity of 0x40.
  EXPECT_EQ(std::vector(bild->pixel.begin(), bild->pixel.begin() + 4), (std::vector<uint8_t>{0x10, 0x20, 0x30, 0x40}));
  const auto klein = bildSicherDekodieren(png(40, 20, 0xff0000ff), {.laengste = 10});
  ASSERT_TRUE(klein);
  // Both sides in one number: 10 × 5 gives 10 * 100 + 5.
  EXPECT_EQ(klein->breite * 100 + klein->hoehe, 1005);

  std::string riesig = png(40, 20, 0);
  // In a PNG the width and height fill bytes 16 to 23, behind the signature and the length and
  // name of the first chunk. 400 million pixels are more than the 120 million allowed by default.
  riesig.replace(16, 8, std::string("\0\0\x4e\x20\0\0\x4e\x20", 8));  // 20000 × 20000
  EXPECT_FALSE(bildSicherDekodieren(riesig));
  EXPECT_FALSE(bildSicherDekodieren(std::string("kein Bild")));
  EXPECT_FALSE(bildSicherDekodieren(Bytes()));
  // The header chunk ends at byte 33, so the size can still be read, but the pixels are cut off.
  EXPECT_FALSE(bildSicherDekodieren(png(40, 20, 0).substr(0, 45)));
}

long hoechsterSpeicher() {  // of this process, in KB
  // This is a peak that never sinks, so the difference of two calls shows only memory beyond the
  // earlier peak.
  rusage r;
  getrusage(RUSAGE_SELF, &r);
  return r.ru_maxrss;
}

// 28 bytes that stand for 16384 × 16384 pixels of one colour. Its reader does not ask whether they are wanted.
TEST(BildSicher, WebpWirdVorDemLesenGemessen) {
  std::string webp("RIFF\x14\0\0\0WEBPVP8L\x08\0\0\0\x2f\xff\xff\xff\x0f\x88\x88\x08", 28);
  const long vorher = hoechsterSpeicher();
  EXPECT_FALSE(bildSicherDekodieren(webp));
  EXPECT_LT(hoechsterSpeicher() - vorher, 100'000);
  // 1 << 28 is exactly 16384 * 16384: a picture that just reaches the limit is still accepted.
  EXPECT_EQ(bildSicherMasse(webp, {.punkte = 1 << 28}), std::pair(16384, 16384));
  // The four bytes hold width and height, each less one, in 14 bits from the lowest on: 0x4c027
  // gives 39 and 19.
  webp.replace(21, 4, std::string("\x27\xc0\x04\x00", 4));  // 40 × 20
  EXPECT_EQ(bildSicherMasse(webp), std::pair(40, 20));
  const auto klein = bildSicherDekodieren(webp);
  ASSERT_TRUE(klein);
  EXPECT_EQ(klein->breite * 100 + klein->hoehe, 4020);
}

// Drawings are read by a process of their own, which is ended when one asks for too much.
TEST(BildSicher, ZeichnungenHaltenNiemandenAuf) {
  const auto svg = [](const std::string& inhalt) {
    return Bytes("<svg xmlns='http://www.w3.org/2000/svg' width='40' height='20'>" + inhalt + "</svg>");
  };
  const auto bild = bildSicherDekodieren(svg("<rect width='40' height='20' fill='#102030'/>"));
  ASSERT_TRUE(bild);
  EXPECT_EQ(bild->breite * 100 + bild->hoehe, 4020);
  EXPECT_EQ(std::vector(bild->pixel.begin(), bild->pixel.begin() + 4), (std::vector<uint8_t>{0x10, 0x20, 0x30, 0xff}));
  EXPECT_EQ(bildSicherMasse(svg("")), std::pair(40, 20));

  std::string filter = "<filter id='f' x='-9999' y='-9999' width='19999' height='19999' filterUnits='userSpaceOnUse'>";
  for (int i = 0; i < 200; ++i) filter += "<feTurbulence baseFrequency='0.01' numOctaves='99'/>";
  // 9000 × 9000 are 81 million pixels, below the limit, so the size alone does not refuse this
  // drawing. EXPECT goes on after a failure, so the old limit is restored below in that case too.
  bildRechnenHoechstens = 1;
  const auto beginn = std::chrono::steady_clock::now();
  EXPECT_FALSE(
      bildSicherDekodieren(Bytes("<svg xmlns='http://www.w3.org/2000/svg' width='9000' height='9000'>" + filter +
                                 "</filter><rect width='9000' height='9000' filter='url(#f)'/></svg>")));
  EXPECT_LT(std::chrono::steady_clock::now() - beginn, std::chrono::seconds(30));
  bildRechnenHoechstens = 10;
}

}  // namespace
}  // namespace ostrel

#include "oberflaeche/zoomflaeche.h"

#include <gtest/gtest.h>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/treiber.h"

namespace ostrel {
namespace {

// A plan of 1000 × 800 with a button at (400, 300), in a window of 500 × 400.
class Raumplan : public ZustandMit<ZoomSteuerung> {
 public:
  static inline int gedrueckt = 0, breite = -1;
  static inline uint32_t farbe = 0xFFD32F2F;
  static inline std::weak_ptr<Zustand> hier;
  void start() override { hier = weak_from_this(), gedrueckt = 0, breite = -1, farbe = 0xFFD32F2F; }
  Knoten bauen() override {
    Knoten plan = Zoomflaeche(Schichten({Malen([](cairo_t*, double, double) {}).groesse(1000, 800),
                                         Farbklecks(farbe, 100, false).als("fleck").platz({.links = 800, .oben = 600}),
                                         Knopf({.text = "Raum 12", .bei = [] { ++gedrueckt; }})
                                             .als("raum")
                                             .platz({.links = 400, .oben = 300, .breite = 100, .hoehe = 40})}),
                              {.steuerung = ein(), .max = 4})
                      .als("plan");
    return Zeile({std::move(plan).groesse(breite, -1)});
  }
};

// The place of the content below a point of the view.
Punkt unter(const ZoomSteuerung& s, Punkt p) { return s.ansicht().nachInnen(p); }

TEST(Zoomflaeche, ZeigtErstAllesUndZoomtUmDenZeiger) {
  const ZoomSteuerung s;
  Treiber t([&] { return teil<Raumplan>(s); }, 500, 400);
  EXPECT_EQ(s.ansicht(), (Ansicht{0.5, 0, 0}));
  EXPECT_EQ(t.ort("raum"), (Rechteck{200, 150, 50, 20}));
  t.tippe("raum");
  EXPECT_EQ(Raumplan::gedrueckt, 1);

  const Punkt vorher = unter(s, {250, 200});
  t.rad("plan", 0, -530, mod::strg);  // in the middle of the view
  t.zeitVor(500);
  EXPECT_GT(s.ansicht().skala, 1.5);
  EXPECT_NEAR(unter(s, {250, 200}).x, vorher.x, 1);
  EXPECT_NEAR(unter(s, {250, 200}).y, vorher.y, 1);
  t.rad("plan", 0, -5300, mod::strg);
  t.zeitVor(500);
  EXPECT_EQ(s.ansicht().skala, 4) << "the limit";
  t.tippe("raum");  // scrolls there
  EXPECT_EQ(Raumplan::gedrueckt, 2);
  t.rad("plan", 0, 9000, mod::strg);
  t.zeitVor(500);
  EXPECT_EQ(s.ansicht(), (Ansicht{0.1, 200, 160})) << "what fits lies in the middle";
}

TEST(Zoomflaeche, ZiehtRolltUndHoertAufTasten) {
  const ZoomSteuerung s;
  s.setzen({1, -100, -100});
  Treiber t([&] { return teil<Raumplan>(s); }, 500, 400);
  EXPECT_EQ(s.ansicht(), (Ansicht{1, -100, -100})) << "what was set before it was shown";
  t.zieheVon({450, 380}, {350, 300});
  EXPECT_EQ(s.ansicht(), (Ansicht{1, -200, -180}));
  t.zieheVon({100, 100}, {490, 390});
  EXPECT_EQ(s.ansicht(), (Ansicht{1, 0, 0})) << "no gap at the edge";
  t.rad("plan", 60, 90);
  t.zeitVor(500);
  EXPECT_EQ(s.ansicht(), (Ansicht{1, -60, -90}));
  t.ziehe("raum", -20, -10);
  EXPECT_EQ(s.ansicht(), (Ansicht{1, -80, -100})) << "a drag that begins on a control";
  EXPECT_EQ(Raumplan::gedrueckt, 0);

  t.taste("Ende");
  t.zeitVor(500);
  EXPECT_EQ(s.ansicht(), (Ansicht{1, -500, -400}));
  t.taste("0");
  t.zeitVor(500);
  EXPECT_EQ(s.ansicht(), (Ansicht{0.5, 0, 0}));
  Raumplan::breite = 250;
  Raumplan::hier.lock()->neuBauen();
  t.ruhe();
  EXPECT_EQ(s.ansicht(), (Ansicht{0.25, 0, 100})) << "still all of it";
}

TEST(Zoomflaeche, FingerSchwungUndZweiFinger) {
  const ZoomSteuerung s;
  s.setzen({1, -100, -100});
  Treiber t([&] { return teil<Raumplan>(s); }, 500, 400);
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", TRUE, nullptr);
  const auto finger = [&](int phase, int nr, double x, double y) {
    t.zeiger(phase, {.fenster = {x, y}, .nr = nr, .taste = 1, .geraet = Geraet::finger});
  };
  finger(0, 1, 300, 300);
  for (int i = 1; i <= 5; ++i) {
    t.zeitVor(10);
    finger(1, 1, 300 - 10 * i, 300);
  }
  finger(2, 1, 250, 300);
  const double x = s.ansicht().x;
  t.zeitVor(1000);
  EXPECT_LT(s.ansicht().x, x - 50) << "it goes on";
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", FALSE, nullptr);

  s.setzen({1, -200, -200});
  finger(0, 1, 200, 200);
  finger(0, 2, 300, 200);
  const Punkt mitte = unter(s, {250, 200});
  finger(1, 1, 150, 200);
  finger(1, 2, 350, 200);
  EXPECT_NEAR(s.ansicht().skala, 2, 1e-6);
  EXPECT_NEAR(unter(s, {250, 200}).x, mitte.x, 1);
  finger(2, 1, 150, 200);
  finger(2, 2, 350, 200);
}

// A changed child lies elsewhere in the window than GTK thinks.
TEST(Zoomflaeche, MaltGeaendertesWoManEsSieht) {
  const ZoomSteuerung s;
  Treiber t([&] { return teil<Raumplan>(s); }, 500, 400);
  const auto pixel = [&] {
    const Rechteck r = t.ort("fleck");
    GdkPixbuf* bild =
        gdk_pixbuf_get_from_window(gtk_widget_get_window(gtkFenster()), int(r.x + r.b / 2), int(r.y + r.h / 2), 1, 1);
    const guchar* p = gdk_pixbuf_get_pixels(bild);
    const uint32_t farbe = 0xFF000000u | p[0] << 16 | p[1] << 8 | p[2];
    g_object_unref(bild);
    return farbe;
  };
  ASSERT_TRUE(t.warteBis([&] { return pixel() == 0xFFD32F2F; }, 5000));
  Raumplan::farbe = 0xFF1565C0;
  Raumplan::hier.lock()->neuBauen();
  EXPECT_TRUE(t.warteBis([&] { return pixel() == 0xFF1565C0; }, 5000));
}

}  // namespace
}  // namespace ostrel

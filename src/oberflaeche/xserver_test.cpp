// The way from the X server through GDK into the layer.
#include <gtest/gtest.h>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/treiber.h"

// Last: X defines short words.
#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <X11/extensions/XTest.h>

namespace ostrel {
namespace {

// The driver hands its records to the layer. What the X server sends comes through GDK: here is one of each.
TEST(Fenster, NimmtEreignisseVomXServer) {
  TextSteuerung text;
  int getippt = 0;
  double gerollt = 0;
  Treiber t(
      [&] {
        return Zeigerflaeche(Spalte({Knopf({.text = "K", .bei = [&] { ++getippt; }}).als("k").links(),
                                     Eingabe({.steuerung = text}).als("feld")}),
                             {.rad = [&](const Zeiger& z) { return gerollt += z.dy, true; }})
            .voll();
      },
      400, 300);
  Display* x = gdk_x11_get_default_xdisplay();
  GdkWindow* w = gtk_widget_get_window(Fenster::widget());
  XSetInputFocus(x, gdk_x11_window_get_xid(w), RevertToParent, CurrentTime);
  const auto druecke = [&](const char* name, unsigned knopf) {
    int ox = 0, oy = 0;
    gdk_window_get_origin(w, &ox, &oy);
    const Rechteck r = t.ort(name);
    const double faktor = Fenster::pixelFaktor();
    XTestFakeMotionEvent(x, -1, static_cast<int>((ox + r.x + r.b / 2) * faktor),
                         static_cast<int>((oy + r.y + r.h / 2) * faktor), 0);
    for (const Bool unten : {True, False}) XTestFakeButtonEvent(x, knopf, unten, 0);
    XFlush(x);
  };
  druecke("k", 1);
  EXPECT_TRUE(t.warteBis([&] { return getippt == 1; }, 5000));
  druecke("k", 5);
  EXPECT_TRUE(t.warteBis([&] { return gerollt == 53; }, 5000)) << gerollt;
  druecke("feld", 1);
  EXPECT_TRUE(t.warteBis([&] { return t.fokus("feld"); }, 5000));
  for (const KeySym taste : {XK_a, XK_b})
    for (const Bool unten : {True, False}) XTestFakeKeyEvent(x, XKeysymToKeycode(x, taste), unten, 0);
  XFlush(x);
  EXPECT_TRUE(t.warteBis([&] { return text.text() == "ab"; }, 5000)) << text.text();
}

}  // namespace
}  // namespace ostrel

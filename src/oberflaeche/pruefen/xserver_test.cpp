// The way from the X server through GDK into the layer.
#include <gtest/gtest.h>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/pruefen/treiber_kern.h"
#include "oberflaeche/treiber.h"

// Last: X defines short words.
#include <gdk/gdkx.h>
#include <gtk/gtk.h>

#include <X11/extensions/XTest.h>

namespace ostrel {
namespace {

// The driver hands its records to the layer. What the X server sends comes through GDK: here is one of each.
TEST(Fenster, NimmtEreignisseVomXServer) {
  // Declared before the driver, because the builder refers to it by reference and the driver may
  // call it until the end of the test.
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
  // Fake keys go to the window that holds the X input focus, so it is given to ours before any are
  // sent.
  XSetInputFocus(x, gdk_x11_window_get_xid(w), RevertToParent, CurrentTime);
  // Clicks the middle of a named element. GDK gives the window's origin and the element's place in
  // logical units while XTest wants device pixels, so the sum is scaled last: origin 100, x 10,
  // width 40 and factor 2 give (100 + 10 + 20) * 2 = 260.
  const auto druecke = [&](const char* name, unsigned knopf) {
    int ox = 0, oy = 0;
    gdk_window_get_origin(w, &ox, &oy);
    const Rechteck r = t.ort(name);
    const double faktor = Fenster::pixelFaktor();
    XTestFakeMotionEvent(x, -1, int((ox + r.x + r.b / 2) * faktor), int((oy + r.y + r.h / 2) * faktor), 0);
    for (const Bool unten : {True, False}) XTestFakeButtonEvent(x, knopf, unten, 0);
    // Xlib keeps requests in a buffer; without the flush the wait that follows could begin before
    // the server has them.
    XFlush(x);
  };
  druecke("k", 1);
  EXPECT_TRUE(t.warteBis([&] { return getippt == 1; }, 5000));
  // X reports a wheel turned down as button 5. The pointer is over the button, yet the roll has to
  // reach the surface around it, and exactly once: a second count would miss 53.
  druecke("k", 5);
  EXPECT_TRUE(t.warteBis([&] { return gerollt == 53; }, 5000)) << gerollt;
  druecke("feld", 1);
  EXPECT_TRUE(t.warteBis([&] { return t.fokus("feld"); }, 5000));
  // XTest sends key codes, not letters, so the keymap is asked for the keys and turns them into
  // letters again on the way in.
  for (const KeySym taste : {XK_a, XK_b})
    for (const Bool unten : {True, False}) XTestFakeKeyEvent(x, XKeysymToKeycode(x, taste), unten, 0);
  XFlush(x);
  EXPECT_TRUE(t.warteBis([&] { return text.text() == "ab"; }, 5000)) << text.text();
}

// A second window, as of a file manager, from which a file is dragged into ours. It offers a text for it, too.
TEST(Fenster, NimmtDateienUndTextAusAnderenProgrammen) {
  std::vector<std::string> pfade;
  TextSteuerung text("vor ");
  Punkt ort;
  Treiber t(
      [&] {
        // The strip 40 high on top takes no drops; the first drag ends in it.
        return Spalte(
            {Abstand(400, 40), Eingabe({.steuerung = text}).als("feld"),
             Ablage(Abstand(400, 200),
                    {.darf = [](const std::any& d, Punkt) { return std::any_cast<FremdeDateien>(&d) != nullptr; },
                     .fallen =
                         [&](std::any d, Punkt p) {
                           // This form of any_cast throws on another type; it relies on darf
                           // having let nothing but FremdeDateien through.
                           pfade = std::any_cast<FremdeDateien>(d).pfade;
                           ort = p;
                         }})
                 .als("ablage")
                 .hoch()});
      },
      400, 300);
  // A popup is not placed by the window manager, so it stays at 600, 400, where ziehe() counts on
  // finding it.
  GtkWidget* andere = gtk_window_new(GTK_WINDOW_POPUP);
  gtk_window_move(GTK_WINDOW(andere), 600, 400);
  gtk_window_set_default_size(GTK_WINDOW(andere), 100, 100);
  // Comes before the targets are added, since they are added to a drag source that already exists.
  gtk_drag_source_set(andere, GDK_BUTTON1_MASK, nullptr, 0, GDK_ACTION_COPY);
  gtk_drag_source_add_uri_targets(andere);
  gtk_drag_source_add_text_targets(andere);
  // Answers both kinds of target: setting URIs fails when text was asked for, and then the text is
  // given. Of the two URIs one is a local file with escaped letters, the other is none and must
  // not turn up in the paths.
  const auto geben = +[](GtkWidget*, GdkDragContext*, GtkSelectionData* d, guint, guint, gpointer) {
    char eins[] = "file:///tmp/Gr%C3%B6%C3%9Fe%201.pdf", zwei[] = "https://example.org/2.pdf";
    char* uris[] = {eins, zwei, nullptr};
    if (!gtk_selection_data_set_uris(d, uris)) gtk_selection_data_set_text(d, "Größe", -1);
  };
  g_signal_connect(andere, "drag-data-get", G_CALLBACK(geben), nullptr);
  bool ende = false;
  const auto geendet = +[](GtkWidget*, GdkDragContext*, bool* e) { *e = true; };
  g_signal_connect(andere, "drag-end", G_CALLBACK(geendet), &ende);
  gtk_widget_show(andere);
  t.ruhe();

  Display* x = gdk_x11_get_default_xdisplay();
  int ox = 0, oy = 0;
  gdk_window_get_origin(gtk_widget_get_window(Fenster::widget()), &ox, &oy);
  const double faktor = Fenster::pixelFaktor();
  // Takes places on the screen. The condition is never met, so the wait runs its full time and GTK
  // can handle each movement before the next.
  const auto nach = [&](double px, double py) {
    XTestFakeMotionEvent(x, -1, int(px * faktor), int(py * faktor), 0);
    XFlush(x);
    t.warteBis([] { return false; }, 60);
  };
  // Drags from the middle of the other window to a place in ours. It goes in steps, as GTK begins
  // a drag after some movement with the button held. With our window at 0, 0 and the target 150,
  // 20, the first step goes to 550, 364.
  const auto ziehe = [&](double px, double py) {
    ende = false;
    nach(650, 450);
    XTestFakeButtonEvent(x, 1, True, 0);
    for (int i = 1; i <= 5; ++i) nach(650 + (ox + px - 650) * i / 5, 450 + (oy + py - 450) * i / 5);
    nach(ox + px, oy + py);
    XTestFakeButtonEvent(x, 1, False, 0);
    XFlush(x);
    // The end is reported for a refused drop as well, so it can be waited for in every case.
    EXPECT_TRUE(t.warteBis([&] { return ende; }, 5000));
    t.warteBis([] { return false; }, 200);  // until the X server has let go of the pointer
  };
  ziehe(150, 20);  // nobody takes them there
  EXPECT_TRUE(pfade.empty());
  const Rechteck feld = t.ort("feld");
  // Near the right edge the place lies behind the text, so what is dropped is appended to "vor ".
  ziehe(feld.x + feld.b - 20, feld.y + feld.h / 2);
  EXPECT_TRUE(t.warteBis([&] { return text.text() == "vor Größe"; }, 5000)) << text.text();
  EXPECT_TRUE(t.fokus("feld"));
  EXPECT_TRUE(pfade.empty());
  ziehe(150, 160);
  EXPECT_TRUE(t.warteBis([&] { return !pfade.empty(); }, 5000));
  EXPECT_EQ(pfade, std::vector<std::string>{"/tmp/Größe 1.pdf"});
  // The place arrives relative to the drop area, not to the window.
  EXPECT_EQ(ort, (Punkt{150, 160 - t.ort("ablage").y}));
  gtk_widget_destroy(andere);
}

// Collects the tree views below w, at any depth. gtk_container_forall also visits the inner
// children that a container keeps to itself, and a file chooser is built from such.
void dateilisten(GtkWidget* w, gpointer liste) {
  if (GTK_IS_TREE_VIEW(w)) static_cast<std::vector<GtkWidget*>*>(liste)->push_back(w);
  if (GTK_IS_CONTAINER(w)) gtk_container_forall(GTK_CONTAINER(w), dateilisten, liste);
}

// A drag that fails would leave a list behind that brings the program down later.
TEST(Dateidialog, NothingIsDraggedOutOfIt) {
  Treiber t([] { return Text("da"); }, 400, 300);
  // The real dialog has to open here instead of a prepared answer.
  pruefungSetzen(false);
  bool zu = false;
  // The flag is a parameter and not a capture: parameters live on in the coroutine, while the
  // lambda with its captures is gone after this statement.
  starten([](bool& zu) -> Aufgabe<> {
    co_await dateiOeffnen({});
    zu = true;
  }(zu));
  GtkWidget* dialog = nullptr;
  ASSERT_TRUE(t.warteBis([&] {
    GList* fenster = gtk_window_list_toplevels();
    for (GList* l = fenster; l; l = l->next)
      if (GTK_IS_FILE_CHOOSER_DIALOG(l->data) && gtk_widget_get_mapped(GTK_WIDGET(l->data)))
        dialog = GTK_WIDGET(l->data);
    // The list belongs to the caller, the windows in it do not.
    g_list_free(fenster);
    return dialog != nullptr;
  }));
  std::vector<GtkWidget*> listen;
  dateilisten(dialog, &listen);
  // Without a list found, the loop below would pass without having looked at anything.
  EXPECT_FALSE(listen.empty());
  for (GtkWidget* liste : listen) EXPECT_EQ(gtk_drag_source_get_target_list(liste), nullptr);
  gtk_dialog_response(GTK_DIALOG(dialog), GTK_RESPONSE_CANCEL);
  EXPECT_TRUE(t.warteBis([&] { return zu; }));
  pruefungSetzen(true);
}

}  // namespace
}  // namespace ostrel

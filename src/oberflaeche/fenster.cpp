// The window: opens it, feeds its events to the layer, and asks before it closes.
#include "oberflaeche/fenster.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <thread>

#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/navigator_kern.h"
#include "oberflaeche/kern/tastatur_kern.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/pruefen/treiber_kern.h"
#include "oberflaeche/schreiben/schreibwerk.h"
#include "oberflaeche/sitzungsende.h"
#include "oberflaeche/thema.h"

namespace ostrel {

void kopfleisteSetzen(GtkWindow* fenster);  // kopfleiste.cpp

namespace {

constexpr double radschritt = 53;    // pixels for one notch of the wheel
constexpr int ERSTES_BILD_MS = 300;  // longer no window waits for its first picture

// There is one window at a time: oeffnen does nothing while this is set. schliessen empties it at
// once, although the widget itself is destroyed in a later turn.
GtkWidget* fenster = nullptr;
GMainLoop* schleife = nullptr;
std::function<Aufgabe<bool>()> darfSchliessen;
// fragt is up while the question before closing is open. imVollen follows what the desktop
// reports, not what was asked for.
bool fragt = false, imVollen = false;
int gehalten = 0;  // who wants to be in the first picture, and is not ready yet
bool gemalt = false;
// Waits for the first picture; erschienenMelden empties it.
std::vector<std::function<void()>> nachher;

// Gives the place relative to the root widget. An event counts from its own GDK window, so the way
// up to the toplevel is added: (5, 5) in a child window at (100, 40) is (105, 45), and with the
// root at (0, 37) the result is (105, 8).
Punkt ortVon(GdkEvent* e) {
  double x = 0, y = 0;
  gdk_event_get_coords(e, &x, &y);
  GdkWindow* w = gdk_event_get_window(e);
  GdkWindow* oben = gtk_widget_get_window(fenster);
  while (w && w != oben) {
    gdk_window_coords_to_parent(w, x, y, &x, &y);
    w = gdk_window_get_effective_parent(w);
  }
  GtkAllocation a;
  gtk_widget_get_allocation(wurzelWidget(), &a);
  return {x - a.x, y - a.y};
}

Geraet geraetVon(GdkEvent* e) {
  GdkDevice* d = gdk_event_get_source_device(e);
  if (!d) return Geraet::maus;
  switch (gdk_device_get_source(d)) {
    case GDK_SOURCE_PEN:
      return Geraet::stift;
    case GDK_SOURCE_ERASER:
      return Geraet::radierer;
    case GDK_SOURCE_TOUCHSCREEN:
      return Geraet::finger;
    case GDK_SOURCE_TOUCHPAD:
      return Geraet::tastfeld;
    default:
      break;
  }
  // Where the device's source does not settle it, the tool in use can still tell a pen or an
  // eraser from a mouse.
  const GdkDeviceTool* werkzeug = gdk_event_get_device_tool(e);
  if (!werkzeug) return Geraet::maus;
  const auto art = gdk_device_tool_get_tool_type(const_cast<GdkDeviceTool*>(werkzeug));
  return art == GDK_DEVICE_TOOL_TYPE_ERASER ? Geraet::radierer
         : art == GDK_DEVICE_TOOL_TYPE_PEN  ? Geraet::stift
                                            : Geraet::maus;
}

Zeiger zeigerVon(GdkEvent* e) {
  Zeiger z;
  z.fenster = z.ort = ortVon(e);
  GdkModifierType s = GdkModifierType(0);
  gdk_event_get_state(e, &s);
  z.mods = (s & GDK_SHIFT_MASK ? mod::umschalt : 0) | (s & GDK_CONTROL_MASK ? mod::strg : 0) |
           (s & GDK_MOD1_MASK ? mod::alt : 0) | (s & GDK_SUPER_MASK ? mod::super : 0);
  guint taste = 0;
  if (gdk_event_get_button(e, &taste)) z.taste = int(taste);
  z.geraet = geraetVon(e);
  gdk_event_get_axis(e, GDK_AXIS_PRESSURE, &z.druck);
  if (GdkEventSequence* folge = gdk_event_get_event_sequence(e)) {
    // The sequence's address tells fingers apart. The mask keeps the number within an int, and the
    // added 1 keeps it from being 0.
    z.nr = 1 + int(reinterpret_cast<uintptr_t>(folge) & 0x3fffffff);
    // A touch has no button, so it is given the number of the primary one and can be treated like
    // a press.
    z.taste = 1;
    z.geraet = Geraet::finger;
  }
  return z;
}

bool imInhalt(Punkt p) {
  GtkAllocation a;
  gtk_widget_get_allocation(wurzelWidget(), &a);
  // The left and top edges belong to the content, the right and bottom ones do not: with a width
  // of 800, x = 799 is inside and 800 is outside.
  return p.x >= 0 && p.y >= 0 && p.x < a.width && p.y < a.height;
}

void rad(GdkEvent* e) {
  Zeiger z = zeigerVon(e);
  GdkScrollDirection richtung;
  if (gdk_event_get_scroll_deltas(e, &z.dx, &z.dy)) {
    // A fraction of a notch, such as 0.3, marks a finely scrolling device; whole steps count as a
    // wheel.
    z.fein = std::abs(z.dy) != std::round(std::abs(z.dy)) || std::abs(z.dx) != std::round(std::abs(z.dx));
  } else if (gdk_event_get_scroll_direction(e, &richtung)) {
    z.dy = richtung == GDK_SCROLL_DOWN ? 1 : richtung == GDK_SCROLL_UP ? -1 : 0;
    z.dx = richtung == GDK_SCROLL_RIGHT ? 1 : richtung == GDK_SCROLL_LEFT ? -1 : 0;
  }
  // With Shift, a wheel that only knows up and down scrolls sideways. One notch down is then dx =
  // 53 and dy = 0 after the next step.
  if (z.umschalt() && z.dx == 0 && !z.fein) std::swap(z.dx, z.dy);
  z.dx *= radschritt, z.dy *= radschritt;
  if (z.dx || z.dy) radEreignis(z);
}

// GTK gives the scale since the gesture began, while zoomEreignis gets the step since the last
// event: scales of 1.2 and then 1.5 give the factors 1.2 and 1.25. The last scale is kept between
// calls and reset when a gesture begins.
void kneifen(GdkEvent* e) {
  static double vorher = 1;
  const auto& k = e->touchpad_pinch;
  if (k.phase == GDK_TOUCHPAD_GESTURE_PHASE_BEGIN) vorher = 1;
  const bool ende = k.phase == GDK_TOUCHPAD_GESTURE_PHASE_END || k.phase == GDK_TOUCHPAD_GESTURE_PHASE_CANCEL;
  const double faktor = k.scale > 0 && vorher > 0 ? k.scale / vorher : 1;
  vorher = k.scale;
  zoomEreignis(ortVon(e), faktor, {k.dx, k.dy}, ende);
}

// False before the root is built and once the window is closed, so that ereignis leaves those
// events to GTK.
bool unserFenster(GdkEvent* e) {
  GdkWindow* w = gdk_event_get_window(e);
  return fenster && w && gtk_widget_get_window(fenster) == gdk_window_get_effective_toplevel(w) && wurzelWidget();
}

// While a pointer is held down, its events stay with the layer even outside the content, so a drag
// that leaves it still gets its moves and its release.
void zeigerGeben(Phase phase, GdkEvent* e) {
  const Zeiger z = zeigerVon(e);
  zeigerfensterSetzen(gdk_event_get_window(e));
  // The desktop's own title bar belongs to GTK.
  if (!imInhalt(z.fenster) && !zeigerGedrueckt()) {
    if (phase == Phase::bewegt) zeigerWeg();
    gtk_main_do_event(e);
    return;
  }
  zeigerEreignis(phase, z);
}

// Receives the events of the whole program in GTK's place. What is not passed to gtk_main_do_event
// here does not reach a widget, so a new case must decide between the layer, GTK or both.
void ereignis(GdkEvent* e, gpointer) {
  if (!unserFenster(e)) return gtk_main_do_event(e);
  if (e->type == GDK_BUTTON_PRESS || e->type == GDK_TOUCH_BEGIN || e->type == GDK_KEY_PRESS) ++tastendruecke;
  switch (e->type) {
    case GDK_BUTTON_PRESS:
    case GDK_BUTTON_RELEASE:
    case GDK_MOTION_NOTIFY: {
      if (gdk_event_get_pointer_emulated(e)) return;  // the same finger comes as a touch event
      const Phase phase = e->type == GDK_BUTTON_PRESS     ? Phase::auf
                          : e->type == GDK_BUTTON_RELEASE ? Phase::ab
                                                          : Phase::bewegt;
      return zeigerGeben(phase, e);
    }
    case GDK_2BUTTON_PRESS:
    case GDK_3BUTTON_PRESS:
      // GDK sends these in addition to the ordinary presses, which have been handled already. GTK
      // gets them only where none of our elements lies, as on the title bar.
      if (treffer(ortVon(e)).empty()) gtk_main_do_event(e);
      return;
    case GDK_TOUCH_BEGIN:
      return zeigerGeben(Phase::auf, e);
    case GDK_TOUCH_UPDATE:
      return zeigerGeben(Phase::bewegt, e);
    case GDK_TOUCH_END:
      return zeigerGeben(Phase::ab, e);
    case GDK_TOUCH_CANCEL:
      zeigerEreignis(Phase::verloren, zeigerVon(e));
      return;
    case GDK_GRAB_BROKEN:
      // Whoever held the pointer will get no release any more, so the layer is told that it is
      // lost.
      zeigerEreignis(Phase::verloren, {});
      return gtk_main_do_event(e);
    case GDK_SCROLL:
      if (!gdk_event_get_pointer_emulated(e)) rad(e);
      return;
    case GDK_TOUCHPAD_PINCH:
      return kneifen(e);
    case GDK_ENTER_NOTIFY:  // GTK would prepare hints of its own
      if (!imInhalt(ortVon(e))) gtk_main_do_event(e);
      return;
    case GDK_LEAVE_NOTIFY:
      // GDK_NOTIFY_INFERIOR means that the pointer only went into a child window and is still
      // within ours.
      if (e->crossing.window == gtk_widget_get_window(fenster) && e->crossing.detail != GDK_NOTIFY_INFERIOR)
        zeigerWeg();
      return gtk_main_do_event(e);
    case GDK_KEY_PRESS:
    case GDK_KEY_RELEASE:
      tasteEreignis(&e->key);
      return;
    case GDK_FOCUS_CHANGE:
      // Keys let go while another window has the focus are not reported here, so they are all
      // released now.
      if (!e->focus_change.in) alleTastenLos();
      gtk_main_do_event(e);
      return;
    default:
      gtk_main_do_event(e);
  }
}

Aufgabe<bool> darfZu() {
  // A second wish to close, while the first question is still open, is refused instead of asking
  // twice.
  if (std::exchange(fragt, true)) co_return false;
  bool ja = true;
  try {
    if (darfSchliessen) ja = co_await darfSchliessen();
  } catch (...) {
    // Without this, an exception would leave fragt up, and later attempts to close would all be
    // refused.
    fragt = false;
    throw;
  }
  fragt = false;
  co_return ja;
}

Aufgabe<> schliessenFragen() {
  if (co_await darfZu()) Fenster::schliessen();
}

// ---------------------------------------------------------------- files and text from other programs

Punkt zugOrt(gint x, gint y) {  // below the title bar that the window may paint itself
  GtkAllocation a;
  gtk_widget_get_allocation(wurzelWidget(), &a);
  return {double(x - a.x), double(y - a.y)};
}

// Finds the format that both sides know. arten fills a list made only for this search; the result
// is an atom and outlives the list.
GdkAtom angeboten(GtkWidget* w, GdkDragContext* zug, void (*arten)(GtkTargetList*, guint)) {
  GtkTargetList* liste = gtk_target_list_new(nullptr, 0);
  arten(liste, 0);
  const GdkAtom ziel = gtk_drag_dest_find_target(w, zug, liste);
  gtk_target_list_unref(liste);
  return ziel;
}

// What to ask the other program for here. File managers offer the names of their files as text, too.
GdkAtom zugZiel(GtkWidget* w, GdkDragContext* zug, Punkt ort) {
  const GdkAtom dateien = angeboten(w, zug, gtk_target_list_add_uri_targets);
  // The names of the files are not known before the drop, so an empty FremdeDateien stands for
  // them while they hover.
  if (dateien != GDK_NONE && fremdesSchwebt(FremdeDateien{}, ort)) return dateien;
  return schreibbaresBei(ort) ? angeboten(w, zug, gtk_target_list_add_text_targets) : GDK_NONE;
}

gboolean zugBewegt(GtkWidget* w, GdkDragContext* zug, gint x, gint y, guint zeit, gpointer) {
  const bool ja = zugZiel(w, zug, zugOrt(x, y)) != GDK_NONE;
  // An action of 0 shows the other program that nothing can be dropped here. The handler still
  // returns TRUE, since it has answered for this place.
  gdk_drag_status(zug, ja ? GDK_ACTION_COPY : GdkDragAction(0), zeit);
  return TRUE;
}

gboolean zugFaellt(GtkWidget* w, GdkDragContext* zug, gint x, gint y, guint zeit, gpointer) {
  const GdkAtom ziel = zugZiel(w, zug, zugOrt(x, y));
  fremdesWeg();
  if (ziel == GDK_NONE) return FALSE;
  // The data comes later, through "drag-data-received", and zugDaten ends the drag.
  gtk_drag_get_data(w, zug, ziel, zeit);
  return TRUE;
}

// The field is looked up again at the place of the drop. False if there is no text or no field to
// take it.
bool textFaellt(GtkSelectionData* daten, Punkt ort) {
  guchar* text = gtk_selection_data_get_text(daten);
  Schreibwerk* feld = text ? schreibbaresBei(ort) : nullptr;
  if (feld) geschuetzt([&] { feld->fallenLassen(ort, reinterpret_cast<char*>(text)); });
  g_free(text);
  return feld != nullptr;
}

void zugDaten(GtkWidget*, GdkDragContext* zug, gint x, gint y, GtkSelectionData* daten, guint, guint zeit, gpointer) {
  FremdeDateien dateien;
  gchar** uris = gtk_selection_data_get_uris(daten);
  for (gchar** u = uris; u && *u; ++u) {
    if (gchar* pfad = g_filename_from_uri(*u, nullptr, nullptr)) {
      dateien.pfade.emplace_back(pfad);
      g_free(pfad);
    }
  }
  const Punkt ort = zugOrt(x, y);
  const bool ja =
      wurzel && (uris ? !dateien.pfade.empty() && fremdesFaellt(std::move(dateien), ort) : textFaellt(daten, ort));
  g_strfreev(uris);
  // The other program waits for this call, so it is made on failure, too. FALSE tells it to keep
  // its original, as this was a copy.
  gtk_drag_finish(zug, ja, FALSE, zeit);
}

void zuegeAnnehmen() {
  // With no defaults, GTK neither answers nor fetches anything by itself; the handlers connected
  // here do both.
  gtk_drag_dest_set(fenster, GtkDestDefaults(0), nullptr, 0, GDK_ACTION_COPY);
  g_signal_connect(fenster, "drag-motion", G_CALLBACK(zugBewegt), nullptr);
  g_signal_connect(fenster, "drag-leave",
                   G_CALLBACK(+[](GtkWidget*, GdkDragContext*, guint, gpointer) { fremdesWeg(); }), nullptr);
  g_signal_connect(fenster, "drag-drop", G_CALLBACK(zugFaellt), nullptr);
  g_signal_connect(fenster, "drag-data-received", G_CALLBACK(zugDaten), nullptr);
}

// Some of them run a loop of their own, which would outlive ours.
void desktopDialogeAbbrechen() {
  GList* const alle = gtk_window_list_toplevels();
  // An answer can destroy a dialog, and others with it. The extra references keep the entries of
  // the list valid until the loop is through.
  g_list_foreach(
      alle, [](gpointer w, gpointer) { g_object_ref(w); }, nullptr);
  for (const GList* w = alle; w; w = w->next)
    if (GTK_IS_DIALOG(w->data)) gtk_dialog_response(GTK_DIALOG(w->data), GTK_RESPONSE_DELETE_EVENT);
  g_list_free_full(alle, g_object_unref);
}

// The desktop's font, as GTK takes it for plain text.
PangoFontDescription* textschrift(GdkScreen* schirm) {
  gchar* name = nullptr;
  g_object_get(gtk_settings_get_default(), "gtk-font-name", &name, nullptr);
  PangoFontDescription* schrift = pango_font_description_from_string(name ? name : "Sans 10");
  g_free(name);
  const double dpi = gdk_screen_get_resolution(schirm);
  // Points become pixels: 10 points at 96 dpi are 10 * 96 / 72 = 13.3. Without a known resolution
  // 96 is assumed; a size already given in pixels stays as it is.
  if (!pango_font_description_get_size_is_absolute(schrift))
    pango_font_description_set_absolute_size(schrift,
                                             pango_font_description_get_size(schrift) * (dpi > 0 ? dpi : 96) / 72);
  return schrift;
}

// Another thread looks for the fonts of the first picture and reads them. They belong to a map that the main thread
// must leave alone until then.
std::jthread schriftenLesen() {
  PangoFontMap* vorrat = pango_cairo_font_map_new();
  // The new map must be the default before the context is made, or the context would use another
  // one. The default keeps its own reference, so ours can go.
  pango_cairo_font_map_set_default(PANGO_CAIRO_FONT_MAP(vorrat));
  g_object_unref(vorrat);
  GdkScreen* schirm = gdk_screen_get_default();
  PangoContext* kontext = gdk_pango_context_get_for_screen(schirm);
  PangoFontDescription* schrift = textschrift(schirm);
  pango_context_set_font_description(kontext, schrift);
  pango_font_description_free(schrift);
  return std::jthread([kontext] {
    // Measuring makes Pango load the fonts, once in the normal weight, then in 500 and 600.
    for (const char* text : {"Seite", "<span weight='500'>Seite</span>", "<span weight='600'>Seite</span>"}) {
      PangoLayout* l = pango_layout_new(kontext);
      pango_layout_set_markup(l, text, -1);
      pango_layout_get_pixel_size(l, nullptr, nullptr);
      g_object_unref(l);
    }
    // The context was handed over to this thread, which therefore releases it.
    g_object_unref(kontext);
  });
}

// Beside the desktop's panels, which not every desktop tells, and with the title bar.
bool passtAufSchirm(int breite, int hoehe) {
  constexpr int leisten = 100;
  GdkDisplay* schirme = gdk_display_get_default();
  GdkMonitor* schirm = gdk_display_get_primary_monitor(schirme);
  if (!schirm) schirm = gdk_display_get_monitor(schirme, 0);
  if (!schirm) return true;
  GdkRectangle platz;
  gdk_monitor_get_workarea(schirm, &platz);
  // On a work area 1080 high, a window of 980 still fits and one of 981 does not. Without a
  // monitor to ask, the window is taken to fit.
  return breite <= platz.width && hoehe + leisten <= platz.height;
}

void erschienenMelden() {
  gemalt = true;
  // The list is emptied before its functions are handed to the loop, so each is passed on once,
  // and one that is added later starts a new list.
  for (auto& f : std::exchange(nachher, {})) Schleife::instanz().spaeter(std::move(f));
}

}  // namespace

GtkWidget* gtkFenster() { return fenster; }
GtkWidget* wurzelWidget() { return wurzel ? wurzel->koerper().w : nullptr; }

void Fenster::vorbereiten() {
  // The thread is joined when this variable goes out of scope. The theme is set up beside it, and
  // on return the font map is free for the main thread.
  const std::jthread schriften = schriftenLesen();
  Thema::einrichten();
}

void Fenster::oeffnen(FensterArt art) {
  if (fenster) return;
  if (!gtk_init_check(nullptr, nullptr)) throw std::runtime_error("no display");
  gemalt = pruefungLaeuft();  // tests have a time of their own
  Schleife::instanz().bildAussteht = Abgleich::bildAussteht;
  Thema::einrichten();
  fenster = gtk_window_new(GTK_WINDOW_TOPLEVEL);
  auto* f = GTK_WINDOW(fenster);
  gtk_window_set_title(f, art.titel.c_str());
  gtk_window_set_default_size(f, art.breite, art.hoehe);
  if (!pruefungLaeuft() && !passtAufSchirm(art.breite, art.hoehe)) gtk_window_maximize(f);
  kopfleisteSetzen(f);
  gtk_style_context_add_class(gtk_widget_get_style_context(fenster), "ostrel");
  gtk_widget_add_events(fenster, GDK_BUTTON_PRESS_MASK | GDK_BUTTON_RELEASE_MASK | GDK_POINTER_MOTION_MASK |
                                     GDK_SCROLL_MASK | GDK_SMOOTH_SCROLL_MASK | GDK_TOUCH_MASK |
                                     GDK_TOUCHPAD_GESTURE_MASK | GDK_LEAVE_NOTIFY_MASK);
  fokusVerfolgen(fenster);
  gdk_event_handler_set(ereignis, nullptr, nullptr);
  g_signal_connect(fenster, "delete-event", G_CALLBACK(+[](GtkWidget*, GdkEvent*, gpointer) -> gboolean {
                     // The question runs in a later turn, and TRUE keeps GTK from destroying the
                     // window before the answer is there.
                     Schleife::instanz().spaeter([] { starten(schliessenFragen()); });
                     return TRUE;
                   }),
                   nullptr);
  g_signal_connect(fenster, "window-state-event",
                   G_CALLBACK(+[](GtkWidget*, GdkEventWindowState* e, gpointer) -> gboolean {
                     imVollen = e->new_window_state & GDK_WINDOW_STATE_FULLSCREEN;
                     return FALSE;
                   }),
                   nullptr);
  // Another screen, or other settings: all pictures are made for the old scale.
  g_signal_connect(fenster, "notify::scale-factor", G_CALLBACK(+[](GtkWidget*, GParamSpec*, gpointer) {
                     // Rebuilding waits for a later turn, outside GTK's notification.
                     Schleife::instanz().spaeter([] { allesNeuBauen(); });
                   }),
                   nullptr);
  zuegeAnnehmen();

  wurzel = Abgleich::einbauen(nullptr, navigator(std::move(art.inhalt)));
  gtk_container_add(GTK_CONTAINER(fenster), wurzelWidget());
  if (pruefungLaeuft()) {
    bildJetzt();
  } else {
    // In the size that it will have: so its pages are drawn while the desktop makes the window. Then GTK decides, which
    // adds what it paints around it.
    GtkAllocation platz{0, 0, art.breite, art.hoehe}, unbekannt;
    gtk_widget_get_allocation(fenster, &unbekannt);
    gtk_widget_set_allocation(fenster, &platz);
    bildJetzt();
    gtk_widget_set_allocation(fenster, &unbekannt);
    gtk_widget_realize(fenster);
    bildJetzt();
    const auto fertig = [&] { return gehalten == 0 && !Abgleich::neubauAussteht() && art.bereit(); };
    // Waits until nobody holds the picture back, no rebuild is due and the caller is ready, but
    // for 300 ms at most; then the window is shown as it is.
    Schleife::instanz().laufenBis(fertig, ERSTES_BILD_MS);
  }
  gtk_widget_show(fenster);
  // The frame clock belongs to the realized window, so it is asked for after show. The handler
  // removes itself after the first painting and uses the address of gemalt as its mark, so that
  // other handlers on the clock stay.
  g_signal_connect(gtk_widget_get_frame_clock(fenster), "after-paint", G_CALLBACK(+[](GdkFrameClock* uhr, gpointer) {
                     g_signal_handlers_disconnect_by_data(uhr, &gemalt);
                     geschuetzt(erschienenMelden);
                   }),
                   &gemalt);
  if (!art.anwendungsId.empty())
    nachErstemBild([symbol = art.anwendungsId] {  // finding it means reading the desktop's icon themes
      if (fenster) gtk_window_set_icon_name(GTK_WINDOW(fenster), symbol.c_str());
    });
  // When the user resizes the window, GTK lays out first: what is built for its size follows in the same frame.
  g_signal_connect_after(gtk_widget_get_frame_clock(fenster), "layout", G_CALLBACK(+[](GdkFrameClock*, gpointer) {
                           if (Abgleich::neubauAussteht()) bildJetzt();
                         }),
                         nullptr);
  bildJetzt();
}

// Whoever keeps the result delays the first picture. The pointer does not own the window: its
// deleter only lowers the count, once the last copy is gone. Null if there is no window or it is
// already visible.
std::shared_ptr<void> Fenster::erstesBildHalten() {
  if (!fenster || gtk_widget_get_visible(fenster)) return nullptr;
  ++gehalten;
  return {fenster, [](void*) { --gehalten; }};
}

bool Fenster::erschienen() { return gemalt; }
void Fenster::nachErstemBild(std::function<void()> f) {
  nachher.push_back(std::move(f));
  // After the first picture there is nothing to wait for, so the function goes to the loop right
  // away.
  if (gemalt) erschienenMelden();
}
void Fenster::nachErstemBild(Zustand& teil) {
  // A part built after the first picture needs no second building. The weak pointer lets the part
  // go while it waits.
  if (gemalt) return;
  nachErstemBild([ich = teil.weak_from_this()] {
    if (const auto z = ich.lock()) z->neuBauen();
  });
}

// Takes the content down first and the GTK window in a later turn. offen() is already false in
// between, and a second call returns at once.
void Fenster::schliessen() {
  if (!fenster) return;
  Abgleich::abbauen(std::move(wurzel));
  Abgleich::verabschieden();
  // Whoever waited for an answer goes on once more and ends, while the loop still runs.
  Schleife::instanz().spaeter([f = std::exchange(fenster, nullptr)] {
    desktopDialogeAbbrechen();
    gtk_widget_destroy(f);
    // The loop ends one turn after the window is destroyed, which leaves room for what the
    // dialogs' answers have set going.
    Schleife::instanz().spaeter([] {
      if (schleife) g_main_loop_quit(schleife);
    });
  });
  zeigerfensterSetzen(nullptr);
  darfSchliessen = nullptr;
  gemalt = false;
  nachher.clear();
}

bool Fenster::offen() { return fenster != nullptr; }

void Fenster::laufen() {
  if (!fenster) return;
  schleife = g_main_loop_new(nullptr, FALSE);
  // The end of the desktop session goes through the same question as the window's close button.
  sitzungsendeHoeren(darfZu, schliessen);
  g_main_loop_run(schleife);
  // The variable is emptied with the release, so a late call from schliessen finds no loop to
  // quit.
  g_main_loop_unref(std::exchange(schleife, nullptr));
  // What was copied stays there when we are gone, where the desktop has a keeper for it.
  GtkClipboard* brett = gtk_clipboard_get(GDK_SELECTION_CLIPBOARD);
  // Null and 0 stand for all formats that the clipboard offers.
  gtk_clipboard_set_can_store(brett, nullptr, 0);
  gtk_clipboard_store(brett);
}

void Fenster::titel(const std::string& text) {
  if (!fenster) return;
  GtkWidget* leiste = gtk_window_get_titlebar(GTK_WINDOW(fenster));  // the window's title follows its header bar
  if (leiste) return gtk_header_bar_set_title(GTK_HEADER_BAR(leiste), text.c_str());
  gtk_window_set_title(GTK_WINDOW(fenster), text.c_str());
}
void Fenster::groesse(int breite, int hoehe) {
  if (fenster) gtk_window_resize(GTK_WINDOW(fenster), breite, hoehe);
}
// The size of the content without a title bar, or 0 by 0 when there is none.
std::pair<int, int> Fenster::groesse() {
  GtkWidget* w = wurzelWidget();
  return w ? std::pair{gtk_widget_get_allocated_width(w), gtk_widget_get_allocated_height(w)} : std::pair{0, 0};
}
int Fenster::doppelklickMs(int mindestens) {
  gint ms = 0;
  g_object_get(gtk_settings_get_default(), "gtk-double-click-time", &ms, nullptr);
  return std::max(mindestens, int(ms));
}
double Fenster::textFaktor() {
  const double dpi = gdk_screen_get_resolution(gdk_screen_get_default());
  // 120 dpi gives 1.25. The result stays between 0.5 and 4, and an unknown resolution, reported as
  // a negative number, counts as 1.
  return dpi > 0 ? std::clamp(dpi / 96, 0.5, 4.0) : 1;
}

double Fenster::pixelFaktor() { return fenster ? gtk_widget_get_scale_factor(fenster) : 1; }
void Fenster::vollbild(bool an) {
  if (!fenster) return;
  if (an) {
    gtk_window_fullscreen(GTK_WINDOW(fenster));
  } else {
    gtk_window_unfullscreen(GTK_WINDOW(fenster));
  }
}
bool Fenster::imVollbild() { return imVollen; }
bool Fenster::wirdGeschlossen() { return fragt; }
void Fenster::nachVorn() {
  if (fenster) gtk_window_present(GTK_WINDOW(fenster));
}
void Fenster::beiSchliessen(std::function<Aufgabe<bool>()> f) { darfSchliessen = std::move(f); }
GtkWidget* Fenster::widget() { return fenster; }

}  // namespace ostrel

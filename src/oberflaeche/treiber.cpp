/*
 * Operates the interface from code as a person would: it looks up elements by key or text, sends
 * pointer, wheel and key events to the interface's own event functions, and reads back texts,
 * states and pictures. Lookups and inputs pass through `ruhe`, which builds outstanding frames and
 * waits for background work, so a call sees the result of the one before. Time is artificial and
 * is moved on with `zeitVor`. The window is shared with the rest of the program; when it changes,
 * `ruhe` adopts the new one before anything else.
 */
#include "oberflaeche/treiber.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "grund/text.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/tastatur_kern.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/pruefen/treiber_kern.h"

namespace ostrel {
namespace {

// Our modifier bits in GDK's terms; Alt is MOD1 there. Other bits are dropped.
guint gdkMods(unsigned m) {
  return (m & mod::umschalt ? GDK_SHIFT_MASK : 0) | (m & mod::strg ? GDK_CONTROL_MASK : 0) |
         (m & mod::alt ? GDK_MOD1_MASK : 0) | (m & mod::super ? GDK_SUPER_MASK : 0);
}

// Looks through children before their parent and from the last to the first, so the innermost
// match wins, and among siblings the later one. A predicate that always answers false turns it
// into a visit of everything shown.
template <class F>
Element* durchsuche(Element& e, const F& f) {
  // A widget that is not mapped takes its whole subtree out of the search.
  if (GtkWidget* w = e.koerper().w; w && !gtk_widget_get_mapped(w)) return nullptr;
  for (size_t i = e.kinder.size(); i-- > 0;)
    if (e.kinder[i])
      if (Element* r = durchsuche(*e.kinder[i], f)) return r;
  return f(e) ? &e : nullptr;
}

bool textfeld(const Element& e) { return e.textfeld(); }

// An element's own text ends the descent. Otherwise the parts of its children are joined in their
// order, and empty ones leave no extra space: "A", "" and "B" give "A B".
std::string textVon(Element& e) {
  if (e.w && !gtk_widget_get_mapped(e.w)) return {};
  std::string text = e.inhaltText();
  if (!text.empty()) return text;
  for (auto& k : e.kinder) {
    const std::string teil = k ? textVon(*k) : "";
    if (teil.empty()) continue;
    if (!text.empty()) text += ' ';
    text += teil;
  }
  return text;
}

// "=Save" wants exactly this text, "~Save" a text that contains it, and anything else is compared
// with the key.
Element* einer(Element& wo, std::string_view name) {
  if (name.starts_with('=')) return durchsuche(wo, [&](Element& e) { return e.inhaltText() == name.substr(1); });
  if (name.starts_with('~'))
    return durchsuche(wo, [&](Element& e) { return e.inhaltText().find(name.substr(1)) != std::string::npos; });
  return durchsuche(wo, [&](Element& e) { return e.plan->a.schluessel == name; });
}

// The event goes straight to `tasteEreignis` and not through GDK's queue, so it has been handled
// on return.
void tasteSenden(unsigned wert, unsigned mods, bool unten, bool getippt) {
  GdkEvent* e = gdk_event_new(unten ? GDK_KEY_PRESS : GDK_KEY_RELEASE);
  // Freeing the event also releases its window, hence a reference of its own.
  e->key.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(gtkFenster())));
  e->key.keyval = wert;
  e->key.state = gdkMods(mods);
  GdkKeymapKey* tasten = nullptr;
  gint n = 0;
  // GTK's own key bindings go by the physical key; plain typing needs none.
  if (!getippt &&
      gdk_keymap_get_entries_for_keyval(gdk_keymap_get_for_display(gdk_display_get_default()), wert, &tasten, &n)) {
    e->key.hardware_keycode = static_cast<guint16>(tasten[0].keycode);
    e->key.group = static_cast<guint8>(tasten[0].group);
    g_free(tasten);
  }
  gdk_event_set_device(e, gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
  tasteEreignis(&e->key);
  gdk_event_free(e);
}

}  // namespace

// The artificial clock makes timed behaviour repeatable. Animations and the blinking cursor are
// turned off because they would change pictures from one run to the next.
Treiber::Treiber() {
  if (!gtk_init_check(nullptr, nullptr)) throw std::runtime_error("no display: run this under Xvfb");
  Schleife::instanz().kuenstlicheUhrSetzen(true);
  pruefungSetzen(true);
  g_object_set(gtk_settings_get_default(), "gtk-enable-animations", FALSE, "gtk-cursor-blink", FALSE, nullptr);
}

// `_eigen` is set before the window opens: after the delegated constructor has returned, C++ runs
// the destructor even if the rest throws, and that then closes the window.
Treiber::Treiber(std::function<Knoten()> inhalt, int breite, int hoehe) : Treiber() {
  _eigen = true;
  Fenster::oeffnen({.titel = "Test", .breite = breite, .hoehe = hoehe, .inhalt = std::move(inhalt)});
  ruhe();
}

// Without a window manager nobody gives the window the focus.
void Treiber::fensterAnnehmen() {
  // Remembered even when it is null, so a closed window is not adopted again at each call of
  // `ruhe`.
  _fenster = gtkFenster();
  if (!_fenster) return;
  GdkEvent* e = gdk_event_new(GDK_FOCUS_CHANGE);
  e->focus_change.window = GDK_WINDOW(g_object_ref(gtk_widget_get_window(gtkFenster())));
  e->focus_change.in = TRUE;
  gdk_event_set_device(e, gdk_seat_get_keyboard(gdk_display_get_default_seat(gdk_display_get_default())));
  gtk_main_do_event(e);
  gdk_event_free(e);
  // Clicks and the pointer's place from the previous window must not count in the new one.
  klicksVergessen();
  zeigerWeg();
}

// Closes only a window this object opened. The extra rounds let GTK finish work that was put off
// while closing, without waiting for more.
Treiber::~Treiber() {
  if (!_eigen) return;
  Fenster::schliessen();
  ruhe();
  for (int i = 0; i < 20; ++i)
    while (g_main_context_iteration(nullptr, FALSE)) {
    }
}

// Comes to rest first, so the tree is up to date. In "dialog/name" each part is sought inside the
// hit before it, which also allows "dialog/=OK". A name that begins with = or ~ is not split, so
// its text may contain a slash.
Element* Treiber::suche(std::string_view name) {
  ruhe();
  Element* e = wurzel.get();
  if (!e) return nullptr;
  if (name.starts_with('=') || name.starts_with('~')) return einer(*e, name);
  for (const auto& teil : geteilt(name, "/")) {
    e = einer(*e, teil);
    if (!e) return nullptr;
  }
  return e;
}

// For callers that need the element: the error lists the keys that are shown, which usually
// reveals a misspelt name.
Element& Treiber::finde(std::string_view name) {
  if (Element* e = suche(name)) return *e;
  throw std::runtime_error("not shown: " + std::string(name) + " (there are: " + verbunden(schluessel(), " ") + ")");
}

bool Treiber::da(std::string_view name) { return suche(name) != nullptr; }
bool Treiber::aktiv(std::string_view name) { return finde(name).koerper().benutzbar(); }
// Also true when something inside the element is selected.
bool Treiber::gewaehlt(std::string_view name) {
  return durchsuche(finde(name), [](Element& e) { return e.gewaehlt(); }) != nullptr;
}
// True for the focused element and all that surround it, so the name of a group works as well as
// that of its field.
bool Treiber::fokus(std::string_view name) {
  const Element* ziel = &finde(name);
  for (const Element* e = fokusElement(); e; e = e->eltern)
    if (e == ziel) return true;
  return false;
}

Rechteck Treiber::ort(std::string_view name) { return imFensterGanz(finde(name).koerper().w); }

// A text field inside goes before all labels around it, so a labelled field gives its content
// alone.
std::string Treiber::text(std::string_view name) {
  Element& e = finde(name);
  const Element* feld = durchsuche(e, textfeld);
  return feld ? feld->inhaltText() : textVon(e);
}

// Parents come before their children. Nameless objects are left out but still searched. ATK hands
// out each child with a reference, which is given back after the descent.
static void namenDarin(AtkObject* atk, std::vector<std::string>& aus) {
  for (int i = 0; i < atk_object_get_n_accessible_children(atk); ++i) {
    AtkObject* kind = atk_object_ref_accessible_child(atk, i);
    if (const char* text = atk_object_get_name(kind); text && *text) aus.emplace_back(text);
    namenDarin(kind, aus);
    g_object_unref(kind);
  }
}

// Sees the element as assistive programs do. The state set comes with a reference and is released;
// the accessible object belongs to its widget, so the returned action may be called only while
// that widget exists.
Treiber::Zugang Treiber::zugang(std::string_view name) {
  Element& e = finde(name).koerper();
  AtkObject* atk = gtk_widget_get_accessible(e.w);
  AtkStateSet* menge = atk_object_ref_state_set(atk);
  const bool an = atk_state_set_contains_state(menge, ATK_STATE_CHECKED);
  g_object_unref(menge);
  const char* text = atk_object_get_name(atk);
  std::vector<std::string> darin;
  namenDarin(atk, darin);
  return {text ? text : "", atk_role_get_name(atk_object_get_role(atk)), std::move(darin), an,
          [atk] { atk_action_do_action(ATK_ACTION(atk), 0); }};
}

// `durchsuche` goes from back to front with parents last; reversed, this gives parents first and
// siblings in their order.
std::vector<std::string> Treiber::schluessel() {
  std::vector<std::string> liste;
  if (wurzel)
    durchsuche(*wurzel, [&](Element& e) {
      if (!e.plan->a.schluessel.empty()) liste.push_back(e.plan->a.schluessel);
      return false;
    });
  std::reverse(liste.begin(), liste.end());
  return liste;
}

// The phases as used here: 0 presses, 1 moves, 2 releases.
void Treiber::zeiger(int phase, Zeiger z) {
  zeigerEreignis(static_cast<Phase>(phase), z);
  ruhe();
}

namespace {
// Where a person would press: scrolled into view, and not covered by something else.
Punkt mitteVon(Treiber& t, Element& e, std::string_view name) {
  // Scrolling moves the element, so its place is measured only after everything has come to rest.
  inSicht(e);
  t.ruhe();
  Element& k = e.koerper();
  const Rechteck r = imFensterGanz(k.w);
  const Punkt p{r.x + r.b / 2, r.y + r.h / 2};
  // An element that takes no pointer input of its own is not looked for among those hit; its
  // middle is used as it is.
  if (!k.zeiger()) return p;
  const auto kette = treffer(p);
  if (std::find(kette.begin(), kette.end(), &k) == kette.end())
    throw std::runtime_error("covered or outside the window: " + std::string(name));
  return p;
}
}  // namespace

// Moves there before pressing, as a mouse does, so hovering takes effect first. Earlier clicks are
// forgotten, so two taps in a row do not become a double one.
void Treiber::tippeBei(Punkt p, int taste, unsigned mods) {
  klicksVergessen();
  zeiger(1, {.fenster = p, .mods = mods});
  zeiger(0, {.fenster = p, .taste = taste, .mods = mods});
  zeiger(2, {.fenster = p, .taste = taste, .mods = mods});
}
void Treiber::tippe(std::string_view name, int taste, unsigned mods) {
  tippeBei(mitteVon(*this, finde(name), name), taste, mods);
}
void Treiber::doppelTippe(std::string_view name) { doppelTippeBei(mitteVon(*this, finde(name), name)); }
// The second press leaves the click count alone, which is what makes it a double click.
void Treiber::doppelTippeBei(Punkt p) {
  tippeBei(p);
  zeiger(0, {.fenster = p, .taste = 1});
  zeiger(2, {.fenster = p, .taste = 1});
}
void Treiber::langDruecke(std::string_view name) {
  const Punkt p = mitteVon(*this, finde(name), name);
  klicksVergessen();
  const Zeiger finger{.fenster = p, .nr = 1, .taste = 1, .geraet = Geraet::finger};
  zeiger(0, finger);
  // Timers that fall due within these 600 ms run while the finger is still down.
  zeitVor(600);
  zeiger(2, finger);
}
void Treiber::schwebe(std::string_view name) { schwebeBei(mitteVon(*this, finde(name), name)); }
void Treiber::schwebeBei(Punkt p) { zeiger(1, {.fenster = p}); }

// Eight equal moves, so a drag over 80 pixels advances by 10 each time and ends exactly on `nach`.
// With `los` false the button stays down, and the state in mid-drag can be examined until
// `loslassen` releases it at the remembered place.
void Treiber::zieheVon(Punkt von, Punkt nach, bool los, unsigned mods) {
  klicksVergessen();
  zeiger(1, {.fenster = von, .mods = mods});
  zeiger(0, {.fenster = von, .taste = 1, .mods = mods});
  constexpr int schritte = 8;
  for (int i = 1; i <= schritte; ++i)
    zeiger(1, {.fenster = {von.x + (nach.x - von.x) * i / schritte, von.y + (nach.y - von.y) * i / schritte},
               .mods = mods});
  _ort = nach;
  if (los) loslassen();
}
void Treiber::ziehe(std::string_view name, double dx, double dy, bool los, unsigned mods) {
  const Punkt p = mitteVon(*this, finde(name), name);
  zieheVon(p, {p.x + dx, p.y + dy}, los, mods);
}
void Treiber::loslassen() { zeiger(2, {.fenster = _ort, .taste = 1}); }

void Treiber::rad(std::string_view name, double dx, double dy, unsigned mods) {
  const Rechteck r = ort(name);
  const auto [b, h] = Fenster::groesse();
  // The middle of the part that lies inside the window.
  const double x = (std::max(0.0, r.x) + std::min<double>(b, r.x + r.b)) / 2;
  // In a window 800 wide, an element from 600 to 1000 is met at (600 + 800) / 2 = 700, while its
  // own middle would lie on the edge. Height works the same way.
  const double y = (std::max(0.0, r.y) + std::min<double>(h, r.y + r.h)) / 2;
  zeiger(1, {.fenster = {x, y}, .mods = mods});
  radEreignis({.fenster = {x, y}, .mods = mods, .dx = dx, .dy = dy});
  ruhe();
}

// Line breaks and tabs are sent as their keys. Capitals go out as their own key value without
// Shift, and the keys follow each other without a rest in between.
void Treiber::schreibe(std::string_view text) {
  ruhe();
  for (const char32_t z : zuUtf32(text)) {
    const unsigned wert = z == '\n' ? GDK_KEY_Return : z == '\t' ? GDK_KEY_Tab : gdk_unicode_to_keyval(z);
    tasteSenden(wert, 0, true, true);
    tasteSenden(wert, 0, false, true);
  }
  ruhe();
}

void Treiber::taste(std::string_view kuerzel) {
  taste(kuerzel, true);
  taste(kuerzel, false);
}

void Treiber::taste(std::string_view kuerzel, bool unten) {
  ruhe();
  auto [wert, mods] = kuerzelLesen(kuerzel);
  if (!wert) throw std::runtime_error("unknown key: " + std::string(kuerzel));
  // With Shift held, a real keyboard reports the capital, so "Strg+Umschalt+S" is sent as 'S' with
  // both modifiers.
  if (mods & mod::umschalt) wert = gdk_keyval_to_upper(wert);
  tasteSenden(wert, mods, unten, false);
  ruhe();
}

// The first rest lets pending work set its timers before the clock jumps; the second carries out
// what they caused.
void Treiber::zeitVor(int ms) {
  ruhe();
  Schleife::instanz().zeitVor(ms);
  ruhe();
}

// Returns only when a layout has been done with nothing left to do and the round after it finds
// nothing new. In a quiet window that takes two rounds: the first lays out, the second returns. A
// frame asked for in between starts this over.
void Treiber::ruhe() {
  if (gtkFenster() != _fenster) fensterAnnehmen();
  auto& s = Schleife::instanz();
  bool ausgelegt = false;  // sizes may have changed without a rebuild
  for (int runde = 0; runde < 100000; ++runde) {
    // Limited to 1000, so that a source that is always ready cannot keep frames from being built.
    for (int i = 0; i < 1000 && g_main_context_iteration(nullptr, FALSE); ++i) {
    }
    if (Abgleich::bildAussteht()) {
      bildJetzt();
      ausgelegt = false;
    } else if (!s.ruhig()) {
      g_main_context_iteration(nullptr, TRUE);  // a background task will wake it
    } else if (std::exchange(ausgelegt, true)) {
      return;
    } else {
      bildJetzt();
    }
  }
  // Reached when the rounds run out, for instance because each frame asks for another.
  throw std::runtime_error("the window does not come to rest");
}

// For conditions that come true while other work goes on: unlike `ruhe` it does not ask for quiet,
// and it builds waiting frames before each test, so the condition sees the current tree.
bool Treiber::warteBis(const std::function<bool()>& fertig, int ms) {
  return Schleife::instanz().laufenBis(
      [&] {
        if (Abgleich::bildAussteht()) bildJetzt();
        return fertig();
      },
      ms);
}

namespace {
// Some CSS values (opacity) reach the widgets only with a frame of GTK's own.
void frameAbwarten() {
  GdkFrameClock* uhr = gtk_widget_get_frame_clock(gtkFenster());
  bool gemalt = false;
  // Connected before the frame is requested, and disconnected afterwards because the handler
  // writes to a local variable.
  const gulong nr =
      g_signal_connect(uhr, "after-paint", G_CALLBACK(+[](GdkFrameClock*, bool* g) { *g = true; }), &gemalt);
  gdk_frame_clock_request_phase(uhr, GDK_FRAME_CLOCK_PHASE_PAINT);
  Schleife::instanz().laufenBis([&] { return gemalt; }, 1000);
  g_signal_handler_disconnect(uhr, nr);
}
}  // namespace

// Painting itself can start work, so resting and painting are repeated until a frame leaves
// nothing behind.
void Treiber::bild(const std::string& png) {
  do {
    ruhe();
    frameAbwarten();
  } while (!Schleife::instanz().ruhig());  // painting asks for pictures of pages
  const int faktor = int(Fenster::pixelFaktor());
  const auto [b, h] = Fenster::groesse();
  // At factor 2 a window of 800 by 600 gives 1600 by 1200 pixels; the device scale lets the
  // drawing below keep window coordinates.
  cairo_surface_t* flaeche = cairo_image_surface_create(CAIRO_FORMAT_RGB24, b * faktor, h * faktor);
  cairo_surface_set_device_scale(flaeche, faktor, faktor);
  cairo_t* c = cairo_create(flaeche);
  // The root widget is drawn alone, so the window's background has to be laid beneath it first.
  gtk_render_background(gtk_widget_get_style_context(gtkFenster()), c, 0, 0, b, h);
  gtk_widget_draw(wurzelWidget(), c);
  cairo_destroy(c);
  // The result is kept so that the surface can be released before an error is thrown.
  const bool gut = cairo_surface_write_to_png(flaeche, png.c_str()) == CAIRO_STATUS_SUCCESS;
  cairo_surface_destroy(flaeche);
  if (!gut) throw std::runtime_error("cannot write " + png);
}

void Treiber::dateiAntwort(std::vector<std::string> pfade) { dateiAntworten(std::move(pfade)); }

}  // namespace ostrel

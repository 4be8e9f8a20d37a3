/*
 * Turns raw pointer records into hover, tap, long press, drag, pinch and wheel callbacks.
 * zeigerEreignis splits them by phase: auf collects the elements below the press, and bewegt and
 * ab lead the one global griff from state to state until griffEnden frees it. The map unten says
 * what is down, griff what it means, and schwebende what is hovered while nothing is down.
 * Elements are kept as weak references and looked up through lebend, because a callback may remove
 * them; many callbacks are copied before the call for the same reason.
 */
#include "oberflaeche/kern/zeigerwerk.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/hinweisblase.h"
#include "oberflaeche/kern/navigator_kern.h"
#include "oberflaeche/schreiben/schreibwerk.h"

namespace ostrel {
namespace {

constexpr double tippSpiel = 18;  // a press that moved further is no tap
constexpr int langMs = 500;

using Schwach = std::weak_ptr<Element*>;

// The result is a plain pointer: it holds only until code runs that may remove elements.
Element* lebend(const Schwach& s) {
  const auto p = s.lock();
  return p && *p && Abgleich::lebt(**p) ? *p : nullptr;
}

// offen is undecided and can still become a tap, a long press, a drag or a pinch. roh belongs to
// an element that took the press itself. fertig swallows what is left until everything is
// released.
enum class Art { frei, offen, roh, zieht, zoomt, fertig };

// The chain is fixed at the press: later moves and the release are judged by the elements that
// were hit then, not by what lies below the pointer now.
struct Griff {
  Art art = Art::frei;
  Zeiger anfang;
  std::vector<Schwach> kette;  // innermost first
  Schwach besitzer, gedrueckt;
  // Number of the long-press timer, 0 when none runs.
  int lang = 0;
  // True while event compression is off for this press, so that griffEnden switches it on again.
  bool jedeBewegung = false;
  double abstand = 0;  // of two fingers
  Punkt mitte;
} griff;

std::map<int, Zeiger> unten;  // all fingers, or the mouse
std::vector<Schwach> schwebende;
std::optional<Zeiger> zuletzt;  // where the pointer rests
struct Klick {
  // So far back that the very first press cannot count as a second one.
  double zeit = -1e9;
  Punkt ort;
  int taste = 0, zahl = 0;
  Schwach ebene{};  // in which the first one was
} klick;
// Timer of a tap that waits whether a second click follows; 0 when none waits.
int tippNr = 0;
long eingaben = 0;

GdkWindow* zeigerfenster = nullptr;
// The window is part of the memory: another window needs its cursor set even if the shape is the
// same.
std::pair<GdkWindow*, Zeigerform> gesetzteForm{nullptr, Zeigerform::normal};

double weite(Punkt a, Punkt b) { return std::hypot(a.x - b.x, a.y - b.y); }

Zeiger lokal(const Element& e, Zeiger z) {
  z.ort = ortIn(e, z.fenster);
  return z;
}

// The right and bottom edges are outside: with a width of 100, x = 99.9 is inside and x = 100 is
// not.
bool innerhalb(const Element& e, Punkt fenster) {
  const Punkt p = ortIn(e, fenster);
  return p.x >= 0 && p.y >= 0 && p.x < gtk_widget_get_allocated_width(e.w) &&
         p.y < gtk_widget_get_allocated_height(e.w);
}

// Elements are pushed on the way back from the recursion, which puts the innermost first. Children
// are tried from the last to the first, so the later sibling wins where two overlap.
bool suche(Element& e, Punkt p, std::vector<Element*>& kette) {
  // Without a widget there is no area to test: the children are searched, but the element itself
  // stays out of the chain.
  if (!e.w) {
    for (size_t i = e.kinder.size(); i-- > 0;)
      if (e.kinder[i] && suche(*e.kinder[i], p, kette)) return true;
    return false;
  }
  if (e.angaben().durchlaessig || !gtk_widget_get_mapped(e.w) || !innerhalb(e, p)) return false;
  for (size_t i = e.kinder.size(); i-- > 0;) {
    if (!e.kinder[i] || !suche(*e.kinder[i], p, kette)) continue;
    kette.push_back(&e);
    return true;
  }
  // Only an element without a hit child must be solid here. Parents of a hit enter the chain
  // without being asked.
  if (!e.fest(ortIn(e, p))) return false;
  kette.push_back(&e);
  return true;
}

// When the field already has the value nothing happens, so zustandGeaendert runs only for a real
// change.
void zustandSetzen(Element& e, bool Element::*feld, GtkStateFlags flagge, bool an) {
  if (std::exchange(e.*feld, an) == an) return;
  if (an) {
    gtk_widget_set_state_flags(e.w, flagge, FALSE);
  } else {
    gtk_widget_unset_state_flags(e.w, flagge);
  }
  e.zustandGeaendert();
}

// A press belongs to the device that made it: the palm beside a pen, and a touched mouse, come with the same number.
// Mouse and touchpad move one pointer.
bool haelt(const Zeiger& z) {
  const auto art = [](Geraet g) {
    return g == Geraet::tastfeld ? Geraet::maus : g == Geraet::radierer ? Geraet::stift : g;
  };
  const auto it = unten.find(z.nr);
  return it != unten.end() && art(it->second.geraet) == art(z.geraet);
}

bool stift(const Zeiger& z) { return z.geraet == Geraet::stift || z.geraet == Geraet::radierer; }

// One element at most looks pressed: the old one is let go first, and nullptr lets it go without a
// successor.
void druckZeigen(Element* e) {
  if (Element* alt = lebend(griff.gedrueckt); alt && alt != e)
    zustandSetzen(*alt, &Element::gedrueckt, GTK_STATE_FLAG_ACTIVE, false);
  griff.gedrueckt = e ? e->ich() : Schwach{};
  if (e) zustandSetzen(*e, &Element::gedrueckt, GTK_STATE_FLAG_ACTIVE, true);
}

void langWeg() {
  if (griff.lang) Schleife::instanz().weg(std::exchange(griff.lang, 0));
}

// Button 1 falls back to doppelTipp, so an element with nothing but a double click is found for a
// press as well. Every button other than 1 and 2 counts as the secondary one.
const Rueckruf<Zeiger>* tippFuer(const ZeigerArt& a, int taste) {
  const auto& r = taste == 1 ? a.tipp : taste == 2 ? a.mittelTipp : a.zweitTipp;
  return r ? &r : taste == 1 && a.doppelTipp ? &a.doppelTipp : nullptr;
}

// The innermost element of the press for which f answers true.
template <class F>
Element* inKette(F f) {
  // Elements that are gone, disabled or without pointer callbacks are passed over, and one further
  // out may answer.
  for (const auto& s : griff.kette)
    if (Element* e = lebend(s); e && e->zeiger() && e->benutzbar() && f(*e, *e->zeiger())) return e;
  return nullptr;
}

// The start is told with the place of the press, not with the place where the threshold was
// passed.
void ziehenBeginnen(Element& e) {
  griff.art = Art::zieht;
  griff.besitzer = e.ich();
  const auto anfang = e.zeiger()->ziehAnfang;
  anfang(lokal(e, griff.anfang));
}

void langDruecken() {
  // The timer has fired, so its number is void and must not be removed later.
  griff.lang = 0;
  if (griff.art != Art::offen) return;
  // The innermost element with any of the three wins. For button 1 a drag after holding goes
  // first, then langDruck, then zweitTipp.
  Element* e = inKette([](Element&, const ZeigerArt& a) { return a.ziehtNachLang || a.langDruck || a.zweitTipp; });
  if (!e) return;
  if (e->zeiger()->ziehtNachLang && griff.anfang.taste == 1) {
    druckZeigen(nullptr);
    return ziehenBeginnen(*e);
  }
  // With this state the release that follows makes no tap.
  griff.art = Art::fertig;
  druckZeigen(nullptr);
  const auto& a = *e->zeiger();
  (a.langDruck ? a.langDruck : a.zweitTipp)(lokal(*e, griff.anfang));
}

// Needs two entries in unten and takes the two with the lowest numbers. The distance is at least
// 1, because bewegt divides by it.
std::pair<Punkt, double> paar() {
  const auto a = unten.begin()->second.fenster, b = std::next(unten.begin())->second.fenster;
  return {{(a.x + b.x) / 2, (a.y + b.y) / 2}, std::max(1.0, weite(a, b))};
}

// GTK hands on one move for each frame. A pen sends four times as many, and its strokes need them all.
void alleBewegungen(bool ja) {
  GtkWidget* fenster = gtkFenster();
  for (GdkWindow* w : {zeigerfenster, fenster ? gtk_widget_get_window(fenster) : nullptr})
    if (w && !gdk_window_is_destroyed(w)) gdk_window_set_event_compression(w, !ja);
}

// Takes back what the press has switched on, but tells no gesture callback. Whoever wants to tell
// one must read art and besitzer before, as verlieren does. The map unten is left alone.
void griffEnden() {
  langWeg();
  if (std::exchange(griff.jedeBewegung, false)) alleBewegungen(false);
  druckZeigen(nullptr);
  griff.art = Art::frei;
  griff.kette.clear();
  griff.besitzer.reset();
}

// The press ends without its release.
void verlieren() {
  const Art art = griff.art;
  Element* e = lebend(griff.besitzer);
  griffEnden();
  if (!e || !e->zeiger()) return;
  // A copy, since the callback may replace the element's record while it runs.
  const ZeigerArt a = *e->zeiger();
  if (art == Art::roh && a.verloren) geschuetzt(a.verloren);
  if (art == Art::zieht) a.ziehAbbruch();
  if (art == Art::zoomt) a.zoomEnde();
}

void zweiterFinger() {
  langWeg();
  druckZeigen(nullptr);
  // Only the chain of the first finger is searched; the second one may lie anywhere.
  Element* zoomer = inKette([](Element&, const ZeigerArt& a) { return bool(a.zoomen); });
  if (griff.art == Art::zieht) {
    if (Element* e = lebend(griff.besitzer); e && e->zeiger()) e->zeiger()->ziehAbbruch();
  } else if (griff.art == Art::roh) {
    return;
  }
  // Without an element that zooms the press is spent, and lifting the fingers taps nothing.
  griff.art = zoomer ? Art::zoomt : Art::fertig;
  if (!zoomer) return;
  griff.besitzer = zoomer->ich();
  std::tie(griff.mitte, griff.abstand) = paar();
}

// A press beside a text field ends typing there, except on buttons: they may act on that very text.
void textVerlassen(const std::vector<Element*>& kette) {
  Element* fokus = fokusElement();
  if (!fokus || !fokus->textfeld()) return;
  if (std::find(kette.begin(), kette.end(), fokus) != kette.end()) return;
  for (const Element* e : kette) {
    // The innermost element with pointer callbacks decides alone; those further out are not asked.
    if (!e->zeiger()) continue;
    if (e->laesstFokus()) return static_cast<Schreibwerk*>(fokus)->verfahrenLeeren();
    break;
  }
  gtk_window_set_focus(GTK_WINDOW(gtkFenster()), nullptr);
}

// First settles what is left of earlier presses and other devices, then counts the clicks, then
// offers the press to the auf callbacks from the inside out. Only when none of them takes it do
// tap, long press and drag remain possible.
void auf(Zeiger z) {
  if (griff.art != Art::frei && unten.empty()) verlieren();  // a release got lost
  // The hand that holds a pen rests on the glass: the pen goes before fingers.
  if (!unten.empty() && stift(unten.begin()->second) && z.geraet == Geraet::finger) return;
  if (!unten.empty() && stift(z) && unten.begin()->second.geraet == Geraet::finger) {
    unten.clear();
    verlieren();
  }
  // The buttons of a pen lie below the fingers that write with it.
  if (griff.art == Art::zieht && z.taste == 3 && haelt(z) && !stift(z)) {
    unten.clear();  // the secondary button gives up the drag and is a press of its own
    verlieren();
  }
  if (!unten.empty()) {
    if (z.nr == unten.begin()->second.nr) return;  // a second button
    unten[z.nr] = z;
    // Only the step from one to two starts a pinch; a third finger is just noted.
    if (unten.size() == 2) zweiterFinger();
    return;
  }
  const double jetzt = Schleife::instanz().jetzt();
  // Time and place are measured from the previous press, not from the first of the series: three
  // quick presses on one spot count 1, 2, 3.
  const bool weiter =
      jetzt - klick.zeit < Fenster::doppelklickMs() && weite(klick.ort, z.fenster) < 6 && klick.taste == z.taste;
  Element* ebene = obersteEbene();
  // A series keeps the top layer of its first press, even if something has opened since.
  const Schwach erste = weiter ? klick.ebene : ebene ? ebene->ich() : Schwach();
  klick = {jetzt, z.fenster, z.taste, weiter ? klick.zahl + 1 : 1, erste};
  z.klicks = klick.zahl;
  unten[z.nr] = z;
  blaseWeg();
  // Who double-clicks a button means it once: the second press is not for what the first one has opened or uncovered.
  if (lebend(erste) != ebene) {
    // unten already holds this press, so its release goes through ab as usual and frees the state.
    griff = {.art = Art::fertig, .anfang = z};
    return;
  }
  ++eingaben;

  const auto kette = treffer(z.fenster);
  if (z.taste == 1) textVerlassen(kette);
  gtk_window_set_focus_visible(GTK_WINDOW(gtkFenster()), FALSE);  // the ring is for the keyboard
  griff = {.art = Art::offen, .anfang = z};
  for (Element* e : kette) griff.kette.push_back(e->ich());
  for (Element* e : kette) {
    if (!e->benutzbar()) continue;
    const ZeigerArt* a = e->zeiger();
    if (!a || !a->auf) continue;
    bool ja = false;
    // Reference and callback are taken before the call, because the callback may change the
    // element they come from.
    const auto ich = e->ich();
    const auto f = a->auf;
    geschuetzt([&] { ja = f(lokal(*e, z)); });
    if (!ja) continue;
    griff.art = Art::roh;
    griff.besitzer = ich;
    return;
  }
  // With a threshold of 0 the first movement starts the drag, so moves come uncompressed from the
  // press on.
  griff.jedeBewegung = inKette([](Element&, const ZeigerArt& a) { return a.ziehen && a.schwelle <= 0; }) != nullptr;
  if (griff.jedeBewegung) alleBewegungen(true);
  Element* taster = inKette([&](Element&, const ZeigerArt& a) { return tippFuer(a, z.taste) != nullptr; });
  if (taster && z.taste == 1) druckZeigen(taster);
  // Holding still is a command for fingers and pens: the mouse has a second button, and some people press slowly.
  const bool beruehrt = z.geraet == Geraet::finger || stift(z);
  if (z.taste == 1 && beruehrt) griff.lang = Schleife::instanz().in(langMs, langDruecken);
}

// The larger part decides, and a tie counts as horizontal: dx 5 and dy -5 fit waagrecht, dx 3 and
// dy 10 do not.
bool passtAchse(Achse a, double dx, double dy) {
  return a == Achse::beide || (a == Achse::waagrecht) == (std::abs(dx) >= std::abs(dy));
}

// dx and dy are the whole way since the press, not since the last move. They are taken in window
// coordinates, so an element that moves along does not distort them.
void ziehen(const Zeiger& z) {
  Element* e = lebend(griff.besitzer);
  if (!e || !e->zeiger()) return;
  Zeiger q = lokal(*e, z);
  q.taste = griff.anfang.taste;
  q.dx = z.fenster.x - griff.anfang.fenster.x;
  q.dy = z.fenster.y - griff.anfang.fenster.y;
  const auto f = e->zeiger()->ziehen;
  f(q);
}

void bewegt(Zeiger z) {
  // Not part of the press, so it can only hover. If the same number is held by another device, not
  // even the resting place changes.
  if (!haelt(z)) {
    if (!unten.count(z.nr)) zuletzt = z;
    if (unten.empty()) schwebenPruefen();
    return;
  }
  // The button of the press counts, whatever the record of the move says.
  z.taste = unten[z.nr].taste;
  unten[z.nr] = z;
  if (z.geraet != Geraet::finger) zuletzt = z;
  Element* e = lebend(griff.besitzer);
  switch (griff.art) {
    case Art::roh:
      if (e && e->zeiger() && e->zeiger()->bewegt) {
        const auto f = e->zeiger()->bewegt;
        geschuetzt([&] { f(lokal(*e, z)); });
      }
      return;
    case Art::zieht:
      ziehen(z);
      return;
    case Art::zoomt:
      if (unten.size() >= 2 && e && e->zeiger()) {
        const auto [mitte, abstand] = paar();
        const Punkt weg{mitte.x - griff.mitte.x, mitte.y - griff.mitte.y};
        // The factor is relative to the last move, as middle and distance are carried on: from 100
        // over 110 to 121 gives 1.1 twice.
        const double faktor = abstand / griff.abstand;
        griff.mitte = mitte, griff.abstand = abstand;
        e->zeiger()->zoomen(ortIn(*e, mitte), faktor, weg);
      }
      return;
    case Art::offen:
      break;
    default:
      return;
  }
  const double dx = z.fenster.x - griff.anfang.fenster.x, dy = z.fenster.y - griff.anfang.fenster.y;
  const double weg = std::hypot(dx, dy);
  // The long press is off from here, even if no element begins a drag.
  if (weg > tippSpiel) langWeg();
  if (z.taste != 1) return;
  Element* zieher = inKette([&](Element& x, const ZeigerArt& a) {
    // With a threshold of 4 a mouse drags beyond 4 and a finger beyond 12. A threshold of 0 gets
    // no extra, so strokes begin at once for fingers too.
    const double mehr = z.geraet == Geraet::finger && a.schwelle > 0 ? 8 : 0;  // fingers roll
    if ((!a.ziehen && !a.ziehAnfang) || weg <= a.schwelle + mehr || !passtAchse(a.achse, dx, dy)) return false;
    return !a.darfZiehen || a.darfZiehen(lokal(x, griff.anfang));
  });
  // The press stays open, and the next move asks the chain again.
  if (!zieher) return;
  langWeg();
  druckZeigen(nullptr);
  ziehenBeginnen(*zieher);
  // ziehAnfang was told the place of the press; this passes on the way made since then.
  ziehen(z);
}

// The release must lie inside the element and, unless tippBleibt is set, within tippSpiel of the
// press.
void tippen(const Zeiger& z) {
  Element* e = inKette([&](Element&, const ZeigerArt& a) { return tippFuer(a, z.taste) != nullptr; });
  if (!e) return;
  const ZeigerArt a = *e->zeiger();
  const bool nah = weite(z.fenster, griff.anfang.fenster) <= tippSpiel;
  if (!innerhalb(*e, z.fenster) || (!nah && !a.tippBleibt)) return;
  Zeiger q = lokal(*e, z);
  q.klicks = griff.anfang.klicks;
  // Exactly the second click counts. A third one goes on to the branches below and is a tap again.
  if (z.taste == 1 && a.doppelTipp && q.klicks == 2) {
    if (tippNr) Schleife::instanz().weg(std::exchange(tippNr, 0));
    a.doppelTipp(q);
  } else if (z.taste == 1 && a.doppelTipp && a.tippWartet) {
    // The tap waits for the time of a double click, and a second click removes the timer. Callback
    // and record are copies, since the element may be gone by then.
    tippNr = Schleife::instanz().in(Fenster::doppelklickMs(), [f = a.tipp, q] {
      tippNr = 0;
      f(q);
    });
  } else {
    (z.taste == 1 ? a.tipp : z.taste == 2 ? a.mittelTipp : a.zweitTipp)(q);
  }
}

void ab(Zeiger z) {
  const auto it = unten.find(z.nr);
  // A release without a button number fits any press. One with another button is ignored, so
  // letting go of a second button does not end the press.
  if (!haelt(z) || (z.taste && it->second.taste != z.taste)) return;
  z.taste = it->second.taste;
  unten.erase(it);
  Element* e = lebend(griff.besitzer);
  const Art art = griff.art;
  if (art == Art::zoomt) {
    if (unten.size() == 1 && e && e->zeiger()) e->zeiger()->zoomEnde();
    griff.art = unten.empty() ? Art::frei : Art::fertig;
    if (unten.empty()) griffEnden();
    return;
  }
  if (!unten.empty()) return;
  langWeg();
  if (art == Art::roh && e && e->zeiger() && e->zeiger()->ab) {
    const auto f = e->zeiger()->ab;
    geschuetzt([&] { f(lokal(*e, z)); });
  }
  if (art == Art::zieht && e && e->zeiger()) {
    Zeiger q = lokal(*e, z);
    q.dx = z.fenster.x - griff.anfang.fenster.x, q.dy = z.fenster.y - griff.anfang.fenster.y;
    const auto f = e->zeiger()->ziehEnde;
    f(q);
  }
  if (art == Art::offen) {
    // The pressed look goes first, so the tap finds its element already released.
    druckZeigen(nullptr);
    tippen(z);
  }
  // Comes after the callbacks, because tippen and the end of a drag still need griff.anfang.
  griffEnden();
  if (z.geraet != Geraet::finger) zuletzt = z;
  // Hover stood still while something was down and is caught up now.
  schwebenPruefen();
}

const char* formName(Zeigerform f) {
  switch (f) {
    case Zeigerform::normal:
      return "default";
    case Zeigerform::hand:
      return "pointer";
    case Zeigerform::text:
      return "text";
    case Zeigerform::kreuz:
      return "crosshair";
    case Zeigerform::lupe:
      return "zoom-in";
    case Zeigerform::greifen:
      return "grab";
    case Zeigerform::gegriffen:
      return "grabbing";
    case Zeigerform::breite:
      return "ew-resize";
    case Zeigerform::hoehe:
      return "ns-resize";
    case Zeigerform::schraegNwSo:
      return "nwse-resize";
    case Zeigerform::schraegNoSw:
      return "nesw-resize";
    case Zeigerform::verboten:
      return "not-allowed";
    case Zeigerform::warten:
      return "progress";
    case Zeigerform::verschieben:
      return "move";
    case Zeigerform::keine:
      return "none";
  }
  return "default";
}

void formZeigen(const std::vector<Element*>& kette) {
  if (!zeigerfenster || gdk_window_is_destroyed(zeigerfenster)) return;
  // The innermost element with a shape other than normal wins.
  Zeigerform form = Zeigerform::normal;
  for (Element* e : kette) {
    form = e->zeigerform();
    if (form != Zeigerform::normal) break;
  }
  if (gesetzteForm == std::pair{zeigerfenster, form}) return;
  gesetzteForm = {zeigerfenster, form};
  GdkCursor* cursor = gdk_cursor_new_from_name(gdk_window_get_display(zeigerfenster), formName(form));
  gdk_window_set_cursor(zeigerfenster, cursor);
  if (cursor) g_object_unref(cursor);
}

}  // namespace

Punkt ortIn(const Element& e, Punkt fenster) { return ausFenster(e.w, fenster); }

std::vector<Element*> treffer(Punkt fenster) {
  std::vector<Element*> kette;
  if (wurzel) suche(*wurzel, fenster, kette);
  return kette;
}

void zeigerEreignis(Phase phase, Zeiger z) {
  if (!wurzel) return;
  switch (phase) {
    case Phase::auf:
      return auf(z);
    case Phase::bewegt:
      return bewegt(z);
    case Phase::ab:
      return ab(z);
    case Phase::verloren:
      // Number 0 is not looked up and ends the press in any case.
      if (z.nr && !unten.count(z.nr)) return;  // a touch that was none of the press
      unten.clear();
      return verlieren();
  }
}

bool radEreignis(Zeiger z) {
  blaseWeg();
  const auto kette = treffer(z.fenster);
  // A handler may rebuild the tree before the next one is asked, so the chain is turned into weak
  // references first.
  std::vector<Schwach> schwach;
  for (Element* e : kette) schwach.push_back(e->ich());
  for (const auto& s : schwach) {
    Element* e = lebend(s);
    if (!e || !e->zeiger() || !e->benutzbar()) continue;
    const ZeigerArt a = *e->zeiger();
    bool ja = false;
    if (a.rad) geschuetzt([&] { ja = a.rad(lokal(*e, z)); });
    if (!ja && z.strg() && a.zoomen && z.dy != 0) {
      // A dy of -53 gives exp(0.15), about 1.16, and +53 gives about 0.86, so equal turns in both
      // directions cancel out. A wheel has no end of its own, hence zoomEnde at once.
      a.zoomen(ortIn(*e, z.fenster), std::exp(-z.dy / 53 * 0.15), {});
      a.zoomEnde();
      ja = true;
    }
    if (ja) return true;
  }
  return false;
}

void zoomEreignis(Punkt fenster, double faktor, Punkt weg, bool ende) {
  for (Element* e : treffer(fenster)) {
    if (!e->zeiger() || !e->zeiger()->zoomen || !e->benutzbar()) continue;
    const ZeigerArt a = *e->zeiger();
    if (ende) return a.zoomEnde();
    return a.zoomen(ortIn(*e, fenster), faktor, weg);
  }
}

// While something is down the hover is left as it is, and ab brings it up to date.
void zeigerWeg() {
  zuletzt.reset();
  if (unten.empty()) schwebenPruefen();
}

long eingabenBisher() { return eingaben; }
void eingabeZaehlen() { ++eingaben; }
void klicksVergessen() { klick.zeit = -1e9; }
bool zeigerGedrueckt() { return !unten.empty(); }

void zeigerVergessen(Element& e) {
  // Its drag ends here; a callback bound to a state that is gone does nothing.
  if (lebend(griff.besitzer) == nullptr && !griff.besitzer.expired()) {
    // verlieren finds no living owner here, so it frees the press without a cancel callback.
    const auto p = griff.besitzer.lock();
    if (p && *p == &e) verlieren();
  }
  blaseVergessen(e);
}

// Compares what lies below the resting pointer with the last time: first those that were left are
// told, then those that are there, then cursor and hint follow. It can run at any time; while
// something is down it does nothing.
void schwebenPruefen() {
  if (!unten.empty() || !wurzel) return;
  const auto kette = zuletzt ? treffer(zuletzt->fenster) : std::vector<Element*>{};
  // The old list is taken out and the new one stored before a callback runs, so a nested call
  // compares with the present state.
  const auto vorher = std::exchange(schwebende, {});
  for (Element* e : kette) schwebende.push_back(e->ich());
  for (const auto& s : vorher) {
    Element* e = lebend(s);
    if (!e || std::find(kette.begin(), kette.end(), e) != kette.end()) continue;
    zustandSetzen(*e, &Element::schwebt, GTK_STATE_FLAG_PRELIGHT, false);
    if (!e->zeiger() || !e->zeiger()->verlassen) continue;
    const auto f = e->zeiger()->verlassen;
    geschuetzt(f);
  }
  // A copy, because a callback may come back here and replace schwebende.
  const auto jetzige = schwebende;
  static std::optional<Punkt> gemeldet;
  const bool neu = zuletzt && gemeldet != zuletzt->fenster;
  for (const auto& s : jetzige) {
    Element* e = lebend(s);
    if (!e || !e->zeiger() || !e->benutzbar()) continue;
    zustandSetzen(*e, &Element::schwebt, GTK_STATE_FLAG_PRELIGHT, true);
    if (!neu || !e->zeiger()->schweben) continue;  // what appears below a resting pointer was not meant
    const auto f = e->zeiger()->schweben;
    geschuetzt([&] { f(lokal(*e, *zuletzt)); });
  }
  gemeldet = zuletzt ? std::optional(zuletzt->fenster) : std::nullopt;
  // Looked up once more, since the callbacks above may have removed some.
  std::vector<Element*> noch;
  for (const auto& s : jetzige)
    if (Element* e = lebend(s)) noch.push_back(e);
  formZeigen(noch);
  blasePruefen(noch);
}

bool ziehenAbbrechen() {
  if (griff.art != Art::zieht) return false;
  verlieren();
  // The button is still down although the drag is over: fertig swallows its moves and its release.
  griff.art = Art::fertig;
  return true;
}

void zeigerfensterSetzen(void* fenster) {
  auto* f = static_cast<GdkWindow*>(fenster);
  if (f == zeigerfenster) return;
  // The reference keeps the memory of the window valid. Whether the window has been destroyed is
  // asked where it is used.
  if (f) g_object_ref(f);
  if (zeigerfenster) g_object_unref(zeigerfenster);
  zeigerfenster = f;
}

}  // namespace ostrel

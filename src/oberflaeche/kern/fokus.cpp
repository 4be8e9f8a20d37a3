// The keyboard focus: who has it, who comes next, and bringing it into view.
#include <algorithm>
#include <cmath>

#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/navigator_kern.h"
#include "oberflaeche/kern/zugang.h"
#include "oberflaeche/navigator.h"

namespace ostrel {
namespace {

// Weak, so an element that has gone leaves no dangling pointer here. Readers must lock it and
// check the result.
std::weak_ptr<Element*> jetziger;

// Climbs to the nearest widget that carries an element, because GTK may focus a widget inside it.
// Null in gives null out.
Element* elementUm(GtkWidget* w) {
  while (w && !elementVon(w)) w = gtk_widget_get_parent(w);
  return elementVon(w);
}

// Collects in tree order, which becomes the Tab order. A hidden or insensitive widget cuts off its
// whole subtree, while an element without a widget is merely passed through.
void sammeln(Element& e, std::vector<Element*>& liste) {
  if (e.w && (!gtk_widget_get_mapped(e.w) || !gtk_widget_get_sensitive(e.w))) return;
  if (e.w && e.fokussierbar()) liste.push_back(&e);
  for (auto& k : e.kinder)
    if (k) sammeln(*k, liste);
}

// The row of a list that builds its rows as they come into view.
struct Listenort {
  const Element *liste = nullptr, *zeile = nullptr;
};
// Climbs until the parent is such a list; e is then the direct child of that list, its row. The
// innermost list wins, and both pointers stay null outside of one.
Listenort listenort(const Element* e) {
  for (; e && e->eltern; e = e->eltern)
    if (e->eltern->eigeneKinder() && dynamic_cast<const Sichtfenster*>(e->eltern)) return {e->eltern, e};
  return {};
}

// The first control of each row.
std::vector<Element*> zeilenanfaenge(const std::vector<Element*>& alle, const Element* liste) {
  std::vector<Element*> aus;
  const Element* zeile = nullptr;
  for (Element* e : alle) {
    const Listenort ort = listenort(e);
    if (ort.liste != liste || ort.zeile == zeile) continue;
    zeile = ort.zeile;
    aus.push_back(e);
  }
  return aus;
}

void gewechselt(GtkWidget* w) {
  Element* neu = elementUm(w);
  const auto p = jetziger.lock();
  Element* alt = p ? *p : nullptr;
  if (alt == neu) return;
  // Stored before the callbacks, so that fokusElement already gives the new element when they ask.
  // The old one hears of its loss before the new one of its gain.
  jetziger = neu ? neu->ich() : std::weak_ptr<Element*>{};
  if (alt && Abgleich::lebt(*alt)) {
    alt->fokus = false;
    geschuetzt([&] { alt->fokusGeaendert(false); });
    alt->zustandGeaendert();
    alt->neuMalen();
  }
  if (!neu) return;
  neu->fokus = true;
  geschuetzt([&] { neu->fokusGeaendert(true); });
  neu->zustandGeaendert();
  neu->neuMalen();
  fokusVorlesen(*neu);
}

}  // namespace

Element* fokusElement() {
  const auto p = jetziger.lock();
  return p && *p && Abgleich::lebt(**p) ? *p : nullptr;
}

void fokusSetzen(Element& e, bool inSichtBringen) {
  Element& k = e.koerper();
  GtkWidget* w = k.w;
  // An unmapped widget is accepted only while the window itself is unmapped; otherwise the request
  // is dropped silently.
  const bool da = w && (gtk_widget_get_mapped(w) || !gtk_widget_get_mapped(gtkFenster()));  // before the window shows
  if (!da || !gtk_widget_is_sensitive(w)) return;
  // GTK ignores the grab on a widget that cannot take focus, so this must come first.
  gtk_widget_set_can_focus(w, TRUE);
  gtk_widget_grab_focus(w);
  if (inSichtBringen) inSicht(k);
}

void fokusNachBild(Element& e) {
  // Holds the weak handle, as the element may be gone by the time this runs.
  nachBild([ich = e.ich()] {
    if (const auto p = ich.lock(); p && *p) fokusSetzen(**p);
  });
}

void fokusMerken(GtkWidget* w) {
  Element* e = elementUm(w);
  if (!e) return;
  nachBild([ich = e->ich()] {
    const auto p = ich.lock();
    // Whatever took the focus in the meantime keeps it.
    if (p && *p && !fokusElement()) fokusSetzen(**p);
  });
}

// In the field or choice that it begins with: there Space does no harm, and Enter presses the button anyway. Else on
// that button, or on the first control that is no button: none of them is the answer.
void fokusBeginnen() {
  Element* ebene = obersteEbene();
  if (!ebene || fokusElement()) return;
  std::vector<Element*> liste;
  sammeln(*ebene, liste);
  const auto hat = [](const Element* e, const char* klasse) {
    // The padding makes whole class names match, even the first and the last.
    return (" " + e->angaben().klassen + " ").find(klasse) != std::string::npos;
  };
  const auto waehlt = [](const Element* e) {
    const Rolle r = e->angaben().rolle;
    return e->textfeld() || r == Rolle::haken || r == Rolle::schalter || r == Rolle::gruppe;
  };
  // Three tries in turn: the first control if it is a field or choice, the first filled one, then
  // the first that is neither button nor field. If all fail, the focus stays unset.
  auto ziel = liste.begin();
  if (ziel == liste.end() || !waehlt(*ziel))
    ziel = std::ranges::find_if(liste, [&](const Element* e) { return hat(e, " gefuellt "); });
  if (ziel == liste.end())
    ziel = std::ranges::find_if(liste, [&](const Element* e) { return !hat(e, " knopf ") && !e->textfeld(); });
  if (ziel != liste.end()) fokusSetzen(**ziel, false);
}

// A list is one stop, with what its row holds: nobody wants to pass a thousand pages.
bool fokusWeiter(bool rueckwaerts) {
  Element* ebene = obersteEbene();
  if (!ebene) return false;
  std::vector<Element*> alle;
  sammeln(*ebene, alle);
  if (alle.empty()) return false;
  // Reversed, the same forward search serves both directions.
  if (rueckwaerts) std::reverse(alle.begin(), alle.end());
  const auto jetzt = std::find(alle.begin(), alle.end(), fokusElement());
  const Listenort hier = jetzt == alle.end() ? Listenort() : listenort(*jetzt);
  // Passes controls outside of lists, in another list or in the current row, and so skips the
  // other rows of the current list.
  const auto kommt = [&](const Element* e) {
    const Listenort dort = listenort(e);
    return !dort.liste || dort.liste != hier.liste || dort.zeile == hier.zeile;
  };
  auto it = jetzt == alle.end() ? alle.begin() : std::find_if(jetzt + 1, alle.end(), kommt);
  // Wraps around. This always finds something, since the focused control itself passes kommt.
  if (it == alle.end()) it = std::find_if(alle.begin(), alle.end(), kommt);
  Element* ziel = *it;
  // Entering another list leads to its chosen row, or else to its first, from either direction.
  // The order is turned back first, so that each row is entered at its first control.
  if (const Listenort dort = listenort(ziel); dort.liste && dort.liste != hier.liste) {
    if (rueckwaerts) std::reverse(alle.begin(), alle.end());
    const auto zeilen = zeilenanfaenge(alle, dort.liste);
    const auto gewaehlt = std::ranges::find_if(zeilen, &Element::gewaehlt);
    ziel = gewaehlt == zeilen.end() ? zeilen.front() : *gewaehlt;
  }
  gtk_window_set_focus_visible(GTK_WINDOW(gtkFenster()), TRUE);
  fokusSetzen(*ziel);
  return true;
}

bool fokusZeile(bool hinab) {
  Element* ebene = obersteEbene();
  const Listenort hier = listenort(fokusElement());
  if (!ebene || !hier.liste) return false;
  std::vector<Element*> alle;
  sammeln(*ebene, alle);
  const auto zeilen = zeilenanfaenge(alle, hier.liste);
  // Compared by row, because the focus may be on a later control of it.
  const auto it = std::ranges::find_if(zeilen, [&](const Element* e) { return listenort(e).zeile == hier.zeile; });
  // At either end the focus stays put, and the key counts as used only while no layer is open.
  if (it == zeilen.end() || (hinab ? it + 1 == zeilen.end() : it == zeilen.begin())) return !ebeneOffen();
  fokusSetzen(hinab ? **(it + 1) : **(it - 1));
  return true;
}

bool fokusPfeil(unsigned wohin) {
  Element* ebene = obersteEbene();
  Element* jetzt = fokusElement();
  // A text field keeps the arrow keys for its cursor.
  if (!ebene || (jetzt && jetzt->textfeld())) return false;
  if (wohin == taste::links || wohin == taste::rechts) return fokusWeiter(wohin == taste::links);
  if (!jetzt) return fokusWeiter(wohin == taste::oben);
  std::vector<Element*> liste;
  sammeln(*ebene, liste);
  const auto mitte = [](const Element& e) {
    return imFenster(e.w, {gtk_widget_get_allocated_width(e.w) / 2.0, gtk_widget_get_allocated_height(e.w) / 2.0});
  };
  const Punkt hier = mitte(*jetzt);
  Element* ziel = nullptr;
  double beste = 0;
  for (Element* e : liste) {
    const Punkt da = mitte(*e);
    const double voraus = wohin == taste::unten ? da.y - hier.y : hier.y - da.y;
    // Drops the control itself, those behind it and those practically level with it.
    if (voraus < 2) continue;
    // Sideways distance counts a quarter: 40 ahead and 80 aside scores 60 and beats 70 straight
    // ahead.
    const double strecke = voraus + std::fabs(da.x - hier.x) / 4;
    if (!ziel || strecke < beste) ziel = e, beste = strecke;
  }
  if (!ziel) return true;
  gtk_window_set_focus_visible(GTK_WINDOW(gtkFenster()), TRUE);
  fokusSetzen(*ziel);
  return true;
}

void fokusVerfolgen(GtkWidget* fenster) {
  // Connected after, so GtkWindow's own handler has already moved the focus. The plus turns the
  // lambda into a function pointer, which the cast needs.
  g_signal_connect_after(fenster, "set-focus", G_CALLBACK(+[](GtkWindow*, GtkWidget* w, gpointer) { gewechselt(w); }),
                         nullptr);
}

void inSicht(Element& e) {
  // Works from the innermost area outwards, so nested areas each bring the element into view.
  for (Element* p = e.eltern; p; p = p->eltern)
    if (auto* r = dynamic_cast<Sichtfenster*>(p)) r->zeigen(e.koerper());
}

}  // namespace ostrel

/*
 * Keeps the tree of living elements and their GTK widgets in line with the plans that states
 * build. Marking an element puts it into `offen` and requests a frame; `bild` then rebuilds the
 * marked ones from the top down. Each rebuild compares new nodes with the children there, updates
 * those that match, builds the others and puts what is left into `abschied`, to be taken down
 * after the pass. Then come layout and the functions from `nachBild`, and another round if these
 * marked something. The lists and pointers are shared without locks, so this belongs on GTK's
 * thread.
 */
#include "oberflaeche/kern/abgleich.h"

#include <algorithm>
#include <cassert>
#include <typeinfo>
#include <unordered_map>
#include <unordered_set>

#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/kern/zugang.h"
#include "oberflaeche/pruefen/treiber_kern.h"

namespace ostrel {

std::unique_ptr<Element> wurzel;

namespace {

// All three are null outside of building. The first makes `neuBauen` refuse a call from inside the
// same state's `bauen`, the second lets it ignore one from `start`, and the third is what
// `innen::bauender` hands out.
Zustand *bauenderZustand = nullptr, *beginnenderZustand = nullptr, *wirt = nullptr;
bool allesNeu = false;
std::vector<Element*> offen;  // marked elements; those that go set their place to null
std::vector<std::function<void()>> danach;
// Out of the tree, but still alive until `verabschieden`, so that `umziehen` can fetch an element
// whose new place is built later in the same pass.
std::vector<std::unique_ptr<Element>> abschied;
bool imBild = false;
// Numbers of the GLib sources that will call `bild`, 0 for none. Either one being set means that a
// frame is already requested.
guint bildQuelle = 0, notQuelle = 0;

// The state to which the callbacks belong that are made now.
struct Wirt {
  Zustand* vorher;
  explicit Wirt(Zustand* z) : vorher(std::exchange(wirt, z)) {}
  ~Wirt() { wirt = vorher; }
};
// Builds nest: a state can begin inside a row that a list is just making. The former values
// therefore come back at the end, also after an exception.
struct Bauend {
  Wirt ihm;
  Zustand* vorher;
  explicit Bauend(Zustand* z) : ihm(z), vorher(std::exchange(bauenderZustand, z)) {}
  ~Bauend() { bauenderZustand = vorher; }
};

// A list builds its rows with a function of the state around it.
Zustand* zustandUm(Element& e) {
  Element* p = &e;
  while (p && !dynamic_cast<TeilElement*>(p)) p = p->eltern;
  return p ? static_cast<TeilElement*>(p)->zustand.get() : nullptr;
}

class LeerElement : public ElementMit<LeerElement, int> {
 public:
  Masse messen(bool, int) override { return {}; }
};

// Gives a state that builds nothing an empty element, so that `koerper` still finds a widget below
// it.
Knoten oderLeer(Knoten k) { return k ? std::move(k) : knoten<LeerElement>(0); }

void bildAnfordern() {
  // During a frame no request is needed: `bild` goes round again by itself and asks for another
  // frame at its end if something is left.
  if (bildQuelle || notQuelle || imBild) return;
  const auto f = [](gpointer) -> gboolean {
    // Cleared first, since this source ends by its return value and `bild` would otherwise remove
    // it by its number.
    bildQuelle = 0;
    Abgleich::bild();
    return G_SOURCE_REMOVE;
  };
  GtkWidget* fenster = gtkFenster();
  if (Schleife::instanz().kuenstlicheUhr() || !fenster || !gtk_widget_get_mapped(fenster)) {
    bildQuelle = g_idle_add_full(G_PRIORITY_HIGH_IDLE, f, nullptr, nullptr);
    return;
  }
  // In step with the screen: pointer events come first, painting follows at once. A hidden window has no frames.
  gtk_widget_add_tick_callback(
      fenster,
      [](GtkWidget*, GdkFrameClock*, gpointer) -> gboolean {
        if (notQuelle) g_source_remove(std::exchange(notQuelle, 0));
        Abgleich::bild();
        return G_SOURCE_REMOVE;
      },
      nullptr, nullptr);
  // The frame clock may not tick, for instance for a covered window; then the frame comes after
  // 100 ms all the same. The tick callback stays in place and calls `bild` once more when it does
  // come.
  notQuelle = g_timeout_add(
      100,
      [](gpointer) -> gboolean {
        notQuelle = 0;
        Abgleich::bild();
        return G_SOURCE_REMOVE;
      },
      nullptr);
}

// As GTK does it: CSS first, then sizes. gtk_container_check_resize alone leaves changed classes for the next frame.
void auslegen() {
  GtkWidget* fenster = gtkFenster();
  if (!fenster || gtk_widget_get_allocated_width(fenster) <= 1) return;  // it has no size yet
  if (!gtk_widget_get_mapped(fenster)) {  // it waits for its first picture, and GTK leaves it alone
    GtkAllocation platz;
    gtk_widget_get_allocation(fenster, &platz);
    // The result is not used, but GTK wants a widget to be measured before it is given its size.
    gtk_widget_get_preferred_size(fenster, nullptr, nullptr);
    return gtk_widget_size_allocate(fenster, &platz);
  }
  // Makes GTK do its layout phase now instead of with the next tick, so that the functions from
  // `nachBild` find final sizes.
  if (GdkFrameClock* uhr = gtk_widget_get_frame_clock(fenster)) g_signal_emit_by_name(uhr, "layout");
}

template <class F>
void jedesWort(const std::string& s, F f) {
  for (size_t i = 0; i < s.size();) {
    size_t j = s.find(' ', i);
    if (j == std::string::npos) j = s.size();
    if (j > i) f(s.substr(i, j - i).c_str());
    i = j + 1;
  }
}

// What is said of a state's node goes before what its own root says.
void ueberlagern(Angaben& a, const Angaben& aussen) {
  // Values that were not set leave the inner ones alone, so an outer margin of 0 cannot cancel an
  // inner 8, while an outer 4 replaces it. Being active and visible needs the consent of both
  // sides, and classes add up.
  for (int i = 0; i < 4; ++i)
    if (aussen.rand[i]) a.rand[i] = aussen.rand[i];
  if (aussen.breite >= 0) a.breite = aussen.breite;
  if (aussen.hoehe >= 0) a.hoehe = aussen.hoehe;
  if (aussen.dehnen > 0) a.dehnen = aussen.dehnen;
  if (aussen.hoch > 0) a.hoch = aussen.hoch;
  if (aussen.waagrecht) a.waagrecht = aussen.waagrecht;
  if (aussen.senkrecht) a.senkrecht = aussen.senkrecht;
  if (aussen.platz != Platz{}) a.platz = aussen.platz;
  a.aktiv &= aussen.aktiv;
  a.sichtbar &= aussen.sichtbar;
  a.durchlaessig |= aussen.durchlaessig;
  if (!aussen.hinweis.empty()) a.hinweis = aussen.hinweis;
  if (!aussen.vorlesen.empty()) a.vorlesen = aussen.vorlesen;
  if (!aussen.klassen.empty()) a.klassen += (a.klassen.empty() ? "" : " ") + aussen.klassen;
  if (aussen.rolle != Rolle::keine) a.rolle = aussen.rolle;
  if (aussen.zeigerform != Zeigerform::normal) a.zeigerform = aussen.zeigerform;
}

bool gleichePlaetze(const Angaben& a, const Angaben& b) {
  return std::equal(a.rand, a.rand + 4, b.rand) && a.breite == b.breite && a.hoehe == b.hoehe && a.dehnen == b.dehnen &&
         a.hoch == b.hoch && a.waagrecht == b.waagrecht && a.senkrecht == b.senkrecht && a.platz == b.platz;
}

}  // namespace

// ---------------------------------------------------------------- common values

void Abgleich::angabenSetzen(Element& e) {
  Angaben neu = e.plan->a;
  // States have no widget, so what was said of them has to land on the one below. The walk goes
  // outwards and ends at the first element with a widget; the outermost state has the last word.
  for (const Element* p = e.eltern; p && !p->w; p = p->eltern) ueberlagern(neu, p->plan->a);
  const Angaben alt = std::exchange(e._angaben, std::move(neu));
  const Angaben& a = e._angaben;
  const bool erst = !std::exchange(e._angewandt, true);
  if (a.klassen != alt.klassen) {
    GtkStyleContext* stil = gtk_widget_get_style_context(e.w);
    // All old classes go before the new ones come, so a name that is in both lists is there at the
    // end.
    jedesWort(alt.klassen, [&](const char* k) { gtk_style_context_remove_class(stil, k); });
    jedesWort(a.klassen, [&](const char* k) { gtk_style_context_add_class(stil, k); });
    gtk_widget_queue_resize(e.w);
  }
  if (a.aktiv != alt.aktiv) gtk_widget_set_sensitive(e.w, a.aktiv);
  // GTK creates widgets hidden, so the first call sets this even without a difference.
  if (erst || a.sichtbar != alt.sichtbar) gtk_widget_set_visible(e.w, a.sichtbar);
  if (!erst && !gleichePlaetze(a, alt))
    if (GtkWidget* p = gtk_widget_get_parent(e.w)) gtk_widget_queue_resize(p);
}

// ---------------------------------------------------------------- building

namespace {
bool gleicheArt(const Plan& a, const Plan& b) { return typeid(a) == typeid(b); }
}  // namespace

// Same key and same type of plan mean that the element can be updated in place. Where one side may
// move, the anchor has to be the same too; else an element with an identity of its own would be
// turned into another one.
bool Abgleich::passt(const Plan& a, const Plan& b) {
  if ((a.a.umzug || b.a.umzug) && !(a.a.anker == b.a.anker)) return false;
  return a.a.schluessel == b.a.schluessel && gleicheArt(a, b);
}

void Abgleich::tiefen(Element& e, int tiefe) {
  e._tiefe = tiefe;
  for (auto& k : e.kinder)
    if (k) tiefen(*k, tiefe + 1);
}

// While the children are being compared the list is incomplete, so the wish is only noted and met
// when the comparison ends.
void Abgleich::ordnen(Element& e) {
  if (e._imAbgleich) {
    e._ordnenNoetig = true;
    return;
  }
  if (e.w && istFlaeche(e.w)) {
    // A child that is a state contributes the widget of its body.
    std::vector<GtkWidget*> soll;
    for (auto& k : e.kinder) soll.push_back(k->koerper().w);
    flaecheOrdnen(e.w, soll);
  }
  e.kinderGeaendert();
}

// Takes an element from its old place, wherever that is: the anchor tells its identity.
std::unique_ptr<Element> Abgleich::umziehen(Element* eltern, const Knoten& k) {
  // Null sends the caller on to build a new element: nobody carries the anchor, the carrier is
  // being taken down, or it is of another type.
  Element* x = k.plan()->a.anker.kern()->traeger;
  if (!x || x->_tot || !gleicheArt(*x->plan, *k.plan())) return nullptr;
  std::unique_ptr<Element> e;
  auto nehmen = [&](std::vector<std::unique_ptr<Element>>& liste) {
    for (auto& c : liste)
      if (c.get() == x) e = std::move(c);
  };
  // Taking it out leaves a null in the old parent's list, which `kinder` erases at its next
  // comparison.
  nehmen(x->eltern ? x->eltern->kinder : abschied);
  if (!e) return nullptr;

  GtkWidget* w = x->koerper().w;
  GtkWidget* fokus = gtk_window_get_focus(GTK_WINDOW(gtkFenster()));
  // GTK drops the focus of a widget that leaves its window, so it has to be noted before the
  // removal.
  if (fokus && (fokus == w || gtk_widget_is_ancestor(fokus, w))) fokusMerken(fokus);
  // The container gives up its reference here; the one taken in `einbauen` keeps the widget alive.
  if (GtkWidget* p = gtk_widget_get_parent(w)) gtk_container_remove(GTK_CONTAINER(p), w);
  // It may have been resting at its old place, see `ruhen`.
  gtk_widget_set_child_visible(w, TRUE);
  x->eltern = eltern;
  tiefen(*x, eltern->_tiefe + 1);
  aktualisieren(*x, k);
  // Other states may surround the new place, and `aktualisieren` returns early when the plan is
  // the same.
  angabenSetzen(x->koerper());
  return e;
}

std::unique_ptr<Element> Abgleich::einbauen(Element* eltern, Knoten k) {
  if (k.plan()->a.umzug && k.plan()->a.anker)
    if (auto e = umziehen(eltern, k)) return e;
  auto e = k.plan()->beleben();
  e->eltern = eltern;
  e->_tiefe = eltern ? eltern->_tiefe + 1 : 0;
  e->plan = k.plan();
  if (k.plan()->a.anker) k.plan()->a.anker.kern()->traeger = e.get();
  if (auto* teil = dynamic_cast<TeilElement*>(e.get())) {
    teil->beginnen();
    return e;
  }
  // A new widget has a floating reference; this makes it the element's own, until `freigeben`
  // returns it.
  e->w = GTK_WIDGET(g_object_ref_sink(e->erzeugen()));
  g_object_set_data(G_OBJECT(e->w), "ostrel", e.get());
  angabenSetzen(*e);
  // Null instead of an older plan marks the first time.
  e->anwenden(static_cast<const Plan*>(nullptr));
  vorlesbar(*e);
  if (e->eigeneKinder()) {
    const Wirt w(zustandUm(*e));
    e->nachbauen();
    return e;
  }
  if (k.plan()->kinder.empty()) return e;
  // Holds back `ordnen` until the list is complete; it then runs once for all children.
  e->_imAbgleich = true;
  for (const auto& c : k.plan()->kinder) e->kinder.push_back(einbauen(e.get(), c));
  e->_imAbgleich = false;
  ordnen(*e);
  return e;
}

void Abgleich::aktualisieren(Element& e, const Knoten& neu) {
  // The very same plan leaves the whole subtree untouched, so a state that returns a node it kept
  // spares the work below it.
  if (neu.plan() == e.plan && !allesNeu) return;
  const auto alt = std::exchange(e.plan, neu.plan());
  // Another element may have taken over the old anchor in the meantime, and then it keeps it.
  if (!(alt->a.anker == e.plan->a.anker) && alt->a.anker && alt->a.anker.kern()->traeger == &e)
    alt->a.anker.kern()->traeger = nullptr;
  if (e.plan->a.anker) e.plan->a.anker.kern()->traeger = &e;
  if (!e.w) {
    e.anwenden(alt.get());
    return;
  }
  angabenSetzen(e);
  e.anwenden(alt.get());
  vorlesbar(e);
  if (e.eigeneKinder()) {
    const Wirt w(zustandUm(e));
    e.nachbauen();
  } else {
    kinder(e, e.plan->kinder);
  }
}

void Abgleich::kinder(Element& e, const Kinder& neu) {
  auto& alt = e.kinder;
  // Updating a child can lead back to this same element. The inner call only notes that ordering
  // is needed, and the outermost one does it.
  const bool vorher = std::exchange(e._imAbgleich, true);
  e._ordnenNoetig |= std::erase(alt, nullptr) > 0;  // moved elsewhere
  bool gleich = alt.size() == neu.size();
  for (size_t i = 0; gleich && i < neu.size(); ++i) gleich = passt(*alt[i]->plan, *neu[i].plan());
  if (gleich) {
    // By index: updating a child may move a later one away.
    for (size_t i = 0; i < neu.size(); ++i) {
      if (alt[i]) {
        aktualisieren(*alt[i], neu[i]);
      } else {
        alt[i] = einbauen(&e, neu[i]);
        e._ordnenNoetig = true;
      }
    }
  } else {
    // Children with a key are found by it wherever they stood; those without are matched in order.
    // Old text, picture, text against new picture, text: the picture skips the first text and
    // takes the second place, the text takes the third, and the first text is left over.
    std::unordered_map<std::string, size_t> benannt;
    std::vector<size_t> namenlos;
    for (size_t i = 0; i < alt.size(); ++i) {
      const auto& s = alt[i]->plan->a.schluessel;
      if (s.empty()) {
        namenlos.push_back(i);
      } else {
        benannt[s] = i;
      }
    }
    std::vector<std::unique_ptr<Element>> liste;
    liste.reserve(neu.size());
    std::unordered_set<std::string_view> gesehen;
    size_t naechster = 0;
    for (const auto& n : neu) {
      std::unique_ptr<Element>* stelle = nullptr;
      const auto& s = n.plan()->a.schluessel;
      if (!s.empty()) {
        // The second of two equal keys finds its place already emptied and is built anew.
        if (!gesehen.insert(s).second) g_critical("zwei Geschwister mit dem Schlüssel \"%s\"", s.c_str());
        if (const auto it = benannt.find(s); it != benannt.end()) stelle = &alt[it->second];
      } else {
        while (naechster < namenlos.size() &&
               (!alt[namenlos[naechster]] || !passt(*alt[namenlos[naechster]]->plan, *n.plan())))
          ++naechster;
        if (naechster < namenlos.size()) stelle = &alt[namenlos[naechster++]];
      }
      // The key alone is not enough: with another type of plan the old element stays behind and a
      // new one is built.
      if (stelle && *stelle && passt(*(*stelle)->plan, *n.plan())) {
        liste.push_back(std::move(*stelle));
        aktualisieren(*liste.back(), n);
      } else {
        liste.push_back(einbauen(&e, n));
      }
    }
    std::swap(alt, liste);
    // After the swap this is the old list, with nulls where elements were taken over. Without a
    // parent, `umziehen` looks for the others in `abschied`.
    for (auto& x : liste) {
      if (!x) continue;
      x->eltern = nullptr;
      abschied.push_back(std::move(x));
    }
    e._ordnenNoetig = true;
  }
  e._imAbgleich = vorher;
  if (!vorher && std::exchange(e._ordnenNoetig, false)) ordnen(e);
}

// ---------------------------------------------------------------- taking down

void Abgleich::loesen(Element& e) {
  e._tot = true;
  for (auto& k : e.kinder)
    if (k) loesen(*k);
}

void Abgleich::enden(Element& e) {
  for (auto& k : e.kinder)
    if (k) enden(*k);
  zeigerVergessen(e);
  const auto& anker = e.plan->a.anker;
  if (anker && anker.kern()->traeger == &e) anker.kern()->traeger = nullptr;
  geschuetzt([&] { e.ende(); });
  if (e.w) flaecheLoesen(e.w);
}

void Abgleich::freigeben(Element& e) {
  for (auto& k : e.kinder)
    if (k) freigeben(*k);
  if (!e.w) return;
  g_object_set_data(G_OBJECT(e.w), "ostrel", nullptr);
  g_object_unref(std::exchange(e.w, nullptr));
}

// The order matters. First the whole subtree is marked dead, so that nothing in it can be marked
// or moved any more; then each element ends, children first, while the widgets still exist.
// Destroying the top widget takes those inside with it, and only then are the references returned.
void Abgleich::abbauen(std::unique_ptr<Element> e) {
  if (!e) return;
  loesen(*e);
  enden(*e);
  GtkWidget* w = e->koerper().w;
  if (w) gtk_widget_destroy(w);
  freigeben(*e);
}

void Abgleich::verabschieden() {
  // Ending one element may send others here, so the list is taken out before it is worked through,
  // and looked at again afterwards.
  while (!abschied.empty()) {
    auto liste = std::exchange(abschied, {});
    for (auto& e : liste) abbauen(std::move(e));
  }
}

// ---------------------------------------------------------------- states

void TeilElement::beginnen() {
  const auto& teil = static_cast<const TeilBasis&>(*plan);
  zustand = teil.zustand();
  zustand->_element = this;
  Knoten erster;
  {
    Bauend b(zustand.get());
    beginnenderZustand = zustand.get();
    geschuetzt([&] { zustand->start(); });
    beginnenderZustand = nullptr;
    geschuetzt([&] { erster = zustand->bauen(); });
  }
  // Outside the block above, so that states inside the new tree begin without this one still
  // counting as building. If `bauen` brought no node, an empty element goes in.
  kinder.push_back(Abgleich::einbauen(this, oderLeer(std::move(erster))));
}

void TeilElement::bauen() {
  Kinder neu;
  try {
    Bauend b(zustand.get());
    neu.push_back(oderLeer(zustand->bauen()));
  } catch (...) {
    ausnahmeMelden("Oberfläche");  // what is shown stays
    return;
  }
  kinderAbgleichen(neu);
}

// The living state keeps its own members and only receives the new inputs. The values are set once
// more at the end, because a root whose plan did not change is skipped by `aktualisieren`, though
// what is said around it may differ.
void TeilElement::anwenden(const Plan*) {
  static_cast<const TeilBasis&>(*plan).eingeben(*zustand);
  bauen();
  if (Element& k = koerper(); k.w) Abgleich::angabenSetzen(k);
}

void TeilElement::ende() {
  // Cleared first, which makes a `neuBauen` from inside `ende` do nothing.
  zustand->_element = nullptr;
  zustand->ende();
}

std::unique_ptr<Element> TeilBasis::beleben() const { return std::make_unique<TeilElement>(); }

std::weak_ptr<void> innen::bauender() {
  return wirt ? std::weak_ptr<void>(wirt->weak_from_this()) : std::weak_ptr<void>();
}

void Zustand::neuBauen() {
  if (beginnenderZustand == this) return;  // its first `bauen` follows
  if (bauenderZustand == this) {
    // A mistake of the programmer: it stops tests, and costs users nothing.
    g_critical("neuBauen inside bauen");
    assert(!pruefungLaeuft());
    return;
  }
  if (_element) _element->schmutzig();
}

// ---------------------------------------------------------------- frames

void Abgleich::schmutzig(Element& e) {
  // The flag keeps an element from being entered twice before its rebuild.
  if (e._tot || std::exchange(e._dreckig, true)) return;
  offen.push_back(&e);
  bildAnfordern();
}

namespace {

constexpr char verpasst[] = "ostrel-verpasst";

// Whatever it was given may be out of date.
bool ruht(Element& e) {
  // Somewhere above, a widget may be resting. The rebuild is then skipped and a mark left on that
  // widget, so that `ruhen` can make up for it.
  for (GtkWidget* w = e.koerper().w; w; w = gtk_widget_get_parent(w)) {
    if (gtk_widget_get_child_visible(w)) continue;
    g_object_set_data(G_OBJECT(w), verpasst, w);
    return true;
  }
  return false;
}

}  // namespace

void Abgleich::ruhen(Element& e, bool ja) {
  GtkWidget* w = e.koerper().w;
  if (!w || gtk_widget_get_child_visible(w) != ja) return;
  gtk_widget_set_child_visible(w, !ja);
  // Takes the mark away while reading it. Which rebuilds were missed is not recorded, so all
  // states below are marked.
  if (!ja && g_object_steal_data(G_OBJECT(w), verpasst)) alleSchmutzig(e);
}

void Abgleich::nachbauen(Element& e) {
  if (ruht(e)) return;
  if (auto* teil = dynamic_cast<TeilElement*>(&e)) {
    geschuetzt([&] { teil->bauen(); });
    return;
  }
  const Bauend b(zustandUm(e));
  geschuetzt([&] { e.nachbauen(); });
}

void Abgleich::bild() {
  if (imBild) return;
  imBild = true;
  // A direct call, as from `bildJetzt`, does the work of the requests that are still waiting.
  for (guint* q : {&bildQuelle, &notQuelle})
    if (*q) g_source_remove(std::exchange(*q, 0));
  for (int runde = 0; runde < 16; ++runde) {
    while (!offen.empty()) {
      // Parents first: they usually build their children anew anyway.
      std::sort(offen.begin(), offen.end(), [](const Element* a, const Element* b) {
        return a && b ? a->_tiefe < b->_tiefe : a != nullptr && b == nullptr;
      });
      // By index and up to the old length: rebuilding may append to `offen` and move its storage.
      // New entries get sorted in the next pass.
      for (size_t i = 0, n = offen.size(); i < n; ++i) {
        // Taken out before the rebuild, which may mark the same element again and thereby append
        // it anew.
        Element* e = std::exchange(offen[i], nullptr);
        if (!e || !std::exchange(e->_dreckig, false)) continue;
        nachbauen(*e);
      }
      std::erase(offen, nullptr);
      verabschieden();
      if (runde > 12) break;
    }
    auslegen();
    // Layout marked something; that is built first, so that the waiting functions see a finished
    // picture.
    if (!offen.empty()) continue;
    if (danach.empty()) break;
    // Swapped out, so that a function which calls `nachBild` again fills a new list for the next
    // round.
    for (auto& f : std::exchange(danach, {})) geschuetzt(f);
  }
  // Has to come before the request below, which does nothing while this is set.
  imBild = false;
  schwebenPruefen();
  if (!offen.empty() || !danach.empty()) bildAnfordern();
}

bool Abgleich::neubauAussteht() { return !imBild && !offen.empty(); }
bool Abgleich::bildAussteht() { return !offen.empty() || !danach.empty() || bildQuelle || notQuelle; }

void nachBild(std::function<void()> f) {
  danach.push_back(std::move(f));
  bildAnfordern();
}

Signal<int> naechstesBild() {
  Signal<int> s;
  nachBild([s] { s.setzen(0); });
  return s;
}

void bildJetzt() { Abgleich::bild(); }

void Abgleich::alleSchmutzig(Element& e) {
  if (dynamic_cast<TeilElement*>(&e)) schmutzig(e);
  for (auto& k : e.kinder)
    if (k) alleSchmutzig(*k);
}

void allesNeuBauen() {
  if (wurzel) Abgleich::alleSchmutzig(*wurzel);
}

// ---------------------------------------------------------------- elements

Element::~Element() {
  *_ich = nullptr;
  // Only marked elements can be in the list. The place is set to null instead of erased because
  // `bild` may be walking over it by index.
  if (!_dreckig) return;
  for (auto& e : offen)
    if (e == this) e = nullptr;
}

Element& Element::koerper() {
  Element* e = this;
  while (!e->w && !e->kinder.empty() && e->kinder[0]) e = e->kinder[0].get();
  return *e;
}

GtkWidget* Element::erzeugen() { return flaecheNeu(*this); }
void Element::schmutzig() { Abgleich::schmutzig(*this); }

void Element::kinderAbgleichen(const Kinder& neu) {
  // Only compared, not read. The old child's address cannot be reused meanwhile, as `abschied`
  // still holds it.
  const Element* vorher = kinder.empty() || !kinder[0] ? nullptr : kinder[0].get();
  Abgleich::kinder(*this, neu);
  if (w || kinder.empty() || kinder[0].get() == vorher) return;
  // A state's root changed: the container around it has another widget to show.
  Element* p = eltern;
  while (p && !p->w) p = p->eltern;
  if (p) Abgleich::ordnen(*p);
}

bool Element::benutzbar() const {
  const Element* e = this;
  while (e && !e->w) e = e->eltern;
  return e && gtk_widget_is_sensitive(e->w);
}

void Element::neuOrdnen() {
  if (w) gtk_widget_queue_resize(w);
}
void Element::neuMalen() {
  if (w) gtk_widget_queue_draw(w);
}

bool Element::fest(Punkt) const { return zeiger() || !_angaben.klassen.empty(); }

// Goes past `_angaben`, so a later change of the plan's classes leaves this one alone, unless the
// plan names it too.
void klasseSetzen(Element& e, const char* name, bool an) {
  Element& k = e.koerper();
  if (!k.w) return;
  GtkStyleContext* stil = gtk_widget_get_style_context(k.w);
  if (an) {
    gtk_style_context_add_class(stil, name);
  } else {
    gtk_style_context_remove_class(stil, name);
  }
}

// ---------------------------------------------------------------- nodes

const std::string& Knoten::schluessel() const { return _plan->a.schluessel; }
// Like those below, it writes into the node's own plan and passes the node on, so that calls can
// be chained on a temporary.
Knoten Knoten::als(std::string s) && { return _plan->a.schluessel = std::move(s), std::move(*this); }
Knoten Knoten::umzug(Anker a) && { return _plan->a.umzug = true, std::move(*this).anker(std::move(a)); }
Knoten Knoten::anker(Anker a) && { return _plan->a.anker = std::move(a), std::move(*this); }
Knoten Knoten::dehnen(double n) && { return _plan->a.dehnen = n, std::move(*this); }
Knoten Knoten::hoch(double n) && { return _plan->a.hoch = n, std::move(*this); }
Knoten Knoten::voll() && { return _plan->a.dehnen = _plan->a.hoch = 1, std::move(*this); }
Knoten Knoten::groesse(int b, int h) && { return _plan->a.breite = b, _plan->a.hoehe = h, std::move(*this); }
Knoten Knoten::rand(int r) && { return std::move(*this).rand(r, r, r, r); }
// rand(8, 4) gives left 8, top 4, right 8, bottom 4.
Knoten Knoten::rand(int w, int s) && { return std::move(*this).rand(w, s, w, s); }
Knoten Knoten::rand(int l, int o, int r, int u) && {
  auto& rand = _plan->a.rand;
  rand[0] = l, rand[1] = o, rand[2] = r, rand[3] = u;
  return std::move(*this);
}
Knoten Knoten::mitte() && { return std::move(*this).lage(Lage::mitte, Lage::mitte); }
Knoten Knoten::links() && { return _plan->a.waagrecht = Lage::anfang, std::move(*this); }
Knoten Knoten::rechts() && { return _plan->a.waagrecht = Lage::ende, std::move(*this); }
Knoten Knoten::oben() && { return _plan->a.senkrecht = Lage::anfang, std::move(*this); }
Knoten Knoten::unten() && { return _plan->a.senkrecht = Lage::ende, std::move(*this); }
Knoten Knoten::lage(Lage w, Lage s) && { return _plan->a.waagrecht = w, _plan->a.senkrecht = s, std::move(*this); }
Knoten Knoten::platz(Platz p) && { return _plan->a.platz = p, std::move(*this); }
Knoten Knoten::aktiv(bool ja) && { return _plan->a.aktiv = ja, std::move(*this); }
Knoten Knoten::sichtbar(bool ja) && { return _plan->a.sichtbar = ja, std::move(*this); }
Knoten Knoten::durchlaessig(bool ja) && { return _plan->a.durchlaessig = ja, std::move(*this); }
Knoten Knoten::hinweis(std::string s) && { return _plan->a.hinweis = std::move(s), std::move(*this); }
Knoten Knoten::vorlesen(std::string s) && { return _plan->a.vorlesen = std::move(s), std::move(*this); }
Knoten Knoten::rolle(Rolle r) && { return _plan->a.rolle = r, std::move(*this); }
// Adds to the earlier names where most others replace: "a", then "b", gives "a b", which
// `jedesWort` takes apart again.
Knoten Knoten::klasse(std::string_view name) && {
  auto& k = _plan->a.klassen;
  if (!k.empty()) k += ' ';
  k += name;
  return std::move(*this);
}
Knoten Knoten::klasseWenn(bool ja, std::string_view name) && {
  return ja ? std::move(*this).klasse(name) : std::move(*this);
}
Knoten Knoten::zeigerform(Zeigerform f) && { return _plan->a.zeigerform = f, std::move(*this); }
Knoten Knoten::tasten(std::function<bool(const Taste&)> f) && {
  return _plan->a.tasten = std::move(f), std::move(*this);
}

}  // namespace ostrel

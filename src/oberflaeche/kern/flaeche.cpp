/*
 * Registers a windowless GtkContainer subclass, with two variants that differ only in their
 * accessible type, and hands GTK's measuring, placing and drawing on to the Element that an
 * instance points to. GTK asks messen for sizes, gives zuteilen the granted rectangle and then
 * calls malen. The instance holds the element and the child list; once flaecheLoesen has cleared
 * the element, messen reports zero and malen paints nothing. flaecheOrdnen brings the child list
 * in line with a wanted one, and the functions at the end convert between widget and root
 * coordinates.
 */
#include "oberflaeche/kern/flaeche.h"

#include <algorithm>
#include <cmath>
#include <unordered_set>

#include "oberflaeche/kern/zugang.h"

namespace ostrel {
namespace {

// GObject allocates this by size and runs no constructor, hence plain pointers only. The container
// must stay first, because von and GTK's cast macros reinterpret the same address.
struct Flaeche {
  GtkContainer container;
  Element* element;
  std::vector<GtkWidget*>* kinder;
};
struct FlaecheKlasse {
  GtkContainerClass container;
};

GType typ();
GObjectClass* elternKlasse = nullptr;
Flaeche& von(gpointer w) { return *static_cast<Flaeche*>(w); }

// Setting the parent sinks the child's floating reference, so the container keeps it alive until
// weg unparents it.
void dazu(GtkContainer* c, GtkWidget* w) {
  von(c).kinder->push_back(w);
  gtk_widget_set_parent(w, GTK_WIDGET(c));
}

void weg(GtkContainer* c, GtkWidget* w) {
  // Only a widget that was listed is unparented. Its entry goes first, as unparenting may drop the
  // last reference.
  if (std::erase(*von(c).kinder, w)) gtk_widget_unparent(w);
}

void alle(GtkContainer* c, gboolean, GtkCallback f, gpointer daten) {
  // The list is null before the instance initializer has run and after freigeben.
  if (!von(c).kinder) return;
  const auto kinder = *von(c).kinder;  // f may remove them
  for (GtkWidget* w : kinder) f(w, daten);
}

Punkt ecke(GtkWidget* w) {  // in the GdkWindow that all surfaces share
  GtkAllocation a;
  gtk_widget_get_allocation(w, &a);
  return {double(a.x), double(a.y)};
}

// Raises both sizes to the CSS minimum: 40 and 50 with a min-width of 120 become 120 and 120.
void cssMindest(GtkWidget* w, bool breite, int* min, int* nat) {
  int css = 0;
  gtk_style_context_get(gtk_widget_get_style_context(w), gtk_widget_get_state_flags(w),
                        breite ? "min-width" : "min-height", &css, nullptr);
  *min = std::max(*min, css);
  *nat = std::max({*nat, *min});
}

// The element measures its content without the CSS inset, which is added at the end. For a width
// of 200 with 8 on the left and right, it is asked for its height at 184; a negative fuer means no
// given width and is passed on as -1.
void messen(GtkWidget* w, bool breite, int fuer, int* min, int* nat) {
  Element* e = von(w).element;
  *min = *nat = 0;
  if (!e) return;
  const Innen rand = innenRand(w);
  Masse m;
  geschuetzt([&] { m = e->messen(breite, fuer < 0 ? -1 : std::max(0, fuer - rand.waagrecht())); });
  *min = m.min;
  *nat = m.nat;
  // This comes before the inset is added, so the CSS minimum counts for the content alone: 100
  // with 8 on both sides yields 116.
  if (!e->angaben().klassen.empty()) cssMindest(w, breite, min, nat);
  *nat = std::max(*min, *nat);
  const int dazu = breite ? rand.waagrecht() : rand.senkrecht();
  *min += dazu;
  *nat += dazu;
}

void zuteilen(GtkWidget* w, GtkAllocation* a) {
  gtk_widget_set_allocation(w, a);
  Element* e = von(w).element;
  if (!e) return;
  const Innen rand = innenRand(w);
  // The element places its children before their clips are read below.
  geschuetzt([&] { e->anordnen(std::max(0, a->width - rand.waagrecht()), std::max(0, a->height - rand.senkrecht())); });
  // Shadows and children may reach beyond the allocation: GTK must know what to paint again.
  GtkAllocation sicht = *a;
  if (!e->angaben().klassen.empty()) {
    gtk_render_background_get_clip(gtk_widget_get_style_context(w), a->x, a->y, a->width, a->height, &sicht);
    gdk_rectangle_union(&sicht, a, &sicht);
  }
  if (const int ueber = e->ueberstand(); ueber > 0) {
    // An overhang of 10 turns 100, 50, 200 x 40 into 90, 40, 220 x 60.
    const GtkAllocation weiter{a->x - ueber, a->y - ueber, a->width + 2 * ueber, a->height + 2 * ueber};
    gdk_rectangle_union(&sicht, &weiter, &sicht);
  }
  // Children of a clipping element cannot paint outside it, as malen clips them, so their clips do
  // not matter.
  if (!e->schneidet()) {
    for (GtkWidget* k : *von(w).kinder) {
      if (!gtk_widget_get_visible(k)) continue;
      GtkAllocation s;
      gtk_widget_get_clip(k, &s);
      // An empty rectangle would still stretch the union to its corner.
      if (s.width > 0 && s.height > 0) gdk_rectangle_union(&sicht, &s, &sicht);
    }
  }
  gtk_widget_set_clip(w, &sicht);
}

// Paints from back to front: CSS background and frame, the element, its children, the focus ring,
// and what the element lays over all that. The saves and restores keep one step's cairo state out
// of the next.
gboolean malen(GtkWidget* w, cairo_t* c) {
  Element* e = von(w).element;
  if (!e) return FALSE;
  const double b = gtk_widget_get_allocated_width(w), h = gtk_widget_get_allocated_height(w);
  GtkStyleContext* stil = gtk_widget_get_style_context(w);
  const bool gestaltet = !e->angaben().klassen.empty();
  if (gestaltet) {
    gtk_render_background(stil, c, 0, 0, b, h);
    gtk_render_frame(stil, c, 0, 0, b, h);
  }
  geschuetzt([&] {
    cairo_save(c);
    e->malen(c, b, h);
    cairo_restore(c);
  });
  // The clip ends with the restore below, so the focus ring and malenDarueber are not cut by it.
  cairo_save(c);
  if (e->schneidet()) {
    cairo_rectangle(c, 0, 0, b, h);
    cairo_clip(c);
  }
  for (GtkWidget* k : *von(w).kinder) gtk_container_propagate_draw(GTK_CONTAINER(w), k, c);
  cairo_restore(c);
  const bool ring = e->fokus && !e->textfeld();  // a field shows its cursor, and its frame the rest
  if (ring && gtk_widget_has_visible_focus(w)) gtk_render_focus(stil, c, 0, 0, b, h);
  geschuetzt([&] {
    cairo_save(c);
    e->malenDarueber(c, b, h);
    cairo_restore(c);
  });
  return FALSE;
}

void freigeben(GObject* o) {
  delete von(o).kinder;
  // alle checks for null, so this comes before the parent class takes over.
  von(o).kinder = nullptr;
  elternKlasse->finalize(o);
}

void klasseAnlegen(gpointer k, gpointer) {
  // Set for the base type only. The variants inherit the filled class and have their own
  // initializers, so this remains GtkContainer's class for them too.
  elternKlasse = G_OBJECT_CLASS(g_type_class_peek_parent(k));
  G_OBJECT_CLASS(k)->finalize = freigeben;
  auto* c = GTK_CONTAINER_CLASS(k);
  c->add = dazu;
  c->remove = weg;
  c->forall = alle;
  auto* w = GTK_WIDGET_CLASS(k);
  w->size_allocate = zuteilen;
  w->draw = malen;
  w->get_request_mode = [](GtkWidget*) { return GTK_SIZE_REQUEST_HEIGHT_FOR_WIDTH; };
  w->get_preferred_width = [](GtkWidget* x, int* min, int* nat) { messen(x, true, -1, min, nat); };
  w->get_preferred_height = [](GtkWidget* x, int* min, int* nat) { messen(x, false, -1, min, nat); };
  w->get_preferred_height_for_width = [](GtkWidget* x, int b, int* min, int* nat) { messen(x, false, b, min, nat); };
  gtk_widget_class_set_css_name(w, "flaeche");
  gtk_widget_class_set_accessible_type(w, zugangTyp());
  gtk_widget_class_set_accessible_role(w, ATK_ROLE_FILLER);
}

GType typ() {
  // A type name can be registered only once per process; the static makes later calls return the
  // same type.
  static const GType t = g_type_register_static_simple(
      GTK_TYPE_CONTAINER, "OstrelFlaeche", sizeof(FlaecheKlasse), klasseAnlegen, sizeof(Flaeche),
      [](GTypeInstance* i, gpointer) {
        von(i).kinder = new std::vector<GtkWidget*>;
        gtk_widget_set_has_window(GTK_WIDGET(i), FALSE);
      },
      GTypeFlags(0));
  return t;
}

// The same for text that is written on it: screen readers follow the cursor.
GType textTyp() {
  static const GType t = g_type_register_static_simple(
      typ(), "OstrelTextflaeche", sizeof(FlaecheKlasse),
      [](gpointer k, gpointer) { gtk_widget_class_set_accessible_type(GTK_WIDGET_CLASS(k), textZugangTyp()); },
      sizeof(Flaeche), nullptr, GTypeFlags(0));
  return t;
}

GType reglerTyp() {
  static const GType t = g_type_register_static_simple(
      typ(), "OstrelReglerflaeche", sizeof(FlaecheKlasse),
      [](gpointer k, gpointer) { gtk_widget_class_set_accessible_type(GTK_WIDGET_CLASS(k), reglerZugangTyp()); },
      sizeof(Flaeche), nullptr, GTypeFlags(0));
  return t;
}

}  // namespace

// The widget does not own the element, so flaecheLoesen must cut the link before the element dies.
GtkWidget* flaecheNeu(Element& e) {
  const GType art = e.textfeld() ? textTyp() : dynamic_cast<Regler*>(&e) ? reglerTyp() : typ();
  auto* w = GTK_WIDGET(g_object_new(art, nullptr));
  von(w).element = &e;
  return w;
}

bool istFlaeche(GtkWidget* w) { return G_TYPE_CHECK_INSTANCE_TYPE(w, typ()); }

void flaecheLoesen(GtkWidget* w) {
  if (istFlaeche(w)) von(w).element = nullptr;
}

// Needs a Flaeche, since von casts unchecked. From A, B, C to C, D it removes A and B, adds D and
// leaves C parented throughout.
void flaecheOrdnen(GtkWidget* w, const std::vector<GtkWidget*>& soll) {
  auto& ist = *von(w).kinder;
  if (ist == soll) return;
  const std::unordered_set<GtkWidget*> bleiben(soll.begin(), soll.end());
  // A copy, because each removal edits the list through weg.
  const auto alt = ist;
  for (GtkWidget* k : alt)
    if (!bleiben.count(k)) gtk_container_remove(GTK_CONTAINER(w), k);
  for (GtkWidget* k : soll)
    if (!gtk_widget_get_parent(k)) gtk_container_add(GTK_CONTAINER(w), k);
  // Additions only append, so this sets the order, which is also the order of painting.
  ist = soll;
  gtk_widget_queue_resize(w);
}

Element* elementVon(GtkWidget* w) {
  return w ? static_cast<Element*>(g_object_get_data(G_OBJECT(w), "ostrel")) : nullptr;
}

Innen innenRand(GtkWidget* w) {
  const Element* e = elementVon(w);
  // Without a CSS class there is no inset, just as malen then draws no background or frame.
  if (!e || e->angaben().klassen.empty()) return {};
  GtkStyleContext* stil = gtk_widget_get_style_context(w);
  const GtkStateFlags lage = gtk_widget_get_state_flags(w);
  GtkBorder p, r;
  gtk_style_context_get_padding(stil, lage, &p);
  gtk_style_context_get_border(stil, lage, &r);
  return {p.left + r.left, p.top + r.top, p.right + r.right, p.bottom + r.bottom};
}

Punkt imFenster(GtkWidget* w, Punkt innen) {
  GtkWidget* wurzel = wurzelWidget();
  if (!wurzel) return innen;
  int x = 0, y = 0;
  gtk_widget_translate_coordinates(w, wurzel, 0, 0, &x, &y);
  return {innen.x + x, innen.y + y};
}

Rechteck imFensterGanz(GtkWidget* w) {
  const Punkt von = imFenster(w),
              bis =
                  imFenster(w, {double(gtk_widget_get_allocated_width(w)), double(gtk_widget_get_allocated_height(w))});
  return {von.x, von.y, bis.x - von.x, bis.y - von.y};
}

// The reverse of imFenster, by way of the shared GdkWindow: with the root at 10, 10 and the widget
// at 110, 60, the point 150, 80 becomes 50, 30.
Punkt ausFenster(GtkWidget* w, Punkt fenster) {
  const Punkt wurzel = ecke(wurzelWidget()), hier = ecke(w);
  return {fenster.x + wurzel.x - hier.x, fenster.y + wurzel.y - hier.y};
}

}  // namespace ostrel

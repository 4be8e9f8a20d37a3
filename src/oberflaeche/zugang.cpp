#include "oberflaeche/zugang.h"

#include <gtk/gtk-a11y.h>

#include "oberflaeche/flaeche.h"

namespace ostrel {
namespace {

AtkRole atkRolle(Rolle r) {
  switch (r) {
    case Rolle::keine:
      return ATK_ROLE_FILLER;
    case Rolle::knopf:
      return ATK_ROLE_PUSH_BUTTON;
    case Rolle::haken:
      return ATK_ROLE_CHECK_BOX;
    case Rolle::schalter:
      return ATK_ROLE_TOGGLE_BUTTON;
    case Rolle::feld:
      return ATK_ROLE_PANEL;  // the GTK field inside is the entry
    case Rolle::text:
      return ATK_ROLE_LABEL;
    case Rolle::bild:
      return ATK_ROLE_IMAGE;
    case Rolle::liste:
      return ATK_ROLE_LIST;
    case Rolle::listenzeile:
      return ATK_ROLE_LIST_ITEM;
    case Rolle::menue:
      return ATK_ROLE_MENU;
    case Rolle::menuezeile:
      return ATK_ROLE_MENU_ITEM;
    case Rolle::reiter:
      return ATK_ROLE_PAGE_TAB;
    case Rolle::dialog:
      return ATK_ROLE_DIALOG;
    case Rolle::schieber:
      return ATK_ROLE_SLIDER;
    case Rolle::fortschritt:
      return ATK_ROLE_PROGRESS_BAR;
    case Rolle::verweis:
      return ATK_ROLE_LINK;
    case Rolle::gruppe:
      return ATK_ROLE_PANEL;
  }
  return ATK_ROLE_FILLER;
}

Element* elementZu(gpointer zugang) { return elementVon(gtk_accessible_get_widget(GTK_ACCESSIBLE(zugang))); }

AtkObjectClass* elternKlasse = nullptr;

AtkStateSet* zustaende(AtkObject* o) {
  AtkStateSet* menge = elternKlasse->ref_state_set(o);
  const Element* e = elementZu(o);
  if (!e) return menge;
  const Rolle r = e->angaben().rolle;
  if (r == Rolle::haken || r == Rolle::schalter) atk_state_set_add_state(menge, ATK_STATE_CHECKABLE);
  if (e->gewaehlt()) {
    for (const AtkStateType s : {ATK_STATE_CHECKED, ATK_STATE_SELECTED, ATK_STATE_PRESSED})
      atk_state_set_add_state(menge, s);
  }
  return menge;
}

// Pressing is what Enter does.
gboolean druecken(AtkAction* o, gint) {
  Element* e = elementZu(o);
  if (!e || !e->benutzbar()) return FALSE;
  Schleife::instanz().spaeter([ich = e->ich()] {
    if (const auto p = ich.lock(); p && *p) (*p)->taste({.wert = taste::enter});
  });
  return TRUE;
}

}  // namespace

GType zugangTyp() {
  static const GType t = [] {
    const GType typ = g_type_register_static_simple(
        GTK_TYPE_CONTAINER_ACCESSIBLE, "OstrelZugang", sizeof(GtkContainerAccessibleClass),
        [](gpointer k, gpointer) {
          elternKlasse = ATK_OBJECT_CLASS(g_type_class_peek_parent(k));
          ATK_OBJECT_CLASS(k)->ref_state_set = zustaende;
        },
        sizeof(GtkContainerAccessible), nullptr, GTypeFlags(0));
    static const GInterfaceInfo aktion{[](gpointer i, gpointer) {
                                         auto* a = static_cast<AtkActionIface*>(i);
                                         a->do_action = druecken;
                                         a->get_n_actions = [](AtkAction* o) {
                                           const Element* e = elementZu(o);
                                           return e && e->fokussierbar() ? 1 : 0;
                                         };
                                         a->get_name = [](AtkAction*, gint) { return "click"; };
                                       },
                                       nullptr, nullptr};
    g_type_add_interface_static(typ, ATK_TYPE_ACTION, &aktion);
    return typ;
  }();
  return t;
}

void vorlesbar(Element& e) {
  const Angaben& a = e.angaben();
  if (a.rolle == Rolle::keine && a.vorlesen.empty()) return;
  GtkWidget* w = e.nativ() ? e.nativ() : e.w;
  AtkObject* atk = gtk_widget_get_accessible(w);
  if (a.rolle != Rolle::keine && w == e.w) atk_object_set_role(atk, atkRolle(a.rolle));
  std::string name = !a.vorlesen.empty() || e.nativ() ? a.vorlesen : e.inhaltText();
  if (name.empty()) name = a.hinweis;
  const char* alt = atk_object_get_name(atk);
  if (!name.empty() && (!alt || name != alt)) atk_object_set_name(atk, name.c_str());
  if (!e.plan->a.schluessel.empty()) atk_object_set_accessible_id(atk, e.plan->a.schluessel.c_str());
}

}  // namespace ostrel

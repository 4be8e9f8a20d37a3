/*
 * Tells screen readers and other helpers through ATK what the elements are, what they are called
 * and what can be done with them. zugangTyp registers a class that replaces states, name,
 * description and children of GTK's container accessible; the types for text fields and sliders
 * derive from it and add their interfaces. Questions from outside arrive in these functions and
 * reach the element through elementZu. News goes the other way: vorlesbar sets role and name, and
 * the functions ending in Vorlesen emit signals or notifications.
 */
#include "oberflaeche/kern/zugang.h"

#include <gtk/gtk-a11y.h>

#include <algorithm>
#include <cstring>
#include <vector>

#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/schreiben/schreibwerk.h"

namespace ostrel {
namespace {

// Without a default a compiler can point out a role that was added and not mapped. The line after
// the switch serves values outside the enum.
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
      return ATK_ROLE_PANEL;  // the text field inside is the entry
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
    case Rolle::meldung:
      return ATK_ROLE_NOTIFICATION;
    case Rolle::dokument:
      return ATK_ROLE_DOCUMENT_FRAME;
  }
  return ATK_ROLE_FILLER;
}

// The cast is unchecked: the caller must have asked textfeld() before.
AtkRole feldRolle(const Element& e) {
  return static_cast<const Schreibwerk&>(e).verdeckt() ? ATK_ROLE_PASSWORD_TEXT : ATK_ROLE_TEXT;
}

// An accessible can outlive its widget, so callers check the result for null.
Element* elementZu(gpointer zugang) { return elementVon(gtk_accessible_get_widget(GTK_ACCESSIBLE(zugang))); }

AtkObjectClass* elternKlasse = nullptr;

// Chosen is told in all three states whatever the role, since check boxes, rows and toggle buttons
// are each read by a different one.
constexpr AtkStateType GEWAEHLT[] = {ATK_STATE_CHECKED, ATK_STATE_SELECTED, ATK_STATE_PRESSED};

// ---------------------------------------------------------------- what speaks for others

bool knopfartig(Rolle r) {
  return r == Rolle::knopf || r == Rolle::haken || r == Rolle::schalter || r == Rolle::menuezeile ||
         r == Rolle::reiter || r == Rolle::verweis || r == Rolle::listenzeile;
}

// Several parts with one stop for the Tab key: radio buttons, segments, tabs.
const Element* auswahlUm(const Element& e) {
  const Element* p = e.eltern;
  // At most four ancestors are looked at, and the nearest group decides: if it takes no focus, the
  // answer is null even when a group further out would.
  for (int i = 0; p && i < 4; ++i, p = p->eltern)
    if (p->angaben().rolle == Rolle::gruppe) return p->fokussierbar() ? p : nullptr;
  return nullptr;
}

const Element* sprecher(const Element& auswahl) {  // the chosen part, or the first one
  const Element* erster = nullptr;
  for (const auto& k : auswahl.kinder) {
    // A button speaks for itself; anything else is searched inside for its own chosen or first
    // part.
    const Element* da = !k ? nullptr : knopfartig(k->angaben().rolle) ? k.get() : sprecher(*k);
    if (da && da->gewaehlt()) return da;
    // Kept only as a fallback: a chosen part further on still goes before it.
    if (!erster) erster = da;
  }
  return erster;
}

// Where the keys are, although something around it has the focus: the chosen part, or the row that Enter takes.
bool vorn(const Element& e) {
  const Angaben& a = e.angaben();
  // Rows carry the mark as the end of their class list, so a class put behind it would hide it.
  if (a.rolle == Rolle::menuezeile || a.rolle == Rolle::listenzeile) return a.klassen.ends_with("vorn");
  if (!knopfartig(a.rolle)) return false;
  const Element* auswahl = auswahlUm(e);
  // The group has the real focus; of its parts just the one that sprecher finds counts as focused.
  return auswahl && auswahl->fokus && sprecher(*auswahl) == &e;
}

AtkRole rolleVon(const Element& e) {
  const Rolle r = e.angaben().rolle;
  // A text field is asked first, because its role depends on whether its content is hidden.
  if (e.textfeld()) return feldRolle(e);
  if ((r == Rolle::haken || r == Rolle::knopf) && auswahlUm(e)) return ATK_ROLE_RADIO_BUTTON;
  return atkRolle(r);
}

AtkStateSet* zustaende(AtkObject* o) {
  // GTK's class hands over a reference of its own to the set, which is filled up here and passed
  // on to the caller.
  AtkStateSet* menge = elternKlasse->ref_state_set(o);
  const Element* e = elementZu(o);
  if (!e) return menge;
  const Rolle r = e->angaben().rolle;
  if (r == Rolle::haken || r == Rolle::schalter) atk_state_set_add_state(menge, ATK_STATE_CHECKABLE);
  if (r == Rolle::dialog) atk_state_set_add_state(menge, ATK_STATE_MODAL);
  if (e->gewaehlt()) {
    for (const AtkStateType s : GEWAEHLT) atk_state_set_add_state(menge, s);
  }
  if (vorn(*e)) atk_state_set_add_state(menge, ATK_STATE_FOCUSED);
  if (e->textfeld() && static_cast<const Schreibwerk*>(e)->schreibbar())
    atk_state_set_add_state(menge, ATK_STATE_EDITABLE);
  return menge;
}

// Joins the texts of the children with single spaces, and empty ones leave no gap: "Save", "" and
// "as" become "Save as".
std::string textDarin(const Element& e) {
  std::string aus = e.inhaltText();
  if (!aus.empty()) return aus;  // what is inside says the same
  for (const auto& kind : e.kinder) {
    const std::string text = kind ? textDarin(*kind) : "";
    if (!aus.empty() && !text.empty()) aus += ' ';
    aus += text;
  }
  return aus;
}

// ATK callers do not free these strings, so the copy hangs on the object. It lives until the next
// call with the same key or until the object goes.
const gchar* merken(AtkObject* o, const char* schluessel, const std::string& text) {
  gchar* neu = g_strdup(text.c_str());
  g_object_set_data_full(G_OBJECT(o), schluessel, neu, g_free);
  return neu;
}

// What has no text of its own is called as the one that stands right before it, or as its surroundings.
std::string textDavor(const Element& e) {
  const Element* k = &e;
  for (int i = 0; k->eltern && i < 8; ++i, k = k->eltern) {
    // An ancestor with a spoken name ends the search. The element itself, at i = 0, is not asked.
    if (i > 0 && !k->angaben().vorlesen.empty()) return k->angaben().vorlesen;
    const Element* davor = nullptr;  // the last one that shows a text: between them may be a picture or a colour
    for (const auto& nachbar : k->eltern->kinder) {
      if (nachbar.get() == k) break;
      if (nachbar && !textDarin(*nachbar).empty()) davor = nachbar.get();
    }
    // If the nearest neighbour with a text is something other than plain text, such as a button,
    // the search ends with nothing: its words do not name this element.
    if (davor) return davor->angaben().rolle == Rolle::text ? textDarin(*davor) : "";
  }
  return "";
}

bool umfasst(Rolle r) {  // what stands in it is heard by itself
  return r == Rolle::keine || r == Rolle::gruppe || r == Rolle::menue || r == Rolle::liste;
}

// What has no name of its own is called as what it shows.
const gchar* name(AtkObject* o) {
  const gchar* eigener = elternKlasse->get_name(o);
  if (eigener && *eigener) return eigener;
  const Element* e = elementZu(o);
  if (!e || umfasst(e->angaben().rolle)) return eigener;
  std::string text = e->textfeld() ? "" : textDarin(*e);
  if (text.empty()) text = textDavor(*e);
  return merken(o, "ostrel-name", text);
}

const gchar* beschreibung(AtkObject* o) {
  const Element* e = elementZu(o);
  const std::string text = e ? e->vorleseText() : "";
  // The element's own text goes before a description that was set on the accessible.
  return text.empty() ? elternKlasse->get_description(o) : merken(o, "ostrel-text", text);
}

// ---------------------------------------------------------------- what is heard as one

bool imKnopf(const Element* e) {
  while (e && e->angaben().rolle == Rolle::keine) e = e->eltern;
  // Parts without a role are passed over, so a label deep inside a button still belongs to it. The
  // first ancestor with a role decides.
  return e && knopfartig(e->angaben().rolle);
}

// Looks through the whole subtree, so a box without a role is kept when a button lies somewhere
// inside it.
bool bedienbar(const Element& e) {
  return knopfartig(e.angaben().rolle) || e.textfeld() ||
         std::ranges::any_of(e.kinder, [](const auto& k) { return k && bedienbar(*k); });
}

// A button has the name that it shows: its label is not told again. Buttons inside it are.
std::vector<GtkWidget*> hoerbareKinder(AtkObject* o) {
  // The list is built anew for each question. Count and index must both come from here, otherwise
  // they would not fit together.
  std::vector<GtkWidget*> aus;
  GtkWidget* w = gtk_accessible_get_widget(GTK_ACCESSIBLE(o));
  if (!w) return aus;
  const bool nurKnoepfe = imKnopf(elementVon(w));
  GList* alle = gtk_container_get_children(GTK_CONTAINER(w));
  for (GList* k = alle; k; k = k->next) {
    auto* kind = GTK_WIDGET(k->data);
    const Element* e = elementVon(kind);
    if (!nurKnoepfe || (e && bedienbar(*e))) aus.push_back(kind);
  }
  // The list belongs to the caller, the widgets in it to the container.
  g_list_free(alle);
  return aus;
}

AtkObject* kind(AtkObject* o, gint i) {
  const auto alle = hoerbareKinder(o);
  if (i < 0 || size_t(i) >= alle.size()) return nullptr;
  // gtk_widget_get_accessible only lends the object, but ref_child must hand over a reference.
  return ATK_OBJECT(g_object_ref(gtk_widget_get_accessible(alle[size_t(i)])));
}

// Pressing is what Space does.
gboolean druecken(AtkAction* o, gint) {
  Element* e = elementZu(o);
  if (!e || !e->benutzbar()) return FALSE;
  // The key is sent from the loop, after the helper has its answer, since pressing may open a
  // dialog or remove the element. That is why the element is held weakly, and TRUE means accepted,
  // not done.
  Schleife::instanz().spaeter([ich = e->ich()] {
    if (const auto p = ich.lock(); p && *p) (*p)->taste({.wert = taste::leer});
  });
  return TRUE;
}

// ---------------------------------------------------------------- text that is written on a surface

Schreibwerk* feldVon(gpointer zugang) {
  Element* e = elementZu(zugang);
  return e && e->textfeld() ? static_cast<Schreibwerk*>(e) : nullptr;
}
const TextKern* kernVon(gpointer zugang) {
  const Schreibwerk* feld = feldVon(zugang);
  return feld ? feld->inhalt() : nullptr;
}
// ATK counts characters, while the text core counts bytes: in "äb" byte 2 is character 1. A place
// behind the end is cut to the length.
gint zeichenBis(const std::string& s, size_t byte) {
  return gint(g_utf8_strlen(s.c_str(), static_cast<gssize>(std::min(byte, s.size()))));
}
gint laenge(const std::string& s) { return gint(g_utf8_strlen(s.c_str(), -1)); }
std::string textVon(gpointer zugang) {  // as it is shown
  const Schreibwerk* feld = feldVon(zugang);
  if (!feld || !feld->inhalt()) return {};
  const std::string& s = feld->inhalt()->text;
  // One star for each character, so lengths and places counted in characters still fit the real
  // text.
  return feld->verdeckt() ? std::string(size_t(laenge(s)), '*') : s;
}

gchar* ausschnitt(AtkText* o, gint von, gint bis) {
  const std::string s = textVon(o);
  // A negative end means the end of the text, and the start cannot pass the end. With 5
  // characters, 3 to -1 gives 3 to 5, and 9 to 4 gives an empty piece at 4.
  const gint n = laenge(s), ende = bis < 0 ? n : std::min(bis, n), anfang = std::clamp(von, 0, ende);
  return g_utf8_substring(s.c_str(), anfang, ende);
}

// The character, word or line around a place.
gchar* umgebung(AtkText* o, gint ort, AtkTextGranularity art, gint* von, gint* bis) {
  const std::string s = textVon(o);
  const gint n = laenge(s);
  // A word ends at whatever is no letter, digit or combining mark. Granularities other than
  // character and word end at a line break, so sentences and paragraphs are read as lines.
  const auto trennt = [&](const char* p) {
    const gunichar z = g_utf8_get_char(p);
    return art == ATK_TEXT_GRANULARITY_WORD ? !g_unichar_isalnum(z) && !g_unichar_ismark(z) : z == '\n';
  };
  *von = *bis = std::clamp(ort, 0, n);
  if (art == ATK_TEXT_GRANULARITY_CHAR) {
    *bis = std::min(*von + 1, n);
  } else {
    const char* hier = g_utf8_offset_to_pointer(s.c_str(), *von);
    // Left until the character before is a separator, then right until the next one is. In "ab cd"
    // place 4 gives 3 to 5, and place 2, the space itself, gives the word before it, 0 to 2.
    for (const char* p = hier; *von > 0 && !trennt(g_utf8_prev_char(p)); p = g_utf8_prev_char(p)) --*von;
    for (const char* p = hier; *bis < n && !trennt(p); p = g_utf8_next_char(p)) ++*bis;
  }
  return ausschnitt(o, *von, *bis);
}

void textSchnittstelle(gpointer i, gpointer) {
  auto* t = static_cast<AtkTextIface*>(i);
  t->get_text = ausschnitt;
  t->get_string_at_offset = umgebung;
  // The older way of asking is led to the same function: both word boundaries mean the word, and
  // those for sentences and lines mean the line.
  t->get_text_at_offset = [](AtkText* o, gint ort, AtkTextBoundary art, gint* von, gint* bis) {
    return umgebung(o, ort,
                    art == ATK_TEXT_BOUNDARY_CHAR ? ATK_TEXT_GRANULARITY_CHAR
                    : art == ATK_TEXT_BOUNDARY_WORD_START || art == ATK_TEXT_BOUNDARY_WORD_END
                        ? ATK_TEXT_GRANULARITY_WORD
                        : ATK_TEXT_GRANULARITY_LINE,
                    von, bis);
  };
  t->get_character_count = [](AtkText* o) { return laenge(textVon(o)); };
  t->get_character_at_offset = [](AtkText* o, gint ort) -> gunichar {
    const std::string s = textVon(o);
    // The place comes from outside, so one out of range gives 0 instead of reading past the text.
    return ort < 0 || ort >= laenge(s) ? 0 : g_utf8_get_char(g_utf8_offset_to_pointer(s.c_str(), ort));
  };
  t->get_caret_offset = [](AtkText* o) {
    // The end called bis is where the caret stands, also when the selection runs backwards.
    const TextKern* k = kernVon(o);
    return k ? zeichenBis(k->text, k->bis) : 0;
  };
  t->get_n_selections = [](AtkText* o) {
    const TextKern* k = kernVon(o);
    return k && k->von != k->bis ? 1 : 0;
  };
  t->get_selection = [](AtkText* o, gint, gint* von, gint* bis) -> gchar* {
    // von lies behind bis in a backward selection, so the two are put in order for ATK.
    const TextKern* k = kernVon(o);
    *von = k ? zeichenBis(k->text, std::min(k->von, k->bis)) : 0;
    *bis = k ? zeichenBis(k->text, std::max(k->von, k->bis)) : 0;
    return ausschnitt(o, *von, *bis);
  };
}

// Dictation and keyboards on the screen write through this.
void zeichenErsetzen(AtkEditableText* o, gint von, gint bis, const gchar* text) {
  Schreibwerk* feld = feldVon(o);
  if (!feld || !feld->benutzbar()) return;
  // A copy, because the byte places are worked out from it while ersetzen changes the original.
  const std::string s = feld->inhalt()->text;
  const gint n = laenge(s), ende = bis < 0 ? n : std::min(bis, n);
  // Characters become bytes for ersetzen: character 1 to 2 of "äb" is byte 2 to 3.
  const auto byte = [&](gint i) { return size_t(g_utf8_offset_to_pointer(s.c_str(), i) - s.c_str()); };
  feld->ersetzen(byte(std::clamp(von, 0, ende)), byte(ende), text);
}

void schreibSchnittstelle(gpointer i, gpointer) {
  auto* t = static_cast<AtkEditableTextIface*>(i);
  t->set_text_contents = [](AtkEditableText* o, const gchar* text) { zeichenErsetzen(o, 0, -1, text); };
  t->insert_text = [](AtkEditableText* o, const gchar* text, gint zahl, gint* ort) {
    // zahl is taken in bytes, and a negative one means up to the closing zero. *ort counts
    // characters and therefore moves on by the length in characters.
    const std::string neu(text, zahl < 0 ? strlen(text) : size_t(zahl));
    zeichenErsetzen(o, *ort, *ort, neu.c_str());
    *ort += laenge(neu);
  };
  t->delete_text = [](AtkEditableText* o, gint von, gint bis) { zeichenErsetzen(o, von, bis, ""); };
}

// ---------------------------------------------------------------- sliders

Regler* reglerZu(gpointer zugang) { return dynamic_cast<Regler*>(elementZu(zugang)); }

void wertSchnittstelle(gpointer i, gpointer) {
  auto* t = static_cast<AtkValueIface*>(i);
  t->get_value_and_text = [](AtkValue* o, gdouble* wert, gchar** text) {
    const Regler* r = reglerZu(o);
    // Without a slider behind the accessible the default values are told.
    const Regler::Stand s = r ? r->stand() : Regler::Stand{};
    if (wert) *wert = s.wert;
    if (text) *text = s.text.empty() ? nullptr : g_strdup(s.text.c_str());
  };
  t->get_range = [](AtkValue* o) -> AtkRange* {
    const Regler* r = reglerZu(o);
    return r ? atk_range_new(r->stand().min, r->stand().max, nullptr) : nullptr;
  };
  t->get_increment = [](AtkValue* o) -> gdouble {
    const Regler* r = reglerZu(o);
    return r ? r->stand().schritt : 0;
  };
  t->set_value = [](AtkValue* o, gdouble wert) {
    Element* e = elementZu(o);
    Regler* r = reglerZu(o);
    // r is a cast of the same element, so e is not null when r is set. A disabled slider cannot be
    // moved from outside either.
    if (r && e->benutzbar()) r->stellen(wert);
  };
}

// Tells what has changed since the last time.
void zustandMelden(const Element& e, AtkObject* atk) {
  // bekannt is set in each stored value, so a 0 read back means that nothing was told yet.
  enum { an = 1, oben = 2, bekannt = 4 };
  // While the choice changes, for a moment no part is chosen: the first one does not speak then.
  const bool da = vorn(e) && (e.gewaehlt() || !auswahlUm(e));
  const int jetzt = (e.gewaehlt() ? an : 0) | (da ? oben : 0) | bekannt;
  const int vorher = GPOINTER_TO_INT(g_object_get_data(G_OBJECT(atk), "ostrel-stand"));
  if (jetzt == vorher) return;
  g_object_set_data(G_OBJECT(atk), "ostrel-stand", GINT_TO_POINTER(jetzt));
  // The first time the choice is only noted. An element that starts chosen stores 1 + 4 = 5; when
  // it is given up, 4 comes in, the bit differs and the three states are told as off.
  if (vorher && (jetzt ^ vorher) & an)
    for (const AtkStateType s : GEWAEHLT) atk_object_notify_state_change(atk, s, (jetzt & an) != 0);
  // Only gaining the place is told, and that also the first time, so a new row that is in front is
  // heard.
  if ((jetzt & oben) && !(vorher & oben)) atk_object_notify_state_change(atk, ATK_STATE_FOCUSED, TRUE);
}

}  // namespace

// The static registers the type at the first call only, since a type name can be taken just once.
// The sizes are those of GTK's own accessible, as no fields are added.
GType reglerZugangTyp() {
  static const GType t = [] {
    const GType typ =
        g_type_register_static_simple(zugangTyp(), "OstrelReglerZugang", sizeof(GtkContainerAccessibleClass), nullptr,
                                      sizeof(GtkContainerAccessible), nullptr, GTypeFlags(0));
    static const GInterfaceInfo wert{wertSchnittstelle, nullptr, nullptr};
    g_type_add_interface_static(typ, ATK_TYPE_VALUE, &wert);
    return typ;
  }();
  return t;
}

// Sends no value, only the news that it has changed; the listener fetches it through
// wertSchnittstelle.
void wertVorlesen(Element& e) { g_object_notify(G_OBJECT(gtk_widget_get_accessible(e.w)), "accessible-value"); }

void neuVorlesen(Element& e) { g_object_notify(G_OBJECT(gtk_widget_get_accessible(e.w)), "accessible-description"); }

void fokusVorlesen(Element& e) {
  if (e.angaben().rolle != Rolle::gruppe) return;
  Schleife::instanz().in(20, [ich = e.ich()] {  // GTK tells of the group first
    const auto p = ich.lock();
    // Meanwhile the group may have gone or lost the focus, and then nothing must be told.
    if (!p || !*p || !(*p)->fokus) return;
    // The focus itself stays with the group; only the listener hears that the chosen part has it.
    if (const Element* da = sprecher(**p); da && da->w)
      atk_object_notify_state_change(gtk_widget_get_accessible(da->w), ATK_STATE_FOCUSED, TRUE);
  });
}

GType textZugangTyp() {
  static const GType t = [] {
    const GType typ =
        g_type_register_static_simple(zugangTyp(), "OstrelTextZugang", sizeof(GtkContainerAccessibleClass), nullptr,
                                      sizeof(GtkContainerAccessible), nullptr, GTypeFlags(0));
    static const GInterfaceInfo text{textSchnittstelle, nullptr, nullptr};
    g_type_add_interface_static(typ, ATK_TYPE_TEXT, &text);
    static const GInterfaceInfo schreiben{schreibSchnittstelle, nullptr, nullptr};
    g_type_add_interface_static(typ, ATK_TYPE_EDITABLE_TEXT, &schreiben);
    return typ;
  }();
  return t;
}

void cursorVorlesen(Element& e) {
  AtkObject* atk = gtk_widget_get_accessible(e.w);
  const TextKern* k = kernVon(atk);
  if (!k) return;
  g_signal_emit_by_name(atk, "text-caret-moved", zeichenBis(k->text, k->bis));
  // The last answer is kept on the accessible, so the signal also comes once when a selection has
  // just gone.
  const bool gewaehlt = k->von != k->bis, vorher = g_object_get_data(G_OBJECT(atk), "ostrel-auswahl");
  g_object_set_data(G_OBJECT(atk), "ostrel-auswahl", GINT_TO_POINTER(gewaehlt));
  if (gewaehlt || vorher) g_signal_emit_by_name(atk, "text-selection-changed");
}

void aenderungVorlesen(Element& e, size_t von, const std::string& weg, const std::string& dazu) {
  AtkObject* atk = gtk_widget_get_accessible(e.w);
  // The text before the change stays the same, so one place counted in characters serves both
  // signals. Removal is told first, and the insertion then fits the shortened text.
  const gint ort = zeichenBis(textVon(atk), von);
  if (!weg.empty()) g_signal_emit_by_name(atk, "text-remove", ort, laenge(weg), weg.c_str());
  if (!dazu.empty()) g_signal_emit_by_name(atk, "text-insert", ort, laenge(dazu), dazu.c_str());
}

GType zugangTyp() {
  static const GType t = [] {
    const GType typ = g_type_register_static_simple(
        GTK_TYPE_CONTAINER_ACCESSIBLE, "OstrelZugang", sizeof(GtkContainerAccessibleClass),
        [](gpointer k, gpointer) {
          // This runs for zugangTyp alone: the two derived types copy the filled class without
          // running it again. So elternKlasse stays GTK's class, and calls through it do not come
          // back here.
          elternKlasse = ATK_OBJECT_CLASS(g_type_class_peek_parent(k));
          ATK_OBJECT_CLASS(k)->ref_state_set = zustaende;
          ATK_OBJECT_CLASS(k)->get_name = name;
          ATK_OBJECT_CLASS(k)->get_description = beschreibung;
          ATK_OBJECT_CLASS(k)->get_n_children = [](AtkObject* o) { return gint(hoerbareKinder(o).size()); };
          ATK_OBJECT_CLASS(k)->ref_child = kind;
        },
        sizeof(GtkContainerAccessible), nullptr, GTypeFlags(0));
    static const GInterfaceInfo aktion{[](gpointer i, gpointer) {
                                         auto* a = static_cast<AtkActionIface*>(i);
                                         a->do_action = druecken;
                                         a->get_n_actions = [](AtkAction* o) {
                                           const Element* e = elementZu(o);
                                           // What takes no focus offers no action, so plain texts
                                           // and pictures are not told as clickable.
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
  // Mere boxes without a role and a name keep what GTK tells of them.
  if (a.rolle == Rolle::keine && a.vorlesen.empty()) return;
  AtkObject* atk = gtk_widget_get_accessible(e.w);
  if (a.rolle != Rolle::keine) atk_object_set_role(atk, rolleVon(e));
  // The spoken name goes first, then the own text, then the hint. A text field without a spoken
  // name goes straight to the hint, because its text is its value.
  std::string name = !a.vorlesen.empty() || e.textfeld() ? a.vorlesen : e.inhaltText();
  if (name.empty()) name = a.hinweis;
  // What shows only a value needs the label before it: "Zoom" in front and "120 %" inside become
  // "Zoom: 120 %".
  if (a.klassen == NUR_WERT)
    if (const std::string davor = textDavor(e); !davor.empty()) name = davor + ": " + name;
  // The field is read directly, because atk_object_get_name would go through name() above and
  // return a derived text. An unchanged name is not set again, which would send a needless
  // notification.
  if (!name.empty() && (!atk->name || name != atk->name)) atk_object_set_name(atk, name.c_str());
  // Comes after role and name, so a listener that is told of the focus finds both in place.
  zustandMelden(e, atk);
  if (!e.plan->a.schluessel.empty()) atk_object_set_accessible_id(atk, e.plan->a.schluessel.c_str());
}

}  // namespace ostrel

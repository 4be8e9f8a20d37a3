/*
 * Turns GTK key events into Taste values and offers each to one taker after the other until one
 * accepts it: a control reached with Tab, the registered handlers, a running drag, the focused
 * text field, the elements from the focus outwards, and last focus movement, layers and the
 * context menu. The shared record of held keys and modifiers is brought up to date before this
 * chain starts, so handlers that ask Tastatur see the current key included. alleTastenLos empties
 * the record and sends the releases. The second half reads shortcut names such as "Strg+S" into
 * values to compare with, and into text for menus.
 */
#include "oberflaeche/tastatur.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/navigator_kern.h"
#include "oberflaeche/kern/tastatur_kern.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/schreiben/schreibwerk.h"

namespace ostrel {
namespace {

constexpr guint vomEingabeverfahren = 1u << 25;  // an input method gives back a key that it did not use

// The physical key is the index because the value can change while it is held: a key pressed as 1
// may be released as ! once Shift is down, and its entry must still go.
std::map<guint, unsigned> unten;  // physical key → value
unsigned modifikatoren = 0;
// Numbers only grow, so the order of the map is the order of registration.
std::map<int, std::function<bool(const Taste&)>> anmeldungen;
int letzteNr = 0;

// Other state bits, such as Caps Lock, are dropped; they would spoil the exact comparison in
// Taste::ist.
unsigned modsAus(guint s) {
  return (s & GDK_SHIFT_MASK ? mod::umschalt : 0) | (s & GDK_CONTROL_MASK ? mod::strg : 0) |
         (s & GDK_MOD1_MASK ? mod::alt : 0) | (s & GDK_SUPER_MASK ? mod::super : 0);
}

// Relies on the right key having the value after the left one.
unsigned modVon(unsigned wert) {  // of a modifier key, left or right
  const auto ist = [wert](unsigned links) { return wert == links || wert == links + 1; };
  return ist(taste::umschaltLinks) ? mod::umschalt
         : ist(taste::strgLinks)   ? mod::strg
         : ist(taste::altLinks)    ? mod::alt
                                   : 0;
}

// Maps keypad keys to their main counterparts and letters to lower case, so a shortcut needs a
// single value. Shift is not lost by this; it is still in the modifiers.
unsigned hauptwert(unsigned kv) {
  if (kv >= GDK_KEY_KP_0 && kv <= GDK_KEY_KP_9) return '0' + (kv - GDK_KEY_KP_0);
  switch (kv) {
    case GDK_KEY_KP_Enter:
    case GDK_KEY_ISO_Enter:
      return GDK_KEY_Return;
    case GDK_KEY_ISO_Left_Tab:
    case GDK_KEY_KP_Tab:
      return GDK_KEY_Tab;
    case GDK_KEY_KP_Add:
      return '+';
    case GDK_KEY_KP_Subtract:
      return '-';
    case GDK_KEY_KP_Multiply:
      return '*';
    case GDK_KEY_KP_Divide:
      return '/';
    case GDK_KEY_KP_Space:
      return ' ';
    case GDK_KEY_KP_Delete:
      return GDK_KEY_Delete;
    case GDK_KEY_KP_Insert:
      return GDK_KEY_Insert;
    case GDK_KEY_KP_Home:
      return GDK_KEY_Home;
    case GDK_KEY_KP_End:
      return GDK_KEY_End;
    case GDK_KEY_KP_Left:
      return GDK_KEY_Left;
    case GDK_KEY_KP_Right:
      return GDK_KEY_Right;
    case GDK_KEY_KP_Up:
      return GDK_KEY_Up;
    case GDK_KEY_KP_Down:
      return GDK_KEY_Down;
    case GDK_KEY_KP_Page_Up:
      return GDK_KEY_Page_Up;
    case GDK_KEY_KP_Page_Down:
      return GDK_KEY_Page_Down;
    default:
      return gdk_keyval_to_lower(kv);
  }
}

// On keyboards with other scripts, shortcuts follow the Latin letters that share the key.
unsigned lateinisch(const GdkEventKey* e, unsigned wert) {
  // Latin letters, special keys from 0xff00 on and plain typing stay as they are; only Ctrl or Alt
  // with another script's letter is looked up.
  if (wert < 0x80 || wert >= 0xff00 || !(modsAus(e->state) & (mod::strg | mod::alt))) return wert;
  guint* werte = nullptr;
  gint n = 0;
  GdkKeymap* karte = gdk_keymap_get_for_display(gdk_display_get_default());
  if (!gdk_keymap_get_entries_for_keycode(karte, e->hardware_keycode, nullptr, &werte, &n)) return wert;
  for (int i = 0; i < n; ++i) {
    // The entries cover all layouts and levels of the key; the first visible ASCII sign wins. Ctrl
    // with the Cyrillic letter on the C key becomes "c" if a Latin layout is set up as well.
    if (werte[i] < 0x21 || werte[i] > 0x7e) continue;
    wert = gdk_keyval_to_lower(werte[i]);
    break;
  }
  g_free(werte);
  return wert;
}

bool elementTaste(Element& e, const Taste& t) {
  bool ja = false;
  if (e.w && e.fokus) geschuetzt([&] { ja = e.taste(t); });
  if (ja) return true;
  // A copy, so that the function outlives its own call even if it causes the plan to be replaced.
  const auto f = e.plan->a.tasten;
  if (f) geschuetzt([&] { ja = f(t); });
  return ja;
}

// Lists parents before their children. A hidden or insensitive widget hides its whole branch;
// elements without a widget are passed through.
void sammeln(Element& e, std::vector<Element*>& liste) {
  if (e.w && (!gtk_widget_get_mapped(e.w) || !gtk_widget_is_sensitive(e.w))) return;
  if (e.plan->a.tasten) liste.push_back(&e);
  for (auto& k : e.kinder)
    if (k) sammeln(*k, liste);
}

// Offers the key from the focus outwards, then to the other handlers of the top layer in reverse
// order, so children come before their parents. None is asked twice.
bool ebeneTaste(const Taste& t) {
  std::vector<Element*> liste;
  for (Element* e = fokusElement(); e; e = e->eltern) liste.push_back(e);
  if (Element* ebene = obersteEbene()) {
    // What lies around the layer's content belongs to it, too.
    std::vector<Element*> uebrige;
    sammeln(*ebene, uebrige);
    const std::unordered_set<Element*> schon(liste.begin(), liste.end());
    for (size_t i = uebrige.size(); i-- > 0;)
      if (!schon.count(uebrige[i])) liste.push_back(uebrige[i]);
  }
  // A handler may remove elements that are still in the list, so each is held weakly and checked
  // again just before its turn.
  std::vector<std::weak_ptr<Element*>> schwach;
  for (Element* e : liste) schwach.push_back(e->ich());
  for (const auto& s : schwach) {
    const auto p = s.lock();
    if (p && *p && Abgleich::lebt(**p) && elementTaste(**p, t)) return true;
  }
  return false;
}

// The menu key opens what the secondary button would.
bool kontextmenue() {
  for (Element* e = fokusElement(); e; e = e->eltern) {
    if (!e->w || !e->zeiger() || !e->zeiger()->zweitTipp) continue;
    const auto f = e->zeiger()->zweitTipp;
    // A key has no pointer position, so the middle of the element stands in for it.
    Zeiger z{.ort = {gtk_widget_get_allocated_width(e->w) / 2.0, gtk_widget_get_allocated_height(e->w) / 2.0},
             .taste = 3};
    z.fenster = imFenster(e->w, z.ort);
    f(z);
    return true;
  }
  return false;
}

bool setztZusammen() {
  const Element* fokus = fokusElement();
  return fokus && fokus->textfeld() && static_cast<const Schreibwerk*>(fokus)->setztZusammen();
}

// What the Tab key has reached goes before shortcuts: Space presses it, arrows move it. The document is no such
// control.
bool steuerungTaste(const Taste& t) {
  Element* e = fokusElement();
  if (!e || e->textfeld() || e->angaben().rolle == Rolle::dokument || !t.unten || t.mods) return false;
  // The comparison needs the four arrow values to lie next to each other, from links to unten.
  const bool ihre = t.wert == taste::leer || (t.wert >= taste::links && t.wert <= taste::unten);
  if (!ihre || !gtk_window_get_focus_visible(GTK_WINDOW(gtkFenster()))) return false;
  bool ja = false;
  geschuetzt([&] { ja = e->taste(t); });
  // Up and down that the control itself does not use move the focus by a row.
  return ja || ((t.wert == taste::oben || t.wert == taste::unten) && fokusZeile(t.wert == taste::unten));
}

// The text field that has the focus gets the key as GTK has it.
bool feldEingabe(GdkEventKey* e, const Taste& t) {
  Element* fokus = fokusElement();
  bool ja = false;
  if (fokus && fokus->textfeld()) geschuetzt([&] { ja = fokus->eingabe(e, t); });
  return ja;
}

}  // namespace

// Tells which keys a text field gets before the shortcuts of the elements around it. Left with
// Ctrl belongs to the field, with Alt it does not; for Enter and the vertical keys Ctrl is what
// takes them away.
bool textTaste(const Taste& t) {
  if (!t.zeichen.empty() && !t.strg() && !t.alt()) return true;
  switch (t.wert) {
    case taste::rueck:
    case taste::entf:
    case taste::links:
    case taste::rechts:
    case taste::pos1:
    case taste::ende:
    case taste::einfg:
      return !t.alt();
    case taste::enter:
    case taste::oben:
    case taste::unten:
    case taste::bildAuf:
    case taste::bildAb:
      return !t.strg();
    default:
      break;
  }
  return t.strg() && !t.alt() && std::string_view("acvxzy").find(char(t.wert)) != std::string_view::npos &&
         t.wert < 0x80;
}

// True means that the key is used up.
bool tasteEreignis(GdkEventKey* e) {
  // Who types fast means what the last key or click has just opened, also before it is painted.
  if (Abgleich::bildAussteht()) bildJetzt();
  Taste t;
  t.unten = e->type == GDK_KEY_PRESS;
  t.mods = modsAus(e->state);
  t.wert = lateinisch(e, hauptwert(e->keyval));
  const unsigned selbst = modVon(t.wert);  // the event has the state before it
  // Pressing Shift arrives without Shift in the state and releasing it arrives with it, so the
  // key's own bit is added or removed here. t.mods keeps the state as it came.
  modifikatoren = t.unten ? t.mods | selbst : t.mods & ~selbst;
  t.code = e->hardware_keycode;
  // Such a key skips the record, the shortcuts and the focus keys and goes straight to the field.
  if (e->state & vomEingabeverfahren) {
    eingabeZaehlen();
    return feldEingabe(e, t);
  }
  const gunichar zeichen = gdk_keyval_to_unicode(e->keyval);
  // Taken from the original value, not from t.wert: Shift+S has the value "s" but the character
  // "S". Control characters are left out.
  if (t.unten && zeichen >= 0x20 && zeichen != 0x7f) t.zeichen = zeichenUtf8(zeichen);
  if (t.unten && (!t.zeichen.empty() || t.wert == taste::rueck || t.wert == taste::entf)) eingabeZaehlen();
  // A held key sends presses without a mark: the physical key tells. Keys without one (typed by tests) never repeat.
  if (t.unten) {
    t.wiederholt = t.code && unten.count(t.code) > 0;
    // Keys without a code are not recorded, so gedrueckt() does not see them.
    if (t.code) unten[t.code] = t.wert;
  } else {
    unten.erase(t.code);
  }

  if (t.unten && t.wert == taste::tab) gtk_window_set_focus_visible(GTK_WINDOW(gtkFenster()), TRUE);

  if (steuerungTaste(t)) return true;
  // Handlers may register or remove others while they run. The newest goes first, removed ones are
  // skipped, and new ones wait for the next key.
  const auto kopie = anmeldungen;
  for (auto it = kopie.rbegin(); it != kopie.rend(); ++it) {
    if (!anmeldungen.count(it->first)) continue;
    bool ja = false;
    geschuetzt([&] { ja = it->second(t); });
    if (ja) return true;
  }
  if (t.unten && t.wert == taste::escape && ziehenAbbrechen()) return true;
  // Remembers that the field has already been offered the raw event, so the last line does not
  // offer it a second time.
  bool angeboten = false;
  if (Element* feld = fokusElement(); feld && feld->textfeld()) {
    bool ja = false;
    geschuetzt([&] { ja = feld->taste(t); });
    if (ja) return true;
    // Escape, Tab and others first serve the input method that is composing something.
    angeboten = !t.unten || textTaste(t) || (setztZusammen() && !t.strg() && !t.alt());
    if (angeboten && feldEingabe(e, t)) return true;
  }
  if (ebeneTaste(t)) return true;
  // What follows acts on presses only.
  if (!t.unten) return false;
  if (t.wert == taste::tab && !t.strg() && !t.alt()) return fokusWeiter(t.umschalt());
  const bool pfeil = t.wert >= taste::links && t.wert <= taste::unten;
  if (pfeil && !t.mods && ebeneOffen() && fokusPfeil(t.wert)) return true;
  if (t.wert == taste::escape && ebeneEscape()) return true;
  if ((t.wert == taste::menue || t.ist("Umschalt+F10")) && kontextmenue()) return true;
  // Keys that are not text keys reach the field only here, after every shortcut has passed them
  // up.
  return !angeboten && t.wert != taste::tab && feldEingabe(e, t);  // Ctrl+Shift+U begins a character's number
}

void alleTastenLos() {
  modifikatoren = 0;
  // The record is emptied before the first handler runs, so gedrueckt() already answers no and
  // changes made by handlers do not disturb this loop. Unlike in tasteEreignis, a handler that
  // accepts the release does not keep it from the others.
  for (const auto& [code, wert] : std::exchange(unten, {})) {
    const Taste t{.wert = wert, .unten = false, .code = code};
    const auto kopie = anmeldungen;
    for (const auto& [nr, f] : kopie)
      if (anmeldungen.count(nr)) geschuetzt([&] { f(t); });
    ebeneTaste(t);
  }
}

Tastatur& Tastatur::instanz() {
  static Tastatur t;
  return t;
}
int Tastatur::anmelden(std::function<bool(const Taste&)> f) { return anmeldungen[++letzteNr] = std::move(f), letzteNr; }
void Tastatur::abmelden(int nr) { anmeldungen.erase(nr); }
// Compares with values as tasteEreignis stores them, so letters are asked for in lower case.
bool Tastatur::gedrueckt(unsigned wert) const {
  return std::any_of(unten.begin(), unten.end(), [&](const auto& p) { return p.second == wert; });
}
unsigned Tastatur::mods() const { return modifikatoren; }
bool Tastatur::textfeldAktiv() const {
  const Element* e = fokusElement();
  return e && e->textfeld();
}

// ---------------------------------------------------------------- names

namespace {

struct Name {
  const char* name;
  unsigned wert;
};
constexpr Name tastennamen[] = {
    {"Escape", taste::escape},  {"Esc", taste::escape},
    {"Enter", taste::enter},    {"Eingabe", taste::enter},
    {"Tab", taste::tab},        {"Rück", taste::rueck},
    {"Entf", taste::entf},      {"Leertaste", taste::leer},
    {"Leer", taste::leer},      {"Links", taste::links},
    {"Rechts", taste::rechts},  {"Oben", taste::oben},
    {"Hoch", taste::oben},      {"Unten", taste::unten},
    {"Runter", taste::unten},   {"BildAuf", taste::bildAuf},
    {"Bild↑", taste::bildAuf},  {"BildAb", taste::bildAb},
    {"Bild↓", taste::bildAb},   {"Pos1", taste::pos1},
    {"Ende", taste::ende},      {"Einfg", taste::einfg},
    {"Plus", taste::plus},      {"Minus", taste::minus},
    {"Menü", taste::menue},     {"Umschalt", taste::umschaltLinks},
    {"Strg", taste::strgLinks}, {"Alt", taste::altLinks},
};

unsigned tastenwert(std::string_view name) {
  for (const auto& [n, wert] : tastennamen)
    if (name == n) return wert;
  // "F12" gives 12 and thus f1 + 11; the values of the function keys follow each other. A lone "F"
  // is the letter.
  if (name.size() > 1 && name[0] == 'F' && name[1] >= '1' && name[1] <= '9') {
    unsigned n = 0;
    for (const char c : name.substr(1)) n = n * 10 + unsigned(c - '0');
    return taste::f1 + n - 1;
  }
  const auto zeichen = zuUtf32(klein(name));
  // The name was put in lower case to match hauptwert. A longer name that is not in the table
  // gives 0.
  return zeichen.size() == 1 ? gdk_unicode_to_keyval(zeichen[0]) : 0;
}

}  // namespace

// Returns the key and its modifiers: "Strg+Umschalt+S" gives the value of "s" with both bits. A
// modifier name other than Strg, Umschalt and Alt counts as super.
std::pair<unsigned, unsigned> kuerzelLesen(std::string_view kuerzel) {
  unsigned mods = 0;
  for (;;) {
    const size_t plus = kuerzel.find('+');
    // A plus at the start or the end is the key itself, so "Strg++" means Ctrl with plus.
    if (plus == std::string_view::npos || plus + 1 == kuerzel.size() || plus == 0) break;
    const auto wort = kuerzel.substr(0, plus);
    mods |= wort == "Strg" ? mod::strg : wort == "Umschalt" ? mod::umschalt : wort == "Alt" ? mod::alt : mod::super;
    kuerzel.remove_prefix(plus + 1);
  }
  return {tastenwert(kuerzel), mods};
}

bool Taste::ist(std::string_view kuerzel) const {
  if (!unten) return false;
  auto [soll, sollMods] = kuerzelLesen(kuerzel);
  if (soll != wert) return false;
  // Signs that need the shift key on some keyboards and not on others.
  const bool zeichenTaste = wert > 0x20 && wert < 0x7f && !(wert >= 'a' && wert <= 'z');
  // On a keyboard where plus needs Shift, "Strg++" still matches. For letters Shift counts:
  // Ctrl+Shift+S is not "Strg+S".
  const unsigned egal = zeichenTaste && !(sollMods & mod::umschalt) ? mod::umschalt : 0;
  return (mods & ~egal) == sollMods;
}

namespace {

// What menus show in place of the names above.
constexpr std::pair<std::string_view, std::string_view> anzeige[] = {
    {"Strg", trSpaeter("Strg")},
    {"Umschalt", trSpaeter("Umschalt")},
    {"Entf", trSpaeter("Entf")},
    {"Einfg", trSpaeter("Einfg")},
    {"Pos1", trSpaeter("Pos1")},
    {"Ende", trSpaeter("Ende")},
    {"BildAuf", trSpaeter("Bild↑")},
    {"BildAb", trSpaeter("Bild↓")},
    {"Rück", trSpaeter("Rücktaste")},
    {"Leertaste", trSpaeter("Leertaste")},
    {"Enter", trSpaeter("Eingabe")},
    {"Escape", "Esc"},
    {"Plus", "+"},
    {"Minus", "−"},
    {"Links", "←"},
    {"Rechts", "→"},
    {"Oben", "↑"},
    {"Hoch", "↑"},
    {"Unten", "↓"},
    {"Runter", "↓"},
};

// Translates at each call, not when the table is built. Names without an entry, such as "S" or
// "F5", are shown as they are.
std::string tastenText(const std::string& name) {
  for (const auto& [n, text] : anzeige)
    if (name == n) return tr(text);
  return name;
}

}  // namespace

// Splits at every plus, so the plus key has to be written by name here: "Strg+Plus".
std::string kuerzelText(std::string_view kuerzel) {
  std::string aus;
  for (const auto& teil : geteilt(kuerzel, "+")) {
    if (!aus.empty()) aus += '+';
    aus += tastenText(teil);
  }
  return aus;
}

}  // namespace ostrel

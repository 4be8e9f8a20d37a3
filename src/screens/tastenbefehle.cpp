// The shortcuts of the document window. The workspace's own come first, all others go to the editor in front.
#include <algorithm>
#include <iterator>

#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "screens/arbeitsbereich_seite.h"
#include "screens/oeffnen.h"

namespace ostrel {
namespace {

// Places on the keyboard, for shortcuts that keep theirs where other letters are.
constexpr unsigned ORT_1 = 10, ORT_2 = 11, ORT_8 = 17, ORT_0 = 19, ORT_UE = 34, ORT_OE = 47, ORT_AE = 48,
                   ORT_RAUTE = 51;
// The code points of lower-case ö and ü, as a key that types them reports them in `wert`.
constexpr unsigned OE = 0xf6, UE = 0xfc;
// F10, counted on from F1; this relies on the values of the function keys being consecutive.
constexpr unsigned MENUETASTE = taste::f1 + 9;

bool strg(const Taste& t) { return t.mods & (mod::strg | mod::super); }

// One row of the table: what the key types, then its command without and with Shift. An empty
// command means that this combination does nothing.
struct Kuerzel {
  uint32_t wert;
  std::string_view ohne, umschalt;
};
// The first match wins, so a character may have one row only. Where both columns name the same
// command, Shift makes no difference, which helps with characters that need Shift on some
// keyboards.
constexpr Kuerzel KUERZEL[] = {{'s', "speichern", "speichern_unter"},
                               {'p', "drucken", "drucken"},
                               {'f', "suchen", "suchen"},
                               {'k', "befehl_suchen", "befehl_suchen"},
                               {'h', "text_ersetzen", ""},
                               {'z', "rueckgaengig", "wiederholen"},
                               {'y', "wiederholen", ""},
                               {'m', "kommentarliste", ""},
                               {'e', "exklusiv", "seiten_extrahieren"},
                               {'r', "raster", ""},
                               {'c', "", "kalibrieren"},
                               {'d', "", "seiten_loeschen"},
                               {'=', "zoom_groesser", "zoom_groesser"},
                               {'+', "zoom_groesser", "zoom_groesser"},
                               {'-', "zoom_kleiner", "zoom_kleiner"},
                               {'0', "zoom_seite", "zoom_seite"},  // some keyboards type digits with Shift
                               {'1', "zoom_echt", "zoom_echt"},
                               {'2', "zoom_breite", "zoom_breite"},
                               {'8', "kommentare_zeigen", "kommentare_verbergen"},
                               {UE, "", "fangen"},
                               {OE, "hilfslinien_zeigen", "hilfslinien_zeigen"},
                               {';', "hilfslinien_zeigen", "hilfslinien_zeigen"},
                               {',', "", "hilfslinien_zeigen"},
                               {'"', "eigenschaften_leiste", "eigenschaften_leiste"},
                               {'#', "eigenschaften_leiste", "eigenschaften_leiste"},
                               {'\'', "eigenschaften_leiste", "eigenschaften_leiste"}};

// Null when the character has no row. That covers the 0 from zeichenAmOrt as well, since no row
// has the value 0.
const Kuerzel* kuerzelVon(uint32_t wert) {
  const auto k = std::ranges::find(KUERZEL, wert, &Kuerzel::wert);
  return k == std::end(KUERZEL) ? nullptr : k;
}

// What the key at this place types on a German keyboard, where that matters.
uint32_t zeichenAmOrt(unsigned ort, bool umschalt) {
  switch (ort) {
    // With Shift these places yield 0 and so no command; the Shift column for 1, 2 and 0 is then
    // reached only by a key that itself types the digit. Place 8 ignores Shift here because its
    // row has a command of its own for it.
    case ORT_1:
      return umschalt ? 0 : '1';
    case ORT_2:
      return umschalt ? 0 : '2';
    case ORT_0:
      return umschalt ? 0 : '0';
    case ORT_8:
      return '8';
    case ORT_UE:
      return UE;
    case ORT_OE:
      return OE;
    case ORT_AE:
    case ORT_RAUTE:
      return '#';
    default:
      return 0;
  }
}

// The command of a key that is held with Ctrl, or empty. What a key types comes first; its place counts only for keys
// that mean nothing else.
std::string_view befehlFuer(const Taste& t) {
  const Kuerzel* k = kuerzelVon(t.wert);
  // A letter without a row stops here, so that Ctrl+Q does not turn into a shortcut of whatever
  // place Q has. A key that types "[" at place 34 goes on: it becomes ü, and with Shift that is
  // "fangen".
  if (!k && !(t.wert >= 'a' && t.wert <= 'z')) k = kuerzelVon(zeichenAmOrt(t.code, t.umschalt()));
  if (!k) return {};
  return t.umschalt() ? k->umschalt : k->ohne;
}

// These work in text fields, too.
bool ueberall(std::string_view befehl) {
  return befehl.starts_with("speichern") || befehl == "drucken" || befehl == "suchen" || befehl == "befehl_suchen";
}

// An action that is not set counts as a key not handled. Otherwise the action's own answer
// decides, so it can still refuse the key.
template <class F, class... A>
bool entscheidet(const F& f, A... argumente) {
  return f && f(argumente...);
}

// Keys without Ctrl. Arrows move by 1, with Shift by 10, and up is the positive direction.
bool ohneStrg(const Taste& t, const EditorAktionen& a) {
  const double s = t.umschalt() ? 10 : 1;
  const int richtung = t.wert == taste::links ? -1 : t.wert == taste::rechts ? 1 : 0;
  // Has to come before the plain arrows, or Alt+Left would move something instead of going back a
  // view.
  if (richtung && t.alt()) return entscheidet(a.befehlen, richtung < 0 ? "ansicht_zurueck" : "ansicht_vor");
  if (richtung) return entscheidet(a.schieben, richtung * s, 0.0);
  switch (t.wert) {
    case taste::oben:
      return entscheidet(a.schieben, 0.0, s);
    case taste::unten:
      return entscheidet(a.schieben, 0.0, -s);
    case taste::f2:
      return entscheidet(a.befehlen, "seite_umbenennen");
    case MENUETASTE:
      // Shift+F10 is passed on, as desktops commonly use it for the context menu.
      return !t.umschalt() && entscheidet(a.befehlen, "hauptmenue");
    case taste::entf:
      return entscheidet(a.geste, Geste::loeschen);
    case taste::enter:
      return entscheidet(a.geste, Geste::abschliessen);
    case taste::escape:
      return entscheidet(a.geste, Geste::abbrechen);
    default:
      return false;
  }
}

std::optional<Geste> ablageGeste(const Taste& t) {
  // Ctrl+Shift+C must get through to the table, where it means "kalibrieren".
  if (t.umschalt()) return {};
  if (t.wert == 'c') return Geste::kopieren;
  if (t.wert == 'x') return Geste::ausschneiden;
  return t.wert == 'v' ? std::optional(Geste::einfuegen) : std::nullopt;
}

}  // namespace

// False means that the key was not used and is free for others, such as the text field. The
// clipboard is asked before the table, and its gestures end the search even when a text field
// makes them void.
bool editorTaste(const Taste& t, const EditorAktionen& a, bool imTextfeld) {
  const bool zurueckOderVor = t.alt() && (t.wert == taste::links || t.wert == taste::rechts);  // also from the search
  if (!strg(t)) return (!imTextfeld || zurueckOderVor) && ohneStrg(t, a);
  if (const auto geste = ablageGeste(t)) return !imTextfeld && entscheidet(a.geste, *geste);
  const std::string_view befehl = befehlFuer(t);
  const bool schritt = befehl == "rueckgaengig" || befehl == "wiederholen";
  // Undo and redo leave a text field only while `seitTippenGeaendert` is set; otherwise they
  // remain with the field.
  const bool gilt = !imTextfeld || ueberall(befehl) || (schritt && Tastatur::instanz().seitTippenGeaendert);
  return !befehl.empty() && gilt && entscheidet(a.befehlen, befehl);
}

// Expects that the caller has checked for Ctrl. False hands the key on to the editor in front.
bool ArbeitsbereichSeite::eigeneTaste(const Taste& t) {
  const int anzahl = int(_a.dokumente.size());
  switch (t.wert) {
    case 'o':
      starten(pdfOeffnen(shared_from_this()));
      return true;
    case 'w':
    case taste::f4:
      if (_a.startSichtbar || !anzahl) return false;
      starten(schliessen({_a.aktiverTab()}));
      return true;
    case 't':
      if (!t.umschalt() || _a.geschlossenePfade.empty()) return false;
      starten(geschlossenesOeffnen(shared_from_this()));
      return true;
    case taste::tab:
      if (anzahl < 2) return false;
      // Going back adds anzahl - 1 instead of subtracting 1, so the remainder never sees a
      // negative number: of 3 tabs, index 0 goes to (0 + 2) % 3 = 2, and forwards 2 goes to 0.
      _a.waehlen((_a.indexVon(_a.aktiverTab()) + (t.umschalt() ? anzahl - 1 : 1)) % anzahl);
      return true;
    default:
      return false;
  }
}

bool ArbeitsbereichSeite::tastatur(const Taste& t) {
  const EditorAktionen* a = _a.aktiveAktionen();
  // Must stay ahead of the checks below. A dialog that opens while the space bar is down would
  // otherwise swallow the release, and the hand would remain held.
  if (t.wert == taste::leer && !t.unten && _leertasteHaelt) {  // also while a dialog is open
    _leertasteHaelt = false;
    if (a && a->geste) a->geste(Geste::handLoslassen);
    return true;
  }
  if (!t.unten || !gezeigt() || ebeneOffen() || offeneSeiten() != _seitenUnten) return false;
  const bool imTextfeld = Tastatur::instanz().textfeldAktiv();
  if (t.wert == taste::leer) {
    // Repeats of a held space bar are used up here, without starting the gesture again.
    if (_leertasteHaelt) return true;
    if (t.wiederholt || imTextfeld || strg(t) || t.alt() || !a) return false;
    // Remembered only if the editor took the gesture, so that a release is answered just for a
    // press that counted.
    return _leertasteHaelt = entscheidet(a->geste, Geste::handHalten);
  }
  if (strg(t) && eigeneTaste(t)) return true;
  if (_a.startSichtbar && t.ist("Escape")) return _a.startZeigen(false), true;
  // F10 is treated as if no text field were active, so the main menu can be reached while typing.
  return a && editorTaste(t, *a, imTextfeld && t.wert != MENUETASTE);
}

}  // namespace ostrel

// The keyboard. Every key goes to: handlers from `anmelden` (newest first) → the focused text field, for what text
// fields use → `Knoten::tasten` from the focused element outwards, then the other parts of the topmost layer → Tab and
// the focused control. The first who answers true ends it.
#pragma once
#include <functional>
#include <string>
#include <string_view>

#include "oberflaeche/zeiger.h"

namespace ostrel {

// Key values (the same numbers as X keysyms). Letters and digits are their characters: 'a', '7'.
namespace taste {
inline constexpr unsigned escape = 0xff1b, enter = 0xff0d, tab = 0xff09, rueck = 0xff08, entf = 0xffff, leer = 0x20,
                          links = 0xff51, oben = 0xff52, rechts = 0xff53, unten = 0xff54, bildAuf = 0xff55,
                          bildAb = 0xff56, ende = 0xff57, pos1 = 0xff50, einfg = 0xff63, f1 = 0xffbe, f2 = 0xffbf,
                          f3 = 0xffc0, f4 = 0xffc1, f5 = 0xffc2, f11 = 0xffc8, f12 = 0xffc9, menue = 0xff67,
                          umschaltLinks = 0xffe1, strgLinks = 0xffe3, altLinks = 0xffe9, altGr = 0xfe03, plus = '+',
                          minus = '-';
}

struct Taste {
  unsigned wert = 0;  // as in `taste`; letters always in lower case, the keypad's keys as the main ones
  unsigned mods = 0;
  bool unten = true;        // false: released
  bool wiederholt = false;  // held down
  std::string zeichen;      // what it types, if anything
  unsigned code = 0;        // the physical key
  // "Strg+Umschalt+S", "F5", "Entf", "Strg+Plus": the names that menus show. Only for presses; modifiers must be equal.
  bool ist(std::string_view kuerzel) const;
  bool strg() const { return mods & mod::strg; }
  bool umschalt() const { return mods & mod::umschalt; }
  bool alt() const { return mods & mod::alt; }
};

class Tastatur {
 public:
  static Tastatur& instanz();
  int anmelden(std::function<bool(const Taste&)> f);  // sees every press and release before anybody else
  void abmelden(int nr);
  bool gedrueckt(unsigned wert) const;
  unsigned mods() const;
  bool textfeldAktiv() const;  // a text field has the focus
  // What was typed is undone where it stands, until something else was changed: from then on undo means that change.
  bool seitTippenGeaendert = false;
};

// "Strg+S" as people of the active language write it.
std::string kuerzelText(std::string_view kuerzel);

}  // namespace ostrel

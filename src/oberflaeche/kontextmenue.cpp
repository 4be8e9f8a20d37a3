/*
 * Shows a context menu in a layer over the whole window and runs what was chosen.
 * `TextKontextMenue` keeps just the unfolded submenus and the keyboard's choice; the visible rows
 * are worked out afresh from the entries, by the same method for drawing and for keys, so both go
 * by the same list. A usable entry without a submenu answers the layer with its action, and
 * `kontextmenueZeigen` calls that only once its wait for the layer is over. `kontextmenueWaehlen`
 * takes the same path with actions that merely note the chosen id.
 */
#include "oberflaeche/kontextmenue.h"

#include <algorithm>
#include <set>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/element.h"
#include "oberflaeche/navigator.h"
#include "oberflaeche/tastatur.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr double SPALT = 2, RAND = 8;
constexpr int BREITE_MIN = 240, BREITE_MAX = 360, HAKENSPALTE = 22, EINZUG = 20;

// Beside the pointer, where there is room, and always inside the window.
class MenueLage : public ElementMit<MenueLage, Punkt> {
  // Claims no room itself; the menu is measured in `anordnen`, where the real area is known.
  Masse messen(bool, int) override { return {0, 0}; }
  void anordnen(int b, int h) override {
    // The window has the last word over `BREITE_MIN`: in one 200 wide the menu gets 184, which
    // leaves `RAND` on both sides.
    const int breite = std::min(std::clamp(mass(*kinder[0], true).nat, BREITE_MIN, BREITE_MAX), std::max(0, b - 16));
    // Measured for the width just found, since the texts wrap. What is cut off here can be reached
    // by scrolling, as the menu sits in a `Rollen`.
    const int hoehe = std::min(mass(*kinder[0], false, breite).nat, std::max(0, h - 16));
    const auto ort = [](double zeiger, int laenge, int platz) {
      double p = zeiger + SPALT;
      // Turns to the other side of the pointer when room runs out: at 700 in a window of 800, a
      // menu of 240 would end at 942, past 792, so it starts at 458.
      if (p + laenge > platz - RAND) p = zeiger - laenge - SPALT;
      // The inner `max` keeps the upper bound from falling below `RAND`, which `std::clamp` does
      // not allow.
      return int(std::clamp(p, RAND, std::max(platz - laenge - RAND, RAND)));
    };
    legen(*kinder[0], ort(art().x, breite, b), ort(art().y, hoehe, h), breite, hoehe);
  }
  bool fest(Punkt) const override { return false; }
};

// A submenu needs no action, only one entry that is not a separator; whether that entry is itself
// usable is not asked.
bool benutzbar(const KontextEintrag& e) {
  if (!e.aktiv) return false;
  if (e.unter.empty()) return bool(e.aktion);
  return std::any_of(e.unter.begin(), e.unter.end(), [](const KontextEintrag& u) { return !u.id.empty(); });
}

struct Eingaben {
  Punkt ort;
  std::vector<KontextEintrag> eintraege;
  std::string titel;
  Ausgang<Rueckruf<>> aus;
};
class TextKontextMenue : public ZustandMit<Eingaben> {
  // Holds ids without their level, so an id must be unique in the whole menu, or two submenus
  // would unfold together.
  std::set<std::string> _offen;  // unfolded submenus
  // An id and not an index, so the choice stays on its entry when rows above it unfold.
  std::string _vorn;             // chosen by the keyboard
  Anker _vornOrt;

  void start() override {
    // A menu key or F10 still held down means that the keyboard opened the menu, so the first
    // usable entry is chosen at once.
    const Tastatur& tasten = Tastatur::instanz();
    if (tasten.gedrueckt(taste::menue) || tasten.gedrueckt(taste::f1 + 9)) weiter(1);
  }

  // Points into the entries of `ein()` and owns nothing, so rows are for use at once and not for
  // keeping.
  struct Reihe {
    const KontextEintrag* eintrag;  // none: a line
    int tiefe;
    bool hakenspalte;
  };

  void sammeln(const std::vector<KontextEintrag>& liste, int tiefe, std::vector<Reihe>& aus) const {
    // Asks whether `haken` is set at all, not whether it is true: one such entry gives its whole
    // level the column, and the texts stay aligned.
    const bool spalte = std::any_of(liste.begin(), liste.end(), [](const KontextEintrag& e) { return e.haken; });
    for (const KontextEintrag& e : liste) {
      if (!e.id.empty()) {
        aus.push_back({&e, tiefe, spalte});
        if (_offen.count(e.id)) sammeln(e.unter, tiefe + 1, aus);
      } else if ((!aus.empty() || !ein().titel.empty()) && (aus.empty() || aus.back().eintrag) && &e != &liste.back()) {
        // A line never follows another, never comes from the end of its list, and stands at the
        // very top only below a title.
        aus.push_back({nullptr, tiefe, false});
      }
    }
  }
  std::vector<Reihe> reihen() const {
    std::vector<Reihe> aus;
    sammeln(ein().eintraege, 0, aus);
    // Entry, line, line still leaves one line at the end, because the first of the two was not the
    // last of its list. One `pop_back` is enough, as two never stand together.
    if (!aus.empty() && !aus.back().eintrag) aus.pop_back();
    return aus;
  }

  void nehmen(const KontextEintrag& e) {
    if (!benutzbar(e)) return;
    if (e.unter.empty()) return ein().aus(e.aktion);
    neuBauen([&] {
      // `erase` answers how many it removed; zero means the submenu was folded, so it is unfolded
      // now.
      if (!_offen.erase(e.id)) _offen.insert(e.id);
    });
  }

  // Goes through the usable entries only and wraps around at both ends.
  void weiter(int schritt) {
    const auto alle = reihen();
    std::vector<std::string> ids;
    for (const Reihe& r : alle)
      if (r.eintrag && benutzbar(*r.eintrag)) ids.push_back(r.eintrag->id);
    if (ids.empty()) return;
    const int n = int(ids.size());
    const auto it = std::find(ids.begin(), ids.end(), _vorn);
    // With nothing chosen, or a choice that was folded away, down gives (-1 + 1 + n) % n = 0, the
    // first, and up gives (0 - 1 + n) % n = n - 1, the last.
    const int jetzt = it == ids.end() ? (schritt > 0 ? -1 : 0) : int(it - ids.begin());
    neuBauen([&] { _vorn = ids[size_t((jetzt + schritt + n) % n)]; });
    // `reihe` puts the anchor on the chosen row while building, so it is shown only after that.
    nachBild([ort = _vornOrt] { ort.zeigen(); });
  }

  // Escape is left to others. Every other key counts as used, releases and keys without effect
  // included, so none goes further.
  bool taste(const Taste& t) {
    if (t.wert == taste::escape) return false;
    if (!t.unten) return true;
    if (t.wert == taste::unten) weiter(1);
    if (t.wert == taste::oben) weiter(-1);
    const auto alle = reihen();
    const auto it =
        std::find_if(alle.begin(), alle.end(), [&](const Reihe& r) { return r.eintrag && r.eintrag->id == _vorn; });
    if (it == alle.end()) return true;
    const KontextEintrag& e = *it->eintrag;
    // Right only unfolds and Left only folds, while Enter and space do either.
    const bool faltbar = !e.unter.empty(), offen = _offen.count(e.id);
    if (t.wert == taste::enter || t.wert == taste::leer ||
        (faltbar && t.wert == (offen ? taste::links : taste::rechts)))
      nehmen(e);
    return true;
  }

  Knoten symbol(const KontextEintrag& e) const {
    // An entry that cannot be used loses its own colour, so that it does not look usable.
    if (!e.farbe || !benutzbar(e)) return Symbol(e.symbol, 20).klasseWenn(benutzbar(e), "akzent");
    // Painting comes after this call, so the lambda holds copies of name and colour.
    return Malen([name = e.symbol, farbe = *e.farbe](cairo_t* c, double b,
                                                     double) { symbolMalen(c, name, 0, 0, b, farbe); },
                 *e.farbe + 1UL)
        .groesse(20, 20);
  }

  Knoten reihe(const Reihe& r) {
    if (!r.eintrag) return Trenner().rand(0, 4);
    const KontextEintrag& e = *r.eintrag;
    const bool offen = _offen.count(e.id);
    Kinder k;
    // Without a tick the row keeps the same room: 18 for the symbol and 4 beside it make
    // `HAKENSPALTE`.
    if (r.hakenspalte)
      k.dazu(e.haken.value_or(false) ? Symbol("haken", 18).klasse("akzent").rand(0, 0, 4, 0) : Abstand(HAKENSPALTE));
    k.dazu(symbol(e));
    k.dazu(Text(e.text, {.umbruch = true}).rand(12, 0, 0, 0).dehnen());
    if (!e.kuerzel.empty()) k.dazu(Text(kuerzelText(e.kuerzel)).klasse("blass klein").rand(24, 0, 0, 0));
    if (!e.unter.empty()) k.dazu(Symbol(offen ? "klappe_hoch" : "klappe_rechts", 18).klasse("blass").rand(8, 0, 0, 0));
    // The click comes later, so the callback holds a copy of the entry. Rows take no focus: keys
    // arrive at the `Schichten` in `bauen`, and `_vorn` alone marks the chosen row.
    return Druck({.inhalt = Zeile(std::move(k)).rand(2 + EINZUG * r.tiefe, 6, 2, 6),
                  .bei = [this, e] { nehmen(e); },
                  .gewaehlt = e.haken.value_or(false),
                  .fokussierbar = false,
                  .rolle = Rolle::menuezeile,
                  .text = e.text})
        .klasse("menuezeile")
        .klasseWenn(offen, "auswahl")
        .klasseWenn(_vorn == e.id, "vorn")
        .aktiv(benutzbar(e))
        .anker(_vorn == e.id ? _vornOrt : Anker(nullptr))
        .als("kontext_" + e.id);
  }

  Knoten bauen() override {
    Kinder k;
    if (!ein().titel.empty())
      k.dazu(Text(ein().titel).klasse("klein blass fett").rand(12, 4, 12, 6).als("kontext_titel"));
    for (const Reihe& r : reihen()) k.dazu(reihe(r));
    // Aborting leaves the layer without an answer, so no action runs.
    const auto weg = [this](Zeiger) { ein().aus.abbrechen(); };
    // The veil fills the window around the menu: a click there closes it, and the wheel is used up
    // so that nothing beneath scrolls.
    return Schichten(
               {Zeigerflaeche(Abstand(), {.rad = [](const Zeiger&) { return true; }, .tipp = weg, .zweitTipp = weg})
                    .als("schleier"),
                knoten<MenueLage>(ein().ort,
                                  {Rollen(Spalte(std::move(k))).klasse("menue schatten").rolle(Rolle::menue)})})
        .tasten([this](const Taste& t) { return taste(t); });
  }
};

// All levels write to the same `wahl`, so it does not matter how deep the chosen row lies.
std::vector<KontextEintrag> eintraegeAus(const std::vector<MenueZeile>& zeilen,
                                         const std::shared_ptr<std::optional<std::string>>& wahl) {
  std::vector<KontextEintrag> aus;
  for (const MenueZeile& z : zeilen) {
    // An entry without an id is what `sammeln` takes for a line.
    if (z.trenner)
      aus.emplace_back();
    else
      aus.push_back({.id = z.id,
                     .symbol = z.symbol,
                     .text = z.text,
                     .kuerzel = z.kuerzel,
                     .farbe = z.farbe,
                     .aktion = [wahl, id = z.id] { *wahl = id; },
                     .haken = z.haken,
                     .aktiv = z.aktiv,
                     .unter = eintraegeAus(z.unter, wahl)});
  }
  return aus;
}

}  // namespace

// Takes its arguments by value, because a coroutine may outlive the expressions it was called
// with.
Aufgabe<> kontextmenueZeigen(Punkt fenster, std::vector<KontextEintrag> eintraege, std::string titel) {
  if (eintraege.empty()) co_return;
  const auto aktion = co_await ebeneZeigen<Rueckruf<>>({.art = EbenenArt::ganz}, [=](Ausgang<Rueckruf<>> aus) {
    return teil<TextKontextMenue>({fenster, eintraege, titel, aus});
  });
  if (aktion) (*aktion)();
}

Aufgabe<std::optional<std::string>> kontextmenueWaehlen(Punkt fenster, std::vector<MenueZeile> zeilen) {
  // Shared with the actions, which fill it before the wait below ends. It stays empty when the
  // menu is closed without a choice or there were no rows.
  const auto wahl = std::make_shared<std::optional<std::string>>();
  co_await kontextmenueZeigen(fenster, eintraegeAus(zeilen, wahl));
  co_return *wahl;
}

// For "C" this gives "Strg+C", the form that `mitKuerzel` passes through `kuerzelText` before
// showing it in brackets.
std::string strg(std::string_view taste) { return "Strg+" + std::string(taste); }
std::string mitKuerzel(std::string_view text, std::string_view taste) {
  return std::string(text) + " (" + kuerzelText(strg(taste)) + ")";
}

}  // namespace ostrel

// Dialogs that ask for a few values at once. Derive from Fragebogen<Frage, Antwort> with the values as members,
// describe them in `bauen`, and show it with `ausfuellen<MeinDialog>(frage)`.
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/navigator.h"

namespace ostrel {

// `schluessel` may be left out and then stays empty; the result goes into the lists that `auswahl`
// and `optionen` take.
inline Wahl wahl(std::string wert, std::string text, std::string schluessel = {}) {
  return {.wert = std::move(wert), .text = std::move(text), .schluessel = std::move(schluessel)};
}

// Question and exit travel together as the one input type that `ZustandMit` is given.
template <class F, class A>
struct FragebogenEingaben {
  F frage;
  Ausgang<A> aus;
};

// The callbacks made here hold `this` and a reference to the value they change. The value
// therefore has to be a member of the derived dialog: a local of `bauen` would be gone by the time
// the user clicks.
template <class F, class A>
class Fragebogen : public ZustandMit<FragebogenEingaben<F, A>> {
 public:
  using Frage = F;
  using Antwort = A;

 protected:
  const F& frage() const { return this->ein().frage; }
  void antworten(A antwort) { this->ein().aus(std::move(antwort)); }

  // Controls that show a member and change it.
  Knoten haken(const char* schluessel, std::string text, bool& wert, std::string erklaerung = {}) {
    // The value is written inside `neuBauen`, so the same rebuild that shows the new tick also
    // renews whatever else `bauen` derives from it.
    return Haken({.text = std::move(text),
                  .an = wert,
                  .bei = [this, &wert](bool an) { this->neuBauen([&] { wert = an; }); },
                  .erklaerung = std::move(erklaerung)})
        .als(schluessel);
  }
  Knoten auswahl(const char* schluessel, std::string text, std::vector<Wahl> werte, std::string& wert) {
    // `wert` receives the string of the chosen entry, not its position, so the order of `werte`
    // may change without touching the member.
    return Auswahl({.werte = std::move(werte),
                    .wert = wert,
                    .beschriftung = std::move(text),
                    .bei = [this, &wert](std::string neu) { this->neuBauen([&] { wert = std::move(neu); }); }})
        .als(schluessel);
  }
  Knoten optionen(const char* schluessel, std::vector<Wahl> werte, std::string& wert) {
    return Optionen({.werte = std::move(werte),
                     .wert = wert,
                     .bei = [this, &wert](std::string neu) { this->neuBauen([&] { wert = std::move(neu); }); }})
        .als(schluessel);
  }
  Knoten feld(std::string schluessel, std::string text, const TextSteuerung& wert, std::string dahinter = {},
              std::string hilfe = {}, std::string fehler = {}) {
    // The typed text lives in the control, so the handler ignores its argument and just rebuilds.
    // That lets an error line, or the `aktiv` of a confirm button, follow the typing.
    return Eingabe(
               {.steuerung = wert,
                .beschriftung = std::move(text),
                .hilfe = std::move(hilfe),
                .fehler = std::move(fehler),
                .dahinter = dahinter.empty() ? Kinder() : Kinder{Text(dahinter, {.kuerzen = false}).klasse("blass")},
                .beiAenderung = [this](std::string) { this->neuBauen(); }})
        .als(std::move(schluessel));
  }
  static Knoten erklaerung(std::string text) { return Text(std::move(text), {.umbruch = true}); }
  static Knoten klein(std::string text) { return Text(std::move(text), {.umbruch = true}).klasse("klein blass"); }
  static Knoten fehlerzeile(const std::string& text) {
    // Without an error this is an empty node, so `bauen` can list it unconditionally.
    return text.empty() ? Knoten() : Text(text, {.umbruch = true}).klasse("fehler").als("fehlertext");
  }

  Knoten abbrechen() {
    // Holds a copy of the exit, not `this`.
    return Knopf({.text = tr("Abbrechen"), .bei = [aus = this->ein().aus] { aus.abbrechen(); }}).als("abbrechen");
  }
  Knoten bestaetigen(const char* schluessel, std::string text, Rueckruf<> bei, bool aktiv = true) {
    // `aktiv` is a plain value from the moment of building; it changes only when the dialog is
    // built again.
    return Knopf({.text = std::move(text), .bei = std::move(bei), .stil = KnopfStil::gefuellt})
        .aktiv(aktiv)
        .als(schluessel);
  }
};

// Nothing when it was closed without an answer.
template <class D>
Aufgabe<std::optional<typename D::Antwort>> ausfuellen(typename D::Frage frage) {
  using A = typename D::Antwort;
  // The builder copies `frage` into the dialog instead of moving it, so it still has the question
  // if it is called again.
  return dialogZeigen<A>([frage = std::move(frage)](Ausgang<A> aus) { return teil<D>({frage, aus}); });
}

}  // namespace ostrel

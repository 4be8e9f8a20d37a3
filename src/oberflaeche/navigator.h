// Everything that lies above the first page: pages, dialogs, sheets, menus and short messages, all inside the one
// window. Each is awaited: `auto wahl = co_await dialogZeigen<bool>(…)`. The wait always ends; empty means that it was
// closed without an answer (Escape, a tap outside, the window closed).
#pragma once
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "oberflaeche/zustand.h"

namespace ostrel {

// Ends what is shown, with an answer or without. Copies are the same exit; only the first call counts.
template <class T = bool>
class Ausgang {
 public:
  void operator()(T wert) const { signal.setzen(std::move(wert)); }
  void abbrechen() const { signal.setzen(std::nullopt); }
  bool offen() const { return !signal.gesetzt(); }
  Signal<std::optional<T>> signal;
};

struct EbenenArt {
  // menue: any content in a small frame beside `neben`. frei: the same, but with `wegklickbar` off the page below goes
  // on working. ganz: the content does everything itself.
  enum Art { seite, dialog, menue, blattUnten, blattRechts, frei, ganz } art = seite;
  bool wegklickbar = true;  // Escape and a tap outside close it
  bool escape = false;      // Escape does even when a tap outside does not: work would be lost
  bool schleier = true;     // dialogs and sheets: darkens what lies below
  std::string schluessel;
  // Asked before Escape, a tap outside, `zurueck` or the end of the program closes it; false stays. For pages with
  // unsaved changes.
  std::function<Aufgabe<bool>()> darfGehen;
  std::optional<Rechteck> neben;  // menues, free layers and dialogs: beside this place in the window
  double breite = 0;              // sheets: their width; dialogs: their greatest width
};

namespace innen {
int ebeneDazu(EbenenArt art, std::function<Knoten()> bau, std::function<void()> abbruch);
void ebeneWeg(int nr);
}  // namespace innen

template <class T>
Aufgabe<std::optional<T>> ebeneZeigen(EbenenArt art, std::function<Knoten(Ausgang<T>)> bau) {
  Ausgang<T> aus;
  const int nr = innen::ebeneDazu(
      std::move(art), [bau = std::move(bau), aus] { return bau(aus); }, [aus] { aus.abbrechen(); });
  auto wert = co_await aus.signal;
  innen::ebeneWeg(nr);
  co_return wert;
}

// A page over the whole window. The pages below stay alive.
template <class T = bool>
Aufgabe<std::optional<T>> seiteZeigen(std::function<Knoten(Ausgang<T>)> bau, EbenenArt art = {}) {
  art.art = EbenenArt::seite;
  return ebeneZeigen<T>(std::move(art), std::move(bau));
}
// A dialog in the middle; its content is usually a `DialogRahmen` (bausteine.h) or a `teil` that answers one.
template <class T = bool>
Aufgabe<std::optional<T>> dialogZeigen(std::function<Knoten(Ausgang<T>)> bau, EbenenArt art = {}) {
  art.art = EbenenArt::dialog;
  return ebeneZeigen<T>(std::move(art), std::move(bau));
}
// A sheet at the bottom edge.
template <class T = bool>
Aufgabe<std::optional<T>> blattZeigen(std::function<Knoten(Ausgang<T>)> bau, EbenenArt art = {}) {
  if (art.art != EbenenArt::blattRechts) art.art = EbenenArt::blattUnten;
  return ebeneZeigen<T>(std::move(art), std::move(bau));
}

struct MenueZeile {
  std::string id;  // the answer, and the row's key
  std::string text;
  std::string symbol;   // name of an icon, see bausteine.h
  std::string kuerzel;  // shown at the right: "Strg+S"
  bool aktiv = true;
  std::optional<bool> haken;  // with a place for a tick
  bool trenner = false;       // only a line
  std::vector<MenueZeile> unter;
  std::string hinweis;
  std::optional<uint32_t> farbe;  // a colour point before the text, ARGB
  bool ueberschrift = false;      // a small title, not to be chosen
};
// Beside a place in the window (the pointer, or a button's `anker.imFenster()`); scrolls when it is too long.
Aufgabe<std::optional<std::string>> menueZeigen(Rechteck neben, std::vector<MenueZeile> zeilen);
Aufgabe<std::optional<std::string>> menueZeigen(Punkt fenster, std::vector<MenueZeile> zeilen);
Aufgabe<std::optional<std::string>> menueZeigen(Anker unter, std::vector<MenueZeile> zeilen);

// A short message at the bottom edge. A new one replaces the old one, but for errors: they stay for their time.
struct MeldungArt {
  std::string aktion;  // text of its button
  Rueckruf<> bei;
  int ms = 4000;              // 0: until it is closed
  bool fehler = false;        // in the colours of an error
  bool schliessbar = false;   // by the user, with a button of its own
  const void* von = nullptr;  // the document that it is about: hidden while another one is in front
};
void meldungZeigen(std::string text, MeldungArt art = {});
int letzteMeldung();                                  // its number
void meldungSchliessen();                             // the last one that is seen; errors stay
void meldungSchliessen(int nr);                       // if it is still there
void meldungenSchliessen(const std::string& aktion);  // all that are seen with this button
void meldungenVon(const void* vorn);                  // this document is in front now
bool meldungAusloesen(const std::string& aktion);     // presses this button, if the last message that is seen has it

// A question with two buttons; false also for Escape.
struct FrageArt {
  std::string titel, text;
  std::string ja = "OK", nein;  // empty `nein`: only one button
  bool gefaehrlich = false;     // `ja` destroys something
};
Aufgabe<bool> fragen(FrageArt art);
Aufgabe<> hinweisen(std::string titel, std::string text);

// A modal progress dialog for as long as this object (or a copy) lives. It appears only after a short delay.
class FortschrittsDialog {
 public:
  struct Art {
    std::string titel, text;
    bool abbrechbar = false;
  };
  explicit FortschrittsDialog(Art art);
  void setzen(std::optional<double> anteil, std::string text = {}) const;  // 0 to 1; empty: unknown
  bool abgebrochen() const;
  void beiAbbruch(std::function<void()> f) const;  // from now on it can be cancelled
  void schliessen() const;

 private:
  struct Kern;
  std::shared_ptr<Kern> _kern;
};

// Closes the topmost layer as Escape does; false when only the first page is left. `erzwungen` does not ask.
bool zurueck(bool erzwungen = false);
Aufgabe<bool> alleDuerfenGehen();  // asks each layer that wants to be asked, until one stays
bool ebeneOffen();                 // a dialog, sheet or menu is open
int offeneSeiten();                // pages above the first

}  // namespace ostrel

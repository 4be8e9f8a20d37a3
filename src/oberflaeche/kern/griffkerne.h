// The shared cores behind the handles of griffe.h. Elements enter themselves while they are shown.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "oberflaeche/element.h"
#include "oberflaeche/kern/animation.h"

namespace ostrel {

// Numbered listeners. They may come and go while they are called.
template <class... A>
class Hoerer {
 public:
  int dazu(std::function<void(A...)> f) { return _liste[++_letzte] = std::move(f), _letzte; }
  void weg(int nr) { _liste.erase(nr); }
  bool leer() const { return _liste.empty(); }
  void rufen(A... a) const {
    const auto kopie = _liste;
    for (const auto& [nr, f] : kopie)
      if (_liste.count(nr)) geschuetzt([&] { f(a...); });
  }

 private:
  std::map<int, std::function<void(A...)>> _liste;
  int _letzte = 0;
};

struct AnkerKern {
  Element* traeger = nullptr;
};

struct TextZiel {  // the field that shows a text
  virtual ~TextZiel() = default;
  virtual void textZeigen(const std::string& vorher) = 0;  // it is another now
  virtual void auswahlZeigen(size_t von, size_t bis) = 0;
  virtual size_t stelleImFenster(Punkt fenster) = 0;  // the byte there
};

struct TextKern : std::enable_shared_from_this<TextKern> {
  std::string text;
  size_t von = 0, bis = 0;
  int fassung = 0;  // goes up when the program puts another text in
  TextZiel* ziel = nullptr;
  Hoerer<> hoerer;

  void vomFeld(std::string neu, size_t v, size_t b);  // typed; remembers how to undo it
  void setzen(std::string neu);
  void beginnen(std::string neu);
  bool schritt(bool zurueck);

 private:
  struct Stand {
    std::string text;
    size_t von, bis;
  };
  void melden();
  void zeigen(Stand s);
  std::vector<Stand> _vorher, _nachher;
  double _zuletzt = -1e9;
  bool _gemerkt = false;
  std::optional<size_t> _getipptBis;  // the last change was a letter of a word, which ends here
  std::string _gemeldet;
};

struct RollZiel {  // a scrolling area
  virtual ~RollZiel() = default;
  virtual double versatz() const = 0;
  virtual double sichtbar() const = 0;
  virtual double groesste() const = 0;
  virtual void rollen(double versatz) = 0;
  virtual void amRand(std::optional<Punkt> fenster) = 0;
  virtual void zeileZeigen(int, bool) {}
};

struct RollKern : std::enable_shared_from_this<RollKern> {
  RollZiel* ziel = nullptr;
  double start = 0;
  Animation lauf;
  void gleiten(double nach, int ms);
};

struct FokusKern : std::enable_shared_from_this<FokusKern> {
  Element* element = nullptr;
  bool wunsch = false;
  Hoerer<bool> hoerer;
  void eintragen(Element& e);
  void austragen(Element& e);
};

struct Sichtfenster {  // an element that shows a part of its content
  virtual ~Sichtfenster() = default;
  virtual void zeigen(Element& e) = 0;  // scrolls as little as needed
};

// --- focus (fokus.cpp)
void fokusSetzen(Element& e, bool inSichtBringen = true);  // and scroll it into view
void fokusMerken(GtkWidget* w);                            // gets it again after this frame
Element* fokusElement();
void fokusNachBild(Element& e);      // once it is shown
void fokusBeginnen();                // in a dialog that does not say where
bool fokusWeiter(bool rueckwaerts);  // Tab: the next control in the topmost layer
bool fokusZeile(bool hinab);         // in a list; false: there is none, or no further row in its dialog
bool fokusPfeil(unsigned wohin);     // left and right as Tab does it, up and down to the nearest control there
void inSicht(Element& e);            // scrolls the areas around it
void fokusVerfolgen(GtkWidget* fenster);

}  // namespace ostrel

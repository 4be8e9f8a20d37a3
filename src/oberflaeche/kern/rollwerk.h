// The mechanics that all scrolling elements share: position, wheel, fingers with their momentum, and the scroll bar.
#pragma once
#include <memory>

#include "oberflaeche/element.h"
#include "oberflaeche/kern/ansicht.h"
#include "oberflaeche/kern/griffkerne.h"

namespace ostrel {

class Rollwerk : public RollZiel {
 public:
  explicit Rollwerk(Element& e) : _e(e) {}
  ~Rollwerk() override;

  void verbinden(const std::optional<RollSteuerung>& s);  // at every `anwenden`
  void loesen();                                          // in `ende`
  void masse(double inhalt, double sichtbar);             // in `anordnen`, before the children are placed
  void verschieben(double um) { _versatz += um; }         // rows before the visible part changed their size

  double versatz() const override { return _versatz; }
  double sichtbar() const override { return _sichtbar; }
  double groesste() const override { return std::max(0.0, _inhalt - _sichtbar); }
  double inhalt() const { return _inhalt; }
  void rollen(double versatz) override;
  bool rad(const Zeiger& z);            // true when it moved
  void zeigen(double von, double bis);  // brings this part into view, moving as little as needed
  ZeigerArt gesten();                   // wheel and fingers
  void amRand(std::optional<Punkt> fenster) override;

  bool quer = false;
  std::function<void()> gerollt;  // before the next layout
  std::function<void(int, bool)> zeile;
  void zeileZeigen(int i, bool gleitend) override {
    if (zeile) zeile(i, gleitend);
  }

 private:
  void schwung(double tempo);
  Element& _e;
  std::shared_ptr<RollKern> _kern;
  double _versatz = 0, _inhalt = 0, _sichtbar = 0, _start = -1;
  double _ziehVon = 0;
  Zugtempo _tempo;
  Animation _schwung, _rand;
};

// The bars of the element around them: its last children.
Knoten Rollbalken(bool quer);
void balkenLegen(Element& balken, bool quer, int b, int h);

// Elements that scroll in one direction.
struct Rollend {
  virtual ~Rollend() = default;
  virtual Rollwerk& rollwerk() = 0;
};

}  // namespace ostrel

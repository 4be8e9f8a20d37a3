// Reconciling: brings the living elements to what new nodes describe, and the one frame function that calls for it.
#pragma once
#include <memory>
#include <vector>

#include "oberflaeche/element.h"

namespace ostrel {

struct Abgleich {
  static std::unique_ptr<Element> einbauen(Element* eltern, Knoten k);
  static void aktualisieren(Element& e, const Knoten& neu);
  static void kinder(Element& e, const Kinder& neu);
  static void abbauen(std::unique_ptr<Element> e);
  static void verabschieden();  // ends what the last changes removed
  static void schmutzig(Element& e);
  static void bild();
  static bool bildAussteht();
  static bool neubauAussteht();
  static void angabenSetzen(Element& e);
  static void alleSchmutzig(Element& e);
  // A hidden element whose states are not built until it is shown again.
  static void ruhen(Element& e, bool ja);
  static bool lebt(const Element& e) { return !e._tot; }

 private:
  static bool passt(const Plan& a, const Plan& b);
  static std::unique_ptr<Element> umziehen(Element* eltern, const Knoten& k);
  static void tiefen(Element& e, int tiefe);
  static void ordnen(Element& e);
  static void loesen(Element& e);
  static void enden(Element& e);
  static void freigeben(Element& e);
  static void nachbauen(Element& e);
  friend class Element;
};

// The element of a state: no widget of its own, one child.
class TeilElement : public Element {
 public:
  std::shared_ptr<Zustand> zustand;
  void beginnen();
  void bauen();
  void anwenden(const Plan* alt) override;
  void ende() override;
  bool eigeneKinder() const override { return true; }
};

extern std::unique_ptr<Element> wurzel;

}  // namespace ostrel

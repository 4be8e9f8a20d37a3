// Elements: the living side of nodes, for authors of new controls. Screens need bausteine.h only.
//
// A control is often just a function that composes others (`Druck`, `Zeile`, `Malen` …) and gives them a style class.
// Where that is not enough, derive from ElementMit<E, Art>, override what differs, and make its nodes with
// `knoten<E>(art)`. Elements own a surface of ours: no GdkWindow, painted and laid out by the functions below, styled
// by CSS (`flaeche.klasse`), with padding, border, background and least size taken from there. Only wrappers of real
// GTK widgets override `erzeugen`.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "oberflaeche/kern/plan.h"
#include "oberflaeche/tastatur.h"
#include "oberflaeche/zeiger.h"
#include "oberflaeche/zustand.h"

typedef struct _GtkWidget GtkWidget;
typedef struct _cairo cairo_t;
struct _GdkEventKey;

namespace ostrel {

struct Masse {
  int min = 0, nat = 0;
};

class Element {
 public:
  Element() = default;
  Element(const Element&) = delete;
  Element& operator=(const Element&) = delete;
  virtual ~Element();

  // --- the tree
  Element* eltern = nullptr;
  std::shared_ptr<const Plan> plan;
  std::vector<std::unique_ptr<Element>> kinder;
  GtkWidget* w = nullptr;  // none for the element of a state: its root's widget stands for it
  Element& koerper();      // the element with the widget that shows this one
  const Angaben& angaben() const { return _angaben; }   // of a body: its own, overridden by those of the states around
  std::weak_ptr<Element*> ich() const { return _ich; }  // for callbacks that may come too late

  // --- life
  virtual GtkWidget* erzeugen();                          // our own surface; wrappers answer a new GTK widget
  virtual void anwenden(const Plan* alt) { (void)alt; }   // sets what changed; null the first time
  virtual void ende() {}                                  // before the widget goes
  virtual std::string inhaltText() const { return {}; }   // visible text, for tests and accessible names
  virtual std::string vorleseText() const { return {}; }  // more than a name, when screen readers ask for it
  virtual bool gewaehlt() const { return false; }         // checked or selected, for tests and screen readers

  // --- layout of our own surface, in pixels inside its padding. `fuer` is the other side's length, or -1.
  virtual Masse messen(bool breite, int fuer);  // default: the largest child
  virtual void anordnen(int b, int h);          // default: every child fills it. Place children with `legen`.
  static Masse mass(Element& kind, bool breite, int fuer = -1);  // with margins and fixed sizes
  static void legen(Element& kind, int x, int y, int b, int h);  // a cell; margins and alignment apply inside
  void neuOrdnen();                                              // sizes changed: measure and lay out again

  // --- painting, in the whole surface: first its CSS box, then this, then the children, then `malenDarueber`
  virtual void malen(cairo_t* c, double b, double h) { (void)c, (void)b, (void)h; }
  virtual void malenDarueber(cairo_t* c, double b, double h) { (void)c, (void)b, (void)h; }
  virtual bool schneidet() const { return false; }  // children are clipped to the surface
  virtual int ueberstand() const { return 0; }      // what is painted may reach so far beyond the surface
  void neuMalen();

  // --- pointer and keys
  // A press here does not go through to what lies below. Default: styled surfaces and those with gestures.
  virtual bool fest(Punkt ort) const;
  virtual const ZeigerArt* zeiger() const { return nullptr; }             // gestures it wants
  virtual Zeigerform zeigerform() const { return angaben().zeigerform; }  // override it when it depends on the place
  virtual bool fokussierbar() const { return false; }
  virtual bool laesstFokus() const { return false; }  // buttons: a press does not end typing in a text field
  virtual bool taste(const Taste& t) {                // while it has the focus
    (void)t;
    return false;
  }
  // Text editors of our own: keys that write or move the cursor come here, as GTK has them, for input methods.
  virtual bool textfeld() const { return false; }
  virtual bool eingabe(_GdkEventKey* e, const Taste& t) { return (void)e, (void)t, false; }
  virtual void fokusGeaendert(bool hat) { (void)hat; }
  virtual void zustandGeaendert() {}  // hovered, pressed, focused or enabled: see below
  bool schwebt = false, gedrueckt = false, fokus = false;
  bool benutzbar() const;  // enabled, as are all around it

  // --- reconciling, for elements that make their children later (lists, `MitPlatz`)
  virtual bool eigeneKinder() const { return false; }
  virtual void nachbauen() {}  // called in the next frame after `schmutzig`, and after every new plan
  void schmutzig();
  void kinderAbgleichen(const Kinder& neu);
  virtual void kinderGeaendert() {}  // others came, went or changed places

 private:
  friend struct Abgleich;
  Angaben _angaben;
  std::shared_ptr<Element*> _ich = std::make_shared<Element*>(this);
  int _tiefe = 0;
  bool _dreckig = false, _imAbgleich = false, _ordnenNoetig = false, _tot = false, _angewandt = false;
};

template <class E>
class PlanFuer : public Plan {
 public:
  typename E::Art art;
  std::unique_ptr<Element> beleben() const override { return std::make_unique<E>(); }
};

template <class E>
Knoten knoten(typename E::Art art, Kinder kinder = {}) {
  auto plan = std::make_shared<PlanFuer<E>>();
  plan->art = std::move(art);
  plan->kinder = std::move(kinder);
  return Knoten(std::move(plan));
}

// Base of most elements: `art()` is what the node says now. E is the class itself:
//   struct SternArt { int zacken = 5; };
//   class SternElement : public ElementMit<SternElement, SternArt> { void malen(…) override { … art().zacken … } };
//   Knoten Stern(int zacken) { return knoten<SternElement>({zacken}); }
// B is what several elements share.
template <class E, class A, class B = Element>
class ElementMit : public B {
 public:
  using Art = A;
  const A& art() const { return static_cast<const PlanFuer<E>&>(*this->plan).art; }
  virtual void anwenden(const A* alt) { (void)alt; }
  void anwenden(const Plan* alt) final { anwenden(alt ? &static_cast<const PlanFuer<E>*>(alt)->art : nullptr); }
};

// Sets a style class on the element's widget for as long as `an` (for changing states such as "offen").
void klasseSetzen(Element& e, const char* name, bool an);

}  // namespace ostrel

// States: the living side of a screen or of a part of it. Derive from Zustand (or ZustandMit<Eingaben>), describe the
// screen in `bauen`, change members inside `neuBauen`. Show it with `teil<MeinZustand>({…})`.
#pragma once
#include <memory>
#include <utility>

#include "oberflaeche/knoten.h"

namespace ostrel {

class Element;

class Zustand : public std::enable_shared_from_this<Zustand> {
 public:
  virtual ~Zustand() = default;
  virtual void start() {}      // once, before the first `bauen`
  virtual Knoten bauen() = 0;  // pure: changes nothing, and never calls neuBauen
  virtual void ende() {}       // once, when it leaves the window for good

  void neuBauen();  // marks it; the next frame builds, however often it was marked
  template <class F>
  void neuBauen(F aenderung) {
    aenderung();
    neuBauen();
  }
  bool gezeigt() const { return _element != nullptr; }  // ask after every co_await
  // Starts a coroutine and keeps this state alive until it ends.
  void starten(Aufgabe<> aufgabe) { ostrel::starten(std::move(aufgabe), shared_from_this()); }

  Element* element() const { return _element; }

 private:
  friend class TeilElement;
  Element* _element = nullptr;
};

struct OhneEingaben {
  bool operator==(const OhneEingaben&) const = default;
};

// A state with values from its parent. They are replaced whenever the parent is built anew.
template <class E = OhneEingaben>
class ZustandMit : public Zustand {
 public:
  using Eingaben = E;
  const E& ein() const { return _ein; }
  virtual void eingabenGeaendert(const E& alt) { (void)alt; }  // before the `bauen` that follows

 private:
  template <class Z>
  friend class TeilPlan;
  E _ein{};
};

// Frames. One frame rebuilds the marked states, lays out, and then runs what waited for it, until nothing changes.
void nachBild(std::function<void()> f);  // sizes and positions are known then
Signal<int> naechstesBild();             // co_await naechstesBild();
void bildJetzt();                        // at once; the layer itself does it once for each screen refresh
void allesNeuBauen();                    // every state, for example after the language changed

}  // namespace ostrel

#include "oberflaeche/kern/plan.h"

namespace ostrel {

template <class Z>
Knoten teil(typename Z::Eingaben ein = {}) {
  return Knoten(std::make_shared<TeilPlan<Z>>(std::move(ein)));
}

}  // namespace ostrel

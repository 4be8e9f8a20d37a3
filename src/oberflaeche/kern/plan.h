// The inside of a node: its common values, its children, and how its element comes to life. Screens never use it.
#pragma once
#include <memory>
#include <utility>

#include "oberflaeche/knoten.h"

namespace ostrel {

class Element;
class Zustand;
template <class E>
class ZustandMit;

class Plan {
 public:
  virtual ~Plan() = default;
  virtual std::unique_ptr<Element> beleben() const = 0;

  Angaben a;
  Kinder kinder;
};

class TeilBasis : public Plan {
 public:
  std::unique_ptr<Element> beleben() const override;
  virtual std::shared_ptr<Zustand> zustand() const = 0;
  virtual void eingeben(Zustand& z) const = 0;
};

template <class Z>
class TeilPlan : public TeilBasis {
 public:
  explicit TeilPlan(typename Z::Eingaben ein) : _ein(std::move(ein)) {}
  std::shared_ptr<Zustand> zustand() const override {
    auto z = std::make_shared<Z>();
    z->_ein = _ein;
    return z;
  }
  void eingeben(Zustand& z) const override {
    auto& ziel = static_cast<Z&>(z);
    const auto alt = std::exchange(ziel._ein, _ein);
    static_cast<ZustandMit<typename Z::Eingaben>&>(ziel).eingabenGeaendert(alt);  // private in most screens
  }

 private:
  typename Z::Eingaben _ein;
};

}  // namespace ostrel

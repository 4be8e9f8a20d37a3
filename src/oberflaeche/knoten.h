// Nodes: throwaway descriptions of what a screen shows. A state's `bauen` answers a tree of them, and the layer changes
// the living elements to match. The controls themselves are in bausteine.h; this file has what every node can carry.
#pragma once
#include <concepts>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "grund/aufgabe.h"
#include "oberflaeche/griffe.h"

namespace ostrel {

class Plan;
class Zustand;
struct Taste;

namespace innen {
std::weak_ptr<void> bauender();  // the state whose `bauen` runs right now
}

// A callback of a control: give it a lambda that answers nothing or an Aufgabe<> (a coroutine). Exceptions are reported
// and go no further. A coroutine keeps its own captured values and the screen's state alive while it runs.
// Made inside `bauen`, it does nothing any more once that state is gone.
template <class... A>
class Rueckruf {
 public:
  Rueckruf() = default;
  Rueckruf(std::nullptr_t) {}  // NOLINT
  template <class F>
  requires(!std::same_as<std::remove_cvref_t<F>, Rueckruf> && std::invocable<F&, A...>) Rueckruf(F f) {  // NOLINT
    if constexpr (requires { bool(f); }) {
      if (!bool(f)) return;  // an empty std::function or Rueckruf stays empty
    }
    const auto wirt = innen::bauender();
    const bool gebunden = !wirt.expired();
    auto lambda = std::make_shared<F>(std::move(f));
    _f = std::make_shared<std::function<void(A...)>>([lambda, wirt, gebunden](A... a) {
      auto halter = wirt.lock();
      if (gebunden && !halter) return;
      if constexpr (std::same_as<std::invoke_result_t<F&, A...>, Aufgabe<>>) {
        // The captures of a coroutine lambda live in the lambda, not in the frame: both are held.
        starten((*lambda)(std::move(a)...),
                std::make_shared<std::pair<std::shared_ptr<F>, std::shared_ptr<void>>>(lambda, std::move(halter)));
      } else {
        (*lambda)(std::move(a)...);
      }
    });
  }
  explicit operator bool() const { return _f != nullptr; }
  void operator()(A... a) const {
    const auto f = _f;  // the call may replace the control that holds this
    if (f) geschuetzt([&] { (*f)(std::move(a)...); });
  }

 private:
  std::shared_ptr<std::function<void(A...)>> _f;
};

enum class Lage { fuellen, anfang, mitte, ende };

// Where a child of `Schichten` lies. Opposite edges stretch it; without any it fills the whole area.
struct Platz {
  std::optional<double> links, oben, rechts, unten, breite, hoehe;
  bool einpassen = false;  // moved and shrunk so that it stays inside
  bool operator==(const Platz&) const = default;
};

// clang-format off
enum class Zeigerform {
  normal, hand, text, kreuz, lupe, greifen, gegriffen, verschieben,
  breite, hoehe, schraegNwSo, schraegNoSw,  // resizing
  verboten, warten, keine,
};

// What a control is for screen readers. The controls of bausteine.h set theirs.
enum class Rolle {
  keine, knopf, haken, schalter, feld, text, bild, liste, listenzeile, menue, menuezeile, reiter, dialog, schieber,
  fortschritt, verweis, gruppe, meldung, dokument,
};
// clang-format on

// What every node can carry.
struct Angaben {
  std::string schluessel;
  bool umzug = false;
  Anker anker = nullptr;
  int rand[4] = {0, 0, 0, 0};  // left, top, right, bottom
  int breite = -1, hoehe = -1;
  double dehnen = 0, hoch = 0;
  std::optional<Lage> waagrecht, senkrecht;
  Platz platz;
  bool aktiv = true, sichtbar = true, durchlaessig = false;
  std::string hinweis, vorlesen, klassen;
  Rolle rolle = Rolle::keine;
  Zeigerform zeigerform = Zeigerform::normal;
  std::function<bool(const Taste&)> tasten;
};

class Knoten {
 public:
  Knoten() = default;
  Knoten(std::nullptr_t) {}  // NOLINT: "nothing here", left out by all containers
  explicit Knoten(std::shared_ptr<Plan> plan) : _plan(std::move(plan)) {}
  explicit operator bool() const { return _plan != nullptr; }

  // Identity among its siblings, and the name by which tests, people and scripts find it. Every control that one can
  // use has one, and so has every child that may change its place or come and go.
  Knoten als(std::string schluessel) &&;
  // Identity in the whole window: the element (and all state below it) survives even when its surroundings change.
  Knoten umzug(Anker anker) &&;
  Knoten anker(Anker anker) &&;  // tells the handle where this is shown

  // Sizes. In a `Zeile`, `dehnen` takes the free width and `hoch` the whole height; in a `Spalte`, `hoch` takes the
  // free height (width is filled anyway). `voll` is both. Numbers are shares among several.
  Knoten dehnen(double anteil = 1) &&;
  Knoten hoch(double anteil = 1) &&;
  Knoten voll() &&;
  Knoten groesse(int breite, int hoehe) &&;  // exactly; -1 leaves it open
  Knoten rand(int alle) &&;
  Knoten rand(int waagrecht, int senkrecht) &&;
  Knoten rand(int links, int oben, int rechts, int unten) &&;

  // Where it lies when its container has more room than it needs.
  Knoten mitte() &&;
  Knoten links() &&;
  Knoten rechts() &&;
  Knoten oben() &&;
  Knoten unten() &&;
  Knoten lage(Lage waagrecht, Lage senkrecht) &&;
  Knoten platz(Platz platz) &&;  // only below `Schichten`

  Knoten aktiv(bool ja) &&;
  Knoten sichtbar(bool ja) &&;             // hidden elements keep their state and take no room
  Knoten durchlaessig(bool ja = true) &&;  // pointer events go through to what lies below
  Knoten hinweis(std::string tooltip) &&;
  Knoten vorlesen(std::string name) &&;  // accessible name, when the visible text does not say it
  Knoten rolle(Rolle rolle) &&;
  Knoten klasse(std::string_view name) &&;  // style classes, see thema.h
  Knoten klasseWenn(bool ja, std::string_view name) &&;
  Knoten zeigerform(Zeigerform form) &&;
  // Keys that reach this part of the window: from the focused element outwards, then all others of the topmost layer.
  // True means used. Text fields see their own keys first.
  Knoten tasten(std::function<bool(const Taste&)> f) &&;

  const std::shared_ptr<Plan>& plan() const { return _plan; }
  const std::string& schluessel() const;

 private:
  std::shared_ptr<Plan> _plan;
};

// A list of children: takes nodes, empty nodes (left out) and vectors of nodes, in any mixture.
struct Kinder : std::vector<Knoten> {
  Kinder() = default;
  template <class... T>
  requires(sizeof...(T) > 1 || (sizeof...(T) == 1 && (!std::same_as<std::remove_cvref_t<T>, Kinder> && ...)))
      Kinder(T&&... teile) {  // NOLINT
    reserve(sizeof...(T));
    (dazu(std::forward<T>(teile)), ...);
  }
  void dazu(Knoten k) {
    if (k) push_back(std::move(k));
  }
  void dazu(std::vector<Knoten> v) {
    for (auto& k : v) dazu(std::move(k));
  }
};

// One node for each entry: jedes(liste, [](const Eintrag& e) { return …; }), the index as an optional second argument.
template <class R, class F>
std::vector<Knoten> jedes(const R& liste, F bauer) {
  std::vector<Knoten> aus;
  int i = 0;
  for (const auto& x : liste) {
    if constexpr (std::invocable<F&, decltype(x), int>) {
      aus.push_back(bauer(x, i++));
    } else {
      aus.push_back(bauer(x));
    }
  }
  return aus;
}

}  // namespace ostrel

// Coroutines of the user-interface thread. `Aufgabe<T>` starts when it is awaited (or given to `starten`), and always
// resumes on that thread, in a turn of the loop of its own. Pass parameters by value: references die while it waits.
#pragma once
#include <concepts>
#include <coroutine>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>
#include <vector>

#include "grund/schleife.h"

namespace ostrel {

template <class T = void>
class Aufgabe;

namespace innen {

struct VersprechenBasis {
  std::coroutine_handle<> weiter;
  std::exception_ptr fehler;
  std::shared_ptr<const void> halter;  // the object whose member the coroutine is, when it is held by shared_ptr

  VersprechenBasis() = default;
  template <class Z, class... A>
  requires requires(Z& z) { z.weak_from_this().lock(); }
  explicit VersprechenBasis(Z& selbst, A&...) : halter(selbst.weak_from_this().lock()) {}

  struct Ende {
    bool await_ready() noexcept { return false; }
    template <class P>
    std::coroutine_handle<> await_suspend(std::coroutine_handle<P> h) noexcept {
      const auto weiter = h.promise().weiter;
      return weiter ? weiter : std::noop_coroutine();
    }
    void await_resume() noexcept {}
  };
  std::suspend_always initial_suspend() noexcept { return {}; }
  Ende final_suspend() noexcept { return {}; }
  void unhandled_exception() { fehler = std::current_exception(); }
};

template <class T>
struct Versprechen : VersprechenBasis {
  using VersprechenBasis::VersprechenBasis;
  std::optional<T> wert;
  Aufgabe<T> get_return_object();
  template <class U>
  void return_value(U&& u) {
    wert.emplace(std::forward<U>(u));
  }
  T nehmen() {
    if (fehler) std::rethrow_exception(fehler);
    return std::move(*wert);
  }
};

template <>
struct Versprechen<void> : VersprechenBasis {
  using VersprechenBasis::VersprechenBasis;
  Aufgabe<void> get_return_object();
  void return_void() {}
  void nehmen() {
    if (fehler) std::rethrow_exception(fehler);
  }
};

// Runs on its own; a failure goes to the loop's report.
struct Los {
  struct promise_type {
    Los get_return_object() { return {}; }
    std::suspend_never initial_suspend() { return {}; }
    std::suspend_never final_suspend() noexcept { return {}; }
    void return_void() {}
    void unhandled_exception() { ausnahmeMelden(); }
  };
};

}  // namespace innen

template <class T>
class [[nodiscard]] Aufgabe {
 public:
  using promise_type = innen::Versprechen<T>;

  explicit Aufgabe(std::coroutine_handle<promise_type> griff) : _griff(griff) {}
  Aufgabe(Aufgabe&& andere) noexcept : _griff(std::exchange(andere._griff, nullptr)) {}
  Aufgabe& operator=(Aufgabe&& andere) noexcept {
    std::swap(_griff, andere._griff);
    return *this;
  }
  ~Aufgabe() {
    if (_griff) _griff.destroy();
  }

  bool await_ready() const { return false; }
  std::coroutine_handle<> await_suspend(std::coroutine_handle<> wartender) {
    _griff.promise().weiter = wartender;
    return _griff;
  }
  T await_resume() { return _griff.promise().nehmen(); }

 private:
  std::coroutine_handle<promise_type> _griff;
};

template <class T>
Aufgabe<T> innen::Versprechen<T>::get_return_object() {
  return Aufgabe<T>(std::coroutine_handle<Versprechen<T>>::from_promise(*this));
}
inline Aufgabe<void> innen::Versprechen<void>::get_return_object() {
  return Aufgabe<void>(std::coroutine_handle<Versprechen<void>>::from_promise(*this));
}

// Starts a task that nobody awaits. `halter` (if any) stays alive until it ends.
inline void starten(Aufgabe<> aufgabe, std::shared_ptr<void> halter = nullptr) {
  [](Aufgabe<> a, std::shared_ptr<void> h) -> innen::Los {
    co_await a;
    (void)h;
  }(std::move(aufgabe), std::move(halter));
}

// A value that arrives once. Whoever awaits it goes on in the next turn of the loop, never inside `setzen`.
// Copies share the value. `setzen` is for the user-interface thread; from others go through Schleife::spaeter.
template <class T>
class Signal {
 public:
  void setzen(T wert) const {
    if (_kern->wert) return;
    _kern->wert = std::move(wert);
    for (const auto h : std::exchange(_kern->wartende, {})) Schleife::instanz().spaeter([h] { h.resume(); });
  }
  bool gesetzt() const { return _kern->wert.has_value(); }

  auto operator co_await() const {
    struct Warter {
      std::shared_ptr<Kern> kern;
      bool await_ready() const { return kern->wert.has_value(); }
      void await_suspend(std::coroutine_handle<> h) { kern->wartende.push_back(h); }
      T await_resume() { return *kern->wert; }
    };
    return Warter{_kern};
  }

 private:
  struct Kern {
    std::optional<T> wert;
    std::vector<std::coroutine_handle<>> wartende;
  };
  std::shared_ptr<Kern> _kern = std::make_shared<Kern>();
};

inline Signal<int> warte(int ms) {
  Signal<int> signal;
  Schleife::instanz().in(ms, [signal] { signal.setzen(0); });
  return signal;
}

// Hands f to one of the pool's threads. Give it all it needs by value or shared ownership.
void inArbeiter(std::function<void()> f);
void inEigenemFaden(std::function<void()> f);

namespace innen {
template <class R>
struct Ergebnis {
  std::optional<R> wert;
  std::exception_ptr fehler;
  template <class F>
  void rechnen(F& f) {
    wert.emplace(f());
  }
  R nehmen() { return std::move(*wert); }
};
template <>
struct Ergebnis<void> {
  std::exception_ptr fehler;
  template <class F>
  void rechnen(F& f) {
    f();
  }
  void nehmen() {}
};
}  // namespace innen

// Runs a job through `abgeben` (which takes a function and runs it on some other thread) and delivers its result or
// exception here.
template <class F, class Abgeben>
auto auswaerts(F f, Abgeben abgeben) -> Aufgabe<std::invoke_result_t<F&>> {
  using R = std::invoke_result_t<F&>;
  auto ergebnis = std::make_shared<innen::Ergebnis<R>>();
  auto rechnung = std::make_shared<F>(std::move(f));
  Signal<int> fertig;
  Schleife::instanz().arbeitBeginnt();
  abgeben([ergebnis, rechnung, fertig]() mutable {
    try {
      ergebnis->rechnen(*rechnung);
    } catch (...) {
      ergebnis->fehler = std::current_exception();
    }
    // The captured values may belong to the user-interface thread: they are released there.
    Schleife::instanz().spaeter([rechnung = std::move(rechnung), fertig = std::move(fertig)]() mutable {
      rechnung.reset();
      Schleife::instanz().arbeitEndet();
      fertig.setzen(0);
    });
  });
  co_await fertig;
  if (ergebnis->fehler) std::rethrow_exception(ergebnis->fehler);
  co_return ergebnis->nehmen();
}

// Heavy pure work (encoding, hashing, raw passes) off the user-interface thread.
template <class F>
auto imHintergrund(F f) -> Aufgabe<std::invoke_result_t<F&>> {
  return auswaerts(std::move(f), [](std::function<void()> g) { inArbeiter(std::move(g)); });
}

// What may wait for a drive gets a thread of its own: one that hangs holds up nobody else.
template <class F>
auto amLaufwerk(F f) -> Aufgabe<std::invoke_result_t<F&>> {
  return auswaerts(std::move(f), [](std::function<void()> g) { inEigenemFaden(std::move(g)); });
}

namespace innen {
// Keeps what the task brings, a value or an exception, for whoever asks later.
template <class T>
Aufgabe<> festhalten(Aufgabe<T> aufgabe, std::shared_ptr<Ergebnis<T>> ergebnis) {
  try {
    if constexpr (std::is_void_v<T>) {
      co_await aufgabe;
    } else {
      ergebnis->wert.emplace(co_await aufgabe);
    }
  } catch (...) {
    ergebnis->fehler = std::current_exception();
  }
}
}  // namespace innen

// Runs the loop until the task has ended and answers its result: for tests and command-line tools.
template <class T>
T abwarten(Aufgabe<T> aufgabe, int ms = 120000) {
  auto ergebnis = std::make_shared<innen::Ergebnis<T>>();
  auto fertig = std::make_shared<bool>(false);
  starten([](Aufgabe<> a, std::shared_ptr<bool> f) -> Aufgabe<> {
    co_await a;
    *f = true;
  }(innen::festhalten(std::move(aufgabe), ergebnis), fertig));
  if (!Schleife::instanz().laufenBis([fertig] { return *fertig; }, ms)) throw std::runtime_error("Zeit abgelaufen");
  if (ergebnis->fehler) std::rethrow_exception(ergebnis->fehler);
  return ergebnis->nehmen();
}

// Lets one task at a time through, in the order of asking.
class Sperre {
 public:
  class Wache {
   public:
    explicit Wache(std::shared_ptr<std::vector<Signal<int>>> reihe) : _reihe(std::move(reihe)) {}
    Wache(Wache&&) = default;
    Wache& operator=(Wache&&) = delete;
    ~Wache() {
      if (!_reihe) return;
      _reihe->erase(_reihe->begin());
      if (!_reihe->empty()) _reihe->front().setzen(0);
    }

   private:
    std::shared_ptr<std::vector<Signal<int>>> _reihe;
  };
  // Hold the answer as long as the work lasts: `auto wache = co_await sperre.nehmen();`
  Aufgabe<Wache> nehmen() { return nehmen(_reihe); }
  bool belegt() const { return !_reihe->empty(); }

 private:
  static Aufgabe<Wache> nehmen(std::shared_ptr<std::vector<Signal<int>>> reihe) {
    Signal<int> dran;
    reihe->push_back(dran);
    if (reihe->size() > 1) co_await dran;
    co_return Wache(reihe);
  }
  std::shared_ptr<std::vector<Signal<int>>> _reihe = std::make_shared<std::vector<Signal<int>>>();
};

}  // namespace ostrel

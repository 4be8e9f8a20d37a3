// Waiting for what may never come: a drive that hangs takes only those along who wait for it without end.
#pragma once
#include <exception>
#include <memory>
#include <optional>

#include "grund/aufgabe.h"
#include "grund/fehler.h"

namespace ostrel {

// Waits for the task until `abbruch` is set; then it throws Abgebrochen. The task goes on, for nobody.
template <class T>
Aufgabe<T> bisAbbruch(Aufgabe<T> aufgabe, Signal<int> abbruch) {
  auto ergebnis = std::make_shared<innen::Ergebnis<T>>();
  const auto fertig = std::make_shared<bool>(false);
  starten([](Aufgabe<> a, std::shared_ptr<bool> f, Signal<int> ende) -> Aufgabe<> {
    co_await a;
    *f = true;
    ende.setzen(0);
  }(innen::festhalten(std::move(aufgabe), ergebnis), fertig, abbruch));
  co_await abbruch;
  if (!*fertig) throw Abgebrochen();
  if (ergebnis->fehler) std::rethrow_exception(ergebnis->fehler);
  co_return ergebnis->nehmen();
}

// The same for a time; nothing when it took longer.
template <class T>
Aufgabe<std::optional<T>> hoechstens(int ms, Aufgabe<T> aufgabe) {
  const Signal<int> ende;
  const int uhr = Schleife::instanz().in(ms, [ende] { ende.setzen(0); });
  std::optional<T> aus;
  try {
    aus = co_await bisAbbruch(std::move(aufgabe), ende);
  } catch (const Abgebrochen&) {
  }
  Schleife::instanz().weg(uhr);
  co_return aus;
}

}  // namespace ostrel

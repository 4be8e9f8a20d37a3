// Many tasks that wait for others, several at a time.
#pragma once
#include <algorithm>
#include <exception>
#include <memory>
#include <utility>

#include "grund/aufgabe.h"

namespace ostrel {

// Awaits f(0) … f(anzahl - 1), so many at a time: for work that others do. Throws what the first failed one threw.
template <class F>
Aufgabe<> nebeneinander(int anzahl, int gleichzeitig, F f) {
  struct Stand {
    F f;
    int anzahl, naechste = 0, laufen = 0;
    std::exception_ptr fehler{};
    Signal<int> fertig{};
  };
  const std::shared_ptr<Stand> stand(new Stand{std::move(f), anzahl});
  const int spuren = std::min(anzahl, std::max(1, gleichzeitig));
  stand->laufen = spuren;
  for (int i = 0; i < spuren; ++i)
    starten([](std::shared_ptr<Stand> s) -> Aufgabe<> {
      while (s->naechste < s->anzahl && !s->fehler) {
        try {
          co_await s->f(s->naechste++);
        } catch (...) {
          if (!s->fehler) s->fehler = std::current_exception();
        }
      }
      if (--s->laufen == 0) s->fertig.setzen(0);
    }(stand));
  if (spuren > 0) co_await stand->fertig;
  if (stand->fehler) std::rethrow_exception(stand->fehler);
}

}  // namespace ostrel

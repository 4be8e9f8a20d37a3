// Many equal pieces of pure work on all cores, while the caller goes on with what only it may do. Never use it from a
// background task: it would wait for itself.
#pragma once
#include <condition_variable>
#include <exception>
#include <functional>
#include <memory>
#include <mutex>

#include "grund/aufgabe.h"

namespace ostrel {

class Nebenher {
 public:
  // `gleichzeitig`: so many may wait or run at once; `dazu` waits when there are more, for each holds memory.
  explicit Nebenher(int gleichzeitig = 64) : _hoechstens(gleichzeitig) {}
  ~Nebenher() { leerlaufen(); }

  void dazu(std::function<void()> f) {
    {
      std::unique_lock wache(_kern->schloss);
      _kern->klingel.wait(wache, [this] { return _kern->offen < _hoechstens; });
      ++_kern->offen;
    }
    inArbeiter([kern = _kern, f = std::move(f)] {
      std::exception_ptr fehler;
      try {
        f();
      } catch (...) {
        fehler = std::current_exception();
      }
      const std::lock_guard wache(kern->schloss);
      if (fehler && !kern->fehler) kern->fehler = fehler;
      --kern->offen;
      kern->klingel.notify_all();
    });
  }

  // Returns when all is done; throws what the first failed piece threw.
  void warten() {
    leerlaufen();
    if (_kern->fehler) std::rethrow_exception(std::exchange(_kern->fehler, nullptr));
  }

 private:
  struct Kern {
    std::mutex schloss;
    std::condition_variable klingel;
    int offen = 0;
    std::exception_ptr fehler;
  };
  void leerlaufen() {
    std::unique_lock wache(_kern->schloss);
    _kern->klingel.wait(wache, [this] { return _kern->offen == 0; });
  }

  const int _hoechstens;
  std::shared_ptr<Kern> _kern = std::make_shared<Kern>();
};

}  // namespace ostrel

/*
 * Runs functions away from the calling thread, either on a fixed pool that takes them from one
 * queue in order of arrival, or on a new detached thread. The pool starts with the first job it
 * gets, and it also takes over when no further thread can be started.
 */
#include "grund/aufgabe.h"

#include <algorithm>
#include <condition_variable>
#include <deque>
#include <mutex>
#include <system_error>
#include <thread>

namespace ostrel {
namespace {

class Arbeiter {
 public:
  Arbeiter() {
    const unsigned n = std::max(2u, std::thread::hardware_concurrency()) - 1;  // one core stays with the window
    for (unsigned i = 0; i < n; ++i) std::thread([this] { laufen(); }).detach();
  }

  void dazu(std::function<void()> f) {
    {
      std::lock_guard wache(_schloss);
      _schlange.push_back(std::move(f));
    }
    _klingel.notify_one();
  }

 private:
  [[noreturn]] void laufen() {
    for (;;) {
      std::function<void()> f;
      {
        std::unique_lock wache(_schloss);
        _klingel.wait(wache, [this] { return !_schlange.empty(); });
        f = std::move(_schlange.front());
        _schlange.pop_front();
      }
      // Runs with the lock released, so a long job holds up neither `dazu` nor the other workers.
      geschuetzt(f);
    }
  }

  std::mutex _schloss;
  std::condition_variable _klingel;
  std::deque<std::function<void()>> _schlange;
};

}  // namespace

void inArbeiter(std::function<void()> f) {
  static auto* arbeiter = new Arbeiter;  // never destroyed: its threads may still run when the process ends
  arbeiter->dazu(std::move(f));
}

void inEigenemFaden(std::function<void()> f) {
  try {
    // Captures a copy: the fallback below still needs f when the thread does not start.
    std::thread([f] { geschuetzt(f); }).detach();
  } catch (const std::system_error&) {  // no more threads
    inArbeiter(std::move(f));
  }
}

}  // namespace ostrel

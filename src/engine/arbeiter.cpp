#include "engine/arbeiter.h"

#include <malloc.h>

#include <array>
#include <condition_variable>
#include <cstdlib>
#include <deque>
#include <mutex>
#include <thread>

#include "engine/pdfium.h"
#include "engine/schriften.h"
#include "engine/schutz.h"

namespace ostrel {
namespace {

class Arbeiter {
 public:
  Arbeiter() {
    // With one heap, the threads wait for each other while the program starts; with one for each they keep too much.
    mallopt(M_ARENA_MAX, 8);
    _faden = std::thread([this] { laufen(); });
  }

  void einreihen(BackgroundWorkerPriority prioritaet, std::function<void()> f) {
    {
      const std::lock_guard wache(_schloss);
      _reihen[size_t(prioritaet)].push_back(std::move(f));
    }
    _neu.notify_one();
  }

  // Waits for the running job and starts no other.
  void anhalten() {
    {
      const std::lock_guard wache(_schloss);
      _ende = true;
    }
    _neu.notify_one();
    _faden.join();
  }

 private:
  void laufen() {
    while (std::function<void()> f = naechstes()) f();
  }

  std::function<void()> naechstes() {
    std::unique_lock wache(_schloss);
    while (!_ende) {
      for (auto& reihe : _reihen) {
        if (reihe.empty()) continue;
        auto f = std::move(reihe.front());
        reihe.pop_front();
        return f;
      }
      _neu.wait(wache);
    }
    return nullptr;
  }

  std::mutex _schloss;
  std::condition_variable _neu;
  std::array<std::deque<std::function<void()>>, 3> _reihen;  // by priority
  bool _ende = false;
  std::thread _faden;
};

Arbeiter& arbeiter() {
  static Arbeiter& der = *new Arbeiter;  // never destroyed: jobs may be handed in until the very end
  return der;
}

}  // namespace

void BackgroundWorker::einreihen(BackgroundWorkerPriority prioritaet, std::function<void()> f) {
  arbeiter().einreihen(prioritaet, std::move(f));
}

void BackgroundWorker::waermen() {
  einreihen(BackgroundWorkerPriority::high, [] {
    try {
      pdfiumBereiten();
    } catch (const std::exception&) {  // the first real job says so
    }
  });
}

void BackgroundWorker::pdfiumBereiten() {
  static const bool bereit = [] {  // after a failure the next job tries again
    pdfiumLaden();
    FPDF_InitLibrary();
    schriftMelderEinrichten();
    schutzEinrichten();
    // Registered after the library was loaded, so that the worker stands still before PDFium's own clean-up at exit.
    std::atexit([] { arbeiter().anhalten(); });
    return true;
  }();
  (void)bereit;
}

}  // namespace ostrel

// The engine's worker: the one thread on which every PDFium call of the program runs, for PDFium bears no second one.
// Jobs of higher priority go first, those of one priority in their order; a running job is never interrupted.
#pragma once
#include <functional>
#include <type_traits>
#include <utility>

#include "grund/aufgabe.h"

namespace ostrel {

enum class BackgroundWorkerPriority { high, normal, low };

class BackgroundWorker {
 public:
  // Runs f there; its result or exception arrives on the user-interface thread. PDFium is ready before the first job.
  //   const int seiten = co_await BackgroundWorker::compute([d] { return FPDF_GetPageCount(d); });
  template <class F>
  static auto compute(F f, BackgroundWorkerPriority prioritaet = BackgroundWorkerPriority::normal)
      -> Aufgabe<std::invoke_result_t<F&>> {
    return auswaerts(
        [f = std::move(f)]() mutable {
          pdfiumBereiten();
          return f();
        },
        [prioritaet](std::function<void()> arbeit) { einreihen(prioritaet, std::move(arbeit)); });
  }

  // Runs f there some time, without an answer; it must not throw. From any thread.
  static void einreihen(BackgroundWorkerPriority prioritaet, std::function<void()> f);

  static void waermen();  // loads PDFium before somebody waits for it

 private:
  static void pdfiumBereiten();
};

}  // namespace ostrel

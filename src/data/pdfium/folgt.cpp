// Passes and readings that are still being written.
#include "data/pdfium/flach.h"
#include "data/pdfium/inhalt_durchgaenge.h"
#include "data/pdfium/seiten_inhalt.h"
#include "grund/fehler.h"

namespace ostrel {

namespace {
[[noreturn]] void folgt() { throw ZustandFehler("Der Seiteninhalt lässt sich nicht ändern"); }
}  // namespace

OptimierErgebnis bilderOptimieren(InhaltLauf&, const BildOptimierung&) { folgt(); }

Aufgabe<FlachErgebnis> flachUndPruefen(Bytes, std::optional<std::set<int>>) {
  folgt();
  co_return FlachErgebnis{};
}

}  // namespace ostrel

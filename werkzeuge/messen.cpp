// messen [NAME]: runs the benchmarks whose name contains NAME, or all, and prints ratios. See src/grund/tempo.h.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <exception>

#include "grund/tempo.h"

namespace ostrel::tempo {

double dauer(const std::function<void()>& f) {
  const auto anfang = std::chrono::steady_clock::now();
  f();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - anfang).count();
}

void vergleichen(const std::string& was, const std::function<void()>& f, const std::function<void()>& referenz,
                 double hoechstens, int laeufe) {
  double wir = 1e300, andere = 1e300;
  for (int i = 0; i < laeufe; ++i) {
    andere = std::min(andere, dauer(referenz));
    wir = std::min(wir, dauer(f));
  }
  const double verhaeltnis = wir / std::max(andere, 1e-6);
  std::printf("  %-60s %6.2f  (%.2f ms / %.2f ms)", was.c_str(), verhaeltnis, wir, andere);
  if (hoechstens > 0) std::printf("  %s %.2f", verhaeltnis <= hoechstens ? "within" : "EXCEEDS", hoechstens);
  std::printf("\n");
}

void melden(const std::string& was, double wert, const std::string& einheit) {
  std::printf("  %-60s %6.1f %s\n", was.c_str(), wert, einheit.c_str());
}

}  // namespace ostrel::tempo

int main(int anzahl, char** argumente) {
  using ostrel::tempo::eintraege;
  const char* gesucht = anzahl > 1 ? argumente[1] : "";
  std::sort(eintraege().begin(), eintraege().end(),
            [](const auto& a, const auto& b) { return std::strcmp(a.name, b.name) < 0; });
  int gelaufen = 0;
  for (const auto& eintrag : eintraege()) {
    if (!std::strstr(eintrag.name, gesucht)) continue;
    std::printf("%s\n", eintrag.name);
    std::fflush(stdout);
    try {
      eintrag.f();
    } catch (const std::exception& e) {  // one that needs a display, say
      std::printf("  left out: %s\n", e.what());
    }
    ++gelaufen;
  }
  if (!gelaufen) std::fprintf(stderr, "no benchmark is called \"%s\"\n", gesucht);
  return gelaufen ? 0 : 1;
}

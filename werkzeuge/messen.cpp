// messen [NAME]: runs the benchmark NAME, or all whose names contain it, or all, and prints ratios. See
// src/grund/tempo.h. Several run in processes of their own: none meets what another has left.
#include <spawn.h>
#include <sys/wait.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <exception>
#include <string_view>

#include "grund/tempo.h"

namespace ostrel::tempo {

double dauer(const std::function<void()>& f) {
  const auto anfang = std::chrono::steady_clock::now();
  f();
  return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - anfang).count();
}

void werteVergleichen(const std::string& was, const std::function<double()>& f, const std::function<double()>& referenz,
                      double hoechstens, int laeufe) {
  double wir = 1e300, andere = 1e300;
  for (int i = 0; i < laeufe; ++i) {
    andere = std::min(andere, referenz());
    wir = std::min(wir, f());
  }
  const double verhaeltnis = wir / std::max(andere, 1e-6);
  std::printf("  %-60s %6.2f  (%.2f ms / %.2f ms)", was.c_str(), verhaeltnis, wir, andere);
  if (hoechstens > 0) std::printf("  %s %.2f", verhaeltnis <= hoechstens ? "within" : "EXCEEDS", hoechstens);
  std::printf("\n");
}

void vergleichen(const std::string& was, const std::function<void()>& f, const std::function<void()>& referenz,
                 double hoechstens, int laeufe) {
  werteVergleichen(
      was, [&] { return dauer(f); }, [&] { return dauer(referenz); }, hoechstens, laeufe);
}

void melden(const std::string& was, double wert, const std::string& einheit) {
  std::printf("  %-60s %6.1f %s\n", was.c_str(), wert, einheit.c_str());
}

}  // namespace ostrel::tempo

namespace {

using ostrel::tempo::Eintrag;

void hier(const Eintrag& eintrag) {
  std::printf("%s\n", eintrag.name);
  try {
    eintrag.f();
  } catch (const std::exception& e) {  // one that needs a display, say
    std::printf("  left out: %s\n", e.what());
  }
}

bool imEigenenProzess(const Eintrag& eintrag) {
  std::string programm = "messen", name = eintrag.name;
  char* argumente[] = {programm.data(), name.data(), nullptr};
  pid_t id = 0;
  int ende = -1;
  if (posix_spawn(&id, "/proc/self/exe", nullptr, nullptr, argumente, environ) == 0) waitpid(id, &ende, 0);
  if (ende) std::printf("  %s HAS NOT ENDED WELL (%d)\n", eintrag.name, ende);
  return ende == 0;
}

}  // namespace

int main(int anzahl, char** argumente) {
  std::setvbuf(stdout, nullptr, _IOLBF, BUFSIZ);  // some take minutes: in a file, too, each line stands at once
  const std::string gesucht = anzahl > 1 ? argumente[1] : "";
  auto& alle = ostrel::tempo::eintraege();
  if (const auto genau = std::ranges::find(alle, gesucht, &Eintrag::name); genau != alle.end()) {
    hier(*genau);
    return 0;
  }
  std::ranges::sort(alle, {}, [](const Eintrag& e) { return std::string_view(e.name); });
  int gelaufen = 0, gut = 0;
  for (const Eintrag& eintrag : alle) {
    if (std::string_view(eintrag.name).find(gesucht) == std::string_view::npos) continue;
    ++gelaufen;
    gut += imEigenenProzess(eintrag);
  }
  if (!gelaufen) std::fprintf(stderr, "no benchmark is called \"%s\"\n", gesucht.c_str());
  return gelaufen && gut == gelaufen ? 0 : 1;
}

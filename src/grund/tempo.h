// Benchmarks for the program `messen`. They stand in files called *_tempo.cpp beside the code that they measure:
//   TEMPO(suche) { vergleichen("index against plain search", [&] { … }, [&] { … }, 0.5); }
// Machines differ, so what counts is the ratio to a reference measured in the same run.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace ostrel::tempo {

struct Eintrag {
  const char* name;
  void (*f)();
};
inline std::vector<Eintrag>& eintraege() {
  static std::vector<Eintrag> alle;
  return alle;
}
struct Anmeldung {
  Anmeldung(const char* name, void (*f)()) { eintraege().push_back({name, f}); }
};

// Runs both in turn, several times, and prints the ratio of their best times; marked when it exceeds `hoechstens`.
void vergleichen(const std::string& was, const std::function<void()>& f, const std::function<void()>& referenz,
                 double hoechstens = 0, int laeufe = 7);
// The same for what measures itself, in milliseconds.
void werteVergleichen(const std::string& was, const std::function<double()>& f, const std::function<double()>& referenz,
                      double hoechstens = 0, int laeufe = 7);
// Prints a number that stands for itself ("longest pause", 3.2, "ms").
void melden(const std::string& was, double wert, const std::string& einheit);

double dauer(const std::function<void()>& f);  // milliseconds

}  // namespace ostrel::tempo

#define TEMPO(name)                                                            \
  static void tempo_##name();                                                  \
  static const ostrel::tempo::Anmeldung anmeldung_##name(#name, tempo_##name); \
  static void tempo_##name()

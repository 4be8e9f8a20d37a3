// The program that people start. GTK comes up in the main thread; meanwhile another one loads the application library,
// which begins to read the document. A drawing process has turned off before all that (engine/zeichner_kind.cpp), so
// that it starts in a few milliseconds.
#include <dlfcn.h>
#include <fontconfig/fontconfig.h>

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <future>
#include <thread>

#include "engine/zeichenprozess.h"
#include "runner/start.h"

namespace ostrel {
void zeichnerKindEinbinden();
}

namespace {

void* bibliothek(const char* name) {
  if (void* b = dlopen(name, RTLD_LAZY)) return b;
  std::fprintf(stderr, "%s\n", dlerror());
  std::_Exit(1);
}

template <class F>
F* funktion(void* bibliothek, const char* name) {
  return reinterpret_cast<F*>(dlsym(bibliothek, name));
}

}  // namespace

int main(int anzahl, char** argumente) {
  ostrel::zeichnerKindEinbinden();
  const ostrel::Zeichenkind kind = ostrel::zeichenkindStarten();
  std::thread([] { FcInit(); }).detach();  // reads the list of fonts
  std::setlocale(LC_ALL, "");
  void* const gtk = bibliothek("libgtkstart.so");
  funktion<decltype(ostrelGtkBereiten)>(gtk, "ostrelGtkBereiten")();

  std::promise<decltype(ostrelHaupt)*> haupt;
  std::thread([&haupt, start = OstrelStart{anzahl, argumente, kind.id, kind.leitung}] {
    void* const app = bibliothek("libapp.so");
    haupt.set_value(funktion<decltype(ostrelHaupt)>(app, "ostrelHaupt"));
    funktion<decltype(ostrelVorbereiten)>(app, "ostrelVorbereiten")(start);
  }).detach();
  const bool schirm = funktion<decltype(ostrelGtkStarten)>(gtk, "ostrelGtkStarten")();
  return haupt.get_future().get()(anzahl, argumente, schirm);
}

// The program that people start. It loads the application library, and GTK with it; a drawing process has turned off
// before that (engine/zeichner_kind.cpp), so that it starts in a few milliseconds.
#include <dlfcn.h>

#include <cstdio>

namespace ostrel {
void zeichnerKindEinbinden();
}

int main(int anzahl, char** argumente) {
  ostrel::zeichnerKindEinbinden();
  void* app = dlopen("libapp.so", RTLD_NOW);
  auto* haupt = app ? reinterpret_cast<int (*)(int, char**)>(dlsym(app, "ostrelHaupt")) : nullptr;
  if (!haupt) {
    std::fprintf(stderr, "%s\n", dlerror());
    return 1;
  }
  return haupt(anzahl, argumente);
}

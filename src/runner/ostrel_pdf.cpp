// The program that people start. It loads the application library, and GTK with it; a drawing process has turned off
// before that (engine/zeichner_kind.cpp), so that it starts in a few milliseconds. The first one does so meanwhile.
#include <dlfcn.h>

#include <cstdio>

#include "engine/zeichenprozess.h"

namespace ostrel {
void zeichnerKindEinbinden();
}

int main(int anzahl, char** argumente) {
  ostrel::zeichnerKindEinbinden();
  const ostrel::Zeichenkind kind = ostrel::zeichenkindStarten();
  void* app = dlopen("libapp.so", RTLD_LAZY);
  auto* haupt = app ? reinterpret_cast<int (*)(int, char**, int, int)>(dlsym(app, "ostrelHaupt")) : nullptr;
  if (!haupt) {
    std::fprintf(stderr, "%s\n", dlerror());
    return 1;
  }
  return haupt(anzahl, argumente, kind.id, kind.leitung);
}

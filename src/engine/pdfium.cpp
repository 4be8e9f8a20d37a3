#include "engine/pdfium.h"

#include <dlfcn.h>
#include <limits.h>
#include <unistd.h>

#include <stdexcept>
#include <string>

namespace ostrel {

#define FUNKTION(ergebnis, name, ...) ergebnis (*name)(__VA_ARGS__) = nullptr;
#include "engine/pdfium_funktionen.inc"
#undef FUNKTION

namespace {

std::string programmOrdner() {
  char pfad[PATH_MAX];
  const ssize_t n = readlink("/proc/self/exe", pfad, sizeof pfad);
  const std::string text(pfad, n > 0 ? size_t(n) : 0);
  return text.substr(0, text.rfind('/') + 1);
}

void* oeffnen() {
  int art = RTLD_NOW | RTLD_LOCAL;
#ifndef OSTREL_SAN
  art |= RTLD_DEEPBIND;  // else PDFium would draw with the FreeType that GTK has loaded; sanitizers refuse it
#endif
  std::string fehler;
  for (const char* ordner : {"lib/", "../lib/"}) {
    const std::string pfad = programmOrdner() + ordner + "libpdfium.so";
    if (void* bibliothek = dlopen(pfad.c_str(), art)) return bibliothek;
    if (fehler.empty() || access(pfad.c_str(), F_OK) == 0) fehler = dlerror();
  }
  throw std::runtime_error("PDFium: " + fehler);
}

template <class F>
void aufloesen(void* bibliothek, F*& funktion, const char* name) {
  funktion = reinterpret_cast<F*>(dlsym(bibliothek, name));
  if (!funktion) throw std::runtime_error(std::string("PDFium: this libpdfium.so has no ") + name);
}

}  // namespace

void pdfiumLaden() {
  static void* const bibliothek = oeffnen();  // tried again after a failure
#define FUNKTION(ergebnis, name, ...) aufloesen(bibliothek, name, #name);
#include "engine/pdfium_funktionen.inc"
#undef FUNKTION
}

}  // namespace ostrel

// File images: large documents stay out of the heap. Their bytes lie in a nameless private file that is mapped into
// memory, so that whatever happens to the original cannot reach an open document, and the system can drop clean pages.
#pragma once
#include <functional>
#include <string>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct DateiAbbild {
  static size_t abGroesse();  // bytes from which files count as large: OSTREL_ABBILD_AB, or 8 MiB

  // A file's content, as a file image when it is large. Throws DateiFehler when the file cannot be read.
  static Aufgabe<Bytes> lesen(std::string pfad);
  // Moves large bytes out of the heap; small ones, and whatever cannot be moved, come back as they are.
  static Aufgabe<Bytes> auslagern(Bytes daten);
  static bool istAbbild(const Bytes& daten);

  static inline std::function<void(const std::string& zeile)> protokoll;  // takes diagnostic lines, when set
};

}  // namespace ostrel

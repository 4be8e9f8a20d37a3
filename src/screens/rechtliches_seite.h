// Imprint, privacy statement and the licences of what the program contains.
#pragma once
#include "grund/aufgabe.h"

namespace ostrel {

struct RechtlichesSeite {
  static Aufgabe<> zeigen();  // until it is closed
};

}  // namespace ostrel

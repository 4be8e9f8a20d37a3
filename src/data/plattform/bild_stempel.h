// The user's own picture stamps, and the file that keeps them. Each change is made to the file as it is then, so that
// several windows can add and remove stamps.
#pragma once
#include <string>
#include <vector>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct BildStempel {
  std::string name{};  // no two are called the same
  Bytes png{};
};

struct BildStempelSpeicher {
  static Aufgabe<std::vector<BildStempel>> laden();                   // never fails: what cannot be read is missing
  static Aufgabe<> hinzufuegen(BildStempel stempel);                  // in place of one with its name
  static Aufgabe<std::string> neu(BildStempel stempel);               // under a free name, which it answers
  static Aufgabe<bool> umbenennen(std::string alt, std::string neu);  // false: no such stamp, or the name is taken
  static Aufgabe<> entfernen(std::string name);
};

}  // namespace ostrel

// What attached files say, as far as the program reads them: plain texts, XML as of invoices, PDF files.
#pragma once
#include <string>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct Anhangstext {
  std::string text{};
  bool ganz = false;  // nothing in it was left unread
};
// Kept as long as somebody holds the file.
Aufgabe<Anhangstext> anhangstext(std::string name, Bytes daten);

}  // namespace ostrel

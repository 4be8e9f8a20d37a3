// The application: what happens before the first screen, the window with the start page, and the question before it
// ends.
#pragma once
#include <string>
#include <vector>

#include "grund/aufgabe.h"

namespace ostrel {

struct OstrelApp {
  // Error log, settings, language; begins to read the document that the arguments name. Needs no display yet.
  static void vorbereiten(const std::vector<std::string>& argumente = {});
  static void oeffnen(std::vector<std::string> argumente);
  static Aufgabe<bool> darfEnden();                       // asks about unsaved documents
  static int laufen(std::vector<std::string> argumente);  // the whole life of the program; answers its exit status
};

}  // namespace ostrel

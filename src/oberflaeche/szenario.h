// Scenarios: plain text scripts that use the whole program as a person would, one command a line. `szenarioHilfe` lists
// the commands. The program tells how it starts and where the pages of its documents lie.
#pragma once
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "oberflaeche/griffe.h"

namespace ostrel {

class Treiber;

struct SzenarioHaken {
  std::function<void(std::vector<std::string> argumente)> starten;  // opens the window
  // The place in the window of a point (PDF units) on a page (from 1), after scrolling it into view; empty: not there.
  std::function<std::optional<Punkt>(int seite, Punkt pdf)> seitenort;
  // Further commands by name; a thrown exception fails the line.
  std::map<std::string, std::function<void(Treiber&, const std::vector<std::string>&)>> befehle;
};

// Runs a script; answers an empty text, or what failed with the line's number. Pictures go to the folder `bilder`.
std::string szenarioLaufen(const std::string& text, const std::string& bilder, const SzenarioHaken& haken);

// The program `szenario FILE [--bilder DIR]`: 0 when all went well, 1 with the failing line on standard error.
int szenarioHaupt(int argc, char** argv, const SzenarioHaken& haken);

}  // namespace ostrel

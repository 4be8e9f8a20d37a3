// The home of the window: what one can start with, the last session and the recent files.
#pragma once
#include <string>
#include <vector>

#include "oberflaeche/zustand.h"

namespace ostrel {

Knoten Startseite(std::vector<std::string> argumente);

// The panel alone, with a row of the caller's below the actions: the workspace shows it above its open tabs.
Knoten StartAuswahl(Knoten zusatz = nullptr);

}  // namespace ostrel

// The session managers of KDE, Xfce and others (XSMP): they wait for an answer before the session ends, and can be told
// to call it off.
#pragma once
#include <functional>

#include "grund/aufgabe.h"

namespace ostrel {

// False: there is none, or it wants no client. `darf` asks the user; `beenden` comes when the session really ends.
bool sitzungsleitungFolgen(std::function<Aufgabe<bool>()> darf, std::function<void()> beenden);

}  // namespace ostrel

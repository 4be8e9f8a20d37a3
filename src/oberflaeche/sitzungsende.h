// The system wants the program to end: by a signal, or with the session.
#pragma once
#include <functional>

#include "grund/aufgabe.h"

namespace ostrel {

// `darf` asks the user, `schliessen` ends the program. The end of the session waits for the answer where the desktop
// can; after a yes nothing is asked again.
inline unsigned tastendruecke = 0;  // and clicks: after a yes, they tell that work goes on
void sitzungsendeHoeren(std::function<Aufgabe<bool>()> darf, std::function<void()> schliessen);

}  // namespace ostrel

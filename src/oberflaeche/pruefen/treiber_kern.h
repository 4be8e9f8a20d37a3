// What tests put in place of the desktop.
#pragma once
#include <deque>
#include <string>
#include <vector>

namespace ostrel {

void pruefungSetzen(bool an);  // no real dialogs or programs: file dialogs take the prepared answers
bool pruefungLaeuft();
void dateiAntworten(std::vector<std::string> pfade);

}  // namespace ostrel

// A calendar to choose a date from.
#pragma once
#include <optional>
#include <string>

#include "grund/aufgabe.h"

namespace ostrel {

// The answer is written by `muster` (l10n/datum.h), as `bisher` is; when that is no date, the calendar opens at today. A date that is there can be
// taken away: the answer is empty then.
Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher, std::string muster = {});

}  // namespace ostrel

// A calendar to choose a date from.
#pragma once
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"

namespace ostrel {

// Written "07.03.2025", as the answer is; `bisher` in another form opens the calendar at today.
Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher);

std::optional<std::chrono::year_month_day> datumLesen(std::string_view text);  // days beyond a month's end carry over

}  // namespace ostrel

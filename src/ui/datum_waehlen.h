// A calendar to choose a date from.
#pragma once
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"

namespace ostrel {

// How dates are written: "dd.mm.yyyy", or as a form asks for it ("mm/dd/yy", "yyyy-mm-dd").
constexpr std::string_view DATUM_MUSTER = "dd.mm.yyyy";

// The answer is written as `bisher` is; when that is no date, the calendar opens at today. A date that is there can be
// taken away: the answer is empty then.
Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher, std::string muster = {});

// Days beyond a month's end carry over.
std::optional<std::chrono::year_month_day> datumLesen(std::string_view text, std::string_view muster = DATUM_MUSTER);

}  // namespace ostrel

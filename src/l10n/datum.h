// Days and times as people write them, by patterns such as forms name them: "dd.mm.yyyy", "mmm d, yyyy h:MM tt".
// d and m are day and month, y the year, H and h the hour of 24 and 12, M and s minutes and seconds, tt am or pm.
#pragma once
#include <chrono>
#include <optional>
#include <string>
#include <string_view>

#include "grund/zeit.h"

namespace ostrel {

constexpr std::string_view DATUM_MUSTER = "dd.mm.yyyy";

struct Datum {
  std::chrono::year_month_day tag{};
  std::chrono::seconds uhrzeit{};
  bool operator==(const Datum&) const = default;
};
Datum datumVon(Zeitpunkt zeit);  // local time

// Only what the pattern asks for, and only days that there are. Months may have their names in any of our languages.
std::optional<Datum> datumLesen(std::string_view text, std::string_view muster = DATUM_MUSTER);
std::string datumSchreiben(const Datum& datum, std::string_view muster);

// How the window's language writes a day. "03/07/2026" is two days, so English has the one that nobody misreads.
std::string_view datumMuster();
std::string datumText(Zeitpunkt zeit);  // "07.03.2026", local time

// A date as people type it, "1.2.27", written as the form asks for it. All else stays as it is. Years of two digits
// that would lie after `spaetestens` were a hundred years earlier.
std::string datumWie(std::string_view muster, const std::string& getippt,
                     const std::optional<std::chrono::year_month_day>& spaetestens = {});
// What "48" can mean: birthdays lie behind us, and passports end within ten years, where hardly anybody knows more.
std::chrono::year_month_day spaetesterTag(const Datum& heute, bool geburtstag = false);
// "3.2." is a day of this year. All else stays as it is.
std::string mitJahr(const std::string& getippt, const Datum& heute);

}  // namespace ostrel

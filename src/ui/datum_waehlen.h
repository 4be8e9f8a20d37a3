// A calendar to choose a date from: in a dialog, or beside a field in which it is typed.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "grund/aufgabe.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

// The answer is written as `bisher` is; when that is no date, the calendar opens at today. A date that is there can be
// taken away: the answer is empty then.
Aufgabe<std::optional<std::string>> datumWaehlen(std::string titel, std::string bisher, std::string muster = {});

// Leaves the focus where it is: the month follows the date that is being typed.
constexpr int KALENDER_BREITE = 7 * 44, KALENDER_HOEHE = 350;  // pixels; the latter at most
struct KalenderArt {
  std::string getippt;
  std::string muster;
  Rueckruf<std::string> bei;
};
Knoten Kalender(KalenderArt art);

// The day so many days later; later than today where there is no date.
std::string datumDanach(std::string_view muster, const std::string& getippt, int tage);

}  // namespace ostrel

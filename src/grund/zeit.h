// Points in time and their ISO 8601 text in local time, as logs and settings write it.
#pragma once
#include <chrono>
#include <ctime>
#include <optional>
#include <string>
#include <string_view>

namespace ostrel {

using Zeitpunkt = std::chrono::system_clock::time_point;

inline Zeitpunkt jetzt() { return std::chrono::system_clock::now(); }
// Nothing for times that a Zeitpunkt cannot hold: files name years from 0 to 9999.
std::optional<Zeitpunkt> zeitpunktAus(std::time_t sekunden);

// "2026-03-07T14:05:09.123", with three more digits only when the microseconds are not whole milliseconds.
std::string isoText(Zeitpunkt zeit);
// Reads that form back, also with a blank for the T, without seconds or fraction, and with "Z" or an offset.
std::optional<Zeitpunkt> isoLesen(std::string_view text);

std::string uhrzeitText(Zeitpunkt zeit);  // "14:05", local time

}  // namespace ostrel

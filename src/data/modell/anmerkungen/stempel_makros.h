// Places in a stamp's text that are filled when it is put on a page, and the date beside a comment.
#pragma once
#include <string>
#include <string_view>

#include "grund/zeit.h"

namespace ostrel {

// {datum}, {uhrzeit}, {autor}, {datei}, {seite}, in any case.
std::string stempelMakrosErsetzen(std::string_view text, std::string_view autor, std::string_view datei, int seite,
                                  Zeitpunkt zeit);
std::string anmerkungsZeit(Zeitpunkt zeit);  // "07.03.2026 14:05", local time

}  // namespace ostrel

// Places in a stamp's text that are filled when it is put on a page, and the date beside a comment.
#pragma once
#include <optional>
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"
#include "grund/zeit.h"

namespace ostrel {

// {datum}, {uhrzeit}, {autor}, {datei}, {seite}, in any case.
// Without a page {seite} stays, to be filled by `mitSeite`.
std::string stempelMakrosErsetzen(std::string_view text, std::string_view autor, std::string_view datei,
                                  std::optional<int> seite, Zeitpunkt zeit);
// A stamp that tells its page, as it is on this one (from 1); null when it tells none, or its text was changed since.
AnmerkungPtr mitSeite(const Anmerkung& a, int seite);
std::string anmerkungsZeit(Zeitpunkt zeit);  // "07.03.2026 14:05", local time

}  // namespace ostrel

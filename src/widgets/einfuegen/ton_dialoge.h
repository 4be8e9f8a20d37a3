// Sound notes: recorded or chosen, and played.
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "app/datei_dialoge.h"

namespace ostrel {

struct TonNotiz {
  std::string text;  // what it is about, perhaps empty
  Bytes wav;
};
Aufgabe<std::optional<TonNotiz>> tonAufnehmen();
Aufgabe<> tonAbspielen(std::string text, Bytes wav);

// How a recording that exists already is chosen.
inline std::function<Aufgabe<std::optional<DateiInhalt>>()> tonDateiWaehlen = [] { return dateiWaehlen({"wav"}); };

}  // namespace ostrel

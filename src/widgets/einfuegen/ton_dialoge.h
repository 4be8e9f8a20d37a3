// Sound notes: recorded or chosen, and played.
#pragma once
#include <optional>
#include <string>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

struct TonNotiz {
  std::string text;  // what it is about, perhaps empty
  Bytes wav;
};
Aufgabe<std::optional<TonNotiz>> tonAufnehmen();
Aufgabe<> tonAbspielen(std::string text, Bytes wav);

}  // namespace ostrel

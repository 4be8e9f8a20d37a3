// For dialogs that a tap beside them must not close, because work would be lost: the key still does.
#pragma once
#include <functional>
#include <utility>

#include "oberflaeche/knoten.h"
#include "oberflaeche/tastatur.h"

namespace ostrel {

inline Knoten mitEscape(Knoten dialog, std::function<void()> abbrechen) {
  return std::move(dialog).tasten([abbrechen = std::move(abbrechen)](const Taste& t) {
    if (!t.ist("Escape")) return false;
    abbrechen();
    return true;
  });
}

}  // namespace ostrel

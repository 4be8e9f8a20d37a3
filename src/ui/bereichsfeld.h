// The field for page ranges beside its radio button. Typing there or tapping it chooses the button; a key that only
// passes by does not.
#pragma once
#include "oberflaeche/bausteine.h"

namespace ostrel {

Knoten Bereichsfeld(EingabeArt art, Rueckruf<> waehlen);

}  // namespace ostrel

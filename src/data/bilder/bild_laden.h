// Picture files as annotations hold them.
#pragma once
#include <memory>

#include "data/modell/anmerkungen/anmerkung.h"
#include "grund/aufgabe.h"

namespace ostrel {

// At most 2400 pixels on the longer side, upright. Photos also have
// all their points as a JPEG beside these, an upright JPEG its own bytes.
// Throws FormatFehler, with a sentence for the user, when it is no picture.
std::shared_ptr<const BildDaten> bildDaten(const Bytes& datei);  // for background tasks
Aufgabe<std::shared_ptr<const BildDaten>> bildLaden(Bytes datei);

}  // namespace ostrel

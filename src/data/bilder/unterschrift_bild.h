// Signatures on paper: a photo or scan gives the ink without the paper.
#pragma once
#include <memory>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/anmerkungen/unterschrift.h"
#include "grund/aufgabe.h"

namespace ostrel {

Aufgabe<std::optional<Unterschrift>> unterschriftAusBild(Bytes datei);  // nothing when it is no picture or holds no ink

// What a signature from a picture shows; null for a drawn one.
std::shared_ptr<const BildDaten> unterschriftBild(const Unterschrift& u);

}  // namespace ostrel

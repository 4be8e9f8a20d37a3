// How a visible signature will look.
#pragma once
#include "data/signatur/signatur_aufbau.h"
#include "oberflaeche/knoten.h"

namespace ostrel {
Knoten SignaturVorschau(SignaturStil stil, SignaturTexte texte);
}

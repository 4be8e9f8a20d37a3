// A drop-down list whose entries show a small picture, or are written in a font of their own.
#pragma once
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

struct BildWahl {
  std::string wert, text;  // `wert` is also the row's key
  Knoten bild{};
  std::string schrift{};  // a font family
};
struct BildAuswahlArt {
  std::vector<BildWahl> werte;
  std::string wert;
  Rueckruf<std::string> bei;
};
Knoten BildAuswahl(BildAuswahlArt art);

Knoten LinienendeVorschau(Linienende ende);
Knoten SymbolVorschau(NotizSymbol symbol, Farbe farbe);

}  // namespace ostrel

// What the other sources of this layer need of the navigator.
#pragma once
#include "oberflaeche/zustand.h"

namespace ostrel {

Element* obersteEbene();                                              // where keys and the focus belong
bool ebeneEscape();                                                   // Escape that nobody used
void schwebebildZeigen(std::function<Knoten()> bild, Punkt fenster);  // no function: moves what is shown
void schwebebildWeg();
void blaseZeigen(std::string text, Rechteck neben);
void blaseSchliessen();
Knoten navigator(std::function<Knoten()> ersteSeite);

}  // namespace ostrel

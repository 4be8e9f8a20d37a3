// Asks where and what to print: printers on the network, found or by address, pages, copies, grey.
#pragma once
#include <optional>

#include "data/druck/netzdruck.h"

namespace ostrel {

Aufgabe<std::optional<NetzDruckAuftrag>> netzDruckDialog(int aktuelleSeite, int seitenzahl);

}  // namespace ostrel

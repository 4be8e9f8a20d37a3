// The sheet on which a scan is set up: only what this scanner can do is offered.
#pragma once
#include <optional>
#include <string>

#include "data/scan/escl.h"

namespace ostrel {

// `einzugStand`: what the scanner says of its feeder ("ScannerAdfEmpty" …). Nothing when the sheet is closed.
Aufgabe<std::optional<ScanWahl>> scanWahlErfragen(ScannerFaehigkeiten scanner, ScanWahl wahl,
                                                  std::optional<std::string> einzugStand);

}  // namespace ostrel

// The page for scanning: finds scanners on the network, collects and orders pages, and answers them.
#pragma once
#include <optional>
#include <vector>

#include "data/scan/scan_bild.h"
#include "grund/aufgabe.h"
#include "screens/oeffnen.h"

namespace ostrel {

// Nothing when the user left the page without finishing.
Aufgabe<std::optional<std::vector<ScanBild>>> scanSeiteZeigen();
// The same, and then a new document of the pages.
Aufgabe<> scannen(Aufrufer wer);

}  // namespace ostrel

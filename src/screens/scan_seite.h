// The page for scanning: finds scanners on the network, collects and orders pages, and answers them.
#pragma once
#include <functional>
#include <optional>
#include <vector>

#include "data/scan/scan_bild.h"
#include "grund/aufgabe.h"
#include "screens/oeffnen.h"

namespace ostrel {

// Runs before the page closes; when it throws, the page stays and tells why.
using ScanVerwendung = std::function<Aufgabe<>(std::vector<ScanBild>)>;

// Nothing when the user left the page without finishing.
Aufgabe<std::optional<std::vector<ScanBild>>> scanSeiteZeigen(ScanVerwendung verwenden = {});
// Shows the page, and a new document of what was scanned.
Aufgabe<> scannen(Aufrufer wer);

}  // namespace ostrel

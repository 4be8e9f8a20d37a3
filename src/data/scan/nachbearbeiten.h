// What happens to scanned pages before they become a document: fronts and backs in order, blank ones found, skewed
// ones straight.
#pragma once
#include <vector>

#include "data/scan/scan_bild.h"
#include "grund/aufgabe.h"

namespace ostrel {

// The backs come from the turned stack, the last one first.
std::vector<ScanBild> beidseitigMischen(const std::vector<ScanBild>& vorderseiten, std::vector<ScanBild> rueckseiten);

struct ScanNachbearbeitung {
  std::vector<ScanBild> seiten;  // all of them
  std::vector<bool> leer;        // for each
};
Aufgabe<ScanNachbearbeitung> scansNachbearbeiten(std::vector<ScanBild> seiten, bool gerade, bool leer);

// For background tasks. What cannot be read is neither blank nor changed.
bool leereSeite(const Bytes& jpeg);

}  // namespace ostrel

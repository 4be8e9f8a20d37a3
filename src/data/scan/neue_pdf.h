// New PDF files out of pictures and of text.
#pragma once
#include <string>
#include <vector>

#include "data/scan/scan_bild.h"
#include "grund/aufgabe.h"
#include "grund/zeit.h"

namespace ostrel {

// One page for each picture, as large as the scanned paper; as wide as A4 when the resolution is not known.
// Throws FormatFehler when one cannot be read.
Aufgabe<Bytes> bilderZuPdf(std::vector<ScanBild> bilder);
// Lines on A4 pages; what is set in columns with blanks stays so. With `markdown`: headings (#), lists (-, *) and
// **bold** words.
Aufgabe<Bytes> textZuPdf(std::string text, bool markdown, std::string titel);
bool siehtNachMarkdownAus(const std::string& text);
std::string scanName(Zeitpunkt zeit = jetzt());  // "Scan 2026-03-07 09-05.pdf"

}  // namespace ostrel

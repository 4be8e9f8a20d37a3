// Fonts that documents use without bringing them along. PDFium draws with those of the system or with its own
// substitutes; this notes which were missing, so that the document can say so.
#pragma once
#include <functional>
#include <string>
#include <vector>

namespace ostrel {

struct PdfFontQuery {
  std::string face;
  int weight = 0;
  bool italic = false;
  int charset = 0;  // PDFium's number
  int pitchFamily = 0;
  bool operator==(const PdfFontQuery&) const = default;
};
std::string text(const PdfFontQuery& anfrage);

// On the user-interface thread: hears of each font that a document misses.
inline std::function<void(const PdfFontQuery&)> fehlendeSchrift;

// Set while PDFium can only ask for letters that a page's own fonts lack: PDFium's built-in ones then serve nothing.
inline bool nurFehlendeZeichen = false;

// For the worker.
void schriftMelderEinrichten();                       // once, after FPDF_InitLibrary
std::vector<PdfFontQuery> getAndClearMissingFonts();  // in the order of asking

}  // namespace ostrel

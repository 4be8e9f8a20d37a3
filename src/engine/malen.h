// Drawing a page into memory with the PDFium of this process. Pages come here through PdfPage::render.
#pragma once
#include <cstdint>
#include <optional>

#include "engine/pdfium.h"

namespace ostrel {

struct Malauftrag {  // plain values: they travel to another process as they are
  int index;
  int x, y, breite, hoehe;  // the wanted part
  int ganzBreit, ganzHoch;  // the whole page
  int drehung;              // clockwise quarter turns beside the page's own
  uint32_t hintergrund;
  bool anmerkungen, felder;
  int flags;
  bool vormultipliziert, duenneLinien;
  bool halten;  // the page stays open for the next time
};

// For one thread of a process alone. `pixel` takes breite × hoehe × 4 bytes. PDFium asks `abbrechen` now and then.
// Answers false when there is no such page, or when it was cancelled.
bool malen(FPDF_DOCUMENT dokument, FPDF_FORMHANDLE formular, const Malauftrag& a, uint8_t* pixel,
           int (*abbrechen)(IFSDK_PAUSE*) = nullptr);

struct Seitenmass;
// Loads the page to measure it, and keeps it open for the next drawing when it shall. Nothing when there is none.
std::optional<Seitenmass> seiteLadenUndMessen(FPDF_DOCUMENT dokument, int index, bool halten);
// Nothing else is done with the documents of this process: they may be changed to look right.
inline bool nurZeichnen = false;

// Closes the pages that are held open for this document.
void gehalteneSeitenFreigeben(FPDF_DOCUMENT dokument);

// Memory in large pages: else the system interrupts the filling of a picture for every 4 KB.
void grosseSeiten(uint8_t* p, size_t bytes);

}  // namespace ostrel

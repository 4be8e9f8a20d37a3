// The program's own PDFium loads no page that has harmed a drawing process: whoever asks for one gets none.
// For the worker.
#pragma once
#include <memory>

#include "engine/pdfium.h"

namespace ostrel {

struct Vorlage;

void schutzEinrichten();                                                   // once, after PDFium was loaded
void schuetzen(FPDF_DOCUMENT dokument, std::shared_ptr<Vorlage> vorlage);  // null: it is closed

}  // namespace ostrel

// The program's own PDFium loads no page of a file that a drawing process has not survived: whoever asks for one gets
// none. Ask PdfPage::harmlos() before, so that the worker need not wait for the answer.
// For the worker.
#pragma once
#include <memory>

#include "engine/pdfium.h"

namespace ostrel {

struct Vorlage;

void schutzEinrichten();                                                   // once, after PDFium was loaded
void schuetzen(FPDF_DOCUMENT dokument, std::shared_ptr<Vorlage> vorlage);  // null: it is closed

}  // namespace ostrel

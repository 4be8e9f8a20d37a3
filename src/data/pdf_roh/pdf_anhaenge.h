// Descriptions of embedded files. PDFium can only set entries of a file's /Params; readers look in its /Filespec.
#pragma once
#include "data/pdf_roh/pdf_nachtrag.h"

namespace ostrel {

void anhangTexteSchreiben(PdfRoh& roh);  // /OstrelText in /Params: the /Desc of its /Filespec

}  // namespace ostrel

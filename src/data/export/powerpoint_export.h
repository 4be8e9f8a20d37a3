// PDF pages as a PowerPoint presentation: one picture on each slide.
#pragma once
#include <string>

#include "data/export/word_export.h"

namespace ostrel {

Aufgabe<OfficeDatei> pdfAlsPowerPoint(Bytes pdf, std::string titel, SeitenFortschritt fortschritt = {});

}  // namespace ostrel

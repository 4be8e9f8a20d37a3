// Colours and letters of form fields as their file describes them.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/text/text_format.h"
#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

// The default appearance of a field: "/Helv 12 Tf 0 g".
struct Feldschrift {
  TextSchrift schrift = TextSchrift::helvetica;
  double groesse = 0;  // 0: as large as fits
  uint32_t farbe = 0xFF000000;
  bool fett = false;
};
std::string feldaussehen(const PdfObjekte& roh, const PdfWert& widget);
Feldschrift feldschriftLesen(const PdfObjekte& roh, const PdfWert& widget);

// Grey, RGB or CMYK as opaque ARGB; nothing for any other number of parts.
std::optional<uint32_t> farbeLesen(const PdfObjekte& roh, const std::vector<PdfWert>& anteile);

}  // namespace ostrel

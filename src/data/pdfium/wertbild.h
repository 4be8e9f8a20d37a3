// Whether the picture of a field shows the field's value. Programs that fill in forms may write the value alone, or
// letters that their font lacks, or draw with a font that is not there. Then the value is what counts: all programs go
// on with it as soon as somebody clicks into the field.
#pragma once
#include <functional>

#include "data/modell/formular/formular.h"
#include "data/pdf_roh/datei/pdf_objekte.h"
#include "data/pdf_roh/inhalt/inhalt_schrift.h"

namespace ostrel {

class Wertbild {
 public:
  explicit Wertbild(const PdfObjekte& roh) : _roh(roh) {}

  // Of a text or a choice. `feld` is asked for only when the picture says something else than the plain value.
  bool stimmt(const PdfWert& widget, const std::function<FormFeldPtr()>& feld);

 private:
  bool zeigtAnderes(const PdfWert& widget, const PdfWert& bild, const std::function<FormFeldPtr()>& feld);

  const PdfObjekte& _roh;
  InhaltSchriften _schriften{};
};

}  // namespace ostrel

// Pictures that show only a part of themselves, as office programs crop them: the rest is still in the file.
#pragma once
#include <map>
#include <optional>

#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/seiteninhalt/farben/bild_proben.h"

namespace ostrel {

// The part that is to be seen, in the unit square of the picture; nothing when that is (nearly) all of it.
class Bildausschnitte {
 public:
  // `rahmen`: what is to be seen of all this content.
  Bildausschnitte(const PdfObjekte& roh, const Inhaltsstrom& strom, std::optional<PdfRechteck> rahmen = {});
  Bildausschnitte in(const Malobjekt& formular) const;
  std::optional<PdfRechteck> sichtbar(const Malobjekt& bild) const;

 private:
  std::optional<PdfRechteck> schnitt(const Malobjekt& o) const;

  const PdfObjekte& _roh;
  const Inhaltsstrom& _strom;
  const std::optional<PdfRechteck> _rahmen;
  std::map<size_t, PdfRechteck> _schnitte{};  // by where their construction begins
};

// A picture of that part alone, with its masks, and what it really covers; null when it cannot be decoded.
PdfWert bildAusschnitt(PdfRoh& roh, const PdfWert& bild, PdfRechteck& teil, Bildgeduld& geduld);

}  // namespace ostrel

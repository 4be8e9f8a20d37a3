// Pictures and texts that show only a part of themselves, as office programs crop photos and spreadsheets cut off long
// cells: the rest is still in the file.
#pragma once
#include <map>
#include <optional>
#include <vector>

#include "data/pdf_roh/inhalt/inhalt_strom.h"
#include "data/seiteninhalt/farben/bild_proben.h"

namespace ostrel {

class Ausschnitte {
 public:
  // `rahmen`: what is to be seen of all this content.
  Ausschnitte(const PdfObjekte& roh, const Inhaltsstrom& strom, std::optional<PdfRechteck> rahmen = {});
  Ausschnitte in(const Malobjekt& formular) const;
  // What is to be seen of it; nothing when that is (nearly) all. Of a picture: in its unit square.
  std::optional<PdfRechteck> sichtbar(const Malobjekt& bild) const;
  // `einzelne`: also when no more than one letter is cut off, or nearly all of it.
  std::optional<std::vector<bool>> sichtbareGlyphen(const Malobjekt& text, bool einzelne = false) const;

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

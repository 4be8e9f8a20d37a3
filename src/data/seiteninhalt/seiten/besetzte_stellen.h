// Where a page has something to read already, as text or in the picture of a scan, or a line that would strike words
// out: headers stand beside that.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <vector>

#include "data/bilder/bildpunkte.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "grund/matrix.h"

namespace ostrel {

class BesetzteStellen {
 public:
  // `belegt`: what lies on the pages, from the lower left corner of the visible box.
  BesetzteStellen(InhaltLauf& lauf, const std::map<int, std::vector<PdfRechteck>>& belegt)
      : _lauf(lauf), _belegt(belegt) {}
  void seiteLesen(int index);  // without what is to be removed from it
  // Something to read within `umkreis`, or a line through the place itself.
  bool auf(const PdfRechteck& stelle, const PdfRechteck& umkreis);

 private:
  struct Bild {
    PdfWert wert{};
    PdfMatrix matrix{};  // from its unit square to the page
  };
  struct Pfad {
    const struct Malobjekt* objekt = nullptr;
    PdfMatrix matrix{};  // from the form that it stands in
    bool streicht(const PdfRechteck& stelle) const;
  };
  void sammeln(const struct Inhaltsstrom& strom, const PdfMatrix& zurSeite, const std::set<int>& ohne);
  bool bedruckt(const Bild& bild, const PdfRechteck& stelle);

  InhaltLauf& _lauf;
  const std::map<int, std::vector<PdfRechteck>>& _belegt;
  std::vector<PdfRechteck> _worte;
  std::vector<Bild> _bilder;
  std::vector<Pfad> _pfade;
  std::shared_ptr<const Inhaltsstrom> _strom;  // holds them
  int _nummer = 0;  // of the picture that was read last: letterheads are the same on all pages
  std::optional<Bildpunkte> _punkte;
};

}  // namespace ostrel

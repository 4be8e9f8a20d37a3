// Lines of text for other programs: those of the page itself, and those of the forms that it shows. Letterheads and
// whole pages stand in such forms.
#include <algorithm>
#include <unordered_set>

#include "data/export/word_export.h"
#include "data/pdfium/arbeit.h"
#include "data/seiteninhalt/auf_seite.h"
#include "data/seiteninhalt/seitentexte_lesen.h"
#include "data/seiteninhalt/textzeilen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

class Formzeilen {
 public:
  Formzeilen(FPDF_PAGE seite, FPDF_TEXTPAGE text) : _text(text) {
    for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) _eigene.insert(FPDFPage_GetObject(seite, i));
  }

  std::vector<TextZeile> lesen() {
    for (int i = 0, n = std::max(0, FPDFText_CountChars(_text)); i < n; ++i) zeichen(i);
    abschliessen();
    return std::move(_aus);
  }

 private:
  void zeichen(int i) {
    const char32_t c = FPDFText_GetUnicode(_text, i);
    const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(_text, i);
    if (c == '\r' || c == '\n' || (objekt && _eigene.contains(objekt))) return abschliessen();
    if (!objekt) {  // a blank that the engine saw in a gap
      if (!_zeile.text.empty()) _zeile.text += zeichenUtf8(c);
      return;
    }
    if (c == 0 || FPDFTextObj_GetTextRenderMode(objekt) == FPDF_TEXTRENDERMODE_INVISIBLE) return;
    double links = 0, rechts = 0, unten = 0, oben = 0;
    if (!FPDFText_GetCharBox(_text, i, &links, &rechts, &unten, &oben)) return;
    const PdfRechteck ort{links, unten, rechts, oben}, &bisher = _zeile.rechteck;
    const double hoehe = std::max({bisher.hoehe(), ort.hoehe(), 1.0});
    if (!_zeile.text.empty() &&
        (links > bisher.rechts + hoehe || oben < bisher.unten - hoehe / 2 || unten > bisher.oben + hoehe / 2)) {
      abschliessen();  // the next cell, or another line
    }
    _zeile.rechteck = _zeile.text.empty() ? ort : bisher.vereint(ort);
    _zeile.text += zeichenUtf8(c);
  }

  void abschliessen() {
    if (!getrimmt(_zeile.text).empty()) _aus.push_back(std::move(_zeile));
    _zeile = {};
  }

  const FPDF_TEXTPAGE _text;
  std::unordered_set<FPDF_PAGEOBJECT> _eigene;
  TextZeile _zeile{};
  std::vector<TextZeile> _aus;
};

bool hatFormen(FPDF_PAGE seite) {
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    if (FPDFPageObj_GetType(FPDFPage_GetObject(seite, i)) == FPDF_PAGEOBJ_FORM) return true;
  }
  return false;
}

}  // namespace

Aufgabe<std::vector<TextZeile>> sichtbareZeilen(PdfPagePtr seite) {
  std::vector<TextZeile> zeilen = co_await textZeilenLesen(seite);
  std::vector<TextZeile> inFormen = co_await aufSeite(seite, [](FPDF_PAGE s) {
    if (!hatFormen(s)) return std::vector<TextZeile>();
    const TextseitenGriff text(FPDFText_LoadPage(s));
    std::vector<TextZeile> aus = text ? Formzeilen(s, text.get()).lesen() : std::vector<TextZeile>();
    const PdfPunkt ursprung = seitenUrsprung(s);
    for (TextZeile& z : aus) z.rechteck = z.rechteck.verschoben(-ursprung.x, -ursprung.y);
    return aus;
  });
  std::ranges::move(inFormen, std::back_inserter(zeilen));
  co_return zeilen;
}

}  // namespace ostrel

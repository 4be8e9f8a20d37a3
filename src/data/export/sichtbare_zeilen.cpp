// Lines of text for other programs: those of the page itself, and those of the forms that it shows. Letterheads and
// whole pages stand in such forms.
#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <unordered_set>

#include "data/export/word_export.h"
#include "data/seiteninhalt/auf_seite.h"
#include "data/seiteninhalt/textzeilen.h"
#include "data/seiteninhalt/zeilensystem.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr int SCHRAEG = 4;  // runs in none of the four directions

// Turned so that texts of this direction, in quarter turns to the left, run to the right.
PdfMatrix aufrecht(int viertel) {
  constexpr std::array<PdfMatrix, 4> matrizen{
      {{1, 0, 0, 1, 0, 0}, {0, -1, 1, 0, 0, 0}, {-1, 0, 0, -1, 0, 0}, {0, 1, -1, 0, 0, 0}}};
  return matrizen.at(size_t(viertel & 3));
}

struct Zeile {
  FPDF_PAGEOBJECT erstes = nullptr;
  int viertel = 0;
  std::string text{};
  double von = 0, bis = 0, grundlinie = 0, groesse = 0;  // in the page turned by `viertel`
  PdfPunkt anfang{};                                     // on the page as it is

  // Letters reach differently far up and down: lines of one font are equally high.
  PdfRechteck kasten() const { return {von, grundlinie - 0.2 * groesse, bis, grundlinie + 0.8 * groesse}; }
};

using Objekte = std::unordered_set<FPDF_PAGEOBJECT>;

// The lines that whole text objects form; these are noted in `fertig`. Some objects hold a row of a table.
std::vector<Zeile> ganzeZeilen(FPDF_PAGE seite, const Objekttexte& texte, Objekte& fertig) {
  constexpr int rechter = 360;  // quarters of a degree
  std::vector<Zeile> aus;
  Textstuecke alle = textstuecke(seite);
  texte.ohneFerneLeere(alle);
  for (const Textstuecke& stuecke : alleZeilen(std::move(alle))) {
    const Textstueck& erstes = stuecke.front();
    if (!erstes.senkrecht() && texte.hatSpalten(stuecke)) continue;
    for (const Textstueck& s : stuecke) fertig.insert(s.objekt);
    Zeile z{.erstes = erstes.objekt,
            .viertel = erstes.richtung % rechter ? SCHRAEG : erstes.richtung / rechter & 3,
            .text = texte.zeile(stuecke),
            .anfang = erstes.matrix.punkt(0, 0)};
    if (getrimmt(z.text).empty()) continue;
    PdfRechteck r = kasten(stuecke);
    for (const Textstueck& s : stuecke) z.groesse = std::max(z.groesse, s.groesse);
    if (!(z.groesse > 0)) z.groesse = r.hoehe();
    z.grundlinie = erstes.lage.f;
    if (erstes.senkrecht()) {  // signs below one another: their columns follow from right to left
      z.viertel = 3;
      r = aufrecht(3).rahmen(r);
      z.grundlinie = r.unten;
    }
    z.von = r.links;
    z.bis = r.rechts;
    aus.push_back(std::move(z));
  }
  return aus;
}

// The rest, put together letter by letter.
class Zeichenzeilen {
 public:
  Zeichenzeilen(FPDF_TEXTPAGE text, Objekte ohne) : _text(text), _ohne(std::move(ohne)) {}

  std::vector<Zeile> lesen() {
    for (int i = 0, n = std::max(0, FPDFText_CountChars(_text)); i < n; ++i) zeichen(i);
    abschliessen();
    return std::move(_aus);
  }

 private:
  void zeichen(int i) {
    const char32_t c = FPDFText_GetUnicode(_text, i);
    const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(_text, i);
    if (c == '\r' || c == '\n' || (objekt && _ohne.contains(objekt))) return abschliessen();
    if (!objekt) {  // a blank that the engine saw in a gap
      if (!_zeile.text.empty()) _zeile.text += zeichenUtf8(c);
      return;
    }
    if (c == 0 || FPDFTextObj_GetTextRenderMode(objekt) == FPDF_TEXTRENDERMODE_INVISIBLE) return;
    double x = 0, y = 0;
    FS_RECTF r;
    FS_MATRIX m;
    if (!FPDFText_GetCharOrigin(_text, i, &x, &y) || !FPDFText_GetLooseCharBox(_text, i, &r) ||
        !FPDFText_GetMatrix(_text, i, &m))
      return;
    const double viertel = std::atan2(m.b, m.a) * 2 / std::numbers::pi;
    const int gerade = int(std::lround(viertel));
    Zeile neu{.erstes = objekt,
              .viertel = std::fabs(viertel - gerade) < 0.03 ? gerade & 3 : SCHRAEG,
              .groesse = FPDFText_GetFontSize(_text, i) * std::hypot(m.c, m.d),
              .anfang = {x, y}};
    const PdfRechteck kasten =
        aufrecht(neu.viertel).rahmen(PdfRechteck::ausPunkten({r.left, r.bottom}, {r.right, r.top}));
    neu.von = kasten.links;
    neu.bis = kasten.rechts;
    neu.grundlinie = aufrecht(neu.viertel).punkt(neu.anfang).y;
    const double g = std::max({neu.groesse, _zeile.groesse, 1.0});
    if (!_zeile.text.empty() && (neu.viertel != _zeile.viertel || neu.von > _zeile.bis + 1.5 * g ||
                                 std::fabs(neu.grundlinie - _zeile.grundlinie) > g / 2))
      abschliessen();  // the next cell, or another line
    if (_zeile.text.empty()) _zeile = neu;
    _zeile.text += zeichenUtf8(c);
    _zeile.von = std::min(_zeile.von, neu.von);
    _zeile.bis = std::max(_zeile.bis, neu.bis);
    _zeile.groesse = std::max(_zeile.groesse, neu.groesse);
  }

  void abschliessen() {
    if (!getrimmt(_zeile.text).empty()) _aus.push_back(std::move(_zeile));
    _zeile = {};
  }

  const FPDF_TEXTPAGE _text;
  const Objekte _ohne;
  Zeile _zeile{};
  std::vector<Zeile> _aus;
};

// The direction of most letters: pages are shown turned, and tables stand across the sheet.
int haeufigste(const std::vector<Zeile>& zeilen) {
  std::array<size_t, SCHRAEG + 1> zeichen{};
  for (const Zeile& z : zeilen) zeichen.at(size_t(z.viertel)) += z.text.size();
  return int(std::max_element(zeichen.begin(), zeichen.begin() + SCHRAEG) - zeichen.begin());
}

void ordnen(std::vector<Zeile>& zeilen, FPDF_TEXTPAGE text) {
  std::unordered_map<FPDF_PAGEOBJECT, int> orte;
  for (int i = 0, n = FPDFText_CountChars(text); i < n; ++i) orte.try_emplace(FPDFText_GetTextObject(text, i), i);
  std::ranges::stable_sort(zeilen, {}, [&](const Zeile& z) { return orte[z.erstes]; });
}

SichtbareZeilen lesen(FPDF_PAGE seite) {
  const Objekttexte texte(seite);
  Objekte fertig;
  std::vector<Zeile> zeilen = ganzeZeilen(seite, texte, fertig);
  std::ranges::move(Zeichenzeilen(texte.seite(), std::move(fertig)).lesen(), std::back_inserter(zeilen));
  ordnen(zeilen, texte.seite());
  const int viertel = haeufigste(zeilen);
  SichtbareZeilen aus;
  for (Zeile& z : zeilen) {
    if (z.viertel == viertel) {
      aus.gerade.push_back({z.kasten(), std::move(z.text)});
      continue;
    }
    const PdfPunkt p = aufrecht(viertel).punkt(z.anfang);
    aus.andere.push_back({{p.x, p.y, p.x + z.groesse, p.y + z.groesse}, std::move(z.text)});
  }
  return aus;
}

}  // namespace

Aufgabe<SichtbareZeilen> sichtbareZeilen(PdfPagePtr seite) { return aufSeite(std::move(seite), lesen); }

}  // namespace ostrel

// Lines of text for other programs: those of the page itself, and those of the forms that it shows. Letterheads and
// whole pages stand in such forms.
#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <unordered_set>

#include "data/export/word_export.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "data/seiteninhalt/text/zeilensystem.h"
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
  std::vector<FPDF_PAGEOBJECT> objekte{};  // of a whole line
  int viertel = 0;
  std::string text{};
  double von = 0, bis = 0, grundlinie = 0, groesse = 0;  // in the page turned by `viertel`
  PdfPunkt anfang{};                                     // on the page as it is

  // Letters reach differently far up and down: lines of one font are equally high.
  PdfRechteck kasten() const { return {von, grundlinie - 0.2 * groesse, bis, grundlinie + 0.8 * groesse}; }
};

using Objekte = std::unordered_set<FPDF_PAGEOBJECT>;

// The lines that whole text objects form; these are noted in `fertig`. Some objects hold a row of a table.
std::vector<Zeile> ganzeZeilen(const Seitenaufbau& aufbau, Objekte& fertig) {
  constexpr int rechter = 360;  // quarters of a degree
  std::vector<Zeile> aus;
  for (const Seitenaufbau::Zeile& zeile : aufbau.zeilen()) {
    const Textstuecke& stuecke = zeile.stuecke;
    const Textstueck& erstes = stuecke.front();
    if (!erstes.senkrecht() && zeile.luecken) continue;
    for (const Textstueck& s : stuecke) fertig.insert(s.objekt);
    Zeile z{.erstes = erstes.objekt,
            .viertel = erstes.richtung % rechter ? SCHRAEG : erstes.richtung / rechter & 3,
            .text = zeile.text,
            .anfang = erstes.matrix.punkt(0, 0)};
    PdfRechteck r = kasten(stuecke);
    for (const Textstueck& s : stuecke) {
      z.groesse = std::max(z.groesse, s.groesse);
      z.objekte.push_back(s.objekt);
    }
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

// Where the columns of tables begin, in the page turned by `viertel`.
struct Spalten {
  int viertel = 0;
  std::vector<double> anfaenge{};

  bool beginnt(double x) const { return beginntZwischen(x - 1.5, x + 1.5); }
  bool beginntZwischen(double von, double bis) const {
    const auto ort = std::ranges::lower_bound(anfaenge, von);
    return ort != anfaenge.end() && *ort <= bis;
  }
};

// Lines put together letter by letter.
class Zeichenzeilen {
 public:
  Zeichenzeilen(const Objekttexte& texte, const Spalten& spalten, bool erkannte = false)
      : _texte(texte), _text(texte.seite()), _spalten(spalten), _erkannte(erkannte) {}

  std::vector<Zeile> fertig() {
    abschliessen();
    return std::move(_aus);
  }

  bool geteilt() const { return _geteilt; }  // where a column begins

  void zeichen(int i) {
    const std::optional<char32_t> gelesen = _texte.gelesen(i);
    if (!gelesen) return;
    const char32_t c = *gelesen;
    const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(_text, i);
    if (c == '\r' || c == '\n') return abschliessen();
    if (!objekt) {  // a blank that the engine saw in a gap
      if (!_zeile.text.empty()) _zeile.text += zeichenUtf8(c);
      return;
    }
    if (c == 0 || (FPDFTextObj_GetTextRenderMode(objekt) == FPDF_TEXTRENDERMODE_INVISIBLE) != _erkannte) return;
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
    // The widest text of a column comes close to the next one.
    const bool naechsteSpalte = !_zeile.text.empty() && c != ' ' && neu.viertel == _spalten.viertel &&
                                neu.von > _tinte + g && _spalten.beginnt(neu.von);
    if (!_zeile.text.empty() && (neu.viertel != _zeile.viertel || neu.von > _zeile.bis + 1.5 * g || naechsteSpalte ||
                                 std::fabs(neu.grundlinie - _zeile.grundlinie) > g / 2))
      abschliessen();  // the next cell, or another line
    _geteilt |= naechsteSpalte;
    if (_zeile.text.empty()) _zeile = neu;
    _zeile.text += zeichenUtf8(c);
    _zeile.von = std::min(_zeile.von, neu.von);
    _zeile.bis = std::max(_zeile.bis, neu.bis);
    _zeile.groesse = std::max(_zeile.groesse, neu.groesse);
    if (c != ' ') _tinte = _zeile.bis;
  }

  void abschliessen() {
    if (!getrimmt(_zeile.text).empty()) _aus.push_back(std::move(_zeile));
    _zeile = {};
  }

 private:
  const Objekttexte& _texte;
  const FPDF_TEXTPAGE _text;
  const Spalten& _spalten;
  const bool _erkannte;  // invisible ones instead of visible ones
  Zeile _zeile{};
  bool _geteilt = false;
  double _tinte = 0;  // where its last letter ends that is no blank
  std::vector<Zeile> _aus;
};

std::vector<Zeile> uebrige(const Objekttexte& texte, const Objekte& ohne, const Spalten& spalten,
                           bool erkannte = false) {
  Zeichenzeilen zeilen(texte, spalten, erkannte);
  for (int i = 0, n = std::max(0, FPDFText_CountChars(texte.seite())); i < n; ++i) {
    if (const FPDF_PAGEOBJECT o = FPDFText_GetTextObject(texte.seite(), i); o && ohne.contains(o))
      zeilen.abschliessen();
    else
      zeilen.zeichen(i);
  }
  return zeilen.fertig();
}

// The direction of most letters: pages are shown turned, and tables stand across the sheet.
int haeufigste(const std::vector<Zeile>& zeilen) {
  std::array<size_t, SCHRAEG + 1> zeichen{};
  for (const Zeile& z : zeilen) zeichen.at(size_t(z.viertel)) += z.text.size();
  return int(std::max_element(zeichen.begin(), zeichen.begin() + SCHRAEG) - zeichen.begin());
}

// Where texts of at least two rows begin that stand beside another one.
Spalten spaltenFinden(const std::vector<Zeile>& zeilen) {
  Spalten aus{.viertel = haeufigste(zeilen)};
  std::vector<std::pair<long, double>> orte;
  for (const Zeile& z : zeilen)
    if (z.viertel == aus.viertel) orte.emplace_back(std::lround(z.grundlinie), z.von);
  std::ranges::sort(orte);
  std::vector<double> anfaenge;
  for (size_t i = 1; i < orte.size(); ++i)
    if (orte[i].first == orte[i - 1].first) anfaenge.push_back(orte[i].second);
  std::ranges::sort(anfaenge);
  for (size_t i = 1; i < anfaenge.size(); ++i)
    if (anfaenge[i] - anfaenge[i - 1] < 1) aus.anfaenge.push_back(anfaenge[i]);
  return aus;
}

// Whole lines that run over the beginning of a column may be several cells.
void teilen(std::vector<Zeile>& ganze, const Objekttexte& texte, const Spalten& spalten) {
  std::unordered_map<FPDF_PAGEOBJECT, size_t> zeilen;
  for (size_t i = 0; i < ganze.size(); ++i) {
    const Zeile& z = ganze[i];
    if (z.viertel == spalten.viertel && spalten.beginntZwischen(z.von + z.groesse, z.bis))
      for (const FPDF_PAGEOBJECT o : z.objekte) zeilen.emplace(o, i);
  }
  if (zeilen.empty()) return;
  std::unordered_map<size_t, Zeichenzeilen> gelesen;
  Zeichenzeilen* davor = nullptr;
  for (int i = 0, n = FPDFText_CountChars(texte.seite()); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFText_GetTextObject(texte.seite(), i);
    if (const auto ort = zeilen.find(o); ort != zeilen.end())
      davor = &gelesen.try_emplace(ort->second, texte, spalten).first->second;
    else if (o)
      davor = nullptr;
    if (davor) davor->zeichen(i);
  }
  for (auto& [i, z] : gelesen) {
    std::vector<Zeile> teile = z.fertig();
    if (!z.geteilt() || teile.empty()) continue;
    ganze[i] = std::move(teile.front());
    std::move(teile.begin() + 1, teile.end(), std::back_inserter(ganze));
  }
}

void ordnen(std::vector<Zeile>& zeilen, FPDF_TEXTPAGE text) {
  std::unordered_map<FPDF_PAGEOBJECT, int> orte;
  for (int i = 0, n = FPDFText_CountChars(text); i < n; ++i) orte.try_emplace(FPDFText_GetTextObject(text, i), i);
  std::ranges::stable_sort(zeilen, {}, [&](const Zeile& z) {
    if (const auto ort = orte.find(z.erstes); ort != orte.end()) return ort->second;
    int aus = std::numeric_limits<int>::max();  // PDFium tells the shadow below it
    for (const FPDF_PAGEOBJECT o : z.objekte)
      if (const auto ort = orte.find(o); ort != orte.end()) aus = std::min(aus, ort->second);
    return aus;
  });
}

void bilderSammeln(FPDF_PAGEOBJECT objekt, const PdfMatrix& aussen, std::vector<PdfRechteck>& bilder, int tiefe = 0) {
  constexpr int tiefste = 20;
  const int art = FPDFPageObj_GetType(objekt);
  if (art != FPDF_PAGEOBJ_IMAGE && art != FPDF_PAGEOBJ_FORM) return;
  const PdfMatrix matrix = matrixVon(objekt).dann(aussen);
  if (art == FPDF_PAGEOBJ_IMAGE) return bilder.push_back(matrix.rahmen({0, 0, 1, 1}));
  if (tiefe == tiefste) return;
  for (int i = 0, n = FPDFFormObj_CountObjects(objekt); i < n; ++i)
    bilderSammeln(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)), matrix, bilder, tiefe + 1);
}

// Scanners cut pages into strips and layers: it is their union that counts.
bool istScan(FPDF_PAGE seite) {
  constexpr int felder = 20;
  constexpr double meist = 0.7;
  std::vector<PdfRechteck> bilder;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) bilderSammeln(FPDFPage_GetObject(seite, i), {}, bilder);
  FS_RECTF r;
  if (bilder.empty() || !FPDF_GetPageBoundingBox(seite, &r)) return false;
  int bedeckt = 0;
  for (int y = 0; y < felder; ++y)
    for (int x = 0; x < felder; ++x) {
      const PdfPunkt p{r.left + (x + 0.5) * (r.right - r.left) / felder,
                       r.bottom + (y + 0.5) * (r.top - r.bottom) / felder};
      bedeckt += std::ranges::any_of(bilder, [&](const PdfRechteck& b) { return b.enthaelt(p); });
    }
  return bedeckt > meist * felder * felder;
}

SichtbareZeilen lesen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index) {
  const Objekttexte texte(seite, Objekttexte::Lesart::lesbar);
  const Objekte versteckt = versteckteObjekte(seite, nutzung, index);
  Objekte fertig = versteckt;
  std::vector<Zeile> zeilen;
  for (const Seitenaufbau& aufbau : seitenaufbau(seite, texte, versteckt))
    std::ranges::move(ganzeZeilen(aufbau, fertig), std::back_inserter(zeilen));
  const size_t ganze = zeilen.size();
  std::ranges::move(uebrige(texte, fertig, {}), std::back_inserter(zeilen));
  if (const Spalten spalten = spaltenFinden(zeilen); !spalten.anfaenge.empty()) {
    zeilen.resize(ganze);
    teilen(zeilen, texte, spalten);
    std::ranges::move(uebrige(texte, fertig, spalten), std::back_inserter(zeilen));
  }
  ordnen(zeilen, texte.seite());
  std::vector<Zeile> erkannte = uebrige(texte, versteckt, {}, true);
  const int viertel = haeufigste(erkannte.size() > zeilen.size() ? erkannte : zeilen);
  const auto gerade = [&](Zeile& z) { return TextZeile{z.kasten(), std::move(z.text)}; };
  const auto andere = [&](Zeile& z) {
    const PdfPunkt p = aufrecht(viertel).punkt(z.anfang);
    return TextZeile{{p.x, p.y, p.x + z.groesse, p.y + z.groesse}, std::move(z.text)};
  };
  SichtbareZeilen aus{.scan = istScan(seite)};
  for (Zeile& z : zeilen) {
    if (z.viertel == viertel)
      aus.gerade.push_back(gerade(z));
    else
      aus.andere.push_back(andere(z));
  }
  for (Zeile& z : erkannte) aus.erkannt.push_back(z.viertel == viertel ? gerade(z) : andere(z));
  return aus;
}

}  // namespace

Aufgabe<SichtbareZeilen> sichtbareZeilen(PdfPagePtr seite) { return aufSeiteMitDokument(std::move(seite), lesen); }

}  // namespace ostrel

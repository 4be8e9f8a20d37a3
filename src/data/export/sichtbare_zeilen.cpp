// Lines of text for other programs: those of the page itself, and those of the forms that it shows. Letterheads and
// whole pages stand in such forms.
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <span>
#include <tuple>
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

// Where two words of a line meet, in the page turned by `viertel`.
struct Fuge {
  int viertel = 0, zeile = 0;
  double ende = 0, anfang = 0, groesse = 0;
  bool leerzeichen = false;  // is all that stands between them
  bool getrennt = false;     // the file writes them one by one, and the first one is no list mark

  double weite() const { return anfang - ende; }
};

// Where the columns of tables begin and end, in the page turned by `viertel`.
struct Spalten {
  int viertel = 0;
  std::vector<double> anfaenge{}, enden{};
  std::vector<std::pair<double, double>> enge{};  // a column's end and the beginning of the next one, close together

  bool leer() const { return anfaenge.empty() && enden.empty() && enge.empty(); }
  bool beginntZwischen(double von, double bis) const { return einesZwischen(anfaenge, von, bis); }
  bool vielleichtZwischen(double von, double bis) const {
    return beginntZwischen(von, bis) || einesZwischen(enden, von, bis) ||
           std::ranges::any_of(enge, [&](const auto& e) { return e.second > von && e.second < bis; });
  }
  // The widest text of a column comes close to the next one.
  bool trennen(double ende, double anfang, double groesse, bool leerzeichen, bool neuesObjekt) const {
    if (anfang > ende + groesse && (beginntZwischen(anfang - NAHE, anfang + NAHE) ||
                                    (!leerzeichen && einesZwischen(enden, ende - NAHE, ende + NAHE))))
      return true;
    return neuesObjekt && std::ranges::any_of(enge, [&](const auto& e) {
             return ende < e.first + 1 && std::abs(e.second - anfang) < 1;
           });
  }

 private:
  static constexpr double NAHE = 1.5;
  static bool einesZwischen(const std::vector<double>& orte, double von, double bis) {
    const auto ort = std::ranges::lower_bound(orte, von);
    return ort != orte.end() && *ort <= bis;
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
  const std::vector<Fuge>& fugen() const { return _fugen; }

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
    const bool naechsteSpalte = !_zeile.text.empty() && c != ' ' && neu.viertel == _spalten.viertel &&
                                _spalten.trennen(_tinte, neu.von, g, _leerzeichen, objekt != _letztes);
    if (!_zeile.text.empty() && (neu.viertel != _zeile.viertel || neu.von > _zeile.bis + 1.5 * g || naechsteSpalte ||
                                 std::fabs(neu.grundlinie - _zeile.grundlinie) > g / 2))
      abschliessen();  // the next cell, or another line
    _geteilt |= naechsteSpalte;
    if (!_zeile.text.empty() && c != ' ' && neu.von > _tinte + 0.1 * g)
      _fugen.push_back({neu.viertel, _nummer, _tinte, neu.von, g, _leerzeichen, objekt != _letztes && _wort});
    if (_zeile.text.empty()) _zeile = neu;
    _zeile.text += zeichenUtf8(c);
    _zeile.von = std::min(_zeile.von, neu.von);
    _zeile.bis = std::max(_zeile.bis, neu.bis);
    _zeile.groesse = std::max(_zeile.groesse, neu.groesse);
    _leerzeichen = c == ' ' && FPDFText_IsGenerated(_text, i) != 1;
    if (c == ' ') return;
    _tinte = _zeile.bis;
    _letztes = objekt;
    _wort = u_isalnum(UChar32(c));
  }

  void abschliessen() {
    if (!getrimmt(_zeile.text).empty()) {
      _zeile.bis = _tinte;  // without blanks at its end
      _aus.push_back(std::move(_zeile));
    }
    _zeile = {};
    ++_nummer;
  }

 private:
  const Objekttexte& _texte;
  const FPDF_TEXTPAGE _text;
  const Spalten& _spalten;
  const bool _erkannte;  // invisible ones instead of visible ones
  Zeile _zeile{};
  bool _geteilt = false;
  double _tinte = 0;  // where its last letter ends that is no blank
  FPDF_PAGEOBJECT _letztes = nullptr;
  bool _wort = false;         // it is a letter or a digit
  bool _leerzeichen = false;  // followed it
  int _nummer = 0;
  std::vector<Fuge> _fugen;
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

// Those at which another one follows closely.
std::vector<double> mehrfache(std::vector<double> orte) {
  std::ranges::sort(orte);
  std::vector<double> aus;
  for (size_t i = 1; i < orte.size(); ++i)
    if (orte[i] - orte[i - 1] < 1) aus.push_back(orte[i]);
  return aus;
}

// Numbers stand at the right of their cells, and the texts of the next ones follow at once. In running text no words
// meet at the same place line by line.
std::vector<std::pair<double, double>> engeSpalten(std::vector<Fuge> fugen, int viertel) {
  constexpr size_t mindestens = 4;
  constexpr double gleich = 0.3;
  std::erase_if(fugen, [&](const Fuge& f) { return !f.getrennt || f.viertel != viertel; });
  std::ranges::sort(fugen, {}, &Fuge::anfang);
  std::vector<std::pair<double, double>> aus;
  for (auto von = fugen.begin(); von != fugen.end();) {
    auto bis = von + 1;
    while (bis != fugen.end() && bis->anfang - (bis - 1)->anfang < gleich) ++bis;
    std::sort(von, bis, [](const Fuge& a, const Fuge& b) { return a.ende < b.ende; });
    for (auto f = von; f != bis;) {
      const auto erste = f++;
      while (f != bis && f->ende - (f - 1)->ende < gleich) ++f;
      if (size_t(f - erste) >= mindestens) aus.emplace_back(erste->ende, erste->anfang);
    }
    von = bis;
  }
  return aus;
}

// A line of running text that was stretched to the width of its column.
bool gleichWeit(std::span<const Fuge> zeile) {
  const auto [enge, weite] = std::ranges::minmax(zeile, {}, &Fuge::weite);
  return weite.weite() - enge.weite() < 0.1 * weite.groesse;
}

// Where texts of at least two rows begin that stand beside another one. Tables tell more than that: where their texts
// end, and words that stand far from each other.
Spalten spaltenFinden(const std::vector<Zeile>& zeilen, const std::vector<Fuge>& fugen) {
  Spalten aus{.viertel = haeufigste(zeilen)};
  std::vector<std::tuple<long, double, double>> orte;
  for (const Zeile& z : zeilen)
    if (z.viertel == aus.viertel) orte.emplace_back(std::lround(z.grundlinie), z.von, z.bis);
  std::ranges::sort(orte);
  std::vector<double> anfaenge, enden;
  for (size_t i = 1; i < orte.size(); ++i)
    if (std::get<0>(orte[i]) == std::get<0>(orte[i - 1])) {
      anfaenge.push_back(std::get<1>(orte[i]));
      enden.push_back(std::get<2>(orte[i - 1]));
    }
  for (auto f = fugen.begin(); f != fugen.end();) {
    const auto bis = std::find_if(f, fugen.end(), [&](const Fuge& g) { return g.zeile != f->zeile; });
    const bool gesperrt = bis - f > 1 && gleichWeit({f, bis});
    for (; f != bis; ++f) {
      if (gesperrt || f->leerzeichen || f->viertel != aus.viertel || f->weite() < f->groesse) continue;
      anfaenge.push_back(f->anfang);
      enden.push_back(f->ende);
    }
  }
  aus.anfaenge = mehrfache(std::move(anfaenge));
  aus.enden = mehrfache(std::move(enden));
  aus.enge = engeSpalten(fugen, aus.viertel);
  // Where one gap of a line lies between columns, those that are as wide do, too: headings stand apart from their
  // column.
  std::vector<double> weitere;
  for (auto f = fugen.begin(); f != fugen.end();) {
    const auto bis = std::find_if(f, fugen.end(), [&](const Fuge& g) { return g.zeile != f->zeile; });
    const bool reihe = f->viertel == aus.viertel && std::any_of(f, bis, [&](const Fuge& g) {
                         return !g.leerzeichen && aus.trennen(g.ende, g.anfang, g.groesse, false, false);
                       });
    for (; f != bis; ++f)
      if (reihe && !f->leerzeichen && f->weite() > f->groesse) weitere.push_back(f->anfang);
  }
  aus.anfaenge.insert(aus.anfaenge.end(), weitere.begin(), weitere.end());
  std::ranges::sort(aus.anfaenge);
  return aus;
}

// Running text in one column needs no closer look.
bool stehenNebeneinander(const std::vector<Zeile>& zeilen) {
  std::unordered_set<long> grundlinien;
  return std::ranges::any_of(
      zeilen, [&](const Zeile& z) { return !grundlinien.insert(std::lround(z.grundlinie) * 8 + z.viertel).second; });
}

std::vector<Fuge> fugenLesen(const Objekttexte& texte, const Objekte& ohne) {
  const Spalten keine;
  Zeichenzeilen zeilen(texte, keine);
  for (int i = 0, n = std::max(0, FPDFText_CountChars(texte.seite())); i < n; ++i)
    if (!ohne.contains(FPDFText_GetTextObject(texte.seite(), i))) zeilen.zeichen(i);
  return zeilen.fugen();
}

// Whole lines that run over the beginning of a column may be several cells.
void teilen(std::vector<Zeile>& ganze, const Objekttexte& texte, const Spalten& spalten) {
  std::unordered_map<FPDF_PAGEOBJECT, size_t> zeilen;
  for (size_t i = 0; i < ganze.size(); ++i) {
    const Zeile& z = ganze[i];
    if (z.viertel == spalten.viertel && spalten.vielleichtZwischen(z.von + z.groesse, z.bis))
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

// Marks of footnotes and exponents stand above a gap of their line. `marke` goes into the text after as many letters as
// stand before it.
struct Marke {
  size_t marke, zeile;
  size_t buchstaben = 0;
  double davor = -1e9, danach = 1e9;  // where the letters beside it end and begin
};

std::vector<Marke> markenFinden(const std::vector<Zeile>& zeilen) {
  constexpr size_t laengste = 12;  // bytes
  std::vector<std::pair<double, size_t>> hoehen;
  for (size_t i = 0; i < zeilen.size(); ++i)
    if (!zeilen[i].objekte.empty()) hoehen.emplace_back(zeilen[i].grundlinie, i);
  std::ranges::sort(hoehen);
  std::vector<Marke> aus;
  for (size_t m = 0; m < zeilen.size(); ++m) {
    const Zeile& marke = zeilen[m];
    if (marke.text.size() > laengste || marke.viertel == SCHRAEG) continue;
    for (auto h = std::ranges::lower_bound(hoehen, std::pair(marke.grundlinie - 20, size_t(0)));
         h != hoehen.end() && h->first < marke.grundlinie; ++h) {
      const Zeile& zeile = zeilen[h->second];
      if (zeile.viertel != marke.viertel || marke.groesse > 0.85 * zeile.groesse || marke.von < zeile.von ||
          marke.bis > zeile.bis || marke.grundlinie - zeile.grundlinie > 0.6 * zeile.groesse)
        continue;
      aus.push_back({m, h->second});
      break;
    }
  }
  return aus;
}

void markenEinfuegen(std::vector<Zeile>& zeilen, const Objekttexte& texte) {
  FPDF_TEXTPAGE text = texte.seite();
  std::vector<Marke> marken = markenFinden(zeilen);
  if (marken.empty()) return;
  std::unordered_multimap<FPDF_PAGEOBJECT, Marke*> nachObjekt;
  for (Marke& m : marken)
    for (const FPDF_PAGEOBJECT o : zeilen[m.zeile].objekte) nachObjekt.emplace(o, &m);
  for (int i = 0, n = FPDFText_CountChars(text); i < n; ++i) {
    const auto [von, bis] = nachObjekt.equal_range(FPDFText_GetTextObject(text, i));
    FS_RECTF r;
    if (von == bis || texte.gelesen(i).value_or(' ') <= ' ' || !FPDFText_GetLooseCharBox(text, i, &r)) continue;
    for (auto m = von; m != bis; ++m) {
      Marke& marke = *m->second;
      const Zeile& klein = zeilen[marke.marke];
      const PdfRechteck kasten =
          aufrecht(klein.viertel).rahmen(PdfRechteck::ausPunkten({r.left, r.bottom}, {r.right, r.top}));
      if (kasten.links < klein.von) {
        ++marke.buchstaben;
        marke.davor = std::max(marke.davor, kasten.rechts);
      } else {
        marke.danach = std::min(marke.danach, kasten.links);
      }
    }
  }
  std::ranges::sort(marken, std::greater(), &Marke::buchstaben);  // those before keep their places
  for (const Marke& m : marken) {
    std::u32string ganz = zuUtf32(zeilen[m.zeile].text);
    size_t ort = 0;
    for (size_t offen = m.buchstaben; ort < ganz.size() && offen > 0; ++ort) offen -= ganz[ort] != U' ';
    const Zeile& klein = zeilen[m.marke];
    if (m.danach - klein.bis < klein.von - m.davor)  // it belongs to what follows: the number of a sentence
      ort = std::min(ganz.find_first_not_of(U' ', ort), ganz.size());
    ganz.insert(ort, zuUtf32(getrimmt(zeilen[m.marke].text)));
    zeilen[m.zeile].text = zuUtf8(ganz);
    zeilen[m.marke].text.clear();
  }
  std::erase_if(zeilen, [](const Zeile& z) { return z.text.empty(); });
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
  if (const Spalten spalten =
          stehenNebeneinander(zeilen) ? spaltenFinden(zeilen, fugenLesen(texte, versteckt)) : Spalten();
      !spalten.leer()) {
    zeilen.resize(ganze);
    teilen(zeilen, texte, spalten);
    std::ranges::move(uebrige(texte, fertig, spalten), std::back_inserter(zeilen));
  }
  markenEinfuegen(zeilen, texte);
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

// Lines of text for other programs: those of the page itself, and those of the forms that it shows. Letterheads and
// whole pages stand in such forms.
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <numbers>
#include <set>
#include <unordered_map>
#include <unordered_set>

#include "data/export/absaetze_lesen.h"
#include "data/export/excel_export.h"
#include "data/export/seiten_texte.h"
#include "data/export/seitentabellen.h"
#include "data/export/seitenworte.h"
#include "data/export/word_export.h"
#include "data/modell/text/schreibzeile.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/seitenaufbau.h"
#include "data/seiteninhalt/text/verdeckt.h"
#include "data/seiteninhalt/text/versteckte_texte.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "engine/dateitabellen.h"
#include "engine/tabellenraster.h"
#include "engine/tabellenreihen.h"
#include "engine/textlesung.h"
#include "grund/betrag.h"
#include "grund/lesetext.h"
#include "grund/text.h"

namespace ostrel {
namespace {

constexpr int SCHRAEG = 4;  // runs in none of the four directions

struct Zeile {
  FPDF_PAGEOBJECT erstes = nullptr;
  std::vector<FPDF_PAGEOBJECT> objekte{};  // of a whole line
  int viertel = 0;
  std::string text{};
  double von = 0, bis = 0, grundlinie = 0, groesse = 0;  // in the page turned by `viertel`
  double neigung = 0;                                    // how far it rises for each point to the right
  PdfPunkt anfang{};                                     // on the page as it is
  std::vector<std::pair<double, size_t>> buchstaben{};   // of a line put together by letters: where they are in `text`

  // Letters reach differently far up and down: lines of one font are equally high.
  PdfRechteck kasten() const { return {von, grundlinie - 0.2 * groesse, bis, grundlinie + 0.8 * groesse}; }
};

using Objekte = std::unordered_set<FPDF_PAGEOBJECT>;

// Such lines are only told rightly as a whole.
bool hatVonRechts(const std::string& text) { return std::ranges::any_of(zuUtf32(text), buchstabeVonRechts); }

bool gehoertZu(const Objekte& objekte, const Seitenaufbau::Zeile& zeile) {
  return std::ranges::any_of(zeile.stuecke, [&](const Textstueck& s) { return objekte.contains(s.objekt); });
}

// Marks of footnotes and other raised or lowered signs that stand between the words of a line, by this line.
std::map<int, Textstuecke> zwischenzeichen(const std::vector<Seitenaufbau::Zeile>& zeilen, const Objekte& inZellen) {
  std::map<int, Textstuecke> aus;
  for (const Seitenaufbau::Zeile& z : zeilen) {
    if (z.traeger < 0 || gehoertZu(inZellen, z) || gehoertZu(inZellen, zeilen[size_t(z.traeger)])) continue;
    const Seitenaufbau::Zeile& zeile = zeilen[size_t(z.traeger)];
    const double x = kasten(z.stuecke).mitte().x;
    const bool imWort = std::ranges::any_of(
        zeile.stuecke, [x](const Textstueck& s) { return s.kasten.links < x && x < s.kasten.rechts; });
    if (zeile.traeger >= 0 || zeile.luecken || zeile.stuecke.front().senkrecht() || imWort) continue;
    Textstuecke& hier = aus[z.traeger];
    hier.insert(hier.end(), z.stuecke.begin(), z.stuecke.end());
  }
  return aus;
}

// A line cut where a word in another size stands beside an amount: as a part of its cell it would make a text of it,
// and sums would lack it. Units belong to it, and the marks of footnotes touch it.
std::vector<Textstuecke> nebenBetraegen(const Textstuecke& stuecke, const Objekttexte& texte) {
  constexpr double ANDERS = 1.15, LUECKE = 0.2;  // font sizes
  std::vector<Textstuecke> aus{{stuecke.front()}};
  const auto betrag = [&](const Textstuecke& teil) { return betragLesen(getrimmt(texte.zeile(teil))).has_value(); };
  for (size_t i = 1; i < stuecke.size(); ++i) {
    const Textstueck &davor = stuecke[i - 1], &hier = stuecke[i];
    const double gross = std::max(davor.groesse, hier.groesse), klein = std::min(davor.groesse, hier.groesse);
    if (davor.richtung == 0 && gross > ANDERS * klein && hier.kasten.links - davor.kasten.rechts > LUECKE * gross &&
        betrag({davor}) != betrag({hier}) && !betrag({davor, hier}))
      aus.emplace_back();
    aus.back().push_back(hier);
  }
  return aus;
}

Zeile zeileAus(const Textstuecke& stuecke, std::string text) {
  constexpr int rechter = 360;  // quarters of a degree
  const Textstueck& erstes = stuecke.front();
  Zeile z{.erstes = erstes.objekt,
          .viertel = erstes.richtung % rechter ? SCHRAEG : erstes.richtung / rechter & 3,
          .text = std::move(text),
          .grundlinie = erstes.lage.f,
          .anfang = erstes.matrix.punkt(0, 0)};
  PdfRechteck r = kasten(stuecke);
  for (const Textstueck& s : stuecke) {
    z.groesse = std::max(z.groesse, s.groesse);
    z.objekte.push_back(s.objekt);
  }
  if (!(z.groesse > 0)) z.groesse = r.hoehe();
  if (erstes.senkrecht()) {  // signs below one another: their columns follow from right to left
    z.viertel = 3;
    r = aufrecht(3).rahmen(r);
    z.grundlinie = r.unten;
  }
  z.von = r.links;
  z.bis = r.rechts;
  return z;
}

// The lines that whole text objects form; these are noted in `fertig`. Some objects hold a row of a table. Those in the
// cells of the file's own tables count there.
std::vector<Zeile> ganzeZeilen(const Seitenaufbau& aufbau, const Objekttexte& texte, const Objekte& inZellen,
                               Objekte& fertig) {
  std::vector<Zeile> aus;
  const std::map<int, Textstuecke> zeichen = zwischenzeichen(aufbau.zeilen(), inZellen);
  for (const auto& [zeile, stuecke] : zeichen)
    for (const Textstueck& s : stuecke) fertig.insert(s.objekt);
  for (const Seitenaufbau::Zeile& zeile : aufbau.zeilen()) {
    const Textstuecke& stuecke = zeile.stuecke;
    if (gehoertZu(inZellen, zeile)) continue;
    if (zeile.traeger >= 0 && fertig.contains(stuecke.front().objekt)) continue;
    if (!stuecke.front().senkrecht() && zeile.luecken && !hatVonRechts(zeile.text)) continue;
    for (const Textstueck& s : stuecke) fertig.insert(s.objekt);
    if (const auto ort = zeichen.find(int(&zeile - aufbau.zeilen().data())); ort != zeichen.end()) {
      Textstuecke alle = stuecke;
      alle.insert(alle.end(), ort->second.begin(), ort->second.end());
      std::ranges::stable_sort(alle, {}, [](const Textstueck& s) { return s.kasten.links; });
      aus.push_back(zeileAus(stuecke, texte.zeile(alle)));
      for (const Textstueck& s : ort->second) aus.back().objekte.push_back(s.objekt);
      continue;
    }
    const std::vector<Textstuecke> teile = nebenBetraegen(stuecke, texte);
    for (const Textstuecke& teil : teile)
      aus.push_back(zeileAus(teil, teile.size() > 1 ? texte.zeile(teil) : zeile.text));
  }
  return aus;
}

// Lines put together letter by letter.
class Zeichenzeilen {
 public:
  Zeichenzeilen(const Objekttexte& texte, bool erkannte) : _texte(texte), _text(texte.seite()), _erkannte(erkannte) {}

  std::vector<Zeile> fertig() {
    abschliessen();
    for (Zeile& z : _aus) kaestchenEinordnen(z);
    std::erase_if(_aus, [](const Zeile& z) { return z.text.empty(); });
    return std::move(_aus);
  }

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
    if (c == 0 || unsichtbarerText(objekt) != _erkannte) return;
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
    if (neu.viertel != SCHRAEG) neu.neigung = std::tan((viertel - gerade) * std::numbers::pi / 2);
    if (!std::isfinite(neu.von + neu.bis + neu.grundlinie + neu.groesse)) return;  // sorting needs numbers
    const double g = std::max({neu.groesse, _zeile.groesse, 1.0});
    const double luecke = std::max(neu.von - _zeile.bis, _zeile.von - neu.bis);  // bold cells may come after their row
    const double hoeher = neu.grundlinie - _zeile.grundlinie - _zeile.neigung * (neu.von - _zeile.von);
    if (!_zeile.text.empty() && (neu.viertel != _zeile.viertel || luecke > 1.5 * g || std::fabs(hoeher) > g / 2))
      abschliessen();  // another cell, or another line
    if (_zeile.text.empty()) _zeile = neu;
    // Some programs write each word of a scan level, and the next one a little higher.
    if (const double weit = neu.von - _zeile.von; _erkannte && weit > 3 * g && neu.viertel != SCHRAEG)
      _zeile.neigung = (neu.grundlinie - _zeile.grundlinie) / weit;
    _zeile.buchstaben.emplace_back(neu.von, _zeile.text.size());
    _zeile.text += zeichenUtf8(c);
    _zeile.von = std::min(_zeile.von, neu.von);
    _zeile.bis = std::max(_zeile.bis, neu.bis);
    _zeile.groesse = std::max(_zeile.groesse, neu.groesse);
    if (c != ' ') _tinte = _zeile.bis;
  }

  void abschliessen() {
    if (!getrimmt(_zeile.text).empty()) {
      _zeile.bis = _tinte;  // without blanks at its end
      _aus.push_back(std::move(_zeile));
    }
    _zeile = {};
  }

 private:
  // Office programs write boxes to tick behind all words, as their signs have another font: each belongs before its
  // word, or nobody could tell which answer is ticked.
  void kaestchenEinordnen(Zeile& kasten) {
    constexpr double BLANK = 0.6;  // font sizes
    const std::u32string zeichen = zuUtf32(getrimmt(kasten.text));
    if (zeichen.size() != 1 || !istKaestchen(zeichen[0])) return;
    const double mitte = (kasten.von + kasten.bis) / 2;
    for (Zeile& z : _aus) {
      const double nah = BLANK * z.groesse;
      if (&z == &kasten || z.text.empty() || z.viertel != kasten.viertel ||
          std::fabs(z.grundlinie - kasten.grundlinie) > nah / 2 || mitte > z.bis || z.von - kasten.bis > nah)
        continue;
      const auto danach = std::ranges::find_if(z.buchstaben, [&](const auto& b) { return b.first > mitte; });
      if (danach == z.buchstaben.end()) continue;
      const size_t ort = danach->second;
      const std::string dazu = (ort > 0 && z.text[ort - 1] != ' ' ? " " : "") + zeichenUtf8(zeichen[0]) + " ";
      for (auto b = danach; b != z.buchstaben.end(); ++b) b->second += dazu.size();
      z.text.insert(ort, dazu);
      z.von = std::min(z.von, kasten.von);
      kasten.text.clear();
      return;
    }
  }

  const Objekttexte& _texte;
  const FPDF_TEXTPAGE _text;
  const bool _erkannte;  // invisible ones instead of visible ones
  Zeile _zeile{};
  double _tinte = 0;  // where its last letter ends that is no blank
  std::vector<Zeile> _aus;
};

std::vector<Zeile> uebrige(const Objekttexte& texte, const Objekte& ohne, bool erkannte = false) {
  Zeichenzeilen zeilen(texte, erkannte);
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

// That of most recognised text. Single words are level, however the page lies.
double neigungDesScans(const std::vector<Zeile>& erkannte, int viertel) {
  constexpr double KEINE = 0.001;
  std::vector<double> alle;  // of each letter
  size_t waagrecht = 0;
  for (const Zeile& z : erkannte) {
    if (z.viertel != viertel || getrimmt(z.text).find(' ') == std::string::npos) continue;
    if (std::fabs(z.neigung) > KEINE)
      alle.insert(alle.end(), z.text.size(), z.neigung);
    else
      waagrecht += z.text.size();
  }
  if (2 * alle.size() < waagrecht || alle.empty()) return 0;
  const auto mitte = alle.begin() + std::ptrdiff_t(alle.size() / 2);
  std::ranges::nth_element(alle, mitte);
  return *mitte;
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

// Marks of footnotes and exponents stand above a gap of their line, and crosses on a box that is printed there. `marke`
// goes into the text after as many letters as stand before it.
struct Marke {
  size_t marke, zeile;
  size_t buchstaben = 0;
  double davor = -1e9, danach = 1e9;  // where the letters beside it end and begin
};

std::vector<Marke> markenFinden(const std::vector<Zeile>& zeilen) {
  constexpr size_t laengste = 12;  // bytes
  int vergleiche = 10'000'000;
  std::vector<std::pair<double, size_t>> hoehen;
  for (size_t i = 0; i < zeilen.size(); ++i)
    if (!zeilen[i].objekte.empty()) hoehen.emplace_back(zeilen[i].grundlinie, i);
  std::ranges::sort(hoehen);
  std::vector<Marke> aus;
  for (size_t m = 0; m < zeilen.size(); ++m) {
    const Zeile& marke = zeilen[m];
    if (marke.text.size() > laengste || marke.viertel == SCHRAEG) continue;
    const bool kreuz = istKreuz(zuUtf16(getrimmt(marke.text)));
    const auto in = [&](const Zeile& zeile) {
      const double hoeher = marke.grundlinie - zeile.grundlinie, mitte = (marke.von + marke.bis) / 2;
      if (zeile.viertel != marke.viertel || &zeile == &marke) return false;
      if (kreuz && std::fabs(hoeher) < 0.5 * zeile.groesse) return zeile.von < mitte && mitte < zeile.bis;
      return hoeher > 0 && hoeher <= 0.6 * zeile.groesse && marke.groesse <= 0.85 * zeile.groesse &&
             marke.von >= zeile.von && marke.bis <= zeile.bis;
    };
    constexpr double NAH = 20;
    for (auto h = std::ranges::lower_bound(hoehen, std::pair(marke.grundlinie - NAH, size_t(0)));
         h != hoehen.end() && h->first < marke.grundlinie + (kreuz ? NAH : 0) && --vergleiche > 0; ++h) {
      if (!in(zeilen[h->second])) continue;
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

// How much of the page pictures cover. Scanners cut pages into strips and layers: it is their union that counts.
double bildanteil(FPDF_PAGE seite) {
  constexpr int felder = 20;
  std::vector<PdfRechteck> bilder;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) bilderSammeln(FPDFPage_GetObject(seite, i), {}, bilder);
  FS_RECTF r;
  if (bilder.empty() || !FPDF_GetPageBoundingBox(seite, &r)) return 0;
  int bedeckt = 0;
  for (int y = 0; y < felder; ++y)
    for (int x = 0; x < felder; ++x) {
      const PdfPunkt p{r.left + (x + 0.5) * (r.right - r.left) / felder,
                       r.bottom + (y + 0.5) * (r.top - r.bottom) / felder};
      bedeckt += std::ranges::any_of(bilder, [&](const PdfRechteck& b) { return b.enthaelt(p); });
    }
  return double(bedeckt) / (felder * felder);
}

Bilddeckung gedeckt(FPDF_PAGE seite) {
  const double anteil = bildanteil(seite);
  return {.scan = anteil > 0.7, .bilder = anteil > 0.04};
}

// All letters and digits, whatever their order.
std::u32string buchstaben(const std::string& text) {
  std::u32string aus = zuUtf32(text);
  std::erase_if(aus, [](char32_t c) { return !u_isalnum(UChar32(c)); });
  std::ranges::sort(aus);
  return aus;
}

// Whether letters that stand apart were taken for words: "Kathar i na Br e ite n".
bool zerrissen(const std::string& text) {
  constexpr size_t WENIGSTE = 5, KURZ = 3;
  size_t worte = 0, buchstaben = 0;
  for (const std::string& wort : woerter(text)) {
    const std::u32string zeichen = zuUtf32(wort);
    if (!std::ranges::all_of(zeichen, [](char32_t c) { return u_isalpha(UChar32(c)); })) return false;
    ++worte;
    buchstaben += zeichen.size();
  }
  return worte >= WENIGSTE && buchstaben < KURZ * worte;
}

// The same of short headings, which the page reads as one or two words: "WAH LVOR SCH LAGE".
bool zerrissen(const std::string& text, const std::string& gelesen) {
  constexpr size_t WENIGSTE = 3;
  const size_t worte = woerter(text).size();
  return worte >= WENIGSTE && 2 * woerter(gelesen).size() <= worte &&
         std::ranges::none_of(text, [](char c) { return c >= '0' && c <= '9'; }) &&
         ersetzt(text, " ", "") == ersetzt(gelesen, " ", "");
}

// PDFium leaves out the second of two equal letters where it takes it for a shadow: "Wite" in letters of banks.
bool fehltZweiter(const std::string& text, const std::string& gelesen) {
  const auto buchstaben = [](const std::string& t) {
    std::u32string aus = zuUtf32(t);
    std::erase_if(aus, [](char32_t c) { return !u_isalnum(UChar32(c)); });
    return aus;
  };
  const auto einfach = [](std::u32string t) {
    t.erase(std::ranges::unique(t).begin(), t.end());
    return t;
  };
  const std::u32string hier = buchstaben(text), dort = buchstaben(gelesen);
  return hier.size() < dort.size() && einfach(hier) == einfach(dort);
}

// Whether these letters follow one another there; others may stand between them.
bool hatBuchstaben(const std::string& text, std::string_view buchstaben) {
  for (const char c : text)
    if (!buchstaben.empty() && c == buchstaben.front()) buchstaben.remove_prefix(1);
  return buchstaben.empty();
}

// What was typed on the line of a form is a line of its own that lies on this one.
bool vonAnderer(const std::vector<Zeile>& zeilen, const Zeile& z, const std::string& buchstaben, PdfPunkt ort) {
  return std::ranges::any_of(zeilen, [&](const Zeile& a) {
    return a.erstes != z.erstes && a.viertel == z.viertel && a.kasten().enthaelt(aufrecht(z.viertel).punkt(ort)) &&
           hatBuchstaben(a.text, buchstaben) && (!hatBuchstaben(z.text, buchstaben) || a.bis - a.von < z.bis - z.von);
  });
}

// The page's own reading, by place.
class Lesung {
 public:
  explicit Lesung(const PdfPageRawText& roh) : _roh(roh) {
    const std::u16string& t = roh.fullText;
    for (size_t von = 0, bis = 0; von < t.size(); von = bis + 1) {
      bis = std::min(t.find_first_of(u"\r\n", von), t.size());
      std::vector<PdfPunkt> mitten;
      for (size_t i = von; i < bis; ++i)
        if (hatOrt(i)) mitten.push_back(roh.charRects[i].mitte());
      if (!mitten.empty()) _zeilen.push_back({von, bis, PdfRechteck::ausPunkten(mitten)});
    }
  }

  // What stands where this line does, without what belongs to others of `alle`.
  std::string bei(const std::vector<Zeile>& alle, const Zeile& z) const {
    const PdfRechteck kasten = aufrecht(z.viertel).umkehrung().value_or(PdfMatrix()).rahmen(z.kasten());
    std::u16string text;
    size_t wort = 0;  // where the last one begins
    PdfPunkt ort;
    const auto wortende = [&] {
      if (wort < text.size() && vonAnderer(alle, z, zuUtf8(text.substr(wort)), ort)) text.resize(wort);
      wort = text.size();
    };
    for (const Lesezeile& zeile : _zeilen) {
      if (!zeile.mitten.schneidet(kasten)) continue;
      bool darin = false;
      for (size_t i = zeile.von; i < zeile.bis; ++i) {
        if (hatOrt(i)) darin = kasten.enthaelt(_roh.charRects[i].mitte());
        const bool leer = _roh.fullText[i] == u' ';
        if (leer) wortende();
        if (!darin) continue;
        if (wort == text.size()) ort = _roh.charRects[i].mitte();
        text += _roh.fullText[i];
        if (leer) wort = text.size();
      }
      wortende();
    }
    return zuUtf8(text);
  }

 private:
  struct Lesezeile {
    size_t von = 0, bis = 0;
    PdfRechteck mitten{};  // around the middles of its letters
  };

  bool hatOrt(size_t i) const { return _roh.charRects[i].breite() > 0 && _roh.charRects[i].hoehe() > 0; }

  const PdfPageRawText& _roh;
  std::vector<Lesezeile> _zeilen{};
};

// A line as its cells and what stands between them, each with its own letters: on ruled lines others may lie, too.
// Nothing when the page does not have the letters like that.
std::vector<Zeile> zerteilt(const PdfPageRawText& roh, const Zeile& z,
                            const std::vector<std::pair<double, double>>& luecken) {
  std::vector<double> schnitte;
  for (const auto& [ende, anfang] : luecken)
    for (const double x : {ende, anfang}) schnitte.push_back(schnitte.empty() ? x : std::max(x, schnitte.back()));
  std::vector<Zeile> aus(schnitte.size() + 1, z);
  for (size_t i = 0; i < aus.size(); ++i) {
    aus[i].text.clear();
    if (i > 0) aus[i].von = schnitte[i - 1];
    if (i < schnitte.size()) aus[i].bis = schnitte[i];
  }
  const PdfMatrix matrix = aufrecht(z.viertel);
  std::vector<std::pair<double, char16_t>> hier;
  for (size_t i = 0; i < roh.fullText.size(); ++i) {
    const PdfPunkt mitte = matrix.punkt(roh.charRects[i].mitte());
    if (!roh.charRects[i].leer() && z.kasten().enthaelt(mitte)) hier.emplace_back(mitte.x, roh.fullText[i]);
  }
  std::ranges::sort(hier);
  double ort = z.von;
  std::vector<std::u16string> texte(aus.size());  // some signs have two parts
  for (const char16_t c : zuUtf16(z.text)) {
    if (c != u' ') {
      const auto da = std::ranges::find_if(  // a tick may begin before the end of its box
          hier, [&](const auto& h) { return h.second == c && h.first > ort - z.groesse; });
      if (da == hier.end()) return {};
      ort = da->first;
      hier.erase(da);
    }
    texte[size_t(std::ranges::upper_bound(schnitte, ort) - schnitte.begin())] += c;
  }
  for (size_t i = 0; i < aus.size(); ++i) aus[i].text = zuUtf8(texte[i]);
  return aus;
}

// Headings of narrow columns are turned, and begin or end at different heights: they are one row, that of the headings
// which are not.
void gedrehteUeberschriften(std::vector<TextZeile>& zeilen, const std::vector<PdfRechteck>& ganze,
                            const std::vector<TextZeile>& gerade) {
  constexpr size_t WENIGSTE = 3;
  constexpr double FLACH = 0.99;  // slanted ones have a square, but for rounding
  std::vector<bool> fertig(zeilen.size(), false);
  for (size_t i = 0; i < zeilen.size(); ++i) {
    if (fertig[i]) continue;
    std::vector<size_t> neben;
    double unten = ganze[i].unten, oben = ganze[i].oben;  // beside all of them
    for (size_t k = i; k < zeilen.size(); ++k) {
      const PdfRechteck &a = ganze[i], &b = ganze[k];
      const double gemeinsam = std::min(a.oben, b.oben) - std::max(a.unten, b.unten);
      if (fertig[k] || b.hoehe() < FLACH * b.breite() || gemeinsam < std::min(a.hoehe(), b.hoehe()) / 2) continue;
      neben.push_back(k);
      unten = std::max(unten, b.unten);
      oben = std::min(oben, b.oben);
    }
    if (neben.size() < WENIGSTE || unten >= oben) continue;  // a note along the edge is beside several tables
    PdfRechteck reihe = zeilen[i].rechteck.verschoben(0, unten - zeilen[i].rechteck.unten);
    const TextZeile* tiefste = nullptr;
    for (const TextZeile& z : gerade)
      if (const double y = z.rechteck.mitte().y; y > unten && y < oben)
        if (!tiefste || y < tiefste->rechteck.mitte().y) tiefste = &z;
    if (tiefste) reihe = tiefste->rechteck;
    for (const size_t k : neben) {
      zeilen[k].rechteck.unten = reihe.unten;
      zeilen[k].rechteck.oben = reihe.oben;
      fertig[k] = true;
    }
  }
}

// The mark of a footnote stands behind the end of an amount.
std::string mitFussnote(const Lesung& lesung, const std::vector<Zeile>& zeilen, Zeile z, std::string text) {
  constexpr double BREIT = 0.8;  // font sizes
  if (text.empty() || text.back() < '0' || text.back() > '9') return text;
  z.bis += BREIT * z.groesse;
  std::string ganz = getrimmt(lesung.bei(zeilen, z));
  const std::u16string zeichen = zuUtf16(ganz);
  const auto ende = std::ranges::find_if(zeichen.rbegin(), zeichen.rend(), std::not_fn(istHochgestellt)).base();
  return ende != zeichen.end() && zuUtf8(std::u16string(zeichen.begin(), ende)) == text ? ganz : text;
}

// Printed once more, the boxes of a line stand behind its words: "yes no [x] [ ]".
bool nurAndereFolge(const std::string& a, const std::string& b) {
  std::u32string eins = zuUtf32(ersetzt(a, " ", "")), zwei = zuUtf32(ersetzt(b, " ", ""));
  if (eins == zwei) return false;
  std::ranges::sort(eins);
  std::ranges::sort(zwei);
  return eins == zwei;
}

// Lines in which two directions meet, spaced ones, those that lack letters or have raised digits are told by the page's
// own reading.
void wieDieSeiteLesen(std::vector<Zeile>& zeilen, const PdfPageRawText& roh) {
  constexpr size_t meiste = 200'000'000;  // comparisons; no page that people read needs as many
  if (zeilen.size() * roh.fullText.size() > meiste) return;
  const Lesung lesung(roh);
  for (Zeile& z : zeilen) {
    if (z.viertel == SCHRAEG) continue;
    std::string text = mitFussnote(lesung, zeilen, z, getrimmt(lesung.bei(zeilen, z)));
    const bool anders = (z.viertel == 0 && hatVonRechts(z.text)) || zerrissen(z.text) || zerrissen(z.text, text) ||
                        fehltZweiter(z.text, text) || std::ranges::any_of(zuUtf16(text), istHochgestellt) ||
                        (std::ranges::any_of(zuUtf16(z.text), istKaestchen) && nurAndereFolge(z.text, text));
    if (anders && !text.empty()) z.text = std::move(text);
  }
  // Vowel points that the file draws apart are told with their letters.
  std::erase_if(zeilen, [](const Zeile& z) {
    return std::ranges::all_of(zuUtf32(getrimmt(z.text)), [](char32_t c) { return c >= 0x591 && c < 0x5C8; });
  });
}

// All digits have the same room, but the ink of a "1" ends early: amounts are flush by their room.
class Buchstabenplaetze {
 public:
  explicit Buchstabenplaetze(FPDF_TEXTPAGE seite) {
    for (int i = 0, n = FPDFText_CountChars(seite); i < n; ++i) {
      double links = 0, rechts = 0, unten = 0, oben = 0;
      FS_RECTF r;
      if (!FPDFText_GetCharBox(seite, i, &links, &rechts, &unten, &oben) || !(rechts > links) ||
          !FPDFText_GetLooseCharBox(seite, i, &r))
        continue;
      const Platz platz{{links, unten, rechts, oben}, PdfRechteck::ausPunkten({r.left, r.bottom}, {r.right, r.top})};
      _streifen[streifen(platz.tinte.mitte().y)].push_back(platz);
    }
  }

  PdfRechteck um(const PdfRechteck& tinte) const {
    const PdfPunkt p = tinte.mitte();
    for (const long hier : {streifen(p.y), streifen(p.y) - 1, streifen(p.y) + 1})
      if (const auto s = _streifen.find(hier); s != _streifen.end())
        for (const Platz& platz : s->second)
          if (platz.tinte.enthaelt(p)) return gesehen(platz, tinte);
    return tinte;
  }

 private:
  struct Platz {
    PdfRechteck tinte, ganz;
  };
  // A letter that the edge of its cell cuts off ends there.
  static PdfRechteck gesehen(const Platz& platz, const PdfRechteck& tinte) {
    constexpr double GLEICH = 0.5;  // points
    PdfRechteck aus = platz.ganz;
    if (tinte.links > platz.tinte.links + GLEICH) aus.links = tinte.links;
    if (tinte.unten > platz.tinte.unten + GLEICH) aus.unten = tinte.unten;
    if (tinte.rechts < platz.tinte.rechts - GLEICH) aus.rechts = tinte.rechts;
    if (tinte.oben < platz.tinte.oben - GLEICH) aus.oben = tinte.oben;
    return aus;
  }
  static long streifen(double y) {
    constexpr double HOCH = 10, WEITESTE = 1e6;  // points
    return std::lround(std::clamp(y, -WEITESTE, WEITESTE) / HOCH);
  }
  std::unordered_map<long, std::vector<Platz>> _streifen{};  // across the page
};

// The cells of the page's tables, and where they meet.
class Tabellen {
 public:
  Tabellen(const PdfPageRawText& roh, FPDF_TEXTPAGE seite)
      : _roh(roh), _text(seitentextAufbauen(tabellenOrdnen(roh).value_or(roh), 1)), _zellen(tabellenzellen(*_text)) {
    constexpr size_t MEISTE = 200'000'000;  // comparisons; no table that people read needs as many
    if (_zellen.empty() || _zellen.size() * roh.fullText.size() > MEISTE) return;
    const Buchstabenplaetze plaetze(seite);
    const auto grenze = [&](size_t davor, size_t danach) {
      const PdfRechteck &a = _text->tinte[davor], &b = _text->tinte[danach];
      const auto wert = [&](size_t k) { return !u_isalpha(_text->fullText[k]); };
      const auto buchstabe = [&](size_t k) { return zuUtf8(_text->fullText.substr(k, 1)); };
      _grenzen.push_back({(a.mitte() + b.mitte()) * 0.5, plaetze.um(a), plaetze.um(b), wert(davor), wert(danach),
                          buchstabe(davor), buchstabe(danach)});
    };
    for (const Tabellenzelle& z : _zellen) {
      if (_text->fullText[z.ort] == u' ')
        grenze(z.ort - 1, z.ort + 1);
      else if (const Tabellenzelle* davor = links(z))
        grenze(letzterBuchstabe(*davor), z.ort);
    }
  }

  void trennen(std::vector<Zeile>& zeilen) const {
    const Lesung lesung(_roh);
    std::vector<Zeile> aus;
    for (const Zeile& z : zeilen) {
      constexpr double BERUEHRT = 1;                   // points
      std::vector<std::pair<double, double>> luecken;  // where the cells beside them end and begin
      if (z.viertel != SCHRAEG && !hatVonRechts(z.text))
        for (const Grenze& g : _grenzen) {
          if (!z.kasten().enthaelt(aufrecht(z.viertel).punkt(g.mitte))) continue;
          const auto luecke = g.in(z.viertel);
          if (z.von < luecke.first && luecke.first < luecke.second + BERUEHRT && luecke.second < z.bis &&
              !vonAnderer(zeilen, z, g.letzter, g.davor.mitte()) && !vonAnderer(zeilen, z, g.erster, g.danach.mitte()))
            luecken.push_back(luecke);
        }
      std::ranges::sort(luecken);
      if (luecken.empty()) {
        aus.push_back(z);
        continue;
      }
      if (std::vector<Zeile> teile = zerteilt(_roh, z, luecken); !teile.empty()) {
        std::ranges::move(teile, std::back_inserter(aus));
        continue;
      }
      const auto zelle = [&](double von, double bis) {
        Zeile teil = z;
        teil.von = von;
        teil.bis = bis;
        teil.text = lesung.bei(zeilen, teil);
        return teil;
      };
      double von = z.von;
      for (const auto& [ende, anfang] : luecken) {
        aus.push_back(zelle(von, ende));
        // The cross before an answer may be a line of its own for those who read the cells.
        Zeile darin = zelle(ende, anfang);
        darin.text = getrimmt(darin.text);
        if (z.text.find(darin.text) != std::string::npos) aus.push_back(std::move(darin));
        von = anfang;
      }
      aus.push_back(zelle(von, z.bis));
    }
    std::erase_if(aus, [](const Zeile& z) { return getrimmt(z.text).empty(); });
    zeilen = std::move(aus);
    zellenVerbinden(zeilen);
    reihenVerbinden(zeilen);
    koepfeRuecken(zeilen);  // later no line would be found by its letters
    worteStrecken(zeilen);
  }

  // Where rows of numbers stand below one another: what two of their cells say is not one sentence.
  std::vector<PdfRechteck> zahlentabellen(int viertel) const {
    constexpr size_t GENUG = 3;  // rows, columns, and numbers below one another
    struct Gezaehlt {
      std::map<long, size_t> reihen{};                        // their cells
      std::map<size_t, std::pair<size_t, size_t>> spalten{};  // how many numbers, and texts
      PdfRechteck ort{};
    };
    std::map<size_t, Gezaehlt> tabellen;
    for (const Tabellenzelle& z : _zellen) {
      const auto [t, neu] = tabellen.try_emplace(z.tabelle);
      const size_t von = ersterBuchstabe(z), bis = letzterBuchstabe(z) + 1;
      if (von >= bis) continue;
      const std::string text = zuUtf8(std::u16string_view(_text->fullText).substr(von, bis - von));
      ++t->second.reihen[z.reihe > 0 ? -long(z.reihe) : std::lround(z.hoehe)];
      auto& [zahlen, texte] = t->second.spalten[z.spalte];
      const bool zahl = betragLesen(text) || betragLesen(text.substr(0, text.rfind(' ')));  // with its unit
      ++(zahl ? zahlen : texte);
      for (size_t i = von; i < bis; ++i)
        if (!_text->tinte[i].leer())
          t->second.ort = t->second.ort.leer() ? _text->tinte[i] : t->second.ort.vereint(_text->tinte[i]);
    }
    std::vector<PdfRechteck> aus;
    for (const auto& [_, t] : tabellen) {
      const auto volle = std::ranges::count_if(t.reihen, [](const auto& r) { return r.second > 1; });
      const auto zahlenspalte = [](const auto& s) {
        return s.second.first >= GENUG && s.second.first > 2 * s.second.second;
      };
      if (t.spalten.size() >= GENUG && size_t(volle) >= GENUG && 2 * size_t(volle) > t.reihen.size() &&
          std::ranges::any_of(t.spalten, zahlenspalte))
        aus.push_back(aufrecht(viertel).rahmen(t.ort).erweitert(1));
    }
    return aus;
  }

  // Columns of running text have no amounts behind their gap row by row, and on both sides of it again and again.
  void keineTextspalten(std::vector<Satzspiegel>& spiegel, int viertel) const {
    constexpr size_t REIHEN = 3;
    std::erase_if(spiegel, [&](const Satzspiegel& s) {
      size_t werte = 0, beiderseits = 0, alle = 0;
      for (const Grenze& g : _grenzen) {
        const auto [ende, anfang] = g.in(viertel);
        const double y = aufrecht(viertel).punkt(g.mitte).y;
        if (ende > s.luecke || anfang < s.luecke || y < s.unten || y > s.oben) continue;
        ++alle;
        werte += g.wertDanach;
        beiderseits += g.wertDavor && g.wertDanach;
      }
      return beiderseits >= REIHEN && 2 * werte > alle;
    });
  }

 private:
  struct Grenze {
    PdfPunkt mitte;
    PdfRechteck davor, danach;  // the letters beside it
    bool wertDavor, wertDanach;
    std::string letzter, erster;  // these letters
    std::pair<double, double> in(int viertel) const {
      return {aufrecht(viertel).rahmen(davor).rechts, aufrecht(viertel).rahmen(danach).links};
    }
  };

  // The cell beside the first one of a line, where a row has several lines.
  const Tabellenzelle* links(const Tabellenzelle& zelle) const {
    constexpr double GLEICH = 3;  // points
    const Tabellenzelle* aus = nullptr;
    if (zelle.reihe == 0) return aus;
    for (const Tabellenzelle& z : _zellen)
      if (z.reihe == zelle.reihe && z.spalte < zelle.spalte && std::fabs(z.hoehe - zelle.hoehe) < GLEICH &&
          (!aus || z.spalte > aus->spalte))
        aus = &z;
    return aus;
  }

  size_t letzterBuchstabe(const Tabellenzelle& zelle) const {
    const size_t zeilenende = std::min(_text->fullText.find(u'\n', zelle.ort), _text->fullText.size());
    const size_t naechste = size_t(&zelle - _zellen.data()) + 1;
    return std::min(zeilenende, naechste < _zellen.size() ? _zellen[naechste].ort : zeilenende) - 1;
  }

  // Headings go where the cells are that they name.
  void koepfeRuecken(std::vector<Zeile>& zeilen) const {
    if (_grenzen.empty()) return;
    std::vector<std::pair<Zeile*, std::pair<double, double>>> koepfe;
    for (const Tabellenzelle& z : _zellen) {
      if (!z.darunter) continue;
      if (Zeile* kopf = inZelle(zeilen, z)) koepfe.emplace_back(kopf, *z.darunter);
    }
    // Where one would pass a word of its line, that is no line of heads.
    const auto neuerOrt = [&](const Zeile& z) {
      const auto kopf = std::ranges::find(koepfe, &z, [](const auto& k) -> const Zeile* { return k.first; });
      return kopf == koepfe.end() ? z.von : kopf->second.first;
    };
    const auto inEinerZeile = [](const Zeile& a, const Zeile& b) {
      return a.viertel == b.viertel && std::fabs(a.grundlinie - b.grundlinie) < 0.4 * a.groesse;
    };
    std::vector<const Zeile*> vertauschte;
    for (const auto& [kopf, ort] : koepfe)
      if (std::ranges::any_of(zeilen, [&](const Zeile& z) {
            return inEinerZeile(*kopf, z) && (z.von < kopf->von) != (neuerOrt(z) < ort.first);
          }))
        vertauschte.push_back(kopf);
    std::erase_if(koepfe, [&](const auto& k) {
      return std::ranges::any_of(vertauschte, [&](const Zeile* z) { return inEinerZeile(*k.first, *z); });
    });
    // In forms, what was filled in stands there beside its label, or would go there, too.
    const auto dort = [&](const Zeile& z) {
      Zeile aus = z;
      const auto kopf = std::ranges::find(koepfe, &z, [](const auto& k) -> const Zeile* { return k.first; });
      if (kopf != koepfe.end()) std::tie(aus.von, aus.bis) = kopf->second;
      return aus.kasten();
    };
    std::vector<const Zeile*> ohnePlatz;
    for (const auto& [kopf, ort] : koepfe)
      if (std::ranges::any_of(zeilen, [&](const Zeile& z) {
            return &z != kopf && z.viertel == kopf->viertel && dort(z).schneidet(dort(*kopf).erweitert(-1));
          }))
        ohnePlatz.push_back(kopf);
    std::erase_if(koepfe, [&](const auto& k) { return std::ranges::count(ohnePlatz, k.first) > 0; });
    for (auto& [kopf, ort] : koepfe) std::tie(kopf->von, kopf->bis) = ort;
  }

  // "1" and "234,50" are one amount where those who copy the cell get one. Where the file writes each word by itself,
  // all in a cell are one text.
  void zellenVerbinden(std::vector<Zeile>& zeilen) const {
    const bool wortweise = wortluecke(*_text) > 0;
    for (const Tabellenzelle& z : _zellen) {
      const size_t von = ersterBuchstabe(z), bis = letzterBuchstabe(z) + 1;
      const std::u16string_view text = std::u16string_view(_text->fullText).substr(von, bis - std::min(von, bis));
      if (text.find(u' ') == text.npos || !(wortweise || betragLesen(zuUtf8(text)))) continue;
      Zeile* anfang = bei(zeilen, von);
      for (size_t i = von + 1; anfang && i < bis; ++i) {
        Zeile* teil = _text->fullText[i - 1] == u' ' ? bei(zeilen, i) : nullptr;
        if (!teil || teil == anfang) continue;
        anfang->text = getrimmt(anfang->text) + " " + getrimmt(std::exchange(teil->text, {}));
        anfang->von = std::min(anfang->von, teil->von);
        anfang->bis = std::max(anfang->bis, teil->bis);
        teil->bis = teil->von;
      }
    }
    std::erase_if(zeilen, [](const Zeile& z) { return z.text.empty(); });
  }

  // Rows of several lines are those that people copy: each cell is one text, and all stand side by side.
  void reihenVerbinden(std::vector<Zeile>& zeilen) const {
    std::vector<Zeile> weitere;
    for (const GanzeReihe& reihe : ganzeReihen(_text->fullText, _zellen)) {
      std::vector<Zeile*> ganze;
      std::pair<size_t, double> hoehe{1000, 0};  // of the cell with the fewest lines: it may stand in their middle
      for (const GanzeZelle& zelle : reihe.zellen) {
        std::vector<Zeile*> teile;
        for (const auto& [von, bis] : zelle.zeilen)
          for (size_t i = von; i < bis; ++i)
            if (Zeile* teil = i == von || _text->fullText[i - 1] == u' ' ? bei(zeilen, i) : nullptr;
                teil && std::ranges::find(teile, teil) == teile.end())
              teile.push_back(teil);
        // The heading before it may have come out of the same line.
        Zeile* davor = teile.empty() ? bei(weitere, zelle.zeilen.front().first) : nullptr;
        if (teile.empty() && !davor) continue;
        Zeile& anfang = davor ? *davor : *teile.front();
        if (davor || std::ranges::count(ganze, &anfang)) {  // a wide heading runs into the next one
          Zeile eigene = anfang;
          eigene.von = aufrecht(eigene.viertel).rahmen(_text->tinte[zelle.zeilen.front().first]).links;
          eigene.text = zuUtf8(zelle.text);
          anfang.bis = std::min(anfang.bis, eigene.von);
          weitere.push_back(std::move(eigene));
          continue;
        }
        std::string text, gesagt;
        for (const Zeile* z : teile) text += z->text;
        const size_t alle = buchstaben(text).size();  // the line may end with a blank
        for (const GanzeZelle* c = &zelle; c <= &reihe.zellen.back() && buchstaben(gesagt).size() < alle; ++c)
          gesagt += zuUtf8(c->text);
        if (buchstaben(text) != buchstaben(gesagt)) continue;  // nothing may be lost
        for (Zeile* teil : teile) {
          anfang.von = std::min(anfang.von, teil->von);
          anfang.bis = std::max(anfang.bis, teil->bis);
          if (teil == &anfang) continue;
          teil->text.clear();
          teil->bis = teil->von;
        }
        anfang.text = zuUtf8(zelle.text);
        if (zelle.zeilen.size() < hoehe.first) hoehe = {zelle.zeilen.size(), anfang.grundlinie};
        ganze.push_back(&anfang);
      }
      // Else they may be the half of a row whose cells are centred.
      if (std::ranges::any_of(reihe.zellen, [](const GanzeZelle& z) { return z.zeilen.size() > 1; }))
        for (Zeile* z : ganze) z->grundlinie = hoehe.second;
    }
    std::ranges::move(weitere, std::back_inserter(zeilen));
    std::erase_if(zeilen, [](const Zeile& z) { return z.text.empty(); });
  }

  // "bezahlt" at the left of a column of amounts reaches as far as these, unless others follow it there, as digits do
  // that stand in boxes.
  void worteStrecken(std::vector<Zeile>& zeilen) const {
    const auto frei = [&](const Zeile& wort, double ende) {
      return std::ranges::none_of(zeilen, [&](const Zeile& z) {
        return &z != &wort && z.viertel == wort.viertel && z.von >= wort.bis && z.von < ende &&
               std::fabs(z.grundlinie - wort.grundlinie) < 0.4 * wort.groesse;
      });
    };
    for (const Tabellenzelle& kopf : _zellen) {
      if (!kopf.darunter) continue;
      const auto [anfang, ende] = *kopf.darunter;
      for (const Tabellenzelle& z : _zellen) {
        if (z.darunter || z.tabelle != kopf.tabelle || z.spalte != kopf.spalte) continue;  // headings have moved
        if (Zeile* wort = inZelle(zeilen, z); wort && wort->bis < anfang && frei(*wort, ende)) wort->bis = ende;
      }
    }
  }

  size_t ersterBuchstabe(const Tabellenzelle& zelle) const { return zelle.ort + (_text->fullText[zelle.ort] == u' '); }

  Zeile* inZelle(std::vector<Zeile>& zeilen, const Tabellenzelle& zelle) const {
    return bei(zeilen, ersterBuchstabe(zelle));
  }

  // What was typed between two lines reaches into both: the nearest that has the letter is the one.
  Zeile* bei(std::vector<Zeile>& zeilen, size_t buchstabe) const {
    const PdfPunkt ort = _text->tinte[buchstabe].mitte();
    const std::string zeichen = zuUtf8(_text->fullText.substr(buchstabe, 1));
    Zeile* aus = nullptr;
    std::pair<bool, double> bestes;
    for (Zeile& z : zeilen) {
      if (z.viertel == SCHRAEG) continue;
      const PdfPunkt hier = aufrecht(z.viertel).punkt(ort);
      const PdfRechteck kasten = z.kasten();
      if (!kasten.enthaelt(hier)) continue;
      const std::pair dieses(!hatBuchstaben(z.text, zeichen), std::fabs(kasten.mitte().y - hier.y));
      if (aus && bestes <= dieses) continue;
      aus = &z;
      bestes = dieses;
    }
    return aus;
  }

  const PdfPageRawText& _roh;
  const std::shared_ptr<const PdfPageText> _text;
  const std::vector<Tabellenzelle> _zellen;
  std::vector<Grenze> _grenzen{};
};

// Prices that no longer hold, and what they were replaced by, stand side by side.
std::string mitStreichungen(std::string text, const Seitenaufbau& aufbau, const Seitenaufbau::Zeile& zeile,
                            const Objekttexte& texte) {
  for (const Textstueck& s : zeile.stuecke) {
    const std::string teil = getrimmt(texte.von(s.objekt));
    const size_t ort = teil.empty() || !aufbau.durchgestrichen(s) ? text.npos : text.find(teil);
    if (ort == text.npos) continue;
    text.insert(ort + teil.size(), zeichenUtf8(STREICHUNG_ENDE));
    text.insert(ort, zeichenUtf8(STREICHUNG));
  }
  return text;
}

const Seitenaufbau* aufbauIn(const std::vector<Seitenaufbau>& aufbauten, int viertel) {
  const auto aufbau = std::ranges::find_if(aufbauten, [&](const Seitenaufbau& a) {
    const int richtung = a.zeilen().empty() ? 1 : a.zeilen().front().stuecke.front().richtung;
    return richtung % 360 == 0 && (richtung / 360 & 3) == viertel;
  });
  return aufbau == aufbauten.end() ? nullptr : &*aufbau;
}

struct Gestrichenes {
  std::vector<PdfRechteck> orte{};
  size_t buchstaben = 0;

  Gestrichenes(const Seitenaufbau* aufbau, const Objekttexte& texte) {
    if (!aufbau) return;
    for (const Seitenaufbau::Zeile& z : aufbau->zeilen())
      for (const Textstueck& s : z.stuecke)
        if (const size_t n = aufbau->durchgestrichen(s) ? wortkern(zuUtf16(texte.von(s.objekt))).size() : 0; n > 0) {
          orte.push_back(s.kasten);
          buchstaben += n;
        }
  }
};

// The same in the cells that the file tells, paragraph by paragraph.
PdfPageRawText mitStreichungen(const PdfPageRawText& seite, const Gestrichenes& gestrichenes, int viertel) {
  std::map<std::array<int, 4>, std::vector<size_t>> absaetze;  // their letters
  for (size_t i = 0; i < seite.angaben.size(); ++i) {
    if (seite.angaben[i].zelle == 0 || seite.charRects[i].leer() || seite.fullText[i] == u' ') continue;
    const Dateizelle& z = seite.zellen[size_t(seite.angaben[i].zelle) - 1];
    absaetze[{z.tabelle, z.reihe, z.spalte, z.absatz}].push_back(i);
  }
  const auto istGestrichen = [&](size_t i) {
    const PdfPunkt mitte = aufrecht(viertel).rahmen(seite.charRects[i]).mitte();
    return std::ranges::any_of(gestrichenes.orte, [&](const PdfRechteck& r) { return r.enthaelt(mitte); });
  };
  std::set<size_t> anfaenge, enden;
  for (const auto& [_, buchstaben] : absaetze) {
    std::optional<size_t> letzter;
    for (const size_t i : buchstaben) {
      const bool hier = istGestrichen(i);
      if (hier && !letzter) anfaenge.insert(i);
      if (!hier && letzter) enden.insert(*letzter);
      letzter = hier ? std::optional(i) : std::nullopt;
    }
    if (letzter) enden.insert(*letzter);
  }
  PdfPageRawText aus{.zellen = seite.zellen, .erkannt = seite.erkannt};
  const auto dazu = [&](size_t i, char16_t zeichen) {
    aus.fullText += zeichen;
    aus.charRects.push_back(seite.charRects[i]);
    aus.angaben.push_back(seite.angaben[i]);
    if (!seite.drehung.empty()) aus.drehung.push_back(seite.drehung[i]);
  };
  for (size_t i = 0; i < seite.angaben.size(); ++i) {
    if (anfaenge.contains(i)) dazu(i, STREICHUNG);
    dazu(i, seite.fullText[i]);
    if (enden.contains(i)) dazu(i, STREICHUNG_ENDE);
  }
  return aus;
}

// The table with these marks, where they have not changed anything else in it.
ZellenTabelle wennGleich(ZellenTabelle markierte, const ZellenTabelle& tabelle) {
  ZellenTabelle ohne = markierte;
  for (std::vector<std::string>& reihe : ohne) std::ranges::transform(reihe, reihe.begin(), ohneStreichungen);
  return ohne == tabelle ? std::move(markierte) : tabelle;
}

// Where each line begins in the text of the page, or -1.
std::vector<int> textfolge(const Seitenaufbau& aufbau, const PdfPageRawText& text, int viertel) {
  const std::vector<Seitenaufbau::Zeile>& zeilen = aufbau.zeilen();
  std::vector<int> aus(zeilen.size(), -1);
  size_t hier = 0;  // the line of the last letter
  for (size_t i = 0; i < text.fullText.size() && !zeilen.empty(); ++i) {
    if (text.charRects[i].leer()) continue;
    const PdfPunkt mitte = aufrecht(viertel).rahmen(text.charRects[i]).mitte();
    const auto darin = [&](const Seitenaufbau::Zeile& z) { return z.box.enthaelt(mitte); };
    if (!darin(zeilen[hier])) {
      const auto z = std::ranges::find_if(zeilen, darin);
      if (z == zeilen.end()) continue;
      hier = size_t(z - zeilen.begin());
    }
    if (aus[hier] < 0) aus[hier] = int(i);
  }
  return aus;
}

// Nothing where the layouts do not know much of the text.
GeleseneAbsaetze vomAufbau(const std::vector<Seitenaufbau>& aufbauten, const std::vector<Zeile>& zeilen,
                           const Objekttexte& texte, int viertel, const std::vector<Seitentabelle>& tabellen,
                           const GetippteTexte& getippt = {}, const PdfPageRawText& text = {}) {
  const Seitenaufbau* aufbau = aufbauIn(aufbauten, viertel);
  if (!aufbau) return {};
  std::unordered_map<FPDF_PAGEOBJECT, size_t> orte;
  for (size_t i = 0; i < aufbau->zeilen().size(); ++i)
    for (const Textstueck& s : aufbau->zeilen()[i].stuecke) orte.emplace(s.objekt, i);
  std::vector<std::vector<TextZeile>> stuecke(aufbau->zeilen().size());
  std::vector<TextZeile> andere;
  size_t bekannt = 0, unbekannt = 0;
  for (const Zeile& z : zeilen) {
    if (z.viertel != viertel) continue;
    auto ort = orte.find(z.erstes);
    for (size_t i = 0; ort == orte.end() && i < z.objekte.size(); ++i) ort = orte.find(z.objekte[i]);
    if (ort == orte.end())
      andere.push_back({z.kasten(), z.text});
    else
      stuecke[ort->second].push_back(
          {z.kasten(), mitStreichungen(z.text, *aufbau, aufbau->zeilen()[ort->second], texte)});
    (ort == orte.end() ? unbekannt : bekannt) += z.text.size();
  }
  if (4 * unbekannt > bekannt) return {};
  const std::vector<int> folge = text.fullText.empty() ? std::vector<int>() : textfolge(*aufbau, text, viertel);
  GeleseneAbsaetze aus = absaetzeLesen(*aufbau, std::move(stuecke), tabellen, getippt, folge);
  const bool oben = std::ranges::any_of(
      andere, [&](const TextZeile& z) { return z.rechteck.unten > aufbau->zeilen().front().box.oben; });
  std::vector<WordAbsatz> dazu = absaetzeBilden(andere);
  aus.absaetze.insert(oben ? aus.absaetze.begin() : aus.absaetze.end(), dazu.begin(), dazu.end());
  return aus;
}

// The lines that lie in none of these; the others become tables.
std::vector<Zeile> ohneTabellen(const std::vector<Zeile>& zeilen, const std::vector<PdfRechteck>& orte, int viertel,
                                const Gestrichenes& gestrichenes, std::vector<Seitentabelle>& tabellen,
                                GetippteTexte& getippt) {
  std::vector<Zeile> aus = zeilen;
  const auto mitStrich = [&](TextZeile z) {  // prices are struck out as a whole
    const auto darin = [&](const PdfRechteck& r) {
      return r.enthaelt(z.rechteck.mitte()) && r.breite() > 0.8 * z.rechteck.breite();
    };
    if (std::ranges::any_of(gestrichenes.orte, darin))
      z.text = zeichenUtf8(STREICHUNG) + getrimmt(z.text) + zeichenUtf8(STREICHUNG_ENDE);
    return z;
  };
  for (const PdfRechteck& ort : orte) {
    std::vector<TextZeile> hier, markierte;
    std::erase_if(aus, [&](const Zeile& z) {
      const bool darin = z.viertel == viertel && ort.enthaelt(z.kasten().mitte());
      if (darin) hier.push_back({z.kasten(), z.text});
      return darin;
    });
    if (hier.empty()) continue;
    const GetippteTexte darin = herausnehmen(getippt, ort);
    ZellenTabelle tabelle = tabelleAusZeilen(hier, darin);
    if (!gestrichenes.orte.empty()) {
      std::ranges::transform(hier, std::back_inserter(markierte), mitStrich);
      tabelle = wennGleich(tabelleAusZeilen(markierte, darin), tabelle);
    }
    tabellen.push_back({ort, std::move(tabelle)});
  }
  return aus;
}

SichtbareZeilen lesen(FPDF_PAGE seite, const PdfDocumentUse& nutzung, int index, GetippteTexte getippt) {
  if (Buchstabenleser::zuVielText(*nutzung.native, index)) return {};
  const Objekttexte texte(seite, Objekttexte::Lesart::ganz, Buchstabenleser::verbundene(*nutzung.native, seite, index));
  const Objekte versteckt = ungesehene(seite, nutzung, index);
  Objekte inZellen;
  PdfPageRawText alles = seitentextLesen(seite, {}, nutzung.native.get(), index, versteckt, &inZellen);
  zuBeschriftungen(getippt, alles);
  const std::vector<PdfRechteck> kreuze = ankreuzen(alles, getippt);
  const PdfPageRawText roh = ohneDateitabellen(alles);
  Objekte fertig = versteckt;
  fertig.insert(inZellen.begin(), inZellen.end());
  std::vector<Zeile> zeilen;
  const std::vector<Seitenaufbau> aufbauten = seitenaufbau(seite, texte, versteckt);
  for (const Seitenaufbau& aufbau : aufbauten)
    std::ranges::move(ganzeZeilen(aufbau, texte, inZellen, fertig), std::back_inserter(zeilen));
  std::ranges::move(uebrige(texte, fertig), std::back_inserter(zeilen));
  markenEinfuegen(zeilen, texte);
  ordnen(zeilen, texte.seite());
  std::vector<Zeile> erkannte = uebrige(texte, versteckt, true);
  const bool nurGetippt = zeilen.empty() && erkannte.empty() && inZellen.empty() && !getippt.empty();
  const int viertel = nurGetippt         ? getippt.front().viertel
                      : inZellen.empty() ? haeufigste(erkannte.size() > zeilen.size() ? erkannte : zeilen)
                                         : haeufigsteDrehung(alles);
  for (Getippt& g : getippt) {
    if (g.viertel == viertel) continue;  // what runs otherwise stands where it begins
    const PdfRechteck ort = g.ort();
    const PdfMatrix hin = aufrecht(g.viertel).umkehrung().value_or(PdfMatrix()).dann(aufrecht(viertel));
    const PdfPunkt p = hin.punkt(ort.links, ort.unten);
    g.zeilen = {{{p.x, p.y, p.x + ort.hoehe(), p.y + ort.hoehe()}, g.einzeilig()}};
    if (!g.feld.leer()) g.feld = hin.rahmen(g.feld);
    if (!g.reihe.leer()) g.reihe = hin.rahmen(g.reihe);
    if (!g.kasten.leer()) g.kasten = hin.rahmen(g.kasten);
  }
  GetippteTexte nochmals = getippt;
  std::vector<Seitentabelle> dateitabellen = tabellenDerDatei(alles, viertel, getippt);
  for (std::vector<Zeile>* art : {&zeilen, &erkannte})  // the page's own reading has these signs, too
    for (Zeile& z : *art) z.text = ohneSymbolschrift(z.text);
  wieDieSeiteLesen(zeilen, roh);
  const Tabellen tabellen(roh, texte.seite());
  tabellen.trennen(zeilen);
  for (std::vector<Zeile>* art : {&zeilen, &erkannte})
    for (Zeile& z : *art)
      if (!kreuze.empty()) ankreuzen(z.text, z.kasten(), z.viertel, alles, kreuze);
  const auto gerade = [&](Zeile& z) { return TextZeile{z.kasten(), std::move(z.text)}; };
  std::vector<PdfRechteck> ganze;  // the others as they lie
  const auto andere = [&](Zeile& z) {
    const PdfPunkt p = aufrecht(viertel).punkt(z.anfang);
    PdfRechteck ort{p.x, p.y, p.x + z.groesse, p.y + z.groesse};
    ganze.push_back(ort);
    if (z.viertel != SCHRAEG) {
      ganze.back() = aufrecht(z.viertel).umkehrung().value_or(PdfMatrix()).dann(aufrecht(viertel)).rahmen(z.kasten());
      if ((z.viertel - viertel) % 2 != 0) ort.links = ganze.back().links, ort.rechts = ganze.back().rechts;
    }
    return TextZeile{ort, std::move(z.text)};
  };
  const Bilddeckung bilder = gedeckt(seite);
  std::vector<Seitentabelle> alleTabellen = dateitabellen;
  const Gestrichenes gestrichenes(aufbauIn(aufbauten, viertel), texte);
  if (!gestrichenes.orte.empty() && !dateitabellen.empty()) {
    std::vector<Seitentabelle> markierte =
        tabellenDerDatei(mitStreichungen(alles, gestrichenes, viertel), viertel, nochmals);
    for (size_t i = 0; i < std::min(markierte.size(), alleTabellen.size()); ++i)
      alleTabellen[i].zellen = wennGleich(std::move(markierte[i].zellen), dateitabellen[i].zellen);
  }
  GetippteTexte daneben = getippt;
  const std::vector<Zeile> uebrige =
      ohneTabellen(zeilen, tabellen.zahlentabellen(viertel), viertel, gestrichenes, alleTabellen, daneben);
  GeleseneAbsaetze gelesen = vomAufbau(aufbauten, uebrige, texte, viertel, alleTabellen, daneben, alles);
  tabellen.keineTextspalten(gelesen.spiegel, viertel);
  SichtbareZeilen aus{.getippt = std::move(getippt),
                      .absaetze = std::move(gelesen.absaetze),
                      .spiegel = std::move(gelesen.spiegel),
                      .gestrichene = gestrichenes.buchstaben,
                      .neigung = neigungDesScans(erkannte, viertel),
                      .scan = bilder.scan,
                      .bilder = bilder.bilder};
  if (!texte.ungesehene().empty()) {  // below the picture of a scan, or invisible
    const std::vector<Seitenaufbau> unter = seitenaufbau(seite, texte.ungesehene(), texte, versteckt);
    if (aus.absaetze.empty()) aus.absaetze = vomAufbau(unter, uebrige, texte, viertel, alleTabellen, daneben).absaetze;
    aus.erkannteAbsaetze = vomAufbau(unter, erkannte, texte, viertel, {}).absaetze;
  }
  if (aus.absaetze.empty() && zeilen.empty()) aus.absaetze = eigeneAbsaetze(aus.getippt);
  aus.tabellen = std::move(dateitabellen);
  for (Zeile& z : zeilen) {
    if (z.viertel == viertel)
      aus.gerade.push_back(gerade(z));
    else
      aus.andere.push_back(andere(z));
  }
  gedrehteUeberschriften(aus.andere, ganze, aus.gerade);
  for (Zeile& z : erkannte) aus.erkannt.push_back(z.viertel == viertel ? gerade(z) : andere(z));
  return aus;
}

}  // namespace

Aufgabe<Bilddeckung> bilddeckung(PdfPagePtr seite) { return aufSeite(std::move(seite), gedeckt); }

Aufgabe<SichtbareZeilen> sichtbareZeilen(PdfPagePtr seite, GetippteTexte getippt) {
  return aufSeiteMitDokument(std::move(seite),
                             [getippt = std::move(getippt)](FPDF_PAGE s, const PdfDocumentUse& nutzung, int index) {
                               return lesen(s, nutzung, index, getippt);
                             });
}

}  // namespace ostrel

#include "data/seiteninhalt/text/textzeilen.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <numeric>
#include <ranges>
#include <set>

#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "data/seiteninhalt/text/aufbaumasse.h"
#include "data/seiteninhalt/text/schatten.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "data/seiteninhalt/text/verdeckt.h"
#include "data/seiteninhalt/text/zeilensystem.h"
#include "engine/akzente_verbinden.h"
#include "engine/sperrung.h"
#include "engine/von_rechts.h"
#include "grund/akzente.h"
#include "grund/trennstrich.h"

#include <unicode/uchar.h>

namespace ostrel {

namespace {

constexpr double SPIELRAUM = 2;  // points around the rectangle of a line
using mass::FERN;
constexpr char32_t ENTFALLEN = 0xFFFFFFFF;

// What a line says. How PDFium marks words that are divided depends on how the page is turned.
std::string wortlaut(std::string_view text) { return mitTrennstrichen(verbunden(woerter(text), "")); }

double sichtbareGroesse(FPDF_PAGEOBJECT objekt, const PdfMatrix& m) {
  float groesse = 0;
  FPDFTextObj_GetFontSize(objekt, &groesse);
  const double laenge = std::hypot(m.c, m.d);
  return std::fabs(laenge > 0 ? groesse * laenge : groesse);
}

// A negative font size turns the text round; this is the matrix that a positive one would need.
PdfMatrix textmatrix(FPDF_PAGEOBJECT objekt) {
  PdfMatrix m = matrixVon(objekt);
  float groesse = 0;
  if (FPDFTextObj_GetFontSize(objekt, &groesse) && groesse < 0) m = {-m.a, -m.b, -m.c, -m.d, m.e, m.f};
  return m;
}

// Pieces of one line agree in their direction, also when they differ a little; a scan may stand a bit askew.
int richtungVon(const PdfMatrix& m) {
  if (m.b == 0 && m.a > 0) return 0;  // nearly all
  constexpr int RECHTER = 360;
  const double viertelgrad = std::atan2(m.b, m.a) * 720 / std::numbers::pi;
  const int gerade = RECHTER * int(std::lround(viertelgrad / RECHTER));
  const int aus = std::fabs(viertelgrad - gerade) < 12 ? gerade : int(std::lround(viertelgrad));
  return aus == -2 * RECHTER ? 2 * RECHTER : aus;
}

void ausrichten(Textstueck& s, const PdfMatrix& form) {
  s.richtung = richtungVon(s.matrix);
  s.kasten = s.grenzen;
  s.lage = s.matrix;
  if (s.richtung == 0) return;
  Zeilensystem system = Zeilensystem::von(s);
  s.lage = s.matrix.dann(system.hin);
  system.hin = form.dann(system.hin);  // PDFium measures the object where it stands in its form
  s.kasten = system.rahmen(s);
}

// Type 3 fonts, which have no name, can be drawn in any size: when their letters are much higher than the font size,
// they tell the true one.
void gezeichneteGroessen(Textstuecke& alle) {
  std::unordered_map<FPDF_FONT, double> hoechste;
  for (const Textstueck& s : alle)
    if (s.groesse > 0 && s.senkrecht() && schriftName(FPDFTextObj_GetFont(s.objekt)).empty()) {
      double& hoehe = hoechste[FPDFTextObj_GetFont(s.objekt)];
      hoehe = std::max(hoehe, s.kasten.hoehe() / s.groesse);
    }
  if (hoechste.empty()) return;
  for (Textstueck& s : alle)
    if (const auto hoehe = hoechste.find(FPDFTextObj_GetFont(s.objekt)); hoehe != hoechste.end())
      s.groesse *= hoehe->second;
}

// Those of the pieces that together say the text; `texte` are theirs, in reading order.
std::vector<size_t> teilfolge(const std::vector<std::string>& texte, std::string_view gesucht) {
  // davor[i][n]: whether the first i pieces can say the first n characters, and how.
  enum : char { nein, ohne, mit };
  std::vector<std::string> davor(texte.size() + 1, std::string(gesucht.size() + 1, nein));
  davor[0][0] = ohne;
  for (size_t i = 0; i < texte.size(); ++i)
    for (size_t n = 0; n <= gesucht.size(); ++n) {
      if (davor[i][n] == nein) continue;
      if (davor[i + 1][n] == nein) davor[i + 1][n] = ohne;
      if (!texte[i].empty() && gesucht.substr(n).starts_with(texte[i])) davor[i + 1][n + texte[i].size()] = mit;
    }
  std::vector<size_t> aus;
  size_t n = gesucht.size();
  if (davor[texte.size()][n] == nein) return aus;
  for (size_t i = texte.size(); i-- > 0;)
    if (davor[i + 1][n] == mit) {
      aus.push_back(i);
      n -= texte[i].size();
    }
  return aus;
}

void nachRechtsOrdnen(Textstuecke& zeile) {
  std::ranges::sort(zeile, {}, [](const Textstueck& s) { return std::pair(s.kasten.links, s.index); });
}

// Lines beside a box can end in it with a blank of their own. It must not tell where the text in the box stands.
void ohneFremdeLeere(Textstuecke& zeile) {
  const Textstuecke alle = zeile;
  const auto gleicheHoehe = [&](const Textstueck& s) {
    return std::ranges::any_of(alle, [&](const Textstueck& t) {
      return !t.leer() && std::fabs(t.lage.f - s.lage.f) < mass::SPIEL * t.groesse;
    });
  };
  std::erase_if(zeile, [&](const Textstueck& s) { return s.leer() && !gleicheHoehe(s); });
}

// Some programs make recognised text invisible in this way.
bool durchsichtig(FPDF_PAGEOBJECT text) {
  const int modus = FPDFTextObj_GetTextRenderMode(text);
  const auto nichts = [&](auto farbe) {
    unsigned r = 0, g = 0, b = 0, a = 255;
    return farbe(text, &r, &g, &b, &a) && a == 0;
  };
  const bool fuellt = modus != FPDF_TEXTRENDERMODE_STROKE,
             zieht = modus == FPDF_TEXTRENDERMODE_STROKE || modus == FPDF_TEXTRENDERMODE_FILL_STROKE;
  return (!fuellt || nichts(FPDFPageObj_GetFillColor)) && (!zieht || nichts(FPDFPageObj_GetStrokeColor));
}

class Stuecksammler {
 public:
  explicit Stuecksammler(FPDF_PAGE seite, bool ganz) : _verdeckt(verdeckteTexte(seite)), _ganz(ganz) {
    const int n = std::max(0, FPDFPage_CountObjects(seite));
    gesehene.reserve(size_t(n));
    for (int i = 0; i < n; ++i) sammeln(FPDFPage_GetObject(seite, i), i, {}, 0);
    weicheSchattenFinden(seite);
    gezeichneteGroessen(gesehene);
    angleichen(ungesehene);
  }

  Textstuecke gesehene{}, ungesehene{};
  std::vector<std::pair<Textstueck, Textstueck>> weicheSchatten{};  // and what is painted on each
  std::map<int, PdfRechteck> schattenbilder{};

 private:
  void sammeln(FPDF_PAGEOBJECT o, int index, const PdfMatrix& form, int tiefe) {
    constexpr int TIEFSTE = 20;
    const int art = FPDFPageObj_GetType(o);
    if (art == FPDF_PAGEOBJ_FORM && _ganz && tiefe < TIEFSTE) {
      const PdfMatrix innen = matrixVon(o).dann(form);
      for (int k = 0, n = FPDFFormObj_CountObjects(o); k < n; ++k)
        sammeln(FPDFFormObj_GetObject(o, static_cast<unsigned long>(k)), index, innen, tiefe + 1);
    }
    if (art != FPDF_PAGEOBJ_TEXT) return;
    const bool ohneBild =  // whoever changes a text needs its font
        _ganz ? unsichtbarerText(o) : FPDFTextObj_GetTextRenderMode(o) == FPDF_TEXTRENDERMODE_INVISIBLE;
    const bool klar = !ohneBild && durchsichtig(o), sichtbar = !ohneBild && !klar && !_verdeckt.contains(o);
    float links = 0, unten = 0, rechts = 0, oben = 0;
    if (!(sichtbar || klar || _ganz) || !FPDFPageObj_GetBounds(o, &links, &unten, &rechts, &oben)) return;
    const PdfRechteck grenzen{links, unten, rechts, oben};
    const PdfMatrix matrix = textmatrix(o).dann(form);
    Textstueck s{o, index, tiefe > 0 ? form.rahmen(grenzen) : grenzen, matrix, sichtbareGroesse(o, matrix)};
    ausrichten(s, form);
    const PdfRechteck& k = s.kasten;  // damaged matrices put texts nowhere
    if (std::isfinite(k.links + k.unten + k.rechts + k.oben + s.lage.f + s.groesse))
      (sichtbar ? gesehene : klar ? _klare : ungesehene).push_back(s);
  }

  // Browsers draw a soft shadow as a picture, write its words transparent, and then the ones that one sees.
  void weicheSchattenFinden(FPDF_PAGE seite) {
    constexpr double WEIT = 1, GLEICH = 0.02;  // font sizes
    const Textstuecke sichtbare = _klare.empty() ? Textstuecke() : gesehene;
    for (auto von = _klare.begin(), bis = von; von != _klare.end(); von = bis) {
      bis = std::adjacent_find(von, _klare.end(), [](const auto& a, const auto& b) { return b.index > a.index + 1; });
      if (bis != _klare.end()) ++bis;
      const auto oben = std::ranges::upper_bound(sichtbare, bis[-1].index, {}, &Textstueck::index);
      const auto gleich = [&](const Textstueck& s, const Textstueck& t) {
        const double nah = GLEICH * s.groesse;
        const PdfPunkt weg{oben->lage.e - von->lage.e, oben->lage.f - von->lage.f};
        return t.richtung == s.richtung && std::fabs(t.groesse - s.groesse) < nah &&
               std::hypot(weg.x, weg.y) < WEIT * s.groesse && std::fabs(t.lage.e - s.lage.e - weg.x) < nah &&
               std::fabs(t.lage.f - s.lage.f - weg.y) < nah && std::fabs(t.kasten.breite() - s.kasten.breite()) < nah &&
               FPDFTextObj_GetFont(t.objekt) == FPDFTextObj_GetFont(s.objekt);
      };
      const bool schatten = sichtbare.end() - oben >= bis - von && std::equal(von, bis, oben, gleich);
      for (auto s = von; schatten && s != bis; ++s) weicheSchatten.emplace_back(*s, oben[s - von]);
      const FPDF_PAGEOBJECT bild = schatten ? FPDFPage_GetObject(seite, von->index - 1) : nullptr;
      if (bild && FPDFPageObj_GetType(bild) == FPDF_PAGEOBJ_PATH && FPDFPageObj_HasTransparency(bild))
        schattenbilder.emplace(von->index - 1, rahmen({oben, oben + (bis - von)}));
      if (schatten || _ganz) std::copy(von, bis, std::back_inserter(schatten ? gesehene : ungesehene));
    }
    if (_klare.empty()) return;
    std::ranges::stable_sort(gesehene, {}, &Textstueck::index);
    std::ranges::stable_sort(ungesehene, {}, &Textstueck::index);
  }

  // Text recognition guesses where words stand and how large they are, and scans lie askew: what is nearly the same is.
  static void angleichen(Textstuecke& erkannte) {
    constexpr double GLEICHE = 0.3, REIHE = 0.35, WORTE = 0.85, ENDEN = 0.4;  // of the usual size
    if (erkannte.empty()) return;
    std::vector<double> groessen;
    for (const Textstueck& s : erkannte) groessen.push_back(s.groesse);
    const auto mitte = groessen.begin() + std::ptrdiff_t(groessen.size() / 2);
    std::ranges::nth_element(groessen, mitte);
    const double em = *mitte;
    std::vector<Textstueck*> alle;
    for (Textstueck& s : erkannte) {
      if (std::fabs(s.groesse - em) < GLEICHE * em) s.groesse = em;
      if (s.richtung == 0) alle.push_back(&s);
    }
    std::ranges::stable_sort(alle, std::greater(), [](const Textstueck* s) { return s->lage.f; });
    std::vector<Textstueck*> enden;  // of lines
    for (auto von = alle.begin(), bis = von; von != alle.end(); von = bis) {
      const double y = (*von)->lage.f;
      bis = std::find_if(von, alle.end(), [&](const Textstueck* s) { return y - s->lage.f > REIHE * em; });
      std::ranges::sort(von, bis, {}, [](const Textstueck* s) { return s->kasten.links; });
      for (auto s = von; s != bis; ++s) {
        (*s)->lage.f = y;
        const double luecke = s + 1 == bis ? 1e9 : s[1]->kasten.links - (*s)->kasten.rechts;
        if (luecke > WORTE * em)
          enden.push_back(*s);
        else if (luecke > 0)
          (*s)->grenzen.rechts = (*s)->kasten.rechts = s[1]->kasten.links;
      }
    }
    std::ranges::sort(enden, std::greater(), [](const Textstueck* s) { return s->kasten.rechts; });
    for (size_t i = 1, erstes = 0; i < enden.size(); ++i) {
      if (enden[erstes]->kasten.rechts - enden[i]->kasten.rechts > ENDEN * em) erstes = i;
      enden[i]->grenzen.rechts = enden[i]->kasten.rechts = enden[erstes]->kasten.rechts;
    }
  }

  Textstuecke _klare{};  // wholly transparent ones
  const std::unordered_set<FPDF_PAGEOBJECT> _verdeckt;
  const bool _ganz;
};

// Behind letters that read from the right PDFium turns quotation marks round, as if they were brackets.
class Anfuehrungen {
 public:
  char32_t wieGemalt(char32_t c) {
    if (buchstabeVonRechts(c)) _vonRechts = true;
    if (buchstabeVonLinks(c) || c == '\n') _vonRechts = false;
    const bool gedreht = _vonRechts && (c == U'‘' || c == U'’' || c == U'“' || c == U'”');
    return gedreht ? c ^ 1 : c;  // U+2018 and U+2019, U+201C and U+201D
  }

 private:
  bool _vonRechts = false;
};

// Nothing when the page has no accents that stand alone.
PdfPageRawText mitAkzentenGelesen(FPDF_TEXTPAGE text) {
  PdfPageRawText aus;
  for (int i = 0, n = std::max(0, FPDFText_CountChars(text)); i < n; ++i) {
    const char32_t c = FPDFText_GetUnicode(text, i);
    aus.fullText += c <= 0xFFFF ? char16_t(c) : u'\uFFFD';
  }
  const auto istEiner = [](char16_t c) { return istAkzent(c) || (c >= 0x300 && c < 0x370); };
  if (std::ranges::none_of(aus.fullText, istEiner) && aus.fullText.find(u"”\r") == aus.fullText.npos &&
      aus.fullText.find(u"’\r") == aus.fullText.npos)
    return {};
  for (int i = 0; i < std::ssize(aus.fullText); ++i) {
    PdfRechteck r;
    FPDFText_GetCharBox(text, i, &r.links, &r.rechts, &r.unten, &r.oben);
    aus.charRects.push_back(std::isfinite(r.breite() + r.hoehe()) ? r : PdfRechteck());
  }
  return aus;
}

}  // namespace

PdfRechteck rahmen(const Textstuecke& zeile) {
  PdfRechteck r = zeile.front().grenzen;
  for (const Textstueck& s : zeile) r = r.vereint(s.grenzen);
  return r;
}

PdfRechteck kasten(const Textstuecke& zeile) {
  PdfRechteck r = zeile.front().kasten;
  for (const Textstueck& s : zeile) r = r.vereint(s.kasten);
  return r;
}

Objekttexte::Objekttexte(FPDF_PAGE seite, Lesart lesart, const Verbundene& verbundene)
    : _seite(textLaden(seite)), _mitFormen(lesart == Lesart::ganz) {
  const std::vector<size_t> traeger = lesart == Lesart::einzeln ? std::vector<size_t>() : akzenteVerbinden();
  Text* davor = nullptr;  // the text that the last character went to
  Anfuehrungen anfuehrungen;
  FPDF_PAGEOBJECT letztes = nullptr;
  _texte.reserve(size_t(std::max(0, FPDFPage_CountObjects(seite))));
  for (int i = 0, n = std::max(0, FPDFText_CountChars(_seite.get())); i < n; ++i) {
    std::optional<char32_t> c = gelesen(i);
    if (!c) continue;
    c = anfuehrungen.wieGemalt(*c);
    const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(_seite.get(), i);
    Text* hier = !objekt ? nullptr : objekt == letztes ? davor : &_texte[objekt];
    if (davor && !hier && *c == ' ' &&
        !vorTrennstrich(i)) {  // PDFium puts blanks into gaps: they end what stands before
      davor->zeichen += U' ';
      davor->orte.push_back(-1);
    }
    if (hier && *c != 0) {
      if (hier->orte.empty()) hier->orte.reserve(8);  // mostly it is a word
      const auto mehrere = verbundene.find({objekt, *c});
      hier->zeichen += mehrere == verbundene.end() ? std::u32string(1, *c) : mehrere->second;
      hier->orte.resize(hier->zeichen.size(), i);
    }
    davor = hier;
    letztes = objekt;
  }
  akzenteMerken(traeger);
  dehnstricheLesen();
  for (auto& [objekt, text] : _texte) text.vonRechts = std::ranges::any_of(text.zeichen, buchstabeVonRechts);
  if (std::ranges::any_of(_texte, [](const auto& t) { return t.second.vonRechts; }))
    for (auto& [objekt, text] : _texte) ordnen(objekt, text);
  if (lesart == Lesart::einzeln) return;
  Stuecksammler alle(seite, _mitFormen);
  _stuecke = std::move(alle.gesehene);
  _ungesehene = std::move(alle.ungesehene);
  anfuehrungenHeben();
  for (const Textstueck& s : _stuecke) gesperrtVerbinden(s);
  _schattenbilder = std::move(alle.schattenbilder);
  for (const auto& [unten, oben] : alle.weicheSchatten) schattenDazu(unten, oben);
  schattenMerken();
  leerzeichenMerken();
  ohneFerneLeere();
}

// Whether PDFium took for a gap what some programs leave before the hyphen of a divided word.
bool Objekttexte::vorTrennstrich(int luecke) const {
  constexpr double ENG = 0.2;  // of the height of its line
  const auto zeichen = [&](int i) { return FPDFText_GetUnicode(_seite.get(), i); };
  const int strich = luecke + 1, danach = strich + 1, anzahl = FPDFText_CountChars(_seite.get());
  if (luecke < 1 || strich >= anzahl || !istTrennstrich(zeichen(strich)) || !u_isalpha(UChar32(zeichen(luecke - 1))))
    return false;
  if (zeichen(strich) != TRENNMARKE && danach < anzahl && zeichen(danach) != '\r' && zeichen(danach) != '\n')
    return false;
  FS_RECTF a, b;
  if (!FPDFText_GetLooseCharBox(_seite.get(), luecke - 1, &a) || !FPDFText_GetLooseCharBox(_seite.get(), strich, &b))
    return false;
  const float weit = std::max({b.left - a.right, a.left - b.right, b.bottom - a.top, a.bottom - b.top});
  return weit < ENG * std::max(b.right - b.left, b.top - b.bottom);
}

// PDFium tells the halves of a large character by themselves.
std::optional<char32_t> Objekttexte::gelesen(int ort) const {
  const auto istErste = [](char32_t c) { return c >= 0xD800 && c < 0xDC00; };
  const auto istZweite = [](char32_t c) { return c >= 0xDC00 && c < 0xE000; };
  const std::optional<char32_t> c = einzeln(ort);
  if (!c || (!istErste(*c) && !istZweite(*c))) return c;
  if (istZweite(*c)) return ort > 0 && istErste(einzeln(ort - 1).value_or(0)) ? std::nullopt : c;
  const char32_t zweite = ort + 1 < FPDFText_CountChars(_seite.get()) ? einzeln(ort + 1).value_or(0) : 0;
  return istZweite(zweite) ? std::optional<char32_t>(0x10000 + ((*c - 0xD800) << 10) + (zweite - 0xDC00)) : c;
}

std::optional<char32_t> Objekttexte::einzeln(int ort) const {
  if (!_nochmals.empty() && _nochmals.contains(FPDFText_GetTextObject(_seite.get(), ort))) return {};
  if (_gelesen.empty()) return FPDFText_GetUnicode(_seite.get(), ort);
  const char32_t c = _gelesen[size_t(ort)];
  return c == ENTFALLEN ? std::nullopt : std::optional(c);
}

// Answers for each character the letter that it joined as an accent; nothing when the page has no accents.
std::vector<size_t> Objekttexte::akzenteVerbinden() {
  PdfPageRawText roh = mitAkzentenGelesen(_seite.get());
  if (roh.fullText.empty()) return {};
  const int richtung = akzentRichtung(_seite.get());
  std::vector<size_t> traeger = akzenteZuordnen(roh, richtung);
  for (const size_t i : anfuehrungenUnten(roh)) {
    size_t k = i + 1;
    while (roh.fullText[k] <= u' ') ++k;
    _gesenkte[FPDFText_GetTextObject(_seite.get(), int(i))] = FPDFText_GetTextObject(_seite.get(), int(k));
  }
  const auto istWeg = [&](size_t i) { return i < traeger.size() && traeger[i] != KEIN_AKZENT; };
  // PDFium puts blanks beside accents, too: the letters around them tell whether there is a gap.
  std::optional<size_t> letzter, leere;
  for (size_t i = 0; i < traeger.size(); ++i) {
    const char16_t c = roh.fullText[i];
    _gelesen += istWeg(i) ? ENTFALLEN : c == u'\uFFFD' ? char32_t(FPDFText_GetUnicode(_seite.get(), int(i))) : c;
    if (istWeg(i)) continue;
    const bool eigenes = FPDFText_GetTextObject(_seite.get(), int(i)) != nullptr;
    if (c == ' ' && !eigenes && (istWeg(i + 1) || (i > 0 && istWeg(i - 1)))) {
      _gelesen.back() = ENTFALLEN;
      leere = i;
      continue;
    }
    if (leere && letzter && eigenes && getrennt(roh.charRects[*letzter], roh.charRects[i], richtung & 1))
      _gelesen[*leere] = U' ';
    leere.reset();
    letzter = eigenes ? std::optional(i) : std::nullopt;
  }
  return traeger;
}

// TeX lowers the mark that opens a quotation: it stands on the line of its words.
void Objekttexte::anfuehrungenHeben() {
  if (_gesenkte.empty()) return;
  for (Textstueck& s : _stuecke) {
    const auto gesenkt = _gesenkte.find(s.objekt);
    if (gesenkt == _gesenkte.end() || s.richtung != 0 || text(s.objekt).zeichen.size() != 1) continue;
    const auto wort = std::ranges::find(_stuecke, gesenkt->second, &Textstueck::objekt);
    if (wort != _stuecke.end() && wort->richtung == 0) s.lage.f = s.matrix.f = wort->lage.f;
  }
}

void Objekttexte::akzenteMerken(const std::vector<size_t>& traeger) {
  for (size_t i = 0; i < traeger.size(); ++i) {
    const FPDF_PAGEOBJECT objekt = traeger[i] == KEIN_AKZENT ? nullptr : FPDFText_GetTextObject(_seite.get(), int(i));
    if (!objekt) continue;
    Text& t = _texte[objekt];
    t.verbunden = true;
    if (t.zeichen.find_first_not_of(U' ') != t.zeichen.npos) continue;
    t = {.verbunden = true};
    _traeger[objekt] = FPDFText_GetTextObject(_seite.get(), int(traeger[i]));
  }
}

// They draw nothing, and PDFium does not tell them.
void Objekttexte::leerzeichenMerken() {
  constexpr double BREITESTE = 0.7;  // font sizes: the blanks of typewriters
  for (size_t i = 1; i < _stuecke.size(); ++i) {
    const Textstueck &leere = _stuecke[i - 1], &s = _stuecke[i];
    const double weite = s.lage.e - leere.lage.e;
    if (leere.leer() && !s.leer() && leere.richtung == s.richtung && std::fabs(leere.lage.f - s.lage.f) < 0.1 &&
        weite > 0 && weite < BREITESTE * s.groesse)
      _nachLeerzeichen.insert(s.objekt);
  }
}

void Objekttexte::schattenDazu(const Textstueck& unten, const Textstueck& oben) {
  Text &ihrer = _texte[unten.objekt], &seiner = _texte[oben.objekt];
  if (seiner.zeichen.find_first_not_of(U' ') == seiner.zeichen.npos) {
    seiner = std::move(ihrer);
    seiner.versatz = seiner.versatz + oben.matrix.punkt(0, 0) - unten.matrix.punkt(0, 0);
  } else {
    _nochmals.insert(unten.objekt);
  }
  ihrer = {};
  _schatten[unten.objekt] = oben.objekt;
}

void Objekttexte::schattenMerken() {
  const auto zeichen = [&](size_t i) { return std::u32string_view(text(_stuecke[i].objekt).zeichen); };
  for (const auto& [i, k] : schattenFinden(_stuecke, zeichen)) schattenDazu(_stuecke[i], _stuecke[k]);
  for (const Textstueck& s : _stuecke | std::views::reverse)  // several can lie on one another
    if (const auto ort = _schatten.find(s.objekt); ort != _schatten.end()) {
      if (const auto hoeher = _schatten.find(ort->second); hoeher != _schatten.end()) ort->second = hoeher->second;
      _traeger[s.objekt] = ort->second;
    }
}

FPDF_PAGEOBJECT Objekttexte::ueberSchatten(FPDF_PAGEOBJECT schatten) const {
  const auto ort = _schatten.find(schatten);
  return ort == _schatten.end() ? nullptr : ort->second;
}

Textstuecke Objekttexte::begleiter(const Textstuecke& alle) const {
  Textstuecke aus;
  if (_traeger.empty()) return aus;
  std::ranges::copy_if(alle, std::back_inserter(aus), [&](const Textstueck& s) { return _traeger.contains(s.objekt); });
  return aus;
}

void Objekttexte::begleiterDazu(Textstuecke& zeile, const Textstuecke& begleiter) const {
  if (begleiter.empty()) return;
  std::erase_if(zeile, [&](const Textstueck& s) { return _traeger.contains(s.objekt); });
  const size_t n = zeile.size();
  for (const Textstueck& a : begleiter)
    if (std::any_of(zeile.begin(), zeile.begin() + long(n),
                    [&](const Textstueck& s) { return s.objekt == _traeger.at(a.objekt); }))
      zeile.push_back(a);
}

// On pages with Hebrew or Arabic PDFium tells the letters and signs of an object in many orders, also of Latin ones.
void Objekttexte::ordnen(FPDF_PAGEOBJECT objekt, Text& t) const {
  const PdfMatrix matrix = textmatrix(objekt), hin = Zeilensystem(matrix).hin;
  std::vector<Zeichen> alle;
  for (size_t i = 0; i < t.zeichen.size(); ++i)
    if (const auto hier = ursprung(t, i)) alle.push_back({t.zeichen[i], 0, t.orte[i], *hier});
  if (!t.vonRechts && std::ranges::is_sorted(alle, {}, [&](const Zeichen& c) { return hin.punkt(c.ursprung).x; }))
    return;
  t.zeichen.clear();
  t.orte.clear();
  for (const Zeichen& c : nachOrten(std::move(alle), hin, sichtbareGroesse(objekt, matrix))) {
    t.zeichen += c.zeichen;
    t.orte.push_back(c.ort);
  }
}

// Programs justify Arabic lines by strokes between the letters of a word, and some do not say what these are.
void Objekttexte::dehnstricheLesen() {
  constexpr char32_t DEHNSTRICH = 0x640;
  const auto arabisch = [](char32_t c) { return u_charDirection(UChar32(c)) == U_RIGHT_TO_LEFT_ARABIC; };
  if (std::ranges::none_of(_texte, [&](const auto& t) { return std::ranges::any_of(t.second.zeichen, arabisch); }))
    return;
  for (auto& [objekt, text] : _texte) {
    if (std::ranges::any_of(text.zeichen, buchstabeVonLinks) && std::ranges::none_of(text.zeichen, arabisch))
      continue;  // there it is PDFium's sign for the hyphen of a divided word
    std::ranges::replace_if(
        text.zeichen, [](char32_t c) { return c < ' ' && c != '\t' && c != '\n' && c != '\r'; }, DEHNSTRICH);
  }
}

const Objekttexte::Text& Objekttexte::text(FPDF_PAGEOBJECT objekt) const {
  static const Text nichts;
  const auto ort = _texte.find(objekt);
  return ort == _texte.end() ? nichts : ort->second;
}

std::string Objekttexte::von(FPDF_PAGEOBJECT objekt) const { return zuUtf8(text(objekt).zeichen); }

// PDFium tells the code then: a zero, which says nothing, a tab, a blank … True blanks draw nothing; of fonts without a
// name it does not know that.
bool Objekttexte::stumm(const Textstueck& s) const {
  const auto ort = _texte.find(s.objekt);
  if (ort == _texte.end() || s.leer()) return false;
  if (std::ranges::all_of(ort->second.orte, [](int o) { return o < 0; })) return true;
  return std::ranges::all_of(ort->second.zeichen, [](char32_t c) { return c <= ' '; }) && s.kasten.hoehe() > 0 &&
         s.kasten.breite() > 0 && !schriftName(FPDFTextObj_GetFont(s.objekt)).empty();
}

bool Objekttexte::endetLeer(const Textstueck& s) const {
  const Text& t = text(s.objekt);
  for (size_t i = t.orte.size(); i-- > 0;)
    if (t.orte[i] >= 0 && FPDFText_IsGenerated(_seite.get(), t.orte[i]) != 1) return t.zeichen[i] == U' ';
  return false;
}

size_t Objekttexte::leerzeichen(const Textstueck& s) const {
  const Text& t = text(s.objekt);
  size_t aus = 0;
  for (size_t i = 0; i < t.orte.size(); ++i)
    aus += t.zeichen[i] == U' ' && t.orte[i] >= 0 && FPDFText_IsGenerated(_seite.get(), t.orte[i]) != 1;
  return aus;
}

std::vector<Objekttexte::Abschnitt> Objekttexte::lesefolge(const Textstuecke& zeile) const {
  std::vector<Abschnitt> aus;
  if (!ungeordnet(zeile)) {
    for (size_t i = 0; i < zeile.size(); ++i) aus.push_back({i, von(zeile[i].objekt)});
    return aus;
  }
  for (const Zeichen& c : nachOrten(zeile)) {
    if (aus.empty() || aus.back().stueck != size_t(c.stueck)) aus.push_back({size_t(c.stueck)});
    aus.back().text += zeichenUtf8(c.zeichen);
  }
  return aus;
}

// Of its letters along the line, with the room that each of them takes. PDFium's boxes are upright: of turned letters
// it tells where they begin, and the font how wide they are.
std::optional<PdfRechteck> Objekttexte::raum(const Textstueck& s) const {
  constexpr int HALBE_DREHUNG = 720;  // quarters of a degree
  const PdfMatrix hin = Zeilensystem::von(s).hin;
  const FPDF_FONT schrift = s.richtung % HALBE_DREHUNG == 0 ? nullptr : FPDFTextObj_GetFont(s.objekt);
  const Text& t = text(s.objekt);
  std::optional<PdfRechteck> aus;
  for (size_t i = 0; i < t.orte.size(); ++i) {
    FS_RECTF r;
    PdfPunkt p;
    float breite = 0;
    if (t.orte[i] < 0) continue;
    PdfRechteck hier;
    if (!schrift && FPDFText_GetLooseCharBox(_seite.get(), t.orte[i], &r)) {
      hier = hin.rahmen(pdfRechteck(r));
    } else if (schrift && FPDFText_GetCharOrigin(_seite.get(), t.orte[i], &p.x, &p.y) &&
               FPDFFont_GetGlyphWidth(schrift, t.zeichen[i], float(s.groesse), &breite) && breite > 0) {
      p = hin.punkt(p.x, p.y);
      hier = {p.x, p.y, p.x + breite, p.y + s.groesse};
    } else {
      continue;
    }
    aus = aus ? aus->vereint(hier) : hier;
  }
  return aus;
}

// The room of a raised number between a word and the comma behind it: no blank stands there.
double Objekttexte::fussnote(const Textstueck& davor, const Textstueck& s) const {
  constexpr std::u32string_view SATZZEICHEN = U",.;:!?)]»«“”";
  constexpr double KLEINER = 0.8, HOCH = 0.15;  // font sizes
  const std::u32string& zeichen = text(s.objekt).zeichen;
  if (zeichen.empty() || SATZZEICHEN.find(zeichen[0]) == SATZZEICHEN.npos) return 0;
  double aus = 0;
  for (auto n = std::ranges::upper_bound(_stuecke, davor.index, {}, &Textstueck::index);
       n != _stuecke.end() && n->index < s.index; ++n)
    if (n->richtung == s.richtung && n->groesse < KLEINER * s.groesse && n->lage.f > s.lage.f + HOCH * s.groesse &&
        n->kasten.mitte().x > davor.kasten.rechts && n->kasten.mitte().x < s.kasten.links)
      aus += raum(*n).value_or(n->kasten).breite();
  return aus;
}

bool Objekttexte::istLuecke(const Textstueck& davor, const Textstueck& s) const {
  const double luecke = std::max(s.kasten.links - davor.kasten.rechts, davor.kasten.links - s.kasten.rechts);
  const double hoehe = std::max(s.kasten.hoehe(), 0.7 * s.groesse);  // of a letter: a hyphen is flat
  if (const double nummer = fussnote(davor, s); nummer > 0)
    return abstand(davor, s).value_or(luecke) - nummer > 0.15 * hoehe;
  // Of a bracket PDFium may tell no more than its ink.
  const auto klammer = [&](const Textstueck& t) {
    return text(t.objekt).zeichen == U"(" || text(t.objekt).zeichen == U")";
  };
  // Of a ligature that the file tells by its letters PDFium knows no width.
  const std::u32string& letter = text(davor.objekt).zeichen;
  const double breiteste = (0.2 + 0.3 * double(letter.size())) * davor.groesse;
  if ((letter.size() == 2 || letter.size() == 3) && letter[0] == 'f' && s.richtung == 0 && davor.richtung == 0 &&
      s.lage.e > davor.lage.e && s.lage.e - davor.lage.e < breiteste && hatMarke(davor.objekt, "Span"))
    return false;
  return luecke > (klammer(davor) || klammer(s) ? 0.25 : 0.15) * hoehe && !schliesstAn(davor, s);
}

std::optional<double> Objekttexte::abstand(const Textstueck& davor, const Textstueck& s) const {
  const auto v = raum(davor), h = raum(s);
  if (!v || !h) return {};
  const double weg = Zeilensystem::von(s).hin.punkt(text(s.objekt).versatz - text(davor.objekt).versatz).x;
  return std::min(std::fabs(h->links - v->rechts + weg), std::fabs(v->links - h->rechts - weg));
}

// A comma alone leaves white that looks like a gap.
bool Objekttexte::schliesstAn(const Textstueck& davor, const Textstueck& s) const {
  const std::optional<double> weg = abstand(davor, s);
  const std::u32string& zeichen = text(s.objekt).zeichen;
  const bool strich = zeichen.size() == 1 && istTrennstrich(zeichen[0]);  // some set it apart where they divide a word
  const double nah = strich ? 0.2 : 0.1;
  return weg && *weg < nah * s.groesse;
}

void Objekttexte::ohneFerneLeere() {
  for (Textstueck& s : _stuecke) {
    const Text& t = text(s.objekt);
    const bool weit = s.kasten.breite() > double(t.zeichen.size() + 1) * s.groesse;  // PDFium can leave the blank out
    if (s.richtung != 0 || (t.zeichen.find(U' ') == t.zeichen.npos && !weit)) continue;
    double links = 1e9, rechts = -1e9;
    std::vector<double> leere;
    for (size_t i = 0; i < t.orte.size(); ++i) {
      double l = 0, r = 0, u = 0, o = 0;
      if (t.orte[i] < 0) continue;
      if (t.zeichen[i] == ' ') {
        if (FPDFText_GetCharOrigin(_seite.get(), t.orte[i], &l, &u)) leere.push_back(l);
      } else if (FPDFText_GetCharBox(_seite.get(), t.orte[i], &l, &r, &u, &o)) {
        links = std::min(links, l);
        rechts = std::max(rechts, r);
      }
    }
    if (links > rechts) continue;
    std::ranges::sort(leere);
    const double fern = FERN * s.groesse;
    for (size_t i = leere.size(); i-- > 0;)
      if (leere[i] < links && links - leere[i] < fern) links = leere[i];
    for (const double x : leere)
      if (x > rechts && x - rechts < fern) rechts = x;
    if (links - s.kasten.links > fern) s.grenzen.links = s.kasten.links = links;
    if (s.kasten.rechts - rechts > fern) s.grenzen.rechts = s.kasten.rechts = rechts;
  }
}

std::vector<std::pair<double, double>> Objekttexte::spannen(const Textstueck& s) const {
  std::vector<std::pair<double, double>> aus;
  const Text& t = text(s.objekt);
  for (size_t i = 0; i < t.orte.size(); ++i) {
    FS_RECTF r;
    if (t.orte[i] >= 0 && !trenntWoerter(t.zeichen[i]) && !FPDFText_IsGenerated(_seite.get(), t.orte[i]) &&
        FPDFText_GetLooseCharBox(_seite.get(), t.orte[i], &r))
      aus.emplace_back(r.left, r.right);
  }
  return aus;
}

// PDFium takes the gaps between spaced letters for blanks.
void Objekttexte::gesperrtVerbinden(const Textstueck& s) {
  const auto ort = _texte.find(s.objekt);
  if (s.richtung != 0 || ort == _texte.end()) return;
  Text& t = ort->second;
  const auto gedacht = [&](size_t i) {
    return t.zeichen[i] == U' ' && (t.orte[i] < 0 || FPDFText_IsGenerated(_seite.get(), t.orte[i]));
  };
  const auto leere = std::ranges::count(t.zeichen, U' ');
  if (t.vonRechts || leere < 2 || 5 * leere < std::ssize(t.orte)) return;  // nearly all
  std::u32string letter;
  std::vector<double> davor;          // the gap before each of them
  std::map<size_t, double> anLeeren;  // how wide the gap is where PDFium put one
  std::optional<double> ende;
  std::optional<size_t> leer;
  for (size_t i = 0; i < t.orte.size(); ++i) {
    FS_RECTF r;
    if (gedacht(i)) leer = i;
    if (t.orte[i] < 0 || t.zeichen[i] == U' ' || !FPDFText_GetLooseCharBox(_seite.get(), t.orte[i], &r)) continue;
    letter += t.zeichen[i];
    davor.push_back(ende ? (r.left - *ende) / s.groesse : 0);
    if (ende && leer) anLeeren[*leer] = davor.back();
    leer.reset();
    ende = r.right;
  }
  const std::vector<bool> punkte = fuehrungspunkte(letter);
  std::vector<double> luecken;
  for (size_t k = 1; k < letter.size(); ++k)
    if (!punkte[k - 1] && !punkte[k]) luecken.push_back(davor[k]);
  const bool nurZiffern = std::ranges::all_of(letter, [](char32_t c) { return c >= U'0' && c <= U'9'; });
  if (sperrung(luecken) == 0 || (nurZiffern && einzelneZahlen(luecken))) return;
  const double grenze = wortgrenze(luecken, false);
  const auto istLeer = [&](size_t i) { return i < t.zeichen.size() && t.zeichen[i] == U' '; };
  for (size_t i = t.zeichen.size(); i-- > 0;) {
    if (!gedacht(i) || (anLeeren[i] > grenze && !istLeer(i - 1) && !istLeer(i + 1))) continue;
    t.zeichen.erase(i, 1);
    t.orte.erase(t.orte.begin() + long(i));
  }
}

std::vector<double> Objekttexte::wortluecken(const Textstuecke& zeile) const {
  constexpr double ENGSTE = 0.15;  // font sizes
  std::vector<std::pair<double, double>> alle;
  for (const Textstueck& s : zeile) {
    const auto hier = spannen(s);
    alle.insert(alle.end(), hier.begin(), hier.end());
  }
  std::ranges::sort(alle);
  std::vector<double> aus;
  for (size_t i = 1; i < alle.size(); ++i)
    if (const double luecke = alle[i].first - alle[i - 1].second; luecke > ENGSTE * zeile[0].groesse)
      aus.push_back(luecke);
  return aus;
}

bool Objekttexte::inLuecken(const std::vector<const Textstueck*>& zeile, const Textstueck& s) const {
  constexpr size_t LANG = 500;  // letters
  if (s.richtung != 0 || _traeger.contains(s.objekt)) return false;
  const auto hier = spannen(s);
  if (hier.empty() || hier.size() > LANG) return false;
  for (const Textstueck* davor : zeile) {
    if (_traeger.contains(davor->objekt) || text(davor->objekt).zeichen.size() > LANG) return false;
    for (const auto& [von, bis] : spannen(*davor))
      for (const auto& [a, b] : hier)
        if (std::min(b, bis) - std::max(a, von) > 0.25 * std::min(b - a, bis - von)) return false;
  }
  return true;
}

bool Objekttexte::verzahnt(const Textstuecke& zeile) const {
  std::vector<const Textstueck*> davor;
  double rechts = -1e9;
  for (const Textstueck& s : zeile) {
    if (_traeger.contains(s.objekt)) continue;
    if (s.richtung == 0 && s.kasten.links < rechts - s.groesse && inLuecken(davor, s)) return true;
    rechts = std::max(rechts, s.kasten.rechts);
    davor.push_back(&s);
  }
  return false;
}

// Whether the places of its letters tell how it is read, not the order of its pieces.
bool Objekttexte::ungeordnet(const Textstuecke& zeile) const {
  return std::ranges::any_of(zeile, [&](const Textstueck& s) { return text(s.objekt).vonRechts; }) ||
         (zeile.size() > 1 && verzahnt(zeile));
}

std::vector<Objekttexte::Zeichen> Objekttexte::nachOrten(const Textstuecke& zeile) const {
  std::vector<Zeichen> alle;
  for (size_t i = 0; i < zeile.size(); ++i) {
    const Text& t = text(zeile[i].objekt);
    for (size_t k = 0; k < t.zeichen.size(); ++k)
      if (const auto hier = ursprung(t, k)) alle.push_back({t.zeichen[k], int(i), t.orte[k], *hier});
  }
  return nachOrten(std::move(alle), Zeilensystem::von(zeile[0]).hin, zeile[0].groesse);
}

// Where the file says other words for a glyph, such as "fi" or a lam with its alef, PDFium does not know how wide it
// is: a gap behind it would divide the word.
std::optional<double> Objekttexte::endeMitErsatztext(int ort, const PdfMatrix& hin, double groesse) const {
  constexpr double BREITESTE = 1.5;  // font sizes: of one glyph
  const FPDF_PAGEOBJECT objekt = FPDFText_GetTextObject(_seite.get(), ort);
  FS_RECTF r;
  if (!objekt || !hatMarke(objekt, "Span") || !FPDFPageObj_GetBounds(objekt, &r.left, &r.bottom, &r.right, &r.top))
    return {};
  const PdfRechteck glyphe = hin.rahmen(pdfRechteck(r));
  return glyphe.breite() < BREITESTE * groesse ? std::optional(glyphe.rechts) : std::nullopt;
}

// With a blank, which has no place on the page, where there is a gap. The points of a letter follow it.
std::vector<Objekttexte::Zeichen> Objekttexte::nachOrten(std::vector<Zeichen> alle, const PdfMatrix& hin,
                                                         double groesse) const {
  constexpr double LUECKE = 0.15, NEBEN_ZEICHEN = 0.25;  // font sizes; of signs PDFium may tell no more than their ink
  struct Platz {
    double von = 0, bis = 0;
    int rang = 0;  // among the signs of one letter
    size_t zeichen = 0;
  };
  std::vector<Platz> letter, punkte;
  for (size_t i = 0; i < alle.size(); ++i) {
    FS_RECTF r;
    const double x = hin.punkt(alle[i].ursprung).x;
    const double breite =
        FPDFText_GetLooseCharBox(_seite.get(), alle[i].ort, &r) ? hin.rahmen(pdfRechteck(r)).breite() : 0;
    if (alle[i].zeichen == ' ' && breite <= 0) continue;  // PDFium has put it into a gap
    const double bis = std::max(x + breite, endeMitErsatztext(alle[i].ort, hin, groesse).value_or(x));
    (vokalzeichen(alle[i].zeichen) ? punkte : letter).push_back({x, bis, 0, i});
  }
  for (Platz p : punkte) {
    double links = 0, rechts = 0, unten = 0, oben = 0;
    if (FPDFText_GetCharBox(_seite.get(), alle[p.zeichen].ort, &links, &rechts, &unten, &oben) && rechts > links)
      p.von = hin.rahmen({links, unten, rechts, oben}).mitte().x;  // fonts place points by their ink
    const auto weg = [&](const Platz& l) { return std::max({0.0, l.von - p.von, p.von - l.bis}); };
    const auto traeger =
        std::min_element(letter.begin(), letter.end(), [&](const Platz& a, const Platz& b) { return weg(a) < weg(b); });
    if (traeger != letter.end()) p = {traeger->von, traeger->von, -1, p.zeichen};
    letter.push_back(p);
  }
  std::ranges::stable_sort(letter, {}, [](const Platz& p) { return std::pair(p.von, p.rang); });
  std::vector<Zeichen> sichtbare;
  std::u16string text;
  std::optional<double> ende;
  for (const Platz& p : letter) {
    const Zeichen& c = alle[p.zeichen];
    const bool worte =
        sichtbare.empty() || (u_isalnum(UChar32(c.zeichen)) && u_isalnum(UChar32(sichtbare.back().zeichen)));
    if (ende && p.von - *ende > (worte ? LUECKE : NEBEN_ZEICHEN) * groesse && c.zeichen != ' ' &&
        sichtbare.back().zeichen != ' ') {
      sichtbare.push_back({U' ', c.stueck, -1, c.ursprung});
      text += u' ';
    }
    sichtbare.push_back(c);
    text += c.zeichen < 0x10000 ? char16_t(c.zeichen) : u'a';
    ende = std::max(ende.value_or(p.bis), p.bis);
  }
  if (std::ranges::none_of(text, buchstabeVonRechts)) return sichtbare;
  const GeleseneZeile gelesen = zeileLesen(text);
  alle.clear();
  for (const size_t i : gelesen.folge) {
    const char16_t c = gelesen.text[alle.size()];
    alle.push_back(sichtbare[i]);
    if (c != text[i]) alle.back().zeichen = c;  // a bracket
  }
  for (size_t i = 1; i < alle.size(); ++i)
    if (alle[i].ursprung == alle[i - 1].ursprung && verkehrteLigatur(alle[i - 1].zeichen, alle[i].zeichen))
      std::swap(alle[i - 1], alle[i]);
  return alle;
}

std::string Objekttexte::zeile(const Textstuecke& zeile) const {
  std::string aus;
  if (ungeordnet(zeile)) {
    // Blanks at both ends of a run against the line's direction stand side by side when it is read.
    for (const Zeichen& c : nachOrten(zeile))
      if (c.zeichen != ' ' || !aus.ends_with(' ')) aus += zeichenUtf8(c.zeichen);
    return aus;
  }
  const Textstueck* davor = nullptr;
  for (const Textstueck& s : zeile) {
    if (_traeger.contains(s.objekt)) continue;
    const std::string text = von(s.objekt);
    if (davor && !aus.ends_with(' ') && !text.starts_with(' ') && istLuecke(*davor, s)) aus += ' ';
    aus += text;
    davor = &s;
  }
  return aus;
}

std::optional<PdfPunkt> Objekttexte::ursprung(const Text& text, size_t i) const {
  PdfPunkt aus;
  const int ort = text.orte[i];
  if (ort < 0 || FPDFText_IsGenerated(_seite.get(), ort) || !FPDFText_GetCharOrigin(_seite.get(), ort, &aus.x, &aus.y))
    return {};
  return aus + text.versatz;
}

std::vector<Objekttexte::Zeichen> Objekttexte::zeichen(const Textstuecke& zeile) const {
  std::vector<Zeichen> aus;
  if (ungeordnet(zeile)) {
    aus = nachOrten(zeile);
    std::erase_if(aus, [](const Zeichen& c) { return c.ort < 0; });
    return aus;
  }
  for (size_t i = 0; i < zeile.size(); ++i) {
    const Text& t = text(zeile[i].objekt);
    for (size_t k = 0; k < t.zeichen.size(); ++k)
      if (const auto hier = ursprung(t, k)) aus.push_back({t.zeichen[k], int(i), t.orte[k], *hier});
  }
  return aus;
}

bool Objekttexte::hatSpalten(const Textstuecke& zeile) const {
  const double weit = (1 + FERN) * zeile.front().groesse;  // with the letter before the gap
  double ende = zeile.front().kasten.links;
  if (std::ranges::none_of(zeile, [&](const Textstueck& s) {
        const bool fern = s.kasten.breite() > weit || s.kasten.links - ende > weit - s.groesse;
        ende = std::max(ende, s.kasten.rechts);
        return fern;
      }))
    return false;
  const PdfMatrix hin = Zeilensystem::von(zeile.front()).hin;
  std::vector<double> orte;
  for (const Textstueck& s : zeile) {
    const Text& t = text(s.objekt);
    for (size_t k = 0; k < t.orte.size(); ++k)
      if (t.zeichen[k] != ' ')
        if (const auto hier = ursprung(t, k)) orte.push_back(hin.punkt(*hier).x);
  }
  std::ranges::sort(orte);
  return std::ranges::adjacent_find(orte, [&](double a, double b) { return b - a > weit; }) != orte.end();
}

// Also where no gap is wide: some have no blank, though the file writes them.
bool Objekttexte::haeltZellen() const {
  constexpr int REIHEN = 4;
  bool leere = false;
  int luecken = 0;
  for (const Textstueck& s : _stuecke) {
    if (haeltZellen(s)) return true;
    const Text& t = text(s.objekt);
    bool hier = false;
    for (size_t i = 1; i + 1 < t.zeichen.size(); ++i) {
      if (t.zeichen[i] != U' ') continue;
      const bool gedacht = t.orte[i] < 0 || FPDFText_IsGenerated(_seite.get(), t.orte[i]) == 1;
      (gedacht ? hier : leere) = true;
    }
    luecken += hier;
  }
  return leere && luecken >= REIHEN;
}

bool Objekttexte::haeltZellen(const Textstueck& s) const {
  if (s.kasten.breite() < FERN * s.groesse || s.senkrecht()) return false;
  if (s.richtung != 0) return hatSpalten({s});
  return std::ranges::any_of(wortluecken({s}), [&](double luecke) { return luecke > mass::WORTLUECKE * s.groesse; });
}

std::optional<Textstuecke> zeileFinden(const Textstuecke& alle, const Objekttexte& texte, const PdfRechteck& rechteck,
                                       std::string_view erwartet) {
  const std::string gesucht = wortlaut(erwartet);
  // In close print the wider rectangle takes in neighbours; the narrow one holds the line alone.
  for (const double spielraum : {SPIELRAUM, 0.01}) {
    const PdfRechteck weit = rechteck.erweitert(spielraum);
    Textstuecke zeile;
    std::ranges::copy_if(alle, std::back_inserter(zeile),
                         [&](const Textstueck& s) { return weit.enthaelt(s.grenzen.mitte()); });
    ohneFremdeLeere(zeile);
    nachRechtsOrdnen(zeile);
    if (!zeile.empty() && wortlaut(texte.zeile(zeile)) == gesucht) return zeile;
    // Raised signs stand in its rectangle too, but form lines of their own.
    for (Textstuecke& teil : alleZeilen(zeile, &texte))
      if (wortlaut(texte.zeile(teil)) == gesucht) return std::move(teil);
    if (zeile.size() > 500) continue;
    std::vector<std::string> einzelne;
    const std::vector<Objekttexte::Abschnitt> folge = texte.lesefolge(zeile);
    for (const Objekttexte::Abschnitt& a : folge) einzelne.push_back(wortlaut(a.text));
    std::set<size_t> dabei;
    for (const size_t i : teilfolge(einzelne, gesucht)) dabei.insert(folge[i].stueck);
    Textstuecke teil;
    for (const size_t i : dabei) teil.push_back(zeile[i]);
    nachRechtsOrdnen(teil);
    if (!teil.empty() && wortlaut(texte.zeile(teil)) == gesucht) return teil;
  }
  return {};
}

// From left to right, so that letters beside their baseline ("LaTeX") find the word that they stand in.
std::vector<Textstuecke> alleZeilen(const Textstuecke& alle, const Objekttexte* texte) {
  // A large first letter stands beside several lines: it belongs to none of them, also where it ends on one's baseline.
  std::map<const Textstueck*, bool> initialen;
  const auto nebenInitiale = [&](const Textstueck& erstes, const Textstueck& s) {
    constexpr double KLEIN = 0.5, HOEHER = 0.8;  // of its size; font sizes
    if (!texte || s.groesse > KLEIN * erstes.groesse) return false;
    const auto [ort, neu] = initialen.try_emplace(&erstes, false);
    if (!neu) return ort->second;
    const std::u32string wort = zuUtf32(getrimmt(texte->von(erstes.objekt)));
    ort->second = wort.size() == 1 && u_isalpha(UChar32(wort[0])) && std::ranges::any_of(alle, [&](const auto& t) {
                    const double luecke = t.kasten.links - erstes.kasten.rechts, hoch = t.lage.f - erstes.lage.f;
                    return t.richtung == erstes.richtung && t.groesse <= KLEIN * erstes.groesse && !t.leer() &&
                           std::fabs(luecke) < t.groesse && hoch > HOEHER * t.groesse && hoch < erstes.groesse;
                  });
    return ort->second;
  };
  // The caption of a photo beside a paragraph: smaller, on a baseline of its own, and further away than a word.
  const auto unterschrift = [&](double hoehe, double luecke, double hier, double dort) {
    constexpr double VERSETZT = 0.03;  // font sizes
    const double em = std::max(hier, dort);
    return hoehe > VERSETZT * em && luecke > mass::LEERE * em && std::fabs(hier - dort) > mass::GLEICH * em;
  };
  constexpr double STUFE = 8;  // points: lines are looked up by their height
  struct Offen {
    double y, groesse, rechts;
    size_t zeile;
  };
  std::vector<std::tuple<int, double, int, const Textstueck*>> folge;
  folge.reserve(alle.size());
  for (const Textstueck& s : alle) folge.emplace_back(s.richtung, s.kasten.links, s.index, &s);
  std::ranges::sort(folge);
  std::vector<std::vector<const Textstueck*>> zeilen;  // pieces are large: moving them costs
  std::map<std::pair<int, double>, std::vector<Offen>> offen;
  for (const auto& [richtung, links, index, stueck] : folge) {
    const Textstueck& s = *stueck;
    const double y = s.lage.f;
    if (s.senkrecht()) {  // columns of signs, each a line of its own
      zeilen.push_back({&s});
      continue;
    }
    const double stufe = std::round(y / STUFE), weit = 1 + std::round(0.3 * std::fabs(s.groesse) / STUFE);
    Offen* beste = nullptr;
    const auto oberhalb = offen.upper_bound({s.richtung, stufe + weit});
    for (auto hier = offen.lower_bound({s.richtung, stufe - weit}); hier != oberhalb; ++hier) {
      std::erase_if(hier->second,
                    [&](const Offen& o) { return s.kasten.links - o.rechts > FERN * std::max(o.groesse, s.groesse); });
      for (Offen& o : hier->second) {
        const double luecke = s.kasten.links - o.rechts, hoehe = std::fabs(o.y - y);
        const bool daneben = luecke > -o.groesse && luecke < FERN * o.groesse;
        if (hoehe < 0.3 * o.groesse && (!beste || hoehe < std::fabs(beste->y - y)) &&
            !nebenInitiale(*zeilen[o.zeile].front(), s) && !unterschrift(hoehe, luecke, o.groesse, s.groesse) &&
            (daneben || (texte && luecke < 0 && hoehe < 0.05 * o.groesse && texte->inLuecken(zeilen[o.zeile], s))))
          beste = &o;
      }
    }
    if (beste) {
      zeilen[beste->zeile].push_back(&s);
      beste->rechts = std::max(beste->rechts, s.kasten.rechts);
    } else {
      offen[{s.richtung, stufe}].push_back({y, s.groesse, s.kasten.rechts, zeilen.size()});
      zeilen.push_back({&s});
    }
  }
  std::ranges::stable_sort(zeilen, {}, [](const std::vector<const Textstueck*>& z) {
    const Textstueck& s = *z.front();
    return std::tuple(std::abs(s.richtung), s.richtung, std::round(-s.lage.f * 10), s.kasten.links);
  });
  std::vector<Textstuecke> aus(zeilen.size());
  for (size_t i = 0; i < zeilen.size(); ++i) {
    aus[i].reserve(zeilen[i].size());
    for (const Textstueck* s : zeilen[i]) aus[i].push_back(*s);
  }
  return aus;
}

std::string schriftName(FPDF_FONT schrift) {
  return schmalLesen(
      [&](char* puffer, unsigned long bytes) { return FPDFFont_GetBaseFontName(schrift, puffer, bytes); });
}

SchriftStil schriftStil(FPDF_FONT schrift) {
  return SchriftStil(schriftName(schrift), FPDFFont_GetFlags(schrift), FPDFFont_GetWeight(schrift));
}

}  // namespace ostrel

#include "data/seiteninhalt/felder/feld_erkennung.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <set>
#include <utility>

#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

namespace {

using Zeichen = Feldspuren::Zeichen;
using Zeichenreihe = std::vector<Zeichen>;

constexpr double RAND = 1;  // of a field in its cell

// ---------------------------------------------------------------- cells

class Raster {
 public:
  Raster(double breite, double hoehe)
      : _flaeche(breite * hoehe),
        _s(std::max({1.0, std::sqrt(_flaeche / 2e6), std::max(breite, hoehe) / 2e4})),
        _spalten(int(std::ceil(breite / _s)) + 2),
        _zeilen(int(std::ceil(hoehe / _s)) + 2),
        _feld(size_t(_spalten) * size_t(_zeilen)) {}

  // Widened along the line, so that corners close.
  void zeichnen(const PdfRechteck& linie, bool waagrecht) {
    const double x = waagrecht ? 2 : 0.5, y = waagrecht ? 0.5 : 2;
    const int links = stelle(linie.links - x, _spalten), rechts = stelle(linie.rechts + x, _spalten);
    for (int zeile = stelle(linie.unten - y, _zeilen), oben = stelle(linie.oben + y, _zeilen); zeile <= oben; ++zeile)
      std::fill_n(_feld.begin() + zeile * _spalten + links, rechts - links + 1, true);
  }

  Rechtecke zellen() {
    Rechtecke aus;
    for (int i = 0; i < int(_feld.size()); ++i)
      if (!_feld[size_t(i)])
        if (const PdfRechteck zelle = fuellen(i); zelle.breite() > 0) aus.push_back(zelle);
    return aus;
  }

 private:
  int stelle(double x, int anzahl) const { return int(std::clamp(std::floor(x / _s) + 1, 0.0, anzahl - 1.0)); }

  // The region around this place as a rectangle; an empty one when it is open or no rectangle.
  PdfRechteck fuellen(int start) {
    int links = _spalten, rechts = 0, unten = _zeilen, oben = 0;
    bool offen = false;
    _wartend.assign(1, start);
    _feld[size_t(start)] = true;
    for (size_t n = 0; n < _wartend.size(); ++n) {
      const int i = _wartend[n], x = i % _spalten, y = i / _spalten;
      links = std::min(links, x);
      rechts = std::max(rechts, x);
      unten = std::min(unten, y);
      oben = std::max(oben, y);
      if (x == 0 || y == 0 || x == _spalten - 1 || y == _zeilen - 1) {
        offen = true;
        continue;
      }
      for (const int nachbar : {i - 1, i + 1, i - _spalten, i + _spalten})
        if (!_feld[size_t(nachbar)]) {
          _feld[size_t(nachbar)] = true;
          _wartend.push_back(nachbar);
        }
    }
    if (offen || double(_wartend.size()) < 0.8 * (rechts - links + 1) * (oben - unten + 1)) return {};
    const PdfRechteck r{(links - 1) * _s, (unten - 1) * _s, rechts * _s, oben * _s};
    return r.flaeche() > _flaeche / 2 ? PdfRechteck{} : r;
  }

  double _flaeche, _s;
  int _spalten, _zeilen;    // with a ring around the page
  std::vector<bool> _feld;  // drawn or visited
  std::vector<int> _wartend{};
};

// ---------------------------------------------------------------- characters

bool istKaestchen(char32_t c) { return std::u32string_view(U"☐□❏❐❑❒▢").find(c) != std::u32string_view::npos; }

std::string ohneEnde(std::string text, std::string_view enden) {
  text = getrimmt(text);
  while (!text.empty() && enden.find(text.back()) != enden.npos) text = getrimmt(text.substr(0, text.size() - 1));
  return text;
}

bool fuellt(char32_t c) { return c == '_' || c == '.' || c == U'…'; }

// Runs of lines and dots to write on become one blank.
std::u32string ohneFuellzeichen(const Zeichenreihe& zeichen) {
  std::u32string aus;
  for (size_t i = 0; i < zeichen.size();) {
    size_t bis = i;
    while (bis < zeichen.size() && fuellt(zeichen[bis].code)) ++bis;
    if (zeichen[i].wortanfang && !aus.empty() && aus.back() != ' ') aus += ' ';
    aus += bis >= i + 2 ? ' ' : zeichen[i].code;
    i = bis >= i + 2 ? bis : i + 1;
  }
  return aus;
}

// Of a letter's height: commas and gaps lie below the letters, quotes above small ones.
constexpr double UEBERSTAND = 0.3;

// Letters tell where a line is. Signs join them: apostrophes stand higher than all others.
std::vector<Zeichenreihe> textzeilen(Zeichenreihe zeichen) {
  // The letters of a ligature stand in one place, in their order.
  std::ranges::stable_sort(
      zeichen, {}, [](const Zeichen& z) { return std::pair(!u_isalnum(UChar32(z.code)), -z.rechteck.mitte().y); });
  std::vector<Zeichenreihe> zeilen;
  Rechtecke massstab;  // a letter of each: the first one may be small and raised
  constexpr double KLEIN = 0.75;
  const auto neben = [](const PdfRechteck& gross, const PdfRechteck& klein) {
    const double y = klein.mitte().y, rand = UEBERSTAND * gross.hoehe();
    return gross.unten - rand <= y && y <= gross.oben + rand;
  };
  for (const Zeichen& z : zeichen) {
    const auto ort = std::ranges::find_if(massstab, [&](const PdfRechteck& g) {
      return neben(g, z.rechteck) || (z.rechteck.hoehe() > g.hoehe() && neben(z.rechteck, g));
    });
    const auto nummer = size_t(ort - massstab.begin());
    if (ort == massstab.end()) {
      zeilen.push_back({z});
      massstab.push_back(z.rechteck);
    } else {
      zeilen[nummer].push_back(z);
      if (ort->hoehe() < KLEIN * z.rechteck.hoehe()) *ort = z.rechteck;
    }
  }
  std::ranges::stable_sort(zeilen, std::greater(), [](const Zeichenreihe& r) { return r[0].rechteck.mitte().y; });
  for (Zeichenreihe& r : zeilen) std::ranges::stable_sort(r, {}, [](const Zeichen& z) { return z.rechteck.links; });
  return zeilen;
}

// Of a ruled table only the nearest cell: the lines of others lie at other heights.
void aufNaechsteZelle(Zeichenreihe& links, const PdfRechteck& feld, const Rechtecke& senkrechte) {
  double ende = -std::numeric_limits<double>::infinity(), anfang = ende;
  for (const Zeichen& z : links)
    if (!fuellt(z.code)) ende = std::max(ende, z.rechteck.links);
  const double hoehe = feld.mitte().y;
  for (const PdfRechteck& s : senkrechte)
    if (s.unten < hoehe && s.oben > hoehe && s.mitte().x <= ende) anfang = std::max(anfang, s.mitte().x);
  std::erase_if(links, [&](const Zeichen& z) { return z.rechteck.mitte().x < anfang; });
}

// The line above or below in running text is no label: it goes on over the field.
bool laeuftVorbei(const Zeichenreihe& zeile, const PdfRechteck& feld, const Zeichenreihe& alle) {
  const PdfRechteck& hier = zeile[0].rechteck;
  const double y = hier.mitte().y;
  if (y >= feld.unten && y <= feld.oben) return false;
  return std::ranges::any_of(alle, [&](const Zeichen& z) {
    const PdfPunkt m = z.rechteck.mitte();
    return m.x > feld.links && m.x < feld.rechts && m.y >= hier.unten - UEBERSTAND * hier.hoehe() && m.y <= hier.oben;
  });
}

// Of the letters' height: wider gaps part words, or what is said.
constexpr double IM_WORT = 0.25, IN_DER_ANGABE = 0.8;

// Where the word begins through which a label would be cut at `x`, or all of its words up to a wider gap.
double anfangBei(const Zeichenreihe& alle, const PdfRechteck& feld, double x, double luecke) {
  Zeichenreihe davor;
  for (const Zeichen& z : alle)
    if (z.rechteck.links <= x && z.rechteck.oben > feld.unten - 2 && z.rechteck.unten < feld.oben + 2)
      davor.push_back(z);
  std::ranges::sort(davor, std::greater(), [](const Zeichen& z) { return z.rechteck.links; });
  double hoehe = 0;
  for (const Zeichen& z : davor) hoehe = std::max(hoehe, z.rechteck.hoehe());
  for (const Zeichen& z : davor) {
    if (z.rechteck.rechts < x - luecke * hoehe) break;
    x = std::min(x, z.rechteck.links);
    if (z.wortanfang && luecke == IM_WORT) break;
  }
  return x;
}

PdfRechteck rahmen(const Zeichenreihe& zeichen) {
  PdfRechteck r = zeichen[0].rechteck;
  for (const Zeichen& z : zeichen) r = r.vereint(z.rechteck);
  return r;
}

double buchstabenhoehe(const Zeichenreihe& zeichen) {
  double aus = 0;
  for (const Zeichen& z : zeichen)
    if (u_isalnum(UChar32(z.code))) aus = std::max(aus, z.rechteck.hoehe());
  return aus;
}

// On which most of the letters stand.
double grundlinie(const Zeichenreihe& zeichen) {
  std::vector<double> unten;
  for (const Zeichen& z : zeichen) unten.push_back(z.rechteck.unten);
  const auto mitte = unten.begin() + long(unten.size() / 2);
  std::ranges::nth_element(unten, mitte);
  return *mitte;
}

// "[ ] no   Allergies:" at the end of a line: what ends with a colon behind a gap is asked by the field below.
void ohneNaechsteFrage(Zeichenreihe& zeile) {
  const double weit = IN_DER_ANGABE * rahmen(zeile).hoehe();
  for (size_t i = zeile.size(); zeile.back().code == U':' && --i > 0;)
    if (zeile[i].rechteck.links - zeile[i - 1].rechteck.rechts > weit)
      zeile.erase(zeile.begin() + long(i), zeile.end());
}

// "ID: DE98   Reference: ____": what stands before a gap has been said.
void ohneVorigeAngabe(Zeichenreihe& zeile) {
  const double weit = IN_DER_ANGABE * rahmen(zeile).hoehe();
  bool wort = false;
  for (size_t i = zeile.size(); --i > 0;) {
    wort = wort || u_isalpha(UChar32(zeile[i].code));
    if (wort && zeile[i].rechteck.links - zeile[i - 1].rechteck.rechts > weit)
      return void(zeile.erase(zeile.begin(), zeile.begin() + long(i)));
  }
}

// A line's pieces between wide gaps.
std::vector<Zeichenreihe> abschnitte(const Zeichenreihe& zeile) {
  const double weit = std::max(12.0, 1.2 * rahmen(zeile).hoehe());
  std::vector<Zeichenreihe> aus;
  for (const Zeichen& z : zeile) {
    if (aus.empty() || z.rechteck.links - aus.back().back().rechteck.rechts > weit) aus.emplace_back();
    aus.back().push_back(z);
  }
  return aus;
}

// "adults and", before the next number
std::string ohneUnd(const std::string& text) {
  for (const std::string_view und : {" und", " and", " et", " y", " e", " ve"})
    if (text.ends_with(und)) return text.substr(0, text.size() - und.size());
  return text;
}

// The text beside a field, up to the next field: to the right of a check box, to the left of a text field. It begins no
// farther away than `weite`.
std::string beschriftung(const Zeichenreihe& alle, const PdfRechteck& feld, const Rechtecke& felder,
                         const Rechtecke& senkrechte, bool rechts, double weite) {
  constexpr size_t LAENGSTE = 40;
  double von = rechts ? 0 : anfangBei(alle, feld, feld.links - weite, IN_DER_ANGABE), bis = 2 * weite + feld.rechts;
  for (const PdfRechteck& f : felder) {
    // Those of the next row may touch it.
    if (std::min(f.oben, feld.oben) - std::max(f.unten, feld.unten) < UEBERSTAND * std::min(f.hoehe(), feld.hoehe()))
      continue;
    if (f.links >= feld.rechts) bis = std::min(bis, f.links);
    if (f.rechts <= feld.links) von = std::max(von, f.rechts);
  }
  Zeichenreihe daneben;
  for (const Zeichen& z : alle) {
    const PdfRechteck& r = z.rechteck;
    const bool nah =
        rechts ? r.links >= feld.rechts - 1 && r.links < bis : r.rechts > von && r.rechts <= feld.links + 1;
    if (nah && r.oben > feld.unten - 2 && r.unten < feld.oben + 2) daneben.push_back(z);
  }
  if (!rechts) aufNaechsteZelle(daneben, feld, senkrechte);
  std::u32string ganz;
  std::vector<Zeichenreihe> zeilen = textzeilen(std::move(daneben));
  const auto beimFeld = [&](const Zeichenreihe& z) {
    const double y = rahmen(z).mitte().y;
    return y > feld.unten && y < feld.oben;
  };
  const bool eigene = std::ranges::any_of(zeilen, beimFeld);
  for (Zeichenreihe& zeile : zeilen) {
    if ((eigene && !beimFeld(zeile)) || laeuftVorbei(zeile, feld, alle)) continue;
    if (rechts && zeile.front().rechteck.links > feld.rechts + weite) continue;
    if (rechts) zeile = abschnitte(zeile).front();
    rechts ? ohneNaechsteFrage(zeile) : ohneVorigeAngabe(zeile);
    if (!ganz.empty()) ganz += ' ';
    ganz += ohneFuellzeichen(zeile);
  }
  const std::u32string text = zuUtf32(ohneEnde(zuUtf8(ganz), ":*"));
  if (text.size() <= LAENGSTE) return zuUtf8(text);
  // Whole words, unless one alone is longer.
  if (rechts) {
    const size_t ende = text.rfind(U' ', LAENGSTE);
    return zuUtf8(text.substr(0, ende == text.npos ? LAENGSTE : ende));
  }
  const size_t anfang = text.size() - LAENGSTE, blank = text.find(U' ', anfang - 1);
  return zuUtf8(text.substr(blank == text.npos ? anfang : blank + 1));
}

// ---------------------------------------------------------------- labelled cells

using Beschriftete = std::vector<std::pair<PdfRechteck, std::string>>;

Beschriftete beschriftetInZelle(const PdfRechteck& zelle, const Zeichenreihe& zeichen, const Rechtecke& kaestchen) {
  Beschriftete aus;
  const std::vector<Zeichenreihe> zeilen = textzeilen(zeichen);
  for (size_t i = 0; i < zeilen.size(); ++i) {
    const PdfRechteck zeile = rahmen(zeilen[i]);
    const double darunter = i + 1 < zeilen.size() ? rahmen(zeilen[i + 1]).oben : zelle.unten;
    const std::vector<Zeichenreihe> teile = abschnitte(zeilen[i]);
    for (size_t k = 0; k < teile.size(); ++k) {
      const std::string text = getrimmt(zuUtf8(ohneFuellzeichen(teile[k])));
      if (!text.ends_with(':')) continue;
      PdfRechteck feld;
      if (teile.size() == 1 && zeile.unten - darunter >= 24) {
        feld = {zelle.links + RAND, darunter + 2, zelle.rechts - RAND, zeile.unten - 1};
      } else {
        feld = {teile[k].back().rechteck.rechts + 3, std::max(zelle.unten + RAND, zeile.unten - 3),
                k + 1 < teile.size() ? teile[k + 1][0].rechteck.links - 3 : zelle.rechts - RAND,
                std::min(zelle.oben - RAND, zeile.oben + 3)};
        if (feld.breite() < 40) continue;
      }
      if (std::ranges::none_of(kaestchen, [&](const PdfRechteck& b) { return b.schneidet(feld); }))
        aus.emplace_back(feld, ohneEnde(text.substr(0, text.size() - 1), "*"));
    }
  }
  return aus;
}

// Small words in the upper left corner of a cell with room below them say what belongs there.
std::optional<std::pair<PdfRechteck, std::string>> unterSchild(const PdfRechteck& zelle, const Zeichenreihe& zeichen,
                                                               double hoechstens) {
  constexpr double OBEN = 5, LINKS = 12, PLATZ = 11, HOECHSTE = 150;
  const std::vector<Zeichenreihe> zeilen = textzeilen(zeichen);
  const PdfRechteck schild = rahmen(zeichen);
  const double platz = schild.unten - zelle.unten, darueber = zelle.oben - schild.oben;
  if (zeilen.size() > 2 || buchstabenhoehe(zeichen) > hoechstens || zelle.hoehe() > HOECHSTE || darueber > OBEN ||
      schild.links - zelle.links > LINKS || platz < std::max(PLATZ, 3 * darueber))
    return {};
  std::string text;
  for (const Zeichenreihe& zeile : zeilen) {
    if (abschnitte(zeile).size() > 1) return {};
    text += (text.empty() ? "" : " ") + zuUtf8(ohneFuellzeichen(zeile));
  }
  return std::pair(PdfRechteck{zelle.links + RAND, zelle.unten + RAND, zelle.rechts - RAND, schild.unten - RAND},
                   ohneEnde(text, ":*"));
}

bool ueberlappt(const PdfRechteck& a, const PdfRechteck& b, double anteil = 0.2) {
  const double x = std::min(a.rechts, b.rechts) - std::max(a.links, b.links);
  const double y = std::min(a.oben, b.oben) - std::max(a.unten, b.unten);
  return x > 0 && y > 0 && x * y >= anteil * std::min(a.flaeche(), b.flaeche());
}

// ---------------------------------------------------------------- cells for single letters

// Boxes of one size side by side, from the left; between groups of them there may be a gap.
std::vector<Rechtecke> kaestchenreihen(Rechtecke kaestchen) {
  constexpr size_t MEISTE = 3000;
  constexpr double GENAU = 2.5, LUECKE = 1.3;  // their edges are whole points
  std::vector<Rechtecke> aus;
  if (kaestchen.size() > MEISTE) return aus;
  std::ranges::sort(kaestchen, {}, &PdfRechteck::links);
  for (const PdfRechteck& k : kaestchen) {
    const auto davor = std::ranges::find_if(aus, [&](const Rechtecke& r) {
      const PdfRechteck& l = r.back();
      return std::fabs(l.mitte().y - k.mitte().y) < GENAU && std::fabs(l.hoehe() - k.hoehe()) < GENAU &&
             std::fabs(l.breite() - k.breite()) < GENAU && k.links > l.rechts - GENAU &&
             k.links - l.rechts < LUECKE * k.breite();
    });
    if (davor == aus.end())
      aus.push_back({k});
    else
      davor->push_back(k);
  }
  return aus;
}

bool gleichWeit(const Rechtecke& reihe) {
  constexpr double GENAU = 1;
  const double schritt = (reihe.back().links - reihe.front().links) / double(reihe.size() - 1);
  for (size_t i = 1; i < reihe.size(); ++i)
    if (std::fabs(reihe[i].links - reihe.front().links - double(i) * schritt) > GENAU) return false;
  return true;
}

// Most touch the next one, and none another above or below: those would be a table to tick.
bool fuerBuchstaben(const Rechtecke& reihe, const Rechtecke& alle) {
  constexpr size_t WENIGSTE = 4;
  constexpr double NAH = 2.5, LINIE = 3.5;  // a thin line can take three whole points
  if (reihe.size() < WENIGSTE) return false;
  size_t dicht = 0;
  for (size_t i = 1; i < reihe.size(); ++i) dicht += reihe[i].links - reihe[i - 1].rechts < LINIE;
  const PdfRechteck& k = reihe.front();
  const auto darueber = [&](const PdfRechteck& a) {
    return a.links < k.rechts - NAH && a.rechts > k.links + NAH &&
           std::fabs(a.mitte().y - k.mitte().y) > k.hoehe() / 2 && a.unten < k.oben + NAH && a.oben > k.unten - NAH;
  };
  return 2 * dicht >= reihe.size() - 1 && std::ranges::none_of(alle, darueber);
}

// ---------------------------------------------------------------- the search

class Suche {
 public:
  explicit Suche(const Feldspuren& spuren) : _s(spuren), _belegt(spuren.felder), _zeichnung(spuren.zeichnung) {
    std::ranges::sort(_zeichnung, {}, &PdfPunkt::y);
  }

  std::vector<Feldvorschlag> lauf() {
    fuellzeichen();
    kaestchen();
    _waagrechte = linienVerbinden(_s.waagrechte, true);
    _senkrechte = linienVerbinden(_s.senkrechte, false);
    const Rechtecke alle = zellenFinden(_waagrechte, _senkrechte, _s.breite, _s.hoehe);
    Rechtecke schmale;
    std::ranges::copy_if(alle, std::back_inserter(schmale), [](const PdfRechteck& z) {
      return z.breite() >= 8 && z.breite() < 30 && z.hoehe() >= 10 && z.hoehe() < 30;
    });
    buchstabenzellen(schmale, alle);
    zellen(alle);
    for (size_t i = 0; i < _waagrechte.size(); ++i) freieLinie(i);
    return benannt();
  }

 private:
  static constexpr double KAESTCHENWEITE = 150;  // as far from a box may its label begin

  struct Fund {
    FeldTyp typ;
    PdfRechteck rechteck;
    std::optional<std::string> name;
    int zellen = 0;
  };

  // What was found earlier wins.
  void annehmen(FeldTyp typ, const PdfRechteck& r, std::optional<std::string> name = {}, int zellen = 0) {
    const auto grund = std::find_if(_s.gruende.rbegin(), _s.gruende.rend(),
                                    [&](const Feldspuren::Grund& g) { return g.rechteck.enthaelt(r.mitte()); });
    if (grund != _s.gruende.rend() && grund->dunkel) return;  // nobody could read what is written there
    if (std::ranges::any_of(_belegt, [&](const PdfRechteck& b) { return ueberlappt(b, r); })) return;
    _belegt.push_back(r);
    _funde.push_back({typ, r, std::move(name), zellen});
  }

  // Somebody has filled it in already: a field would cover that.
  bool beschrieben(const PdfRechteck& linie, char32_t fuellzeichen) const {
    constexpr double HOEHE = 10;
    const PdfRechteck darauf{linie.links, linie.unten, linie.rechts, linie.unten + HOEHE};
    return std::ranges::any_of(_s.zeichen, [&](const Zeichen& z) {
      return z.code != fuellzeichen && darauf.enthaelt(z.rechteck.mitte()) && !getrimmt(zeichenUtf8(z.code)).empty();
    });
  }

  void fuellzeichen() {
    for (const auto& [c, mindestens] : {std::pair{U'_', 3U}, {U'.', 6U}, {U'…', 6U}})
      for (size_t i = 0; i < _s.zeichen.size(); ++i) {
        PdfRechteck r = _s.zeichen[i].rechteck;
        const size_t von = i;
        for (; i < _s.zeichen.size() && _s.zeichen[i].code == c; ++i) r = r.vereint(_s.zeichen[i].rechteck);
        if (i - von >= mindestens && r.breite() >= 20 && !beschrieben(r, c))
          annehmen(FeldTyp::text, {r.links, r.unten, r.rechts, bisDarueber(r)});
      }
  }

  // The words above the line stay free, and the cells of a table that ends there keep their own fields.
  double bisDarueber(const PdfRechteck& linie) const {
    constexpr double HOEHE = 14, NIEDRIGSTE = 10;
    double oben = linie.unten + HOEHE;
    for (const PdfRechteck& w : _s.waagrechte)
      if (w.links < linie.rechts && w.rechts > linie.links && w.unten >= linie.unten + NIEDRIGSTE)
        oben = std::min(oben, w.unten);
    for (const Zeichen& z : _s.zeichen)
      if (const PdfRechteck& r = z.rechteck; r.links < linie.rechts && r.rechts > linie.links &&
                                             r.unten >= linie.unten + NIEDRIGSTE && r.unten < oben &&
                                             !getrimmt(zeichenUtf8(z.code)).empty())
        oben = r.unten;
    return oben;
  }

  // "[ ] yes ( ) no": of the brackets around a blank or a cross, the last one.
  size_t klammernAb(size_t i) const {
    constexpr double ENGSTE = 0.15, WEITESTE = 1.2;  // of their height
    const std::vector<Zeichen>& alle = _s.zeichen;
    const char32_t ende = alle[i].code == U'[' ? U']' : alle[i].code == U'(' ? U')' : 0;
    const auto leer = [&](size_t k) { return alle[k].code == U'_' || getrimmt(zeichenUtf8(alle[k].code)).empty(); };
    if (!ende || (i > 0 && !leer(i - 1) && inReihe(alle[i].rechteck, alle[i - 1].rechteck) &&
                  alle[i].rechteck.links - alle[i - 1].rechteck.rechts < IM_WORT * alle[i].rechteck.hoehe()))
      return i;
    size_t k = i + 1;
    while (k < alle.size() && (leer(k) || (ende == U']' && std::u32string_view(U"xX✓✔✗✘").find(alle[k].code) !=
                                                               std::u32string_view::npos)))
      ++k;
    if (k == i + 1 || k == alle.size() || alle[k].code != ende || !inReihe(alle[i].rechteck, alle[k].rechteck))
      return i;
    const double weite = (alle[k].rechteck.links - alle[i].rechteck.rechts) / alle[i].rechteck.hoehe();
    return weite > ENGSTE && weite < WEITESTE ? k : i;
  }

  // Circles are options to choose from, or the marks of a list below one with dots.
  bool istOption(const Zeichen& kreis) const {
    if (kreis.code != U'○' && kreis.code != U'◯') return false;
    const auto in = [](const char32_t* zeichen) {
      return [s = std::u32string_view(zeichen)](const Zeichen& z) { return s.find(z.code) != s.npos; };
    };
    return std::ranges::none_of(_s.zeichen, in(U"●•▪■")) || std::ranges::any_of(_s.zeichen, [&](const Zeichen& z) {
             return z.code == kreis.code && z.rechteck != kreis.rechteck && inReihe(z.rechteck, kreis.rechteck);
           });
  }

  void kaestchen() {
    bool leer = false;
    for (size_t i = 0; i < _s.zeichen.size(); ++i) {
      const Zeichen& z = _s.zeichen[i];
      const bool davor = std::exchange(leer, getrimmt(zeichenUtf8(z.code)).empty());
      if (const size_t ende = klammernAb(i); ende > i) {
        bool gekreuzt = false;
        for (size_t k = i + 1; k < ende; ++k)
          gekreuzt = gekreuzt || (_s.zeichen[k].code != U'_' && !getrimmt(zeichenUtf8(_s.zeichen[k].code)).empty());
        (gekreuzt ? _gekreuzte : _kaestchen).push_back(z.rechteck.vereint(_s.zeichen[ende].rechteck));
        i = ende;
      } else if (istKaestchen(z.code) || istOption(z)) {
        _kaestchen.push_back(z.rechteck);
      } else if (z.code == U'☑' || z.code == U'☒') {
        _gekreuzte.push_back(z.rechteck);
      } else if (!leer) {
        _text.push_back(z);
        _text.back().wortanfang = davor;
      }
    }
    for (const PdfRechteck& k : _s.kaestchen)
      if (std::ranges::none_of(_text,
                               [&](const Zeichen& z) { return z.code != '_' && ueberlappt(k, z.rechteck, 0.3); }))
        _kaestchen.push_back(k);
    for (const PdfRechteck& k : buchstabenzellen(_kaestchen, _kaestchen)) std::erase(_kaestchen, k);
    for (const PdfRechteck& k : _kaestchen)
      if (!angekreuzt(k)) annehmen(FeldTyp::kontrollkaestchen, k);
    _kaestchen.insert(_kaestchen.end(), _gekreuzte.begin(), _gekreuzte.end());  // they part the others' labels
  }

  // Ticks of forms that came back without their fields, and drawn crosses: an empty box would hide them.
  bool angekreuzt(const PdfRechteck& k) const {
    const double rand = std::min(k.breite(), k.hoehe()) / 4;  // round corners are no cross
    const PdfRechteck innen{k.links + rand, k.unten + rand, k.rechts - rand, k.oben - rand};
    const auto ab = std::ranges::lower_bound(_zeichnung, innen.unten, {}, &PdfPunkt::y);
    const auto bis = std::ranges::upper_bound(_zeichnung, innen.oben, {}, &PdfPunkt::y);
    return std::any_of(ab, bis, [&](const PdfPunkt& p) { return innen.enthaelt(p); }) ||
           std::ranges::any_of(_text, [&](const Zeichen& z) { return innen.enthaelt(z.rechteck.mitte()); });
  }

  // A number is typed into its printed cells as one text. Answers those that are used.
  Rechtecke buchstabenzellen(const Rechtecke& zellen, const Rechtecke& alle) {
    Rechtecke aus;
    for (const Rechtecke& reihe : kaestchenreihen(zellen)) {
      PdfRechteck ganz = reihe.front();
      for (const PdfRechteck& k : reihe) ganz = ganz.vereint(k);
      if (!fuerBuchstaben(reihe, alle) || beschriftetJeZelle(reihe, ganz)) continue;
      const double linie = std::max(0.0, reihe[1].links - reihe[0].rechts) / 2;  // between two cells, and at both ends
      ganz = {ganz.links - linie, ganz.unten, ganz.rechts + linie, ganz.oben};
      annehmen(FeldTyp::text, ganz, {}, gleichWeit(reihe) ? int(reihe.size()) : 0);
      aus.insert(aus.end(), reihe.begin(), reihe.end());
    }
    return aus;
  }

  // Something is written in them, between them, or as a scale above or below each.
  bool beschriftetJeZelle(const Rechtecke& reihe, const PdfRechteck& ganz) const {
    constexpr double NAH = 10;
    if (std::ranges::any_of(_text, [&](const Zeichen& z) {
          return ganz.enthaelt(z.rechteck.mitte()) &&
                 std::u32string_view(U"./-–_").find(z.code) == std::u32string_view::npos;
        }))
      return true;
    size_t eigene = 0;
    for (const PdfRechteck& k : reihe) {
      const PdfRechteck spalte{k.links, k.unten - NAH, k.rechts, k.oben + NAH};
      const auto geteilt = [&](double x) {
        return anfangBei(_text, spalte, x, IM_WORT) < x;
      };  // a label of the whole row
      eigene += std::ranges::any_of(_text, [&](const Zeichen& z) { return spalte.enthaelt(z.rechteck.mitte()); }) &&
                !geteilt(k.links) && !geteilt(k.rechts);
    }
    return 2 * eigene > reihe.size();
  }

  // A picture, or a drawing that does more than round its corners.
  bool gefuellt(const PdfRechteck& zelle) const {
    constexpr double ECKE = 4;
    const PdfRechteck innen = zelle.erweitert(-ECKE), aussen = zelle.erweitert(ECKE);
    return std::ranges::any_of(_s.bilder,
                               [&](const PdfRechteck& b) {
                                 return aussen.enthaelt({b.links, b.unten}) && aussen.enthaelt({b.rechts, b.oben});
                               }) ||
           gezeichnetIn(innen);
  }

  bool gezeichnetIn(const PdfRechteck& r) const {
    const auto von = std::ranges::lower_bound(_zeichnung, r.unten, {}, &PdfPunkt::y);
    const auto bis = std::ranges::upper_bound(_zeichnung, r.oben, {}, &PdfPunkt::y);
    return von < bis && std::any_of(von, bis, [&](const PdfPunkt& p) { return r.links <= p.x && p.x <= r.rechts; });
  }

  // Cells are found in whole points. Low ones need all of their height, or what is filled in gets tiny.
  PdfRechteck bisZuDenLinien(PdfRechteck zelle) const {
    constexpr double NAH = 3;
    const PdfPunkt m = zelle.mitte();
    PdfRechteck aus = zelle.erweitert(NAH);
    for (const PdfRechteck& w : _waagrechte) {
      if (w.links > m.x || w.rechts < m.x) continue;
      if (w.mitte().y < m.y) aus.unten = std::max(aus.unten, w.oben);
      if (w.mitte().y > m.y) aus.oben = std::min(aus.oben, w.unten);
    }
    for (const PdfRechteck& s : _senkrechte) {
      if (s.unten > m.y || s.oben < m.y) continue;
      if (s.mitte().x < m.x) aus.links = std::max(aus.links, s.rechts);
      if (s.mitte().x > m.x) aus.rechts = std::min(aus.rechts, s.links);
    }
    return aus;
  }

  // Bands across the page only part its sections.
  bool istBand(const PdfRechteck& zelle) const { return zelle.hoehe() < 12 && zelle.breite() > 0.85 * _s.breite; }

  // The free corner between the heads of columns and rows.
  bool istTabellenecke(const PdfRechteck& ecke, const Rechtecke& zellen) const {
    constexpr double ANSTOSS = 4;
    const auto gleich = [](double a, double b) { return std::fabs(a - b) < ANSTOSS; };
    const auto beschriftet = [&](const PdfRechteck& z) {
      return std::ranges::any_of(_text, [&](const Zeichen& c) { return z.enthaelt(c.rechteck.mitte()); });
    };
    size_t spalten = 0;
    for (const PdfRechteck& z : zellen) {
      if (!gleich(z.oben, ecke.oben) || !gleich(z.unten, ecke.unten) || z == ecke) continue;
      if (z.links < ecke.links || !beschriftet(z)) return false;
      ++spalten;
    }
    size_t zeilen = 0;
    for (double oben = ecke.unten; zeilen < 2; ++zeilen) {
      const auto darunter = std::ranges::find_if(zellen, [&](const PdfRechteck& z) {
        return gleich(z.oben, oben) && gleich(z.links, ecke.links) && gleich(z.rechts, ecke.rechts);
      });
      if (darunter == zellen.end() || !beschriftet(*darunter)) return false;
      oben = darunter->unten;
    }
    return spalten > 1;
  }

  // A timetable's subjects stand in the upper corner of high cells, too, but their column has a head.
  static bool unterKopf(PdfRechteck zelle, const Rechtecke& zellen, const Rechtecke& volle) {
    constexpr double ANSTOSS = 4;
    const auto darueber = [&](const PdfRechteck& z) {
      return std::fabs(z.unten - zelle.oben) < ANSTOSS && std::fabs(z.links - zelle.links) < ANSTOSS &&
             std::fabs(z.rechts - zelle.rechts) < ANSTOSS && z.oben > zelle.oben;
    };
    for (auto z = std::ranges::find_if(zellen, darueber); z != zellen.end();
         z = std::ranges::find_if(zellen, darueber)) {
      if (std::ranges::find(volle, *z) != volle.end()) return true;
      zelle = *z;
    }
    return false;
  }

  void zellen(Rechtecke zellen) {
    std::ranges::sort(zellen, {}, [](const PdfRechteck& z) { return std::pair(-z.oben, z.links); });
    std::erase_if(zellen, [](const PdfRechteck& z) { return z.breite() < 30 || z.hoehe() < 8; });
    Rechtecke leere;
    std::vector<std::pair<PdfRechteck, Beschriftete>> beschriftete;
    // Larger ones are names in a plan, unless there is more to fill in.
    const double hoechstens = _funde.empty() ? 6.3 : 7.6;
    std::vector<std::pair<PdfRechteck, Beschriftete::value_type>> schilder;
    Rechtecke volle;
    for (const PdfRechteck& zelle : zellen) {
      Zeichenreihe text;
      Rechtecke kaestchen;
      std::ranges::copy_if(_text, std::back_inserter(text),
                           [&](const Zeichen& z) { return zelle.enthaelt(z.rechteck.mitte()); });
      std::ranges::copy_if(_kaestchen, std::back_inserter(kaestchen),
                           [&](const PdfRechteck& k) { return zelle.enthaelt(k.mitte()); });
      if (!text.empty() || !kaestchen.empty()) {
        beschriftete.emplace_back(zelle, beschriftetInZelle(zelle, text, kaestchen));
        if (text.empty() || !kaestchen.empty() || !beschriftete.back().second.empty()) continue;
        if (auto schild = unterSchild(zelle, text, hoechstens); schild && hatWorte(schild->second) && !gefuellt(zelle))
          schilder.emplace_back(zelle, std::move(*schild));
        else
          volle.push_back(zelle);
      } else if (zelle.hoehe() <= 150 && !istBand(zelle) && !gefuellt(zelle) && !istTabellenecke(zelle, zellen)) {
        annehmen(FeldTyp::text, bisZuDenLinien(zelle).erweitert(-RAND));
        leere.push_back(zelle);
      }
    }
    // Beside an empty cell a label is only that, however much room is left behind it.
    constexpr double ANSTOSS = 4;
    for (auto& [zelle, felder] : beschriftete) {
      const bool daneben = std::ranges::any_of(leere, [&](const PdfRechteck& l) {
        return std::fabs(l.links - zelle.rechts) < ANSTOSS && std::fabs(l.unten - zelle.unten) < ANSTOSS &&
               std::fabs(l.oben - zelle.oben) < ANSTOSS;
      });
      for (auto& [feld, name] : felder)
        if (!daneben || feld.rechts < zelle.rechts - RAND || feld.links <= zelle.links + RAND)
          annehmen(FeldTyp::text, feld, std::move(name));
    }
    // In a table such words are its heads, or what it says beside a longer text.
    for (auto& [zelle, schild] : schilder) {
      const auto inZeile = [&](const PdfRechteck& z) {
        return std::fabs(z.unten - zelle.unten) < ANSTOSS && std::fabs(z.oben - zelle.oben) < ANSTOSS;
      };
      const auto darunter = [&](const PdfRechteck& z) {
        return std::fabs(z.oben - zelle.unten) < ANSTOSS && z.links < zelle.rechts - ANSTOSS &&
               z.rechts > zelle.links + ANSTOSS;
      };
      if (std::ranges::none_of(volle, inZeile) && std::ranges::none_of(leere, inZeile) &&
          std::ranges::none_of(leere, darunter) && !unterKopf(zelle, zellen, volle))
        annehmen(FeldTyp::text, schild.first, std::move(schild.second));
    }
  }

  void freieLinie(size_t nummer) {
    const PdfRechteck& l = _waagrechte[nummer];
    const auto stoesstAn = [&](double x) {
      return std::ranges::any_of(_senkrechte, [&](const PdfRechteck& s) {
        return std::fabs(s.mitte().x - x) < 3 && s.unten <= l.oben + 2 && s.oben >= l.unten - 2;
      });
    };
    if (l.breite() < 40 || l.unten < 60 || l.oben > _s.hoehe - 50 || (stoesstAn(l.links) && stoesstAn(l.rechts)))
      return;
    const auto knickt = [&](double x) {
      constexpr double NAH = 4;
      return gezeichnetIn(PdfRechteck{x, l.unten, x, l.oben}.erweitert(NAH));
    };
    if (knickt(l.links) && knickt(l.rechts)) return;  // the side of a figure
    // Underlined words that were taken out leave their colon.
    const PdfRechteck danach{l.rechts - 1, l.unten - 1, l.rechts + 6, l.oben + 12};
    if (std::ranges::any_of(_text,
                            [&](const Zeichen& z) { return z.code == ':' && danach.enthaelt(z.rechteck.mitte()); }))
      return;

    constexpr double HOEHE = 16, AUF_DER_LINIE = 7;
    double anfang = l.links, oben = l.oben + HOEHE;
    bool frei = true;
    const auto hindernis = [&](const PdfRechteck& r, bool kaestchen) {
      if (r.links > l.rechts || r.rechts < l.links || r.unten > l.oben + HOEHE || r.oben < l.oben + 1) return;
      if (r.unten >= l.oben + AUF_DER_LINIE)
        oben = std::min(oben, r.unten - 1);
      else if (kaestchen && r.rechts <= l.mitte().x)
        anfang = std::max(anfang, r.rechts + 3);
      else
        frei = false;
    };
    for (const Zeichen& z : _text) hindernis(z.rechteck, false);
    for (const PdfRechteck& k : _kaestchen) hindernis(k, true);
    for (size_t i = 0; i < _waagrechte.size(); ++i)
      if (i != nummer) hindernis(_waagrechte[i], false);
    const PdfRechteck feld{anfang, l.oben + 1, l.rechts, oben};
    if (frei && feld.breite() >= 40 && feld.hoehe() >= 9) annehmen(FeldTyp::text, feld);
  }

  // Row by row, as one reads: other programs go through them like this.
  std::vector<Fund> gereiht() const {
    std::vector<Fund> aus = _funde;
    std::ranges::sort(aus, std::greater(), [](const Fund& f) { return f.rechteck.mitte().y; });
    for (auto zeile = aus.begin(); zeile != aus.end();) {
      const double mitte = zeile->rechteck.mitte().y;
      const auto ende = std::find_if(zeile, aus.end(), [&](const Fund& f) { return f.rechteck.oben < mitte; });
      std::sort(zeile, ende, [](const Fund& a, const Fund& b) { return a.rechteck.links < b.rechteck.links; });
      zeile = ende;
    }
    return aus;
  }

  // A dot would divide the name into parts, and the leaders before a price are no label.
  static std::string feldname(const std::string& beschriftung) {
    const std::string name = ohneEnde(ersetzt(ersetzt(beschriftung, ".", ""), "…", ""), ",;|");
    const bool leer = name.find_first_not_of("_-:,;| ") == std::string::npos;
    return leer ? "" : name.substr(name.find_first_not_of(",;| "));
  }

  // "8.104,250 m³" is a value, its unit no word. "1. Ort" and "2.1 Ort" are labels.
  static bool hatWorte(const std::string& text) {
    constexpr long EINHEIT = 3;  // letters
    const auto buchstaben = std::ranges::count_if(zuUtf32(text), [](char32_t c) { return u_isalpha(UChar32(c)) != 0; });
    const std::string_view zahl = std::string_view(text).substr(0, text.find_first_not_of("0123456789.,"));
    const size_t komma = zahl.find_last_of(".,");
    const bool dezimal = komma != zahl.npos && zahl.size() - komma > (zahl[komma] == ',' ? 1U : 2U);
    return buchstaben > (dezimal ? EINHEIT : 0);
  }

  // Between the rules below and above it; without them, as high as it is.
  std::pair<double, double> zellenhoehe(const PdfRechteck& zelle) const {
    constexpr double NAH = 3;
    std::optional<double> unten, oben;
    for (const PdfRechteck& w : _waagrechte) {
      const double y = w.mitte().y;
      if (w.links > zelle.links + NAH || w.rechts < zelle.rechts - NAH) continue;
      if (y < zelle.mitte().y) unten = std::max(unten.value_or(y), y);
      if (y > zelle.mitte().y) oben = std::min(oben.value_or(y), y);
    }
    return unten && oben ? std::pair(*unten + RAND, *oben - RAND) : std::pair(zelle.unten, zelle.oben);
  }

  // In the row of this field, from the left.
  Rechtecke zellenDavor(const PdfRechteck& feld) const {
    std::vector<double> linien;
    for (const PdfRechteck& s : _senkrechte)
      if (s.unten < feld.mitte().y && s.oben > feld.mitte().y && s.mitte().x < feld.mitte().x)
        linien.push_back(s.mitte().x);
    std::ranges::sort(linien);
    Rechtecke aus;
    for (size_t i = 1; i < linien.size(); ++i) {
      // A box is lower than a question of two lines.
      const auto [unten, oben] = zellenhoehe({linien[i - 1], feld.unten, linien[i], feld.oben});
      aus.push_back({linien[i - 1], unten, linien[i], oben});
    }
    return aus;
  }

  std::string zellentext(const PdfRechteck& zelle) const {
    Zeichenreihe zeichen;
    for (const Zeichen& z : _text)
      if (const PdfPunkt m = z.rechteck.mitte();
          m.x > zelle.links && m.x < zelle.rechts && z.rechteck.oben > zelle.unten && z.rechteck.unten < zelle.oben)
        zeichen.push_back(z);
    std::string text;
    for (const Zeichenreihe& zeile : textzeilen(std::move(zeichen)))
      text += (text.empty() ? "" : " ") + zuUtf8(ohneFuellzeichen(zeile));
    return hatWorte(text) ? feldname(ohneEnde(text, ":*")) : "";
  }

  // Rows are called by their first cell with words, not by the price beside the field.
  std::string zeilenkopf(const PdfRechteck& feld) const {
    for (const PdfRechteck& zelle : zellenDavor(feld))
      if (std::string text = zellentext(zelle); !text.empty()) return text;
    return "";
  }

  // "Employed | [ ] yes [ ] no | [ ] yes [ ] no": the cell that asks has no answers.
  std::string gefragtInZelle(const PdfRechteck& feld, const Rechtecke& felder) const {
    const Rechtecke zellen = zellenDavor(feld);
    for (auto zelle = zellen.rbegin(); zelle != zellen.rend(); ++zelle)
      if (std::ranges::none_of(felder, [&](const PdfRechteck& f) { return zelle->enthaelt(f.mitte()); }))
        if (std::string text = zellentext(*zelle); !text.empty()) return text;
    return "";
  }

  // The ruled column around a field, from its middle up.
  std::optional<PdfRechteck> spalteUm(const PdfRechteck& feld) const {
    const PdfPunkt m = feld.mitte();
    const PdfRechteck *links = nullptr, *rechts = nullptr;
    for (const PdfRechteck& s : _senkrechte) {
      if (s.unten > m.y || s.oben < m.y) continue;
      const double x = s.mitte().x;
      if (x < m.x && (!links || x > links->mitte().x)) links = &s;
      if (x > m.x && (!rechts || x < rechts->mitte().x)) rechts = &s;
    }
    if (!links || !rechts) return {};
    return PdfRechteck{links->mitte().x, m.y, rechts->mitte().x, std::min(links->oben, rechts->oben)};
  }

  bool alleinInZelle(const PdfRechteck& feld) const {
    const auto spalte = spalteUm(feld);
    if (!spalte) return false;
    const auto [unten, oben] = zellenhoehe({spalte->links, feld.unten, spalte->rechts, feld.oben});
    return zellentext({spalte->links, unten, spalte->rechts, oben}).empty();
  }

  // What stands at the head of the field's column in a ruled table.
  std::string spaltenkopf(const PdfRechteck& feld) const {
    constexpr double NAH = 3;
    const auto gefunden = spalteUm(feld);
    if (!gefunden) return "";
    const PdfRechteck& spalte = *gefunden;
    double boden = spalte.unten;  // of the uppermost cell
    for (const PdfRechteck& w : _waagrechte)
      if (w.links < spalte.links + NAH && w.rechts > spalte.rechts - NAH && w.mitte().y < spalte.oben - NAH)
        boden = std::max(boden, w.mitte().y);
    Zeichenreihe kopf;
    for (const Zeichen& z : _text)
      if (const PdfPunkt p = z.rechteck.mitte(); p.y > boden && spalte.enthaelt(p)) kopf.push_back(z);
    std::u32string text;
    for (const Zeichenreihe& zeile : textzeilen(std::move(kopf)))
      text += (text.empty() ? U"" : U" ") + ohneFuellzeichen(zeile);
    return ohneEnde(zuUtf8(text), ":*");
  }

  std::string daneben(const PdfRechteck& feld, const Rechtecke& felder, bool rechts, double weite) const {
    return feldname(beschriftung(rechts ? _antworten : _text, feld, felder, _s.senkrechte, rechts, weite));
  }

  // "Swims: [ ] yes [ ] no   Vegan: [ ]": a colon or a question mark right before a field asks for what stands there,
  // up to the next question. Its words answer none before it, but where they stand close behind a box that nobody asks
  // for: "[ ] other: ____".
  void fragenFinden(const Rechtecke& felder) {
    constexpr double EINE_ZEILE = 30;
    Rechtecke fragen;
    for (const PdfRechteck& f : felder) {
      const Zeichen* davor = nullptr;
      for (const Zeichen& z : _text)
        if (inReihe(f, z.rechteck) && z.rechteck.mitte().x < f.links &&
            (!davor || z.rechteck.links > davor->rechteck.links))
          davor = &z;
      if (f.hoehe() > EINE_ZEILE || !davor || (davor->code != U':' && davor->code != U'?')) continue;
      const double ende = davor->rechteck.rechts;
      double anfang = anfangBei(_text, f, ende, IN_DER_ANGABE);
      for (const PdfRechteck& g : felder)
        if (inReihe(g, f) && g.links < f.links) anfang = std::max(anfang, g.rechts);
      if (anfang > ende) continue;  // another field stands between
      _gefragte.push_back(f);
      fragen.push_back({anfang, f.unten, ende, f.oben});
    }
    std::erase_if(fragen, [&](const PdfRechteck& frage) {
      return std::ranges::any_of(_kaestchen, [&](const PdfRechteck& k) {
        const double luecke = frage.links - k.rechts;
        return inReihe(k, frage) && luecke > -1 && luecke < IN_DER_ANGABE * k.hoehe() &&
               !std::ranges::count(_gefragte, k);
      });
    });
    _antworten = _text;
    std::erase_if(_antworten, [&](const Zeichen& z) {
      return std::ranges::any_of(fragen, [&](const PdfRechteck& frage) {
        return inReihe(frage, z.rechteck) && z.rechteck.links >= frage.links - 1 && z.rechteck.links < frage.rechts;
      });
    });
  }

  static bool inReihe(const PdfRechteck& a, const PdfRechteck& b) {
    return a.unten <= b.mitte().y && a.oben >= b.mitte().y;
  }

  // Boxes side by side that a question, or an answer to write down, does not part.
  struct Gruppe {
    Rechtecke kaestchen{};
    bool gefragt = false;    // a question stands right before the first
    bool schreiben = false;  // a line to write on follows
    bool davor = false;      // their labels stand before them
  };

  void gruppenBilden(Rechtecke felder) {
    std::ranges::sort(felder, {}, &PdfRechteck::links);
    std::vector<std::pair<PdfRechteck, size_t>> reihen;  // by their first field, with the group that may go on
    constexpr size_t KEINE = std::numeric_limits<size_t>::max();
    for (const PdfRechteck& f : felder) {
      auto reihe =
          std::ranges::find_if(reihen, [&](const auto& r) { return inReihe(r.first, f) || inReihe(f, r.first); });
      if (reihe == reihen.end()) reihe = reihen.insert(reihe, {f, KEINE});
      size_t& gruppe = reihe->second;
      const bool gefragt = std::ranges::count(_gefragte, f) > 0;
      if (std::ranges::count(_kaestchen, f) == 0) {
        if (gruppe != KEINE && !gefragt) _gruppen[gruppe].schreiben = true;
        if (gefragt) gruppe = KEINE;
        continue;
      }
      if (gruppe == KEINE || gefragt) {
        gruppe = _gruppen.size();
        _gruppen.push_back({.gefragt = gefragt});
      }
      _gruppen[gruppe].kaestchen.push_back(f);
    }
    for (Gruppe& g : _gruppen) g.davor = beschriftungDavor(g, felder);
  }

  // To the nearest letter of its line.
  double luecke(const PdfRechteck& kaestchen, bool rechts) const {
    double aus = std::numeric_limits<double>::infinity();
    for (const Zeichen& z : rechts ? _antworten : _text) {
      const double weg = rechts ? z.rechteck.links - kaestchen.rechts : kaestchen.links - z.rechteck.rechts;
      if (weg > -1 && inReihe(kaestchen, z.rechteck)) aus = std::min(aus, std::max(weg, 0.5));
    }
    return aus;
  }

  // "yes [ ], namely": what was said before the box goes on.
  bool vorKomma(const PdfRechteck& kaestchen) const {
    constexpr double NAH = 4;
    return std::ranges::any_of(_text, [&](const Zeichen& z) {
      return z.code == U',' && std::fabs(z.rechteck.links - kaestchen.rechts) < NAH &&
             z.rechteck.oben > kaestchen.unten - NAH && z.rechteck.unten < kaestchen.oben;
    });
  }

  // Words belong to the box that they are nearer to. Where that does not tell, "Tank full [ ] Tyres [ ]" begins with a
  // label and ends with a box. Several boxes behind one question are its answers. One box that clearly follows its
  // words tells it for all those that are as near to both sides.
  bool beschriftungDavor(const Gruppe& g, const Rechtecke& felder) const {
    constexpr double NAEHER = 0.6;
    size_t links = 0, rechts = 0;
    bool klar = false;
    for (const PdfRechteck& k : g.kaestchen) {
      const double davor = luecke(k, false);
      const bool komma = vorKomma(k);
      const double danach = komma ? std::numeric_limits<double>::infinity() : luecke(k, true);
      const bool weit = danach > IN_DER_ANGABE * k.hoehe();
      links += davor < NAEHER * danach && (!g.gefragt || weit);
      rechts += danach < NAEHER * davor;
      klar = klar || komma || (davor < NAEHER * danach && weit && k != g.kaestchen.back());
    }
    if (rechts == g.kaestchen.size() || daneben(g.kaestchen.front(), felder, false, KAESTCHENWEITE).empty())
      return false;
    if (links == g.kaestchen.size() || (klar && rechts == 0)) return true;
    return !g.schreiben && (!g.gefragt || g.kaestchen.size() == 1) &&
           daneben(g.kaestchen.back(), felder, true, KAESTCHENWEITE).empty();
  }

  // A field without a label of its own is called by its row and its column.
  std::string ausTabelle(const PdfRechteck& feld, const Rechtecke& felder) const {
    const PdfRechteck* erstes = &feld;  // of its row
    for (const PdfRechteck& f : felder)
      if (f.unten < feld.mitte().y && f.oben > feld.mitte().y && f.links < erstes->links) erstes = &f;
    std::string zeile = zeilenkopf(*erstes);
    if (zeile.empty()) zeile = daneben(*erstes, felder, false, _s.breite);
    return getrimmt(zeile + " " + feldname(spaltenkopf(feld)));
  }

  // What stands in the next cell is no label of a box when its column has a head. "Yes" alone says nothing in a table
  // of all answers: the question comes first.
  std::string kaestchenname(const PdfRechteck& feld, const Rechtecke& felder) const {
    constexpr double RAND = 2;
    const Gruppe& gruppe =
        *std::ranges::find_if(_gruppen, [&](const Gruppe& g) { return std::ranges::count(g.kaestchen, feld) > 0; });
    const bool frei = spaltenkopf(feld).empty();
    if (frei && gruppe.davor) return hinterFrage(gruppe, feld, felder);
    double zelle = KAESTCHENWEITE;
    for (const PdfRechteck& s : _senkrechte)
      if (const double x = s.mitte().x - feld.rechts; x > RAND && s.unten < feld.mitte().y && s.oben > feld.mitte().y)
        zelle = std::min(zelle, x);
    std::string name = daneben(feld, felder, true, zelle);
    if (name.empty() && frei) name = daneben(feld, felder, true, KAESTCHENWEITE);
    if (!name.empty() && !gruppe.gefragt) return getrimmt(gefragtInZelle(feld, felder) + " " + name);
    if (name.empty()) return name;
    std::string frage = daneben(gruppe.kaestchen.front(), felder, false, KAESTCHENWEITE);
    if (frage.empty()) frage = daneben(gruppe.kaestchen.front(), felder, false, _s.breite);
    return getrimmt(frage + " " + name);
  }

  // "Swims: yes [ ] no [ ]"
  std::string hinterFrage(const Gruppe& gruppe, const PdfRechteck& feld, const Rechtecke& felder) const {
    std::string frage, name;
    for (const PdfRechteck& k : gruppe.kaestchen) {
      name = daneben(k, felder, false, KAESTCHENWEITE);
      if (const size_t ende = name.find(": "); ende != name.npos) {
        frage = name.substr(0, ende) + " ";
        name = name.substr(ende + 2);
      }
      if (k == feld) break;
    }
    return frage + name;
  }

  // "Zurück: ____ Kästen ____ Fässer": one noun behind each line of an answer says what is counted there. So does each
  // word of "We are ____ adults and ____ children", where no colon asks.
  std::string mitEinheit(const PdfRechteck& feld, const Rechtecke& felder) const {
    Rechtecke reihe;
    std::ranges::copy_if(felder, std::back_inserter(reihe), [&](const PdfRechteck& f) { return inReihe(f, feld); });
    std::ranges::sort(reihe, {}, &PdfRechteck::links);
    const auto gefragt = [&](const PdfRechteck& f) { return std::ranges::count(_gefragte, f) > 0; };
    const auto hier = std::ranges::find(reihe, feld), ende = std::find_if(hier + 1, reihe.end(), gefragt);
    const auto gefragtes = std::find_if(std::reverse_iterator(hier + 1), reihe.rend(), gefragt);
    const auto erstes = gefragtes == reihe.rend() ? reihe.begin() : gefragtes.base() - 1;
    if (ende - erstes < 2) return "";
    const auto dahinter = [&](const PdfRechteck& f) {
      const bool nah = luecke(f, true) < IN_DER_ANGABE * f.hoehe() && !std::ranges::count(_kaestchen, f);
      return nah ? daneben(f, felder, true, KAESTCHENWEITE) : "";
    };
    const bool aufzaehlung =
        std::any_of(erstes, ende, [&](const PdfRechteck& f) { return ohneUnd(dahinter(f)) != dahinter(f); });
    if (gefragtes == reihe.rend() && !aufzaehlung) return "";
    const auto einheit = [&](const PdfRechteck& f) {
      const std::string wort = ohneUnd(dahinter(f));
      const bool eines = !wort.empty() && wort.find(' ') == wort.npos;
      return eines && (aufzaehlung || u_isupper(UChar32(zuUtf32(wort)[0]))) ? wort : "";
    };
    if (std::any_of(erstes, ende, [&](const PdfRechteck& f) { return einheit(f).empty(); })) return "";
    return daneben(*erstes, felder, false, _s.breite) + " " + einheit(feld);
  }

  std::string nameFuer(const Fund& f, const Rechtecke& felder) const {
    constexpr double NAH = 200;
    if (f.name) return feldname(*f.name);
    if (f.typ == FeldTyp::text)
      if (std::string name = mitEinheit(f.rechteck, felder); !name.empty()) return name;
    std::string name = f.typ == FeldTyp::kontrollkaestchen ? kaestchenname(f.rechteck, felder)
                                                           : daneben(f.rechteck, felder, false, NAH);
    if (name.empty() && f.typ == FeldTyp::text) name = daneben(f.rechteck, felder, false, _s.breite);
    if (!hatWorte(name))
      if (std::string genauer = ausTabelle(f.rechteck, felder); hatWorte(genauer)) name = std::move(genauer);
    if (f.typ == FeldTyp::text) {
      if (name.empty()) name = ausVorigerZeile(f.rechteck, felder);
      if (name.empty()) name = unterDerLinie(f.rechteck, felder);
      if (name.empty()) name = feldname(ohneEnde(zuUtf8(ohneFuellzeichen(worteDarueber(f.rechteck, felder))), ":*"));
    }
    return name.empty() ? feldname(spaltenkopf(f.rechteck)) : name;  // "€" alone
  }

  // The words in the nearest row that begins between these heights; none where that row has fields of its own.
  std::vector<Zeichenreihe> zeileBei(double unten, double oben, bool unterste, const Rechtecke& felder) const {
    Zeichenreihe zeichen;
    for (const Zeichen& z : _text) {
      const bool linie = fuellt(z.code) && z.rechteck.mitte().y >= oben;  // to write on, close above the words
      if (!linie && z.rechteck.oben > unten && z.rechteck.unten < oben + z.rechteck.hoehe()) zeichen.push_back(z);
    }
    std::vector<Zeichenreihe> zeilen = textzeilen(std::move(zeichen));
    std::erase_if(zeilen, [&](const Zeichenreihe& zeile) {
      const double y = rahmen(zeile).mitte().y;
      return y <= unten || y >= oben;
    });
    if (zeilen.empty()) return {};
    const Zeichenreihe& zeile = unterste ? zeilen.back() : zeilen.front();
    const double y = rahmen(zeile).mitte().y;
    if (std::ranges::any_of(felder, [y](const PdfRechteck& f) { return f.unten < y && f.oben > y; })) return {};
    return abschnitte(zeile);
  }

  bool inZelle(const PdfRechteck& feld) const {
    constexpr double ANSTOSS = 4;
    return std::ranges::any_of(_senkrechte, [&](const PdfRechteck& s) {
      const double x = s.mitte().x, y = feld.mitte().y;
      return s.unten < y && s.oben > y && std::min(std::fabs(x - feld.links), std::fabs(x - feld.rechts)) < ANSTOSS;
    });
  }

  // "[ ] other:" ends a line, and its gap begins the next one: it found no room there any more. A heading is no such
  // line: smaller words below the gap say what it is for.
  std::string ausVorigerZeile(const PdfRechteck& luecke, const Rechtecke& felder) const {
    constexpr double SUCHE = 20, BUENDIG = 6, BLANK = 2, NAH = 200;
    constexpr double ZEILENABSTAND = 2, KLEINER = 0.85;  // of the letters' height
    double rand = 0;
    Zeichenreihe davor;
    for (const Zeichen& z : _text) {
      const double y = z.rechteck.mitte().y;
      rand = std::max(rand, z.rechteck.rechts);
      if (y > luecke.oben && y < luecke.oben + SUCHE) davor.push_back(z);
    }
    if (davor.empty() || inZelle(luecke)) return "";
    const Zeichenreihe zeile = textzeilen(std::move(davor)).back();
    if (rahmen(zeile).unten - luecke.unten > ZEILENABSTAND * rahmen(zeile).hoehe()) return "";
    for (const Zeichenreihe& darunter : zeileBei(luecke.unten - SUCHE, luecke.unten, false, felder))
      if (buchstabenhoehe(darunter) < KLEINER * buchstabenhoehe(zeile)) return "";
    const Zeichenreihe teil = abschnitte(zeile).back();
    const PdfRechteck& ende = teil.back().rechteck;
    const PdfRechteck dahinter{ende.rechts + BLANK, ende.unten, ende.rechts + BLANK + luecke.breite(), ende.oben};
    const bool hatSeinFeld = std::ranges::any_of(felder, [&](const PdfRechteck& f) {  // below the last label
      return f != luecke && inReihe(luecke, f) && std::fabs(f.links - teil[0].rechteck.links) < BUENDIG;
    });
    if (fuellt(teil.back().code) || hatSeinFeld || dahinter.rechts < rand) return "";
    return daneben(dahinter, felder, false, NAH);
  }

  // The line right above this one, with no words between them: an answer may take several.
  const PdfRechteck* zeileDavor(const PdfRechteck& feld, const Rechtecke& felder) const {
    constexpr double WEITESTE = 30, BUENDIG = 6;
    if (inZelle(feld)) return nullptr;
    const auto darueber = [&](const PdfRechteck& f) {
      const double schritt = f.unten - feld.unten;
      const PdfRechteck zwischen{std::max(f.links, feld.links), feld.unten, f.rechts, f.unten};
      return schritt > RAND && schritt < WEITESTE && std::fabs(f.rechts - feld.rechts) < BUENDIG &&
             !std::ranges::count(_kaestchen, f) && std::ranges::none_of(_text, [&](const Zeichen& z) {
               return !fuellt(z.code) && zwischen.enthaelt(z.rechteck.mitte());
             });
    };
    const auto da = std::ranges::find_if(felder, darueber);
    return da == felder.end() ? nullptr : &*da;
  }

  // "Place, date" and "Signature" stand below the lines to write them on.
  std::string unterDerLinie(const PdfRechteck& feld, const Rechtecke& felder) const {
    constexpr double NAH = 18, UEBER = 20;
    constexpr size_t MEISTE = 6;  // words
    if (inZelle(feld)) return "";
    for (const Zeichenreihe& teil : zeileBei(feld.unten - NAH, feld.unten, false, felder)) {
      const PdfRechteck r = rahmen(teil);
      const std::string text = zuUtf8(ohneFuellzeichen(teil));
      const bool satz = std::string_view(".:?!").find(text.back()) != std::string_view::npos;
      if (!satz && woerter(text).size() <= MEISTE && r.mitte().x > feld.links && r.mitte().x < feld.rechts &&
          r.links > feld.links - UEBER && r.rechts < feld.rechts + UEBER)
        return stehtDarueber(feld, feld.unten - grundlinie(teil), felder) ? "" : feldname(text);
    }
    return "";
  }

  // "What I liked" and "What I did not like" stand as near above their lines as these words below one, or nearer.
  bool stehtDarueber(const PdfRechteck& feld, double weg, const Rechtecke& felder) const {
    constexpr double GENAU = 4;  // lines of characters lie below those of the letters
    const PdfRechteck* erste = &feld;
    while (const PdfRechteck* davor = zeileDavor(*erste, felder)) erste = davor;
    const Zeichenreihe worte = worteDarueber(*erste, felder);
    return !worte.empty() && worte.back().code != U'.' && grundlinie(worte) - erste->unten < weg + GENAU;
  }

  // Cells for single letters often stand below their label, and so do boxes for remarks, farther below its colon.
  Zeichenreihe worteDarueber(const PdfRechteck& feld, const Rechtecke& felder) const {
    constexpr double NAH = 20, MIT_DOPPELPUNKT = 34, UEBER = 6;
    for (const double weite : {NAH, MIT_DOPPELPUNKT})
      for (const Zeichenreihe& teil : zeileBei(feld.oben, feld.oben + weite, true, felder))
        if (const double x = teil.front().rechteck.links;
            x > feld.links - UEBER && x < feld.rechts && (weite == NAH || teil.back().code == U':'))
          return teil;
    return {};
  }

  // "by floor space" stands beside many amounts of a table, and "in order" in many cells of its rows: who adds up or
  // reads the answers cannot tell them apart. All fields of such a column are called by it and their row.
  std::vector<std::string> unterschieden(const std::vector<Fund>& funde, const Rechtecke& felder) const {
    std::vector<std::string> namen;
    std::map<std::string, int> anzahl;
    for (const Fund& f : funde) {
      std::string name = nameFuer(f, felder);
      const PdfRechteck* davor = name.empty() && f.typ == FeldTyp::text ? zeileDavor(f.rechteck, felder) : nullptr;
      const auto erste = davor ? std::ranges::find(funde, *davor, &Fund::rechteck) : funde.end();
      if (size_t(erste - funde.begin()) < namen.size()) name = namen[size_t(erste - funde.begin())];
      ++anzahl[namen.emplace_back(std::move(name))];
    }
    std::vector<std::string> koepfe;
    std::set<std::string> unklare;
    for (size_t i = 0; i < funde.size(); ++i) {
      koepfe.push_back(zeilenkopf(funde[i].rechteck).empty() ? "" : feldname(spaltenkopf(funde[i].rechteck)));
      if (anzahl[namen[i]] > 1 && hatWorte(koepfe[i])) unklare.insert(koepfe[i]);
    }
    for (size_t i = 0; i < funde.size(); ++i) {
      if (!unklare.contains(koepfe[i])) continue;
      const std::string zeile = zeilenkopf(funde[i].rechteck), ort = zeile + " " + koepfe[i];
      if (alleinInZelle(funde[i].rechteck))
        namen[i] = ort;
      else if (!namen[i].starts_with(ort))
        namen[i] = ort + " " + getrimmt(namen[i].starts_with(zeile) ? namen[i].substr(zeile.size()) : namen[i]);
    }
    return namen;
  }

  // Only the first of the boxes below a heading has it right above: those who choose what a total counts, or read the
  // values elsewhere, find "Amount 2" and not "Text field 12".
  static std::string nameDarueber(const std::vector<Fund>& funde, const std::vector<std::string>& namen, size_t hier) {
    constexpr double GLEICH = 2, HOECHSTE = 30;  // points; higher ones are drawings or rooms
    const PdfRechteck& r = funde[hier].rechteck;
    if (r.hoehe() > HOECHSTE) return "";
    for (size_t i = hier; i-- > 0;) {
      const PdfRechteck& a = funde[i].rechteck;
      if (funde[i].typ == FeldTyp::text && std::fabs(a.links - r.links) < GLEICH &&
          std::fabs(a.rechts - r.rechts) < GLEICH && std::fabs(a.hoehe() - r.hoehe()) < GLEICH)
        return a.unten - r.oben < r.hoehe() ? namen[i] : "";
    }
    return "";
  }

  std::vector<Feldvorschlag> benannt() {
    std::vector<Feldvorschlag> aus;
    std::set<std::string> vergeben;
    Rechtecke felder = _s.felder;
    felder.insert(felder.end(), _gekreuzte.begin(), _gekreuzte.end());
    for (const Fund& f : _funde) felder.push_back(f.rechteck);
    fragenFinden(felder);
    gruppenBilden(felder);
    const std::vector<Fund> funde = gereiht();
    std::vector<std::string> namen = unterschieden(funde, felder);
    for (size_t i = 0; i < funde.size(); ++i) {
      const Fund& f = funde[i];
      if (namen[i].empty() && f.typ == FeldTyp::text) namen[i] = nameDarueber(funde, namen, i);
      std::string name = namen[i];
      if (name.empty()) name = f.typ == FeldTyp::kontrollkaestchen ? tr("Kontrollkästchen") : tr("Textfeld##Formular");
      const std::string grundname = name;
      for (int n = 2; !vergeben.insert(name).second; ++n) name = grundname + " " + std::to_string(n);
      aus.push_back({f.typ, f.rechteck, std::move(name), f.zellen});
    }
    return aus;
  }

  const Feldspuren& _s;
  Rechtecke _belegt;
  std::vector<PdfPunkt> _zeichnung;        // from below
  Rechtecke _waagrechte{}, _senkrechte{};  // whole lines
  Rechtecke _kaestchen{};                  // drawn or as characters
  Rechtecke _gekreuzte{};                  // those that are printed with their cross
  Zeichenreihe _text{};                    // all that can belong to a label
  Zeichenreihe _antworten{};               // without what asks for the next field
  Rechtecke _gefragte{};                   // fields right behind a question
  std::vector<Gruppe> _gruppen{};
  std::vector<Fund> _funde{};
};

}  // namespace

void Feldspuren::pfadEinordnen(const Linienzug& punkte) {
  if (punkte.size() < 2) return;
  const PdfRechteck r = PdfRechteck::ausPunkten(punkte);
  const double w = r.breite(), h = r.hoehe();
  if (punkte.size() > 3 && punkte.size() <= 6 && punkte.front() == punkte.back()) {
    if (w >= 5 && w <= 20 && std::fabs(w - h) <= 3) return kaestchen.push_back(r);
    if (w <= 3 && h <= 3) return;
    if (h <= 3) return waagrechte.push_back(r);
    if (w <= 3) return senkrechte.push_back(r);
  }
  for (size_t i = 1; i < punkte.size(); ++i) {
    const PdfRechteck linie = PdfRechteck::ausPunkten(punkte[i - 1], punkte[i]);
    if (linie.hoehe() < 1 && linie.breite() >= 3)
      waagrechte.push_back(linie);
    else if (linie.breite() < 1 && linie.hoehe() >= 3)
      senkrechte.push_back(linie);
    else if (linie.breite() >= 1 && linie.hoehe() >= 1)
      schraege(punkte[i - 1], punkte[i]);
  }
}

void Feldspuren::schraege(PdfPunkt von, PdfPunkt nach) {
  constexpr double ABSTAND = 5;
  const PdfPunkt weg{nach.x - von.x, nach.y - von.y};
  const int schritte = int(std::min(1000.0, std::ceil(std::hypot(weg.x, weg.y) / ABSTAND)));
  for (int i = 0; i < schritte; ++i) {
    const double t = (i + 0.5) / schritte;
    zeichnung.push_back({von.x + t * weg.x, von.y + t * weg.y});
  }
}

Rechtecke linienVerbinden(Rechtecke linien, bool waagrecht) {
  constexpr double DANEBEN = 1.5, LUECKE = 3;
  const auto ort = [&](const PdfRechteck& r) { return waagrecht ? r.mitte().y : r.mitte().x; };
  const auto von = [&](const PdfRechteck& r) { return waagrecht ? r.links : r.unten; };
  const auto bis = [&](const PdfRechteck& r) { return waagrecht ? r.rechts : r.oben; };
  std::ranges::sort(linien, {}, [&](const PdfRechteck& r) { return std::pair(ort(r), von(r)); });
  Rechtecke aus;
  for (const PdfRechteck& r : linien) {
    const auto daneben = std::find_if(aus.rbegin(), aus.rend(), [&](const PdfRechteck& o) {
      return ort(r) - ort(o) > DANEBEN || (von(r) <= bis(o) + LUECKE && von(o) - LUECKE <= bis(r));
    });
    if (daneben == aus.rend() || ort(r) - ort(*daneben) > DANEBEN)
      aus.push_back(r);
    else
      *daneben = daneben->vereint(r);
  }
  return aus;
}

Rechtecke zellenFinden(const Rechtecke& waagrechte, const Rechtecke& senkrechte, double breite, double hoehe) {
  if (!(breite > 0) || !(hoehe > 0)) return {};
  Raster raster(breite, hoehe);
  for (const PdfRechteck& l : waagrechte) raster.zeichnen(l, true);
  for (const PdfRechteck& l : senkrechte) raster.zeichnen(l, false);
  return raster.zellen();
}

std::vector<Feldvorschlag> felderVorschlagen(const Feldspuren& spuren) { return Suche(spuren).lauf(); }

}  // namespace ostrel

#include "data/modell/text/schreibzeile.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>
#include <utility>

#include <unicode/uchar.h>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

using Linien = std::vector<std::pair<PdfPunkt, PdfPunkt>>;

// In font sizes. All places are turned so that the text runs to the right.
constexpr double VERSAL = 0.72;  // the height of capitals and digits
constexpr double UNTERLAENGE = 0.22;
constexpr double GETROFFEN = 0.15;  // a tap as near as this is on the letters
constexpr double DARUEBER = 0.25;   // from a rule up to the text on it
constexpr double DANEBEN = 0.5;     // beside them, between the lines of a list: it means the nearer one
constexpr double UMKREIS = 4;       // what is farther away does not matter

struct Zeile {  // a printed one
  double grund = 0, groesse = 0;
  double links = 1e9, rechts = -1e9;
  double x = 0, weit = 1e9;  // of its nearest letter, and from there to the tap
  bool wort = false;         // there are letters right above or below the tap
  bool leer = false;         // there is a blank to write on

  double oben() const { return grund + VERSAL * groesse; }
  double mitte() const { return (grund + oben()) / 2; }
  double abstand(double y) const { return std::max({grund - y, y - oben(), 0.0}) / groesse; }
};

bool hatUnterlaenge(char16_t c) {
  return std::u16string_view(u"gjpqyQJçşþβγζημξρςφχψруфцщд").find(c) != std::u16string_view::npos;
}

// The letters near the tap tell the baseline: cells of one row may stand at different heights.
std::optional<Zeile> zeileLesen(const SeitenZeichen& z, size_t von, size_t bis, const Lesart& lesart, PdfPunkt p,
                                double groesse) {
  constexpr size_t GENUG = 9;
  std::vector<std::pair<double, PdfRechteck>> buchstaben, tiefe;  // by their distance
  std::optional<double> linie;                                    // a blank to write on
  Zeile aus;
  for (size_t i = von; i < bis; ++i) {
    const char16_t c = z.text[i];
    if (u_isUWhiteSpace(c) || z.rechtecke[i].leer()) continue;
    const PdfRechteck r = lesart.hin(z.rechtecke[i]);
    const double weit = std::max({0.0, r.links - p.x, p.x - r.rechts});
    aus.links = std::min(aus.links, r.links);
    aus.rechts = std::max(aus.rechts, r.rechts);
    const bool strich = c == u'_' || c == u'.' || c == u'…';
    if (weit < aus.weit) aus.weit = weit, aus.x = r.mitte().x, aus.leer = strich && weit < 0.3 * groesse;
    if (u_isalnum(c))
      (hatUnterlaenge(c) ? tiefe : buchstaben).emplace_back(weit, r);
    else if (strich)
      linie = c == u'_' ? r.oben + 0.1 * groesse : r.unten;
  }
  if (buchstaben.empty()) buchstaben = std::move(tiefe);
  if (buchstaben.empty() && !linie) return {};
  if (buchstaben.empty()) {
    aus.grund = *linie;
    aus.groesse = groesse;
    return aus;
  }
  std::ranges::stable_sort(buchstaben, {}, [](const auto& b) { return b.first; });
  buchstaben.resize(std::min(buchstaben.size(), GENUG));
  std::vector<double> unten;
  for (const auto& [_, r] : buchstaben) {
    unten.push_back(r.unten);
    aus.groesse = std::max(aus.groesse, r.hoehe() / VERSAL);
  }
  std::ranges::nth_element(unten, unten.begin() + long(unten.size() / 2));
  aus.grund = unten[unten.size() / 2];
  aus.wort = buchstaben.front().first < 0.3 * aus.groesse;  // or on a blank between two
  return aus;
}

std::vector<Zeile> zeilenUm(const SeitenZeichen& z, const Lesart& lesart, PdfPunkt p, int drehung, double groesse) {
  constexpr char16_t ENDEN[] = {u'\r', u'\n', TRENNMARKE, 0};
  std::vector<Zeile> aus;
  const size_t anzahl = std::min(z.text.size(), z.rechtecke.size());
  for (size_t von = 0, bis = 0; von < anzahl; von = bis + 1) {
    bis = std::min(z.text.find_first_of(ENDEN, von), anzahl);
    const auto nahe = [&](const PdfRechteck& r) {
      return !r.leer() && std::fabs(lesart.hin(r.mitte()).y - p.y) < UMKREIS * groesse;
    };
    if (std::none_of(z.rechtecke.begin() + long(von), z.rechtecke.begin() + long(bis), nahe)) continue;
    if (leseDrehung(z, von, bis) != drehung) continue;
    if (const auto zeile = zeileLesen(z, von, bis, lesart, p, groesse)) aus.push_back(*zeile);
  }
  return aus;
}

// The rules right below and above the tap.
class Reihe {
 public:
  Reihe(const Linien& linien, const Lesart& lesart, PdfPunkt p, double groesse) : _p(p), _groesse(groesse) {
    constexpr double GERADE = 0.5;  // points
    const double auf = p.y + GETROFFEN * groesse;
    for (const auto& [a, b] : linien) {
      const PdfRechteck r = PdfRechteck::ausPunkten(lesart.hin(a), lesart.hin(b));
      if (std::fabs(r.mitte().y - p.y) > UMKREIS * groesse + r.hoehe() / 2) continue;
      if (r.breite() < GERADE && r.hoehe() > GERADE) _senkrechte.push_back(r);
      if (r.hoehe() > GERADE || r.breite() < GERADE * groesse) continue;
      _waagrechte.push_back(r);
      if (!reicht(r, p.x)) continue;
      const double y = r.mitte().y;
      if (y <= auf) _unten = std::max(_unten.value_or(y), y);
      if (y > auf) _oben = std::min(_oben.value_or(y), y);
    }
  }

  // Whether the tap means this line, and not the rule or the cell. `beiWorten`: it is right below or above words.
  bool meint(const Zeile& z, bool beiWorten) const {
    if ((_oben && z.grund >= *_oben) || (_unten && z.oben() <= *_unten)) return false;
    const double weit = z.abstand(_p.y);
    if (!hier()) return weit < (beiWorten ? GETROFFEN : DANEBEN);
    if (gehtBis(z.x)) {
      const bool einzige = niedrig() && hoehe() < HOECHSTE * z.groesse &&
                           std::fabs(z.mitte() - (*_oben + *_unten) / 2) < GETROFFEN * hoehe();
      return z.grund > *_unten - GETROFFEN * z.groesse && (weit < GETROFFEN || einzige);
    }
    return weit < DANEBEN && std::fabs(z.grund - *_unten) < DANEBEN * _groesse;  // the label before a rule
  }

  // The baseline for what is written here, beside these lines.
  std::optional<double> grundlinie(const std::vector<Zeile>& zeilen) const {
    if (!hier()) return {};
    if (!zelle()) {
      const double frei = _oben.value_or(1e9) - *_unten - VERSAL * _groesse;
      return *_unten + std::min(DARUEBER * _groesse, frei / 2);
    }
    // Forms print small headings into their cells, at one height in the whole row. What else stands in other cells
    // takes no room from this one.
    double unten = *_unten, oben = *_oben;
    for (const bool hier : {true, false})
      for (const Zeile& z : zeilen) {
        if (z.grund <= *_unten || z.grund >= *_oben || !gehtBis(z.x) || inDerZelle(z.x) != hier) continue;
        const double u = z.mitte() > _p.y ? unten : std::max(unten, z.oben());
        const double o = z.mitte() > _p.y ? std::min(oben, z.grund - UNTERLAENGE * z.groesse) : oben;
        if (hier || o - u >= VERSAL * _groesse) unten = u, oben = o;
      }
    const double grund = (unten + oben - VERSAL * _groesse) / 2;
    return oben < *_oben ? std::max(grund, unten) : grund;
  }

  // The cell that was tapped.
  std::optional<PdfRechteck> feld() const {
    if (!zelle()) return {};
    PdfRechteck aus{-1e9, *_unten, 1e9, *_oben};
    for (const PdfRechteck& r : _senkrechte) {
      if (!anZelle(r)) continue;
      if (r.links > _p.x)
        aus.rechts = std::min(aus.rechts, r.links);
      else
        aus.links = std::max(aus.links, r.links);
    }
    return aus;
  }

  // Its middle, when it is as narrow as boxes to tick.
  std::optional<double> kaestchen() const {
    constexpr double KAESTCHEN = 1.6;  // font sizes
    const auto hier = feld();
    return !hier || hier->breite() > KAESTCHEN * _groesse ? std::nullopt : std::optional(hier->mitte().x);
  }

  bool zumSchreiben() const { return hier() && !zelle(); }
  // Where text stands on the rules below this height.
  std::vector<double> darunter(double y) const {
    std::vector<double> aus;
    for (const PdfRechteck& r : _waagrechte)
      if (const double grund = r.mitte().y + DARUEBER * _groesse; reicht(r, _p.x) && grund < y) aus.push_back(grund);
    return aus;
  }

 private:
  static constexpr double HOECHSTE = 3;  // of rows for one line
  static bool reicht(const PdfRechteck& r, double x) { return r.links - 1 <= x && x <= r.rechts + 1; }

  double hoehe() const { return *_oben - *_unten; }
  bool niedrig() const { return _unten && _oben && hoehe() < HOECHSTE * _groesse; }
  bool anZelle(const PdfRechteck& senkrecht) const {
    return senkrecht.unten < *_unten + 2 && senkrecht.oben > *_oben - 2;
  }
  bool zelle() const {
    const auto seite = [&](bool rechts) {
      return std::ranges::any_of(_senkrechte,
                                 [&](const PdfRechteck& r) { return anZelle(r) && (r.links > _p.x) == rechts; });
    };
    return niedrig() && seite(false) && seite(true);
  }
  bool hier() const {  // the tap means the rule below it
    return _unten && (_p.y - *_unten < _groesse || (_oben && hoehe() < 2 * _groesse) || zelle());
  }
  bool gehtBis(double x) const {
    return std::ranges::any_of(
        _waagrechte, [&](const PdfRechteck& r) { return std::fabs(r.mitte().y - *_unten) < 1.5 && reicht(r, x); });
  }
  bool inDerZelle(double x) const {  // no rule as high as the row stands before it
    return std::ranges::none_of(_senkrechte,
                                [&](const PdfRechteck& r) { return anZelle(r) && (r.links > _p.x) != (r.links > x); });
  }

  const PdfPunkt _p;
  const double _groesse;
  std::vector<PdfRechteck> _waagrechte{}, _senkrechte{};
  std::optional<double> _unten{}, _oben{};
};

// A tap on the edge of a box that stands alone means the box: the place in it that is nearest.
std::optional<PdfPunkt> amRandEinesKaestchens(const Linien& linien, const Lesart& lesart, PdfPunkt p, double groesse) {
  if (Reihe(linien, lesart, p, groesse).feld()) return {};
  const double weg = 2 * GETROFFEN * groesse;
  for (const auto& [x, y] : {std::pair{0, -1}, {0, 1}, {-1, 0}, {1, 0}, {-1, -1}, {1, -1}, {-1, 1}, {1, 1}}) {
    const PdfPunkt q{p.x + x * weg, p.y + y * weg};
    const Reihe reihe(linien, lesart, q, groesse);
    if (reihe.kaestchen() && reihe.feld()->erweitert(GETROFFEN * groesse).enthaelt(p)) return q;
  }
  return {};
}

// Behind a box that is printed as "☐", "[ ]" or "( )"; where none begins here: `i`.
size_t hinterKaestchen(std::u16string_view text, size_t i) {
  if (istKaestchen(text[i])) return i + 1;
  const char16_t zu = text[i] == u'[' ? u']' : text[i] == u'(' ? u')' : u'\0';
  const size_t ende = zu ? text.find_first_not_of(u" \u00A0", i + 1) : text.npos;
  return ende != text.npos && text[ende] == zu ? ende + 1 : i;
}

// The printed boxes, as they are read.
std::vector<PdfRechteck> gedruckteKaestchen(const SeitenZeichen& z, const Lesart& lesart) {
  const std::u16string_view text = std::u16string_view(z.text).substr(0, z.rechtecke.size());
  std::vector<PdfRechteck> aus;
  for (size_t i = 0; i < text.size(); ++i)
    if (const size_t ende = hinterKaestchen(text, i); ende > i)
      aus.push_back(lesart.hin(z.rechtecke[i].vereint(z.rechtecke[ende - 1])));
  return aus;
}

// The one of them that was tapped.
auto getroffenes(const std::vector<PdfRechteck>& kaestchen, PdfPunkt p, double groesse) {
  return std::ranges::find_if(kaestchen,
                              [&](const PdfRechteck& r) { return r.erweitert(GETROFFEN * groesse).enthaelt(p); });
}

// Where nothing is meant, the tap is in the middle; but what is written close below words or above them does not touch
// them, when there is room.
double freieGrundlinie(const std::vector<Zeile>& zeilen, PdfPunkt p, double groesse) {
  double unten = -1e9, oben = 1e9;
  for (const Zeile& z : zeilen) {
    if (!z.wort) continue;
    if (z.mitte() > p.y)
      oben = std::min(oben, z.grund - UNTERLAENGE * z.groesse);
    else
      unten = std::max(unten, z.oben() + UNTERLAENGE * groesse);
  }
  const double hoch = VERSAL * groesse, mitte = p.y - hoch / 2;
  return oben - unten < hoch ? mitte : std::clamp(mitte, unten, oben - hoch);
}

// From this baseline to the next blank below it, when nothing is printed in between.
double naechsterLeerraum(const std::vector<Zeile>& zeilen, const Reihe& reihe, double grund, double groesse) {
  constexpr double ENGSTE = 0.85, WEITESTE = 3;  // font sizes
  const double ab = grund - ENGSTE * groesse;
  double aus = -1e9;
  for (const double y : reihe.darunter(ab)) aus = std::max(aus, y);
  for (const Zeile& z : zeilen)
    if (z.leer && z.grund < ab) aus = std::max(aus, z.grund);
  const auto imWeg = [&](const Zeile& z) { return z.wort && !z.leer && z.grund < ab && z.oben() > aus; };
  return grund - aus > WEITESTE * groesse || std::ranges::any_of(zeilen, imWeg) ? 0 : grund - aus;
}

// Striped tables may have the rules between their columns in every other row alone: adds the missing ones.
Linien mitStreifen(const SeitenZeichen& zeichen, Linien linien, const Lesart& lesart) {
  constexpr size_t PLAN = 4000;               // lines: a table has fewer
  constexpr double GERADE = 0.5, NAH = 1.5;   // points
  constexpr size_t WENIGSTE = 2, SICHER = 4;  // rows without: headings of a form may stand between two of its rows
  constexpr double NIEDRIG = 0.6;             // of a row: the white between two boxes of a form
  if (linien.size() > PLAN) return linien;
  std::vector<PdfRechteck> waagrechte, senkrechte;
  for (const auto& [a, b] : linien) {
    const PdfRechteck r = PdfRechteck::ausPunkten(lesart.hin(a), lesart.hin(b));
    if (r.hoehe() < GERADE && r.breite() > NAH) waagrechte.push_back(r);
    if (r.breite() < GERADE && r.hoehe() > NAH) senkrechte.push_back(r);
  }
  const auto eineReihe = [&](double x, double unten, double oben) {
    bool amFuss = false;
    for (const PdfRechteck& w : waagrechte) {
      if (w.links > x + NAH || w.rechts < x - NAH) continue;
      if (w.unten > unten + NAH && w.unten < oben - NAH) return false;
      amFuss = amFuss || std::fabs(w.unten - unten) < NAH;
    }
    return amFuss;
  };
  const auto bedruckt = [&](const PdfRechteck& luecke) {
    for (size_t i = 0; i < std::min(zeichen.text.size(), zeichen.rechtecke.size()); ++i)
      if (const double y = lesart.hin(zeichen.rechtecke[i]).mitte().y;
          !u_isUWhiteSpace(zeichen.text[i]) && y > luecke.unten && y < luecke.oben)
        return true;
    return false;
  };
  const auto inTabelle = [&](double unten, double oben) {  // its frame goes on
    return std::ranges::any_of(senkrechte,
                               [&](const PdfRechteck& s) { return s.unten < unten + NAH && s.oben > oben - NAH; });
  };
  const auto ergaenzen = [&](const std::vector<PdfRechteck>& stuecke) {  // of one rule, from the top
    std::vector<PdfRechteck> luecken;
    for (size_t i = 1; i < stuecke.size(); ++i) {
      const double x = stuecke[i].links, oben = stuecke[i - 1].unten, unten = stuecke[i].oben;
      // The first piece may go through the headings, too.
      if (oben - unten < NIEDRIG * std::min(stuecke[i - 1].hoehe(), stuecke[i].hoehe())) return;
      if (!eineReihe(x, unten, oben) || (i > 1 && !eineReihe(x, oben, stuecke[i - 1].oben))) return;
      luecken.push_back({x, unten, x, oben});
    }
    if (luecken.size() < WENIGSTE || (luecken.size() < SICHER && std::ranges::any_of(luecken, bedruckt))) return;
    const PdfRechteck& letztes = stuecke.back();
    double fuss = -1e9;  // of the last row, when it has none either
    for (const PdfRechteck& w : waagrechte)
      if (w.links < letztes.links + NAH && w.rechts > letztes.links - NAH && w.unten < letztes.unten - NAH)
        fuss = std::max(fuss, w.unten);
    if (inTabelle(fuss, letztes.unten)) luecken.push_back({letztes.links, fuss, letztes.links, letztes.unten});
    for (const PdfRechteck& r : lesart.zurueck(luecken)) linien.push_back({{r.links, r.unten}, {r.rechts, r.oben}});
  };
  std::vector<PdfRechteck> geordnet = senkrechte;
  std::ranges::sort(geordnet, {}, &PdfRechteck::links);
  for (auto von = geordnet.begin(), bis = von; von != geordnet.end(); von = bis) {
    bis = std::find_if(von, geordnet.end(), [&](const PdfRechteck& r) { return r.links - von->links > NAH; });
    std::sort(von, bis, [](const PdfRechteck& a, const PdfRechteck& b) { return a.oben > b.oben; });
    std::vector<PdfRechteck> stuecke;
    for (auto s = von; s != bis; ++s) {
      if (!stuecke.empty() && s->oben > stuecke.back().unten - NAH) {
        stuecke.back().unten = std::min(stuecke.back().unten, s->unten);
        continue;
      }
      if (!stuecke.empty() && !inTabelle(s->oben, stuecke.back().unten)) ergaenzen(std::exchange(stuecke, {}));
      stuecke.push_back(*s);
    }
    ergaenzen(stuecke);
  }
  return linien;
}

// Those of strokes or dots, as they are read.
std::vector<PdfRechteck> leerraeume(const SeitenZeichen& z, const Lesart& lesart, double groesse) {
  constexpr size_t KUERZESTER = 4;  // signs
  constexpr double UNTEN = 0.3;     // font sizes
  const std::u16string_view text = std::u16string_view(z.text).substr(0, z.rechtecke.size());
  std::vector<PdfRechteck> aus;
  for (size_t von = 0, bis = 0; (von = text.find_first_of(u"_.…", bis)) != text.npos;) {
    bis = std::min(text.find_first_not_of(text[von], von), text.size());
    if (bis - von < KUERZESTER) continue;
    PdfRechteck r = lesart.hin(z.rechtecke[von]);
    for (size_t i = von + 1; i < bis; ++i) r = r.vereint(lesart.hin(z.rechtecke[i]));
    aus.push_back({r.links, r.unten - UNTEN * groesse, r.rechts, r.unten + groesse});
  }
  return aus;
}

// "Yes: ______ No: ______": from one blank to the next one.
std::optional<PdfRechteck> leerraumNach(const std::vector<PdfRechteck>& leere, PdfPunkt p, bool zurueck) {
  const auto hier = std::ranges::find_if(leere, [&](const PdfRechteck& r) { return r.enthaelt(p); });
  if (hier == leere.end() || hier == (zurueck ? leere.begin() : leere.end() - 1)) return {};
  return zurueck ? *(hier - 1) : *(hier + 1);
}

// "Name: ______ Date: ______", where the blanks are drawn rules: those that a word before them or a colon above them
// names, and the ones below such a rule that are as long. All others part texts.
class Striche {
 public:
  Striche(const SeitenZeichen& z, const Linien& linien, const Lesart& lesart, double groesse) : _groesse(groesse) {
    constexpr double GERADE = 0.5, KUERZESTER = 2;  // points, font sizes
    for (size_t i = 0; i < std::min(z.text.size(), z.rechtecke.size()); ++i)
      if (!u_isUWhiteSpace(z.text[i]) && !z.rechtecke[i].leer())
        _zeichen.emplace_back(z.text[i], lesart.hin(z.rechtecke[i]));
    for (const auto& [a, b] : linien) {
      const PdfRechteck r = PdfRechteck::ausPunkten(lesart.hin(a), lesart.hin(b));
      if (r.hoehe() < GERADE && r.breite() > KUERZESTER * groesse) _striche.push_back(r);
      if (r.breite() < GERADE && r.hoehe() > DANEBEN * groesse) _senkrechte.push_back(r);
    }
    constexpr size_t FORMULAR = 2000;  // a plan has more
    if (_striche.size() > FORMULAR) _striche.clear();
    _antworten.resize(_striche.size());
    std::ranges::sort(_striche, [](const PdfRechteck& a, const PdfRechteck& b) {
      return std::pair(-a.unten, a.links) < std::pair(-b.unten, b.links);
    });
    for (size_t i = 1; i < _striche.size(); ++i)  // what stands in one row is read from the left
      for (size_t k = i; k > 0 && _striche[k].links < _striche[k - 1].links && gleichHoch(k, k - 1); --k)
        std::swap(_striche[k], _striche[k - 1]);
  }

  // The first one behind this box, in its row.
  std::optional<PdfRechteck> neben(const PdfRechteck& kaestchen) const {
    for (size_t i = 0; i < _striche.size(); ++i)
      if (_striche[i].links > kaestchen.rechts && inEinerReihe(platz(i), kaestchen) && zumSchreiben(i)) return platz(i);
    return {};
  }

  std::optional<PdfRechteck> unter(double y) const {
    for (size_t i = 0; i < _striche.size(); ++i)
      if (platz(i).mitte().y < y && zumSchreiben(i)) return platz(i);
    return {};
  }

  std::optional<PdfRechteck> nach(PdfPunkt p, bool zurueck) const {
    constexpr int MEISTE = 60;  // rules that part texts or belong to tables
    std::optional<size_t> hier;
    for (size_t i = 0; i < _striche.size(); ++i)
      if (platz(i).enthaelt(p) && (!hier || _striche[i].unten > _striche[*hier].unten)) hier = i;
    if (!hier || !zumSchreiben(*hier)) return {};
    size_t i = *hier;
    for (int n = 0; n < MEISTE && (zurueck ? i > 0 : i + 1 < _striche.size()); ++n) {
      i = zurueck ? i - 1 : i + 1;
      const bool derselbe = platz(*hier).enthaelt(platz(i).mitte());  // some programs draw rules as flat boxes
      if (!derselbe && zumSchreiben(i)) return platz(i);
    }
    return {};
  }

 private:
  static bool inEinerReihe(const PdfRechteck& a, const PdfRechteck& b) {
    return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > std::min(a.hoehe(), b.hoehe()) / 2;
  }
  bool gleichHoch(size_t a, size_t b) const {
    return std::fabs(_striche[a].unten - _striche[b].unten) < DANEBEN * _groesse;
  }
  PdfRechteck platz(size_t i) const {
    const PdfRechteck& r = _striche[i];
    return {r.links, r.unten - GETROFFEN * _groesse, r.rechts, r.unten + _groesse};
  }
  bool nenntAnderen(const PdfRechteck& doppelpunkt) const {  // a rule behind it
    return std::ranges::any_of(_striche, [&](const PdfRechteck& r) {
      return r.links > doppelpunkt.links && std::fabs(r.unten - doppelpunkt.unten) < DANEBEN * _groesse;
    });
  }
  bool zumSchreiben(size_t i) const {  // works it out once: each rule asks several above it
    if (!_antworten[i]) _antworten[i] = istZumSchreiben(i);
    return *_antworten[i];
  }
  bool istZumSchreiben(size_t i) const {
    constexpr double NAECHSTER = 3, HOECHSTES = 0.9;  // font sizes from a rule to words above it and beside it
    constexpr int EINHEIT = 3;
    const PdfRechteck& r = _striche[i];
    int darauf = 0;
    bool benannt = false;
    for (const auto& [c, b] : _zeichen) {
      const double hoch = (b.unten - r.unten) / _groesse;
      if (hoch < -UNTERLAENGE || hoch > NAECHSTER) continue;
      const bool darueber = b.mitte().x > r.links && b.mitte().x < r.rechts;
      if (darueber && hoch < DANEBEN && ++darauf > EINHEIT) return false;
      if (hoch < HOECHSTES ? b.rechts < r.links + 1 && u_isalnum(c) : darueber && c == u':' && !nenntAnderen(b))
        benannt = true;
    }
    constexpr double BERUEHRT = 1.5;  // points
    const auto daran = [&](const PdfRechteck& senkrecht) { return senkrecht.erweitert(BERUEHRT).schneidet(r); };
    if (std::ranges::any_of(_senkrechte, daran)) return false;  // a table or a frame
    for (size_t k = i; !benannt && k-- > 0;) {
      const PdfRechteck& davor = _striche[k];
      if (davor.unten - r.unten > NAECHSTER * _groesse) break;
      benannt = davor.unten - r.unten > DANEBEN * _groesse && std::fabs(davor.links - r.links) < 1 &&
                std::fabs(davor.rechts - r.rechts) < 1 && zumSchreiben(k);
    }
    return benannt;
  }

  const double _groesse;
  std::vector<std::pair<char16_t, PdfRechteck>> _zeichen{};
  std::vector<PdfRechteck> _striche{}, _senkrechte{};     // the former as they are read
  mutable std::vector<std::optional<bool>> _antworten{};  // for each of them
};

// No other box stands beside this one, however far away. Frames around several are higher.
bool alleinInDerReihe(const Linien& linien, const Lesart& lesart, const PdfRechteck& kasten) {
  constexpr double GERADE = 0.5, HOECHSTE = 3;  // points, heights of the box
  const double y = kasten.mitte().y;
  return std::ranges::none_of(linien, [&](const auto& linie) {
    const PdfRechteck r = PdfRechteck::ausPunkten(lesart.hin(linie.first), lesart.hin(linie.second));
    return r.breite() < GERADE && r.unten < y && r.oben > y && r.hoehe() < HOECHSTE * kasten.hoehe() &&
           (r.links > kasten.rechts + 1 || r.rechts < kasten.links - 1);
  });
}

}  // namespace

bool istKaestchen(char32_t c) { return std::u32string_view(U"☐□❏❐❑❒▢◻⬜○◯\uF0A8").find(c) != std::u32string_view::npos; }

Schreibzeile schreibzeile(const SeitenZeichen& zeichen, const Linien& linien, PdfPunkt punkt, int drehung,
                          double groesse) {
  const Lesart lesart(drehung);
  const PdfPunkt tipp = lesart.hin(punkt), p = amRandEinesKaestchens(linien, lesart, tipp, groesse).value_or(tipp);
  const std::vector<Zeile> zeilen = zeilenUm(zeichen, lesart, p, drehung, groesse);
  const Reihe reihe(linien, lesart, p, groesse);
  const bool beiWorten =
      std::ranges::any_of(zeilen, [&](const Zeile& z) { return z.wort && z.abstand(p.y) < DANEBEN; });
  const Zeile* zeile = nullptr;
  for (const Zeile& z : zeilen) {
    if (!reihe.meint(z, beiWorten)) continue;
    const bool gleicheSpalte = zeile && z.links < zeile->rechts && zeile->links < z.rechts;
    const auto hoch = [&](const Zeile& a) { return std::fabs(a.mitte() - p.y); };
    if (!zeile || (gleicheSpalte ? hoch(z) < hoch(*zeile) : z.weit < zeile->weit)) zeile = &z;
  }
  const auto aufStrich = zeile ? std::nullopt : reihe.grundlinie(zeilen);
  const double grund = zeile ? zeile->grund : aufStrich.value_or(freieGrundlinie(zeilen, p, groesse));
  const bool leerraum = (zeile && zeile->leer) || reihe.zumSchreiben();
  constexpr double KREUZ = 0.67;  // the width of an "X", in font sizes
  const std::vector<PdfRechteck> gedruckte = gedruckteKaestchen(zeichen, lesart);
  const auto gedruckt = getroffenes(gedruckte, p, groesse);
  const auto kaestchen = gedruckt != gedruckte.end() ? std::optional(gedruckt->mitte().x) : reihe.kaestchen();
  return {.unter = tipp.y - grund,
          .naechste = leerraum ? naechsterLeerraum(zeilen, reihe, grund, groesse) : 0,
          .davor = kaestchen ? tipp.x - *kaestchen + KREUZ / 2 * groesse : 0};
}

std::optional<Zellenplatz> naechsteZelle(const SeitenZeichen& zeichen, const Linien& gezeichnet, PdfPunkt punkt,
                                         int drehung, double groesse, bool zurueck) {
  constexpr int MEISTE = 60;         // cells in a row
  constexpr int WEITESTER = 4;       // font sizes from a box to the next one below it
  constexpr double HOHE_REIHEN = 2;  // labels of several lines make them higher than one to write on
  const Lesart lesart(drehung);
  const Linien linien = mitStreifen(zeichen, gezeichnet, lesart);
  const double schritt = 0.3 * groesse;  // across the rule between two cells
  const auto bei = [&](double x, double y) { return Reihe(linien, lesart, {x, y}, HOHE_REIHEN * groesse).feld(); };
  const std::vector<PdfRechteck> gedruckte = gedruckteKaestchen(zeichen, lesart);
  // A unit at its end leaves the cell free, and a box to tick, a number does not.
  const auto bedruckt = [&](const PdfRechteck& zelle) {
    constexpr int EINHEIT = 3;
    int alle = 0, vorn = 0;
    for (size_t i = 0; i < std::min(zeichen.text.size(), zeichen.rechtecke.size()); ++i) {
      if (u_isUWhiteSpace(zeichen.text[i]) || zeichen.rechtecke[i].leer()) continue;
      const PdfPunkt mitte = lesart.hin(zeichen.rechtecke[i]).mitte();
      if (!zelle.enthaelt(mitte)) continue;
      if (std::ranges::any_of(gedruckte, [&](const PdfRechteck& r) { return r.enthaelt(mitte); })) continue;
      if (alle++ == 0 && (u_isdigit(zeichen.text[i]) || u_charType(zeichen.text[i]) == U_DASH_PUNCTUATION)) return true;
      vorn += mitte.x < zelle.mitte().x;
    }
    return vorn > 0 || alle > EINHEIT;
  };
  const auto kaestchenIn = [&](const PdfRechteck& zelle) -> std::optional<double> {  // a drawn box to tick
    constexpr double BREITESTE = 8;                                                  // font sizes
    if (zelle.breite() > BREITESTE * groesse) return {};
    std::optional<PdfRechteck> kaestchen;
    for (double x = zelle.links + schritt; x < zelle.rechts; x += schritt / 2) {
      const Reihe reihe(linien, lesart, {x, zelle.mitte().y}, groesse);
      const auto feld = reihe.feld();  // the gap beside the box is one, too, but a wider one
      if (!feld || !reihe.kaestchen() || feld->hoehe() > 0.8 * zelle.hoehe()) continue;
      if (!kaestchen || feld->breite() < kaestchen->breite()) kaestchen = feld;
    }
    return kaestchen ? std::optional(kaestchen->mitte().x) : std::nullopt;
  };
  const PdfPunkt p = lesart.hin(punkt);
  auto hier = bei(p.x, p.y);
  const auto platz = [&](const PdfRechteck& zelle, double x, double y) {
    const std::vector<PdfRechteck> orte = lesart.zurueck({zelle, {x, y, x, y}});
    return Zellenplatz{orte[0], orte[1].mitte()};
  };
  const std::vector<PdfRechteck> leere = leerraeume(zeichen, lesart, groesse);
  if (const auto leer = hier ? std::nullopt : leerraumNach(leere, p, zurueck))
    return platz(*leer, leer->links + schritt, leer->mitte().y);
  if (const auto strich = hier ? std::nullopt : Striche(zeichen, linien, lesart, groesse).nach(p, zurueck))
    return platz(*strich, strich->links + schritt, strich->mitte().y);
  // Behind the boxes of a row there can be a rule for remarks.
  const auto hinterKaestchen = [&]() -> std::optional<Zellenplatz> {
    if (const auto da = getroffenes(gedruckte, p, groesse); da != gedruckte.end()) {
      if (da == (zurueck ? gedruckte.begin() : gedruckte.end() - 1)) return {};
      const PdfRechteck& aus = zurueck ? *(da - 1) : *(da + 1);
      return platz(aus, aus.mitte().x, aus.mitte().y);
    }
    const PdfPunkt darin = amRandEinesKaestchens(linien, lesart, p, groesse).value_or(p);
    const Reihe reihe(linien, lesart, darin, groesse);
    if (zurueck || !reihe.kaestchen()) return {};
    const PdfRechteck kasten = *reihe.feld();
    const auto strich = Striche(zeichen, linien, lesart, groesse).neben(kasten);
    if (!strich) return {};
    const double y = kasten.mitte().y;
    for (double x = kasten.rechts + schritt; x < strich->links; x += schritt)
      if (const Reihe weiter(linien, lesart, {x, y}, groesse); weiter.kaestchen())
        return platz(*weiter.feld(), *weiter.kaestchen(), y);
    return platz(*strich, strich->links + schritt, strich->mitte().y);
  };
  if (!hier) return hinterKaestchen();
  const auto neben = [&](const PdfRechteck& zelle, bool links) {  // forms leave some white between their boxes
    const auto da = [&](double weg) { return bei(links ? zelle.links - weg : zelle.rechts + weg, zelle.mitte().y); };
    const auto aus = da(schritt);
    return aus ? aus : da(groesse);
  };
  if (const auto um = neben(*hier, false); um && um->enthaelt(hier->mitte())) hier = um;  // a box in its cell
  if (bedruckt(*hier)) return hinterKaestchen();
  const auto freie = [&](std::optional<PdfRechteck> zelle) {  // this one or one beside it
    for (int i = 0; zelle && i < MEISTE && bedruckt(*zelle); ++i) zelle = neben(*zelle, zurueck);
    return zelle;
  };
  const auto naechsteReihe = [&](const PdfRechteck& rand) {
    const auto in = [&](double weg) {
      const auto zelle =
          zurueck ? bei(rand.rechts - schritt, rand.oben + weg) : bei(rand.links + schritt, rand.unten - weg);
      constexpr double NIEDRIG = 0.6;  // of the box: the white between two that stand in one frame
      const bool weiss = zelle && zelle->links < rand.links - 1 && zelle->rechts > rand.rechts + 1 &&
                         zelle->hoehe() < NIEDRIG * rand.hoehe();
      return weiss ? std::nullopt : zelle;
    };
    auto aus = in(2 * schritt);
    const bool allein = !aus && alleinInDerReihe(linien, lesart, rand);  // else nobody can tell which one is next
    for (int n = 1; allein && !aus && n <= WEITESTER; ++n) aus = in(n * groesse);
    return aus;
  };
  // Forms go on below their tables.
  const auto unterDerTabelle = [&](double ende) -> std::optional<Zellenplatz> {
    constexpr double WEITESTE = 6;  // font sizes
    std::optional<PdfRechteck> aus = Striche(zeichen, linien, lesart, groesse).unter(ende);
    for (const PdfRechteck& r : leere)
      if (r.mitte().y < ende && (!aus || r.mitte().y > aus->oben)) aus = r;
    if (!aus || ende - aus->oben > WEITESTE * groesse) return {};
    const auto kasten = [&](const auto& linie) {  // another one comes first
      const PdfRechteck r = PdfRechteck::ausPunkten(lesart.hin(linie.first), lesart.hin(linie.second));
      return r.hoehe() > schritt && r.mitte().y < ende && r.oben > aus->unten;
    };
    if (std::ranges::any_of(linien, kasten)) return {};
    return platz(*aus, aus->links + schritt, aus->mitte().y);
  };
  auto aus = freie(neben(*hier, zurueck));
  double ende = hier->unten;
  constexpr int REIHEN = 20;  // of a list in which most is printed
  auto reihe = hier;
  for (int r = 0; !aus && reihe && r < REIHEN; ++r) {
    PdfRechteck rand = *reihe;  // the other end of the row
    for (int i = 0; i < MEISTE; ++i) {
      const auto weiter = neben(rand, !zurueck);
      if (!weiter) break;
      rand = *weiter;
    }
    reihe = naechsteReihe(rand);
    if (reihe) ende = reihe->unten;
    aus = freie(reihe);
  }
  if (!aus) {
    const auto daneben = hinterKaestchen();
    return daneben || zurueck || reihe || !neben(*hier, true) ? daneben : unterDerTabelle(ende);
  }
  if (bedruckt(*aus)) return {};
  for (const PdfRechteck& r : gedruckte)
    if (aus->enthaelt(r.mitte())) return platz(*aus, r.mitte().x, r.mitte().y);
  if (const auto kaestchen = kaestchenIn(*aus)) return platz(*aus, *kaestchen, aus->mitte().y);
  const double rand = std::min(schritt, aus->hoehe() / 2);
  const double y = std::clamp(aus->oben - (hier->oben - p.y), aus->unten + rand, aus->oben - rand);
  return platz(*aus, aus->links + schritt, y);
}

}  // namespace ostrel

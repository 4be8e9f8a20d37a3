#include "data/modell/text/schreibzeile.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <string_view>

#include <unicode/uchar.h>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

using Linien = std::vector<std::pair<PdfPunkt, PdfPunkt>>;

// In font sizes. All places are turned so that the text runs to the right.
constexpr double VERSAL = 0.72;  // the height of capitals and digits
constexpr double UNTERLAENGE = 0.22;
constexpr double GETROFFEN = 0.15;  // a tap as near as this is on the letters
constexpr double DANEBEN = 0.5;     // beside them, between the lines of a list: it means the nearer one

struct Zeile {  // a printed one
  double grund = 0, groesse = 0;
  double links = 1e9, rechts = -1e9;
  double x = 0, weit = 1e9;  // of its nearest letter, and from there to the tap
  bool wort = false;         // there are letters right above or below the tap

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
    if (weit < aus.weit) aus.weit = weit, aus.x = r.mitte().x;
    if (u_isalnum(c))
      (hatUnterlaenge(c) ? tiefe : buchstaben).emplace_back(weit, r);
    else if (c == u'_')
      linie = r.oben + 0.1 * groesse;
    else if (c == u'.' || c == u'…')
      linie = r.unten;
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
  constexpr double UMKREIS = 4;  // font sizes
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
      if (std::fabs(r.mitte().y - p.y) > HOECHSTE * groesse + r.hoehe() / 2) continue;
      if (r.breite() < GERADE && r.hoehe() > GERADE) _senkrechte.push_back(r);
      if (r.hoehe() > GERADE || r.breite() < GERADE * groesse) continue;
      _waagrechte.push_back(r);
      if (!reicht(r, p.x)) continue;
      const double y = r.mitte().y;
      if (y <= auf) _unten = std::max(_unten.value_or(y), y);
      if (y > auf) _oben = std::min(_oben.value_or(y), y);
    }
  }

  // Whether the tap means this line, and not the rule or the cell.
  bool meint(const Zeile& z) const {
    if ((_oben && z.grund >= *_oben) || (_unten && z.oben() <= *_unten)) return false;
    const double weit = z.abstand(_p.y);
    if (!hier()) return weit < (z.wort ? GETROFFEN : DANEBEN);
    if (gehtBis(z.x)) {
      const bool einzige = niedrig() && std::fabs(z.mitte() - (*_oben + *_unten) / 2) < GETROFFEN * hoehe();
      return z.grund > *_unten - GETROFFEN * z.groesse && (weit < GETROFFEN || einzige);
    }
    return weit < DANEBEN && std::fabs(z.grund - *_unten) < DANEBEN * _groesse;  // the label before a rule
  }

  // The baseline for what is written here, beside these lines.
  std::optional<double> grundlinie(const std::vector<Zeile>& zeilen) const {
    if (!hier()) return {};
    double unten = *_unten, oben = _oben.value_or(1e9);
    if (!zelle()) return unten + std::min(0.25 * _groesse, (oben - unten - VERSAL * _groesse) / 2);
    for (const Zeile& z : zeilen) {  // forms print small headings into their cells
      if (z.grund <= *_unten || z.grund >= *_oben || !gehtBis(z.x)) continue;
      if (z.mitte() > _p.y)
        oben = std::min(oben, z.grund - UNTERLAENGE * z.groesse);
      else
        unten = std::max(unten, z.oben());
    }
    return (unten + oben - VERSAL * _groesse) / 2;
  }

 private:
  static constexpr double HOECHSTE = 3;  // of rows for one line
  static bool reicht(const PdfRechteck& r, double x) { return r.links - 1 <= x && x <= r.rechts + 1; }

  double hoehe() const { return *_oben - *_unten; }
  bool niedrig() const { return _unten && _oben && hoehe() < HOECHSTE * _groesse; }
  bool zelle() const {
    const auto seite = [&](bool rechts) {
      return std::ranges::any_of(_senkrechte, [&](const PdfRechteck& r) {
        return r.unten < *_unten + 2 && r.oben > *_oben - 2 && (r.links > _p.x) == rechts;
      });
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

  const PdfPunkt _p;
  const double _groesse;
  std::vector<PdfRechteck> _waagrechte{}, _senkrechte{};
  std::optional<double> _unten{}, _oben{};
};

}  // namespace

double grundlinieUnter(const SeitenZeichen& zeichen, const Linien& linien, PdfPunkt punkt, int drehung,
                       double groesse) {
  const Lesart lesart(drehung);
  const PdfPunkt p = lesart.hin(punkt);
  const std::vector<Zeile> zeilen = zeilenUm(zeichen, lesart, p, drehung, groesse);
  const Reihe reihe(linien, lesart, p, groesse);
  const Zeile* aus = nullptr;
  for (const Zeile& z : zeilen) {
    if (!reihe.meint(z)) continue;
    const bool gleicheSpalte = aus && z.links < aus->rechts && aus->links < z.rechts;
    const auto hoch = [&](const Zeile& a) { return std::fabs(a.mitte() - p.y); };
    if (!aus || (gleicheSpalte ? hoch(z) < hoch(*aus) : z.weit < aus->weit)) aus = &z;
  }
  if (aus) return p.y - aus->grund;
  if (const auto y = reihe.grundlinie(zeilen)) return p.y - *y;
  return VERSAL / 2 * groesse;
}

}  // namespace ostrel

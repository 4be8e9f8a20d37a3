/*
 * Does the arithmetic on points and rectangles in page space: their JSON and text forms, unions,
 * overlaps, and the way from a rotated view back to the page. Unions go through `kleinstes` and
 * `groesstes`, so a nan coordinate spreads to the edges it takes part in. The functions for views
 * count quarter turns by the two lowest bits of `drehung`, so -1 is the same as 3.
 */
#include "grund/geometrie.h"

#include <algorithm>
#include <charconv>
#include <limits>

#include "grund/json.h"

namespace ostrel {
namespace {

// Unlike std::min and std::max these let nan through and tell the zeros apart.
double kleinstes(double a, double b) {
  if (std::isnan(a) || std::isnan(b)) return std::numeric_limits<double>::quiet_NaN();
  return a < b || (a == b && std::signbit(a)) ? a : b;
}
// Of 0.0 and -0.0 it gives 0.0: `kleinstes` picks -0.0 from the negated pair, and the outer minus
// turns it back.
double groesstes(double a, double b) { return -kleinstes(-a, -b); }

// The shortest digits that read back as the same number. 1 gives "1", which gets its ".0"; "2.5",
// "1e+21" and "nan" hold another character already and stay.
std::string zahlForm(double wert) {
  char puffer[32];
  const auto r = std::to_chars(puffer, puffer + sizeof puffer, wert);
  std::string t(puffer, r.ptr);
  return t.find_first_not_of("-0123456789") == std::string::npos ? t + ".0" : t;
}

}  // namespace

Json PdfPunkt::toJson() const {
  const auto gerundet = [](double v) {
    // A finite value so large that v * 100 overflows ends as 0 too.
    const double r = std::round(v * 100) / 100;
    return std::isfinite(r) ? r : 0;  // JSON has no other numbers
  };
  return Json::array({gerundet(x), gerundet(y)});
}

PdfPunkt PdfPunkt::fromJson(const Json& wert) {
  // Null is no number, so this call throws the same FormatFehler as a wrong coordinate does.
  // Further elements after the second are ignored.
  if (!wert.is_array() || wert.size() < 2) alsZahl(Json(), "Punkt");
  return {alsZahl(wert[0], "Punkt"), alsZahl(wert[1], "Punkt")};
}

PdfRechteck PdfRechteck::ausPunkten(const std::vector<PdfPunkt>& punkte) {
  constexpr double u = std::numeric_limits<double>::infinity();
  PdfRechteck r{u, u, -u, -u};
  for (const PdfPunkt& p : punkte) r = r.vereint(p);
  return r;
}

PdfRechteck PdfRechteck::ausPunkten(PdfPunkt a, PdfPunkt b) { return PdfRechteck{a.x, a.y, a.x, a.y}.vereint(b); }

PdfRechteck PdfRechteck::vereint(const PdfRechteck& r) const {
  return {kleinstes(links, r.links), kleinstes(unten, r.unten), groesstes(rechts, r.rechts), groesstes(oben, r.oben)};
}

PdfPunkt PdfRechteck::naechster(PdfPunkt p) const {
  // Should the rectangle be inverted, the outer `max` wins and the result is links, unten.
  return {std::max(links, std::min(p.x, rechts)), std::max(unten, std::min(p.y, oben))};
}

PdfRechteck gemeinsam(const PdfRechteck& a, const PdfRechteck& b) {
  // Spans 0 to 10 and 20 to 30 give links 20 and rechts 10, which `leer` tells as empty.
  return {std::max(a.links, b.links), std::max(a.unten, b.unten), std::min(a.rechts, b.rechts),
          std::min(a.oben, b.oben)};
}

Linienzug PdfRechteck::eckpunkte() const { return {{links, unten}, {rechts, unten}, {rechts, oben}, {links, oben}}; }

std::string textForm(PdfPunkt p) { return "(" + zahlForm(p.x) + ", " + zahlForm(p.y) + ")"; }

std::string textForm(const PdfRechteck& r) {
  return "PdfRechteck(" + zahlForm(r.links) + ", " + zahlForm(r.unten) + ", " + zahlForm(r.rechts) + ", " +
         zahlForm(r.oben) + ")";
}

// In each case y is x turned a quarter clockwise. After one turn, up on the page is to the right
// in the view, so text runs along (0, 1).
SichtAchsen sichtAchsen(int drehung) {
  switch (drehung & 3) {
    case 0:
      return {{1, 0}, {0, -1}};
    case 1:
      return {{0, 1}, {1, 0}};
    case 2:
      return {{-1, 0}, {0, 1}};
    default:
      return {{0, -1}, {-1, 0}};
  }
}

PdfPunkt sichtPunkt(PdfPunkt p, int drehung, double a, double b) {
  const SichtAchsen achsen = sichtAchsen(drehung);
  return p + a * achsen.x + b * achsen.y;
}

PdfRechteck sichtRechteck(PdfPunkt p, int drehung, double breite, double hoehe) {
  // The second corner may lie on any side of p, so `ausPunkten` sorts the edges. With one turn, p
  // = (0, 0), width 10 and height 5 give the corner (5, 10).
  return PdfRechteck::ausPunkten(p, sichtPunkt(p, drehung, breite, hoehe));
}

// With one turn, a = b = 0 gives the page's lower left corner, which the view shows at its top
// left.
PdfPunkt rahmenPunkt(const PdfRechteck& r, int drehung, double a, double b) {
  const double w = r.breite(), h = r.hoehe();
  switch (drehung & 3) {
    case 0:
      return {r.links + a * w, r.oben - b * h};
    case 1:
      return {r.links + b * w, r.unten + a * h};
    case 2:
      return {r.rechts - a * w, r.unten + b * h};
    default:
      return {r.rechts - b * w, r.oben - a * h};
  }
}

}  // namespace ostrel

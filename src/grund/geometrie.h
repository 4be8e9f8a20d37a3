// Points and rectangles in page space: unrotated PDF points, x to the right, y upwards, from the page's lower left.
#pragma once
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "grund/json_vor.h"

namespace ostrel {

struct PdfPunkt {
  double x = 0;
  double y = 0;

  Json toJson() const;                         // [x, y], rounded to 0.01
  static PdfPunkt fromJson(const Json& wert);  // throws FormatFehler

  bool operator==(const PdfPunkt&) const = default;
};

inline PdfPunkt operator+(PdfPunkt a, PdfPunkt b) { return {a.x + b.x, a.y + b.y}; }
inline PdfPunkt operator-(PdfPunkt a, PdfPunkt b) { return {a.x - b.x, a.y - b.y}; }
inline PdfPunkt operator*(PdfPunkt a, double f) { return {a.x * f, a.y * f}; }
inline PdfPunkt operator*(double f, PdfPunkt a) { return a * f; }
inline PdfPunkt operator-(PdfPunkt a) { return {-a.x, -a.y}; }
inline double skalar(PdfPunkt a, PdfPunkt b) { return a.x * b.x + a.y * b.y; }
inline double laenge(PdfPunkt a) { return std::hypot(a.x, a.y); }
inline double abstand(PdfPunkt a, PdfPunkt b) { return laenge(a - b); }
inline PdfPunkt nachLinks(PdfPunkt a) { return {-a.y, a.x}; }  // a quarter turn counter-clockwise

using Linienzug = std::vector<PdfPunkt>;

struct PdfRechteck {
  double links = 0;
  double unten = 0;
  double rechts = 0;
  double oben = 0;

  // The bounding rectangle. No points give (+inf, +inf, -inf, -inf), which `vereint` leaves without effect.
  static PdfRechteck ausPunkten(const std::vector<PdfPunkt>& punkte);
  static PdfRechteck ausPunkten(PdfPunkt a, PdfPunkt b);

  double breite() const { return rechts - links; }
  double hoehe() const { return oben - unten; }
  double flaeche() const { return breite() * hoehe(); }
  bool leer() const { return !(links < rechts && unten < oben); }
  PdfPunkt mitte() const { return {(links + rechts) / 2, (unten + oben) / 2}; }
  std::array<PdfPunkt, 2> ecken() const { return {{{links, oben}, {rechts, unten}}}; }  // top left, bottom right
  Linienzug eckpunkte() const;           // all four corners, counter-clockwise
  PdfPunkt naechster(PdfPunkt p) const;  // the point inside that is nearest to p

  PdfRechteck verschoben(double dx, double dy) const { return {links + dx, unten + dy, rechts + dx, oben + dy}; }
  PdfRechteck erweitert(double d) const { return {links - d, unten - d, rechts + d, oben + d}; }
  PdfRechteck vereint(const PdfRechteck& andere) const;
  PdfRechteck vereint(PdfPunkt p) const { return vereint(PdfRechteck{p.x, p.y, p.x, p.y}); }
  PdfRechteck vereint(const std::vector<PdfPunkt>& punkte) const { return vereint(ausPunkten(punkte)); }

  // Edges belong to the rectangle in both.
  bool enthaelt(PdfPunkt p) const { return links <= p.x && p.x <= rechts && unten <= p.y && p.y <= oben; }
  bool schneidet(const PdfRechteck& r) const {
    return links <= r.rechts && r.links <= rechts && unten <= r.oben && r.unten <= oben;
  }
  bool ungefaehr(const PdfRechteck& r, double toleranz) const {
    return std::fabs(links - r.links) <= toleranz && std::fabs(rechts - r.rechts) <= toleranz &&
           std::fabs(unten - r.unten) <= toleranz && std::fabs(oben - r.oben) <= toleranz;
  }

  bool operator==(const PdfRechteck&) const = default;
};

PdfRechteck gemeinsam(const PdfRechteck& a, const PdfRechteck& b);  // empty when they lie apart

std::string textForm(PdfPunkt p);            // "(1.0, 2.5)"
std::string textForm(const PdfRechteck& r);  // "PdfRechteck(0.0, 0.0, 10.0, 5.0)"

// Quarter turns. Text reads from left to right in the rotated view; in page space these are its directions.
struct SichtAchsen {
  PdfPunkt x;  // along a line of text
  PdfPunkt y;  // from one line to the next
};
SichtAchsen sichtAchsen(int drehung);
PdfPunkt sichtPunkt(PdfPunkt p, int drehung, double a, double b);  // p + a along the line + b down
PdfRechteck sichtRechteck(PdfPunkt p, int drehung, double breite, double hoehe);
// The point at the fractions a (along the text) and b (down) of the rectangle, from its top left corner in the view.
PdfPunkt rahmenPunkt(const PdfRechteck& r, int drehung, double a, double b);

}  // namespace ostrel

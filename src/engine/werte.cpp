#include "engine/werte.h"

#include <algorithm>
#include <limits>

#include "engine/seite.h"
#include "grund/drehung.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

struct Mass {
  double breite, hoehe;  // without the page's own rotation
  explicit Mass(const PdfPage& s)
      : breite(int(s.rotation()) % 2 ? s.height() : s.width()), hoehe(int(s.rotation()) % 2 ? s.width() : s.height()) {}
};

std::string dezimal(double zahl) {
  const std::string text = zahlText(zahl);
  return text.find('.') == std::string::npos ? text + ".0" : text;
}

}  // namespace

PdfPoint PdfPoint::rotate(int quarterTurns, const PdfPage& page) const {
  const Mass m(page);
  switch (quarterTurns & 3) {
    case 1:
      return {y, m.breite - x};
    case 2:
      return {m.breite - x, m.hoehe - y};
    case 3:
      return {m.hoehe - y, x};
    default:
      return *this;
  }
}

PdfPoint PdfPoint::rotateReverse(int quarterTurns, const PdfPage& page) const {
  const Mass m(page);
  const PdfPunkt p = zurueckgedreht({x, y}, m.breite, m.hoehe, quarterTurns);
  return {p.x, p.y};
}

PdfRect PdfRect::rotate(int quarterTurns, const PdfPage& page) const {
  const Mass m(page);
  switch (quarterTurns & 3) {
    case 1:
      return {bottom, m.breite - left, top, m.breite - right};
    case 2:
      return {m.breite - right, m.hoehe - bottom, m.breite - left, m.hoehe - top};
    case 3:
      return {m.hoehe - top, right, m.hoehe - bottom, left};
    default:
      return *this;
  }
}

double PdfRect::distanceSquaredTo(PdfPoint p) const {
  const double dx = std::max({left - p.x, p.x - right, 0.0});
  const double dy = std::max({bottom - p.y, p.y - top, 0.0});
  return dx * dx + dy * dy;
}

PdfRect boundingRect(std::span<const PdfRect> rects) {
  constexpr double WEIT = std::numeric_limits<double>::infinity();
  PdfRect um{WEIT, -WEIT, -WEIT, WEIT};
  for (const PdfRect& r : rects) {  // the order of the arguments lets a NaN pass without effect
    um.left = std::min(um.left, r.left);
    um.top = std::max(um.top, r.top);
    um.right = std::max(um.right, r.right);
    um.bottom = std::min(um.bottom, r.bottom);
  }
  if (um.left == WEIT) throw ZustandFehler("No rects");
  return um;
}

std::string text(const PdfRect& r) {
  return "PdfRect(left: " + dezimal(r.left) + ", top: " + dezimal(r.top) + ", right: " + dezimal(r.right) +
         ", bottom: " + dezimal(r.bottom) + ")";
}
std::string text(const PdfPoint& p) { return "PdfOffset(" + dezimal(p.x) + ", " + dezimal(p.y) + ")"; }

}  // namespace ostrel

// Reads the path data of the embedded SVG icons once and replays it through Cairo.
#include "oberflaeche/symbole.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstring>
#include <map>
#include <numbers>
#include <stdexcept>

#include "grund/schleife.h"
#include "grund/zahl.h"

namespace ostrel {
namespace {

// Coordinates are absolute. M and L use p[0] and p[1]; C uses all six as two control points and
// the end point; Z uses none.
struct Schritt {
  char art;  // M, L, C or Z
  double p[6] = {};
};
struct Pfad {
  bool gefuellt = false;
  std::vector<Schritt> schritte;
};
using Bild = std::vector<Pfad>;

// Reduces all path commands to absolute M, L, C and Z steps. It keeps only a view of the text, so
// that must outlive the reader, and it serves for one path: lesen() moves the result out.
class PfadLeser {
 public:
  explicit PfadLeser(std::string_view daten) : _rest(daten) {}

  // A command letter stays in force until the next one, so "L1 2 3 4" gives two lines. Numbers
  // before the first letter end in the exception for unknown commands.
  std::vector<Schritt> lesen() {
    char befehl = 0;
    // Blanks go before the test for the end; otherwise trailing ones would run the last command
    // again without numbers.
    while (leerraum(), !_rest.empty()) {
      if (std::isalpha(static_cast<unsigned char>(_rest[0]))) {
        befehl = _rest[0];
        _rest.remove_prefix(1);
      } else if (befehl == 'M' || befehl == 'm') {
        befehl = befehl == 'M' ? 'L' : 'l';  // further pairs after a move are lines
      }
      tun(befehl);
    }
    return std::move(_aus);
  }

 private:
  void leerraum() {
    while (!_rest.empty() && (_rest[0] == ',' || std::isspace(static_cast<unsigned char>(_rest[0]))))
      _rest.remove_prefix(1);
  }

  // Takes an optional minus, digits and one point. A second point or a minus begins the next
  // number, so "1.5.5-2" splits into 1.5, .5 and -2.
  double zahl() {
    leerraum();
    size_t n = !_rest.empty() && _rest[0] == '-' ? 1 : 0;
    bool punkt = false;
    while (n < _rest.size() && (std::isdigit(static_cast<unsigned char>(_rest[n])) || (_rest[n] == '.' && !punkt))) {
      punkt |= _rest[n++] == '.';
    }
    const auto wert = zahlLesen(_rest.substr(0, n));
    if (!wert) throw std::runtime_error("number expected in path data");
    _rest.remove_prefix(n);
    return *wert;
  }

  void linie(double x, double y) {
    _aus.push_back({'L', {x, y}});
    _x = x, _y = y;
  }

  void tun(char befehl) {
    const bool relativ = std::islower(static_cast<unsigned char>(befehl));
    // Fixed before any number is read, so x and y of a relative command both start from the same
    // point.
    const double x0 = relativ ? _x : 0, y0 = relativ ? _y : 0;
    switch (std::toupper(static_cast<unsigned char>(befehl))) {
      case 'M': {
        _x = _startX = x0 + zahl();
        _y = _startY = y0 + zahl();
        _aus.push_back({'M', {_x, _y}});
        break;
      }
      case 'L': {
        // Two declarators are evaluated in order, x before y. As arguments of one call the two
        // reads could happen in either order.
        const double x = x0 + zahl(), y = y0 + zahl();
        linie(x, y);
        break;
      }
      case 'H':
        linie(x0 + zahl(), _y);
        break;
      case 'V':
        linie(_x, y0 + zahl());
        break;
      case 'C': {
        Schritt s{'C'};
        for (int i = 0; i < 6; i++) s.p[i] = zahl() + (i % 2 ? y0 : x0);
        kurve(s);
        break;
      }
      case 'S': {
        Schritt s{'C'};
        // Mirrors the last control point at the current point: with the curve's end at 10 and its
        // control point at 8 the new one lies at 12. Without a curve before, it falls on the
        // current point.
        const bool folgt = !_aus.empty() && _aus.back().art == 'C';
        s.p[0] = folgt ? 2 * _x - _aus.back().p[2] : _x;
        s.p[1] = folgt ? 2 * _y - _aus.back().p[3] : _y;
        for (int i = 2; i < 6; i++) s.p[i] = zahl() + (i % 2 ? y0 : x0);
        kurve(s);
        break;
      }
      case 'A': {
        double radius = zahl();
        zahl();  // the icons use circles only: second radius and rotation say nothing new
        zahl();
        const bool gross = zahl() != 0, imUhrzeigersinn = zahl() != 0;
        const double x = x0 + zahl(), y = y0 + zahl();
        bogen(radius, gross, imUhrzeigersinn, x, y);
        break;
      }
      case 'Z':
        _aus.push_back({'Z'});
        _x = _startX, _y = _startY;
        break;
      default:
        throw std::runtime_error("unknown path command");
    }
  }

  void kurve(const Schritt& s) {
    _aus.push_back(s);
    _x = s.p[4], _y = s.p[5];
  }

  // Replaces the arc by curves of at most a quarter turn. The centre lies on the perpendicular
  // through the chord's middle: from (0, 0) to (6, 0) with radius 5 it is 4 away, at (3, 4) or (3,
  // -4).
  void bogen(double radius, bool gross, bool imUhrzeigersinn, double x, double y) {
    const double dx = (x - _x) / 2, dy = (y - _y) / 2, halb = std::hypot(dx, dy);
    // A chord without length has no direction, and the divisions by halb below would fail.
    if (halb == 0) return;
    // A circle too small to reach both ends grows until it just does, which also keeps the root
    // below from going negative.
    radius = std::max(radius, halb);
    const double hoehe = std::sqrt(radius * radius - halb * halb) * (gross == imUhrzeigersinn ? -1 : 1);
    const double mx = _x + dx - dy / halb * hoehe, my = _y + dy + dx / halb * hoehe;
    const double von = std::atan2(_y - my, _x - mx);
    double weite = std::atan2(y - my, x - mx) - von;
    // With y pointing down, growing angles run clockwise; a full turn is added or taken off until
    // the sign fits the direction.
    if (imUhrzeigersinn && weite <= 0) weite += 2 * std::numbers::pi;
    if (!imUhrzeigersinn && weite >= 0) weite -= 2 * std::numbers::pi;
    // The small deduction keeps a half circle that rounds to just over two quarters from becoming
    // three pieces.
    const int teile = int(std::ceil(std::abs(weite) / (std::numbers::pi / 2) - 1e-9));
    const double schritt = weite / teile, k = 4.0 / 3 * std::tan(schritt / 4) * radius;
    for (int i = 0; i < teile; i++) {
      const double a = von + i * schritt, b = a + schritt;
      const double ax = mx + radius * std::cos(a), ay = my + radius * std::sin(a);
      const double bx = mx + radius * std::cos(b), by = my + radius * std::sin(b);
      kurve({'C', {ax - k * std::sin(a), ay + k * std::cos(a), bx + k * std::sin(b), by - k * std::cos(b), bx, by}});
    }
    // Sets the exact end, so rounding in the curves does not carry over into later relative
    // commands.
    _x = x, _y = y;
  }

  std::string_view _rest;
  std::vector<Schritt> _aus;
  double _x = 0, _y = 0, _startX = 0, _startY = 0;
};

// A plain text search, not an XML parser: every path needs d in double quotes after a blank, and
// no attribute may contain ">".
Bild gelesen(std::string_view svg) {
  Bild bild;
  for (size_t i = svg.find("<path"); i != std::string_view::npos; i = svg.find("<path", i + 1)) {
    const std::string_view marke = svg.substr(i, svg.find('>', i) - i);
    const size_t von = marke.find(" d=\"") + 4;
    bild.push_back({marke.find("fill=\"currentColor\"") != std::string_view::npos,
                    PfadLeser(marke.substr(von, marke.find('"', von) - von)).lesen()});
  }
  return bild;
}

const SymbolQuelle* quelle(std::string_view name) {
  const auto i = std::lower_bound(symbolQuellen.begin(), symbolQuellen.end(), name,
                                  [](const SymbolQuelle& q, std::string_view n) { return q.name < n; });
  return i != symbolQuellen.end() && i->name == name ? &*i : nullptr;
}

// Unknown names are stored as empty pictures, which is why they are reported once. The references
// stay valid, as a map does not move its entries when it grows.
const Bild& bildVon(std::string_view name) {
  static std::map<std::string, Bild, std::less<>> bilder;
  if (const auto i = bilder.find(name); i != bilder.end()) return i->second;
  const SymbolQuelle* q = quelle(name);
  if (!q && Schleife::instanz().unbehandelt)
    Schleife::instanz().unbehandelt("Symbol", "unknown icon: " + std::string(name));
  return bilder.emplace(name, q ? gelesen(q->svg) : Bild{}).first->second;
}

}  // namespace

std::vector<std::string> symbolNamen() {
  std::vector<std::string> namen;
  for (const SymbolQuelle& q : symbolQuellen) namen.emplace_back(q.name);
  return namen;
}

void symbolMalen(cairo_t* c, std::string_view name, double x, double y, double groesse, uint32_t argb, double strich) {
  const Bild& bild = bildVon(name);
  if (bild.empty()) return;
  cairo_save(c);
  cairo_translate(c, x, y);
  // The line width is scaled as well: 1.75 at a size of 48 paints 3.5 wide.
  cairo_scale(c, groesse / 24, groesse / 24);
  cairo_set_source_rgba(c, (argb >> 16 & 255) / 255.0, (argb >> 8 & 255) / 255.0, (argb & 255) / 255.0,
                        (argb >> 24) / 255.0);
  cairo_set_line_width(c, strich);
  cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
  cairo_set_line_join(c, CAIRO_LINE_JOIN_ROUND);
  for (const Pfad& pfad : bild) {
    cairo_new_path(c);
    for (const Schritt& s : pfad.schritte) {
      switch (s.art) {
        case 'M':
          cairo_move_to(c, s.p[0], s.p[1]);
          break;
        case 'L':
          cairo_line_to(c, s.p[0], s.p[1]);
          break;
        case 'C':
          cairo_curve_to(c, s.p[0], s.p[1], s.p[2], s.p[3], s.p[4], s.p[5]);
          break;
        default:
          cairo_close_path(c);
      }
    }
    pfad.gefuellt ? cairo_fill(c) : cairo_stroke(c);
  }
  cairo_restore(c);
}

}  // namespace ostrel

/*
 * Shows a frame with handles over a rectangle of a page and turns one drag at a time into a
 * `RahmenAktion`. The gestures record which part is held and where the pointer started and is now;
 * each change rebuilds the widget, so that the box follows. All this happens in pixels on the
 * screen, and only the end of the drag converts the result to page space and hands it to
 * `beiAktion`. `rahmenMatrix` stands apart from the widget and gives the matrix for such an
 * action.
 */
#include "widgets/anmerkungsebene/objekt_rahmen.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr double ABSTAND = 2, STIEL = 22, GRIFF = 10, KNOPF = 14;  // pixels
constexpr double SCHMALSTE = 1;                                    // points that a side leaves to its opposite

// The length of the name matters: two letters are a corner, first "l" or "r", then "o" or "u", and
// one letter is a side. `vorschau`, `aktion` and `ecken` take the names apart this way.
struct Griff {
  const char* name;
  double x, y;  // shares of the frame
  Zeigerform form;
};
constexpr Griff GRIFFE[] = {
    {"lo", 0, 0, Zeigerform::schraegNwSo}, {"ro", 1, 0, Zeigerform::schraegNoSw}, {"lu", 0, 1, Zeigerform::schraegNoSw},
    {"ru", 1, 1, Zeigerform::schraegNwSo}, {"l", 0, 0.5, Zeigerform::breite},     {"r", 1, 0.5, Zeigerform::breite},
    {"o", 0.5, 0, Zeigerform::hoehe},      {"u", 0.5, 1, Zeigerform::hoehe},
};

// Where a handle begins. On small frames, such as that of a price, it gives way outwards: the middle is for moving.
double griffAnfang(double anteil, double von, double lang) {
  // At a length of 100 a handle reaches 5 pixels into the frame and 5 out of it. At a length of 8
  // it reaches in by only 2, so that 4 pixels between two opposite handles stay free.
  const double innen = std::min(GRIFF / 2, lang / 4);
  return anteil == 0 ? von - GRIFF + innen : anteil == 1 ? von + lang - innen : von + lang / 2 - GRIFF / 2;
}

double grad(double bogen) { return bogen * 180 / std::numbers::pi; }

class RahmenZustand : public ZustandMit<ObjektRahmenArt> {
  std::string _griff;  // none: no drag
  Punkt _von, _bis;    // on the page, pixels
  bool _umschalt = false;

  Punkt weg() const { return {_bis.x - _von.x, _bis.y - _von.y}; }

  // The grabbed corner and the one that stays.
  std::pair<Punkt, Punkt> ecken(const Rechteck& r) const {
    // Reads two letters, so callers must first have ruled out the sides, the middle and the
    // turning knob.
    const bool links = _griff[0] == 'l', oben = _griff[1] == 'o';
    const Punkt ecke{links ? r.x : r.x + r.b, oben ? r.y : r.y + r.h};
    return {ecke, {links ? r.x + r.b : r.x, oben ? r.y + r.h : r.y}};
  }
  // Compares the distances of the dragged and the original corner from the anchor. A corner of a
  // 30 by 40 frame that is dragged outwards by 30 and 40 lies 100 instead of 50 away, which gives
  // 2. A distance has no sign: dragging past the anchor makes the frame grow again instead of
  // mirroring it.
  double eckFaktor(const Rechteck& r) const {
    constexpr double kleinster = 0.05;
    const auto [ecke, anker] = ecken(r);
    const double d0 = std::hypot(ecke.x - anker.x, ecke.y - anker.y);
    // A frame of almost no size has no usable diagonal to divide by, so it keeps its scale.
    if (d0 < 1) return 1;
    return std::max(kleinster, std::hypot(ecke.x + weg().x - anker.x, ecke.y + weg().y - anker.y) / d0);
  }
  double winkel(const Rechteck& r) const {  // clockwise, degrees
    const Punkt m{r.x + r.b / 2, r.y + r.h / 2};
    // With y pointing down, a growing angle turns clockwise. The difference of two angles can
    // leave the half turn to either side: from 170 to -170 degrees it is -340, which the lines
    // below bring back to 20.
    double w = grad(std::atan2(_bis.y - m.y, _bis.x - m.x) - std::atan2(_von.y - m.y, _von.x - m.x));
    if (w > 180) w -= 360;
    if (w < -180) w += 360;
    // With shift held the angle snaps to steps of 15 degrees: 37 becomes 30, and 38 becomes 45.
    return _umschalt ? std::round(w / 15) * 15 : w;
  }

  // The rectangle as the drag would leave it, still on the screen. Only one side moves for a side
  // handle, and it stops before it crosses the opposite one.
  Rechteck vorschau(Rechteck r) const {
    const Punkt d = weg();
    const double schmal = SCHMALSTE * ein().seite.faktor;
    if (_griff == "mitte") return {r.x + d.x, r.y + d.y, r.b, r.h};
    if (_griff == "l") {
      // Position and width change by the same capped amount, so the right side stays put. With a
      // width of 50 and 2 to be left, a drag by 80 counts as 48.
      const double x = std::min(d.x, r.b - schmal);
      return {r.x + x, r.y, r.b - x, r.h};
    }
    if (_griff == "r") return {r.x, r.y, std::max(r.b + d.x, schmal), r.h};
    if (_griff == "o") {
      const double y = std::min(d.y, r.h - schmal);
      return {r.x, r.y + y, r.b, r.h - y};
    }
    if (_griff == "u") return {r.x, r.y, r.b, std::max(r.h + d.y, schmal)};
    // Reached without a drag and while turning: both leave the rectangle as it is, and `kasten`
    // draws the turn.
    if (_griff.size() != 2) return r;
    const auto [ecke, anker] = ecken(r);
    const double k = eckFaktor(r);
    // The corner moves along the diagonal, not to the pointer, which keeps the proportions.
    const Punkt neu{anker.x + (ecke.x - anker.x) * k, anker.y + (ecke.y - anker.y) * k};
    return {std::min(neu.x, anker.x), std::min(neu.y, anker.y), std::fabs(neu.x - anker.x), std::fabs(neu.y - anker.y)};
  }

  // Sides are those that the user sees; on a turned page they are others of the rectangle in page space.
  std::optional<RahmenAktion> seitenAktion() const {
    const SeitenAnsicht& s = ein().seite;
    const PdfRechteck& alt = ein().rahmen;
    const Rechteck r = zuBildschirm(alt, s), v = vorschau(r);
    const PdfRechteck neu = PdfRechteck::ausPunkten(zuPdf(Punkt{v.x, v.y}, s), zuPdf(Punkt{v.x + v.b, v.y + v.h}, s));
    // How far each side went outwards, negative for inwards. Only one side was moved and the
    // others differ by no more than rounding, so the largest amount tells which side of the page's
    // rectangle it was, however the page is turned.
    const std::pair<char, double> wege[] = {{'l', alt.links - neu.links},
                                            {'r', neu.rechts - alt.rechts},
                                            {'o', neu.oben - alt.oben},
                                            {'u', alt.unten - neu.unten}};
    const auto meist = std::max_element(std::begin(wege), std::end(wege), [](const auto& a, const auto& b) {
      return std::fabs(a.second) < std::fabs(b.second);
    });
    return RahmenSeite{meist->first, meist->second};
  }

  // What the drag means in page space, or nothing if it was too small: under 2 pixels of way, or
  // under half a degree of turn. With shift, a turn below 7.5 degrees rounds to 0 and so counts as
  // nothing too.
  std::optional<RahmenAktion> aktion() const {
    constexpr double kleinsterWeg = 2, kleinsterWinkel = 0.5;
    const SeitenAnsicht& s = ein().seite;
    if (std::hypot(weg().x, weg().y) < kleinsterWeg) return std::nullopt;
    const Rechteck r = zuBildschirm(ein().rahmen, s);
    if (_griff == "mitte") {
      // Both ends are converted before subtracting, so that zoom and the turn of the page are
      // accounted for.
      const PdfPunkt d = zuPdf(_bis, s) - zuPdf(_von, s);
      return RahmenVerschoben{d.x, d.y};
    }
    if (_griff == "drehen") {
      const double w = winkel(r);
      if (std::fabs(w) < kleinsterWinkel) return std::nullopt;
      // `winkel` counts clockwise, the action counter-clockwise, hence the sign.
      return RahmenGedreht{-w, ein().rahmen.mitte()};
    }
    if (_griff.size() == 1) return seitenAktion();
    return RahmenSkaliert{eckFaktor(r), zuPdf(ecken(r).second, s)};
  }

  ZeigerArt gesten(const std::string& name, Punkt ecke) {
    // The pointer's place is relative to the part it is on; adding the part's corner gives the
    // place on the page. The corner stays valid throughout a drag, as the parts are laid out from
    // the undragged frame.
    const auto ort = [ecke](const Zeiger& z) { return Punkt{z.ort.x + ecke.x, z.ort.y + ecke.y}; };
    ZeigerArt art;
    art.schwelle = 1;
    art.ziehAnfang = [this, name, ort](Zeiger z) {
      neuBauen([&] {
        _griff = name;
        _von = _bis = ort(z);
      });
    };
    art.ziehen = [this, ort](Zeiger z) {
      neuBauen([&] {
        _bis = ort(z);
        _umschalt = z.umschalt();
      });
    };
    art.ziehEnde = [this](Zeiger) {
      // Must come before the name is cleared, since `aktion` reads it. The callback runs last,
      // when the frame is at rest again.
      const auto fertig = aktion();
      neuBauen([&] { _griff.clear(); });
      if (fertig && ein().beiAktion) ein().beiAktion(*fertig);
    };
    art.ziehAbbruch = [this] { neuBauen([&] { _griff.clear(); }); };
    // The turning knob lies outside the frame and has neither tap nor menu.
    if (name == "drehen") return art;
    // On a short text the handles cover the letters: a tap goes through to them.
    art.tipp = [this, ort](Zeiger z) {
      // Handles reach beyond the frame, so the tapped place is moved to the nearest point inside
      // it.
      if (ein().beiTippen) ein().beiTippen(ein().rahmen.naechster(zuPdf(ort(z), ein().seite)));
    };
    art.zweitTipp = art.langDruck = [this](Zeiger z) {
      if (ein().beiMenue) ein().beiMenue(z.fenster);
    };
    return art;
  }

  // The same corner serves for placing the part and for its gestures; if they differed, the drag
  // points would be off.
  Knoten teilVon(const std::string& name, Rechteck r, Zeigerform form,
                 std::function<void(cairo_t*, double, double)> malen) {
    return Zeigerflaeche(Malen(std::move(malen), size_t(Thema::stand()) + 1), gesten(name, {r.x, r.y}))
        .zeigerform(form)
        .als("rahmen_" + name)
        .platz({.links = r.x, .oben = r.y, .breite = r.b, .hoehe = r.h});
  }

  Knoten kasten(const Rechteck& f) {
    const Rechteck v = vorschau(f);
    // While turning, the canvas needs room for the rectangle at any angle. Half the diagonal on
    // each side is enough: 50 pixels for 60 by 80.
    const double w = _griff == "drehen" ? winkel(f) : 0, rand = w == 0 ? 0 : std::hypot(v.b, v.h) / 2;
    const bool zieht = !_griff.empty();
    return Malen([=](cairo_t* c, double b, double h) {
             cairo_translate(c, b / 2, h / 2);
             cairo_rotate(c, w * std::numbers::pi / 180);
             cairo_rectangle(c, -v.b / 2, -v.h / 2, v.b, v.h);
             Thema::nehmen(c, Farbrolle::primaer, zieht ? 0.1 : 0.04);
             cairo_fill_preserve(c);
             Thema::nehmen(c, Farbrolle::primaer);
             cairo_set_line_width(c, 1.2);
             cairo_stroke(c);
           })
        .durchlaessig()
        .als("rahmen_kasten")
        .platz({.links = v.x - rand - 1,
                .oben = v.y - rand - 1,
                .breite = v.b + 2 * rand + 2,
                .hoehe = v.h + 2 * rand + 2});
  }

  Knoten bauen() override {
    const SeitenAnsicht& s = ein().seite;
    const Rechteck r = zuBildschirm(ein().rahmen, s);
    // All parts are placed by this slightly widened frame without the drag. Only the box shows the
    // preview, so the grabbed handle stays where it was until the drag ends.
    const Rechteck f{r.x - ABSTAND, r.y - ABSTAND, r.b + 2 * ABSTAND, r.h + 2 * ABSTAND};
    const double mitte = f.x + f.b / 2;
    Kinder k{Spalte({}).durchlaessig().voll(), kasten(f),
             teilVon("mitte", f, Zeigerform::verschieben, [](cairo_t*, double, double) {}),
             Malen([](cairo_t* c, double b, double h) {
               Thema::nehmen(c, Farbrolle::primaer);
               cairo_rectangle(c, 0, 0, b, h);
               cairo_fill(c);
             })
                 .durchlaessig()
                 .als("rahmen_stiel")
                 .platz({.links = mitte - 0.5, .oben = f.y - STIEL, .breite = 1, .hoehe = STIEL}),
             teilVon("drehen", {mitte - KNOPF / 2, f.y - STIEL - KNOPF / 2, KNOPF, KNOPF}, Zeigerform::greifen,
                     [](cairo_t* c, double b, double h) {
                       nehmen(c, 0xFF43A047);
                       cairo_arc(c, b / 2, h / 2, b / 2, 0, 2 * std::numbers::pi);
                       cairo_fill(c);
                     })};
    for (const Griff& g : GRIFFE)
      k.dazu(teilVon(g.name, {griffAnfang(g.x, f.x, f.b), griffAnfang(g.y, f.y, f.h), GRIFF, GRIFF}, g.form,
                     [](cairo_t* c, double b, double h) {
                       cairo_rectangle(c, 0.5, 0.5, b - 1, h - 1);
                       nehmen(c, 0xFFFFEB3B);
                       cairo_fill_preserve(c);
                       nehmen(c, 0x8A000000);
                       cairo_set_line_width(c, 1);
                       cairo_stroke(c);
                     }));
    // The controls vanish during a drag. They go above the frame if there are 74 pixels of room,
    // otherwise below: a frame at 100 puts them at 28, one at 50 with a height of 30 puts them at
    // 96.
    if (_griff.empty() && ein().leiste) {
      constexpr double darueber = 72, darunter = 16, platz = 74;
      const double oben = f.y >= platz ? f.y - darueber : f.y + f.h + darunter;
      k.dazu(Zeile(ein().leiste())
                 .klasse("gehoben")
                 .als("rahmen_leiste")
                 .platz({.links = f.x, .oben = oben, .einpassen = true}));
    }
    return Schichten(std::move(k));
  }
};

}  // namespace

// The six numbers are a, b, c, d, e, f in x' = ax + cy + e and y' = bx + dy + f.
std::optional<std::array<double, 6>> rahmenMatrix(const RahmenAktion& aktion, const PdfRechteck& r) {
  using M = std::array<double, 6>;
  if (const auto* v = std::get_if<RahmenVerschoben>(&aktion)) return M{1, 0, 0, 1, v->dx, v->dy};
  // The shift keeps the anchor in place: with the anchor at 10 and factor 2 it is -10, so 10 stays
  // 10 and 15 becomes 20.
  if (const auto* k = std::get_if<RahmenSkaliert>(&aktion))
    return M{k->faktor, 0, 0, k->faktor, k->anker.x * (1 - k->faktor), k->anker.y * (1 - k->faktor)};
  if (const auto* g = std::get_if<RahmenGedreht>(&aktion)) {
    const double w = g->grad * std::numbers::pi / 180, c = std::cos(w), s = std::sin(w);
    // The shift is chosen so that the centre maps to itself.
    const PdfPunkt z = g->zentrum;
    return M{c, s, -s, c, z.x - z.x * c + z.y * s, z.y - z.x * s - z.y * c};
  }
  const RahmenSeite& s = std::get<RahmenSeite>(aktion);
  const bool quer = s.seite == 'l' || s.seite == 'r';
  const double mass = quer ? r.breite() : r.hoehe();
  // A width of 100 with the right side moved out by 20 gives 1.2. No extent at all, or a side
  // pushed in as far as its opposite, gives 0 or less and thus no matrix.
  const double f = mass > 0 ? (s.betrag + mass) / mass : 0;
  if (f <= 0) return std::nullopt;
  // The side opposite the moved one is the fixed point. With the left side at 50 and factor 1.2
  // the shift is -10, so 50 stays and 150 goes to 170.
  if (quer) return M{f, 0, 0, 1, (s.seite == 'r' ? r.links : r.rechts) * (1 - f), 0};
  return M{1, 0, 0, f, 0, (s.seite == 'o' ? r.unten : r.oben) * (1 - f)};
}

Knoten ObjektRahmen(ObjektRahmenArt art) { return teil<RahmenZustand>(std::move(art)); }

}  // namespace ostrel

// Sliders and signs of progress.
#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <numbers>

#include "grund/zahl.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/kern/zugang.h"
#include "oberflaeche/steuer/steuer_innen.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

// Draws a slider and a sign of progress, the latter as a bar or a ring. For the slider, pointer,
// wheel and keys all end in one step that snaps the wanted value, stores it, repaints and tells
// the parent; the end of a change is told separately. If the slider has a text, a state around it
// shows that text beside the track and holds the dragged value until the drag is over. The sign of
// progress repaints itself by a timer that arms itself again for as long as its share is unknown.
constexpr double knopfRadius = 8;

class SchieberElement : public ElementMit<SchieberElement, SchieberArt>, public Regler {
 public:
  void anwenden(const SchieberArt* alt) override {
    // During a drag the finger decides: a rebuild set off by art().bei must not pull the knob back
    // to an older value.
    if (!_zieht) _wert = art().wert;
    if (!alt || alt->wert != art().wert || alt->min != art().min || alt->max != art().max) neuMalen();
  }
  Masse messen(bool breite, int) override { return breite ? Masse{60, 160} : Masse{24, 24}; }

  void malen(cairo_t* c, double b, double h) override {
    // Kept for gesten() and stelle(), which turn places into values and back outside of this call.
    _breite = b;
    // The centre of the knob stays one radius away from both ends. With b = 216 and half the
    // range, x is 8 + 0.5 * 200 = 108.
    const double y = h / 2, x = knopfRadius + anteil() * (b - 2 * knopfRadius);
    abgerundet(c, 2, y - 2, b - 4, 4, 2);
    Thema::nehmen(c, Farbrolle::umrissBlass);
    cairo_fill(c);
    const double null = art().min < 0 && art().max > 0 ? stelle(0) : 2;  // from zero, when it lies inside
    // The filled piece may lie on either side of its start: for a range of -10 to 10 and b = 216
    // it starts at 108, and a negative value fills to the left of that.
    abgerundet(c, std::min(null, x), y - 2, std::abs(x - null), 4, 2);
    Thema::nehmen(c, Farbrolle::primaer);
    cairo_fill(c);
    if (schwebt || _zieht) {
      cairo_arc(c, x, y, knopfRadius + 3, 0, 2 * std::numbers::pi);
      Thema::nehmen(c, Farbrolle::primaer, _zieht ? 0.2 : 0.1);
      cairo_fill(c);
    }
    cairo_arc(c, x, y, knopfRadius - 1, 0, 2 * std::numbers::pi);
    Thema::nehmen(c, Farbrolle::primaer);
    cairo_fill(c);
  }

  bool fokussierbar() const override { return true; }
  void zustandGeaendert() override { neuMalen(); }
  const ZeigerArt* zeiger() const override {
    // Built on first request and then kept, so the returned pointer holds as long as the element.
    if (!_zeiger) _zeiger = std::make_unique<ZeigerArt>(const_cast<SchieberElement*>(this)->gesten());
    return _zeiger.get();
  }

  Stand stand() const override { return {_wert, art().min, art().max, schritt(), art().text ? art().text(_wert) : ""}; }
  void stellen(double wert) override { springen(wert); }

  bool taste(const Taste& t) override {
    if (!t.unten || t.strg() || t.alt()) return false;
    switch (t.wert) {
      case taste::rechts:
      case taste::oben:
        return springen(_wert + schritt());
      case taste::links:
      case taste::unten:
        return springen(_wert - schritt());
      case taste::bildAuf:
        return springen(_wert + 5 * schritt());
      case taste::bildAb:
        return springen(_wert - 5 * schritt());
      case taste::pos1:
        return springen(art().min);
      case taste::ende:
        return springen(art().max);
      default:
        return false;
    }
  }

 private:
  double anteil() const {
    // An empty range gives 0 instead of a division by zero.
    return art().max > art().min ? std::clamp((_wert - art().min) / (art().max - art().min), 0.0, 1.0) : 0;
  }
  // Divides by the range without a check; malen() calls it only when min < 0 < max.
  double stelle(double wert) const {
    return knopfRadius + (wert - art().min) / (art().max - art().min) * (_breite - 2 * knopfRadius);
  }
  double schritt() const { return art().schritt > 0 ? art().schritt : (art().max - art().min) / 50; }

  // Steps count from min, not from zero: with min 1 and a step of 2, 4.2 becomes 1 + round(1.6) *
  // 2 = 5.
  double gerastet(double wert) const {
    const SchieberArt& a = art();
    if (a.schritt > 0) wert = a.min + std::round((wert - a.min) / a.schritt) * a.schritt;
    return gerundet(std::clamp(wert, a.min, a.max), 9);  // 0.1 + 0.2 is 0.3 here
  }

  // Tells the parent about a new value and returns whether there was one. Movement within one step
  // therefore reports nothing.
  bool nach(double wert) {
    wert = gerastet(wert);
    if (wert == _wert) return false;
    _wert = wert;
    neuMalen();
    wertVorlesen(*this);
    art().bei(wert);
    return true;
  }

  // A key, a turn of the wheel or stellen() is a whole change in itself, so its end is told at
  // once. It returns true even at the end of the range, so that the key still counts as used.
  bool springen(double wert) {
    if (nach(wert)) art().beiEnde(_wert);
    return true;
  }

  ZeigerArt gesten() {
    ZeigerArt z;
    const auto bei = [this](const Zeiger& p) {
      // The reverse of anteil(): at a width of 216, x = 168 gives (168 - 8) / 200 = 0.8 of the
      // range. Places beyond the ends are clamped in gerastet(), and the lower bound of 1 keeps a
      // very narrow slider from dividing by zero.
      nach(art().min + (p.ort.x - knopfRadius) / std::max(1.0, _breite - 2 * knopfRadius) * (art().max - art().min));
    };
    z.auf = [this, bei](const Zeiger& p) {
      if (p.taste != 1) return false;
      // Set before bei(p), so that an answer from the parent to this first value already finds the
      // drag running.
      _zieht = true;
      bei(p);
      neuMalen();
      return true;
    };
    z.bewegt = bei;
    z.ab = [this](const Zeiger&) { fertig(); };
    z.verloren = [this] { fertig(); };
    z.rad = [this](const Zeiger& p) {
      if (!fokus || p.fein || p.mods) return false;  // else scrolling the page would change it
      return springen(_wert + (p.dy < 0 ? 1 : -1) * schritt());
    };
    return z;
  }

  // Reached from both z.ab and z.verloren; the flag makes sure that one drag reports one end. It
  // is cleared before beiEnde, so that the parent's answer is taken over again.
  void fertig() {
    if (!_zieht) return;
    _zieht = false;
    neuMalen();
    art().beiEnde(_wert);
  }

  double _wert = 0, _breite = 160;
  bool _zieht = false;
  mutable std::unique_ptr<ZeigerArt> _zeiger;
};

struct LaufArt {
  std::optional<double> anteil;
  int groesse = 0;  // of the turning ring; 0 is a bar
};

// A bar or a turning ring. It moves by itself only while it is shown and nobody knows how long it takes.
class FortschrittElement : public ElementMit<FortschrittElement, LaufArt> {
 public:
  void anwenden(const LaufArt*) override {
    // A running timer is left alone, otherwise each rebuild would start another chain beside it.
    if (!art().anteil && !_termin) weiter();
    neuMalen();
  }
  void ende() override {
    // The timer's function holds a bare pointer to this element, so it must not fire after the
    // end.
    if (_termin) Schleife::instanz().weg(_termin);
    _termin = 0;
  }
  Masse messen(bool breite, int) override {
    if (art().groesse) return {art().groesse, art().groesse};
    return breite ? Masse{40, 200} : Masse{6, 6};
  }

  void malen(cairo_t* c, double b, double h) override {
    const double lauf = std::fmod(Schleife::instanz().jetzt() / 1400, 1);
    if (art().groesse) return ring(c, b, h, lauf);
    abgerundet(c, 0, 0, b, h, h / 2);
    cairo_clip(c);
    Thema::nehmen(c, Farbrolle::umrissBlass);
    cairo_paint(c);
    // With an unknown share a piece of 0.4 of the width wanders from just outside the left edge to
    // just outside the right one: lauf 0 starts it at -0.4 * b, 0.5 at 0.3 * b. The clip above
    // cuts off what sticks out.
    const double von = art().anteil ? 0 : (lauf * 1.4 - 0.4) * b, breite = art().anteil.value_or(0.4) * b;
    abgerundet(c, von, 0, breite, h, h / 2);
    Thema::nehmen(c, Farbrolle::sekundaer);
    cairo_fill(c);
  }

 private:
  void ring(cairo_t* c, double b, double h, double lauf) const {
    // The stroke lies half on each side of r, so its outer edge meets g / 2: for g = 36 it is 4
    // thick and r is 16.
    const double g = art().groesse, dick = std::max(2.0, g / 9), r = (g - dick) / 2, kreis = 2 * std::numbers::pi;
    cairo_set_line_width(c, dick);
    cairo_set_line_cap(c, CAIRO_LINE_CAP_ROUND);
    cairo_arc(c, b / 2, h / 2, r, 0, kreis);
    Thema::nehmen(c, Farbrolle::umrissBlass);
    cairo_stroke(c);
    // Cairo counts angles from three o'clock, so a quarter turn back starts a known share at the
    // top.
    const double von = (art().anteil ? -0.25 : lauf) * kreis;
    cairo_arc(c, b / 2, h / 2, r, von, von + art().anteil.value_or(0.28) * kreis);
    Thema::nehmen(c, Farbrolle::sekundaer);
    cairo_stroke(c);
  }

  void weiter() {
    _termin = Schleife::instanz().in(30, [this] {
      // This appointment is over; clearing it lets anwenden() start a new chain if the share
      // becomes unknown again.
      _termin = 0;
      if (art().anteil) return;
      neuMalen();
      weiter();
    });
  }

  int _termin = 0;
};

class SchieberZustand : public ZustandMit<SchieberArt> {
  std::optional<double> _zieht;  // what the finger says, until the parent's answer arrives

  Knoten bauen() override {
    SchieberArt a = ein();
    if (!a.text) return knoten<SchieberElement>(std::move(a)).klasse("schieber").rolle(Rolle::schieber).als("bahn");
    const std::string text = a.text(_zieht.value_or(a.wert));
    a.bei = [this](double w) {
      // The label changes first, then the parent hears of it. ein() is read at the time of the
      // call, so the parent's latest callback is used and not the one copied above.
      neuBauen([&] { _zieht = w; });
      ein().bei(w);
    };
    a.beiEnde = [this](double w) {
      neuBauen([&] { _zieht.reset(); });
      ein().beiEnde(w);
    };
    // Room for the longest of its texts, so that the slider keeps its length while it moves; for at least six letters,
    // so that sliders below each other are of one length.
    const std::string laengster = std::max({a.text(a.min), a.text(a.max), text},
                                           [](const auto& x, const auto& y) { return x.size() < y.size(); });
    // Counts 8 pixels for each byte of the text: "100 %" has five, is taken as six and gets 6 * 8
    // + 6 = 54 at a text factor of 1. A factor below 1 does not shrink it.
    const int breite =
        int(double(std::max<size_t>(laengster.size(), 6)) * 8 * std::max(1.0, Fenster::textFaktor())) + 6;
    return Zeile({knoten<SchieberElement>(std::move(a)).klasse("schieber").rolle(Rolle::schieber).als("bahn").dehnen(),
                  Text(text, {.ausrichtung = 1}).klasse("blass").groesse(breite, -1).als("wert")},
                 8);
  }
};

}  // namespace

Knoten Schieber(SchieberArt art) { return teil<SchieberZustand>(std::move(art)); }
Knoten Fortschritt(std::optional<double> anteil) {
  return knoten<FortschrittElement>({anteil, 0}).rolle(Rolle::fortschritt);
}
Knoten Kreisel(int groesse) { return knoten<FortschrittElement>({std::nullopt, groesse}).rolle(Rolle::fortschritt); }

}  // namespace ostrel

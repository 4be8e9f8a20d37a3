/*
 * Shows content through a movable, zoomable view and turns wheel, drags, pinches, keys and scroll
 * bars into changes of that view. The state lives in one `ZoomKern`, shared by the controller and
 * the element that shows it. Layout gives the core its sizes through `masse`; until then a wished
 * view is only stored. Afterwards changes are limited by `begrenzt` and taken over by
 * `uebernehmen`, at once or step by step on a clock, which repaints and queues one message to the
 * listeners. The inner element then maps its content, laid out at zoom 1, through the current
 * view.
 */
#include "oberflaeche/zoomflaeche.h"

#include <algorithm>
#include <cmath>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/rollwerk.h"
#include "oberflaeche/kern/zeigerwerk.h"

namespace ostrel {

struct ZoomKern : std::enable_shared_from_this<ZoomKern> {
  Element* ziel = nullptr;
  double min = 0.1, max = 8;
  double breite = 0, hoehe = 0;     // of the view
  double inhaltB = 0, inhaltH = 0;  // at zoom 1
  // x and y place the content's corner in the view, in pixels, so they turn negative when
  // scrolled.
  Ansicht ansicht;
  bool passend = true;  // nobody moved it yet: all of it is shown
  Hoerer<> hoerer;

  bool bereit() const { return ziel && breite > 0 && hoehe > 0 && inhaltB > 0 && inhaltH > 0; }
  // Steps build on the goal of a running movement: two quick presses of plus lead from 1 over 1.25
  // to 1.5625, however far the glide has come.
  Ansicht naechste() const { return _fahrt.ziel().value_or(ansicht); }
  // Zoom at which all is visible, but never enlarged: a view of 500 x 400 on content of 1000 x
  // 1000 gives 0.4.
  double ganz() const { return std::min({1.0, breite / inhaltB, hoehe / inhaltH}); }
  Punkt mitte() const { return {breite / 2, hoehe / 2}; }

  // The limits widen to include `ganz()`, so the whole content can be shown even below `min`, and
  // the lower limit cannot exceed the upper one. If the zoom has to be corrected, the middle stays
  // in place. A view that is not finite is dropped for the current one before it reaches the
  // clamp.
  Ansicht begrenzt(Ansicht a) const {
    if (!std::isfinite(a.skala) || !std::isfinite(a.x) || !std::isfinite(a.y)) return ansicht;
    const double skala = std::clamp(a.skala, std::min(min, ganz()), std::max(max, ganz()));
    if (skala != a.skala) a = gezoomt(a, skala, a.nachInnen(mitte()));
    a.x = begrenzterOrt(a.x, inhaltB * a.skala, breite);
    a.y = begrenzterOrt(a.y, inhaltH * a.skala, hoehe);
    return a;
  }

  void anhalten() { _fahrt.anhalten(); }

  void gehen(const Ansicht& nach, int ms) {
    passend = false;
    if (!bereit()) {
      // Kept unlimited, for the limits depend on sizes; `masse` applies them later.
      ansicht = nach;
      return;
    }
    const Ansicht a = begrenzt(nach);
    if (ms <= 0 || !animationen()) {
      anhalten();
      return uebernehmen(a);
    }
    _fahrt.gleiten(ansicht, a, ms);
    fahren();
  }

  void schwung(Punkt tempo) {
    if (!animationen()) return;
    _fahrt.schwung(tempo);
    fahren();
  }

  void zoomen(double skala, Punkt ort, int ms) {
    if (!bereit()) return;
    const Ansicht a = naechste();
    // Limited before the view is computed around `ort`. Left to `begrenzt`, the correction would
    // turn about the middle, and zooming on at the maximum would shift the content.
    skala = std::clamp(skala, std::min(min, ganz()), std::max(max, ganz()));
    gehen(gezoomt(a, skala, a.nachInnen(ort)), ms);
  }

  void einpassen(int ms) {
    if (bereit()) gehen({ganz(), 0, 0}, ms);
    // Set last, because `gehen` clears it. Before the first layout the flag alone is enough:
    // `masse` then fits the content.
    passend = true;
  }

  // What was in the middle stays there.
  void masse(double b, double h, double ib, double ih) {
    if (b == breite && h == hoehe && ib == inhaltB && ih == inhaltH) return;
    const bool erst = breite <= 0;
    // Must be taken before the new sizes are stored. At zoom 2 with x = -300, the middle of a view
    // 400 wide shows content place 250; at width 600, x becomes 300 - 500 = -200, which keeps 250
    // in the middle.
    const Punkt p = ansicht.nachInnen(mitte());
    breite = b, hoehe = h, inhaltB = ib, inhaltH = ih;
    if (!bereit()) return;
    anhalten();
    if (passend) {
      uebernehmen(begrenzt({ganz(), 0, 0}));
    } else if (erst) {
      // There was no earlier middle to keep, so the stored view is only limited.
      uebernehmen(begrenzt(ansicht));
    } else {
      uebernehmen(begrenzt({ansicht.skala, b / 2 - p.x * ansicht.skala, h / 2 - p.y * ansicht.skala}));
    }
    // Listeners hear of new sizes even when the view stayed the same; `_gemeldet` merges this with
    // a message already queued.
    melden();
  }

  // View and `passend` survive, so a controller shown again returns to its place. Zero sizes make
  // `bereit()` false and the next `masse` count as the first.
  void gegangen() {
    anhalten();
    _takt.anhalten();
    ziel = nullptr;
    breite = hoehe = 0;
  }

 private:
  static bool animationen() {
    gboolean ja = TRUE;
    g_object_get(gtk_widget_get_settings(gtkFenster()), "gtk-enable-animations", &ja, nullptr);
    return ja;
  }

  void fahren() {
    // A running clock picks up the new movement by itself, since each tick asks `_fahrt` afresh.
    if (_takt.laeuft()) return;
    _takt.laufen([this](double) {
      if (!ziel || !_fahrt.unterwegs()) return false;
      uebernehmen(_fahrt.schritt(ansicht, [this](const Ansicht& a) { return begrenzt(a); }));
      return _fahrt.unterwegs();
    });
  }

  // Needs `ziel`; the callers check it, directly or through `bereit()`.
  void uebernehmen(const Ansicht& a) {
    if (a == ansicht) return;
    ansicht = a;
    ziel->neuMalen();
    melden();
  }

  void melden() {
    if (hoerer.leer() || std::exchange(_gemeldet, true)) return;
    nachBild([ich = weak_from_this()] {
      const auto k = ich.lock();
      if (!k) return;
      // Cleared before the call, so that a listener who moves the view causes another message.
      k->_gemeldet = false;
      k->hoerer.rufen();
    });
  }

  Ansichtsfahrt _fahrt;
  Animation _takt;
  bool _gemeldet = false;
};

namespace {

constexpr double schritt = 60;  // pixels for an arrow key
constexpr double stufe = 1.25;

// One of the two directions, for its scroll bar.
class Richtung : public RollZiel {
 public:
  Richtung(const std::shared_ptr<ZoomKern>& kern, bool quer) : _kern(kern), _quer(quer) {}
  // Scroll bars count from 0 upwards: x = -200 is an offset of 200, while content that begins
  // inside the view, with a positive x, counts as 0.
  double versatz() const override { return std::max(0.0, -(_quer ? _kern->ansicht.x : _kern->ansicht.y)); }
  double sichtbar() const override { return _quer ? _kern->breite : _kern->hoehe; }
  double groesste() const override {
    return std::max(0.0, (_quer ? _kern->inhaltB : _kern->inhaltH) * _kern->ansicht.skala - sichtbar());
  }
  void rollen(double versatz) override {
    Ansicht a = _kern->ansicht;
    (_quer ? a.x : a.y) = -versatz;
    _kern->gehen(a, 0);
  }
  void amRand(std::optional<Punkt>) override {}

 private:
  // A reference to the element's own pointer: when `anwenden` exchanges the core, the bars follow
  // without being told.
  const std::shared_ptr<ZoomKern>& _kern;
  bool _quer;
};

// Holds the content in its natural size; it is painted and pressed through the view.
class InhaltElement : public ElementMit<InhaltElement, int>, public Abbildend {
 public:
  explicit InhaltElement() = default;
  std::shared_ptr<ZoomKern> kern;
  bool schneidet() const override { return true; }
  Ansicht abbildung() const override {
    if (!kern) return {};
    // Whole pixels keep lines and letters sharp.
    const double p = gtk_widget_get_scale_factor(w);
    // With a scale factor of 2, -10.3 becomes -10.5. Only this mapping is rounded; the core keeps
    // the fraction, so small steps still add up.
    return {kern->ansicht.skala, std::round(kern->ansicht.x * p) / p, std::round(kern->ansicht.y * p) / p};
  }
  void anordnen(int, int) override {
    if (kern) legen(*kinder[0], 0, 0, int(kern->inhaltB), int(kern->inhaltH));
  }
};

class ZoomElement : public ElementMit<ZoomElement, ZoomArt>, public Balkentraeger, public Sichtfenster {
 public:
  ZoomElement() {
    _zeiger.auf = [this](const Zeiger&) {
      _kern->anhalten();
      // The press only stops the movement; false leaves it free to become a tap or a drag.
      return false;
    };
    _zeiger.tipp = [this](Zeiger) { fokusSetzen(*this); };
    _zeiger.rad = [this](const Zeiger& z) { return rad(z); };
    _zeiger.darfZiehen = [this](const Zeiger&) { return _quer.groesste() > 0 || _hoch.groesste() > 0; };
    _zeiger.ziehAnfang = [this](Zeiger z) {
      fokusSetzen(*this);
      // `ziehen` reports the way since the press, so each step starts from this view and not from
      // the last one.
      _vorZug = _kern->ansicht;
      _tempo.anfang(z.fenster);
    };
    _zeiger.ziehen = [this](Zeiger z) {
      _kern->gehen({_vorZug.skala, _vorZug.x + z.dx, _vorZug.y + z.dy}, 0);
      _tempo.weiter(z.fenster);
    };
    _zeiger.ziehEnde = [this](Zeiger z) {
      const auto tempo = _tempo.ende();
      if (tempo && z.geraet == Geraet::finger) _kern->schwung(*tempo);
    };
    _zeiger.zoomen = [this](Punkt mitte, double faktor, Punkt weg) {
      const Ansicht a = _kern->ansicht;
      // Zooms about the place where the centre was before this step, then moves by `weg`. A centre
      // that went from 100 to 110 zooms at 100 and shifts by 10, so the same content stays under
      // the fingers. Both run without a glide, so the second call already reads the result of the
      // first.
      _kern->zoomen(a.skala * faktor, {mitte.x - weg.x, mitte.y - weg.y}, 0);
      _kern->gehen({_kern->ansicht.skala, _kern->ansicht.x + weg.x, _kern->ansicht.y + weg.y}, 0);
    };
  }

  void anwenden(const ZoomArt*) override {
    // A given controller wins; otherwise the element keeps its core, or makes one the first time.
    const auto neu = art().steuerung && *art().steuerung ? art().steuerung->kern()
                     : _kern                             ? _kern
                                                         : ZoomSteuerung().kern();
    if (neu != _kern) {
      if (_kern) _kern->gegangen();
      _kern = neu;
      _kern->ziel = this;
      // The new core knows no view size until `anordnen` has run.
      neuOrdnen();
    }
    _kern->min = art().min, _kern->max = art().max;
  }
  void ende() override {
    // The controller may already serve another element, whose state must stay.
    if (_kern->ziel == this) _kern->gegangen();
  }

  Masse messen(bool breite, int) override { return {40, mass(inhalt(), breite, -1).nat}; }

  void anordnen(int b, int h) override {
    const int nat = mass(inhalt(), true).nat, ib = nat > 0 ? nat : b, ih = mass(inhalt(), false, ib).nat;
    // Comes before `legen`, as the inner element lays out its content by the sizes stored here.
    _kern->masse(b, h, ib, ih > 0 ? ih : h);
    auto& halter = static_cast<InhaltElement&>(*kinder[0]);
    halter.kern = _kern;
    legen(halter, 0, 0, b, h);
    balkenLegen(*kinder[1], false, b, h);
    balkenLegen(*kinder[2], true, b, h);
    neuMalen();
  }

  bool schneidet() const override { return true; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  bool fokussierbar() const override { return true; }
  RollZiel& richtung(bool quer) override { return quer ? _quer : _hoch; }

  bool taste(const Taste& t) override {
    // Shift is let through because plus needs it on many keyboards; the scrolling keys below take
    // no modifier at all.
    if (!t.unten || !_kern->bereit() || (t.mods & ~(mod::strg | mod::umschalt))) return false;
    const double seite = _kern->hoehe * 0.9;
    switch (t.wert) {
      case taste::plus:
        return _kern->zoomen(_kern->naechste().skala * stufe, _kern->mitte(), 150), true;
      case taste::minus:
        return _kern->zoomen(_kern->naechste().skala / stufe, _kern->mitte(), 150), true;
      case '0':
        return _kern->einpassen(200), true;
      default:
        break;
    }
    if (t.mods) return false;
    switch (t.wert) {
      case taste::links:
        return rollen(-schritt, 0);
      case taste::rechts:
        return rollen(schritt, 0);
      case taste::oben:
        return rollen(0, -schritt);
      case taste::unten:
        return rollen(0, schritt);
      case taste::bildAuf:
        return rollen(0, -seite);
      case taste::bildAb:
        return rollen(0, seite);
      case taste::pos1:
        // Overshoots on purpose; `begrenzt` cuts the way off at the edge.
        return rollen(-1e6, -1e6);
      case taste::ende:
        return rollen(1e6, 1e6);
      default:
        return false;
    }
  }

  void zeigen(Element& e) override {
    const Rechteck r = imFensterGanz(e.w), hier = imFensterGanz(w);
    const auto weg = [](double ort, double lang, double platz) {
      // Smallest way to make it visible. In a view of 300, an element at 280 with length 50 needs
      // 30; one that starts before the view or is longer than it is aligned at its start.
      return ort < 0 || lang > platz ? ort : std::max(0.0, ort + lang - platz);
    };
    const double dx = weg(r.x - hier.x, r.b, hier.b), dy = weg(r.y - hier.y, r.h, hier.h);
    if (dx != 0 || dy != 0) rollen(dx, dy, 0);
  }

 private:
  Element& inhalt() { return *kinder[0]->kinder[0]; }

  // True when there was somewhere to go: otherwise the areas around have it.
  bool rollen(double dx, double dy, int ms = 130) {
    const Ansicht vorher = _kern->naechste(), nach = _kern->begrenzt({vorher.skala, vorher.x - dx, vorher.y - dy});
    if (nach == vorher) return false;
    _kern->gehen(nach, ms);
    return true;
  }
  bool rad(const Zeiger& z) {
    if (!_kern->bereit()) return false;
    const int ms = z.fein ? 0 : 130;
    if (!z.strg()) return rollen(z.dx, z.dy, ms);
    _kern->zoomen(_kern->naechste().skala * radZoom(z.dy), z.ort, ms);
    // True even at the zoom limit, so the areas around do not suddenly scroll.
    return true;
  }

  std::shared_ptr<ZoomKern> _kern;
  Richtung _quer{_kern, true}, _hoch{_kern, false};
  ZeigerArt _zeiger;
  Ansicht _vorZug;
  Zugtempo _tempo;
};

}  // namespace

ZoomSteuerung::ZoomSteuerung() : _kern(std::make_shared<ZoomKern>()) {}
// The goal of a running movement, which may be ahead of what is painted.
Ansicht ZoomSteuerung::ansicht() const { return _kern->naechste(); }
void ZoomSteuerung::setzen(const Ansicht& a, int ms) const { _kern->gehen(a, ms); }
void ZoomSteuerung::zoomen(double skala, std::optional<Punkt> fenster, int ms) const {
  // Does nothing before the first layout, unlike `setzen`, which stores its view. Without a point
  // it zooms about the middle.
  if (_kern->bereit()) _kern->zoomen(skala, fenster ? ortIn(*_kern->ziel, *fenster) : _kern->mitte(), ms);
}
void ZoomSteuerung::rollen(double dx, double dy, int ms) const {
  const Ansicht a = _kern->naechste();
  if (_kern->bereit()) _kern->gehen({a.skala, a.x - dx, a.y - dy}, ms);
}
void ZoomSteuerung::einpassen(int ms) const { _kern->einpassen(ms); }
int ZoomSteuerung::hoeren(std::function<void()> f) const { return _kern->hoerer.dazu(std::move(f)); }
void ZoomSteuerung::abmelden(int nr) const { _kern->hoerer.weg(nr); }

Knoten Zoomflaeche(Knoten inhalt, ZoomArt art) {
  // Empty content gets a placeholder, since `inhalt()` relies on a child being there. `anordnen`
  // expects the order holder, upright bar, level bar.
  Knoten halter = knoten<InhaltElement>(0, Kinder(inhalt ? std::move(inhalt) : Abstand()));
  return knoten<ZoomElement>(std::move(art), Kinder(std::move(halter), Rollbalken(false), Rollbalken(true))).voll();
}

}  // namespace ostrel

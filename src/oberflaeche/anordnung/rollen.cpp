// Scrolling areas.
#include <algorithm>
#include <cmath>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/rollwerk.h"
#include "oberflaeche/kern/zeigerwerk.h"
#include "oberflaeche/thema.h"

namespace ostrel {

// ---------------------------------------------------------------- Rollwerk

Rollwerk::~Rollwerk() { loesen(); }

// The same controller again changes nothing, so a rebuild keeps the position. A new one is pointed
// at this area, and its stored start waits in `_start` until `masse` knows the size.
void Rollwerk::verbinden(const std::optional<RollSteuerung>& s) {
  const auto neu = s && *s ? s->kern() : nullptr;
  if (neu == _kern) return;
  loesen();
  _kern = neu;
  if (!_kern) return;
  _kern->ziel = this;
  _start = _kern->start;
}

void Rollwerk::loesen() {
  // Another area may have taken the controller over; then its start and target are no longer ours
  // to write.
  if (_kern && _kern->ziel == this) {
    _kern->start = _versatz;  // where it begins when it is shown again
    _kern->ziel = nullptr;
  }
  _kern = nullptr;
}

void Rollwerk::masse(double inhalt, double sichtbar) {
  _inhalt = inhalt, _sichtbar = sichtbar;
  // The start is used up once there is content; with none, clamping would turn it into 0 and lose
  // it. -1 marks it as used.
  if (_start >= 0 && inhalt > 0) _versatz = std::exchange(_start, -1);
  _versatz = std::clamp(_versatz, 0.0, groesste());
}

void Rollwerk::rollen(double versatz) {
  versatz = std::clamp(versatz, 0.0, groesste());
  if (versatz == _versatz) return;
  _versatz = versatz;
  gtk_widget_queue_allocate(_e.w);
  if (gerollt) gerollt();
}

bool Rollwerk::rad(const Zeiger& z) {
  if (z.strg()) return false;
  double weg = quer ? z.dx : z.dy;
  if (quer && weg == 0) weg = z.dy;  // nothing else scrolls there
  if (_kern) _kern->lauf.anhalten();
  _schwung.anhalten();
  const double vorher = _versatz;
  if (weg != 0) rollen(_versatz + weg);
  return _versatz != vorher;
}

void Rollwerk::zeigen(double von, double bis) {
  double neu = _versatz;
  // Moves as little as it can; if the range is longer than the view, its start wins. With 100
  // visible from 0, the range 150 to 180 gives 80.
  if (bis > neu + _sichtbar) neu = bis - _sichtbar;
  if (von < neu) neu = von;
  rollen(neu);
}

void Rollwerk::schwung(double tempo) {
  _schwung.laufen([this, tempo](double ms) mutable {
    const double vorher = _versatz;
    // `tempo` is in pixels per millisecond and fades with time: at 1, a frame of 16 ms moves 16
    // pixels and leaves about 0.95. A late frame counts as 50 ms at most, so the content does not
    // jump. The swing ends when it is slow or when `rollen` can go no further.
    rollen(_versatz + tempo * std::min(50.0, ms));
    tempo *= std::exp(-ms / 325);
    return std::abs(tempo) > 0.02 && _versatz != vorher;
  });
}

namespace {
constexpr double zone = 36;  // near an edge, a drag scrolls
}

void Rollwerk::amRand(std::optional<Punkt> fenster) {
  _rand.anhalten();
  if (!fenster || groesste() <= 0) return;
  const Punkt p = ortIn(_e, *fenster);
  const double ort = quer ? p.x : p.y;
  // Signed depth in the edge zone: 18 pixels from the start gives -18, thus -0.36 pixels per
  // millisecond. The scrolling runs on while the pointer rests, until the next call stops it.
  const double tiefe = ort < zone ? ort - zone : ort > _sichtbar - zone ? ort - _sichtbar + zone : 0;
  if (tiefe == 0) return;
  _rand.laufen([this, tempo = std::clamp(tiefe, -zone, zone) / 50](double ms) {
    rollen(_versatz + tempo * std::min(50.0, ms));
    return true;
  });
}

ZeigerArt Rollwerk::gesten() {
  ZeigerArt a;
  a.auf = [this](const Zeiger&) {
    _schwung.anhalten();
    return false;
  };
  a.rad = [this](const Zeiger& z) { return rad(z); };
  a.achse = quer ? Achse::waagrecht : Achse::senkrecht;
  a.darfZiehen = [this](const Zeiger& z) { return z.geraet == Geraet::finger && groesste() > 0; };
  a.ziehAnfang = [this](Zeiger) {
    _ziehVon = _versatz;
    _tempo.anfang({_versatz, 0});
  };
  a.ziehen = [this](Zeiger z) {
    rollen(_ziehVon - (quer ? z.dx : z.dy));
    // Speed is taken from the offset and not from the finger, so pushing against an edge leaves no
    // swing.
    _tempo.weiter({_versatz, 0});
  };
  a.ziehEnde = [this](Zeiger) {
    if (const auto tempo = _tempo.ende()) schwung(tempo->x);
  };
  return a;
}

// ---------------------------------------------------------------- the bar

namespace {

constexpr int balkenBreite = 12;

// Asks for no room of its own and finds its `Rollwerk` through the parent on each use. If the
// parent is no `Rollend`, or there is nothing to scroll, it paints nothing and is not solid to the
// pointer.
class BalkenElement : public ElementMit<BalkenElement, bool> {
 public:
  BalkenElement() {
    _zeiger.auf = [this](const Zeiger& z) { return druecken(z); };
    _zeiger.bewegt = [this](const Zeiger& z) { ziehen(z); };
    _zeiger.ab = [this](const Zeiger&) { _zieht = false, neuMalen(); };
    _zeiger.verloren = [this] { _zieht = false, neuMalen(); };
  }
  Masse messen(bool, int) override { return {}; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  bool fest(Punkt) const override { return noetig(); }
  bool laesstFokus() const override { return true; }
  void zustandGeaendert() override { neuMalen(); }

  void malen(cairo_t* c, double b, double h) override {
    if (!noetig()) return;
    const auto [von, lang] = schieber();
    const bool dick = schwebt || _zieht;
    // 2 pixels stay free at the outer edge: in a strip of 12, the bar of 4 starts at 6, the thick
    // one of 8 at 2.
    const double d = dick ? 8 : 4, rand = (quer() ? h : b) - d - 2;
    const double x = quer() ? von : rand, y = quer() ? rand : von;
    const double B = quer() ? lang : d, H = quer() ? d : lang, r = d / 2;
    cairo_new_sub_path(c);
    cairo_arc(c, x + B - r, y + r, r, -G_PI_2, 0);
    cairo_arc(c, x + B - r, y + H - r, r, 0, G_PI_2);
    cairo_arc(c, x + r, y + H - r, r, G_PI_2, G_PI);
    cairo_arc(c, x + r, y + r, r, G_PI, 3 * G_PI_2);
    cairo_close_path(c);
    Thema::nehmen(c, Farbrolle::aufFlaecheBlass, _zieht ? 0.9 : dick ? 0.7 : 0.45);
    cairo_fill(c);
  }

 private:
  bool quer() const { return art(); }
  Rollwerk* werk() const {
    auto* r = dynamic_cast<Rollend*>(eltern);
    return r ? &r->rollwerk() : nullptr;
  }
  // Asked before `schieber` is used, since that divides by `groesste`.
  bool noetig() const { return werk() && werk()->groesste() > 0.5; }
  double bahn() const { return quer() ? gtk_widget_get_allocated_width(w) : gtk_widget_get_allocated_height(w); }
  // In a track of 204 with 200 visible and 600 to scroll, the slider takes a quarter of 200, so
  // 50; at offset 300 it starts at 2 + 150 / 2 = 77. It is at least 32 long where the track
  // allows.
  std::pair<double, double> schieber() const {  // start and length
    const double platz = bahn() - 4, sichtbar = werk()->sichtbar();
    const double teil = sichtbar / std::max(1.0, sichtbar + werk()->groesste());
    const double lang = std::clamp(platz * teil, std::min(32.0, platz), platz);
    return {2 + (platz - lang) * werk()->versatz() / werk()->groesste(), lang};
  }
  bool druecken(const Zeiger& z) {
    if (z.taste != 1 || !noetig()) return false;
    const double ort = quer() ? z.ort.x : z.ort.y;
    const auto [von, lang] = schieber();
    // On the slider, the gripped spot stays under the pointer; beside it, the middle jumps there
    // at once.
    _griff = ort >= von && ort < von + lang ? ort - von : lang / 2;
    _zieht = true;
    if (ort < von || ort >= von + lang) ziehen(z);
    neuMalen();
    return true;
  }
  void ziehen(const Zeiger& z) {
    if (!noetig()) return;
    const double ort = quer() ? z.ort.x : z.ort.y, lang = schieber().second;
    // The reverse of `schieber`: a start of 77 in a track of 204 gives 75 / 150 of 600, so 300.
    // `rollen` clamps what goes beyond.
    werk()->rollen((ort - _griff - 2) / std::max(1.0, bahn() - 4 - lang) * werk()->groesste());
  }
  ZeigerArt _zeiger;
  double _griff = 0;
  bool _zieht = false;
};

// ---------------------------------------------------------------- Rollen

class RollElement : public ElementMit<RollElement, RollArt>, public Rollend, public Sichtfenster {
 public:
  void anwenden(const RollArt* alt) override {
    _werk.quer = art().waagrecht;
    _werk.verbinden(art().steuerung);
    if (!alt) _zeiger = _werk.gesten();
    if (alt && alt->maxHoehe != art().maxHoehe) neuOrdnen();
  }
  void ende() override { _werk.loesen(); }
  bool schneidet() const override { return true; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  Rollwerk& rollwerk() override { return _werk; }

  Masse messen(bool breite, int fuer) override {
    if (!breite && art().waagrecht) fuer = std::max(fuer, mass(*kinder[0], true).nat);  // it lies there in full length
    Masse m = mass(*kinder[0], breite, fuer);
    // Along the scrolling axis the area may be squeezed to 40 pixels, however much it holds.
    if (breite == art().waagrecht) m.min = std::min(m.min, 40);
    if (!breite && art().maxHoehe >= 0) m = {std::min(m.min, art().maxHoehe), std::min(m.nat, art().maxHoehe)};
    return m;
  }

  void anordnen(int b, int h) override {
    const int versatz = [&] {
      const int nat = art().waagrecht ? mass(*kinder[0], true).nat : mass(*kinder[0], false, b).nat;
      _werk.masse(nat, art().waagrecht ? b : h);
      _laenge = std::max(nat, art().waagrecht ? b : h);
      return int(std::lround(_werk.versatz()));
    }();
    if (art().waagrecht) {
      legen(*kinder[0], -versatz, 0, _laenge, h);
    } else {
      legen(*kinder[0], 0, -versatz, b, _laenge);
    }
    if (kinder.size() > 1) balkenLegen(*kinder[1], art().waagrecht, b, h);
  }

  void zeigen(Element& e) override {
    const Punkt p = imFenster(e.w), hier = imFenster(w);
    const double ort = _werk.versatz() + (art().waagrecht ? p.x - hier.x : p.y - hier.y);
    const double lang = art().waagrecht ? gtk_widget_get_allocated_width(e.w) : gtk_widget_get_allocated_height(e.w);
    // Leaves 8 pixels of margin on both sides; the limit keeps the start in view when the element
    // is larger than the area.
    _werk.zeigen(ort - 8, ort + std::min(lang + 8, _werk.sichtbar()));
  }

 private:
  Rollwerk _werk{*this};
  ZeigerArt _zeiger;
  int _laenge = 0;
};

}  // namespace

Knoten Rollbalken(bool quer) { return knoten<BalkenElement>(quer); }

void balkenLegen(Element& balken, bool quer, int b, int h) {
  // The strip lies over the content, which keeps the full width and height.
  if (quer) {
    Element::legen(balken, 0, h - balkenBreite, b, balkenBreite);
  } else {
    Element::legen(balken, b - balkenBreite, 0, balkenBreite, h);
  }
}

Knoten Rollen(Knoten inhalt, RollArt art) {
  const bool leiste = art.leiste, quer = art.waagrecht;
  // Missing content becomes an `Abstand`, because `RollElement` reads `kinder[0]` without asking.
  return knoten<RollElement>(std::move(art),
                             Kinder(inhalt ? std::move(inhalt) : Abstand(), leiste ? Rollbalken(quer) : nullptr));
}

}  // namespace ostrel

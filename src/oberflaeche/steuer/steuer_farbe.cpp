// Colours to choose from: points, rows of points, and the chooser for any colour.
#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <numbers>

#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/steuer/steuer_innen.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

struct Hsv {
  double h = 0, s = 0, v = 0;  // degrees; 0 to 1
};

Hsv hsv(uint32_t farbe) {
  const double r = (farbe >> 16 & 255) / 255.0, g = (farbe >> 8 & 255) / 255.0, b = (farbe & 255) / 255.0;
  const double gross = std::max({r, g, b}), weite = gross - std::min({r, g, b});
  if (weite == 0) return {0, 0, gross};
  double h = gross == r ? (g - b) / weite : gross == g ? 2 + (b - r) / weite : 4 + (r - g) / weite;
  if (h < 0) h += 6;
  return {h * 60, weite / gross, gross};
}

uint32_t rgb(const Hsv& f) {
  const auto kanal = [&](double n) {
    const double k = std::fmod(n + f.h / 60, 6);
    return uint32_t(std::lround(255 * (f.v - f.v * f.s * std::clamp(std::min(k, 4 - k), 0.0, 1.0))));
  };
  return kanal(5) << 16 | kanal(3) << 8 | kanal(1);
}

void karos(cairo_t* c, double b, double h) {
  nehmen(c, 0xFFFFFFFF);
  cairo_paint(c);
  nehmen(c, 0xFFC8CCD0);
  for (int y = 0; y * 5 < h; y++)
    for (int x = y % 2; x * 5 < b; x += 2) cairo_rectangle(c, x * 5, y * 5, 5, 5);
  cairo_fill(c);
}

struct ReglerArt {
  enum Art { feld, ton, durchsicht } art;
  Hsv farbe;
  double deckung = 1;
  std::function<void(double x, double y)> bei;  // 0 to 1
};

// A coloured area with a ring at the chosen place: saturation and brightness, hue, or opacity.
class ReglerElement : public ElementMit<ReglerElement, ReglerArt> {
 public:
  void anwenden(const ReglerArt*) override { neuMalen(); }
  Masse messen(bool breite, int) override {
    return breite ? Masse{160, 240} : art().art == ReglerArt::feld ? Masse{120, 150} : Masse{16, 16};
  }
  bool fokussierbar() const override { return true; }

  void malen(cairo_t* c, double b, double h) override {
    _b = b, _h = h;
    cairo_save(c);
    abgerundet(c, 0, 0, b, h, 6);
    cairo_clip(c);
    art().art == ReglerArt::feld ? feldMalen(c, b, h) : streifenMalen(c, b, h);
    cairo_restore(c);
    const auto [x, y] = ort();
    const double r = art().art == ReglerArt::feld ? 7 : h / 2 - 1.5;
    cairo_arc(c, std::clamp(x * b, r + 1.5, b - r - 1.5), std::clamp(y * h, r + 1.5, h - r - 1.5), r, 0,
              2 * std::numbers::pi);
    nehmen(c, 0x80000000);
    cairo_set_line_width(c, 4);
    cairo_stroke_preserve(c);
    nehmen(c, 0xFFFFFFFF);
    cairo_set_line_width(c, 2.5);
    cairo_stroke(c);
  }

  const ZeigerArt* zeiger() const override {
    if (!_zeiger.auf) {
      const auto bei = [this](const Zeiger& z) {
        art().bei(std::clamp(z.ort.x / _b, 0.0, 1.0), std::clamp(z.ort.y / _h, 0.0, 1.0));
      };
      _zeiger.auf = [bei](const Zeiger& z) { return z.taste == 1 && (bei(z), true); };
      _zeiger.bewegt = bei;
      _zeiger.ab = [](const Zeiger&) {};
    }
    return &_zeiger;
  }

  bool taste(const Taste& t) override {
    if (!t.unten || t.strg() || t.alt()) return false;
    auto [x, y] = ort();
    const double schritt = t.umschalt() ? 0.1 : 0.01;
    switch (t.wert) {
      case taste::links:
        x -= schritt;
        break;
      case taste::rechts:
        x += schritt;
        break;
      case taste::oben:
        y -= schritt;
        break;
      case taste::unten:
        y += schritt;
        break;
      default:
        return false;
    }
    art().bei(std::clamp(x, 0.0, 1.0), std::clamp(y, 0.0, 1.0));
    return true;
  }

 private:
  std::pair<double, double> ort() const {
    switch (art().art) {
      case ReglerArt::feld:
        return {art().farbe.s, 1 - art().farbe.v};
      case ReglerArt::ton:
        return {art().farbe.h / 360, 0.5};
      default:
        return {art().deckung, 0.5};
    }
  }

  static void verlauf(cairo_t* c, double x, double y, const std::vector<uint32_t>& farben) {
    cairo_pattern_t* p = cairo_pattern_create_linear(0, 0, x, y);
    for (size_t i = 0; i < farben.size(); i++) {
      const uint32_t f = farben[i];
      cairo_pattern_add_color_stop_rgba(p, double(i) / (farben.size() - 1), (f >> 16 & 255) / 255.0,
                                        (f >> 8 & 255) / 255.0, (f & 255) / 255.0, (f >> 24) / 255.0);
    }
    cairo_set_source(c, p);
    cairo_paint(c);
    cairo_pattern_destroy(p);
  }

  void feldMalen(cairo_t* c, double b, double h) const {
    verlauf(c, b, 0, {0xFFFFFFFF, 0xFF000000 | rgb({art().farbe.h, 1, 1})});
    verlauf(c, 0, h, {0x00000000, 0xFF000000});
  }

  void streifenMalen(cairo_t* c, double b, double h) const {
    if (art().art == ReglerArt::ton) {
      verlauf(c, b, 0, {0xFFFF0000, 0xFFFFFF00, 0xFF00FF00, 0xFF00FFFF, 0xFF0000FF, 0xFFFF00FF, 0xFFFF0000});
      return;
    }
    karos(c, b, h);
    verlauf(c, b, 0, {rgb(art().farbe), 0xFF000000 | rgb(art().farbe)});
  }

  mutable ZeigerArt _zeiger;
  double _b = 1, _h = 1;
};

class FarbwaehlerZustand : public ZustandMit<FarbwaehlerArt> {
  Hsv _farbe;  // kept apart: grey has no hue, but the user's stays where it was
  double _deckung = 1;
  TextSteuerung _hex;

  void start() override { uebernehmen(); }
  void eingabenGeaendert(const FarbwaehlerArt&) override {
    if (ein().farbe != argb()) uebernehmen();
  }

  uint32_t argb() const { return uint32_t(std::lround(_deckung * 255)) << 24 | rgb(_farbe); }

  void uebernehmen() {
    _farbe = hsv(ein().farbe);
    _deckung = (ein().farbe >> 24) / 255.0;
    hexZeigen();
  }

  void hexZeigen() {
    char text[8];
    std::snprintf(text, sizeof text, "%06X", argb() & 0xFFFFFF);
    if (gross(_hex.text()) != text) _hex.setzen(text);
  }

  void setzen(Hsv farbe, double deckung) {
    neuBauen([&] { _farbe = farbe, _deckung = deckung; });
    hexZeigen();
    ein().bei(argb());
  }

  void hexGetippt(std::string text) {
    text = getrimmt(text);
    if (text.starts_with("#")) text.erase(0, 1);
    if (text.size() != 6 || text.find_first_not_of("0123456789abcdefABCDEF") != std::string::npos) return;
    const auto neu = uint32_t(std::stoul(text, nullptr, 16));
    if (neu != rgb(_farbe)) setzen(hsv(neu), _deckung);
  }

  Knoten regler(ReglerArt::Art art, std::function<void(double, double)> bei) {
    return knoten<ReglerElement>({art, _farbe, _deckung, std::move(bei)}).rolle(Rolle::schieber);
  }

  Knoten bauen() override {
    Knoten deckung = !ein().deckung ? nullptr
                                    : regler(ReglerArt::durchsicht, [this](double x, double) { setzen(_farbe, x); })
                                          .vorlesen(tr("Deckkraft"))
                                          .als("deckung");
    return Spalte({regler(ReglerArt::feld,
                          [this](double x, double y) {
                            setzen({_farbe.h, x, 1 - y}, _deckung);
                          })
                       .vorlesen(tr("Sättigung und Helligkeit"))
                       .als("feld"),
                   regler(ReglerArt::ton,
                          [this](double x, double) {
                            setzen({std::min(x * 360, 359.9), _farbe.s, _farbe.v}, _deckung);
                          })
                       .vorlesen(tr("Farbton"))
                       .als("ton"),
                   std::move(deckung),
                   Zeile({Farbklecks(argb(), 28, false, false), Text("#").klasse("blass"),
                          Eingabe({.steuerung = _hex,
                                   .maxZeichen = 7,
                                   .beiAenderung = [this](std::string t) { hexGetippt(std::move(t)); },
                                   .klein = true})
                              .vorlesen(tr("Farbwert"))
                              .als("hex")
                              .dehnen()},
                         8)},
                  10);
  }
};

}  // namespace

Knoten Farbklecks(uint32_t farbe, int groesse, bool rund, bool gewaehlt) {
  return Malen(
             [=](cairo_t* c, double b, double h) {
               const double strich = gewaehlt ? 3 : 1, r = rund ? b / 2 : 3;
               cairo_save(c);
               abgerundet(c, 0, 0, b, h, r);
               cairo_clip(c);
               if (farbe >> 24 < 255) karos(c, b, h);
               nehmen(c, farbe);
               cairo_paint(c);
               cairo_restore(c);
               abgerundet(c, strich / 2, strich / 2, b - strich, h - strich, r - strich / 2);
               cairo_set_line_width(c, strich);
               Thema::nehmen(c, gewaehlt ? Farbrolle::primaer : Farbrolle::umriss);
               cairo_stroke(c);
             },
             malStand({farbe, rund, gewaehlt}))
      .groesse(groesse, groesse);
}

Knoten FarbPunkt(FarbPunktArt a) {
  const bool benutzbar = bool(a.beiTippen);
  const std::string name = farbName(a.farbe);
  return Druck({.inhalt = Farbklecks(a.farbe, a.groesse, a.rund, a.ausgewaehlt),
                .bei = std::move(a.beiTippen),
                .gewaehlt = a.ausgewaehlt,
                .fokussierbar = a.fokussierbar && benutzbar})
      .klasse("farbpunkt")
      .aktiv(benutzbar)
      .vorlesen(name)
      .hinweis(name);
}

std::string farbName(uint32_t farbe) {
  const auto [h, s, v] = hsv(farbe);
  if (s < 0.15) return v < 0.15 ? tr("Schwarz") : v > 0.9 ? tr("Weiß") : tr("Grau");
  const std::string name = h < 15 || h >= 345 ? tr("Rot")
                           : h < 45           ? tr("Orange")
                           : h < 70           ? tr("Gelb")
                           : h < 170          ? tr("Grün")
                           : h < 200          ? tr("Türkis")
                           : h < 260          ? tr("Blau")
                           : h >= 300         ? tr("Pink")
                                              : tr("Violett");
  return v < 0.45 ? tr("Dunkel: {0}", {name}) : name;
}

Knoten Farbfelder(FarbfelderArt a) {
  Kinder punkte;
  if (a.keine) {
    punkte.dazu(Druck({.inhalt = Symbol("verboten", a.groesse), .bei = std::move(a.beiKeine), .gewaehlt = !a.farbe})
                    .klasse("farbpunkt")
                    .klasseWenn(!a.farbe, "keine_gewaehlt")
                    .vorlesen(*a.keine)
                    .hinweis(*a.keine)
                    .als("keine"));
  }
  for (const uint32_t f : a.farben) {
    char schluessel[9];
    std::snprintf(schluessel, sizeof schluessel, "%06X", f & 0xFFFFFF);
    punkte.dazu(FarbPunkt({.farbe = f,
                           .ausgewaehlt = a.farbe == f,
                           .beiTippen = [bei = a.bei, f] { bei(f); },
                           .groesse = a.groesse,
                           .rund = a.rund})
                    .als(schluessel));
  }
  return Umbruch(std::move(punkte), 6, 6);
}

Knoten Farbwaehler(FarbwaehlerArt art) { return teil<FarbwaehlerZustand>(std::move(art)); }

}  // namespace ostrel

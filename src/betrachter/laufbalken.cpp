/*
 * Lets people scroll by dragging a handle along the viewer's edge. The bar listens to the viewer's
 * control, and each report queues an allocation in which the handle's place is worked out anew and
 * kept in `_lage`. The handle itself reports just the pixels since the press; the bar turns them
 * into a share of the free way and sets the view with it. A drag thus never moves the handle
 * directly: it follows the view, like after any other scrolling.
 */
#include "betrachter/laufbalken.h"

#include <algorithm>
#include <cmath>

#include "betrachter/kern.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/element.h"
#include "oberflaeche/kern/animation.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/thema.h"
#include "oberflaeche/zeiger.h"

namespace ostrel {
namespace {

// The drawn bar keeps FREI from the viewer's edge and from both ends of the track. DICKE is the
// width that takes the pointer, more than is painted. KLEINSTE keeps the handle large enough to
// grab in long documents.
constexpr double FREI = 4, DICKE = 16, KLEINSTE = 40;

// The handle: it lies exactly where it can be taken.
struct GriffArt {
  LaufbalkenArt balken;
  std::function<void(double)> ziehen;  // pixels since the press
  std::function<void(bool)> zieht;
};
class GriffElement : public ElementMit<GriffElement, GriffArt> {
 public:
  GriffElement() {
    _zeiger.auf = [this](const Zeiger& z) {
      if (z.taste != 1) return false;
      // Window coordinates, because the handle moves along during the drag; measured in its own,
      // each move would distort the next.
      _von = art().balken.waagrecht ? z.fenster.x : z.fenster.y;
      setzen(true);
      return true;
    };
    _zeiger.bewegt = [this](const Zeiger& z) {
      art().ziehen((art().balken.waagrecht ? z.fenster.x : z.fenster.y) - _von);
    };
    _zeiger.ab = [this](const Zeiger&) { setzen(false); };
    // A lost pointer ends the drag like a release, or the handle would stay dark and the page
    // label would stay up.
    _zeiger.verloren = [this] { setzen(false); };
  }
  void ende() override { _wechsel.anhalten(); }
  Masse messen(bool, int) override { return {}; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  void zustandGeaendert() override { angleichen(); }

  void malen(cairo_t* c, double b, double h) override {
    // From 6 pixels at opacity 0.35 at rest to 10 pixels at 0.6 in use.
    const double dick = 6 + 4 * _stark;
    if (art().balken.waagrecht) {
      abgerundet(c, 0, h - FREI - dick, b, dick, std::min(5.0, dick / 2));
    } else {
      abgerundet(c, b - FREI - dick, 0, dick, h, std::min(5.0, dick / 2));
    }
    Thema::nehmen(c, Farbrolle::aufFlaeche, 0.35 + 0.25 * _stark);
    cairo_fill(c);
  }

 private:
  void setzen(bool zieht) {
    _zieht = zieht;
    art().zieht(zieht);
    angleichen();
  }
  // Thicker and darker while it is used, within 120 ms.
  void angleichen() {
    const double ziel = schwebt || _zieht ? 1 : 0;
    // Starts only when the target changes. It sets out from the present `_stark`, so turning back
    // halfway does not jump.
    if (std::exchange(_ziel, ziel) == ziel) return;
    _wechsel.starten(120, [this, von = _stark, ziel](double t) {
      _stark = von + (ziel - von) * t;
      neuMalen();
    });
  }
  ZeigerArt _zeiger;
  double _von = 0, _stark = 0, _ziel = 0;
  bool _zieht = false;
  Animation _wechsel;
};

class BalkenElement : public ElementMit<BalkenElement, LaufbalkenArt> {
 public:
  Masse messen(bool, int) override { return {}; }
  bool fest(Punkt) const override { return false; }
  bool eigeneKinder() const override { return true; }
  void ende() override { _abo.reset(); }

  void anwenden(const LaufbalkenArt* alt) override {
    if (alt && alt->steuerung == art().steuerung) return;
    _abo = art().steuerung.hoeren([this] {
      // A new allocation is enough to move the handle; rebuilding is needed only during a drag,
      // when the label may have to name another page.
      gtk_widget_queue_allocate(w);
      if (_zieht) schmutzig();
    });
  }

  void nachbauen() override {
    const bool quer = art().waagrecht;
    Kinder neu;
    Knoten griff = knoten<GriffElement>({art(), [this](double weg) { ziehen(weg); },
                                         [this](bool zieht) {
                                           _zieht = zieht;
                                           // The place at the press. `ziehen` adds the whole way
                                           // since then to it, so rounding does not pile up from
                                           // move to move.
                                           _anfang = _lage.anfang;
                                           schmutzig();
                                         }})
                       .als(quer ? "laufbalken_quer" : "laufbalken");
    neu.dazu(quer ? std::move(griff) : Schichten({std::move(griff)}).als("griff"));
    const auto seite = art().steuerung.aktuelleSeite();
    if (!quer && _zieht && seite)
      neu.dazu(Text(seitenText(*seite)).klasse("hinweis").durchlaessig().als("laufbalken_seite"));
    kinderAbgleichen(neu);
  }

  void anordnen(int b, int h) override {
    if (kinder.empty()) return;
    const bool quer = art().waagrecht;
    const auto& s = art().steuerung;
    const Rechteck sicht = s.sichtbar(), ganz = s.dokumentRechteck();
    // A viewer 800 high with 16 free at the end leaves 800 - 8 - 16 = 776.
    const double bahn = (quer ? b : h) - 2 * FREI - art().endeFrei;
    const auto lage = s.bereit() ? laufbalkenLage(std::nullopt, quer ? sicht.x : sicht.y, bahn, quer ? ganz.b : ganz.h,
                                                  quer ? sicht.b : sicht.h)
                                 : std::nullopt;
    gtk_widget_set_child_visible(kinder[0]->w, lage.has_value());
    if (!lage) return;
    _lage = *lage;
    const int ort = int(std::lround(lage->anfang + FREI)), lang = int(std::lround(lage->laenge)), dick = int(DICKE);
    if (quer) {
      legen(*kinder[0], ort, h - dick, lang, dick);
    } else {
      legen(*kinder[0], b - dick, ort, dick, lang);
    }
    if (kinder.size() < 2) return;
    const int eb = mass(*kinder[1], true).nat, eh = mass(*kinder[1], false, eb).nat;
    // Beside the handle and centred on it, but kept inside the viewer. The inner max keeps the
    // bounds of clamp in order when the label is higher than the viewer.
    legen(*kinder[1], b - dick - 6 - eb, std::clamp(ort + (lang - eh) / 2, 0, std::max(0, h - eh)), eb, eh);
  }

 private:
  std::string seitenText(int seite) const {
    const std::string nummer = std::to_string(seite + 1), alle = std::to_string(art().steuerung.seitenzahl());
    const auto name = art().beschriftung ? art().beschriftung(seite) : std::nullopt;
    // Page 4 of 20 labelled "iv" gives "Seite iv (4 von 20)"; without a label, or labelled "4", it
    // gives "Seite 4 von 20".
    return name && *name != nummer ? tr("Seite {0} ({1} von {2})", {*name, nummer, alle})
                                   : tr("Seite {0} von {1}", {nummer, alle});
  }
  void ziehen(double weg) {
    const auto& s = art().steuerung;
    if (!s.bereit() || _lage.weg <= 0) return;
    const double anteil = std::clamp((_anfang + weg) / _lage.weg, 0.0, 1.0);
    const Rechteck sicht = s.sichtbar(), ganz = s.dokumentRechteck();
    Ansicht a = s.ansicht();
    if (art().waagrecht) {
      // The rectangles are in document units, the view's offset in pixels, hence the scale.
      // Halfway through 2000 units with 500 visible at scale 2, the offset is -0.5 * 1500 * 2 =
      // -1500.
      a.x = -anteil * (ganz.b - sicht.b) * a.skala;
    } else {
      a.y = -anteil * (ganz.h - sicht.h) * a.skala;
    }
    s.setzen(a);
  }
  Abo _abo;
  LaufbalkenLage _lage;
  double _anfang = 0;
  bool _zieht = false;
};

}  // namespace

std::optional<LaufbalkenLage> laufbalkenLage(std::optional<double> festeLaenge, double sichtbarAb, double bahn,
                                             double dokument, double sichtbar) {
  // An overhang below half a unit counts as fitting, so rounding alone brings up no bar.
  if (dokument <= 0 || sichtbar <= 0 || bahn <= 0 || dokument - sichtbar < 0.5) return std::nullopt;
  // A track of 776 with 500 of 2000 visible gives a handle of 194 and a way of 582; scrolled to
  // 750 it starts at 291. With 40000 units it would be 9.7 long and is raised to 40.
  const double laenge = std::min(bahn, festeLaenge.value_or(std::max(KLEINSTE, sichtbar * bahn / dokument)));
  const double weg = bahn - laenge;
  if (weg <= 0) return std::nullopt;
  return LaufbalkenLage{std::clamp(sichtbarAb / (dokument - sichtbar), 0.0, 1.0) * weg, laenge, weg};
}

Knoten Laufbalken(LaufbalkenArt art) { return knoten<BalkenElement>(std::move(art)); }

}  // namespace ostrel

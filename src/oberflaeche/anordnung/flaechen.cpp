// Surfaces to paint on, to press, to drag on and to drop on.
#include <algorithm>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/griffkerne.h"
#include "oberflaeche/kern/navigator_kern.h"
#include "oberflaeche/kern/rollwerk.h"
#include "oberflaeche/kern/zeigerwerk.h"

namespace ostrel {
namespace {

// Builds the elements that paint, take presses, and let things be dragged and dropped. A drag runs
// through the one shared `fracht`: the source fills it when the drag begins, each move looks for a
// target that accepts the data, and the drop hands the data over and empties it. Data handed in
// through the `fremdes` functions takes the same path without a source element. Targets and
// scrolling areas are held weakly there, since they can vanish in mid-drag.
class MalElement : public ElementMit<MalElement, MalArt> {
 public:
  void anwenden(const MalArt* alt) override {
    // Without a `stand` there is nothing to compare, so every new description paints again; with
    // one, an equal value keeps the picture.
    if (!alt || !art().stand || alt->stand != art().stand) neuMalen();
  }
  Masse messen(bool, int) override { return {}; }
  void malen(cairo_t* c, double b, double h) override {
    if (art().malen) art().malen(c, b, h);
  }
  bool fest(Punkt p) const override { return !art().treffer || art().treffer(p); }
};

// ---------------------------------------------------------------- Zeigerflaeche

class ZeigerElement : public ElementMit<ZeigerElement, ZeigerArt> {
 public:
  const ZeigerArt* zeiger() const override { return &art(); }
  bool fest(Punkt) const override { return true; }
};

// ---------------------------------------------------------------- Druck

class DruckElement : public ElementMit<DruckElement, DruckArt> {
 public:
  void anwenden(const DruckArt* alt) override {
    _zeiger = {};
    _zeiger.auf = [this](const Zeiger& z) {
      if (art().fokusBeiKlick && z.taste == 1) fokusSetzen(*this);
      if (art().wiederholt && z.taste == 1) wiederholen(400);
      return false;
    };
    if (art().wiederholt) {
      // A repeating button has already acted on the press, so the release just stops the timer;
      // calling `bei` here would act once too often.
      _zeiger.tipp = [this](Zeiger) { Schleife::instanz().weg(_nr); };
    } else if (art().bei) {
      _zeiger.tipp = [this](Zeiger) { art().bei(); };
    }
    _zeiger.zweitTipp = art().zweitTipp;
    _zeiger.langDruck = art().langDruck;
    _zeiger.doppelTipp = art().doppelTipp;
    _zeiger.mittelTipp = art().mittelTipp;
    _zeiger.tippBleibt = true;
    gtk_widget_set_can_focus(w, art().fokussierbar);
    if (!alt && art().anfangsFokus) fokusNachBild(*this);
    if (!alt || alt->gewaehlt != art().gewaehlt) {
      if (art().gewaehlt) {
        gtk_widget_set_state_flags(w, GTK_STATE_FLAG_CHECKED, FALSE);
      } else {
        gtk_widget_unset_state_flags(w, GTK_STATE_FLAG_CHECKED);
      }
    }
  }
  void ende() override { Schleife::instanz().weg(_nr); }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  bool fest(Punkt) const override { return true; }
  bool fokussierbar() const override { return art().fokussierbar; }
  bool laesstFokus() const override { return true; }
  bool gewaehlt() const override { return art().gewaehlt; }
  std::string inhaltText() const override { return art().text; }
  bool taste(const Taste& t) override {
    if (!t.unten || t.mods || (t.wert != taste::enter && t.wert != taste::leer) || !art().bei) return false;
    if (t.wert == taste::enter && hakenImDialog()) return false;  // it is for the dialog's button
    // Key repeat from holding the key is swallowed, not passed on, unless the button itself
    // repeats.
    if (!t.wiederholt || art().wiederholt) art().bei();
    return true;
  }

 private:
  bool hakenImDialog() const {
    if (art().rolle != Rolle::haken && art().rolle != Rolle::schalter) return false;
    const Element* e = this;
    while (e && e->angaben().rolle != Rolle::dialog) e = e->eltern;
    return e != nullptr;
  }
  // At once, then again and again while the press lasts.
  void wiederholen(int ms) {
    Schleife::instanz().weg(_nr);
    // The timer is set before `bei` runs: if `bei` removes this element, `ende` finds the number
    // and cancels it. Held for 500 ms, a press acts at about 0, 400 and 460 ms.
    _nr = Schleife::instanz().in(ms, [this] {
      if (gedrueckt) wiederholen(60);
    });
    art().bei();
  }
  ZeigerArt _zeiger;
  int _nr = 0;
};

// ---------------------------------------------------------------- drag and drop

struct Fracht {
  std::any daten;
  std::weak_ptr<Element*> ziel, rollend;  // what it hovers over
} fracht;

// Lists scroll when something is held at their edge.
void randRollen(Element* e, std::optional<Punkt> p) {
  // Swaps in the new area first, then stops the one left behind, if it still exists. The same area
  // again is not stopped but gets the new point. `e` must be a `Rollend` or null.
  const auto vorher = std::exchange(fracht.rollend, e ? e->ich() : std::weak_ptr<Element*>{}).lock();
  if (vorher && *vorher && *vorher != e) dynamic_cast<Rollend*>(*vorher)->rollwerk().amRand(std::nullopt);
  if (e) dynamic_cast<Rollend*>(e)->rollwerk().amRand(p);
}

class AblageElement : public ElementMit<AblageElement, AblageArt> {
 public:
  bool fest(Punkt) const override { return true; }
  void ende() override { verlassen(); }
  void verlassen() {
    // The flag is cleared before the call, so `weg` runs once per visit, however often this is
    // called.
    if (std::exchange(ueber, false) && art().weg) art().weg();
  }
  bool ueber = false;
};

AblageElement* ablage() {
  const auto p = fracht.ziel.lock();
  return p && *p ? static_cast<AblageElement*>(*p) : nullptr;
}

void frachtAbbrechen() {
  randRollen(nullptr, {});
  schwebebildWeg();
  if (AblageElement* ziel = ablage()) ziel->verlassen();
  fracht = {};
}

void frachtBewegen(Punkt p) {
  if (!fracht.daten.has_value()) return;
  schwebebildZeigen(nullptr, p);
  AblageElement* neu = nullptr;
  Element* rollend = nullptr;
  for (Element* e : treffer(p)) {
    if (!rollend && dynamic_cast<Rollend*>(e)) rollend = e;
    auto* a = dynamic_cast<AblageElement*>(e);
    // The first target that accepts wins; one that refuses or is disabled leaves the turn to the
    // next in the hit list. The loop goes on afterwards because a scrolling area may still come.
    if (neu || !a || !a->benutzbar()) continue;
    bool ja = false;
    geschuetzt([&] { ja = !a->art().darf || a->art().darf(fracht.daten, ortIn(*a, p)); });
    if (ja) neu = a;
  }
  randRollen(rollend, p);
  // Has to come before `ziel` is overwritten, as `ablage` reads the old target from it.
  if (AblageElement* alt = ablage(); alt && alt != neu) alt->verlassen();
  fracht.ziel = neu ? neu->ich() : std::weak_ptr<Element*>{};
  if (neu) neu->ueber = true;
}

bool frachtFallen(Punkt p) {
  frachtBewegen(p);
  randRollen(nullptr, {});
  schwebebildWeg();
  AblageElement* ziel = ablage();
  // From here the drag is over for everybody else: a callback that starts a new one finds `fracht`
  // empty.
  const auto f = std::exchange(fracht, {});
  if (!ziel) return false;
  // Copied out, and the place worked out, before `verlassen`, whose call of `weg` may rebuild or
  // remove the target.
  const auto fallen = ziel->art().fallen;
  const Punkt ort = ortIn(*ziel, p);
  ziel->verlassen();
  fallen(f.daten, ort);
  return true;
}

class QuellElement : public ElementMit<QuellElement, QuellArt> {
 public:
  void anwenden(const QuellArt*) override {
    _zeiger = {};
    // With `langDruck` a finger does not drag at once but after the long press; other devices drag
    // as usual.
    _zeiger.darfZiehen = [this](const Zeiger& z) { return !art().langDruck || z.geraet != Geraet::finger; };
    _zeiger.ziehAnfang = [this](Zeiger z) {
      fracht = {};
      // The data is made when the drag begins. If none comes, no picture is shown, and the moves
      // and the drop find no target.
      geschuetzt([&] { fracht.daten = art().daten(); });
      if (fracht.daten.has_value() && art().bild) schwebebildZeigen(art().bild, z.fenster);
    };
    _zeiger.ziehtNachLang = art().langDruck;
    _zeiger.ziehen = [](Zeiger z) { frachtBewegen(z.fenster); };
    _zeiger.ziehEnde = [ende = art().ende](Zeiger z) {
      frachtFallen(z.fenster);
      if (ende) ende();
    };
    _zeiger.ziehAbbruch = [ende = art().ende] {
      frachtAbbrechen();
      if (ende) ende();
    };
  }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  bool fest(Punkt) const override { return true; }

 private:
  ZeigerArt _zeiger;
};

}  // namespace

bool fremdesSchwebt(std::any daten, Punkt fenster) {
  fracht.daten = std::move(daten);
  frachtBewegen(fenster);
  return ablage() != nullptr;
}
void fremdesWeg() { frachtAbbrechen(); }
bool fremdesFaellt(std::any daten, Punkt fenster) {
  fracht.daten = std::move(daten);
  return frachtFallen(fenster);
}

Knoten Malen(MalArt art) { return knoten<MalElement>(std::move(art)); }
Knoten Zeigerflaeche(Knoten inhalt, ZeigerArt art) {
  return knoten<ZeigerElement>(std::move(art), Kinder(std::move(inhalt)));
}
Knoten Druck(DruckArt art) {
  // Content and role are read while `art` is still whole, before it is moved into the node.
  Kinder k(art.inhalt);
  const Rolle rolle = art.rolle;
  return knoten<DruckElement>(std::move(art), std::move(k)).rolle(rolle);
}
Knoten Ziehquelle(Knoten inhalt, QuellArt art) {
  return knoten<QuellElement>(std::move(art), Kinder(std::move(inhalt)));
}
Knoten Ablage(Knoten inhalt, AblageArt art) { return knoten<AblageElement>(std::move(art), Kinder(std::move(inhalt))); }

}  // namespace ostrel

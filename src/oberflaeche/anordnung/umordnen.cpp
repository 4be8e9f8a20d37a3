// A row or column whose children can be dragged to other places.
#include <algorithm>
#include <cmath>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/kern/rollwerk.h"
#include "oberflaeche/kern/zeigerwerk.h"

namespace ostrel {
namespace {

// Lays its children out in one line, scrolled by a Rollwerk, and lets a drag move one of them
// among the others. The gestures start as the scroller's own; the drag handlers pass on to those
// unless `darfZiehen` has found a child to grab, so that call has to come first. During such a
// drag, pointer moves only store a position and ask for a new allocation, and `anordnen` works out
// the target from it. The children are not reordered here: on release `bei` gets both indices, and
// the new order is up to the owner.
class UmordnenElement : public ElementMit<UmordnenElement, UmordnenArt>, public Rollend, public Sichtfenster {
 public:
  UmordnenElement() {
    _zeiger = _werk.gesten();
    // Copied before the handlers are replaced below, so that drags which grab no child still
    // scroll.
    const ZeigerArt rollen = _zeiger;
    _zeiger.rad = [this](const Zeiger& z) { return (art().rad && art().rad(z)) || _werk.rad(z); };
    _zeiger.darfZiehen = [this, rollen](const Zeiger& z) {
      _greifen = greifbar(z);
      return _greifen >= 0 || rollen.darfZiehen(z);
    };
    _zeiger.ziehAnfang = [this, rollen](Zeiger z) {
      if (_greifen < 0) return rollen.ziehAnfang(z);
      beginnen(z);
    };
    _zeiger.ziehen = [this, rollen](Zeiger z) {
      if (_greifen < 0) return rollen.ziehen(z);
      _ort = art().senkrecht ? z.ort.y : z.ort.x;
      _werk.amRand(z.fenster);
      gtk_widget_queue_allocate(w);
    };
    _zeiger.ziehEnde = [this, rollen](Zeiger z) {
      if (_greifen < 0) return rollen.ziehEnde(z);
      const int von = _greifen, nach = _ziel;
      // The lifted state ends before `bei` runs, as the owner may change the children there.
      aufhoeren();
      if (von != nach && nach >= 0) art().bei(von, nach);
    };
    _zeiger.ziehAbbruch = [this] { aufhoeren(); };
  }

  void anwenden(const UmordnenArt* alt) override {
    _werk.quer = !art().senkrecht;
    _werk.verbinden(art().steuerung);
    _zeiger.achse = art().senkrecht ? Achse::beide : Achse::waagrecht;
    if (alt && alt->abstand != art().abstand) neuOrdnen();
  }
  void ende() override { _werk.loesen(); }
  bool schneidet() const override { return true; }
  const ZeigerArt* zeiger() const override { return &_zeiger; }
  Rollwerk& rollwerk() override { return _werk; }

  Masse messen(bool breite, int fuer) override {
    Masse m;
    // True when the measured side is the one the children follow each other on. There `min` stays
    // 0, so the surface may be shorter than its content and scroll.
    const bool laengs = breite != art().senkrecht;
    for (auto& k : kinder) {
      const Masse x = mass(*k, breite, art().senkrecht ? fuer : -1);
      if (laengs) {
        m.nat += x.nat + art().abstand;
      } else {
        m.min = std::max(m.min, x.min);
        m.nat = std::max(m.nat, x.nat);
      }
    }
    // Takes off the gap after the last child; without children the sum would be negative.
    if (laengs) m.nat = std::max(0, m.nat - art().abstand);
    return m;
  }

  void anordnen(int b, int h) override {
    std::vector<int> laengen;
    int ganz = 0;
    for (auto& k : kinder) {
      laengen.push_back(art().senkrecht ? mass(*k, false, b).nat : mass(*k, true).nat);
      ganz += laengen.back() + art().abstand;
    }
    ganz = std::max(0, ganz - art().abstand);
    const int platz = art().senkrecht ? h : b;
    // Has to be compared before `_werk.masse` gets the new numbers. The callback runs later, when
    // this element may be gone, hence the weak pointer.
    if (ganz != _werk.inhalt() || platz != _werk.sichtbar()) {
      nachBild([ich = ich(), this] {
        if (const auto p = ich.lock(); p && *p) art().beiMassen();
      });
    }
    _werk.masse(ganz, platz);
    const int versatz = int(std::lround(_werk.versatz()));
    // The children may have become fewer during the drag; then none counts as dragged.
    const int n = int(kinder.size()), gezogen = _zieht && _greifen < n ? _greifen : -1;

    std::vector<int> folge;
    for (int i = 0; i < n; ++i)
      if (i != gezogen) folge.push_back(i);
    if (gezogen >= 0) {
      // Its new place is before the first one whose middle lies behind its leading edge.
      const double von = _ort - _griff + versatz, lang = laengen[size_t(gezogen)];
      double x = 0;
      size_t ziel = 0;
      for (; ziel < folge.size(); ++ziel) {
        const double l = laengen[size_t(folge[ziel])], mitte = x + l / 2;
        // `x` runs as if the dragged child were taken out, so later ones rest `lang` plus a gap
        // further on, and its far edge is compared with their middle there. Three children of 100,
        // gap 10, the first dragged to 70: its end at 170 has passed 160 but not 270, so `_ziel`
        // is 1.
        if (folge[ziel] < gezogen ? von < mitte : von + lang < mitte + lang + art().abstand) break;
        x += l + art().abstand;
      }
      _ziel = int(ziel);
      folge.insert(folge.begin() + _ziel, gezogen);
    }
    int ort = -versatz;
    for (const int i : folge) {
      const int l = laengen[size_t(i)];
      int hier = ort;
      if (i == gezogen)
        hier = std::clamp(int(std::lround(_ort - _griff)), std::min(0, -versatz),
                          std::max(0, std::max(platz, ganz - versatz) - l));
      if (art().senkrecht) {
        legen(*kinder[size_t(i)], 0, hier, b, l);
      } else {
        legen(*kinder[size_t(i)], hier, 0, l, h);
      }
      // The dragged child counts too, which leaves its slot open at the target.
      ort += l + art().abstand;
    }
  }

  void zeigen(Element& e) override {
    const Punkt p = imFenster(e.w), hier = imFenster(w);
    const double ort = _werk.versatz() + (art().senkrecht ? p.y - hier.y : p.x - hier.x);
    const double lang = art().senkrecht ? gtk_widget_get_allocated_height(e.w) : gtk_widget_get_allocated_width(e.w);
    // A child longer than the room asks only for its first part, so its start comes into view.
    _werk.zeigen(ort, ort + std::min(lang, _werk.sichtbar()));
  }

 private:
  // The child that a drag from here would move, or -1.
  int greifbar(const Zeiger& z) {
    // A finger scrolls when there is something to scroll, unless grips tell the two apart.
    const bool rollen = z.geraet == Geraet::finger && !art().nurGriff && _werk.groesste() > 0;
    if (rollen || !art().bei) return -1;
    if (art().nurGriff) {
      bool griff = false;
      // The added spaces make it match whole class names only.
      for (const Element* e : treffer(z.fenster))
        griff |= (" " + e->angaben().klassen + " ").find(" griff ") != std::string::npos;
      if (!griff) return -1;
    }
    for (size_t i = 0; i < kinder.size(); ++i) {
      const Element& k = kinder[i]->koerper();
      const Punkt p = ortIn(k, z.fenster);
      const Rechteck r{0, 0, double(gtk_widget_get_allocated_width(k.w)), double(gtk_widget_get_allocated_height(k.w))};
      if (r.enthaelt(p)) return !art().darf || art().darf(int(i)) ? int(i) : -1;
    }
    return -1;
  }

  void beginnen(const Zeiger& z) {
    _zieht = true;
    Element& k = kinder[size_t(_greifen)]->koerper();
    const Punkt p = ortIn(k, z.fenster);
    _griff = art().senkrecht ? p.y : p.x;
    // Released before any new layout, it counts as not moved.
    _ziel = _greifen;
    _gehoben = k.ich();
    klasseSetzen(k, "gehoben", true);
    std::vector<GtkWidget*> folge;  // painted above the others
    for (auto& x : kinder)
      if (&x->koerper() != &k) folge.push_back(x->koerper().w);
    folge.push_back(k.w);
    flaecheOrdnen(w, folge);
  }

  void aufhoeren() {
    _werk.amRand(std::nullopt);
    // Also reached when no child was lifted; then only the scrolling at the edge is stopped.
    if (!std::exchange(_zieht, false)) return;
    if (const auto p = _gehoben.lock(); p && *p) klasseSetzen(**p, "gehoben", false);
    std::vector<GtkWidget*> folge;
    for (auto& x : kinder) folge.push_back(x->koerper().w);
    flaecheOrdnen(w, folge);
    gtk_widget_queue_allocate(w);
  }

  Rollwerk _werk{*this};
  ZeigerArt _zeiger;
  std::weak_ptr<Element*> _gehoben;
  bool _zieht = false;
  int _greifen = -1, _ziel = -1;
  // Both run along the line: `_griff` is where the child was grabbed, from its own start, `_ort`
  // the pointer in the surface, without the scroll offset.
  double _griff = 0, _ort = 0;
};

}  // namespace

Knoten Umordnen(std::vector<Knoten> kinder, UmordnenArt art) {
  Kinder k;
  k.dazu(std::move(kinder));
  return knoten<UmordnenElement>(std::move(art), std::move(k));
}

}  // namespace ostrel

// Layouts: rows, columns, layers and the like, all measured and placed by the functions below.
#include <algorithm>
#include <cmath>

#include "oberflaeche/anordnung/platz.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/kern/abgleich.h"
#include "oberflaeche/kern/animation.h"
#include "oberflaeche/kern/flaeche.h"
#include "oberflaeche/thema.h"

namespace ostrel {

// ---------------------------------------------------------------- measuring and placing one child

namespace {

// Margins are stored as left, top, right, bottom.
int randSumme(const Angaben& a, bool breite) { return breite ? a.rand[0] + a.rand[2] : a.rand[1] + a.rand[3]; }
bool gezeigt(Element& e) { return e.koerper().angaben().sichtbar; }

// `fuer` matters for heights alone: it is the width the widget would get, with -1 for none given.
Masse gtkMass(GtkWidget* w, bool breite, int fuer) {
  Masse m;
  if (breite) {
    gtk_widget_get_preferred_width(w, &m.min, &m.nat);
  } else {
    gtk_widget_get_preferred_height_for_width(w, fuer, &m.min, &m.nat);
  }
  return m;
}

}  // namespace

// Both the result and `fuer` include the child's margins. A fixed size replaces what the widget
// asks for, and a hidden child or one without a widget takes no room at all.
Masse Element::mass(Element& kind, bool breite, int fuer) {
  const Element& k = kind.koerper();
  const Angaben& a = k.angaben();
  if (!k.w || !a.sichtbar) return {};
  const int rand = randSumme(a, breite), fest = breite ? a.breite : a.hoehe;
  if (fest >= 0) return {fest + rand, fest + rand};
  if (!breite) {
    // The height has to be measured for the width that legen will really give. With `fuer` 300 and
    // margins of 10 on both sides that is 280, but a centred child of natural width 120 is
    // measured for 120. Without a width, the natural one is used.
    fuer = fuer < 0 ? gtkMass(k.w, true, -1).nat : std::max(0, fuer - randSumme(a, true));
    if (a.breite >= 0) fuer = a.breite;
    if (a.waagrecht && *a.waagrecht != Lage::fuellen) fuer = std::min(fuer, gtkMass(k.w, true, -1).nat);
  }
  const Masse m = gtkMass(k.w, breite, fuer);
  return {m.min + rand, m.nat + rand};
}

// x and y count from the inner edge of the parent, and b and h are the room including margins.
// Sizes here follow the same rules as in mass; change both together, or children get heights
// measured for another width.
void Element::legen(Element& kind, int x, int y, int b, int h) {
  const Element& k = kind.koerper();
  const Angaben& a = k.angaben();
  if (!k.w || !a.sichtbar) return;
  x += a.rand[0], y += a.rand[1];
  b = std::max(0, b - randSumme(a, true)), h = std::max(0, h - randSumme(a, false));
  // Shrinks a side to `soll` and moves it by its Lage, but never enlarges it: 40 in a room of 100
  // starts 30 further on when centred and 60 further on at the end.
  const auto einpassen = [](int& ort, int& platz, int soll, Lage lage) {
    if (soll >= platz) return;
    if (lage == Lage::mitte) ort += (platz - soll) / 2;
    if (lage == Lage::ende) ort += platz - soll;
    platz = soll;
  };
  const Lage quer = a.waagrecht.value_or(Lage::fuellen), laengs = a.senkrecht.value_or(Lage::fuellen);
  // Width comes first, because the natural height below is asked for the final `b`.
  if (a.breite >= 0 || quer != Lage::fuellen)
    einpassen(x, b, a.breite >= 0 ? a.breite : gtkMass(k.w, true, -1).nat, quer);
  if (a.hoehe >= 0 || laengs != Lage::fuellen)
    einpassen(y, h, a.hoehe >= 0 ? a.hoehe : gtkMass(k.w, false, b).nat, laengs);
  const Element* eltern = k.eltern;
  while (eltern && !eltern->w) eltern = eltern->eltern;
  // Elements without a widget of their own are skipped on the way up. The allocation found there
  // supplies the origin, since GTK does not count a child's position from its parent's corner.
  if (!eltern) return;
  GtkAllocation aussen;
  gtk_widget_get_allocation(eltern->w, &aussen);
  const Innen rand = innenRand(eltern->w);
  GtkAllocation platz{aussen.x + rand.links + x, aussen.y + rand.oben + y, std::max(1, b), std::max(1, h)};
  gtk_widget_size_allocate(k.w, &platz);
}

// For each direction an explicit size comes first, then the distance between two given edges, then
// the natural size. In a room 400 wide, `links` 10 and `rechts` 30 give a width of 360. The width
// is settled before the height, which may depend on it.
void anPlatzLegen(Element& kind, const Rechteck& raum, const Rechteck& grenzen) {
  const Platz p = kind.koerper().angaben().platz;
  double b = p.breite ? *p.breite : p.links && p.rechts ? raum.b - *p.links - *p.rechts : Element::mass(kind, true).nat;
  if (p.einpassen) b = std::min(b, grenzen.b);
  double h = p.hoehe             ? *p.hoehe
             : p.oben && p.unten ? raum.h - *p.oben - *p.unten
                                 : Element::mass(kind, false, int(std::max(0.0, b))).nat;
  if (p.einpassen) h = std::min(h, grenzen.h);
  double x = raum.x + (p.links ? *p.links : p.rechts ? raum.b - *p.rechts - b : 0);
  double y = raum.y + (p.oben ? *p.oben : p.unten ? raum.h - *p.unten - h : 0);
  if (p.einpassen) {
    // std::clamp needs an upper bound not below the lower one; limiting b and h to `grenzen` above
    // ensures that.
    x = std::clamp(x, grenzen.x, grenzen.x + grenzen.b - b);
    y = std::clamp(y, grenzen.y, grenzen.y + grenzen.h - h);
  }
  // By their edges, so that neighbours meet without a gap.
  const int l = int(std::lround(x)), o = int(std::lround(y));
  // With x 10.4 and b 20.3 the edges are 10 and 31, so the width is 21, and a neighbour starting
  // at 30.7 also begins at 31.
  Element::legen(kind, l, o, int(std::lround(x + b)) - l, int(std::lround(y + h)) - o);
}

// By default children lie on top of each other, so the largest one counts, and without children
// the size is zero.
Masse Element::messen(bool breite, int fuer) {
  Masse m;
  for (auto& k : kinder) {
    const Masse x = mass(*k, breite, fuer);
    m.min = std::max(m.min, x.min);
    m.nat = std::max(m.nat, x.nat);
  }
  return m;
}

void Element::anordnen(int b, int h) {
  for (auto& k : kinder) legen(*k, 0, 0, b, h);
}

namespace {

// ---------------------------------------------------------------- Zeile, Spalte

struct KastenArt {
  // True for a row, false for a column.
  bool quer = false;
  int abstand = 0;
};

// Row and column in one class: "along" is the direction in which the children follow each other.
// Measuring and placing both rely on verteilen, so that a row's height is measured with the widths
// its children will get.
class KastenElement : public ElementMit<KastenElement, KastenArt> {
 public:
  void anwenden(const KastenArt* alt) override {
    // A new distance changes no child, so the layout has to be requested here; on the first call
    // there is no old value to compare.
    if (alt && alt->abstand != art().abstand) neuOrdnen();
  }

  Masse messen(bool breite, int fuer) override {
    Masse m;
    // True when the size asked for runs along the box, where children add up; across it the
    // largest one counts.
    const bool laengs = breite == art().quer;
    std::vector<int> breiten;
    // Text in a row wraps by its own share of the width, not by the whole, so the widths are
    // worked out before any height.
    if (art().quer && !breite && fuer >= 0) breiten = verteilen(fuer, -1);
    int n = 0;
    for (size_t i = 0; i < kinder.size(); ++i) {
      if (!gezeigt(*kinder[i])) continue;
      ++n;
      const Masse x = mass(*kinder[i], breite, breiten.empty() ? fuer : breiten[i]);
      if (laengs) {
        m.min += x.min;
        m.nat += x.nat;
      } else {
        m.min = std::max(m.min, x.min);
        m.nat = std::max(m.nat, x.nat);
      }
    }
    if (laengs && n > 1) m.min += (n - 1) * art().abstand, m.nat += (n - 1) * art().abstand;
    return m;
  }

  void anordnen(int b, int h) override {
    const auto laengen = verteilen(art().quer ? b : h, b);
    int ort = 0;
    for (size_t i = 0; i < kinder.size(); ++i) {
      Element& k = *kinder[i];
      // A hidden child is skipped before `ort` moves on, so it leaves no double gap.
      if (!gezeigt(k)) continue;
      if (art().quer) {
        // Unless it wants the whole height, a child of a row lies in its middle.
        const Angaben& a = k.koerper().angaben();
        int oben = 0, hoehe = h;
        if (a.hoch <= 0 && !a.senkrecht) {
          hoehe = std::min(h, mass(k, false, laengen[i]).nat);
          oben = (h - hoehe) / 2;
        }
        legen(k, ort, oben, laengen[i], hoehe);
      } else {
        legen(k, 0, ort, b, laengen[i]);
      }
      ort += laengen[i] + art().abstand;
    }
  }

 private:
  // The length of each child along the box. `breite` is that of a column, for heights that depend on it.
  std::vector<int> verteilen(int platz, int breite) {
    // Starts from natural lengths, lets stretching children share what the others leave, and
    // shrinks if the sum is still too large. With 320 of room, gaps of 10, a fixed child of 100
    // and two with shares 1 and 2, 300 remain without gaps, and the two divide 200 into 67 and
    // 133. Hidden children keep length 0, so indices match `kinder`.
    const bool quer = art().quer;
    std::vector<int> l(kinder.size());
    std::vector<Masse> m(kinder.size());
    std::vector<double> anteil(kinder.size());
    double anteile = 0;
    int summe = 0, fest = 0, n = 0;
    for (size_t i = 0; i < kinder.size(); ++i) {
      if (!gezeigt(*kinder[i])) continue;
      ++n;
      m[i] = mass(*kinder[i], quer, quer ? -1 : breite);
      const Angaben& a = kinder[i]->koerper().angaben();
      // A fixed size along the box overrules stretching.
      anteil[i] = (quer ? a.breite : a.hoehe) >= 0 ? 0 : quer ? a.dehnen : a.hoch;
      anteile += anteil[i];
      l[i] = m[i].nat;
      summe += l[i];
      if (anteil[i] <= 0) fest += l[i];
    }
    platz = std::max(0, platz - std::max(0, n - 1) * art().abstand);
    // If those who do not stretch already need more than there is, no shares are given; all keep
    // their natural lengths and shrink together below.
    if (anteile > 0 && fest <= platz) {
      teilen(l, m, anteil, anteile, platz - fest);
      summe = 0;
      for (const int x : l) summe += x;
    }
    if (summe > platz) schrumpfen(l, m, summe - platz);
    return l;
  }

  // Shares for those who stretch; who needs more than its share gets its least size and leaves the rest to the others.
  static void teilen(std::vector<int>& l, const std::vector<Masse>& m, std::vector<double> anteil, double anteile,
                     int rest) {
    // Every child set to its minimum changes the shares of the rest, so the search starts over.
    // With 100 to share equally and minimums of 70 and 10, the first gets 70 instead of 50, and
    // the second the remaining 30. `anteil` is a copy, in which settled children are set to zero.
    for (bool fertig = false; !fertig && anteile > 0;) {
      fertig = true;
      for (size_t i = 0; i < l.size(); ++i) {
        if (anteil[i] <= 0 || rest * anteil[i] / anteile >= m[i].min) continue;
        l[i] = m[i].min;
        rest = std::max(0, rest - l[i]);
        anteile -= std::exchange(anteil[i], 0);
        fertig = false;
        break;
      }
    }
    // Rounding the running sum instead of each share keeps the total exact: 100 among three equals
    // gives 33, 34 and 33.
    double bis = 0;
    int vorher = 0;
    for (size_t i = 0; i < l.size(); ++i) {
      if (anteil[i] <= 0) continue;
      bis += rest * anteil[i] / anteile;
      const int ende = int(std::lround(bis));
      l[i] = ende - vorher;
      vorher = ende;
    }
  }

  // Too little room: all give up what they can spare in proportion, then the last ones are cut.
  static void schrumpfen(std::vector<int>& l, const std::vector<Masse>& m, int zuviel) {
    // `spielraum` is what all lengths together have above their minimums. Lengths 100 and 60 with
    // minimums of 50 can spare 50 and 10; if 30 are too many, they give up 25 and 5.
    int spielraum = 0;
    for (size_t i = 0; i < l.size(); ++i) spielraum += std::max(0, l[i] - m[i].min);
    const int weg = std::min(zuviel, spielraum);
    double bis = 0;
    int vorher = 0;
    // Without anything to spare the loop is skipped, which also avoids a division by zero.
    for (size_t i = 0; i < l.size() && spielraum > 0; ++i) {
      bis += double(weg) * std::max(0, l[i] - m[i].min) / spielraum;
      const int ende = int(std::lround(bis));
      l[i] -= ende - vorher;
      vorher = ende;
    }
    // What is left goes below the minimums, from the last child backwards, down to 0 if necessary.
    // If 80 were too many in the example, the last child would end at 30.
    for (size_t i = l.size(); i-- > 0 && zuviel > weg;) {
      const int ab = std::min(l[i], zuviel - weg);
      l[i] -= ab;
      zuviel -= ab;
    }
  }
};

// ---------------------------------------------------------------- Umbruch

struct UmbruchArt {
  int abstand = 8, zeilenAbstand = 8;
};

// Puts children side by side and starts a new line when one no longer fits. The same pass in fluss
// measures and places, so the measured height matches the lines that are laid out.
class UmbruchElement : public ElementMit<UmbruchElement, UmbruchArt> {
 public:
  Masse messen(bool breite, int fuer) override {
    Masse m;
    if (!breite) {
      // Without a given width the line is taken as practically endless. The height has no smaller
      // minimum, as lines cannot be squeezed.
      const int h = fluss(fuer < 0 ? 1 << 20 : fuer, false);
      return {h, h};
    }
    for (auto& k : kinder) {
      if (!gezeigt(*k)) continue;
      const Masse x = mass(*k, true);
      m.min = std::max(m.min, x.min);
      m.nat += x.nat + art().abstand;
    }
    // Takes off the gap counted after the last child; without children the maximum keeps this from
    // going below zero.
    m.nat = std::max(m.min, m.nat - art().abstand);
    return m;
  }
  void anordnen(int b, int) override { fluss(b, true); }

 private:
  int fluss(int b, bool legenJetzt) {
    std::vector<Element*> zeile;
    std::vector<int> breiten;
    int x = 0, y = 0, zeilen = 0;
    const auto abschliessen = [&] {
      // Closes the line collected so far and adds its height to `y`; nothing happens while it is
      // empty.
      if (zeile.empty()) return;
      if (zeilen++) y += art().zeilenAbstand;
      int hoehe = 0;
      // `x` already includes a gap after the last child, which is given back: two children of 100
      // with gaps of 8 in a width of 300 leave 92.
      int rest = std::max(0, b - x + art().abstand);
      // The first child that stretches takes all the rest. That leaves 0, so such a line is not
      // shifted by centring.
      for (size_t i = 0; i < zeile.size() && rest > 0; ++i)
        if (zeile[i]->koerper().angaben().dehnen > 0) breiten[i] += std::exchange(rest, 0);
      for (size_t i = 0; i < zeile.size(); ++i) hoehe = std::max(hoehe, mass(*zeile[i], false, breiten[i]).nat);
      // Who is centred as a whole has centred lines.
      int ort = koerper().angaben().waagrecht == Lage::mitte ? rest / 2 : 0;
      for (size_t i = 0; i < zeile.size() && legenJetzt; ++i) {
        const int h = mass(*zeile[i], false, breiten[i]).nat;
        legen(*zeile[i], ort, y + (hoehe - h) / 2, breiten[i], h);
        ort += breiten[i] + art().abstand;
      }
      y += hoehe;
      x = 0;
      zeile.clear();
      breiten.clear();
    };
    for (auto& k : kinder) {
      if (!gezeigt(*k)) continue;
      const int soll = std::min(b, mass(*k, true).nat);
      // A line always takes its first child, so one wider than the room gets a line of its own,
      // cut to `b` above.
      if (!zeile.empty() && x + soll > b) abschliessen();
      zeile.push_back(k.get());
      breiten.push_back(std::max(0, soll));
      x += soll + art().abstand;
    }
    abschliessen();
    return y;
  }
};

// ---------------------------------------------------------------- Schichten

class SchichtElement : public ElementMit<SchichtElement, int> {
 public:
  // The first child alone decides the size; the others are laid over it.
  Masse messen(bool breite, int fuer) override { return kinder.empty() ? Masse{} : mass(*kinder[0], breite, fuer); }

  void anordnen(int B, int H) override {
    const Rechteck alles{0, 0, double(B), double(H)};
    for (size_t i = 0; i < kinder.size(); ++i) {
      // The first child fills the whole area whatever its `platz` says, as do later ones that have
      // none.
      if (i == 0 || kinder[i]->koerper().angaben().platz == Platz{}) {
        legen(*kinder[i], 0, 0, B, H);
        continue;
      }
      anPlatzLegen(*kinder[i], alles, alles);
    }
  }
};

// ---------------------------------------------------------------- Begrenzt, MitPlatz, Gleitend

struct GrenzArt {
  int breite = -1, hoehe = -1;
};

// Limits its content to a largest width or height and centres it in any room beyond that. A
// negative limit means none.
class GrenzElement : public ElementMit<GrenzElement, GrenzArt> {
 public:
  void anwenden(const GrenzArt* alt) override {
    if (alt && (alt->breite != art().breite || alt->hoehe != art().hoehe)) neuOrdnen();
  }
  Masse messen(bool breite, int fuer) override {
    const int grenze = breite ? art().breite : art().hoehe;
    // The content will not be wider than the limit, so its height is measured for that: a limit of
    // 600 in a room of 900 asks for the height at 600, and anordnen then places it at x 150.
    if (!breite && art().breite >= 0) fuer = fuer < 0 ? art().breite : std::min(fuer, art().breite);
    Masse m = Element::messen(breite, fuer);
    if (grenze >= 0) m = {std::min(m.min, grenze), std::min(m.nat, grenze)};
    return m;
  }
  void anordnen(int b, int h) override {
    const int B = art().breite >= 0 ? std::min(b, art().breite) : b,
              H = art().hoehe >= 0 ? std::min(h, art().hoehe) : h;
    Element::legen(*kinder[0], (b - B) / 2, (h - H) / 2, B, H);
  }
};

struct PlatzArt {
  std::function<Knoten(int, int)> bauer;
};

// Builds its content from the size it is given. It asks for no room itself, so the size depends on
// the surroundings and not on content that does not exist yet.
class PlatzElement : public ElementMit<PlatzElement, PlatzArt> {
 public:
  bool eigeneKinder() const override { return true; }
  bool schneidet() const override { return true; }
  Masse messen(bool, int) override { return {}; }
  void nachbauen() override {
    // Before the first placing there is no size, and `bauer` is not called.
    if (_b > 0) kinderAbgleichen(Kinder(art().bauer(_b, _h)));
  }
  void anordnen(int b, int h) override {
    // A new build is requested when the size has changed, not at every placing, which would
    // otherwise lead from one build to the next. Until then the existing children are placed in
    // the new size.
    if (b != _b || h != _h) {
      _b = b, _h = h;
      schmutzig();
    }
    Element::anordnen(b, h);
  }

 private:
  int _b = 0, _h = 0;
};

struct GleitArt {
  double ziel = 0;
  int ms = 200;
  std::function<Knoten(double)> bauer;
};

// Rebuilds its content with a number that moves towards its goal; each step of the animation
// stores the value and marks the element for nachbauen.
class GleitElement : public ElementMit<GleitElement, GleitArt> {
 public:
  bool eigeneKinder() const override { return true; }
  void anwenden(const GleitArt* alt) override {
    // At first the value is at its goal at once, without moving.
    if (!alt) _wert = art().ziel;
    if (!alt || alt->ziel == art().ziel) return;
    // Starts from the current value, not the old goal: if a run from 0 to 100 is turned back to 0
    // at 40, it continues from 40 without a jump.
    _lauf.starten(art().ms, [this, von = _wert, ziel = art().ziel](double t) {
      _wert = von + (ziel - von) * t;
      schmutzig();
    });
  }
  void nachbauen() override { kinderAbgleichen(Kinder(art().bauer(_wert))); }
  // The running animation calls back into this element, so it has to stop before the element goes.
  void ende() override { _lauf.anhalten(); }

 private:
  double _wert = 0;
  Animation _lauf;
};

}  // namespace

Knoten Zeile(Kinder kinder, int abstand) { return knoten<KastenElement>({true, abstand}, std::move(kinder)); }
Knoten Spalte(Kinder kinder, int abstand) { return knoten<KastenElement>({false, abstand}, std::move(kinder)); }
Knoten Umbruch(Kinder kinder, int abstand, int zeilenAbstand) {
  return knoten<UmbruchElement>({abstand, zeilenAbstand}, std::move(kinder));
}
Knoten Schichten(Kinder kinder) { return knoten<SchichtElement>(0, std::move(kinder)); }

// All children stay in the tree and just one is visible, chosen by its key. Empty nodes are
// dropped, and if no key matches `gezeigt`, nothing is shown.
Knoten Wechsler(std::string gezeigt, std::vector<Knoten> kinder) {
  Kinder alle;
  for (auto& k : kinder) {
    if (!k) continue;
    const bool ja = k.schluessel() == gezeigt;
    alle.dazu(std::move(k).sichtbar(ja));
  }
  return knoten<SchichtElement>(1, std::move(alle));
}

Knoten Begrenzt(Knoten inhalt, int maxBreite, int maxHoehe) {
  return knoten<GrenzElement>({maxBreite, maxHoehe}, Kinder(std::move(inhalt)));
}
// Without children the element measures zero, so the fixed size alone makes the gap.
Knoten Abstand(int b, int h) { return knoten<SchichtElement>(2).groesse(b, h); }
Knoten Fueller() { return knoten<SchichtElement>(3).voll(); }
// The element asks for no room, so without voll() it could end up with none and never build.
Knoten MitPlatz(std::function<Knoten(int, int)> bauer) { return knoten<PlatzElement>({std::move(bauer)}).voll(); }
Knoten Gleitend(double ziel, int ms, std::function<Knoten(double)> bauer) {
  return knoten<GleitElement>({ziel, ms, std::move(bauer)});
}

}  // namespace ostrel

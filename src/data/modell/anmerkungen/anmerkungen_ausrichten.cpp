/*
 * Aligns, distributes and resizes several annotations at once, as seen on the page turned by
 * `drehung`. `ausrichten` measures each one along the two axes of the shown page. From there it
 * either stretches them to the size of the first, or reduces them to stretches on one axis, lets
 * `wege` work out how far each has to go, and moves them. The input stays untouched: the result
 * has the same order and length, and shares the annotations that did not change.
 */
#include "data/modell/anmerkungen/anmerkungen_ausrichten.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/striche.h"
#include "l10n/sprache.h"

namespace ostrel {

// The value of the parameter is not read; its type alone selects this table among the overloads.
const std::array<MitgliedTexte, 13>& texte(Ausrichtung) {
  static constexpr std::array<MitgliedTexte, 13> tafel{{
      {"links", "", trSpaeter("Links ausrichten")},
      {"mitteWaagrecht", "", trSpaeter("Waagrecht zentrieren")},
      {"rechts", "", trSpaeter("Rechts ausrichten")},
      {"oben", "", trSpaeter("Oben ausrichten")},
      {"mitteSenkrecht", "", trSpaeter("Senkrecht zentrieren")},
      {"unten", "", trSpaeter("Unten ausrichten")},
      {"waagrechtVerteilen", "", trSpaeter("Waagrecht verteilen")},
      {"senkrechtVerteilen", "", trSpaeter("Senkrecht verteilen")},
      {"gleicheBreite", "", trSpaeter("Gleiche Breite")},
      {"gleicheHoehe", "", trSpaeter("Gleiche Höhe")},
      {"gleicheGroesse", "", trSpaeter("Gleiche Größe")},
      {"waagrechtAbstand", "", trSpaeter("Waagrecht mit Abstand …")},
      {"senkrechtAbstand", "", trSpaeter("Senkrecht mit Abstand …")},
  }};
  return tafel;
}

// Distributing needs three, since the two outermost stay and only those between them move.
size_t mindestens(Ausrichtung wie) {
  return wie == Ausrichtung::waagrechtVerteilen || wie == Ausrichtung::senkrechtVerteilen ? 3 : 2;
}

namespace {

// From the least to the greatest place along one axis of the shown page.
struct Strecke {
  double von = 0, bis = 0;
  double mitte() const { return (von + bis) / 2; }
  double laenge() const { return bis - von; }
};
struct Umriss {
  Strecke x, y;  // y downwards
};

// Two opposite corners are enough, as the axes run along the sides of the rectangle. On a turned
// page an axis can point the other way, so the two places are put in order.
Strecke entlang(const PdfRechteck& r, PdfPunkt achse) {
  const double a = skalar({r.links, r.unten}, achse), b = skalar({r.rechts, r.oben}, achse);
  return {std::min(a, b), std::max(a, b)};
}

AnmerkungPtr verschoben(const Anmerkung& a, PdfPunkt um) {
  return um == PdfPunkt() || !beweglich(a) ? a.shared_from_this() : kastenVerschoben(a, um.x, um.y);
}

// These are measured by `lageVon`, not by their outline, and resized through `inRechteck`.
bool istKasten(const Anmerkung& a) { return a.art == AnmerkungsArt::textkasten || a.hatPfeilspitze(); }

// Gaps are typed: they lie between the sides whose places one reads and types, whatever the width of the lines there.
bool zwischenSeiten(const Anmerkung& a, Ausrichtung wie) {
  // Without a contour there are no such sides, and a cloudy border bulges beyond them; both are
  // measured by their outline instead.
  return (wie == Ausrichtung::waagrechtAbstand || wie == Ausrichtung::senkrechtAbstand) &&
         !a.flaechenKontur().empty() && a.randBoegen().empty();
}

// The factor for the points so that the whole outline gets the wanted length; what is drawn around them keeps its size.
double streckung(const Strecke& umriss, double ziel, const Strecke& punkte) {
  if (umriss.laenge() <= 0 || punkte.laenge() <= 0) return 1;
  // An outline of 104 around points 100 apart, wanted at 54, gives (54 - 104 + 100) / 100 = 0.5.
  // If the wanted length is less than what is drawn around the points, they collapse to 0 instead
  // of turning over.
  return std::max(0.0, ziel - umriss.laenge() + punkte.laenge()) / punkte.laenge();
}

bool istStrecke(const Anmerkung& a) {
  return (a.art == AnmerkungsArt::linie || a.art == AnmerkungsArt::pfeil) && a.punkte.size() == 2;
}

// Arrows go on pointing where they do, from the same side.
AnmerkungPtr gleichLang(const Anmerkung& a, const Anmerkung& wie) {
  const double alt = zugLaenge(a.punkte), neu = zugLaenge(wie.punkte);
  if (alt <= 0 || neu <= 0 || !beweglich(a)) return a.shared_from_this();
  // The second point stays in place and the first moves along the line: from length 10 to 25 the
  // distance is multiplied by 2.5. A length of zero has no direction and was turned away above.
  return a.mitPunkten({a.punkte[1] + (a.punkte[0] - a.punkte[1]) * (neu / alt), a.punkte[1]});
}

AnmerkungPtr gestreckt(const Anmerkung& a, const SichtAchsen& achsen, const Umriss& u, double breite, double hoehe) {
  constexpr double genau = 1e-6;
  if (istMessung(a.art) || istStrecke(a)) return a.shared_from_this();  // their size says something
  if (std::fabs(u.x.laenge() - breite) < genau && std::fabs(u.y.laenge() - hoehe) < genau) return a.shared_from_this();
  if (istKasten(a)) {
    // The corner with the least place on both axes, the upper left one as shown, stays where it is
    // while the box changes its size.
    const PdfPunkt ecke = achsen.x * u.x.von + achsen.y * u.y.von;
    return inRechteck(a, PdfRechteck::ausPunkten(ecke, ecke + achsen.x * breite + achsen.y * hoehe));
  }
  if (a.punkte.size() < 2 || !beweglich(a)) return a.shared_from_this();
  const Strecke px = entlang(a.rahmen(), achsen.x), py = entlang(a.rahmen(), achsen.y);
  double fx = streckung(u.x, breite, px), fy = streckung(u.y, hoehe, py);
  // The smaller factor fits both wanted lengths. A side that may follow freely comes in as
  // infinity and so never decides.
  if (behaeltVerhaeltnis(a.art)) fx = fy = std::min(fx, fy);
  if (std::fabs(fx - 1) < genau && std::fabs(fy - 1) < genau) return a.shared_from_this();
  std::vector<PdfPunkt> punkte = a.punkte;
  // Each point is split into its places along the two axes, scaled from the least place of the
  // frame, and put together again. That least place therefore does not move.
  for (PdfPunkt& p : punkte)
    p = achsen.x * (px.von + (skalar(p, achsen.x) - px.von) * fx) +
        achsen.y * (py.von + (skalar(p, achsen.y) - py.von) * fy);
  return a.mitPunkten(std::move(punkte));
}

// How far each has to go along the axis.
std::vector<double> wege(const std::vector<Strecke>& s, Ausrichtung wie, double abstand) {
  // Starts with zeros, so whatever a case below does not write stays in place.
  std::vector<double> aus(s.size());
  const auto alle = [&](auto weg) { std::transform(s.begin(), s.end(), aus.begin(), weg); };
  const auto reihe = [&](auto ort) {
    std::vector<size_t> r(s.size());
    std::iota(r.begin(), r.end(), 0);
    // Stable, so that annotations at the same place keep the order in which they were given.
    std::stable_sort(r.begin(), r.end(), [&](size_t a, size_t b) { return ort(s[a]) < ort(s[b]); });
    return r;
  };
  switch (wie) {
    case Ausrichtung::links:
    // Left and top share a case because y runs downwards here: both are the least place on their
    // axis. The first annotation sets the mark.
    case Ausrichtung::oben:
      alle([&](const Strecke& x) { return s[0].von - x.von; });
      break;
    case Ausrichtung::mitteWaagrecht:
    case Ausrichtung::mitteSenkrecht:
      alle([&](const Strecke& x) { return s[0].mitte() - x.mitte(); });
      break;
    case Ausrichtung::rechts:
    case Ausrichtung::unten:
      alle([&](const Strecke& x) { return s[0].bis - x.bis; });
      break;
    case Ausrichtung::waagrechtVerteilen:
    case Ausrichtung::senkrechtVerteilen: {
      const std::vector<size_t> r = reihe([](const Strecke& x) { return x.mitte(); });
      // The outermost centres stay and those between are spaced evenly: with centres at 0, 10 and
      // 100 the middle one goes 40, to 50.
      const double anfang = s[r.front()].mitte(), ende = s[r.back()].mitte();
      for (size_t i = 1; i + 1 < r.size(); ++i)
        aus[r[i]] = anfang + double(i) * (ende - anfang) / double(r.size() - 1) - s[r[i]].mitte();
      break;
    }
    default: {
      const std::vector<size_t> r = reihe([](const Strecke& x) { return x.von; });
      // Each one is placed after the new end of the one before, not its old end. With 0 to 10, 30
      // to 50 and a gap of 5, the second goes -15 and then ends at 35, from where the third is
      // reckoned.
      double ende = s[r.front()].bis;
      for (size_t i = 1; i < r.size(); ++i) {
        aus[r[i]] = ende + abstand - s[r[i]].von;
        ende += abstand + s[r[i]].laenge();
      }
    }
  }
  return aus;
}

bool waagrecht(Ausrichtung wie) {
  using enum Ausrichtung;
  // The kinds that change sizes are not listed, as `ausrichten` returns before asking for them.
  return wie == links || wie == mitteWaagrecht || wie == rechts || wie == waagrechtVerteilen || wie == waagrechtAbstand;
}

}  // namespace

std::vector<AnmerkungPtr> ausrichten(const std::vector<AnmerkungPtr>& anmerkungen, Ausrichtung wie, double abstand,
                                     int drehung) {
  // Too few come back unchanged. This also protects the accesses to the first element further
  // down, here and in `wege`.
  if (anmerkungen.size() < mindestens(wie)) return anmerkungen;
  const SichtAchsen achsen = sichtAchsen(drehung);
  std::vector<Umriss> umrisse;
  for (const AnmerkungPtr& a : anmerkungen) {
    // Boxes count without their arrow, and for typed gaps plain shapes count without their line
    // width; all others count with everything they draw.
    const PdfRechteck r = istKasten(*a) || zwischenSeiten(*a, wie) ? lageVon(*a) : a->umriss();
    umrisse.push_back({entlang(r, achsen.x), entlang(r, achsen.y)});
  }
  // The first one is the model for the sizes and is passed on as it is.
  std::vector<AnmerkungPtr> aus{anmerkungen.front()};
  if (wie == Ausrichtung::gleicheBreite || wie == Ausrichtung::gleicheHoehe || wie == Ausrichtung::gleicheGroesse) {
    for (size_t i = 1; i < anmerkungen.size(); ++i) {
      // Two lines are matched by their length along their own direction, even if only the width or
      // the height was asked for.
      if (istStrecke(*anmerkungen[0]) && istStrecke(*anmerkungen[i])) {
        aus.push_back(gleichLang(*anmerkungen[i], *anmerkungen[0]));
        continue;
      }
      const Umriss &u = umrisse[i], &ziel = umrisse[0];
      const auto seite = [&](Strecke Umriss::*s, bool bleibt) {  // of photos the other one follows
        if (!bleibt) return (ziel.*s).laenge();
        // Infinity leaves the factor of the other side to decide in `gestreckt`, so a picture
        // keeps its proportions. Other kinds keep their present length.
        return behaeltVerhaeltnis(anmerkungen[i]->art) ? std::numeric_limits<double>::infinity() : (u.*s).laenge();
      };
      aus.push_back(gestreckt(*anmerkungen[i], achsen, u, seite(&Umriss::x, wie == Ausrichtung::gleicheHoehe),
                              seite(&Umriss::y, wie == Ausrichtung::gleicheBreite)));
    }
    return aus;
  }
  std::vector<Strecke> strecken;
  for (const Umriss& u : umrisse) strecken.push_back(waagrecht(wie) ? u.x : u.y);
  const std::vector<double> weg = wege(strecken, wie, abstand);
  const PdfPunkt achse = waagrecht(wie) ? achsen.x : achsen.y;
  // The first one is added again by the loop, since it can move as well: when distributing, it may
  // lie between the others.
  aus.clear();
  for (size_t i = 0; i < anmerkungen.size(); ++i) aus.push_back(verschoben(*anmerkungen[i], achse * weg[i]));
  return aus;
}

}  // namespace ostrel

/*
 * Computes the new points of an annotation that is dragged or changed from the menu, and answers a
 * changed copy while the given one stays as it was. A guard at the start of most functions answers
 * the annotation itself when its kind or number of points does not fit. Text boxes and callouts
 * whose box follows the text are first turned into fixed ones where a step needs real corners or a
 * knee. The y axis points up, so the top of a box has the larger y.
 */
#include "data/modell/anmerkungen/anmerkung_formen.h"

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/einrasten.h"
#include "data/modell/anmerkungen/treffer.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// In points. A dragged frame stops at this size instead of turning inside out.
constexpr double KLEINSTER_RAHMEN = 4;

// The shared answer of the guards; the tests compare it with the pointer they started from.
AnmerkungPtr selbst(const Anmerkung& a) { return a.ersetztDurch(a); }

// The second point is the tip, which the functions below read without asking again.
bool istLegende(const Anmerkung& a) { return a.art == AnmerkungsArt::legende && a.punkte.size() > 1; }

// The kinds whose last vertex is joined to the first by an edge that is not stored as a point.
bool istVieleck(AnmerkungsArt art) {
  return art == AnmerkungsArt::flaeche || art == AnmerkungsArt::umfang || art == AnmerkungsArt::vieleck;
}

double vorzeichen(double x) { return x > 0 ? 1 : x < 0 ? -1 : 0; }

PdfPunkt obenLinks(const PdfRechteck& r) { return r.ecken()[0]; }
PdfPunkt untenRechts(const PdfRechteck& r) { return r.ecken()[1]; }

// A fixed callout holds a box corner, the tip, the knee and the opposite corner, in this order.
// The callout must therefore be fixed already, or points 1 and 2 may not be there.
AnmerkungPtr mitKasten(const Anmerkung& a, PdfPunkt erste, PdfPunkt zweite) {
  if (a.art == AnmerkungsArt::legende) return a.mitPunkten({erste, a.punkte[1], a.punkte[2], zweite});
  return a.mitPunkten({erste, zweite});
}

// The vertex against which the angle at `punkt` snaps.
PdfPunkt vorgaenger(const Anmerkung& a, size_t punkt) {
  // Needs at least two points. For vertex 0 of an open line the neighbour is vertex 1.
  if (punkt > 0) return a.punkte[punkt - 1];
  const bool verbunden = endenVerbunden(a);
  if (!istVieleck(a.art) && !verbunden) return a.punkte[1];
  // A line with joined ends stores its first point again at the end, so the last but one is the
  // true predecessor. In {A, B, C, A} that is C.
  return a.punkte[a.punkte.size() - (verbunden ? 2 : 1)];
}

AnmerkungPtr alsFesterKasten(const Anmerkung& a) {
  if (a.art != AnmerkungsArt::textkasten) return alsFesteLegende(a);
  if (a.textkastenFest() || a.punkte.empty()) return selbst(a);
  const PdfRechteck kasten = a.kastenRechteck();
  return a.mitPunkten({obenLinks(kasten), untenRechts(kasten)});
}

}  // namespace

AnmerkungPtr gespiegelt(const Anmerkung& a) { return a.mitPunkten({a.punkte.rbegin(), a.punkte.rend()}); }

AnmerkungPtr skaliert(const Anmerkung& a, double faktor) {
  if (a.punkte.empty()) return selbst(a);
  const PdfRechteck r = a.rahmen();
  return a.kopie([&](AnmerkungsDaten& k) {
    // The points are replaced by two opposite corners, with the line width scaled by the same
    // factor.
    k.punkte = rahmenUm(r.mitte(), r.breite() * faktor, r.hoehe() * faktor, 0);
    k.breite *= faktor;
  });
}

AnmerkungPtr mitPunktBei(const Anmerkung& a, PdfPunkt p) {
  if (!a.kontrollpunkteAenderbar() || a.punkte.size() < 2) return selbst(a);
  const size_t n = a.punkte.size();
  // Polygons have one edge more than open lines, from the last point back to the first; the modulo
  // below wraps to it.
  const size_t kanten = istVieleck(a.art) ? n : n - 1;
  size_t beste = 0;
  double kleinster = INFINITY;
  for (size_t i = 0; i < kanten; ++i) {
    const double d = abstandZuStrecke(p, a.punkte[i], a.punkte[(i + 1) % n]);
    // Of equally near edges the first one wins.
    if (d >= kleinster) continue;
    beste = i;
    kleinster = d;
  }
  std::vector<PdfPunkt> punkte = a.punkte;
  // The new vertex goes behind the start of its edge, which for the closing edge means the end of
  // the list. It lies on the edge itself, so the shape does not change yet.
  punkte.insert(punkte.begin() + beste + 1, naechsterAufStrecke(p, a.punkte[beste], a.punkte[(beste + 1) % n]));
  return a.mitPunkten(std::move(punkte));
}

std::vector<PdfPunkt> rahmenUm(PdfPunkt mitte, double breite, double hoehe, int drehung) {
  // Odd quarter turns swap the sides: 40 by 20 with `drehung` 1 gives a frame 20 wide and 40 high.
  if (drehung & 1) std::swap(breite, hoehe);
  // The negative height makes the first result the top left corner and the second the bottom
  // right.
  const PdfPunkt halb{breite / 2, -hoehe / 2};
  return {mitte - halb, mitte + halb};
}

AnmerkungPtr alsFesteLegende(const Anmerkung& a) {
  if (!istLegende(a) || a.legendeFest()) return selbst(a);
  const PdfRechteck kasten = a.kastenRechteck();
  return a.mitPunkten({obenLinks(kasten), a.punkte[1], a.legendenKnick(), untenRechts(kasten)});
}

AnmerkungPtr mitStandardKnick(const Anmerkung& a) {
  if (!a.legendeFest()) return selbst(a);
  const PdfPunkt knick = Anmerkung::standardKnick(a.kastenRechteck(), a.punkte[1]);
  return a.mitPunkten({a.punkte[0], a.punkte[1], knick, a.punkte[3]});
}

// A callout without a fixed box has no stored knee, so it is fixed before the knee is set.
AnmerkungPtr armAusgerichtet(const Anmerkung& a) { return mitStandardKnick(*alsFesteLegende(a)); }

AnmerkungPtr anTextAngepasst(const Anmerkung& a) {
  if (!a.kastenFest()) return selbst(a);
  const double g = a.schriftgroesse;
  const std::vector<std::string> zeilen = geteilt(a.text, "\n");
  // Short or empty text still gets the room of two font sizes.
  double breite = 2 * g;
  for (const std::string& zeile : zeilen) breite = std::max(breite, a.format.textBreite(zeile) * g);
  // The first line takes 1.2 font sizes, each further one that times the line spacing, and the
  // margins 0.8 together. One line at size 12 gives 14.4 + 9.6 = 24.
  const double hoehe = (zeilen.size() - 1) * a.format.zeilenabstand * 1.2 * g + 1.2 * g + 0.8 * g;
  // One point to spare, so that rounding never wraps the widest line.
  const PdfRechteck kasten = sichtRechteck(a.kastenObenLinks(), a.drehung, breite + 0.8 * g + 1, hoehe);
  return mitKasten(a, obenLinks(kasten), untenRechts(kasten));
}

AnmerkungPtr kastenEckeGezogen(const Anmerkung& a, int ecke, double dx, double dy) {
  if (!istLegende(a) && (a.art != AnmerkungsArt::textkasten || a.punkte.empty())) return selbst(a);
  const AnmerkungPtr fest = alsFesterKasten(a);
  // Drawn on a turned page, its first point is another corner.
  auto [l, u, r, o] = PdfRechteck::ausPunkten(fest->punkte.front(), fest->punkte.back());
  // Corners 1 and 2 share the right edge, 2 and 3 the bottom one; the other two edges stay put.
  const bool amRechten = ecke == 1 || ecke == 2;
  const bool amUnteren = ecke == 2 || ecke == 3;
  (amRechten ? r : l) += dx;
  (amUnteren ? u : o) += dy;

  const double g = a.schriftgroesse;
  // Room for two font sizes across and one line down, plus margins: 33.6 by 24 at size 12. On a
  // page turned by a quarter the two swap.
  double breite = 2 * g + 0.8 * g, hoehe = 1.2 * g + 0.8 * g;
  if (a.drehung & 1) std::swap(breite, hoehe);
  // The dragged edge gives way, not the opposite one, so the box does not wander when pulled too
  // far.
  if (r - l < breite) (amRechten ? r : l) = amRechten ? l + breite : r - breite;
  if (o - u < hoehe) (amUnteren ? u : o) = amUnteren ? o - hoehe : u + hoehe;
  return mitKasten(*fest, {l, o}, {r, u});
}

AnmerkungPtr knickVerschoben(const Anmerkung& a, double dx, double dy) {
  if (!istLegende(a)) return selbst(a);
  return alsFesteLegende(a)->kopie([&](AnmerkungsDaten& k) { k.punkte[2] = k.punkte[2] + PdfPunkt{dx, dy}; });
}

AnmerkungPtr kastenVerschoben(const Anmerkung& a, double dx, double dy) {
  if (!istLegende(a)) return a.verschoben(dx, dy);
  return a.kopie([&](AnmerkungsDaten& k) {
    // Point 1 is the tip. This works for callouts without a fixed box too, which have fewer
    // points.
    for (size_t i = 0; i < k.punkte.size(); ++i)
      if (i != 1) k.punkte[i] = k.punkte[i] + PdfPunkt{dx, dy};
  });
}

AnmerkungPtr spitzeVerschoben(const Anmerkung& a, double dx, double dy) {
  if (!istLegende(a)) return a.verschoben(dx, dy);
  return a.kopie([&](AnmerkungsDaten& k) { k.punkte[1] = k.punkte[1] + PdfPunkt{dx, dy}; });
}

AnmerkungPtr beschriftungVerschoben(const Anmerkung& a, double dx, double dy) {
  if (!istMessung(a.art) || a.punkte.empty()) return selbst(a);
  // Within this distance of the standard place the label counts as not moved.
  const double fang = 0.6 * a.messSchriftgroesse();
  const PdfPunkt zug{dx, dy};
  std::optional<PdfPunkt> versatz;
  if (a.art == AnmerkungsArt::messung && a.punkte.size() > 1) {
    // Along and across the measured line, so that the label follows when the line is turned.
    const Linienzug strecke = a.messStrecke();
    const PdfPunkt von = strecke.front(), bis = strecke.back();
    const double l = abstand(von, bis);
    // A line of no length has no direction, so the x axis stands in and nothing is divided by
    // zero.
    const PdfPunkt laengs = l == 0 ? PdfPunkt{1, 0} : (bis - von) * (1 / l);
    const PdfPunkt weg = a.messLage().mitte - (von + bis) * 0.5 + zug;
    const PdfPunkt neu{skalar(weg, laengs), skalar(weg, nachLinks(laengs))};
    // Along the line the label snaps within 0.3 of its text width, across it within `fang`. Only
    // when both are small does the offset go away.
    if (std::fabs(neu.y) >= fang || std::fabs(neu.x) >= 0.3 * a.messTextBreite()) versatz = neu;
  } else {
    const auto mitteBei = [&](std::optional<PdfPunkt> v) {
      return a.kopie([&](AnmerkungsDaten& k) { k.beschriftungVersatz = v; })->messLage().mitte;
    };
    // The place without an offset minus the place with a zero one gives the offset that the
    // standard place corresponds to.
    const PdfPunkt standard = mitteBei(std::nullopt) - mitteBei(PdfPunkt());  // that of a perimeter stands lower
    const PdfPunkt neu = a.beschriftungVersatz.value_or(standard) + zug;
    if (laenge(neu - standard) >= fang) versatz = neu;
  }
  return a.kopie([&](AnmerkungsDaten& k) { k.beschriftungVersatz = versatz; });
}

bool behaeltVerhaeltnis(AnmerkungsArt art) {
  return art == AnmerkungsArt::unterschrift || art == AnmerkungsArt::bild || art == AnmerkungsArt::stempel;
}

AnmerkungPtr eckeGezogen(const Anmerkung& a, int ecke, bool quadrat, bool verhaeltnis, double dx, double dy) {
  if (a.punkte.empty()) return selbst(a);
  const auto ecken = a.rahmenEcken();
  // Corners 0 and 3 lie opposite each other, as do 1 and 2, so 3 - ecke is the one that stays.
  const PdfPunkt fest = ecken[3 - ecke], gezogen = ecken[ecke];
  const double sx = vorzeichen(gezogen.x - fest.x), sy = vorzeichen(gezogen.y - fest.y);
  const PdfRechteck r = a.rahmen();
  // The sign turns the distance from the fixed corner positive in the direction of the drag,
  // whichever corner is held.
  double w = std::max(KLEINSTER_RAHMEN, (gezogen.x + dx - fest.x) * sx);
  double h = std::max(KLEINSTER_RAHMEN, (gezogen.y + dy - fest.y) * sy);
  double f = 1;
  const bool bild = behaeltVerhaeltnis(a.art);
  if (quadrat && !bild) {
    w = h = std::max(w, h);
  } else if ((bild || verhaeltnis) && r.breite() > 0 && r.hoehe() > 0) {
    // The larger ratio wins, so neither side falls below the smallest size. A 100 by 40 frame
    // pulled to a width of 200 gets factor 2 and a height of 80.
    f = std::max(w / r.breite(), h / r.hoehe());
    w = r.breite() * f;
    h = r.hoehe() * f;
  }
  const auto neu = PdfRechteck::ausPunkten(fest, {fest.x + w * sx, fest.y + h * sy}).ecken();
  return a.kopie([&](AnmerkungsDaten& k) {
    k.punkte = {neu[0], neu[1]};
    // The strokes of a signature thicken with its frame.
    if (k.art == AnmerkungsArt::unterschrift) k.breite *= f;
  });
}

AnmerkungPtr streckenEndeGezogen(const Anmerkung& a, int ende, PdfPunkt neu, bool einrasten) {
  const bool linie = a.art == AnmerkungsArt::linie || a.art == AnmerkungsArt::pfeil || a.art == AnmerkungsArt::messung;
  if (!linie || a.punkte.size() != 2) return selbst(a);
  const PdfPunkt anderes = a.punkte[ende == 0 ? 1 : 0];
  if (einrasten) neu = winkelEingerastet(anderes, neu);
  return a.mitPunkten(ende == 0 ? std::vector{neu, anderes} : std::vector{anderes, neu});
}

AnmerkungPtr eckpunktGezogen(const Anmerkung& a, int punkt, PdfPunkt neu, bool einrasten) {
  if (punkt < 0 || punkt >= int(a.punkte.size())) return selbst(a);
  if (einrasten && a.punkte.size() > 1) neu = winkelEingerastet(vorgaenger(a, punkt), neu);
  std::vector<PdfPunkt> punkte = a.punkte;
  punkte[punkt] = neu;
  // Both copies of the shared point move, or the closed line would open.
  if (punkt == 0 && endenVerbunden(a)) punkte.back() = neu;
  return a.mitPunkten(std::move(punkte));
}

}  // namespace ostrel

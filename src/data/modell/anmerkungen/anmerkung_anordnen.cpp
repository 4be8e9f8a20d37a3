/*
 * Turns, mirrors, scales, restacks and moves annotations by making changed copies, and gives back
 * the same pointer where a turn or mirroring does not apply. Changes to several go through
 * alsEines: it changes each one about its own centre, then moves it to where its place goes around
 * a common centre. For turns that centre comes from drehpunkt, and what lies on a chosen picture
 * follows that picture. ortVon decides which point stands for an annotation, both in finding the
 * centre and in moving, so there and back again only cancel out while both use the same point.
 */
#include "data/modell/anmerkungen/anmerkung_anordnen.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>
#include <random>
#include <unordered_map>

#include "data/modell/anmerkungen/anmerkung_formen.h"
#include "data/modell/anmerkungen/auf_bild.h"
#include "data/modell/anmerkungen/urteile.h"
#include "grund/drehung.h"

namespace ostrel {
namespace {

constexpr double GENAU = 1e-6;  // degrees

// Clockwise about the origin; exact at right angles.
struct Drehung {
  bool recht;  // by whole quarters
  double cosinus, sinus;

  explicit Drehung(double grad) {
    // The remainder lies between -180 and 180, so viertel is between -2 and 2: 270 degrees give
    // -1, 720 give 0.
    const double viertel = std::remainder(grad, 360) / 90, winkel = viertel * std::numbers::pi / 2;
    recht = std::fabs(viertel - std::round(viertel)) * 90 < GENAU;
    // The cosine of a right angle comes out as about 6e-17 instead of 0. Rounding leaves exactly
    // -1, 0 or 1, which the comparisons with cosinus == 1 and sinus == 0 further down rely on.
    cosinus = recht ? std::round(std::cos(winkel)) : std::cos(winkel);
    sinus = recht ? std::round(std::sin(winkel)) : std::sin(winkel);
  }
  // With y pointing upwards, 90 degrees have cosinus 0 and sinus 1, so (1, 0) goes to (0, -1).
  PdfPunkt operator()(PdfPunkt p) const { return {p.x * cosinus + p.y * sinus, p.y * cosinus - p.x * sinus}; }
};

// The label of a distance lies relative to its line, those of others to the page.
void versatzMitnehmen(AnmerkungsDaten& k, const std::function<PdfPunkt(PdfPunkt)>& ort) {
  if (k.beschriftungVersatz && k.art != AnmerkungsArt::messung) k.beschriftungVersatz = ort(*k.beschriftungVersatz);
}

// Its points about its centre, and what lies relative to them.
AnmerkungPtr umMitte(const Anmerkung& a, const std::function<PdfPunkt(PdfPunkt)>& ort) {
  const PdfPunkt mitte = a.rahmen().mitte();
  return a.kopie([&](AnmerkungsDaten& k) {
    for (PdfPunkt& p : k.punkte) p = mitte + ort(p - mitte);
    versatzMitnehmen(k, ort);
  });
}

// Kinds whose frame stays parallel to the page, so that they can only turn by whole quarters. A
// mark is one of them only when `bereich` is set.
bool istRahmen(const Anmerkung& a) {
  return a.art == AnmerkungsArt::bild || a.art == AnmerkungsArt::link || (istMarkierung(a.art) && a.bereich);
}

bool istSchrift(const Anmerkung& a) {
  return hatTextformat(a.art) || a.art == AnmerkungsArt::stempel || a.art == AnmerkungsArt::unterschrift;
}

// Point 1 of a callout is the tip and point 2 the bend of its pointer; 0 and 3 belong to the box.
// The size check keeps ortVon from reading a tip that is not there.
bool istLegende(const Anmerkung& a) { return a.art == AnmerkungsArt::legende && a.punkte.size() > 1; }

// The point that stands for an annotation in a group. shared_from_this requires that a shared
// pointer already owns it; a plain local object would throw here.
PdfPunkt ortVon(const Anmerkung& a) {
  return istLegende(a) ? a.punkte[1] : platzVon({a.shared_from_this()}).mitte();  // it points there
}

// The box of a callout and the bend of its pointer go around what it points at.
AnmerkungPtr umSpitze(const Anmerkung& a, const std::function<PdfPunkt(PdfPunkt)>& ort) {
  // The box is moved, not turned: `weg` is how far its centre travels around the tip. With the
  // centre at (10, 0) from the tip and 90 degrees it goes to (0, -10), so weg is (-10, -10).
  const PdfPunkt spitze = a.punkte[1], kasten = a.kastenRechteck().mitte() - spitze, weg = ort(kasten) - kasten;
  return kastenVerschoben(a, weg.x, weg.y)->kopie([&](AnmerkungsDaten& k) {
    // Computed from the bend in `a`, not from the copy, whose points kastenVerschoben may already
    // have changed.
    k.punkte[2] = spitze + ort(a.punkte[2] - spitze);
  });
}

// Texts, frames and pictures turn as far as they can, by whole quarters, and counted things stay on what they count.
AnmerkungPtr mitAnderenGedreht(const Anmerkung& a, double grad, int sicht) {
  // Halves round away from zero: 80 and 45 degrees make one quarter, 30 none, -45 makes -1.
  // zusammenGedreht rounds the same way, so pictures and what lies on them agree.
  const int viertel = int(std::lround(std::remainder(grad, 360) / 90));
  const bool gezaehlt = a.art == AnmerkungsArt::zaehlen;
  if (istSchrift(a)) {
    // The text itself turns by whole quarters, but the box of a callout goes around its tip by the
    // full angle. At 30 degrees schriftGedreht changes nothing and umSpitze still moves the box.
    const Drehung ganz(grad);
    if (ganz.cosinus == 1) return a.shared_from_this();
    const AnmerkungPtr neu = schriftGedreht(*alsFesteLegende(a), viertel, sicht);
    return neu->legendeFest() ? umSpitze(*neu, ganz) : neu;
  }
  if (!istRahmen(a) && !gezaehlt) return gedrehtUmGrad(a, grad);
  // Counted points take the exact angle, because the shapes under them do too; frames take the
  // nearest quarter.
  const Drehung drehung(gezaehlt ? grad : 90.0 * viertel);
  if (drehung.cosinus == 1) return a.shared_from_this();
  return umMitte(a, drehung)->kopie([&](AnmerkungsDaten& k) {
    // A picture's `drehung` counts against the clock, so a clockwise quarter takes one away: 0
    // becomes -1 & 3 = 3.
    if (k.art == AnmerkungsArt::bild) k.drehung = (k.drehung - viertel) & 3;
  });
}

// The chosen picture on which it was drawn.
AnmerkungPtr bildUnter(const Anmerkung& a, const std::vector<AnmerkungPtr>& bilder) {
  const auto auf = std::ranges::find_if(bilder, [&](const AnmerkungPtr& b) { return liegtAufBild(a, *b); });
  return auf == bilder.end() ? nullptr : *auf;
}
// Locked pictures are left out: they stay where they are, so what lies on them must not treat them
// as a moving anchor.
std::vector<AnmerkungPtr> bewegteBilder(std::vector<AnmerkungPtr> alle) {
  std::erase_if(alle, [](const AnmerkungPtr& a) { return a->art != AnmerkungsArt::bild || !beweglich(*a); });
  return alle;
}

// What lies to the whole after such a turn as it did before: of texts, unless they turn with it, only their place.
std::vector<PdfPunkt> mitgedrehtePunkte(const std::vector<AnmerkungPtr>& alle, const Drehung& drehung) {
  const std::vector<AnmerkungPtr> bilder = bewegteBilder(alle);
  const bool halb = drehung.recht && drehung.sinus == 0;
  std::vector<PdfPunkt> aus;
  for (const AnmerkungPtr& a : alle) {
    // What follows a picture adds no points of its own, or a finding that sticks out of a photo
    // would shift the centre.
    if (!beweglich(*a) || bildUnter(*a, bilder)) continue;
    std::vector<PdfPunkt> seine{ortVon(*a)};
    // Shapes give their true outline, since it turns rigidly with the whole. Open lines and counts
    // have no contour and give their points.
    if (lageAenderbar(*a) || a->art == AnmerkungsArt::zaehlen) {
      seine = konturPunkte(*a);
      if (seine.empty()) seine = a->punkte;
    } else if (halb || (drehung.recht && (istRahmen(*a) || istSchrift(*a)))) {
      const auto ecken = platzVon({a}).ecken();
      seine.assign(ecken.begin(), ecken.end());
    }
    aus.insert(aus.end(), seine.begin(), seine.end());
  }
  return aus;
}

struct Kreis {
  PdfPunkt mitte;
  // A negative radius contains no point, not even its own centre, so the first point always starts
  // a circle. An empty list gives it back unchanged.
  double radius = -1;

  // The slack keeps points that define the circle from falling outside it by rounding, which would
  // start needless rebuilding.
  bool enthaelt(PdfPunkt p) const { return abstand(mitte, p) <= radius * (1 + 1e-12) + 1e-9; }
};
Kreis kreisUm(PdfPunkt a, PdfPunkt b) { return {(a + b) * 0.5, abstand(a, b) / 2}; }
Kreis kreisDurch(PdfPunkt a, PdfPunkt b, PdfPunkt c) {
  const PdfPunkt u = b - a, v = c - a;
  const double flaeche = 2 * (u.x * v.y - u.y * v.x), uu = u.x * u.x + u.y * u.y, vv = v.x * v.x + v.y * v.y;
  // Points almost on one line have no usable circle through them and would divide by nearly zero,
  // so the longer of the two sides from `a` becomes the diameter.
  if (std::fabs(flaeche) < 1e-12 * (uu + vv)) return uu > vv ? kreisUm(a, b) : kreisUm(a, c);
  // From a = (0, 0), b = (2, 0), c = (0, 2): flaeche is 8, uu and vv are 4, so weg is (1, 1), the
  // centre as seen from `a`.
  const PdfPunkt weg{(v.y * uu - u.y * vv) / flaeche, (u.x * vv - v.x * uu) / flaeche};
  return {a + weg, laenge(weg)};
}

// The smallest circle around all of them. Its centre turns with them, which that of their frame does not.
Kreis kleinsterKreis(std::vector<PdfPunkt> punkte) {
  // The fixed seed gives the same order, and so the same rounding, on each call with the same
  // list.
  std::shuffle(punkte.begin(), punkte.end(), std::minstd_rand(1));  // quick in any order but a sorted one
  Kreis k;
  // A point outside the circle around the earlier ones must lie on the edge of the new one. So
  // each inner loop goes over the earlier points again with one more point fixed on the edge:
  // first *a, then *a and *b, until three settle it.
  for (auto a = punkte.begin(); a != punkte.end(); ++a) {
    if (k.enthaelt(*a)) continue;
    k = {*a, 0};
    for (auto b = punkte.begin(); b != a; ++b) {
      if (k.enthaelt(*b)) continue;
      k = kreisUm(*a, *b);
      for (auto c = punkte.begin(); c != b; ++c)
        if (!k.enthaelt(*c)) k = kreisDurch(*a, *b, *c);
    }
  }
  return k;
}

// About which they turn: there and back again they lie where they were. Rows stay in their place by right angles.
PdfPunkt drehpunkt(const std::vector<AnmerkungPtr>& alle, double grad) {
  const Drehung drehung(grad);
  const std::vector<PdfPunkt> punkte = mitgedrehtePunkte(alle, drehung);
  // A frame turned by right angles is a frame again with the same centre. At 30 degrees it would
  // get other proportions and another centre, and turning back would miss the old place.
  return drehung.recht ? PdfRechteck::ausPunkten(punkte).mitte() : kleinsterKreis(punkte).mitte;
}

struct Bewegung {
  std::function<AnmerkungPtr(const Anmerkung&)> jede;  // about its own centre
  std::function<PdfPunkt(PdfPunkt)> ort;               // where that goes, seen from the centre of the whole
};

// Each is changed about its own centre, then it goes where that lies after the change of the whole. Pictures can do
// less than shapes, and what was drawn on one stays on the same place of it.
std::vector<AnmerkungPtr> alsEines(const std::vector<AnmerkungPtr>& alle, PdfPunkt mitte, const Bewegung& ganz,
                                   const Bewegung& mitBild) {
  // Anchors are looked up in `alle`, which stays unchanged, while `aus` is overwritten. So it
  // makes no difference whether a picture comes before or after what lies on it.
  const std::vector<AnmerkungPtr> bilder = bewegteBilder(alle);
  std::vector<AnmerkungPtr> aus = alle;
  for (AnmerkungPtr& a : aus) {
    if (!beweglich(*a)) continue;
    const AnmerkungPtr bild = bildUnter(*a, bilder);
    const Anmerkung& anker = bild ? *bild : *a;
    const bool gebunden = anker.art == AnmerkungsArt::bild;
    const PdfPunkt fest = ortVon(anker) - mitte, darauf = ortVon(*a) - ortVon(anker);
    // The anchor travels around the whole, and the place on it turns only as far as the picture
    // can. At 30 degrees a photo does not turn: with its centre at (10, 0) from the middle and a
    // finding 2 further right, both move by about (-1.34, -5). Without a picture `darauf` is zero,
    // and own turn plus move equal one turn about `mitte`.
    PdfPunkt um = ganz.ort(fest) - fest + mitBild.ort(darauf) - darauf;
    if (laenge(um) < 1e-9) um = {};  // what stays is the same object: there is nothing to undo
    a = (gebunden ? mitBild : ganz).jede(*a)->verschoben(um.x, um.y);
  }
  return aus;
}

// The same annotation on a page that was turned; `danach` is the page then.
AnmerkungPtr mitgedreht(const Anmerkung& a, const SeitenSicht& danach, int viertel) {
  const auto punkt = [&](PdfPunkt p) { return zurueckgedreht(p, danach.breite, danach.hoehe, viertel); };
  const AnmerkungPtr neu = a.kopie([&](AnmerkungsDaten& k) {
    for (PdfPunkt& p : k.punkte) p = punkt(p);
    if (k.popupLage) k.popupLage = punkt(*k.popupLage);
    // An offset has no place on the page, so page width and height go in as zero.
    versatzMitnehmen(k, [&](PdfPunkt p) { return zurueckgedreht(p, 0, 0, viertel); });
    k.drehung = (k.drehung + viertel) & 3;
  });
  if (a.art != AnmerkungsArt::notiz && a.art != AnmerkungsArt::anhang && a.art != AnmerkungsArt::ton) return neu;
  const PdfPunkt weg = punkt(a.umriss().mitte()) - neu->umriss().mitte();  // they hang from a corner that does not turn
  return neu->verschoben(weg.x, weg.y);
}

using Orte = std::unordered_map<const Anmerkung*, size_t>;
Orte orte(const std::vector<AnmerkungPtr>& liste) {
  Orte aus;
  // try_emplace keeps the first position if an annotation is listed twice.
  for (size_t i = 0; i < liste.size(); ++i) aus.try_emplace(liste[i].get(), i);
  return aus;
}

}  // namespace

bool lageAenderbar(const Anmerkung& a) {
  switch (a.art) {
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::ellipse:
    case AnmerkungsArt::wolke:
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::streckenzug:
      return true;
    default:
      return istMessung(a.art) && a.art != AnmerkungsArt::zaehlen;
  }
}

// Wider than lageAenderbar: texts and pictures turn too, but only by quarters.
bool drehbar(const Anmerkung& a) { return lageAenderbar(a) || istSchrift(a) || a.art == AnmerkungsArt::bild; }

bool beweglich(const Anmerkung& a) {
  constexpr double flach = 2;  // drawn where there is no text, as on scans
  const PdfRechteck r = a.rahmen();
  return !a.gesperrt && (!istMarkierung(a.art) || a.bereich || std::min(r.breite(), r.hoehe()) < flach);
}

AnmerkungPtr dupliziert(const Anmerkung& a, double versatz) {
  return neueAnmerkung([&] {
    // Down is negative because y points upwards. The name is cleared as well, so that the copy
    // does not carry that of the original.
    AnmerkungsDaten k = *a.verschoben(versatz, -versatz);
    k.antworten.clear();
    k.name.clear();
    unbeurteilt(k);
    k.gesperrt = k.markiert = false;
    return k;
  }());
}

AnmerkungPtr gedrehtUmGrad(const Anmerkung& a, double grad) {
  // Infinity and NaN have no remainder and would turn every point into NaN.
  if (!lageAenderbar(a) || a.punkte.empty() || !std::isfinite(grad)) return a.shared_from_this();
  const Drehung drehung(grad);
  if (drehung.cosinus == 1) return a.shared_from_this();
  // At right angles two opposite corners are enough to stay a rectangle: (0, 20) and (40, 0) turn
  // by 90 about (20, 10) into (30, 30) and (10, -10). At other angles the outline has to be
  // spelled out first.
  const std::vector<PdfPunkt> ecken = drehung.recht ? std::vector<PdfPunkt>() : konturPunkte(a);
  if (ecken.empty()) return umMitte(a, drehung);
  return umMitte(*a.kopie([&](AnmerkungsDaten& k) {  // a turned rectangle is one no more
    // Asks `a`, not `k`, for the kind, as the next line overwrites that of the copy. A cloud keeps
    // its puffed edge as a polygon through `wolkig`.
    if (a.art == AnmerkungsArt::wolke) k.wolkig = std::max(1, k.wolkig);
    k.art = AnmerkungsArt::vieleck;
    k.eckenradius = 0;
    k.punkte = ecken;
  }),
                 drehung);
}

AnmerkungPtr schriftGedreht(const Anmerkung& a, int viertel, int sicht) {
  if ((viertel & 3) == 0) return a.shared_from_this();
  const auto mitte = [](const Anmerkung& x) { return istLegende(x) ? x.kastenRechteck().mitte() : ortVon(x); };
  const auto bewegt = [](const Anmerkung& x, const auto& ort) {  // without the pointer of a callout
    return x.kopie([&](AnmerkungsDaten& k) {
      for (size_t i = 0; i < k.punkte.size(); ++i)
        if (!istLegende(x) || i == 0 || i == 3) k.punkte[i] = ort(k.punkte[i]);
    });
  };
  const PdfPunkt um = mitte(a);
  // Odd turns tip the points the same way whether they go left or right, since a frame about its
  // middle covers the same place either way.
  const AnmerkungPtr gekippt =
      viertel & 1 ? bewegt(a, [&](PdfPunkt p) { return um + nachLinks(p - um); }) : a.shared_from_this();
  // Only the parity counts, so the result is `sicht` or one quarter more. With sicht 0, drehung 0
  // becomes 1 for viertel 1 and for -1, stays 0 for 2, and drehung 1 goes back to 0.
  const AnmerkungPtr neu =
      gekippt->kopie([&](AnmerkungsDaten& k) { k.drehung = (sicht + ((k.drehung - sicht + viertel) & 1)) & 3; });
  const PdfPunkt weg = um - mitte(*neu);  // a box that has grown with its text did so in another direction
  return laenge(weg) < 1e-9 ? neu : bewegt(*neu, [&](PdfPunkt p) { return p + weg; });
}

AnmerkungPtr gespiegelt(const Anmerkung& a, bool waagrecht) {
  if (!lageAenderbar(a)) return a.shared_from_this();
  return umMitte(a,
                 [=](PdfPunkt p) {
                   return waagrecht ? PdfPunkt{-p.x, p.y} : PdfPunkt{p.x, -p.y};
                 })
      ->kopie([](AnmerkungsDaten& k) {  // what was on the left of a distance is on its right
        // The side of the leader line is measured from the direction of the distance, and
        // mirroring reverses that sense. versatzMitnehmen leaves out the label of a distance, so
        // its offset is flipped here.
        k.leitlinie = -k.leitlinie;
        if (k.beschriftungVersatz && k.art == AnmerkungsArt::messung) k.beschriftungVersatz->y *= -1;
      });
}

// 180 degrees let every frame count with all its corners, which suits mirroring as well.
PdfPunkt gemeinsameMitte(std::vector<AnmerkungPtr> alle) { return drehpunkt(alle, 180); }

std::vector<AnmerkungPtr> zusammenGedreht(const std::vector<AnmerkungPtr>& alle, double grad, int sicht) {
  if (!std::isfinite(grad)) return alle;
  // 50 degrees become 90 and 44 become 0, both for the picture and for the places on it; a
  // different rounding for one of them would let findings slide.
  const double ganze = 90 * std::round(std::remainder(grad, 360) / 90);
  return alsEines(alle, drehpunkt(alle, grad),
                  {[=](const Anmerkung& a) { return mitAnderenGedreht(a, grad, sicht); }, Drehung(grad)},
                  {[=](const Anmerkung& a) { return mitAnderenGedreht(a, ganze, sicht); }, Drehung(ganze)});
}

std::vector<AnmerkungPtr> zusammenGespiegelt(const std::vector<AnmerkungPtr>& alle, bool waagrecht) {
  const auto ort = [=](PdfPunkt p) { return waagrecht ? PdfPunkt{-p.x, p.y} : PdfPunkt{p.x, -p.y}; };
  const auto jede = [=](const Anmerkung& a) {
    if (istLegende(a)) return umSpitze(*alsFesteLegende(a), ort);
    return a.art == AnmerkungsArt::zaehlen ? umMitte(a, ort) : gespiegelt(a, waagrecht);
  };
  // A picture is not mirrored, only moved to its mirrored place. What lies on it moves along by
  // the same amount and keeps its look.
  return alsEines(alle, gemeinsameMitte(alle), {jede, ort},
                  {[](const Anmerkung& a) { return a.shared_from_this(); }, [](PdfPunkt p) { return p; }});
}

std::vector<AnmerkungPtr> zusammenSkaliert(const std::vector<AnmerkungPtr>& alle, double faktor) {
  const auto neu = [&](const AnmerkungPtr& a) -> AnmerkungPtr {
    if (a->gesperrt) return a;
    // Comes before the scaling of stamps, so one that lies on a picture grows once, with the
    // picture, and not a second time about its own centre.
    const auto darunter = std::ranges::find_if(alle, [&](const AnmerkungPtr& b) { return liegtAufBild(*a, *b); });
    if (darunter != alle.end()) {
      const Anmerkung& b = **darunter;
      return b.gesperrt ? a : mitgewachsen(*a, b, *skaliert(b, faktor));
    }
    using enum AnmerkungsArt;
    return a->art == bild || a->art == stempel || a->art == unterschrift ? skaliert(*a, faktor) : a;
  };
  std::vector<AnmerkungPtr> aus;
  for (const AnmerkungPtr& a : alle) aus.push_back(neu(a));
  return aus;
}

PdfRechteck lageVon(const Anmerkung& a) {
  const bool kasten = a.art == AnmerkungsArt::textkasten || a.art == AnmerkungsArt::legende;
  return kasten && !a.punkte.empty() ? a.kastenRechteck() : a.rahmen();
}

AnmerkungPtr inRechteck(const Anmerkung& a, const PdfRechteck& neu) {
  const PdfRechteck alt = lageVon(a);
  if (a.art == AnmerkungsArt::textkasten || a.hatPfeilspitze()) {  // the box; what it points at stays
    const auto ecken = neu.ecken();
    const AnmerkungPtr fest = alsFesteLegende(a);
    // A box without a pointer needs just two corners. Otherwise the tip is handed through
    // unchanged and the bend is set anew for the new box.
    if (!fest->legendeFest()) return a.mitPunkten({ecken[0], ecken[1]});
    return mitStandardKnick(*fest->mitPunkten({ecken[0], fest->punkte[1], fest->punkte[2], ecken[1]}));
  }
  if (a.punkte.size() < 2) return a.verschoben(neu.links - alt.links, neu.oben - alt.oben);
  const double fx = alt.breite() > 0 ? neu.breite() / alt.breite() : 1;  // a level line has no height to change
  const double fy = alt.hoehe() > 0 ? neu.hoehe() / alt.hoehe() : 1;
  std::vector<PdfPunkt> punkte = a.punkte;
  // Each point keeps its share of the frame: x = 5 in a frame from 0 to 10 lands at 110 in one
  // from 100 to 120. Without width or height the factor is 1, which avoids dividing by zero.
  for (PdfPunkt& p : punkte) p = {neu.links + (p.x - alt.links) * fx, neu.unten + (p.y - alt.unten) * fy};
  return a.mitPunkten(std::move(punkte));
}

std::vector<AnmerkungPtr> umstapeln(std::vector<AnmerkungPtr> liste, const std::vector<AnmerkungPtr>& gewaehlt,
                                    Stapel wohin) {
  const auto dabei = [&](const AnmerkungPtr& a) {
    return std::find(gewaehlt.begin(), gewaehlt.end(), a) != gewaehlt.end();
  };
  const auto eineStufe = [&](auto von, auto bis) {  // towards `von`; those that touch move as one
    // After a swap the unchosen one sits at `von` and becomes the next `vorher`, so a block climbs
    // past it whole: A, B, C with A and B chosen gives C, A, B. The first test of `von` covers the
    // empty list. Chosen ones already at the end stay.
    for (auto vorher = von; von != bis && ++von != bis; vorher = von)
      if (dabei(*von) && !dabei(*vorher)) std::iter_swap(von, vorher);
  };
  const auto zuerst = [&](bool gewaehlte) {
    std::vector<AnmerkungPtr> aus;
    // Two passes, so both groups keep their own order.
    for (const bool diese : {gewaehlte, !gewaehlte})
      for (const AnmerkungPtr& a : liste)
        if (dabei(a) == diese) aus.push_back(a);
    return aus;
  };
  switch (wohin) {
    case Stapel::vordergrund:
      return zuerst(false);
    case Stapel::hintergrund:
      return zuerst(true);
    case Stapel::nachVorn:
      eineStufe(liste.rbegin(), liste.rend());
      break;
    case Stapel::nachHinten:
      eineStufe(liste.begin(), liste.end());
      break;
  }
  return liste;
}

std::vector<AnmerkungPtr> nachfolger(const std::vector<AnmerkungPtr>& alle, const std::vector<AnmerkungPtr>& vorher,
                                     const std::vector<AnmerkungPtr>& nachher) {
  const Orte frueher = orte(vorher), jetzt = orte(nachher);
  std::vector<AnmerkungPtr> aus;
  for (const AnmerkungPtr& a : alle) {
    const auto ort = frueher.find(a.get());
    if (jetzt.contains(a.get())) {
      // Those that still exist stand for themselves. Positions are compared only while both lists
      // are equally long, since otherwise an index no longer means the same thing.
      aus.push_back(a);
    } else if (ort != frueher.end() && vorher.size() == nachher.size()) {
      const AnmerkungPtr& neu = nachher[ort->second];
      // Turned shapes are polygons, until that is taken back.
      const bool gleiche = neu->art == a->art || (!konturPunkte(*a).empty() && !konturPunkte(*neu).empty());
      // Something that was already in the earlier list has merely moved here and is no successor.
      // What has none is dropped from the result.
      if (gleiche && !frueher.contains(neu.get())) aus.push_back(neu);
    }
  }
  return aus;
}

AnmerkungPtr ohneAntworten(const AnmerkungPtr& a) {
  return a->kopie([](AnmerkungsDaten& k) {
    k.antworten.clear();
    k.name.clear();
    k.markiert = false;
    unbeurteilt(k);
  });
}

std::vector<AnmerkungPtr> ohneAntworten(std::vector<AnmerkungPtr> alle) {
  for (AnmerkungPtr& a : alle) a = ohneAntworten(a);
  return alle;
}

AnmerkungPtr mitWertAufSeite(const AnmerkungPtr& a, const SeitenSicht& sicht) {
  if (!istMessung(a->art) || a->punkte.empty() || a->messText().empty()) return a;
  const PdfPunkt weg = sicht.wegAufSeite(a->messLage().rechteck().erweitert(2));
  const double weite = laenge(weg);
  if (weite == 0) return a;
  const double deutlich = std::max(a->messSchriftgroesse(), 0.3 * a->messTextBreite());  // a small step snaps back
  // With a text 60 wide and 10 high `deutlich` is 18, so a way of 3 is stretched by 6, while one
  // of 40 stays as it is.
  const double f = std::max(1.0, deutlich / weite);
  return beschriftungVerschoben(*a, weg.x * f, weg.y * f);
}

PdfRechteck umrissVon(const std::vector<AnmerkungPtr>& alle) {
  PdfRechteck aus = PdfRechteck::ausPunkten({});
  for (const AnmerkungPtr& a : alle) aus = aus.vereint(a->umriss());
  return aus;
}

PdfRechteck platzVon(const std::vector<AnmerkungPtr>& alle) {
  PdfRechteck aus = PdfRechteck::ausPunkten({});
  for (const AnmerkungPtr& a : alle) {
    const bool kasten = a->art == AnmerkungsArt::textkasten || a->art == AnmerkungsArt::legende;
    // The pointer of a callout counts with its box. A single point has no extent, so its drawn
    // outline stands in for it.
    aus = aus.vereint(kasten                 ? a->kastenRechteck().vereint(a->punkte)
                      : a->punkte.size() > 1 ? a->rahmen()
                                             : a->umriss());
  }
  return aus;
}

std::vector<AnmerkungPtr> sammelAnpassen(const std::vector<AnmerkungPtr>& vorlage, const SeitenSicht& ziel,
                                         const SeitenSicht& quelle) {
  std::vector<AnmerkungPtr> liste = vorlage;
  if (const int viertel = (ziel.drehung - quelle.drehung) & 3) {
    // First the sheet is turned in thought: a source of 600 by 800 and one quarter becomes 800 by
    // 600. The second call then finds no difference in rotation and only moves.
    SeitenSicht gedreht{ziel.drehung, quelle.breite, quelle.hoehe};
    if (viertel & 1) std::swap(gedreht.breite, gedreht.hoehe);
    for (AnmerkungPtr& a : liste) a = mitgedreht(*a, gedreht, viertel);
    return sammelAnpassen(liste, ziel, gedreht);
  }
  const PdfRechteck hier = platzVon(liste), dort = gleicherPlatz(hier, quelle, ziel);
  // One shift for the whole list keeps the distances between them. neueAnmerkung makes them
  // annotations of their own, even when the shift is zero.
  for (AnmerkungPtr& a : liste) a = neueAnmerkung(*a->verschoben(dort.links - hier.links, dort.unten - hier.unten));
  return liste;
}

}  // namespace ostrel

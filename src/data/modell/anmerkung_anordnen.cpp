/*
 * Copies annotations and turns them about the centre of their frame, leaving the original
 * unchanged. A turn by degrees first looks for a multiple of 90 and hands it to the turn by
 * quarters, which keeps the kind of shape. Other angles rewrite shapes that are defined by a frame
 * as polygons before their points are turned. Where a turn does not apply, the same object is
 * returned.
 */
#include "data/modell/anmerkung_anordnen.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace ostrel {
namespace {

constexpr double GENAU = 1e-6;  // degrees

std::vector<PdfPunkt> gedreht(std::vector<PdfPunkt> punkte, PdfPunkt mitte, double cosinus, double sinus) {
  for (PdfPunkt& p : punkte) {
    const PdfPunkt d = p - mitte;
    // Clockwise with y pointing up: for a quarter turn, {10, 0} from the centre becomes {0, -10}.
    p = mitte + PdfPunkt{d.x * cosinus + d.y * sinus, d.y * cosinus - d.x * sinus};
  }
  return punkte;
}

// Turned by an angle, a rectangle is one no more.
void alsVieleck(AnmerkungsDaten& k, std::vector<PdfPunkt> kontur) {
  // A cloud takes its plain corners as outline, and wolkig of at least 1 keeps the polygon cloudy.
  if (k.art == AnmerkungsArt::wolke) {
    const PdfRechteck r = PdfRechteck::ausPunkten(k.punkte);
    kontur = {{r.links, r.oben}, {r.rechts, r.oben}, {r.rechts, r.unten}, {r.links, r.unten}};
    k.wolkig = std::max(1, k.wolkig);
  }
  k.art = AnmerkungsArt::vieleck;
  k.eckenradius = 0;
  k.punkte = std::move(kontur);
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

AnmerkungPtr dupliziert(const Anmerkung& a, double versatz) {
  return neueAnmerkung([&] {
    AnmerkungsDaten k = *a.verschoben(versatz, -versatz);
    k.antworten.clear();
    k.status = KommentarStatus::keiner;
    k.gesperrt = k.markiert = false;
    return k;
  }());
}

AnmerkungPtr gedreht(const Anmerkung& a, int viertel) {
  // Brings negative and large counts into 0 to 3: -1 becomes 3, 5 becomes 1.
  const int v = ((viertel % 4) + 4) % 4;
  if (v == 0 || !lageAenderbar(a)) return a.shared_from_this();
  constexpr double cosinus[] = {1, 0, -1, 0}, sinus[] = {0, 1, 0, -1};
  return a.mitPunkten(gedreht(a.punkte, a.rahmen().mitte(), cosinus[v], sinus[v]));
}

AnmerkungPtr gedrehtUmGrad(const Anmerkung& a, double grad) {
  if (!lageAenderbar(a) || a.punkte.empty() || !std::isfinite(grad)) return a.shared_from_this();
  const double viertel = std::remainder(grad, 360) / 90;
  // The deviation is compared in degrees. 450 is reduced to 90, one quarter, and so a rectangle
  // stays a rectangle.
  if (std::fabs(viertel - std::round(viertel)) * 90 < GENAU) return gedreht(a, static_cast<int>(std::lround(viertel)));
  const double winkel = viertel * std::numbers::pi / 2, cosinus = std::cos(winkel), sinus = std::sin(winkel);
  const PdfPunkt mitte = a.rahmen().mitte();
  return a.kopie([&](AnmerkungsDaten& k) {
    if (a.art == AnmerkungsArt::rechteck || a.art == AnmerkungsArt::ellipse || a.art == AnmerkungsArt::wolke)
      alsVieleck(k, a.flaechenKontur());
    k.punkte = gedreht(k.punkte, mitte, cosinus, sinus);
  });
}

}  // namespace ostrel

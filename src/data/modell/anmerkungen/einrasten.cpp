/*
 * Finds the place to which the pointer snaps, and constrains angles and frames while drawing.
 * fangGeometrie() first turns annotations and page lines into points and segments on the screen;
 * fangen() then searches these for each pointer position. Objects come first, and guide lines and
 * the grid are tried only when no object is in reach. Candidates pass through Bester, whose reach
 * shrinks with each hit, so the order in which kinds are offered settles ties.
 */
#include "data/modell/anmerkungen/einrasten.h"

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/treffer.h"
#include "l10n/sprache.h"

namespace ostrel {

const std::array<MitgliedTexte, 3>& texte(FangSchwelle) {
  static constexpr std::array<MitgliedTexte, 3> tafel{{
      {"niedrig", "", trSpaeter("Niedrig")},
      {"mittel", "", trSpaeter("Mittel")},
      {"hoch", "", trSpaeter("Hoch")},
  }};
  return tafel;
}

namespace {

constexpr double WINKEL_SCHRITT = M_PI / 12;
// Intersections are looked for in pairs: beyond this many lines around the pointer, only the nearest take part.
constexpr size_t PAARWEISE = 300;

// Collects the geometry of one page.
struct Sammler {
  // Held by reference, so the function must outlive the collector.
  const std::function<PdfPunkt(PdfPunkt)>& aufSchirm;
  FangGeometrie aus{};

  void strecke(PdfPunkt a, PdfPunkt b) {
    // Repeated points give no segment and no middle, though zug() still lists both as endpoints.
    if (a == b) return;
    aus.strecken.emplace_back(a, b);
    aus.mitten.push_back((a + b) * 0.5);
  }
  void zug(const std::vector<PdfPunkt>& punkte, bool geschlossen) {
    // Endpoints of earlier shapes are already in the list, so the run starts at this index;
    // without it, a segment would join two separate shapes.
    const size_t erster = aus.endpunkte.size();
    for (const PdfPunkt p : punkte) aus.endpunkte.push_back(aufSchirm(p));
    for (size_t i = erster + 1; i < aus.endpunkte.size(); ++i) strecke(aus.endpunkte[i - 1], aus.endpunkte[i]);
    if (geschlossen && !punkte.empty()) strecke(aus.endpunkte.back(), aus.endpunkte[erster]);
  }
  void rechteck(const PdfRechteck& r) {
    // The corners are converted one by one, so the frame also comes out right on a turned page.
    zug({{r.links, r.oben}, {r.rechts, r.oben}, {r.rechts, r.unten}, {r.links, r.unten}}, true);
    aus.zentren.push_back(aufSchirm(r.mitte()));
  }
  void ellipse(const Anmerkung& a) {
    const PdfRechteck r = a.rahmen();
    const PdfPunkt m = r.mitte();
    aus.zentren.push_back(aufSchirm(m));
    for (const PdfPunkt p : {PdfPunkt{r.links, m.y}, {r.rechts, m.y}, {m.x, r.oben}, {m.x, r.unten}})
      aus.endpunkte.push_back(aufSchirm(p));
    // The outline goes in as segments only. Its corners and middles are products of the
    // approximation, and the pointer should not snap to them as if they were points of the
    // ellipse.
    const std::vector<PdfPunkt> ring = a.flaechenKontur();
    for (size_t i = 0; i < ring.size(); ++i)
      aus.strecken.emplace_back(aufSchirm(ring[i]), aufSchirm(ring[(i + 1) % ring.size()]));
  }
  void anmerkung(const Anmerkung& a) {
    switch (a.art) {
      case AnmerkungsArt::linie:
      case AnmerkungsArt::pfeil:
      case AnmerkungsArt::messung:
        if (a.punkte.size() > 1) zug({a.punkte[0], a.punkte[1]}, false);
        break;
      case AnmerkungsArt::polylinie:
      case AnmerkungsArt::winkel:
      case AnmerkungsArt::streckenzug:
        zug(a.punkte, false);
        break;
      case AnmerkungsArt::flaeche:
      case AnmerkungsArt::umfang:
      case AnmerkungsArt::vieleck:
        // Below three points there is no area yet: the run stays open and has no centre.
        zug(a.punkte, a.punkte.size() > 2);
        if (a.punkte.size() > 2) aus.zentren.push_back(aufSchirm(a.rahmen().mitte()));
        break;
      case AnmerkungsArt::ellipse:
        ellipse(a);
        break;
      case AnmerkungsArt::textkasten:
      case AnmerkungsArt::legende:
        rechteck(a.kastenRechteck());
        // The second point can be snapped to, but no segment leads there.
        if (a.art == AnmerkungsArt::legende && a.punkte.size() > 1) aus.endpunkte.push_back(aufSchirm(a.punkte[1]));
        break;
      case AnmerkungsArt::rechteck:
      case AnmerkungsArt::wolke:
      case AnmerkungsArt::link:
      case AnmerkungsArt::bild:
      case AnmerkungsArt::stempel:
      case AnmerkungsArt::unterschrift:
        rechteck(a.rahmen());
        break;
      default:
        break;
    }
  }
};

// The nearest point found so far; of equally near ones the later wins.
struct Bester {
  PdfPunkt ort;
  double weite;
  std::optional<Fang> fang{};

  void bieten(FangArt art, PdfPunkt p) {
    const double d = abstand(ort, p);
    // Written as a negation so that a distance that is not a number is turned away too.
    if (!(d <= weite)) return;
    weite = d;
    fang = Fang{art, p};
  }
  void bieten(FangArt art, const std::vector<PdfPunkt>& punkte) {
    for (const PdfPunkt p : punkte) bieten(art, p);
  }
};

struct Nahe {
  // Points into the list of the geometry, which must not change during the search.
  const Strecke* strecke;
  PdfPunkt punkt;  // on it, nearest to the pointer
  double weite;
};

std::vector<Nahe> naheStrecken(PdfPunkt ort, const std::vector<Strecke>& strecken, double schwelle) {
  std::vector<Nahe> aus;
  for (const Strecke& s : strecken) {
    const PdfPunkt p = naechsterAufStrecke(ort, s.first, s.second);
    const double d = abstand(ort, p);
    if (d <= schwelle) aus.push_back({&s, p, d});
  }
  return aus;
}

std::optional<PdfPunkt> schnittpunkt(const Strecke& a, const Strecke& b) {
  const auto kreuz = [](PdfPunkt p, PdfPunkt q) { return p.x * q.y - p.y * q.x; };
  // Solves a.first + t * r = b.first + u * q with cross products. For (0, 100)-(200, 100) and
  // (100, 0)-(100, 180) the denominator is 200 * 180 = 36000 and t = 18000 / 36000 = 0.5, which
  // gives (100, 100).
  const PdfPunkt r = a.second - a.first, q = b.second - b.first, d = b.first - a.first;
  const double nenner = kreuz(r, q);
  // Parallel segments have no single crossing, even when they lie on each other.
  if (std::fabs(nenner) < 1e-9) return {};
  const double t = kreuz(d, q) / nenner, u = kreuz(d, r) / nenner;
  // Outside 0 to 1, only the extended lines would meet.
  if (!(t >= 0 && t <= 1 && u >= 0 && u <= 1)) return {};
  return a.first + t * r;
}

void schnittpunkteBieten(Bester& bester, std::vector<Nahe> nahe, const std::vector<PdfPunkt>& endpunkte) {
  // 10,000 lines would make some 50 million pairs, 300 make 44,850.
  if (nahe.size() > PAARWEISE) {
    std::nth_element(nahe.begin(), nahe.begin() + PAARWEISE, nahe.end(),
                     [](const Nahe& a, const Nahe& b) { return a.weite < b.weite; });
    nahe.resize(PAARWEISE);
    // nth_element leaves the rest in no particular order. Sorting by address restores that of the
    // geometry, so that ties are settled as they would be without the cut.
    std::sort(nahe.begin(), nahe.end(), [](const Nahe& a, const Nahe& b) { return a.strecke < b.strecke; });
  }
  for (size_t i = 0; i < nahe.size(); ++i) {
    for (size_t j = i + 1; j < nahe.size(); ++j) {
      const std::optional<PdfPunkt> p = schnittpunkt(*nahe[i].strecke, *nahe[j].strecke);
      // The same test as in bieten(), made early because the search through all endpoints below is
      // the costly part.
      if (!p || !(abstand(bester.ort, *p) <= bester.weite)) continue;
      const bool amEnde =
          std::any_of(endpunkte.begin(), endpunkte.end(), [&](PdfPunkt e) { return abstand(e, *p) < 0.5; });
      // Where segments meet at a corner, the place stays an endpoint; otherwise the crossing,
      // offered later, would win the tie.
      if (!amEnde) bester.bieten(FangArt::schnittpunkt, *p);
    }
  }
}

std::optional<Fang> objektFang(PdfPunkt ort, const FangGeometrie& g, const FangOptionen& o, double schwelle) {
  Bester bester{ort, schwelle};
  if (o.endpunkt) bester.bieten(FangArt::endpunkt, g.endpunkte);
  const std::vector<Nahe> nahe = naheStrecken(ort, g.strecken, schwelle);
  if (o.schnittpunkt) schnittpunkteBieten(bester, nahe, g.endpunkte);
  if (o.mittelpunkt) bester.bieten(FangArt::mittelpunkt, g.mitten);
  if (o.zentriert) bester.bieten(FangArt::zentriert, g.zentren);
  // An edge counts only when no point is in reach. It would otherwise nearly always win: from (97,
  // 97) the lines through (100, 100) are 3 away, their crossing 4.2.
  if (bester.fang || !o.kante || nahe.empty()) return bester.fang;
  const auto kante =
      std::min_element(nahe.begin(), nahe.end(), [](const Nahe& a, const Nahe& b) { return a.weite < b.weite; });
  return Fang{FangArt::kante, kante->punkt};
}

std::optional<double> naechsteLinie(double wert, const std::vector<double>& linien, double schwelle) {
  std::optional<double> beste;
  for (const double l : linien) {
    if (std::fabs(l - wert) > schwelle) continue;
    // Of equally near lines the later wins, as with points.
    if (!beste || std::fabs(l - wert) <= std::fabs(*beste - wert)) beste = l;
  }
  return beste;
}

}  // namespace

FangGeometrie fangGeometrie(const std::vector<AnmerkungPtr>& anmerkungen,
                            const std::function<PdfPunkt(PdfPunkt)>& aufSchirm, const std::vector<Strecke>& linien) {
  Sammler sammler{aufSchirm};
  for (const AnmerkungPtr& a : anmerkungen)
    if (!a->punkte.empty()) sammler.anmerkung(*a);
  // Page lines go in as open runs, so their ends and middles can be snapped to as well.
  for (const Strecke& s : linien) sammler.zug({s.first, s.second}, false);
  // A member is not moved by a plain return, so the lists would be copied without std::move.
  return std::move(sammler.aus);
}

std::optional<Fang> fangen(PdfPunkt ort, const FangGeometrie* geometrie, const FangOptionen& optionen,
                           std::optional<double> gitter, const std::vector<double>& senkrechte,
                           const std::vector<double>& waagerechte) {
  if (!optionen.an) return {};
  const double schwelle = pixel(optionen.schwelle);
  if (optionen.objekte && geometrie)
    if (const std::optional<Fang> fang = objektFang(ort, *geometrie, optionen, schwelle)) return fang;

  std::optional<double> x, y;
  // In a finer grid every place would be within reach of a line. With a threshold of 8 the spacing
  // must exceed 16; at 10, the farthest place is only 5 away.
  if (optionen.gitter && gitter && *gitter > 2 * schwelle) {
    const double nx = *gitter * std::round(ort.x / *gitter), ny = *gitter * std::round(ort.y / *gitter);
    const bool amX = std::fabs(nx - ort.x) <= schwelle, amY = std::fabs(ny - ort.y) <= schwelle;
    // With nurGitterSchnitt an axis snaps only if the other one does too.
    if (amX && (amY || !optionen.nurGitterSchnitt)) x = nx;
    if (amY && (amX || !optionen.nurGitterSchnitt)) y = ny;
  }
  FangArt art = FangArt::gitter;
  if (optionen.hilfslinien) {
    const std::optional<double> gx = naechsteLinie(ort.x, senkrechte, schwelle);
    const std::optional<double> gy = naechsteLinie(ort.y, waagerechte, schwelle);
    // A guide line replaces the grid on its own axis only. The other axis may stay on the grid,
    // and the result still counts as a guide line.
    if (gx) x = gx;
    if (gy) y = gy;
    if (gx || gy) art = FangArt::hilfslinie;
  }
  if (!x && !y) return {};
  // An axis that caught nothing keeps the place of the pointer.
  return Fang{art, {x.value_or(ort.x), y.value_or(ort.y)}};
}

std::vector<Strecke> linienNahe(const std::vector<Strecke>& linien, PdfPunkt p, double rand) {
  std::vector<Strecke> aus;
  std::copy_if(linien.begin(), linien.end(), std::back_inserter(aus), [&](const Strecke& s) {
    // Compares with the box around the line, not the line itself: a long slanted one may pass
    // although it runs far from the point.
    return PdfRechteck::ausPunkten(s.first, s.second).erweitert(rand).enthaelt(p);
  });
  return aus;
}

PdfPunkt winkelEingerastet(PdfPunkt anker, PdfPunkt p) {
  const PdfPunkt v = p - anker;
  const double l = laenge(v);
  // On the anchor there is no direction to round.
  if (l == 0) return p;
  const double winkel = WINKEL_SCHRITT * std::round(std::atan2(v.y, v.x) / WINKEL_SCHRITT);
  // The cosine of 90 degrees comes out as a tiny remainder, not 0, which would leave upright lines
  // slightly askew.
  const auto sauber = [](double d) { return std::fabs(d) < 1e-12 ? 0 : d; };
  return anker + PdfPunkt{sauber(std::cos(winkel) * l), sauber(std::sin(winkel) * l)};
}

std::vector<PdfPunkt> rahmenAufgezogen(PdfPunkt start, PdfPunkt p, bool quadrat, bool ausMitte) {
  PdfPunkt d = p - start;
  if (quadrat) {
    const double seite = std::max(std::fabs(d.x), std::fabs(d.y));
    // The longer side counts for both, each in its own direction: (30, -10) becomes (30, -30).
    d = {d.x < 0 ? -seite : seite, d.y < 0 ? -seite : seite};
  }
  // From the middle, the start is the centre and the first corner lies opposite the pointer.
  return {ausMitte ? start - d : start, start + d};
}

}  // namespace ostrel

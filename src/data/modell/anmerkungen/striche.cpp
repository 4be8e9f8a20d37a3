/*
 * Erases parts of freehand strokes and smooths new ones. entlangRadieren moves a circle along the
 * eraser's way and passes what is left of a stroke from place to place; anmerkungRadieren turns
 * the pieces that strichRadieren cuts into annotations. Throughout, an empty optional means
 * untouched, while an empty list means wholly erased. Smoothing is a chain of steps from one point
 * list to the next.
 */
#include "data/modell/anmerkungen/striche.h"

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/treffer.h"
#include "data/modell/anmerkungen/urteile.h"
#include "l10n/sprache.h"

namespace ostrel {

const std::array<MitgliedTexte, 3>& texte(Glaettung) {
  static constexpr std::array<MitgliedTexte, 3> tafel{{
      {"aus", "", trSpaeter("Aus")},
      {"normal", "", trSpaeter("Normal")},
      {"stark", "", trSpaeter("Stark")},
  }};
  return tafel;
}

double zugLaenge(const Linienzug& punkte) {
  double summe = 0;
  for (size_t i = 1; i < punkte.size(); ++i) summe += abstand(punkte[i - 1], punkte[i]);
  return summe;
}

namespace {

constexpr double KLEINSTES_STUECK = 0.5;
constexpr int MEISTE_PROBEN = 10'000;

// The part of the segment inside the circle, as fractions of its length.
std::optional<std::pair<double, double>> ausschnitt(PdfPunkt a, PdfPunkt b, PdfPunkt mitte, double radius) {
  // Solves g * t * t + l * t + h = 0 for where the segment crosses the circle. From (0, 0) to
  // (100, 0) with radius 5 around (50, 0), g is 10000, l is -10000 and h is 2475, which gives 0.45
  // and 0.55.
  const PdfPunkt d = b - a, v = a - mitte;
  const double g = skalar(d, d), h = skalar(v, v) - radius * radius;
  // A segment of almost no length would mean dividing by nearly zero; it counts as wholly inside
  // or not at all.
  if (g < 1e-12) return h < 0 ? std::optional(std::pair{0.0, 1.0}) : std::nullopt;
  const double l = 2 * skalar(v, d);
  const double wurzel = l * l - 4 * g * h;
  if (wurzel <= 0) return {};
  const double von = std::max(0.0, (-l - std::sqrt(wurzel)) / (2 * g));
  const double bis = std::min(1.0, (-l + std::sqrt(wurzel)) / (2 * g));
  // Crossings beyond the ends of the segment leave von no smaller than bis once both are clamped:
  // 1.2 and 1.4 become 1.2 and 1.
  return von < bis ? std::optional(std::pair{von, bis}) : std::nullopt;
}

double reichweite(const Anmerkung& a, double durchmesser) { return durchmesser / 2 + a.breite / 2; }

// Drops every point that lies within the tolerance of the line through its neighbours that stay.
Linienzug vereinfacht(const Linienzug& punkte, double toleranz) {
  std::vector<bool> bleibt(punkte.size());
  bleibt.front() = bleibt.back() = true;
  // Ranges still to be split at their farthest point, kept in a list instead of recursion. The
  // stroke must not be empty.
  std::vector<std::pair<size_t, size_t>> offen{{0, punkte.size() - 1}};
  while (!offen.empty()) {
    const auto [a, b] = offen.back();
    offen.pop_back();
    double weiteste = toleranz;
    size_t k = a;
    for (size_t i = a + 1; i < b; ++i) {
      const double d = abstandZuStrecke(punkte[i], punkte[a], punkte[b]);
      if (d <= weiteste) continue;
      weiteste = d;
      k = i;
    }
    if (k == a) continue;
    bleibt[k] = true;
    offen.emplace_back(a, k);
    offen.emplace_back(k, b);
  }
  Linienzug aus;
  for (size_t i = 0; i < punkte.size(); ++i)
    if (bleibt[i]) aus.push_back(punkte[i]);
  return aus;
}

// Takes the trembling out: each point goes towards its neighbours, but never further than `weite` from where it was.
Linienzug beruhigt(const Linienzug& punkte, double weite, int runden) {
  Linienzug aus = punkte;
  for (int runde = 0; runde < runden; ++runde) {
    // The left neighbour as it was before this round, since aus is overwritten while it is read.
    PdfPunkt vorher = aus.front();
    for (size_t i = 1; i + 1 < aus.size(); ++i) {
      // Measured from the original point, not from the last round, so that the rounds cannot add
      // up to more than `weite`. The two ends never move.
      const PdfPunkt weg = 0.25 * vorher + 0.5 * aus[i] + 0.25 * aus[i + 1] - punkte[i];
      vorher = aus[i];
      aus[i] = punkte[i] + weg * std::min(1.0, weite / std::max(laenge(weg), 1e-9));
    }
  }
  return aus;
}

// Rounds slight bends. Sharp turns are meant: a Z is no 2.
Linienzug gerundet(const Linienzug& punkte) {
  constexpr double spitz = 0.6, hoechstens = 1.5;  // cosine of the turn; points cut off at a bend
  Linienzug aus{punkte.front()};
  for (size_t i = 1; i + 1 < punkte.size(); ++i) {
    const PdfPunkt p = punkte[i], hin = p - punkte[i - 1], weg = punkte[i + 1] - p;
    const double a = laenge(hin), b = laenge(weg);
    // Turns of more than about 53 degrees keep their corner, as do points that coincide with a
    // neighbour, where a or b would divide by zero.
    if (a <= 0 || b <= 0 || skalar(hin, weg) < spitz * a * b) {
      aus.push_back(p);
    } else {
      // Cutting at most a quarter off each end keeps the cuts of two neighbouring bends apart: 4
      // points lose 1, 20 points lose 1.5.
      aus.push_back(p - hin * (std::min(a / 4, hoechstens) / a));
      aus.push_back(p + weg * (std::min(b / 4, hoechstens) / b));
    }
  }
  aus.push_back(punkte.back());
  return aus;
}

// No paper shows more.
Linienzug aufHundertstel(Linienzug punkte) {
  for (PdfPunkt& p : punkte) p = {std::round(p.x * 100) / 100, std::round(p.y * 100) / 100};
  return punkte;
}

std::optional<std::vector<AnmerkungPtr>> anmerkungRadieren(const AnmerkungPtr& a, PdfPunkt mitte, double durchmesser) {
  if (!radierbar(*a)) return {};
  auto stuecke = strichRadieren(a->punkte, mitte, reichweite(*a, durchmesser));
  if (!stuecke) return {};
  std::vector<AnmerkungPtr> aus;
  for (Linienzug& stueck : *stuecke) {
    aus.push_back(a->kopie([&](AnmerkungsDaten& k) {
      k.punkte = std::move(stueck);
      // The copy is finished before push_back adds it, so aus is empty only for the first piece.
      if (aus.empty()) return;  // what was said stays with the first piece
      k.antworten.clear();
      k.name.clear();
      k.text.clear();
      unbeurteilt(k);
    }));
  }
  return aus;
}

}  // namespace

bool radierbar(const Anmerkung& a) { return istFreihand(a.art) && !a.gesperrt; }

std::optional<std::vector<Linienzug>> strichRadieren(const Linienzug& punkte, PdfPunkt mitte, double radius) {
  if (punkte.empty()) return {};
  const bool anfangGetroffen = abstand(punkte[0], mitte) < radius;
  if (punkte.size() == 1) return anfangGetroffen ? std::optional(std::vector<Linienzug>()) : std::nullopt;

  std::vector<Linienzug> stuecke;
  Linienzug stueck;
  bool geschnitten = false;
  const auto beenden = [&] {
    // Drops lone points and crumbs. The clear below is needed in both cases, also after the move.
    if (stueck.size() > 1 && zugLaenge(stueck) >= KLEINSTES_STUECK) stuecke.push_back(std::move(stueck));
    stueck.clear();
  };
  if (!anfangGetroffen) stueck.push_back(punkte[0]);
  for (size_t i = 1; i < punkte.size(); ++i) {
    const PdfPunkt a = punkte[i - 1], b = punkte[i];
    const auto schnitt = ausschnitt(a, b, mitte, radius);
    // The last segment ended within the circle. If this one does not begin inside it, a lies on
    // the edge and starts the next piece.
    if (stueck.empty() && (!schnitt || schnitt->first > 0)) stueck.push_back(a);
    if (!schnitt) {
      stueck.push_back(b);
      continue;
    }
    if (schnitt->first > 0) stueck.push_back(a + schnitt->first * (b - a));
    beenden();
    geschnitten = true;
    if (schnitt->second < 1) stueck = {a + schnitt->second * (b - a), b};
  }
  beenden();
  return geschnitten ? std::optional(std::move(stuecke)) : std::nullopt;
}

Radiert entlangRadieren(const std::vector<AnmerkungPtr>& anmerkungen, PdfPunkt von, PdfPunkt bis, double durchmesser) {
  const double schritt = std::max(0.5, durchmesser / 4);
  // At least one step, so that i / n holds when the eraser stands still. A way of 200 with
  // diameter 10 gives steps of 2.5 and n = 80; the upper limit makes the steps of very long ways
  // wider.
  const int n = int(std::clamp(std::ceil(abstand(von, bis) / schritt), 1.0, double(MEISTE_PROBEN)));
  const PdfRechteck weg = PdfRechteck::ausPunkten(von, bis);
  Radiert aus;
  for (const AnmerkungPtr& a : anmerkungen) {
    if (!radierbar(*a) || !weg.erweitert(reichweite(*a, durchmesser)).schneidet(a->rahmen())) continue;
    std::vector<AnmerkungPtr> stuecke{a};
    bool geaendert = false;
    for (int i = 0; i <= n && !stuecke.empty(); ++i) {
      const PdfPunkt ort = von + (bis - von) * (double(i) / n);
      std::vector<AnmerkungPtr> neu;
      for (const AnmerkungPtr& stueck : stuecke) {
        if (const auto rest = anmerkungRadieren(stueck, ort, durchmesser)) {
          neu.insert(neu.end(), rest->begin(), rest->end());
          geaendert = true;
        } else {
          neu.push_back(stueck);
        }
      }
      stuecke = std::move(neu);
    }
    if (geaendert) aus.emplace_back(a, std::move(stuecke));
  }
  return aus;
}

Linienzug strichGlaetten(const Linienzug& punkte, Glaettung glaettung) {
  if (glaettung == Glaettung::aus || punkte.size() < 3) return aufHundertstel(punkte);
  // Trembling has to go first: gerundet judges turns by neighbouring points and would take each
  // jitter for a sharp corner.
  const bool stark = glaettung == Glaettung::stark;
  // The last step keeps files small: pens send hundreds of points a second.
  return aufHundertstel(vereinfacht(gerundet(beruhigt(punkte, stark ? 1.5 : 0.5, stark ? 8 : 3)), 0.1));
}

}  // namespace ostrel

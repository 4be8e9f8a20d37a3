#include "data/modell/anmerkungen/treffer.h"

#include <algorithm>

namespace ostrel {
namespace {

bool zugGetroffen(const Linienzug& zug, PdfPunkt p, double reichweite) {
  if (zug.size() == 1) return abstand(zug[0], p) <= reichweite;
  for (size_t i = 1; i < zug.size(); ++i)
    if (abstandZuStrecke(p, zug[i - 1], zug[i]) <= reichweite) return true;
  return false;
}

bool hatBeschriftung(const Anmerkung& a) { return istMessung(a.art) && !a.punkte.empty() && !a.messText().empty(); }

bool bezugGetroffen(const Anmerkung& a, PdfPunkt p) {
  if (!hatBeschriftung(a)) return false;
  const Linienzug linie = a.messLage().bezugslinie;
  return linie.size() > 1 && zugGetroffen(linie, p, a.breite / 2 + TREFFER_TOLERANZ);
}

bool imVieleck(PdfPunkt p, const std::vector<PdfPunkt>& ecken) {
  if (ecken.size() < 3) return false;
  bool innen = false;
  PdfPunkt b = ecken.back();
  for (const PdfPunkt a : ecken) {
    if ((a.y > p.y) != (b.y > p.y) && p.x < (b.x - a.x) * (p.y - a.y) / (b.y - a.y) + a.x) innen = !innen;
    b = a;
  }
  return innen;
}

bool linienGetroffen(const Anmerkung& a, PdfPunkt p) {
  const double reichweite = a.breite / 2 + TREFFER_TOLERANZ;
  switch (a.art) {
    case AnmerkungsArt::zaehlen: {
      const double r = std::max(6.0, 3 * a.breite) + TREFFER_TOLERANZ;
      return std::any_of(a.punkte.begin(), a.punkte.end(), [&](PdfPunkt q) { return abstand(p, q) <= r; });
    }
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
    case AnmerkungsArt::messung:
      return zugGetroffen(a.punkte, p, reichweite);
    default:
      break;
  }
  for (const Linienzug& zug : a.messLinien())
    if (zug.size() > 1 && zugGetroffen(zug, p, reichweite)) return true;
  const bool innen = a.art == AnmerkungsArt::flaeche || (a.art == AnmerkungsArt::vieleck && a.gefuellt);
  return innen && imVieleck(p, a.punkte);
}

// The nearest handle whose square of half side `r` holds the point; of equal ones the first.
template <class Punkte>
std::optional<int> griffBei(const Punkte& griffe, PdfPunkt p, double r) {
  std::optional<int> bester;
  double kleinster = 0;
  for (size_t i = 0; i < griffe.size(); ++i) {
    const PdfPunkt d = griffe[i] - p;
    if (!(std::fabs(d.x) <= r && std::fabs(d.y) <= r)) continue;
    const double weite = skalar(d, d);
    if (bester && weite >= kleinster) continue;
    bester = int(i);
    kleinster = weite;
  }
  return bester;
}

}  // namespace

PdfPunkt naechsterAufStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b) {
  const PdfPunkt d = b - a;
  const double l = skalar(d, d);
  return l == 0 ? a : a + std::clamp(skalar(p - a, d) / l, 0.0, 1.0) * d;
}

double abstandZuStrecke(PdfPunkt p, PdfPunkt a, PdfPunkt b) { return abstand(p, naechsterAufStrecke(p, a, b)); }

bool getroffen(const Anmerkung& a, PdfPunkt p) {
  switch (a.art) {
    case AnmerkungsArt::hervorheben:
    case AnmerkungsArt::unterstreichen:
    case AnmerkungsArt::durchstreichen:
    case AnmerkungsArt::ersetzen: {
      const std::vector<PdfRechteck> zeilen = a.markierungsRechtecke();
      return std::any_of(zeilen.begin(), zeilen.end(),
                         [&](const PdfRechteck& r) { return r.erweitert(TREFFER_TOLERANZ).enthaelt(p); });
    }
    case AnmerkungsArt::freihand:
    case AnmerkungsArt::marker:
    case AnmerkungsArt::linie:
    case AnmerkungsArt::pfeil:
      return linienGetroffen(a, p);
    case AnmerkungsArt::messung:
    case AnmerkungsArt::flaeche:
    case AnmerkungsArt::umfang:
    case AnmerkungsArt::winkel:
    case AnmerkungsArt::polylinie:
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::streckenzug:
    case AnmerkungsArt::zaehlen:
      return linienGetroffen(a, p) || beschriftungGetroffen(a, p, TREFFER_TOLERANZ) || bezugGetroffen(a, p);
    default:
      return a.umriss().erweitert(TREFFER_TOLERANZ).enthaelt(p);
  }
}

bool beschriftungGetroffen(const Anmerkung& a, PdfPunkt p, double toleranz) {
  return hatBeschriftung(a) && a.messLage().enthaelt(p, toleranz);
}

std::optional<int> eckgriffBei(const Anmerkung& a, PdfPunkt p, double toleranz) {
  // Inside a small frame the handles leave room for moving it.
  const PdfRechteck rahmen = a.rahmen();
  const double innen = std::min(toleranz, std::min(rahmen.breite(), rahmen.hoehe()) / 4);
  return griffBei(a.rahmenEcken(), p, rahmen.enthaelt(p) ? innen : toleranz);
}

std::optional<int> streckenEndeBei(const Anmerkung& a, PdfPunkt p, double toleranz) {
  return a.hatStreckenEnden() ? griffBei(a.punkte, p, toleranz) : std::nullopt;
}

std::optional<int> eckpunktBei(const Anmerkung& a, PdfPunkt p, double toleranz) {
  if (!a.hatEckpunkte()) return {};
  const std::optional<int> punkt = griffBei(a.punkte, p, toleranz);
  return punkt && *punkt + 1 == int(a.punkte.size()) && endenVerbunden(a) ? 0 : punkt;
}

bool endenVerbunden(const Anmerkung& a) {
  return a.art == AnmerkungsArt::streckenzug && a.punkte.size() > 2 && a.punkte.front() == a.punkte.back();
}

}  // namespace ostrel

// Boxes around text: their size, their lines, and the leader of callouts.
#include <algorithm>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/text/schrift_breiten.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Works out how large a text box gets, where its lines break and how the leader of a callout runs.
// kastenZeilen() breaks the text, kastenRechteck() takes its height from the number of those
// lines, and legendenLinie() starts at the edge of that rectangle. Wrapping and rectangle both
// give way to breitestesWort(), so they have to be changed together. Nothing is stored: each call
// computes from the annotation's fields.
constexpr double ZEILE = 1.2;      // line height, and
constexpr double INNEN = 0.8;      // both inner margins together, as multiples of the font size
constexpr double GERUNDET = 0.02;  // points: files round boxes, whose lines must not break anew then

// A point on the edge counts as outside, so a tip that just touches the box still gets a leader.
bool streng(const PdfRechteck& r, PdfPunkt p) {
  return r.links < p.x && p.x < r.rechts && r.unten < p.y && p.y < r.oben;
}

}  // namespace

// Of the widest line, and at least of so many characters: one has to find the place again.
double Anmerkung::textBreite(int mindestens) const {
  double breite = 0.55 * mindestens;
  for (const std::string& zeile : geteilt(text, "\n")) breite = std::max(breite, format.textBreite(zeile));
  return breite * schriftgroesse;
}

double Anmerkung::textHoehe(size_t zeilen) const {
  // Three lines at zeilenabstand 1.5 and size 10 make (2 * 1.5 + 1) * 1.2 * 10 = 48 points. zeilen
  // must be at least 1, since 0 - 1 wraps around in size_t.
  return (double(zeilen - 1) * format.zeilenabstand + 1) * ZEILE * schriftgroesse;
}

double Anmerkung::breitestesWort() const {
  double breite = 0;
  const auto messen = [&](std::string_view t) { return format.textBreite(t) * schriftgroesse; };
  for (const std::string& teil : textUmbrechen(text, messen, 0)) breite = std::max(breite, messen(teil));
  return breite;
}

std::vector<std::string> Anmerkung::kastenZeilen() const {
  if (!kastenFest()) return geteilt(text, "\n");
  const PdfPunkt d = kastenGegenecke() - punkte[0];
  // At an odd drehung the text runs along the page's y axis, so the other side limits it. A side
  // of 100 points at size 10 leaves 100 - 8 + 0.02 = 92.02.
  const double platz =
      std::max(std::fabs(drehung & 1 ? d.y : d.x) - INNEN * schriftgroesse + GERUNDET, breitestesWort());
  return textUmbrechen(
      text, [&](std::string_view t) { return format.textBreite(t) * schriftgroesse; }, platz);
}

PdfRechteck Anmerkung::kastenRechteck() const {
  const double innen = INNEN * schriftgroesse;
  const double hoehe = textHoehe(kastenZeilen().size()) + innen;
  if (!kastenFest()) return sichtRechteck(ersterPunkt(), drehung, textBreite(2) + innen, hoehe);
  const PdfRechteck r = PdfRechteck::ausPunkten(punkte[0], kastenGegenecke());
  const bool quer = drehung & 1;
  // The drawn size is a minimum: a long word widens the box and further lines heighten it.
  return sichtRechteck(rahmenPunkt(r, drehung, 0, 0), drehung,
                       std::max(quer ? r.hoehe() : r.breite(), breitestesWort() + innen),
                       std::max(quer ? r.breite() : r.hoehe(), hoehe));
}

std::array<PdfPunkt, 4> Anmerkung::kastenEcken() const {
  const PdfRechteck r = kastenRechteck();
  return {{{r.links, r.oben}, {r.rechts, r.oben}, {r.rechts, r.unten}, {r.links, r.unten}}};
}

std::array<PdfPunkt, 4> Anmerkung::rahmenEcken() const {
  const PdfRechteck r = rahmen();
  // Row by row, not round the box as in kastenEcken(); joined in this order the corners would
  // cross.
  return {{{r.links, r.oben}, {r.rechts, r.oben}, {r.links, r.unten}, {r.rechts, r.unten}}};
}

PdfRechteck Anmerkung::textRechteck() const {
  const size_t zeilen = size_t(std::count(text.begin(), text.end(), '\n')) + 1;
  return sichtRechteck(ersterPunkt(), drehung, textBreite(1), textHoehe(zeilen));
}

std::pair<std::string, std::string> Anmerkung::stempelZeilen() const {
  const size_t bruch = text.find('\n');
  if (bruch == std::string::npos) return {text, ""};
  return {text.substr(0, bruch), text.substr(bruch + 1)};
}

// The bend lies halfway to the tip but at most 14 points out: a tip 10 points to the left gives 5,
// one 100 away gives 14. Sides are tested before top and bottom, so a diagonal tip leaves
// sideways.
PdfPunkt Anmerkung::standardKnick(const PdfRechteck& r, PdfPunkt spitze) {
  const auto weg = [](double luecke) { return std::min(luecke / 2, 14.0); };
  const PdfPunkt mitte = r.mitte();
  if (spitze.x < r.links) return {r.links - weg(r.links - spitze.x), mitte.y};
  if (spitze.x > r.rechts) return {r.rechts + weg(spitze.x - r.rechts), mitte.y};
  if (spitze.y > r.oben) return {mitte.x, r.oben + weg(spitze.y - r.oben)};
  return {mitte.x, r.unten - weg(r.unten - spitze.y)};
}

PdfPunkt Anmerkung::legendenKnick() const {
  if (punkte.size() > 2) return punkte[2];
  return standardKnick(kastenRechteck(), punkte.size() > 1 ? punkte[1] : ersterPunkt());
}

Linienzug Anmerkung::legendenLinie() const {
  if (art != AnmerkungsArt::legende || punkte.size() < 2) return {};
  const PdfRechteck r = kastenRechteck();
  const PdfPunkt spitze = punkte[1], mitte = r.mitte();
  if (streng(r, spitze)) return {};
  const PdfPunkt knick = punkte.size() > 2 ? punkte[2] : standardKnick(r, spitze);
  // A bend under the box would not be seen, so the leader runs straight from the nearest point of
  // the edge.
  if (streng(r, knick)) return {r.naechster(spitze), spitze};
  PdfPunkt start{mitte.x, knick.y > r.oben ? r.oben : r.unten};
  if (knick.x > r.rechts) start = {r.rechts, mitte.y};
  if (knick.x < r.links) start = {r.links, mitte.y};
  return {start, knick, spitze};
}

std::vector<Figur> Anmerkung::legendenSpitze(const Linienzug& linie) const {
  if (linie.size() < 2) return {};
  const double groesse = std::max(6.0, 0.6 * schriftgroesse) * (endeSkala > 0 ? endeSkala : 1);
  return linienendeForm(linienEnde(), linie.back(), linie[linie.size() - 2], groesse);
}

std::vector<Figur> Anmerkung::legendenSpitze() const { return legendenSpitze(legendenLinie()); }

std::vector<Linienzug> Anmerkung::legendenPfeil() const {
  const Linienzug linie = legendenLinie();
  if (linie.empty()) return {};
  std::vector<Linienzug> aus{linie};
  for (Figur& figur : legendenSpitze(linie)) {
    // A Linienzug carries no closed flag, so the first point is repeated at the end.
    if (figur.geschlossen) figur.punkte.push_back(figur.punkte.front());
    aus.push_back(std::move(figur.punkte));
  }
  return aus;
}

}  // namespace ostrel

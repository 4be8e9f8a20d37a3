/*
 * Fills in, sizes and places the extra text or picture of a page. Positions are worked out in the
 * view, the page as shown after its quarter turns, and ausSicht carries them back to the unturned
 * box. For text, passendeGroesse has to come first, because zusatzPlatz takes the size and width
 * that are really drawn. Pictures need neither: hintergrundMatrix scales and places in one step.
 */
#include "data/modell/seiten/seiten_zusatz.h"

#include <algorithm>
#include <numbers>

#include "grund/json.h"
#include "grund/text.h"
#include "grund/zeit.h"
#include "l10n/datum.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

// From the view of a rotated page to its box.
PdfPunkt ausSicht(PdfPunkt p, int drehung, double breite, double hoehe) {
  // breite and hoehe are those of the unturned box. With one turn on 595 by 842, the view's (28,
  // 28) becomes (567, 28).
  switch (drehung & 3) {
    case 0:
      return p;
    case 1:
      return {breite - p.y, p.x};
    case 2:
      return {breite - p.x, hoehe - p.y};
    default:
      return {p.y, hoehe - p.x};
  }
}

std::string aufgefuellt(int zahl, int stellen) {
  const std::string t = std::to_string(zahl);
  // The limit keeps a huge stellen from making a huge text.
  const size_t breite = size_t(std::clamp(stellen, 0, 100));
  return t.size() < breite ? std::string(breite - t.size(), '0') + t : t;
}

}  // namespace

const std::array<MitgliedTexte, 8>& texte(ZusatzLage) {
  static constexpr std::array<MitgliedTexte, 8> tafel{{
      {"obenLinks", "", trSpaeter("Oben links")},
      {"obenMitte", "", trSpaeter("Oben Mitte")},
      {"obenRechts", "", trSpaeter("Oben rechts")},
      {"untenLinks", "", trSpaeter("Unten links")},
      {"untenMitte", "", trSpaeter("Unten Mitte")},
      {"untenRechts", "", trSpaeter("Unten rechts")},
      {"mitte", "", trSpaeter("Seitenmitte")},
      {"hintergrund", "", trSpaeter("Hintergrund")},
  }};
  return tafel;
}

std::string SeitenZusatz::fuerSeite(std::string_view datei, int seite, int seiten) const {
  // With startnummer 100 and stellen 6, page 3 gives 000102 for {nr}. A name not listed here
  // yields no value, and its braces stay in the text.
  return benanntGefuellt(text, [&](std::string_view name) -> std::optional<std::string> {
    if (name == "seite") return std::to_string(seite);
    if (name == "seiten") return std::to_string(seiten);
    if (name == "datum") return datumText(jetzt());
    if (name == "datei") return std::string(datei);
    if (name == "nr") return aufgefuellt(seite + startnummer - 1, stellen);
    return {};
  });
}

Json SeitenZusatz::toJson() const {
  Json f{{"text", text},     {"lage", nameVon(lage)}, {"groesse", groesse},         {"farbe", farbe},
         {"winkel", winkel}, {"rand", rand},          {"startnummer", startnummer}, {"stellen", stellen}};
  if (bild) {
    f["bild"] = base64(bild->text());
    f["bildBreite"] = bildBreite;
    f["bildHoehe"] = bildHoehe;
  }
  return f;
}

double passendeGroesse(const SeitenZusatz& z, int drehung, double breite, double hoehe, double textBreite) {
  constexpr double RAND = 12, TEXTHOEHE = 0.7;  // points; font sizes
  if (drehung & 1) std::swap(breite, hoehe);
  // 539 points of room for 1078 points of text halve the size.
  double faktor = (breite - 2 * z.rand) / std::max(textBreite, 1.0);
  if (z.lage == ZusatzLage::mitte) {
    // The bounding box of the slanted text has to fit. Its width and height both grow with the
    // font size, so one factor serves for both.
    const double w = z.winkel * std::numbers::pi / 180, c = std::fabs(std::cos(w)), s = std::fabs(std::sin(w));
    const double h = TEXTHOEHE * z.groesse;
    faktor = std::min((breite - 2 * RAND) / std::max(textBreite * c + h * s, 1.0),
                      (hoehe - 2 * RAND) / std::max(textBreite * s + h * c, 1.0));
  }
  // The lower bound also keeps the size positive when the margins leave no room.
  return z.groesse * std::clamp(faktor, 0.05, 1.0);
}

ZusatzPlatz zusatzPlatz(const SeitenZusatz& z, int drehung, double breite, double hoehe, double textBreite) {
  const bool quer = drehung & 1;
  const double sichtBreite = quer ? hoehe : breite, sichtHoehe = quer ? breite : hoehe;
  const double textHoehe = 0.7 * z.groesse;
  PdfPunkt p;
  if (z.lage == ZusatzLage::mitte) {
    const double w = z.winkel * std::numbers::pi / 180, c = std::cos(w), s = std::sin(w);
    // From the centre of the view, back by half the width along the text and half the height
    // across it.
    p = {sichtBreite / 2 - textBreite / 2 * c + textHoehe / 2 * s,
         sichtHoehe / 2 - textBreite / 2 * s - textHoehe / 2 * c};
  } else {
    const bool links = z.lage == ZusatzLage::obenLinks || z.lage == ZusatzLage::untenLinks;
    const bool rechts = z.lage == ZusatzLage::obenRechts || z.lage == ZusatzLage::untenRechts;
    // Relies on the three upper places standing first in ZusatzLage.
    const bool oben = z.lage <= ZusatzLage::obenRechts;
    p.x = (sichtBreite - 2 * z.rand - textBreite) * (links ? 0 : rechts ? 1 : 0.5) + z.rand;
    p.y = oben ? sichtHoehe - z.rand - textHoehe : z.rand;
  }
  p = ausSicht(p, drehung, breite, hoehe);
  return {z.winkel + 90 * (drehung & 3), p.x, p.y};
}

std::array<double, 6> hintergrundMatrix(int bildBreite, int bildHoehe, int drehung, const PdfRechteck& seite) {
  const bool quer = drehung & 1;
  const double breite = quer ? seite.hoehe() : seite.breite(), hoehe = quer ? seite.breite() : seite.hoehe();
  const double faktor = std::min(breite / std::max(bildBreite, 1), hoehe / std::max(bildHoehe, 1));
  const double w = bildBreite * faktor, h = bildHoehe * faktor;
  const PdfPunkt ecke{(breite - w) / 2, (hoehe - h) / 2};
  const auto punkt = [&](PdfPunkt p) { return ausSicht(p, drehung, seite.breite(), seite.hoehe()); };
  // PDF draws a picture into the unit square, so the matrix holds that square's two sides and its
  // corner. For 1000 by 500 pixels on a box of 600 by 800 at (5, 7), the factor is 0.6 and the
  // corner (0, 250) lands at (5, 257).
  const PdfPunkt o = punkt(ecke), x = punkt(ecke + PdfPunkt{w, 0}) - o, y = punkt(ecke + PdfPunkt{0, h}) - o;
  return {x.x, x.y, y.x, y.y, o.x + seite.links, o.y + seite.unten};
}

}  // namespace ostrel

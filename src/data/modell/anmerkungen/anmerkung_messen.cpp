// What measurements say and where their labels, lines and arcs stand.
#include <algorithm>
#include <numbers>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "data/modell/anmerkungen/striche.h"
#include "data/modell/seiten/messbereich.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using std::numbers::pi;

// Computes lengths, areas and angles from the points on the page, puts them into words and places
// label, lines and arcs. Paper points become metres through MM_JE_PUNKT and massstab, and
// inEinheit() then converts to the unit the user wrote. The finished text determines the width of
// the label, which in turn decides in streckenLage() whether the line is split; messStreckeTeile()
// therefore needs the result of messLage() for the same state. Everything is derived anew from the
// annotation's fields on each call.
PdfPunkt beiWinkel(double w) { return {std::cos(w), std::sin(w)}; }
double winkelVon(PdfPunkt p) { return std::atan2(p.y, p.x); }
// Zero counts as positive, so the result is a usable direction in every case.
double vorzeichen(double wert) { return wert < 0 ? -1 : 1; }

// The unit vector from a to b; points that coincide count as lying side by side.
PdfPunkt richtung(PdfPunkt a, PdfPunkt b) {
  const double l = abstand(a, b);
  return l > 0 ? (b - a) * (1 / l) : PdfPunkt{1, 0};
}

// About as wide as Helvetica. Labels are measured on every repaint, so no font is asked.
double zeichenBreite(char32_t c) {
  if (std::u32string_view(U" ,.:;iljiftI!/()").find(c) != std::u32string_view::npos) return 0.278;
  if (c == 'r' || c == '-' || c == U'²' || c == U'³') return 0.333;
  if (c == U'°') return 0.4;
  // Has to come before the range of capitals, which would otherwise give M 0.667; the same goes
  // for W.
  if (c == 'm' || c == 'M') return 0.833;
  if (c == 'w') return 0.722;
  if (c == 'W') return 0.944;
  if ((c >= 'A' && c <= 'Z') || c == U'Ä' || c == U'Ö' || c == U'Ü') return 0.667;
  return 0.556;
}

// Twice the signed area of the triangle that a and b span; 0 when they are parallel.
double kreuz(PdfPunkt a, PdfPunkt b) { return a.x * b.y - a.y * b.x; }

// The heights at which an outline crosses itself.
std::vector<double> kreuzungen(const Linienzug& ecken) {
  std::vector<double> aus;
  const size_t n = ecken.size();
  constexpr size_t hoechstens = 1000;  // corners set by hand
  // Every pair of edges is tried, so the effort grows with the square of n. Beyond 1000 corners no
  // crossing is reported, and flaecheQm() uses its plain formula.
  for (size_t i = 0; i < n && n <= hoechstens; ++i) {
    // Starts at i + 2 because neighbouring edges share a corner. The last edge closes the outline
    // through % n; it meets the first edge only at t = 0, which the strict test below leaves out.
    for (size_t j = i + 2; j < n; ++j) {
      const PdfPunkt a = ecken[i], c = ecken[j], r = ecken[i + 1] - a, s = ecken[(j + 1) % n] - c;
      // For parallel edges k is 0 and the quotients become infinite or NaN; the comparisons then
      // fail and the pair is skipped.
      const double k = kreuz(r, s), t = kreuz(c - a, s) / k, u = kreuz(c - a, r) / k;
      if (t > 0 && t < 1 && u > 0 && u < 1) aus.push_back(a.y + t * r.y);
    }
  }
  return aus;
}

// All that is filled, in strips between corners and crossings.
double gefuellteFlaeche(const Linienzug& ecken, std::vector<double> hoehen) {
  for (const PdfPunkt p : ecken) hoehen.push_back(p.y);
  std::ranges::sort(hoehen);
  double summe = 0;
  for (size_t h = 1; h < hoehen.size(); ++h) {
    // No edge starts, ends or crosses another inside a strip, so each filled piece is a trapezoid
    // and its width at mid-height times the strip's height is exact. That is why hoehen needs the
    // crossings as well as the corners.
    const double mitte = (hoehen[h - 1] + hoehen[h]) / 2;
    std::vector<std::pair<double, int>> kanten;  // where they pass, and whether upwards
    for (size_t i = 0; i < ecken.size(); ++i) {
      const PdfPunkt a = ecken[i], b = ecken[(i + 1) % ecken.size()];
      // Horizontal edges fail this test, so b.y - a.y is never 0 in the division.
      if ((a.y < mitte) != (b.y < mitte))
        kanten.emplace_back(a.x + (mitte - a.y) / (b.y - a.y) * (b.x - a.x), a.y < b.y ? 1 : -1);
    }
    std::ranges::sort(kanten);
    // Counts how often the outline winds round, from left to right. Any count but 0 is filled, and
    // is added once even where the outline covers a place twice.
    int umlaeufe = 0;
    for (size_t i = 0; i + 1 < kanten.size(); ++i) {
      umlaeufe += kanten[i].second;
      if (umlaeufe != 0) summe += (kanten[i + 1].first - kanten[i].first) * (hoehen[h] - hoehen[h - 1]);
    }
  }
  return summe;
}

}  // namespace

double Anmerkung::papierLaengeMm() const {
  // Only the two ends count: 72 points apart are 25.4 mm on paper, and messLaengeMeter() makes
  // 1.27 m of that at massstab 50.
  return punkte.empty() ? 0 : abstand(punkte.front(), punkte.back()) * MM_JE_PUNKT;
}

double Anmerkung::messLaengeMeter() const { return papierLaengeMm() * massstab / 1000; }

double Anmerkung::polylinieMeter() const { return zugLaenge(punkte) * massstab * MM_JE_PUNKT / 1000; }

double Anmerkung::umfangMeter() const {
  // With two points the way back would count the same stretch twice, so the outline closes only
  // from the third on.
  const double schluss = punkte.size() > 2 ? abstand(punkte.back(), punkte.front()) : 0;
  return (zugLaenge(punkte) + schluss) * massstab * MM_JE_PUNKT / 1000;
}

double Anmerkung::flaecheQm() const {
  if (punkte.size() < 3) return 0;
  const double f = massstab * MM_JE_PUNKT / 1000;
  // The sum below subtracts parts that run the other way round: for (0,0), (2,2), (2,0), (0,2) it
  // gives 0. The edges cross at height 1, and the strips 0 to 1 and 1 to 2 add 1 each, which makes
  // 2.
  if (std::vector<double> hoehen = kreuzungen(punkte); !hoehen.empty())
    return gefuellteFlaeche(punkte, std::move(hoehen)) * f * f;
  double summe = 0;
  for (size_t i = 0; i < punkte.size(); ++i) summe += kreuz(punkte[i], punkte[(i + 1) % punkte.size()]);
  return std::fabs(summe) / 2 * f * f;
}

double Anmerkung::winkelGrad() const {
  if (punkte.size() < 3) return 0;
  const double grad = std::fabs(winkelVon(punkte[0] - punkte[1]) - winkelVon(punkte[2] - punkte[1])) * 180 / pi;
  // The angle at punkte[1] is never more than 180: legs at 170 and -170 degrees differ by 340,
  // which gives 20.
  return grad > 180 ? 360 - grad : grad;
}

bool Anmerkung::messwertFrei() const {
  // Text typed by the user replaces the reading. A count is exempt, because there the text is the
  // name in front of the number.
  return istMessung(art) && art != AnmerkungsArt::zaehlen && !getrimmt(text).empty();
}

std::string Anmerkung::messText() const { return messwertFrei() ? getrimmt(text) : messTextGemessen(); }

std::string Anmerkung::messInhalt() const { return messText() + (messKommentar.empty() ? "" : "\n" + messKommentar); }

namespace {

// Square metres in one "cm²", "sq ft", "qkm", "ha" …; a unit of length stands for its square.
std::optional<double> quadratmeterJeEinheit(std::string_view geschrieben) {
  const std::string klar = klein(getrimmt(geschrieben));
  if (klar == "ha") return 10'000;
  if (klar == "a" || klar == "ar") return 100;
  std::string_view laenge = klar;
  // "sq " goes first, then "q", so "sq ft" leaves "ft" and "qkm" leaves "km". laenge only points
  // into klar, and size() counts bytes, which "²" needs in UTF-8.
  for (const std::string_view vorn : {"sq ", "q"})
    if (laenge.starts_with(vorn)) laenge.remove_prefix(vorn.size());
  for (const std::string_view hinten : {"²", "2"})
    if (laenge.ends_with(hinten)) laenge.remove_suffix(hinten.size());
  const auto meter = meterJeEinheit(laenge);
  return meter ? std::optional(*meter * *meter) : std::nullopt;
}

std::optional<double> gradJeEinheit(std::string_view geschrieben) {
  const std::string klar = klein(getrimmt(geschrieben));
  // Degrees in one unit: 100 gon are 90 degrees.
  if (klar == "gon") return 0.9;
  if (klar == "rad") return 180 / pi;
  return klar == "°" || klar == "grad" ? std::optional(1.0) : std::nullopt;
}

struct Messzahl {
  double wert;
  std::string einheit;
};

// In the unit that the user has written. Who gives all measurements "mm" or "ha" does not mean those of other kinds;
// other words are no units and change nothing.
Messzahl inEinheit(const Anmerkung& a, double wert, const char* vorgabe) {
  const std::string& einheit = a.messEinheit;
  const auto meter = meterJeEinheit(einheit), quadrat = quadratmeterJeEinheit(einheit), grad = gradJeEinheit(einheit);
  const bool flaeche = a.art == AnmerkungsArt::flaeche;
  const auto faktor = flaeche ? quadrat : a.art == AnmerkungsArt::winkel ? grad : meter;
  // "mm" at an angle has no factor for it but is known as a square, so vorgabe stays. A word that
  // no table knows passes with factor 1 and is shown as the unit.
  if (einheit.empty() || (!faktor && (quadrat || grad))) return {wert, vorgabe};
  // An area in a unit of length gets the square sign: 2 m² with "cm" become 20000 cm².
  return {wert / faktor.value_or(1), flaeche && meter ? einheit + "²" : einheit};
}

}  // namespace

// A sewing pattern is as large as the dress: there, millimetres of a seam count.
int Anmerkung::messStellenWirksam() const {
  constexpr double WIE_WAHR = 4;
  if (messStellen >= 0) return std::min(messStellen, 4);
  if (art == AnmerkungsArt::winkel) return 1;
  // The probe with 1 finds out whether the unit leaves the value as it is, as metres do. Only then
  // are three decimals used at small scales; in millimetres they would say nothing.
  return massstab <= WIE_WAHR && inEinheit(*this, 1, "").wert == 1 ? 3 : 2;
}

std::string Anmerkung::messTextGemessen() const {
  const auto werte = [&](size_t mindestens, const char* vorsatz, double wert, const char* einheit) -> std::string {
    if (punkte.size() < mindestens) return {};
    const std::string davor = messBezeichnung.empty() ? vorsatz : messBezeichnung;
    const Messzahl zahl = inEinheit(*this, wert, einheit);
    // Unless the user has fixed the decimals, a value may get more than messStellenWirksam()
    // gives, but not fewer. Angles keep their one.
    const bool vonSelbst = messStellen < 0 && art != AnmerkungsArt::winkel;
    const int stellen = vonSelbst ? std::max(sichtbareStellen(zahl.wert), messStellenWirksam()) : messStellenWirksam();
    return (davor.empty() ? "" : davor + ": ") + zahlText(stellen, zahl.wert) + (zahl.einheit == "°" ? "" : " ") +
           zahl.einheit;
  };
  switch (art) {
    case AnmerkungsArt::flaeche:
      return werte(3, "", flaecheQm(), "m²");
    case AnmerkungsArt::umfang:
      return werte(2, "U", umfangMeter(), "m");
    case AnmerkungsArt::winkel:
      return werte(3, "", winkelGrad(), "°");
    case AnmerkungsArt::polylinie:
      return werte(2, "L", polylinieMeter(), "m");
    case AnmerkungsArt::vieleck:
    case AnmerkungsArt::streckenzug:
      return {};
    case AnmerkungsArt::zaehlen: {
      // Each point is one counted item: two points with the text "Stützen" read "Stützen: 2".
      const std::string n = std::to_string(punkte.size());
      return text.empty() ? tr("Anzahl {0}", {n}) : text + ": " + n;
    }
    default:
      return werte(1, "", messLaengeMeter(), "m");
  }
}

double Anmerkung::messSchriftgroesse() const { return std::max(9.0, 4 * breite); }

double Anmerkung::messTextBreite() const {
  double summe = 0;
  // Goes through code points, not bytes, so that "²" or "Ü" is measured as one character.
  for (const char32_t c : zuUtf32(messText())) summe += zeichenBreite(c);
  return summe * messSchriftgroesse();
}

Linienzug Anmerkung::messStrecke() const {
  if (art != AnmerkungsArt::messung || leitlinie == 0 || punkte.size() < 2) return punkte;
  // Shifts the dimension line at right angles to the measured one; the sign of leitlinie picks the
  // side.
  const PdfPunkt versatz = leitlinie * nachLinks(richtung(punkte.front(), punkte.back()));
  return {punkte.front() + versatz, punkte.back() + versatz};
}

std::array<PdfPunkt, 4> MessBeschriftung::ecken() const {
  const PdfPunkt x = achseX * (breite / 2), y = achseY * (hoehe / 2);
  return {{mitte - x - y, mitte + x - y, mitte + x + y, mitte - x + y}};
}

PdfRechteck MessBeschriftung::rechteck() const {
  const auto e = ecken();
  return PdfRechteck::ausPunkten({e.begin(), e.end()});
}

bool MessBeschriftung::enthaelt(PdfPunkt p, double toleranz) const {
  const PdfPunkt v = p - mitte;
  // Measured along the label's own axes, so it also holds for a slanted label, whose rechteck() is
  // larger than the label itself.
  return std::fabs(skalar(v, achseX)) <= breite / 2 + toleranz && std::fabs(skalar(v, achseY)) <= hoehe / 2 + toleranz;
}

PdfPunkt Anmerkung::beschriftungsMitteVorgabe(double w, double h) const {
  if (punkte.empty()) return {};
  switch (art) {
    case AnmerkungsArt::zaehlen: {
      const double r = markenRadius() + 2;
      return sichtPunkt(punkte[0], drehung, w / 2 + r, -r - h / 2);
    }
    case AnmerkungsArt::polylinie: {
      if (punkte.size() < 2) break;
      return sichtPunkt(beschriftungsAnker({}), drehung, 0, -(breite / 2 + 3 + h / 2));
    }
    case AnmerkungsArt::flaeche:
    case AnmerkungsArt::umfang:
    case AnmerkungsArt::vieleck: {
      PdfPunkt summe;
      for (const PdfPunkt& p : punkte) summe = summe + p;
      return summe * (1 / double(punkte.size()));
    }
    case AnmerkungsArt::winkel: {
      if (punkte.size() < 3) break;
      // The sum of two unit vectors points along the bisector, whatever the lengths of the legs.
      // The radius starts from the arc's size before shortening and adds room for the text.
      const PdfPunkt halb = beiWinkel(winkelVon(punkte[0] - punkte[1])) + beiWinkel(winkelVon(punkte[2] - punkte[1]));
      const double r = std::max(10.0, 6 * breite) + 1.4 * messSchriftgroesse();
      return punkte[1] + r * beiWinkel(winkelVon(halb));
    }
    default:
      break;
  }
  return punkte[0];
}

// Where the leader of a label that was moved away starts.
PdfPunkt Anmerkung::beschriftungsAnker(PdfPunkt mitte) const {
  if (art == AnmerkungsArt::zaehlen && !punkte.empty()) return punkte[0];
  if (art == AnmerkungsArt::winkel && punkte.size() > 2) return punkte[1];
  if (art == AnmerkungsArt::polylinie && punkte.size() > 1) {
    // The middle segment: four points give k = 1 and the segment from the second to the third.
    const size_t k = (punkte.size() - 1) / 2;
    return (punkte[k] + punkte[k + 1]) * 0.5;
  }
  return mitte;
}

MessBeschriftung Anmerkung::messLage() const {
  const double s = messSchriftgroesse();
  const double w = std::max(messTextBreite(), 0.55 * s), h = 1.2 * s;
  const SichtAchsen sicht = sichtAchsen(drehung);
  if (art == AnmerkungsArt::messung && punkte.size() > 1) return streckenLage(sicht, w, h);

  const PdfPunkt vorgabe = beschriftungsMitteVorgabe(w, h);
  MessBeschriftung lage{.mitte = vorgabe, .achseX = sicht.x, .achseY = sicht.y, .breite = w, .hoehe = h};
  // Area and perimeter of one room stand below each other.
  if (!beschriftungVersatz && art == AnmerkungsArt::umfang) lage.mitte = sichtPunkt(vorgabe, drehung, 0, 1.1 * h);
  if (!beschriftungVersatz) return lage;
  lage.mitte = vorgabe + *beschriftungVersatz;
  const PdfPunkt anker = beschriftungsAnker(vorgabe);
  // Two points of margin: no leader is drawn when the label still covers its anchor or nearly
  // touches it.
  const PdfRechteck kasten = lage.rechteck().erweitert(2);
  if (!kasten.enthaelt(anker)) lage.bezugslinie = {anker, kasten.naechster(anker)};
  return lage;
}

// The label of a distance lies along its line: in a gap of it when there is room, else beside it.
MessBeschriftung Anmerkung::streckenLage(SichtAchsen sicht, double w, double h) const {
  const double s = messSchriftgroesse();
  const Linienzug strecke = messStrecke();
  const PdfPunkt von = strecke.front(), bis = strecke.back(), mitte = (von + bis) * 0.5;
  const double laenge = abstand(von, bis);
  const PdfPunkt d = richtung(von, bis), n = nachLinks(d);

  // Never text that reads backwards.
  const double entlang = skalar(d, sicht.x);
  // A line that runs against the reader's x axis is turned round for the text. If it is upright,
  // that axis cannot decide, and the text is made to run upwards.
  const bool kehrt = std::fabs(entlang) > 1e-9 ? entlang < 0 : skalar(d, sicht.y) > 0;
  const PdfPunkt t = kehrt ? -d : d;
  const PdfPunkt unten = -skalar(t, sicht.y) * sicht.x + skalar(t, sicht.x) * sicht.y;
  MessBeschriftung lage{.mitte = mitte, .achseX = t, .achseY = unten, .breite = w, .hoehe = h};

  if (!beschriftungVersatz) {
    const double enden = (linienAnfang() != Linienende::keine ? endGroesse(true) : 0) +
                         (linienEnde() != Linienende::keine ? endGroesse(false) : 0);
    const double halb = w / 2 + 0.3 * s;
    // With w = 30, s = 9 and no line ends, halb is 17.7 and the line needs 37.2 points. Written as
    // a negation so that a NaN length also puts the label beside the line.
    if (!(laenge >= 2 * halb + 0.2 * s + enden)) {
      lage.mitte = mitte - (breite / 2 + 3 + h / 2) * unten;
      return lage;
    }
    lage.geteilt = true;
    // Along d and not t, so the gap runs from von to bis even where the text is turned;
    // messStreckeTeile() relies on that order.
    lage.lueckeAnfang = mitte - halb * d;
    lage.lueckeEnde = mitte + halb * d;
    return lage;
  }

  // The offset is kept along and across the line, not in page coordinates, so the label follows
  // when the line is turned.
  const auto [a, b] = *beschriftungVersatz;
  lage.mitte = mitte + a * d + b * n;
  // Pushed out past half its width, the label gets a leader with a knee: first across, then along
  // the line up to 2 points before the text. If it only moved across, a straight piece will do.
  if (std::fabs(a) > w / 2 + 2) {
    lage.bezugslinie = {mitte, mitte + b * n, mitte + (a - vorzeichen(a) * (w / 2 + 2)) * d + b * n};
  } else if (std::fabs(b) > 2 + h / 2) {
    lage.bezugslinie = {mitte, mitte + (b - vorzeichen(b) * (h / 2 + 1)) * n};
  }
  return lage;
}

std::vector<Linienzug> Anmerkung::messEnden() const {
  if (punkte.empty()) return {};
  const Linienzug strecke = messStrecke();
  const PdfPunkt von = strecke.front(), bis = strecke.back(), quer = nachLinks(richtung(von, bis));
  if (leitlinie != 0 && punkte.size() > 1) {
    // Follows the sign of leitlinie, so the extension lines overshoot away from the measured
    // points on either side.
    const PdfPunkt ueber = 3 * vorzeichen(leitlinie) * quer;  // beyond the dimension line
    return {{punkte.front(), von + ueber}, {punkte.back(), bis + ueber}};
  }
  const PdfPunkt halb = markenRadius() * quer;
  return {{von - halb, von + halb}, {bis - halb, bis + halb}};
}

std::vector<Linienzug> Anmerkung::messLinien() const {
  const bool flaechig = art == AnmerkungsArt::flaeche || art == AnmerkungsArt::umfang || art == AnmerkungsArt::vieleck;
  if (art == AnmerkungsArt::zaehlen) return {};
  Linienzug linie = messStrecke();
  if (flaechig && linie.size() > 2) linie.push_back(linie.front());
  return {std::move(linie)};
}

std::vector<Linienzug> Anmerkung::messStreckeTeile(const MessBeschriftung& lage) const {
  const Linienzug strecke = messStrecke();
  if (!lage.geteilt || !lage.lueckeAnfang || !lage.lueckeEnde || strecke.empty()) return {strecke};
  return {{strecke.front(), *lage.lueckeAnfang}, {*lage.lueckeEnde, strecke.back()}};
}

Linienzug Anmerkung::winkelBogen() const {
  if (art != AnmerkungsArt::winkel || punkte.size() < 3) return {};
  const PdfPunkt scheitel = punkte[1], a = punkte[0] - scheitel, b = punkte[2] - scheitel;
  // At most 0.4 of the shorter leg, so that the arc stays between the legs: with legs of 10 and 50
  // points it is 4.
  const double r = std::min(std::max(10.0, 6 * breite), 0.4 * std::min(laenge(a), laenge(b)));
  const double start = winkelVon(a);
  // remainder() brings the sweep into -pi to pi, so the arc takes the short way: from 170 to -170
  // degrees it runs 20, not -340.
  const double weite = std::remainder(winkelVon(b) - start, 2 * pi);
  Linienzug aus;
  for (int i = 0; i <= 16; ++i) aus.push_back(scheitel + r * beiWinkel(start + i * weite / 16));
  return aus;
}

}  // namespace ostrel

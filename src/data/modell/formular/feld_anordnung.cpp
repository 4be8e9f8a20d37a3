/*
 * Works out places for form fields: lines frames up or spreads them, finds the free rows below a
 * field, sorts fields for reading, and tells whether one would cover something. Row and column
 * tests hold only for upright boxes, so rectangles go through `gesehen` first. `rahmenAusrichten`
 * turns its results back with `aufDerSeite`; `zeilenDarunter` leaves its distances as seen.
 * Nothing is kept between calls, and the fields themselves are not changed.
 */
#include "data/modell/formular/feld_anordnung.h"

#include <algorithm>
#include <array>
#include <list>
#include <numeric>
#include <utility>

namespace ostrel {
namespace {

// Negative when there is a gap between the two spans.
double ueberschneidung(double a1, double a2, double b1, double b2) { return std::min(a2, b2) - std::max(a1, b1); }

// More than half of the lower box must overlap: with heights 20 and 12, more than 6. A box without
// height is in no row, not even its own.
bool gleicheZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return ueberschneidung(a.unten, a.oben, b.unten, b.oben) > std::min(a.hoehe(), b.hoehe()) / 2;
}
bool gleicheSpalte(const PdfRechteck& a, const PdfRechteck& b) {
  return ueberschneidung(a.links, a.rechts, b.links, b.rechts) > std::min(a.breite(), b.breite()) / 2;
}

// Quarter turns. Boxes to tick look the same either way, and rarely tell.
int leserichtung(const std::vector<FormFeldPtr>& felder, int seitendrehung) {
  // On a tie the smaller turn wins, and without any field that counts it is 0. `& 3` brings sums
  // such as 3 + 2 back to a quarter turn.
  std::array<int, 4> anzahl{};
  for (const FormFeldPtr& f : felder)
    if (!f->istAuswahl()) ++anzahl[size_t((f->drehung + (f->neu ? seitendrehung : 0)) & 3)];
  return int(std::ranges::max_element(anzahl) - anzahl.begin());
}

// Undoes `gesehen`: the seen coordinates are steps along the page's two axes, with y growing
// upwards, hence the minus.
PdfRechteck aufDerSeite(const PdfRechteck& gesehen, int drehung) {
  const auto [rechts, runter] = sichtAchsen(drehung);
  const auto ecke = [&](double x, double y) { return rechts * x - runter * y; };
  return PdfRechteck::ausPunkten(ecke(gesehen.links, gesehen.unten), ecke(gesehen.rechts, gesehen.oben));
}

std::vector<PdfRechteck> verteilt(std::vector<PdfRechteck> rahmen, bool waagerecht) {
  if (rahmen.size() < 3) return rahmen;
  std::vector<size_t> reihe(rahmen.size());
  std::iota(reihe.begin(), reihe.end(), 0);
  // The index in the pair decides between equal edges, so such frames keep their order.
  std::sort(reihe.begin(), reihe.end(), [&](size_t a, size_t b) {
    return waagerecht ? std::pair(rahmen[a].links, a) < std::pair(rahmen[b].links, b)
                      : std::pair(-rahmen[a].oben, a) < std::pair(-rahmen[b].oben, b);
  });
  const PdfRechteck erster = rahmen[reihe.front()], letzter = rahmen[reihe.back()];
  const auto mass = [&](const PdfRechteck& r) { return waagerecht ? r.breite() : r.hoehe(); };
  // What the sizes leave of the whole span, shared among the gaps. Widths 10, 20 and 10 between 0
  // and 100 leave 60, so 30 each, and the left edges come to 0, 40 and 90. If the frames need more
  // than the span, the gap is negative and they overlap evenly.
  double luecke = waagerecht ? letzter.rechts - erster.links : erster.oben - letzter.unten;
  for (const PdfRechteck& r : rahmen) luecke -= mass(r);
  luecke /= double(rahmen.size() - 1);
  double ort = waagerecht ? erster.links : erster.oben;
  // Goes through the sorted indices but writes in place: the result has the order of the input, by
  // which callers match frames to fields.
  for (const size_t i : reihe) {
    PdfRechteck& r = rahmen[i];
    const double schritt = mass(r) + luecke;
    r = waagerecht ? r.verschoben(ort - r.links, 0) : r.verschoben(0, ort - r.oben);
    ort += waagerecht ? schritt : -schritt;
  }
  return rahmen;
}

}  // namespace

PdfRechteck gesehen(const PdfRechteck& r, int drehung) {
  const auto [rechts, runter] = sichtAchsen(drehung);
  const auto ecke = [&](double x, double y) {
    return PdfPunkt{x * rechts.x + y * rechts.y, -x * runter.x - y * runter.y};
  };
  return PdfRechteck::ausPunkten(ecke(r.links, r.unten), ecke(r.rechts, r.oben));
}

std::vector<PdfRechteck> rahmenAusrichten(std::vector<PdfRechteck> rahmen, size_t bezug, std::string_view modus,
                                          int seitendrehung) {
  // Turned upright, aligned there and turned back, so that "links" or "breite" mean what one sees.
  // The order stays, and `bezug` still points to the same frame.
  if (seitendrehung % 4 != 0) {
    for (PdfRechteck& r : rahmen) r = gesehen(r, seitendrehung);
    rahmen = rahmenAusrichten(std::move(rahmen), bezug, modus, 0);
    for (PdfRechteck& r : rahmen) r = aufDerSeite(r, seitendrehung);
    return rahmen;
  }
  if (rahmen.size() < 2 || bezug >= rahmen.size()) return rahmen;
  if (modus == "verteilen_h" || modus == "verteilen_v") return verteilt(std::move(rahmen), modus == "verteilen_h");
  const PdfRechteck b = rahmen[bezug];
  const bool breite = modus == "breite" || modus == "groesse", hoehe = modus == "hoehe" || modus == "groesse";
  for (PdfRechteck& r : rahmen) {
    if (modus == "links") r = r.verschoben(b.links - r.links, 0);
    if (modus == "rechts") r = r.verschoben(b.rechts - r.rechts, 0);
    if (modus == "oben") r = r.verschoben(0, b.oben - r.oben);
    if (modus == "unten") r = r.verschoben(0, b.unten - r.unten);
    if (modus == "mitte_h") r = r.verschoben(b.mitte().x - r.mitte().x, 0);
    if (modus == "mitte_v") r = r.verschoben(0, b.mitte().y - r.mitte().y);
    // Left and lower edges stay where they are; the right and upper ones move.
    if (breite) r.rechts = r.links + b.breite();
    if (hoehe) r.oben = r.unten + b.hoehe();
  }
  return rahmen;
}

namespace {

constexpr double GENAU = 0.5;

// The ways down to the rows that go on below this field.
std::vector<double> zeilenAn(const PdfRechteck& hier, const std::vector<PdfRechteck>& felder, bool auchEigeneSpalte) {
  std::vector<double> aus;
  for (const PdfRechteck& nachbar : felder) {
    if (!gleicheZeile(hier, nachbar) || (gleicheSpalte(hier, nachbar) && !auchEigeneSpalte)) continue;
    std::vector<double> zeilen;
    for (const PdfRechteck& r : felder)
      if (gleicheSpalte(nachbar, r) && r.oben < nachbar.unten + GENAU)
        zeilen.push_back(nachbar.mitte().y - r.mitte().y);
    std::ranges::sort(zeilen);
    size_t n = 0;
    // Counts the rows up to the first step that is shorter than the field or longer than twice its
    // height. At height 20, distances of 24, 48 and 120 give steps of 24, 24 and 72, so two rows
    // remain.
    for (double davor = 0; n < zeilen.size(); davor = zeilen[n++])
      if (const double weg = zeilen[n] - davor; weg < hier.hoehe() - GENAU || weg > 2 * hier.hoehe()) break;
    // The neighbour with the longest run wins, the first one on a tie.
    if (n <= aus.size()) continue;
    zeilen.resize(n);
    aus = std::move(zeilen);
  }
  return aus;
}

}  // namespace

std::vector<double> zeilenDarunter(const PdfRechteck& feld, const std::vector<FormFeldPtr>& seite, size_t anzahl,
                                   int seitendrehung, const std::vector<FormFeldPtr>& gedruckte) {
  constexpr double LUECKE = 4;
  const PdfRechteck hier = gesehen(feld, seitendrehung);
  const auto rahmen = [&](const std::vector<FormFeldPtr>& felder) {
    std::vector<PdfRechteck> aus;
    for (const FormFeldPtr& f : felder) aus.push_back(gesehen(f->rechteck, seitendrehung));
    return aus;
  };
  const std::vector<PdfRechteck> alle = rahmen(seite);
  std::vector<double> aus = zeilenAn(hier, alle, false);
  // A printed box may lie right under the field, so here its own column counts, too.
  if (aus.empty()) aus = zeilenAn(hier, rahmen(gedruckte), true);
  double schritt = hier.hoehe() + LUECKE;
  if (!aus.empty()) {
    // Past the known rows the last step goes on: after 24 and 48 come 72 and 96. At least 1, or
    // the search below might never get past the fields.
    schritt = std::max(1.0, aus.back() - (aus.size() > 1 ? aus[aus.size() - 2] : 0));
  } else {  // the lines above it were drawn where a scan has them
    // Twice the height stands for "nothing near above". At height 20, a field 26 higher gives a
    // step of 26; one 45 higher is too far, and the step stays 24.
    double davor = 2 * hier.hoehe();
    for (const PdfRechteck& r : alle)
      if (const double weg = r.mitte().y - hier.mitte().y; gleicheSpalte(hier, r) && r.unten > hier.oben - GENAU)
        davor = std::min(davor, weg);
    if (davor > hier.hoehe() - GENAU && davor < 2 * hier.hoehe()) schritt = std::max(1.0, davor);
  }
  // The tested box is smaller on every side, so that fields which overlap just a little at the
  // edges do not block a row.
  const double rand = std::min(hier.breite(), hier.hoehe()) / 4;
  std::vector<double> freie;  // where earlier copies stand, new ones would hide them
  double weg = 0;
  for (size_t n = 0; freie.size() < anzahl; ++n) {
    // A row that is taken is passed over, but still counts for the distance of the next.
    weg = n < aus.size() ? aus[n] : weg + schritt;
    const PdfRechteck dort = hier.verschoben(0, -weg).erweitert(-rand);
    if (std::ranges::none_of(alle, [&](const PdfRechteck& r) { return r.schneidet(dort); })) freie.push_back(weg);
  }
  return freie;
}

std::vector<FormFeldPtr> tabFolge(const std::vector<FormFeldPtr>& felder, bool spalten, int seitendrehung) {
  const int drehung = leserichtung(felder, seitendrehung);
  // Overlapping fields can make this order contradict itself. Sorting a list then still ends with all fields in it.
  std::list<FormFeldPtr> reihe(felder.begin(), felder.end());
  reihe.sort([&](const FormFeldPtr& fa, const FormFeldPtr& fb) {
    const PdfRechteck a = gesehen(fa->rechteck, drehung), b = gesehen(fb->rechteck, drehung);
    // By rows, fields of one row go from left to right and all others from top to bottom; by
    // columns, those of one column go down and all others from left to right.
    const bool nachLinks = spalten ? !gleicheSpalte(a, b) : gleicheZeile(a, b);
    return nachLinks ? a.links < b.links : a.oben > b.oben;
  });
  return {reihe.begin(), reihe.end()};
}

bool verdeckt(const std::vector<FormFeldPtr>& felder, const PdfRechteck& etwas) {
  return std::ranges::any_of(felder, [&](const FormFeldPtr& f) {
    // An old field without fill and value lets the page show through; a new one counts even when
    // empty.
    const bool malt = f->neu || f->fuellfarbe || !f->wert.empty();
    return malt && f->sichtbarkeit != 1 && f->rechteck.erweitert(-1).schneidet(etwas);  // beside it is not on it
  });
}

}  // namespace ostrel

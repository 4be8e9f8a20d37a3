// Table rows: pieces whose cells are stacks of pieces themselves, so that a tall row can go on on the next page.
#include <algorithm>
#include <numeric>

#include "data/satz/setzer.h"

namespace ostrel::satz {
namespace {

// What all rows of a table share.
struct Mass {
  std::vector<double> breiten;
  double linie, rand, ganz;
};

// Fixed widths come first, shares divide what is left: in 500 points, a fixed 100 and shares of 1
// and 3 give 100, 100 and 300. Two fixed widths of 300 are squeezed to 250 each, and shares then
// get nothing.
std::vector<double> spaltenbreiten(const Tabelle& t, size_t anzahl, double breite) {
  std::vector<Spalte> spalten = t.spalten;
  // Columns that are not described get the defaults, one share each.
  spalten.resize(anzahl);
  double fest = 0, anteile = 0;
  for (const Spalte& s : spalten) (s.breite > 0 ? fest : anteile) += s.breite > 0 ? s.breite : std::max(s.anteil, 0.0);
  const double eng = fest > breite ? breite / fest : 1, frei = std::max(breite - fest, 0.0);
  std::vector<double> aus;
  for (const Spalte& s : spalten) {
    aus.push_back(s.breite > 0 ? s.breite * eng : anteile > 0 ? frei * std::max(s.anteil, 0.0) / anteile : 0);
  }
  return aus;
}

void zeileMalen(const Mass& mass, const std::vector<Fluss>& zellen, double hoehe, Stift& stift, double x, double y) {
  for (size_t i = 0; i < zellen.size(); ++i) {
    double oben = y + mass.rand;
    for (const Stueck& s : zellen[i]) {
      if (s.malen) s.malen(stift, x + mass.rand, oben);
      oben += s.hoehe;
    }
    if (mass.linie > 0) {
      cairo_set_source_rgb(stift.cr, 0, 0, 0);
      cairo_set_line_width(stift.cr, mass.linie);
      // The box takes the height of the whole row, so cells with little or no content are framed
      // as high as the tallest.
      cairo_rectangle(stift.cr, x, y, mass.breiten[i], hoehe);
      cairo_stroke(stift.cr);
    }
    x += mass.breiten[i];
  }
}

Stueck zeile(std::shared_ptr<const Mass> mass, std::vector<Fluss> inhalt) {
  // Shared, because both functions below hold the cells and pieces are copied, as for repeated
  // header rows.
  const auto zellen = std::make_shared<const std::vector<Fluss>>(std::move(inhalt));
  double hoehe = 0;
  for (const Fluss& z : *zellen) hoehe = std::max(hoehe, hoeheVon(z));
  hoehe += 2 * mass->rand;
  return {.hoehe = hoehe,
          .malen = [=](Stift& stift, double x, double y) { zeileMalen(*mass, *zellen, hoehe, stift, x, y); },
          .teilen = [=](double platz, bool muss) -> std::optional<std::pair<Stueck, Stueck>> {
            // Cutting a row without content would return the same row as the rest, and the page
            // loop would never end.
            if (std::all_of(zellen->begin(), zellen->end(), [](const Fluss& z) { return z.empty(); })) return {};
            // A copy, since abteilen takes pieces out of it and the cut may still be given up.
            std::vector<Fluss> rest = *zellen, hier;
            for (Fluss& z : rest) {
              const bool leer = z.empty();
              const std::vector<Stueck> passt = abteilen(z, platz - 2 * mass->rand, mass->ganz, muss);
              // One cell with content that yields nothing stops the cut for the whole row. A cell
              // that was already empty does not count.
              if (passt.empty() && !leer) return {};
              hier.emplace_back(passt.begin(), passt.end());
            }
            return std::pair(zeile(mass, std::move(hier)), zeile(mass, std::move(rest)));
          }};
}

}  // namespace

void Setzer::tabelle(const Tabelle& t, double breite, double ganz, Fluss& aus) {
  size_t anzahl = t.spalten.size();
  for (const auto& z : t.zeilen) anzahl = std::max(anzahl, z.size());
  if (anzahl == 0) return;
  const auto mass = std::make_shared<const Mass>(spaltenbreiten(t, anzahl, breite), t.linie, t.rand, ganz);
  std::shared_ptr<Fluss> kopf;
  for (size_t i = 0; i < t.zeilen.size(); ++i) {
    std::vector<Fluss> zellen(anzahl);
    for (size_t k = 0; k < t.zeilen[i].size(); ++k) {
      // Cells can hold tables themselves, which come back here with the narrower width.
      zellen[k] = setzen(t.zeilen[i][k], mass->breiten[k] - 2 * t.rand, ganz);
    }
    Stueck stueck = zeile(mass, std::move(zellen));
    if (int(i) < t.kopfzeilen) {
      if (!kopf) kopf = std::make_shared<Fluss>();
      // Copied before haftet is set. The original must not end a page, so header rows stay with
      // the first row below them.
      kopf->push_back(stueck);
      stueck.haftet = true;
    } else {
      stueck.kopf = kopf;
    }
    aus.push_back(std::move(stueck));
  }
}

}  // namespace ostrel::satz

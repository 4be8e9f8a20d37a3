/*
 * Tells whether a page shows a machine-readable code by the shape of its marks, without decoding
 * anything. The page is turned into 0 and 1, then each row into a list of edges that all finders
 * share; they step through it by twos because black runs begin at even places. Marks of QR codes
 * are gathered over the whole upright page and judged together at its end. Data Matrix and bars
 * are answered as soon as a row completes them, and are sought in all four quarter turns.
 */
#include "data/bilder/codesuche.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numeric>
#include <span>

namespace ostrel {
namespace {

// At a module of 2 pixels, a run meant to be one module wide may thus measure 1 to 3 pixels.
constexpr double SCHMALSTES = 1.5,  // module, in pixels
    ABWEICHUNG = 0.5;               // of a run, in modules

Bildpunkte schwarzweiss(const Bildpunkte& bild) {  // 1: black
  constexpr int DUNKEL = 128;
  // A fourth channel is left out, so opacity does not count as brightness.
  const int farben = std::min(bild.kanaele, 3);
  Bildpunkte aus = leeresBild(bild.breite, bild.hoehe, 1);
  for (int y = 0; y < bild.hoehe; ++y) {
    const uint8_t* p = bild.zeile(y);
    for (int x = 0; x < bild.breite; ++x, p += bild.kanaele)
      aus.zeile(y)[x] = std::accumulate(p, p + farben, 0) < DUNKEL * farben;
  }
  return aus;
}

// Where the colour changes: black runs begin at even places.
using Kanten = std::vector<int>;
// The number of edges so far tells the colour of the current run: even is white, odd is black. The
// row 0 0 1 1 1 0 gives 2 and 5. A black run that touches the right border is closed there, so the
// edges come in pairs.
void kantenLesen(const Bildpunkte& bild, int y, Kanten& aus) {
  aus.clear();
  const uint8_t* zeile = bild.zeile(y);
  for (int x = 0; x < bild.breite; ++x)
    if (zeile[x] != aus.size() % 2) aus.push_back(x);
  if (aus.size() % 2) aus.push_back(bild.breite);
}

// How wide a module is where the runs from this edge on are as many modules wide as these; else 0.
double modulbreite(const Kanten& kanten, size_t i, std::span<const int> muster) {
  // The last run needs an edge at its end, so one more edge than runs must be left.
  if (i + muster.size() >= kanten.size()) return 0;
  // The mean over all the runs: edges 10, 12, 14, 20, 22, 24 span 14 pixels for the 7 modules of a
  // QR mark, so a module is 2. Each run is then held against it.
  const double modul = double(kanten[i + muster.size()] - kanten[i]) / std::accumulate(muster.begin(), muster.end(), 0);
  if (modul < SCHMALSTES) return 0;
  for (const int soll : muster) {
    if (std::fabs(kanten[i + 1] - kanten[i] - soll * modul) > ABWEICHUNG * modul) return 0;
    ++i;
  }
  return modul;
}

// ---------------------------------------------------------------- QR: three squares within squares

constexpr int SUCHMARKE[] = {1, 1, 3, 1, 1};

// The middle of a mark and its module, in pixels.
struct Marke {
  double x = 0, y = 0, modul = 0;
};

// The same runs upwards and downwards: then answers the height of the middle, else -1.
double mitteSenkrecht(const Bildpunkte& bild, int x, int y, double modul) {
  Kanten kanten;
  // A mark reaches 3.5 modules from its middle; five leave room for a row that misses the middle
  // and for the white around it.
  const int von = std::max(0, y - int(5 * modul)), bis = std::min(bild.hoehe, y + int(5 * modul) + 1);
  for (int i = von; i < bis; ++i)
    if (bild.zeile(i)[x] != kanten.size() % 2) kanten.push_back(i);
  for (size_t i = 0; i + 5 < kanten.size(); i += 2) {
    // Only the pattern whose middle run holds the row y belongs to the mark that was found across.
    if (y < kanten[i + 2] || y >= kanten[i + 3]) continue;
    const double hoch = modulbreite(kanten, i, SUCHMARKE);
    return std::fabs(hoch - modul) < 0.3 * modul ? (kanten[i + 2] + kanten[i + 3]) / 2.0 : -1;
  }
  return -1;
}

void markenSuchen(const Bildpunkte& bild, int y, const Kanten& kanten, std::vector<Marke>& marken) {
  for (size_t i = 0; i + 5 < kanten.size(); i += 2) {
    const double modul = modulbreite(kanten, i, SUCHMARKE), x = (kanten[i + 2] + kanten[i + 3]) / 2.0;
    const double mitte = modul > 0 ? mitteSenkrecht(bild, int(x), y, modul) : -1;
    // The inner square is three modules high, so many rows cross the same mark; it is kept once,
    // because mitQr tries all triples.
    const auto dieselbe = [&](const Marke& m) { return std::hypot(m.x - x, m.y - mitte) < 2 * modul; };
    if (mitte >= 0 && std::ranges::none_of(marken, dieselbe)) marken.push_back({x, mitte, modul});
  }
}

// In three corners of a square.
bool istQr(const Marke& ecke, const Marke& a, const Marke& b) {
  // Between the middles of two marks lie 14 modules in the smallest QR code, of 21 modules, and
  // 170 in the largest, of 177.
  constexpr double KLEINSTER = 12, GROESSTER = 175;  // modules between them
  const double ax = a.x - ecke.x, ay = a.y - ecke.y, bx = b.x - ecke.x, by = b.y - ecke.y, lang = std::hypot(ax, ay);
  const auto gleich = [](double x, double y) { return std::fabs(x - y) < 0.15 * std::max(x, y); };
  // Both sides must be about equally long and, as their scalar product is near 0, at a right
  // angle. That holds for any rotation, so tilted codes pass here as well.
  return lang > KLEINSTER * ecke.modul && lang < GROESSTER * ecke.modul && gleich(lang, std::hypot(bx, by)) &&
         std::fabs(ax * bx + ay * by) < 0.15 * lang * lang && std::fabs(a.modul - ecke.modul) < 0.3 * ecke.modul &&
         std::fabs(b.modul - ecke.modul) < 0.3 * ecke.modul;
}

// Any mark may be the corner; comparing the addresses takes each pair of the others only once.
bool mitQr(const std::vector<Marke>& marken) {
  for (const Marke& ecke : marken)
    for (const Marke& a : marken)
      for (const Marke& b : marken)
        if (&a < &b && &a != &ecke && &b != &ecke && istQr(ecke, a, b)) return true;
  return false;
}

// ---------------------------------------------------------------- Data Matrix: two solid edges, two dashed ones

bool durchgehend(const Bildpunkte& bild, double x, double y, double dx, double dy, double lang) {
  // Share of white pixels that a solid line may have: 2 of 40. A line that leaves the picture does
  // not count at all.
  constexpr double LUECKEN = 0.05;
  int fehlt = 0;
  for (int i = 0; i < int(lang); ++i) {
    const int px = int(x + dx * i), py = int(y + dy * i);
    if (px < 0 || py < 0 || px >= bild.breite || py >= bild.hoehe) return false;
    fehlt += !bild.zeile(py)[px];
  }
  return fehlt <= LUECKEN * lang;
}

// Its upper edge is dashed, its left and lower ones are solid.
bool mitDataMatrix(const Bildpunkte& bild, int y, const Kanten& kanten) {
  constexpr int STRICHE = 5;
  constexpr int STRICH[] = {1, 1};
  for (size_t i = 0; i + 2 * STRICHE <= kanten.size(); i += 2) {
    const double modul = modulbreite(kanten, i, STRICH);
    // Less white than this before the dash means that it is probably not the first one, and the
    // side would come out too short.
    if (modul <= 0 || (i > 0 && kanten[i] - kanten[i - 1] < SCHMALSTES * modul)) continue;
    size_t ende = i + 1;  // of the last dash
    // Whether the run from edge k on is about one module wide. The loop takes a gap and the dash
    // behind it together, so ende stays at the end of a dash.
    const auto weiter = [&](size_t k) {
      return k + 1 < kanten.size() && std::fabs(kanten[k + 1] - kanten[k] - modul) <= ABWEICHUNG * modul;
    };
    while (weiter(ende) && weiter(ende + 1)) ende += 2;
    const int striche = int(ende - i + 1) / 2;
    // The dashed edge begins black and ends with a white module, which is added here. Five dashes
    // of module 2 end after 18 pixels, and the side is 20, or ten modules. The line down the left
    // edge runs through the middle of its module.
    const double seite = kanten[ende] - kanten[i] + modul, links = kanten[i] + modul / 2;
    if (striche < STRICHE || !durchgehend(bild, links, y, 0, 1, seite - 1.5 * modul)) continue;
    int wechsel = 0;
    const int rechts = int(kanten[i] + seite - modul / 2), unten = int(y + seite - modul);
    if (rechts >= bild.breite || unten >= bild.hoehe) continue;
    for (int k = y + 1; k <= unten; ++k) wechsel += bild.zeile(k)[rechts] != bild.zeile(k - 1)[rechts];
    // The right edge is dashed as well: a side of 2 * striche modules changes colour one time
    // less. For five dashes that is 9, and 7 to 11 are accepted.
    if (std::abs(wechsel - (2 * striche - 1)) > 2) continue;
    // The row y may cross the upper edge anywhere within its module, so the lower edge is tried at
    // three heights.
    for (const double hoch : {0.0, -0.5, 0.5})
      if (durchgehend(bild, links, unten + hoch * modul, 1, 0, seite - 1.5 * modul)) return true;
  }
  return false;
}

// ---------------------------------------------------------------- PDF417 and Code 128: how their bars begin

constexpr int PDF417[] = {8, 1, 1, 1, 1, 1, 1, 3};
// The three start characters of Code 128, each of three bars and three gaps.
constexpr int CODE128[][6] = {{2, 1, 1, 4, 1, 2}, {2, 1, 1, 2, 1, 4}, {2, 1, 1, 2, 3, 2}};

// The start of PDF417 is enough by itself. That of Code 128 is shorter and counts only if it and
// the next three characters are each 11 modules wide, give or take one. Answers the module, or 0.
double balkenAb(const Kanten& kanten, size_t i) {
  if (const double modul = modulbreite(kanten, i, PDF417); modul > 0) return modul;
  for (const auto& anfang : CODE128) {
    const double modul = modulbreite(kanten, i, anfang);
    if (modul <= 0) continue;
    constexpr size_t ZEICHEN = 4, LAEUFE = 6;  // each is 11 modules wide
    size_t k = i;
    while (k < i + ZEICHEN * LAEUFE && k + LAEUFE < kanten.size() &&
           std::fabs(kanten[k + LAEUFE] - kanten[k] - 11 * modul) < modul)
      k += LAEUFE;
    if (k == i + ZEICHEN * LAEUFE) return modul;
  }
  return 0;
}

// x is the left edge in the row where the start was last seen, von the first such row and bis the
// last.
struct Balkenanfang {
  int x = 0, von = 0, bis = 0;  // rows
};

// Bars are high: each row begins as the one above it.
bool mitBalken(int y, const Kanten& kanten, std::vector<Balkenanfang>& anfaenge) {
  constexpr int GESTOERT = 3;  // rows
  constexpr double HOCH = 9;   // modules
  // A start last seen three rows above can still go on, so two disturbed rows do not break it;
  // after that it is dropped.
  std::erase_if(anfaenge, [&](const Balkenanfang& a) { return y - a.bis > GESTOERT; });
  for (size_t i = 0; i < kanten.size(); i += 2) {
    const double modul = balkenAb(kanten, i);
    if (modul <= 0) continue;
    // x follows from row to row, so slightly slanted bars are still recognised as the same.
    const auto da = std::ranges::find_if(anfaenge, [&](const auto& a) { return std::abs(a.x - kanten[i]) <= 1; });
    if (da == anfaenge.end()) {
      anfaenge.push_back({kanten[i], y, y});
      continue;
    }
    *da = {kanten[i], da->von, y};
    // At a module of 2 pixels the start must go on for 18 rows, which keeps a chance pattern in a
    // single row from counting.
    if (y - da->von >= HOCH * modul) return true;
  }
  return false;
}

}  // namespace

bool zeigtCode(const Bildpunkte& seite) {
  Bildpunkte bild = schwarzweiss(seite);
  std::vector<Marke> marken;
  Kanten kanten;
  for (int viertel = 0; viertel < 4; ++viertel) {
    // Begun anew for each turn, since its rows and columns mean nothing in the turned picture.
    std::vector<Balkenanfang> anfaenge;
    for (int y = 0; y < bild.hoehe; ++y) {
      kantenLesen(bild, y, kanten);
      // The square marks look alike after a quarter turn and istQr accepts any rotation, so one
      // pass is enough.
      if (viertel == 0) markenSuchen(bild, y, kanten, marken);
      if (mitDataMatrix(bild, y, kanten) || mitBalken(y, kanten, anfaenge)) return true;
    }
    if (viertel == 0 && mitQr(marken)) return true;
    bild = gedreht(bild, 1);
  }
  return false;
}

}  // namespace ostrel

/*
 * Takes rectangles out of a path and writes what remains as operators for a content stream. The
 * path is first flattened into straight lines in page coordinates, where the rectangles lie. Areas
 * to fill or to clip by are then cut as polygons, while strokes lose pieces of their segments.
 * Schreiber takes the remaining points back through the inverse of the object's matrix. Fill,
 * stroke and clip come out as paths of their own, in that order, because after the cutting they no
 * longer share an outline.
 */
#include "data/pdf_roh/inhalt/pfad_schnitt.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/pdf_roh/inhalt/inhalt_umbau.h"

namespace ostrel {

namespace {

// WEIT serves as the far side of strips that have no end. NICHTS is a fraction of a segment, not a
// length on the page.
constexpr double WEIT = 1e9, NICHTS = 1e-9;

// One side of a clipping rectangle: keeps the points on one side of a straight line (Sutherland and Hodgman's way).
Linienzug halbiert(const Linienzug& ring, double PdfPunkt::*achse, double kante, bool darueber) {
  Linienzug aus;
  const auto drin = [&](PdfPunkt p) { return darueber ? p.*achse >= kante : p.*achse <= kante; };
  for (size_t i = 0; i < ring.size(); ++i) {
    const PdfPunkt p = ring[i], q = ring[(i + 1) % ring.size()];
    if (drin(p)) aus.push_back(p);
    // p and q lie on different sides here, so the divisor is not zero. From x = 0 to x = 10 with
    // the edge at 4 the factor is 0.4.
    if (drin(p) != drin(q)) aus.push_back(p + (q - p) * ((kante - p.*achse) / (q.*achse - p.*achse)));
  }
  return aus;
}

// Each cut works on what the one before left. A concave shape that falls apart remains one ring,
// its parts joined by lines along the edge.
Linienzug ringInRechteck(Linienzug ring, const PdfRechteck& r) {
  ring = halbiert(ring, &PdfPunkt::x, r.links, true);
  ring = halbiert(ring, &PdfPunkt::x, r.rechts, false);
  ring = halbiert(ring, &PdfPunkt::y, r.unten, true);
  return halbiert(ring, &PdfPunkt::y, r.oben, false);
}

std::optional<Strecke> innenBereich(PdfPunkt p, PdfPunkt q, const PdfRechteck& r) {
  const PdfPunkt d = q - p;
  double t0 = 0, t1 = 1;
  // A point at t is inside while t * richtung <= platz holds for the four sides. From x = 0 to 10
  // with sides at 2 and 6, -2 / -10 gives t0 = 0.2 and 6 / 10 gives t1 = 0.6.
  for (const auto& [richtung, platz] : {std::pair{-d.x, p.x - r.links}, std::pair{d.x, r.rechts - p.x},
                                        std::pair{-d.y, p.y - r.unten}, std::pair{d.y, r.oben - p.y}}) {
    if (richtung == 0) {
      if (platz < 0) return {};
      continue;
    }
    const double t = platz / richtung;
    if (richtung < 0)
      t0 = std::max(t0, t);
    else
      t1 = std::min(t1, t);
  }
  if (t1 - t0 <= NICHTS) return {};
  return Strecke{t0, t1};
}

void kurve(Linienzug& zug, PdfPunkt a, PdfPunkt b, PdfPunkt c) {
  const PdfPunkt p = zug.back();
  const double laenge = abstand(p, a) + abstand(a, b) + abstand(b, c);
  const int teile = int(std::clamp(std::sqrt(laenge) * 2, 12.0, 100.0));
  for (int i = 1; i <= teile; ++i) {
    const double t = double(i) / teile, u = 1 - t;
    zug.push_back(u * u * u * p + 3 * u * u * t * a + 3 * u * t * t * b + t * t * t * c);
  }
}

// Straight lines on the page. What is closed ends where it began.
std::vector<Linienzug> flach(const Malobjekt& o) {
  std::vector<Linienzug> zuege;
  const auto punkt = [&](size_t i) { return o.matrix.punkt(o.punkte[i].x, o.punkte[i].y); };
  for (size_t i = 0; i < o.punkte.size(); ++i) {
    if (o.punkte[i].art == PfadPunkt::Art::anfang || zuege.empty()) {
      zuege.push_back({punkt(i)});
      continue;
    }
    Linienzug& zug = zuege.back();
    if (o.punkte[i].art == PfadPunkt::Art::kurve && i + 2 < o.punkte.size()) {
      kurve(zug, punkt(i), punkt(i + 1), punkt(i + 2));
      i += 2;
    } else {
      zug.push_back(punkt(i));
    }
    if (o.punkte[i].zu && zug.back() != zug.front()) zug.push_back(zug.front());
  }
  std::erase_if(zuege, [](const Linienzug& z) { return z.size() < 2; });
  return zuege;
}

class Schreiber {
 public:
  explicit Schreiber(const PdfMatrix& zurueck) : _zurueck(zurueck) {}

  void zug(const Linienzug& punkte, bool geschlossen) {
    for (size_t i = 0; i < punkte.size(); ++i) text += ort(_zurueck.punkt(punkte[i])) + (i == 0 ? "m " : "l ");
    if (geschlossen) text += "h ";
  }
  // Programs fit rectangles to whole pixels, but no other shapes: they have to stay what they are.
  void ring(Linienzug punkte) {
    for (PdfPunkt& p : punkte) p = _zurueck.punkt(p);
    // The h at the end closes the ring, so a repeated first point goes; the five points of a
    // closed rectangle become the four tested below.
    if (punkte.size() > 4 && punkte.front() == punkte.back()) punkte.pop_back();
    const PdfRechteck r = PdfRechteck::ausPunkten(punkte);
    const auto ecke = [&](PdfPunkt p) {
      return (p.x == r.links || p.x == r.rechts) && (p.y == r.unten || p.y == r.oben);
    };
    // A line there and back has its points in the corners, too.
    const auto kante = [&](size_t i) {
      const PdfPunkt p = punkte[i], q = punkte[(i + 1) % 4];
      return (p.x == q.x) != (p.y == q.y);
    };
    if (punkte.size() == 4 && std::ranges::all_of(punkte, ecke) && kante(0) && kante(1) && kante(2) && kante(3)) {
      // Which way round it runs decides whether it fills or is a hole.
      const PdfPunkt a = punkte[1] - punkte[0], b = punkte[2] - punkte[1];
      // The sign of the cross product tells the direction: 0,0 10,0 10,5 gives 50 and "0 0 10 5
      // re"; the other way round, "0 5 10 -5 re" starts at the top and runs clockwise.
      const bool linksherum = a.x * b.y - a.y * b.x >= 0;
      text += linksherum ? ort({r.links, r.unten}) + ort({r.breite(), r.hoehe()})
                         : ort({r.links, r.oben}) + ort({r.breite(), -r.hoehe()});
      text += "re ";
      return;
    }
    for (size_t i = 0; i < punkte.size(); ++i) text += ort(punkte[i]) + (i == 0 ? "m " : "l ");
    text += "h ";
  }
  std::string text{};

 private:
  static std::string ort(PdfPunkt p) { return inhaltZahl(p.x) + " " + inhaltZahl(p.y) + " "; }

  const PdfMatrix _zurueck;
};

// A closed polygon without the rectangle: up to four of them.
std::vector<Linienzug> ringOhneRechteck(const Linienzug& ring, const PdfRechteck& r) {
  const PdfRechteck box = PdfRechteck::ausPunkten(ring);
  if (box.rechts <= r.links || box.links >= r.rechts || box.oben <= r.unten || box.unten >= r.oben) return {ring};
  std::vector<Linienzug> aus;
  // Left and right strips take the full height, those below and above just the width between them:
  // the parts don't overlap, so no area is covered twice.
  for (const PdfRechteck& seite :
       {PdfRechteck{-WEIT, -WEIT, r.links, WEIT}, PdfRechteck{r.rechts, -WEIT, WEIT, WEIT},
        PdfRechteck{r.links, -WEIT, r.rechts, r.unten}, PdfRechteck{r.links, r.oben, r.rechts, WEIT}}) {
    Linienzug teil = ringInRechteck(ring, seite);
    if (teil.size() > 2) aus.push_back(std::move(teil));
  }
  return aus;
}

std::vector<Linienzug> flaechenOhne(const std::vector<Linienzug>& zuege, const std::vector<PdfRechteck>& flaechen) {
  std::vector<Linienzug> ringe;
  std::ranges::copy_if(zuege, std::back_inserter(ringe), [](const Linienzug& z) { return z.size() > 2; });
  for (const PdfRechteck& f : flaechen) {
    std::vector<Linienzug> neu;
    for (const Linienzug& r : ringe) std::ranges::move(ringOhneRechteck(r, f), std::back_inserter(neu));
    ringe = std::move(neu);
  }
  return ringe;
}

// A stroke reaches half its width into a rectangle beside it.
std::vector<PdfRechteck> verbreitert(PdfPunkt p, PdfPunkt q, std::vector<PdfRechteck> flaechen, double halb) {
  const double laenge = abstand(p, q);
  // A level line needs room above and below but none at its ends: from 0,0 to 10,0 with halb = 1,
  // x is 0 and y is 1. A segment without length gets it on both axes.
  const double x = laenge > 0 ? halb * std::fabs(q.y - p.y) / laenge : halb;
  const double y = laenge > 0 ? halb * std::fabs(q.x - p.x) / laenge : halb;
  for (PdfRechteck& f : flaechen) f = {f.links - x, f.unten - y, f.rechts + x, f.oben + y};
  return flaechen;
}

struct Linienrest {
  Linienzug zug{};
  double weg = 0;  // from the start of its line to its own, in user space
};

// The pieces of p–q outside of all rectangles, in order.
std::vector<Strecke> ausserhalb(PdfPunkt p, PdfPunkt q, const std::vector<PdfRechteck>& rechtecke) {
  std::vector<Strecke> innen, aus;
  for (const PdfRechteck& r : rechtecke)
    if (const auto teil = innenBereich(p, q, r)) innen.push_back(*teil);
  std::ranges::sort(innen);
  double ort = 0;
  for (const auto& [von, bis] : innen) {
    if (von > ort + NICHTS) aus.emplace_back(ort, von);
    // A rectangle may end within a former one, hence the maximum: 0.2 to 0.7 and 0.3 to 0.5 leave
    // 0 to 0.2 and 0.7 to 1.
    ort = std::max(ort, bis);
  }
  if (ort < 1 - NICHTS) aus.emplace_back(ort, 1);
  return aus;
}

void linienOhne(const Linienzug& zug, const std::vector<PdfRechteck>& flaechen, const Malobjekt& o,
                const PdfMatrix& zurueck, std::vector<Linienrest>& aus) {
  const size_t erste = aus.size();
  const double halb = halbeStrichbreite(o);
  Linienrest lauf;
  double weg = 0;
  const auto fertig = [&] {
    if (lauf.zug.size() > 1) aus.push_back(lauf);
    lauf.zug.clear();
  };
  for (size_t i = 0; i + 1 < zug.size(); ++i) {
    const PdfPunkt p = zug[i], q = zug[i + 1];
    // Dashes are measured in user space, before the matrix, so the way along the line is too.
    const double laenge = o.strichelung ? abstand(zurueck.punkt(p), zurueck.punkt(q)) : 0;
    const auto teile = ausserhalb(p, q, verbreitert(p, q, flaechen, halb));
    if (teile.empty()) fertig();
    for (const auto& [t0, t1] : teile) {
      // A piece that begins at 0 goes on with the current run, which keeps the join at the corner.
      if (t0 > 0 || lauf.zug.empty()) {
        fertig();
        lauf.zug.push_back(p + (q - p) * t0);
        lauf.weg = weg + laenge * t0;
      }
      // Takes q itself where nothing is cut, since the test for a closed line compares end points
      // exactly.
      lauf.zug.push_back(t1 < 1 ? p + (q - p) * t1 : q);
      if (t1 < 1) fertig();
    }
    weg += laenge;
  }
  fertig();
  // A closed line keeps its corner where it began; dashes start anew there.
  const bool geschlossen = zug.size() > 2 && zug.front() == zug.back() && !o.strichelung;
  if (!geschlossen || aus.size() < erste + 2) return;
  Linienzug &anfang = aus[erste].zug, &ende = aus.back().zug;
  // The two pieces belong together only if neither lost the corner; the shared point is then taken
  // once.
  if (anfang.front() != zug.front() || ende.back() != zug.back()) return;
  ende.insert(ende.end(), anfang.begin() + 1, anfang.end());
  aus.erase(aus.begin() + long(erste));
}

std::string strichelungText(const Strichelung& s, double weg) {
  std::string t = "[";
  for (const double l : s.laengen) t += inhaltZahl(l) + " ";
  // Moving the phase by weg keeps the pattern in place: with lengths 3 and 2 and beginn 0, a piece
  // that begins at 12 starts 2 into a dash.
  return t + "] " + inhaltZahl(s.beginn + weg) + " d ";
}

}  // namespace

double halbeStrichbreite(const Malobjekt& o) {
  // The root of the determinant is the mean scale: a width of 1 under a matrix that scales by 2
  // and 8 counts as 4, half of it 2.
  return o.strich ? o.strichbreite * std::sqrt(std::fabs(o.matrix.determinante())) / 2 : 0;
}

bool istRechteck(const Malobjekt& o) {
  // Four corners and perhaps the first one again.
  if (o.punkte.size() > 5) return false;
  std::set<long> xs, ys;
  for (const PfadPunkt& p : o.punkte) {
    if (p.art == PfadPunkt::Art::kurve) return false;
    const PdfPunkt q = o.matrix.punkt(p.x, p.y);
    xs.insert(std::lround(q.x * 100));
    ys.insert(std::lround(q.y * 100));
  }
  return xs.size() <= 2 && ys.size() <= 2;
}

std::string pfadOhne(const Inhaltsstrom& strom, const Malobjekt& o, const std::vector<PdfRechteck>& flaechen) {
  const std::optional<PdfMatrix> zurueck = o.matrix.umkehrung();
  // Without an inverse there are no lines to write back: fill and stroke vanish, and a clip
  // becomes an empty one.
  const std::vector<Linienzug> zuege = zurueck ? flach(o) : std::vector<Linienzug>();
  Schreiber s(zurueck.value_or(PdfMatrix()));
  const bool beides = o.fuellung || o.beschneidet;
  const std::vector<Linienzug> ringe = beides ? flaechenOhne(zuege, flaechen) : std::vector<Linienzug>();
  if (o.fuellung && !ringe.empty()) {
    for (const Linienzug& r : ringe) s.ring(r);
    s.text += o.befehl.name.ends_with('*') ? "f* " : "f ";
  }
  if (o.strich) {
    std::vector<Linienrest> linien;
    for (const Linienzug& z : zuege) linienOhne(z, flaechen, o, *zurueck, linien);
    for (const Linienrest& l : linien) {
      // The d must come before the path begins, so every dashed piece is a path with its own S.
      if (o.strichelung) s.text += strichelungText(*o.strichelung, l.weg);  // each goes on where the whole line was
      s.zug(l.zug, l.zug.size() > 2 && l.zug.front() == l.zug.back());
      if (o.strichelung) s.text += "S ";
    }
    if (!linien.empty()) s.text += o.strichelung ? strichelungText(*o.strichelung, 0) : "S ";
  }
  if (o.beschneidet) {
    for (const Linienzug& r : ringe) s.ring(r);
    // Leaving the clip out would let everything show that it hid, so an empty one is written
    // instead.
    if (ringe.empty()) s.text += "0 0 0 0 re ";
    const bool geradeUngerade =
        std::ranges::any_of(o.bau, [&](const InhaltOrt& ort) { return strom.text(ort) == "W*"; });
    s.text += geradeUngerade ? "W* n " : "W n ";
  }
  return s.text;
}

}  // namespace ostrel

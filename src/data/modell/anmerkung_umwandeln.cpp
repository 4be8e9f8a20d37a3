// Annotations turned into other kinds, and the look of one given to others.
#include <algorithm>
#include <cmath>
#include <functional>
#include <numbers>

#include "data/modell/anmerkung_anordnen.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Opaque ARGB colours: blue for a rectangle made from a link, red for one made from a redaction
// and for a new redaction.
constexpr Farbe BLAU = 0xFF1565C0, ROT = 0xFFD32F2F;

// Takes the corners from the frame around all points, so the direction in which the shape was
// dragged makes no difference.
std::vector<PdfPunkt> zweiEcken(const Anmerkung& a) {
  const auto [obenLinks, untenRechts] = a.rahmen().ecken();
  return {obenLinks, untenRechts};
}

// An open line, without a last point that only closes it; empty for other kinds.
std::vector<PdfPunkt> zugPunkte(const Anmerkung& a) {
  if (a.art != AnmerkungsArt::streckenzug && a.art != AnmerkungsArt::polylinie) return {};
  std::vector<PdfPunkt> punkte = a.punkte;
  // The size check keeps a line of two equal points at two points. For A, B, C, A the result is A,
  // B, C.
  if (punkte.size() > 2 && punkte.back() == punkte.front()) punkte.pop_back();
  return punkte;
}

// Builds the new annotation from scratch instead of copying it, so a field not listed here falls
// back to its default, among them replies, review status, lock and name. The text of a measurement
// is dropped. Whether the fill survives depends on the target kind, not the source.
AnmerkungPtr alsArt(const Anmerkung& a, AnmerkungsArt art, std::vector<PdfPunkt> punkte,
                    const std::function<void(AnmerkungsDaten&)>& mehr = {}) {
  AnmerkungsDaten neu{.art = art,
                      .punkte = std::move(punkte),
                      .farbe = a.farbe,
                      .breite = a.breite,
                      .text = istMessung(a.art) ? "" : a.text,
                      .gefuellt = fuellbar(art) && a.gefuellt,
                      .deckkraft = a.deckkraft,
                      .autor = a.autor,
                      .ebene = a.ebene,
                      .druckbar = a.druckbar,
                      .fuellfarbe = a.fuellfarbe,
                      .strichmuster = a.strichmuster,
                      .wolkig = art == AnmerkungsArt::vieleck ? a.wolkig : 0};
  // Runs last, so the caller's changes win over the values taken from the source.
  if (mehr) mehr(neu);
  return neueAnmerkung(std::move(neu));
}

bool hatSchrift(AnmerkungsArt art) {
  return art == AnmerkungsArt::text || art == AnmerkungsArt::textkasten || art == AnmerkungsArt::legende;
}

}  // namespace

// Returns the outline as polygon corners without repeating the first one. An empty result covers
// both a kind without an outline and a polygon with too few points, so callers need just one
// check.
std::vector<PdfPunkt> konturPunkte(const Anmerkung& a) {
  const PdfRechteck r = a.rahmen();
  switch (a.art) {
    case AnmerkungsArt::rechteck:
    case AnmerkungsArt::wolke:
      return {{r.links, r.oben}, {r.rechts, r.oben}, {r.rechts, r.unten}, {r.links, r.unten}};
    case AnmerkungsArt::ellipse: {
      constexpr int ecken = 32;
      std::vector<PdfPunkt> aus;
      for (int i = 0; i < ecken; ++i) {
        // Starts at the top and runs clockwise like the rectangle above: i = 0 gives the angle
        // pi/2, i = 8 gives 0, the rightmost point.
        const double t = std::numbers::pi / 2 - i * 2 * std::numbers::pi / ecken;
        aus.push_back(r.mitte() + PdfPunkt{std::cos(t) * r.breite() / 2, std::sin(t) * r.hoehe() / 2});
      }
      return aus;
    }
    case AnmerkungsArt::vieleck:
      return a.punkte.size() > 2 ? a.punkte : std::vector<PdfPunkt>();
    default:
      return {};
  }
}

// Null for a polygon, and for whatever yields fewer than three distinct corners to span an area. A
// polyline A, B, A loses its closing point in zugPunkte, leaves two points and is refused.
AnmerkungPtr alsVieleck(const Anmerkung& a) {
  if (a.art == AnmerkungsArt::vieleck) return nullptr;
  std::vector<PdfPunkt> punkte = konturPunkte(a);
  if (punkte.empty()) punkte = zugPunkte(a);
  return punkte.size() > 2 ? alsArt(a, AnmerkungsArt::vieleck, std::move(punkte)) : nullptr;
}

// A line or arrow becomes a polyline of two points that keeps its line ends; a shape with an
// outline becomes a closed one. Null for other kinds, including a polyline itself.
AnmerkungPtr alsStreckenzug(const Anmerkung& a) {
  if (a.art == AnmerkungsArt::linie || a.art == AnmerkungsArt::pfeil) {
    if (a.punkte.size() < 2) return nullptr;
    return alsArt(a, AnmerkungsArt::streckenzug, {a.punkte.front(), a.punkte.back()}, [&](AnmerkungsDaten& neu) {
      // The stored fields anfang and ende may be empty; these methods give a definite style for
      // the annotation as it stands.
      neu.anfang = a.linienAnfang();
      neu.ende = a.linienEnde();
      neu.anfangSkala = a.anfangSkala;
      neu.endeSkala = a.endeSkala;
    });
  }
  std::vector<PdfPunkt> punkte = konturPunkte(a);
  if (punkte.empty()) return nullptr;
  // A polyline is open by nature, so the first corner is repeated to draw the last side. A
  // rectangle gives five points; alsVieleck removes the fifth again on the way back.
  punkte.push_back(punkte.front());
  return alsArt(a, AnmerkungsArt::streckenzug, std::move(punkte));
}

// One line per side, or an empty list when the kind does not fit or there are too many sides. Each
// line takes its look from alsArt; the line ends of a polyline are not passed on.
std::vector<AnmerkungPtr> alsLinien(const Anmerkung& a) {
  constexpr size_t meisteSeiten = 12, meistePunkte = 51;
  // zugPunkte only decides the kind here. The original points are used, because a repeated last
  // point stands for a side that must become a line too.
  std::vector<PdfPunkt> punkte = zugPunkte(a).empty() ? konturPunkte(a) : a.punkte;
  if (zugPunkte(a).empty()) {
    // An ellipse, with its 32 corners, is refused here.
    if (punkte.size() > meisteSeiten || punkte.empty()) return {};
    punkte.push_back(punkte.front());
  }
  std::vector<AnmerkungPtr> aus;
  // The limit sits in the loop condition, so a polyline with more than 51 points yields nothing
  // instead of its first 50 lines.
  for (size_t i = 1; i < punkte.size() && punkte.size() <= meistePunkte; ++i) {
    aus.push_back(alsArt(a, AnmerkungsArt::linie, {punkte[i - 1], punkte[i]}));
  }
  return aus;
}

// Leaves out the source's text, since for a link that is the target, as alsLink stores it.
AnmerkungPtr alsRechteck(const Anmerkung& a) {
  if (a.art != AnmerkungsArt::link && a.art != AnmerkungsArt::schwaerzung) return nullptr;
  return neueAnmerkung({.art = AnmerkungsArt::rechteck,
                        .punkte = zweiEcken(a),
                        .farbe = a.art == AnmerkungsArt::link ? BLAU : ROT,
                        .breite = 2,
                        .autor = a.autor,
                        .ebene = a.ebene});
}

AnmerkungPtr alsSchwaerzung(const Anmerkung& a) {
  if (a.art != AnmerkungsArt::rechteck) return nullptr;
  return neueAnmerkung({.art = AnmerkungsArt::schwaerzung, .punkte = zweiEcken(a), .farbe = ROT, .breite = 2});
}

AnmerkungPtr alsLink(const Anmerkung& a, std::string_view ziel) {
  const std::string text = getrimmt(ziel);
  // A target of blanks only is empty after trimming and gives null, so no link without a target is
  // made.
  if (a.art != AnmerkungsArt::rechteck || text.empty()) return nullptr;
  return neueAnmerkung({.art = AnmerkungsArt::link,
                        .punkte = zweiEcken(a),
                        .farbe = a.farbe,
                        .breite = 2,
                        .text = text,
                        .autor = a.autor,
                        .ebene = a.ebene});
}

// ---------------------------------------------------------------- the look of one for others

AnmerkungsStil stilVon(const Anmerkung& a) {
  // The values are assigned by position, so their order must match the fields of AnmerkungsStil.
  AnmerkungsStil s{a.farbe, a.breite, a.deckkraft, a.gefuellt, a.fuellfarbe, a.strichmuster, a.wolkig};
  // Left unset for kinds without writing, which tells mitStil and mitTextformat to leave the
  // target's font alone.
  if (hatSchrift(a.art)) s.schrift = AnmerkungsStil::Schrift{a.format, a.schriftgroesse, a.textfarbe};
  return s;
}

// The colour is passed on to every kind, the rest only where the target kind supports it;
// unsupported fields keep their old values. If nothing differs, kopie returns the same object.
AnmerkungPtr mitAussehen(const Anmerkung& a, const AnmerkungsStil& s) {
  return a.kopie([&](AnmerkungsDaten& k) {
    k.farbe = s.farbe;
    if (!istMarkierung(a.art) && !perTipp(a.art)) k.breite = s.breite;
    if (fuellbar(a.art)) {
      k.gefuellt = s.gefuellt;
      k.fuellfarbe = s.fuellfarbe;
    }
    if (hatDeckkraft(a.art)) k.deckkraft = s.deckkraft;
    if (a.musterfaehig()) k.strichmuster = s.strichmuster;
    if (a.wolkenfaehig()) k.wolkig = s.wolkig;
  });
}

AnmerkungPtr mitStil(const Anmerkung& a, const AnmerkungsStil& s) {
  return mitAussehen(a, s)->kopie([&](AnmerkungsDaten& k) {
    // Only the format is taken over; font size and text colour stay those of the target.
    // mitTextformat is the one that passes on all three.
    if (hatSchrift(a.art) && s.schrift) k.format = s.schrift->format;
  });
}

AnmerkungPtr mitTextformat(const Anmerkung& a, const AnmerkungsStil& s) {
  if (!hatSchrift(a.art) || !s.schrift) return a.shared_from_this();
  return a.kopie([&](AnmerkungsDaten& k) {
    k.format = s.schrift->format;
    k.schriftgroesse = s.schrift->groesse;
    // A style without its own text colour leaves the target's as it is, instead of clearing it.
    if (s.schrift->farbe) k.textfarbe = s.schrift->farbe;
  });
}

// Mirrors about the centre of the annotation's own frame, so the frame stays in place. With x from
// 100 to 200 the centre is 150, and a point at 120 moves to 180.
AnmerkungPtr gespiegelt(const Anmerkung& a, bool waagrecht) {
  if (!lageAenderbar(a)) return a.shared_from_this();
  const PdfPunkt mitte = a.rahmen().mitte();
  std::vector<PdfPunkt> punkte = a.punkte;
  for (PdfPunkt& p : punkte) (waagrecht ? p.x : p.y) = waagrecht ? 2 * mitte.x - p.x : 2 * mitte.y - p.y;
  return a.mitPunkten(std::move(punkte));
}

}  // namespace ostrel

/*
 * Picks out the drawn paths that belong to the words of a text and lets them follow when the words
 * move. The constructor collects candidates by shape and place, in the line system where text runs
 * to the right. `folgen` then compares each with the old letters from `Wortwege`, and leaves it,
 * notes it for removal or lays it anew under each run of its letters. Pictures of shadows take a
 * path of their own, in `schattenFolgen`. The page is kept by reference and has to outlive the
 * object.
 */
#include "data/seiteninhalt/text/wortgrafik.h"

#include <algorithm>
#include <cmath>

#include "data/seiteninhalt/text/verlegen.h"

namespace ostrel {

namespace {

// Shares of the font size.
constexpr double STRICH = 0.2;                            // no higher: a rule, not a colour
// For the middle of a rule: at a font size of 10, from 4 points below the baseline to 6.5 above
// it, which takes in underlines and strike-outs.
constexpr double STRICH_UNTEN = 0.4, STRICH_OBEN = 0.65;  // from the baseline
constexpr double FARBE_NIEDRIG = 0.6, FARBE_HOCH = 2;
constexpr double KANTE = 0.6;  // between the end of the letters and its own: blanks are marked, too

struct Lauf {  // neighbours on one new line
  PdfRechteck erstes{}, letztes{};
  const Wortwege::Zeichen* anfang = nullptr;
  const Wortwege::Zeichen* ende = nullptr;
};

// Judges the height alone; `folgen` checks the place along the line. At a font size of 10, boxes
// under 2 points high are rules and those between 6 and 20 are colours. Anything from 2 to 6 is
// neither.
bool liegtAuf(const PdfRechteck& box, const Wortwege::Zeichen& z) {
  const double em = z.groesse, y = box.mitte().y - z.grundlinie;
  if (box.hoehe() < STRICH * em) return y > -STRICH_UNTEN * em && y < STRICH_OBEN * em;
  return box.hoehe() > FARBE_NIEDRIG * em && box.hoehe() < FARBE_HOCH * em && box.unten < z.grundlinie + 0.1 * em &&
         box.oben > z.grundlinie + 0.4 * em;
}

// The edge of a cell goes on beside its text, in an object of its own, and its colour ends where the next cell or a
// rule between them begins; underlines and marks end with their words.
bool istVonZelle(const Inhaltsseite& seite, const Zeilensystem& system, const PdfRechteck& box,
                 const PdfRechteck& text) {
  constexpr double DICK = 3, NAH = 1;  // points
  const auto nah = [](double a, double b) { return std::fabs(a - b) < NAH; };
  // A neighbour counts only if its middle lies outside the text, so the marks of two words that
  // touch within the text do not make each other cells. A thin box needs a thin neighbour at the
  // same height, a thick one a neighbour at least as tall beside it, or one of the same width
  // above or below.
  return std::ranges::any_of(seite.strom->objekte, [&](const Malobjekt& o) {
    if (o.art != Malart::pfad || o.beschneidet) return false;
    const PdfRechteck r = system.hin.rahmen(o.grenzen);
    const bool daneben = (nah(r.links, box.rechts) || nah(r.rechts, box.links)) &&
                         (r.mitte().x < text.links || r.mitte().x > text.rechts);
    if (box.hoehe() <= DICK) return daneben && r.hoehe() < DICK && std::fabs(r.mitte().y - box.mitte().y) < NAH / 2;
    if (daneben) return r.unten < box.unten + NAH && r.oben > box.oben - NAH;
    return (nah(r.unten, box.oben) || nah(r.oben, box.unten)) && nah(r.links, box.links) && nah(r.rechts, box.rechts) &&
           r.hoehe() > DICK && (r.mitte().y < text.unten || r.mitte().y > text.oben);
  });
}

}  // namespace

Wortgrafik::Wortgrafik(const Inhaltsseite& seite, const std::vector<Absatzzeile>& zeilen, const Zeilensystem& system,
                       const Objekttexte& texte)
    : _seite(seite), _system(system), _schatten(texte.schattenbilder()), _text(system.rahmen(zeilen[0].stuecke)) {
  for (const Absatzzeile& z : zeilen) _text = _text.vereint(system.rahmen(z.stuecke));
  // One font size around the text, turned back to the page, so that paths far away are dropped
  // before anything is computed for them.
  const PdfRechteck dort = system.zurueck.rahmen(_text.erweitert(zeilen[0].stuecke[0].groesse));
  for (size_t i = 0; i < seite.strom->objekte.size(); ++i) {
    const Malobjekt& o = seite.strom->objekte[i];
    if (o.art != Malart::pfad || _schatten.contains(int(i)) || o.beschneidet || o.textclip ||
        !dort.enthaelt(o.grenzen.mitte()))
      continue;
    // Half the stroke as it appears on the page: a width of 1 under a matrix that doubles lengths
    // has the determinant 4, so 1 * 2 / 2 = 1.
    const double strich = o.strich ? o.strichbreite * std::sqrt(std::fabs(o.matrix.determinante())) / 2 : 0;
    PdfRechteck box = system.hin.rahmen(o.grenzen);
    if (o.strich && !o.fuellung && std::min(box.breite(), box.hoehe()) > 3 * strich + 1) continue;  // a drawing
    box.unten -= strich;
    box.oben += strich;
    // Drops upright rules: 1 wide and 12 high fails, since 12 / 4 is 3.
    if (box.breite() > box.hoehe() / 4) _grafiken.push_back({int(i), box});
  }
}

// It shows the old words: it moves with them while they are the same.
void Wortgrafik::schattenFolgen(InhaltLauf& lauf, const std::vector<Wortwege::Zeichen>& zeichen,
                                std::set<int>& aus) const {
  constexpr double GLEICH = 0.1;  // points
  for (const auto& [index, worte] : _schatten) {
    const PdfRechteck hier = _system.hin.rahmen(worte);
    std::optional<PdfRechteck> alt, neu;
    // As long as this holds, every letter so far has exactly one new place and `neu` is set once
    // `alt` is. That is why `neu` may be read below only after `ganz` was tested.
    bool ganz = true;
    for (const Wortwege::Zeichen& z : zeichen) {
      if (!hier.enthaelt(z.alt.mitte())) continue;
      alt = alt ? alt->vereint(z.alt) : z.alt;
      ganz = ganz && z.neu.size() == 1;
      if (ganz) neu = neu ? neu->vereint(z.neu[0]) : z.neu[0];
    }
    if (!alt) continue;
    aus.insert(index);
    // The picture cannot be redrawn, so it stays only if its words kept their size as a block; a
    // letter that is gone or divided rules that out.
    if (!ganz || std::fabs(neu->breite() - alt->breite()) > GLEICH || std::fabs(neu->hoehe() - alt->hoehe()) > GLEICH)
      lauf.umbau(_seite.index).weg.insert(index);
    else if (const PdfPunkt weg{neu->links - alt->links, neu->unten - alt->unten}; std::hypot(weg.x, weg.y) > GLEICH)
      verlegen(lauf, _seite, index, _system.hin.dann({1, 0, 0, 1, weg.x, weg.y}).dann(_system.zurueck));
  }
}

std::set<int> Wortgrafik::folgen(InhaltLauf& lauf, const Wortwege& wege) const {
  std::set<int> aus;
  if (_grafiken.empty() && _schatten.empty()) return aus;
  const std::vector<Wortwege::Zeichen> zeichen = wege.zeichen();
  schattenFolgen(lauf, zeichen, aus);
  std::vector<const Grafik*> ohneZeichen, bewegte;
  for (const Grafik& g : _grafiken) {
    const auto darauf = [&](const Wortwege::Zeichen& z) {
      return liegtAuf(g.box, z) && z.alt.mitte().x > g.box.links && z.alt.mitte().x < g.box.rechts;
    };
    const Wortwege::Zeichen *links = nullptr, *rechts = nullptr;
    for (const Wortwege::Zeichen& z : zeichen)
      if (darauf(z)) {
        if (!links || z.alt.links < links->alt.links) links = &z;
        if (!rechts || z.alt.rechts > rechts->alt.rechts) rechts = &z;
      }
    if (!links) {
      ohneZeichen.push_back(&g);
      continue;
    }
    // How far the mark reaches beyond its outermost letters. A mark from 98 to 152 on letters from
    // 100 to 150 gives -2 and 2, and both are kept at the new place.
    const double vorn = g.box.links - links->alt.links, hinten = g.box.rechts - rechts->alt.rechts;
    if (std::fabs(vorn) > KANTE * links->groesse || std::fabs(hinten) > KANTE * links->groesse ||
        istVonZelle(_seite, _system, g.box, _text))  // last: it looks through the whole page
      continue;                                      // of the page
    aus.insert(g.index);

    // All letters as they stand now, line by line from left to right: its own may have others between them.
    std::vector<std::pair<PdfRechteck, const Wortwege::Zeichen*>> neue;
    for (const Wortwege::Zeichen& z : zeichen)
      for (const PdfRechteck& r : z.neu) neue.emplace_back(r, &z);
    // Rounding to half points puts letters of one line together despite tiny differences, and the
    // minus sign puts higher lines first: bottoms of 700 and 688 give -1400 and -1376.
    std::ranges::sort(neue, {}, [](const auto& n) { return std::pair(std::round(-2 * n.first.unten), n.first.links); });
    std::vector<Lauf> laeufe;
    bool offen = false;
    for (const auto& [r, z] : neue) {
      const bool eigenes = darauf(*z);
      // A run goes on only if the letter just before was its own and stands on the same line; a
      // foreign letter or a new line begins another run.
      if (eigenes && offen && std::fabs(laeufe.back().letztes.unten - r.unten) < 0.5) {
        laeufe.back().letztes = r;
        laeufe.back().ende = z;
      } else if (eigenes) {
        laeufe.push_back({r, r, z, z});
      }
      offen = eigenes;
    }
    const Lauf ganz = laeufe.empty() ? Lauf() : laeufe[0];
    const bool bleibt = laeufe.size() == 1 && std::fabs(ganz.erstes.links - links->alt.links) < 0.01 &&
                        std::fabs(ganz.letztes.rechts - rechts->alt.rechts) < 0.01 &&
                        std::fabs(ganz.erstes.unten - links->alt.unten) < 0.01;
    if (bleibt) continue;
    bewegte.push_back(&g);
    if (laeufe.empty()) lauf.umbau(_seite.index).weg.insert(g.index);
    for (const Lauf& l : laeufe) {
      // The minimum of 0.1 keeps the width positive when the negative overhangs exceed the
      // letters.
      const double von = l.erstes.links + vorn, bis = std::max(von + 0.1, l.letztes.rechts + hinten);
      const double breiter = (bis - von) / g.box.breite(), hoch = l.erstes.unten - l.anfang->alt.unten;
      // Stretches along the line only and brings the left edge to `von`. The mark from 98 to 152,
      // with its letters now from 200 to 240, has to reach from 198 to 242: the factor is 44 / 54,
      // the shift about 118.15, and 152 lands on 242.
      const PdfMatrix weg{breiter, 0, 0, 1, von - g.box.links * breiter, hoch};
      verlegen(lauf, _seite, g.index, _system.hin.dann(weg).dann(_system.zurueck));
    }
  }
  // Office programs underline the hyphen of a divided word by itself.
  for (const Grafik* g : ohneZeichen) {
    const bool amWort = std::ranges::any_of(bewegte, [&](const Grafik* wort) {
      return std::fabs(g->box.links - wort->box.rechts) < 1 && std::fabs(g->box.mitte().y - wort->box.mitte().y) < 0.5;
    });
    // `zeichen` cannot be empty here: `amWort` needs a moved mark, and that needs a letter. So
    // this test has to come first.
    if (!amWort || g->box.breite() > KANTE * zeichen[0].groesse || istVonZelle(_seite, _system, g->box, _text))
      continue;
    lauf.umbau(_seite.index).weg.insert(g->index);
    aus.insert(g->index);
  }
  return aus;
}

}  // namespace ostrel

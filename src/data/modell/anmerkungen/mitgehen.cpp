/*
 * Carries annotations, link targets and bookmark heights along when the content of a page has
 * moved. A `Textumzug` describes the move: words with their old and new places, groups that went
 * as a whole by a matrix, and areas that stay. `umgezogen` chooses by kind: text marks and links
 * follow their words, covering areas are cut up and follow what lay below them, frames stretch,
 * and the rest is shifted. The line logic is written for horizontal text; for vertical text the
 * axes are swapped before it and swapped back after. Heights are mapped through a series of moves
 * in order, and back in reverse order.
 */
#include "data/modell/anmerkungen/mitgehen.h"

#include <algorithm>

namespace ostrel {
namespace {

using Woerter = std::vector<Textumzug::Wort>;

constexpr double SPIEL = 0.5;      // points that still count as the same place
constexpr double SCHMALSTE = 5;    // points: what is left of a divided area covers nothing below this
constexpr double UEBERHANG = 1.5;  // points that a mark reaches beyond its words
constexpr double FLACH = 1.2;      // points: what is thinner is a line

// Something without width or height is not there by this test, so callers that deal with thin
// lines widen them before they intersect.
bool da(const PdfRechteck& r, double mindestens = 0) { return r.breite() > mindestens && r.hoehe() > mindestens; }

// More than half of the lower one must overlap: beside a word 20 high, one of 10 needs over 5
// points in common. A rectangle without height therefore shares a line with nothing.
bool selbeZeile(const PdfRechteck& a, const PdfRechteck& b) {
  return std::min(a.oben, b.oben) - std::max(a.unten, b.unten) > 0.5 * std::min(a.hoehe(), b.hoehe());
}

// A word that is gone counts as moved.
bool unbewegt(const Textumzug::Wort& w) { return w.neu && w.neu->ungefaehr(w.alt, SPIEL); }

// ---------------------------------------------------------------- lines that run upwards or downwards

PdfRechteck gekippt(const PdfRechteck& r) { return {r.unten, r.links, r.oben, r.rechts}; }

// Summed over the words, so that a few single letters, higher than wide, do not decide. Without
// words the text counts as horizontal.
bool laeuftSenkrecht(const Woerter& woerter) {
  double breite = 0, hoehe = 0;
  for (const Textumzug::Wort& w : woerter) breite += w.alt.breite(), hoehe += w.alt.hoehe();
  return hoehe > breite;
}

// Swapping x and y twice gives back the start, so the same functions tip there and back. The order
// of the words stays, and with it their indices.
Woerter gekippt(Woerter woerter) {
  for (Textumzug::Wort& w : woerter) {
    w.alt = gekippt(w.alt);
    if (w.neu) w.neu = gekippt(*w.neu);
  }
  return woerter;
}

// ---------------------------------------------------------------- words

struct Stueck {  // of a mark, on one word as it stands now
  // Index in the word list, by which `zeilenAus` sorts and finds what lies between two pieces.
  size_t wort;
  PdfRechteck ort;
};
// A covered word that is gone is flagged in `woerter` but has no piece, so `leer()` asks the
// flags: a mark whose words all vanished did cover something.
struct Deckung {
  std::vector<bool> woerter;  // that are covered
  std::vector<Stueck> stuecke;
  bool bewegt = false;  // at least one of them went or is gone
  bool leer() const { return std::ranges::find(woerter, true) == woerter.end(); }
};

// A word of which only a part was marked keeps that part, unless it was rewritten. `hoch`: how far the mark may reach
// above and below it.
PdfRechteck aufWort(const PdfRechteck& marke, const Textumzug::Wort& w, double hoch) {
  // The word must still exist, `w.neu` is read without a test; `decken` makes sure of it.
  const PdfRechteck &alt = w.alt, &neu = *w.neu;
  const bool gleichBreit = std::fabs(alt.breite() - neu.breite()) < 1;
  // `aussen` is how far the mark reaches beyond the old word, negative if it ends inside. A word
  // from 100 to 140 with a mark from 110 to 141 gives -10 and 1: moved to 200 to 240, it is marked
  // from 210 to 241. Rewritten to 200 to 260, it is marked from 200 to 261, because the old inner
  // edge means nothing in new letters.
  const auto rand = [&](double aussen) {
    if (aussen >= 0) return aussen <= UEBERHANG ? aussen : 0;  // else it goes on to the next word
    return gleichBreit ? aussen : 0;
  };
  return {neu.links - rand(alt.links - marke.links), neu.unten - std::clamp(alt.unten - marke.unten, -hoch, hoch),
          neu.rechts + rand(marke.rechts - alt.rechts), neu.oben + std::clamp(marke.oben - alt.oben, -hoch, hoch)};
}

// Adds to `d`, so several marks can be gathered in one `Deckung`. A word under two marks then has
// two pieces.
void decken(Deckung& d, const PdfRechteck& marke, const Woerter& woerter) {
  std::vector<size_t> hier;
  for (size_t i = 0; i < woerter.size(); ++i) {
    const Textumzug::Wort& w = woerter[i];
    // A word counts if the mark shares 40 % of the lower of the two heights, and in width 15 % of
    // the word's height or half of its width, whichever is less. For a word 10 high and 30 wide
    // that is 1.5 points, for a letter 2 wide it is 1.
    const PdfRechteck betroffen = gemeinsam(marke, w.alt);
    // Marks touch the letters beside theirs. Thin ones run through their words.
    if (!da(betroffen) || betroffen.hoehe() < 0.4 * std::min(w.alt.hoehe(), marke.hoehe()) ||
        betroffen.breite() < std::min(0.15 * w.alt.hoehe(), 0.5 * w.alt.breite()))
      continue;
    hier.push_back(i);
  }
  // Within one line the mark keeps its height relative to the word, as an underline must. Over
  // several lines its height belongs to the block, so the reach above and below each word is
  // limited to 0.4 of the word's height.
  const bool eineZeile =
      std::ranges::all_of(hier, [&](size_t i) { return selbeZeile(woerter[i].alt, woerter[hier.front()].alt); });
  for (const size_t i : hier) {
    const Textumzug::Wort& w = woerter[i];
    d.woerter[i] = true;
    d.bewegt = d.bewegt || !unbewegt(w);
    if (w.neu) d.stuecke.push_back({i, aufWort(marke, w, eineZeile ? marke.hoehe() : 0.4 * w.alt.hoehe())});
  }
}

// One area for each line; what was written between two marked words is marked, too.
std::vector<PdfRechteck> zeilenAus(Deckung d, const Woerter& woerter) {
  // Pieces come in the order of the marks. The joining below compares neighbours and needs them in
  // the order of the words.
  std::ranges::stable_sort(d.stuecke, {}, &Stueck::wort);
  std::vector<PdfRechteck> aus;
  size_t letztes = 0;
  for (const Stueck& s : d.stuecke) {
    bool getrennt = false;
    // A word that still stands unmarked between two pieces keeps them apart, while one that is
    // gone does not. With 3 and 6 marked, 4 gone and 5 left, two areas result.
    for (size_t i = letztes + 1; i < s.wort; ++i) getrennt = getrennt || (woerter[i].neu && !d.woerter[i]);
    if (!aus.empty() && !getrennt && selbeZeile(aus.back(), s.ort))
      aus.back() = aus.back().vereint(s.ort);
    else
      aus.push_back(s.ort);
    letztes = s.wort;
  }
  return aus;
}

// ---------------------------------------------------------------- what moved as a whole

// The smallest area tells best: others may lie around it.
const Textumzug::Gruppe* gruppeBei(PdfPunkt p, const Textumzug& u) {
  // What stays comes first, even where a group lies around it.
  if (std::ranges::any_of(u.bleibt, [&](const PdfRechteck& r) { return r.enthaelt(p); })) return nullptr;
  const Textumzug::Gruppe* beste = nullptr;
  for (const Textumzug::Gruppe& g : u.gruppen)
    if (g.bereich.enthaelt(p) && (!beste || g.bereich.flaeche() < beste->bereich.flaeche())) beste = &g;
  return beste;
}

// The matrix is applied to the point itself, since with a turn the way differs from place to
// place.
PdfPunkt wegBei(PdfPunkt p, const Textumzug& u) {
  const Textumzug::Gruppe* g = gruppeBei(p, u);
  return g ? g->weg.punkt(p) - p : PdfPunkt();
}

// Shifts by the way of its middle; size and direction stay even if the group was turned.
PdfRechteck mitGruppe(const PdfRechteck& r, const Textumzug& u) {
  const PdfPunkt weg = wegBei(r.mitte(), u);
  return r.verschoben(weg.x, weg.y);
}

// What is left of the areas beside this one.
std::vector<PdfRechteck> ohne(const std::vector<PdfRechteck>& flaechen, const PdfRechteck& weg) {
  std::vector<PdfRechteck> aus;
  for (const PdfRechteck& f : flaechen) {
    const PdfRechteck s = gemeinsam(f, weg);
    if (!da(s)) {
      aus.push_back(f);
      continue;
    }
    // Strips above and below over the full width, then left and right at the height of the hole,
    // so that the pieces do not overlap. Taking 40 to 60 out of an area 100 wide, over its full
    // height, leaves two pieces 40 wide; the flat strips fall out with `SCHMALSTE`.
    for (const PdfRechteck& rest :
         {PdfRechteck{f.links, s.oben, f.rechts, f.oben}, PdfRechteck{f.links, f.unten, f.rechts, s.unten},
          PdfRechteck{f.links, s.unten, s.links, s.oben}, PdfRechteck{s.rechts, s.unten, f.rechts, s.oben}})
      if (da(rest, SCHMALSTE)) aus.push_back(rest);
  }
  return aus;
}

// ---------------------------------------------------------------- things that keep their shape

// The word on which it lies, or the next one in its line.
const Textumzug::Wort* naechstesWort(const PdfRechteck& r, const Woerter& woerter) {
  const Textumzug::Wort* bestes = nullptr;
  double wenigste = 0;
  for (const Textumzug::Wort& w : woerter) {
    if (!selbeZeile(r, w.alt)) continue;
    const double luecke = std::max({0.0, w.alt.links - r.rechts, r.links - w.alt.rechts});
    if (luecke > 2 * w.alt.hoehe()) continue;
    // The distance between the middles weighs a hundredth and mainly decides between words with
    // equal gaps: gap 0 with middles 30 apart gives 0.3 and beats gap 1.
    const double weite = luecke + 0.01 * std::fabs(w.alt.mitte().x - r.mitte().x);
    if (bestes && weite >= wenigste) continue;
    bestes = &w;
    wenigste = weite;
  }
  return bestes;
}

// A field in a gap of the text, not in a printed box beside it.
bool liegtAufWoertern(const PdfRechteck& r, const Woerter& woerter) {
  double breite = 0;
  for (const Textumzug::Wort& w : woerter)
    if (selbeZeile(r, w.alt)) breite += std::max(0.0, gemeinsam(r, w.alt).breite());
  // A field 100 wide needs words over more than 60 of it.
  return breite > 0.6 * r.breite();
}

// With `neu`, words that are gone are left out. If none is left, the result has no extent, which
// `rahmenNach` tests.
PdfRechteck absatzVon(const Woerter& woerter, bool neu) {
  PdfRechteck r = PdfRechteck::ausPunkten({});
  for (const Textumzug::Wort& w : woerter)
    if (!neu || w.neu) r = r.vereint(neu ? *w.neu : w.alt);
  return r;
}

// A remark beside a line, an arrow to a word: they go with the line that they stand beside most.
PdfPunkt wegDaneben(const PdfRechteck& r, const Textumzug& u) {
  const PdfPunkt p = r.mitte();
  const PdfRechteck absatz = absatzVon(u.woerter, false), innen = r.erweitert(SPIEL);  // lines are flat
  if (std::ranges::any_of(u.bleibt, [&](const PdfRechteck& b) { return b.enthaelt(p); })) return {};
  const bool senkrecht = laeuftSenkrecht(u.woerter);
  // Overlap across the direction of the text: in height for horizontal lines, in x for vertical
  // ones. Negative when there is a gap.
  const auto neben = [&](const PdfRechteck& a) {
    return senkrecht ? std::min(a.rechts, innen.rechts) - std::max(a.links, innen.links)
                     : std::min(a.oben, innen.oben) - std::max(a.unten, innen.unten);
  };
  // Level with the paragraph itself, but with no word close enough to hold on to: it stays.
  const bool beiIhm = senkrecht ? p.x > absatz.links && p.x < absatz.rechts : p.y > absatz.unten && p.y < absatz.oben;
  if (beiIhm) return {};
  const Textumzug::Gruppe* beste = nullptr;
  double meiste = 0;
  for (const Textumzug::Gruppe& g : u.daneben)
    if (const PdfRechteck s = gemeinsam(innen, g.bereich); da(s) && s.flaeche() > meiste)
      beste = &g, meiste = s.flaeche();
  // The neighbour must share more of its extent than the changed paragraph does. With 30 points
  // beside the neighbour and 10 beside the paragraph it goes along; the other way round it stays.
  return beste && neben(beste->bereich) > neben(absatz) ? beste->weg.punkt(p) - p : PdfPunkt();
}

// Frames around several things hold them still: each edge goes with what lies next to it.
PdfRechteck rahmenNach(const PdfRechteck& r, const Textumzug& u) {
  // An empty result means that the rule does not apply, and `umgezogen` then goes on to the
  // general shift.
  const PdfRechteck* unterste = nullptr;
  PdfPunkt wegUnten, wegOben;
  bool allesDrin = false;
  for (const Textumzug::Gruppe& g : u.gruppen) {
    if (!da(gemeinsam(r, g.bereich), SCHMALSTE / 2)) continue;
    const PdfPunkt weg = g.weg.punkt(g.bereich.mitte()) - g.bereich.mitte();
    if (!unterste || g.bereich.unten < unterste->unten) unterste = &g.bereich, wegUnten = weg;
    // A group that reaches to within 10 points of the top edge, or above it, takes the top and
    // both sides along. With a frame from 100 to 300, an upper group that goes down by 20 and a
    // lowest one that goes down by 50, the frame runs from 50 to 280.
    if (r.oben <= g.bereich.oben + 2 * SCHMALSTE) allesDrin = true, wegOben = weg;
  }
  if (unterste && allesDrin)
    return {r.links + wegOben.x, r.unten + wegUnten.y, r.rechts + wegOben.x, r.oben + wegOben.y};
  if (unterste) return {r.links, r.unten + wegUnten.y, r.rechts, r.oben};
  const PdfRechteck alt = absatzVon(u.woerter, false), neu = absatzVon(u.woerter, true);
  // Without groups, a frame counts as drawn around the paragraph if it holds its middle and has at
  // least 80 % of its height.
  if (u.woerter.empty() || !da(neu) || !r.erweitert(SPIEL).enthaelt(alt.mitte()) || r.hoehe() < 0.8 * alt.hoehe())
    return {};
  // The lower edge follows growing text but not shrinking text: a paragraph whose bottom goes from
  // 200 to 170 pulls it down by 30, one that ends at 210 leaves it.
  return {r.links, r.unten + std::min(0.0, neu.unten - alt.unten), r.rechts, r.oben};
}

}  // namespace

std::vector<PdfRechteck> mitWoertern(const std::vector<PdfRechteck>& zeilen, const Textumzug& u) {
  // Tipped words are wider than high in sum, so the call below takes the other branch and this
  // goes one level deep.
  if (laeuftSenkrecht(u.woerter)) {
    Textumzug flach{.woerter = gekippt(u.woerter)};
    // The same movement in swapped axes: a and d, b and c, e and f change places. A shift by (3,
    // -12) becomes one by (-12, 3).
    for (const Textumzug::Gruppe& g : u.gruppen)
      flach.gruppen.push_back({gekippt(g.bereich), {g.weg.d, g.weg.c, g.weg.b, g.weg.a, g.weg.f, g.weg.e}});
    for (const PdfRechteck& r : u.bleibt) flach.bleibt.push_back(gekippt(r));
    std::vector<PdfRechteck> liegend;
    for (const PdfRechteck& z : zeilen) liegend.push_back(gekippt(z));
    std::vector<PdfRechteck> aus = mitWoertern(liegend, flach);
    for (PdfRechteck& z : aus) z = gekippt(z);
    return aus;
  }
  std::vector<PdfRechteck> aus;
  Deckung alle{.woerter = std::vector<bool>(u.woerter.size()), .stuecke = {}};
  for (const PdfRechteck& z : zeilen) {
    // Tried on its own first: a line without words goes with its group, the others are gathered in
    // `alle`, so that marks over several lines are joined again in the order of the words.
    Deckung hier{.woerter = std::vector<bool>(u.woerter.size()), .stuecke = {}};
    decken(hier, z, u.woerter);
    if (hier.leer())
      aus.push_back(mitGruppe(z, u));
    else
      decken(alle, z, u.woerter);
  }
  // Returning here keeps the areas as they were drawn. Rebuilt from pieces they would be joined
  // and trimmed, and `umgezogen` would take an untouched mark for a changed one.
  if (!alle.bewegt && aus.size() < zeilen.size()) {  // nothing has happened to its words
    aus.clear();
    for (const PdfRechteck& z : zeilen) aus.push_back(mitGruppe(z, u));
    return aus;
  }
  std::vector<PdfRechteck> neue = zeilenAus(std::move(alle), u.woerter);
  neue.insert(neue.end(), aus.begin(), aus.end());
  return neue;
}

std::vector<PdfRechteck> linkNach(const std::vector<PdfRechteck>& flaechen, const Textumzug& u) {
  std::vector<PdfRechteck> neue = mitWoertern(flaechen, u);
  // With several areas, or vertical text, it is not clear which right edge was meant to reach on.
  if (laeuftSenkrecht(u.woerter) || flaechen.size() != 1 || neue.size() != 1) return neue;
  const PdfRechteck& r = flaechen[0];
  PdfRechteck alte = PdfRechteck::ausPunkten({});
  for (const Textumzug::Wort& w : u.woerter)
    if (da(gemeinsam(r, w.alt))) alte = alte.vereint(w.alt);
  // A link that went on by more than two word heights beyond its words covers a line rather than a
  // word. With a word 10 high that ends at 200 and a link up to 400, the right edge stays at 400
  // or beyond.
  if (selbeZeile(r, neue[0]) && da(alte) && r.rechts - alte.rechts > 2 * alte.hoehe())
    neue[0].rechts = std::max(neue[0].rechts, r.rechts);
  return neue;
}

PdfPunkt mitgehendUm(const PdfRechteck& r, const Textumzug& u, bool seitlich) {
  // A group comes before the words: what lies on something that went as a whole does not look for
  // a line.
  if (const Textumzug::Gruppe* g = gruppeBei(r.mitte(), u)) return g->weg.punkt(r.mitte()) - r.mitte();
  const bool senkrecht = laeuftSenkrecht(u.woerter);
  const Woerter woerter = senkrecht ? gekippt(u.woerter) : u.woerter;
  const PdfRechteck hier = senkrecht ? gekippt(r) : r;
  const Textumzug::Wort* w = naechstesWort(hier, woerter);
  // `wegDaneben` gets the untipped `r`, because it tells the direction of the text by itself.
  if (!w) return seitlich ? wegDaneben(r, u) : PdfPunkt();
  if (!w->neu) return {};
  constexpr double HOCH = 2.2;  // lines: what is higher lies on or beside more than this word
  const bool hoch = hier.hoehe() >= HOCH * w->alt.hoehe();
  // With the word it also goes sideways; otherwise it follows the height of the line and keeps its
  // x.
  const bool mitWort = !hoch && (seitlich || liegtAufWoertern(hier, woerter));
  const PdfPunkt weg{mitWort ? w->neu->links - w->alt.links : 0, w->neu->unten - w->alt.unten};
  // Words outside its height, and those that are gone, have no say. The others must have gone up
  // or down as the chosen word did, to within `SPIEL`, else there is no single way for the thing
  // and it stays.
  const auto gehtMit = [&](const Textumzug::Wort& v) {
    return v.alt.mitte().y < hier.unten || v.alt.mitte().y > hier.oben || !v.neu ||
           std::fabs(v.neu->unten - v.alt.unten - weg.y) < SPIEL;
  };
  if (!mitWort && !std::ranges::all_of(woerter, gehtMit)) return {};  // some of its words went to another line
  return senkrecht ? PdfPunkt{weg.y, weg.x} : weg;
}

PdfPunkt einfuegungUm(const PdfRechteck& r, const Textumzug& u) {
  const bool senkrecht = laeuftSenkrecht(u.woerter);
  // Many programs hang it below the line, which its tip touches.
  const PdfRechteck spitze = senkrecht ? r : PdfRechteck{r.links, r.mitte().y, r.rechts, r.oben};
  const Woerter woerter = senkrecht ? gekippt(u.woerter) : u.woerter;
  const PdfRechteck hier = senkrecht ? gekippt(spitze) : spitze;
  // An insertion stands between words, so the distance to the nearer edge of a word decides, not
  // that to its middle.
  const double x = hier.mitte().x;
  const Textumzug::Wort* wort = nullptr;
  double naechste = 0;
  for (const Textumzug::Wort& w : woerter) {
    if (!selbeZeile(hier, w.alt)) continue;
    const double weite = std::min(std::fabs(x - w.alt.links), std::fabs(x - w.alt.rechts));
    if (wort && weite >= naechste) continue;
    wort = &w;
    naechste = weite;
  }
  // Without a word close by, or on a group, it is treated like any other thing.
  if (!wort || naechste > 2 * wort->alt.hoehe() || gruppeBei(spitze.mitte(), u)) return mitgehendUm(spitze, u);
  const bool dahinter = x > wort->alt.mitte().x;
  double alt = dahinter ? wort->alt.rechts : wort->alt.links, neu = 0;
  const PdfRechteck* ort = nullptr;
  if (wort->neu) {
    ort = &*wort->neu;
    neu = dahinter ? ort->rechts : ort->links;
  } else {  // behind what stood before the word that is gone, or before what came next
    const auto bleibt = [](const Textumzug::Wort& w) { return w.neu.has_value(); };
    // The search backwards starts at the word before the one that is gone. `wort` points into the
    // local `woerter`, so the index must be taken from that list and not from `u.woerter`.
    const auto davor =
        std::find_if(std::make_reverse_iterator(woerter.begin() + (wort - woerter.data())), woerter.rend(), bleibt);
    const auto danach = std::find_if(woerter.begin() + (wort - woerter.data()), woerter.end(), bleibt);
    // No word is left to hold on to, so it stays.
    if (davor == woerter.rend() && danach == woerter.end()) return {};
    ort = davor != woerter.rend() ? &*davor->neu : &*danach->neu;
    neu = davor != woerter.rend() ? ort->rechts : ort->links;
    // The distance to the vanished word means nothing any more, so the mark lands right on the
    // edge: at x = 150, with the word before now ending at 120, it goes 30 to the left.
    alt = x;
  }
  const PdfPunkt weg{neu - alt, ort->unten - wort->alt.unten};
  return senkrecht ? PdfPunkt{weg.y, weg.x} : weg;
}

// An empty result for a target that was not empty tells `umgezogen` to drop the link: its address
// is gone from the text.
std::string zielNach(const std::string& ziel, const std::vector<PdfRechteck>& flaechen, const Textumzug& u) {
  if (u.adressen.empty()) return ziel;
  const auto darauf = [&](const Textumzug::Wort& w) {
    return std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return da(gemeinsam(f, w.alt)); });
  };
  if (std::ranges::none_of(u.woerter, darauf)) return ziel;
  const auto kern = [](std::string_view adresse) {  // what people leave out
    for (const std::string_view anfang : {"mailto:", "https://", "http://", "www."})
      if (adresse.starts_with(anfang)) adresse.remove_prefix(anfang.size());
    while (adresse.ends_with('/')) adresse.remove_suffix(1);
    return adresse;
  };
  // A word under the link that kept its width counts as unchanged; then the link still has its
  // text and keeps its target.
  const auto bleibt = [&](const Textumzug::Wort& w) {  // "here" leads to the same place as the address did
    return w.neu && std::fabs(w.neu->breite() - w.alt.breite()) < 0.05 &&
           std::ranges::any_of(flaechen, [&](const PdfRechteck& f) { return f.enthaelt(w.alt.mitte()); });
  };
  std::string_view hier = kern(ziel);
  if (ziel.starts_with("mailto:")) hier = hier.substr(0, hier.find('?'));  // a subject may follow
  for (const auto& [alt, neu] : u.adressen) {
    if (hier.empty() || hier != kern(alt)) continue;
    if (neu.empty()) return std::ranges::any_of(u.woerter, bleibt) ? ziel : "";
    // `hier` is a view into `ziel`, so the pointers give its position. What stands around it
    // stays: "mailto:old?subject=x" becomes "mailto:new?subject=x".
    const size_t von = size_t(hier.data() - ziel.data());
    return ziel.substr(0, von) + std::string(kern(neu)) + ziel.substr(von + hier.size());
  }
  return ziel;
}

// ---------------------------------------------------------------- annotations

namespace {

std::vector<PdfPunkt> eckpunkte(const std::vector<PdfRechteck>& zeilen) {
  std::vector<PdfPunkt> aus;
  for (const PdfRechteck& r : zeilen)
    for (const PdfPunkt& p : r.ecken()) aus.push_back(p);
  return aus;
}

// Below a hundredth of a point the same object comes back, not a copy. The popup has a place of
// its own and is moved along here.
AnmerkungPtr verschobenUm(const AnmerkungPtr& a, PdfPunkt weg) {
  if (laenge(weg) < 0.01) return a;
  return a->verschoben(weg.x, weg.y)->kopie([&](AnmerkungsDaten& k) {
    if (k.popupLage) k.popupLage = *k.popupLage + weg;
  });
}

bool umrahmt(const Anmerkung& a) {
  using enum AnmerkungsArt;
  return a.art == rechteck || a.art == ellipse || a.art == wolke || (a.art == hervorheben && a.bereich);
}

// One annotation for each area, so none at all if there is no area. A single area that did not
// change gives back the annotation itself.
std::vector<AnmerkungPtr> mitPunktenJe(const AnmerkungPtr& a, const std::vector<PdfRechteck>& flaechen) {
  std::vector<AnmerkungPtr> aus;
  for (const PdfRechteck& f : flaechen) {
    const bool gleich = a->rahmen().ungefaehr(f, 0.01);
    aus.push_back(gleich && flaechen.size() == 1 ? a : a->mitPunkten(eckpunkte({f})));
  }
  return aus;
}

// An area covers what it covered before, wherever that went.
std::vector<PdfRechteck> mitInhalt(const PdfRechteck& f, const Textumzug& u) {
  // Works on what is left of the area in `rest`: first the moved words take their part, then what
  // stays, then the groups. Each step cuts off its share, so that no part is carried along twice.
  const bool senkrecht = laeuftSenkrecht(u.woerter);
  const Woerter woerter = senkrecht ? gekippt(u.woerter) : u.woerter;
  Deckung d{.woerter = std::vector<bool>(woerter.size()), .stuecke = {}};
  decken(d, senkrecht ? gekippt(f) : f, woerter);
  std::vector<PdfRechteck> aus, rest{f};
  if (d.bewegt) {
    PdfRechteck alte = PdfRechteck::ausPunkten({});
    for (size_t i = 0; i < woerter.size(); ++i)
      if (d.woerter[i]) alte = alte.vereint(u.woerter[i].alt);
    aus = zeilenAus(std::move(d), woerter);
    if (senkrecht)
      for (PdfRechteck& r : aus) r = gekippt(r);
    // The whole band at the height of the words goes, with the gaps between them, which would
    // otherwise stay behind as scraps.
    rest = ohne(rest, {f.links, alte.unten, f.rechts, alte.oben});
  }
  const size_t gegangen = aus.size();
  for (const PdfRechteck& b : u.bleibt) {
    const PdfRechteck s = gemeinsam(f, b);
    if (!da(s, 1)) continue;
    aus.push_back(s);
    rest = ohne(rest, s);
  }
  // It lay on things that stay: the area remains one piece instead of being split by them.
  if (gegangen == 0 && !aus.empty() && rest.empty()) return {f};
  // Most areas lie on one thing and go with it as they are.
  if (rest.size() == 1 && rest[0] == f) {
    const Textumzug::Gruppe* g = gruppeBei(f.mitte(), u);
    const PdfRechteck drin = g ? gemeinsam(f, g->bereich) : PdfRechteck();
    if (g && f.hoehe() - drin.hoehe() < 2 * SCHMALSTE) return {mitGruppe(f, u)};
  }
  for (const Textumzug::Gruppe& g : u.gruppen) {
    std::vector<PdfRechteck> bleibt;
    for (const PdfRechteck& r : rest) {
      const PdfRechteck s = gemeinsam(r, g.bereich);
      if (!da(s, 1)) {
        bleibt.push_back(r);
        continue;
      }
      aus.push_back(g.weg.rahmen(s));
      std::ranges::move(ohne({r}, g.bereich), std::back_inserter(bleibt));
    }
    rest = std::move(bleibt);
  }
  // What lies on no group stays where it was.
  aus.insert(aus.end(), rest.begin(), rest.end());
  return aus;
}

// It goes with the visible text, and goes on covering what it covered on hidden layers. A line drawn through words
// takes them out as an area does.
std::vector<PdfRechteck> schwaerzungNach(const PdfRechteck& flaeche, const Textumzug& u) {
  // A line without height becomes 1.2 points high, as `da` would otherwise find nothing below it.
  const double x = flaeche.breite() < FLACH ? FLACH / 2 : 0, y = flaeche.hoehe() < FLACH ? FLACH / 2 : 0;
  const PdfRechteck f{flaeche.links - x, flaeche.unten - y, flaeche.rechts + x, flaeche.oben + y};
  std::vector<PdfRechteck> aus = mitInhalt(f, u);
  for (const Textumzug::Gruppe& v : u.versteckt) {
    const PdfRechteck s = gemeinsam(f, v.bereich), dort = v.weg.rahmen(s);
    // The union equals `r` exactly when `r` already holds `dort`; then no second area is needed.
    const auto deckt = [&](const PdfRechteck& r) { return r.vereint(dort) == r; };
    if (da(s, 1) && std::ranges::none_of(aus, deckt)) aus.push_back(dort);
  }
  // Nothing moved, so the line gets its drawn thickness back.
  if (aus == std::vector{f}) return {flaeche};
  return aus;
}

// What lies on something that was turned: strokes turn along, all else stays upright on its place.
AnmerkungPtr mitgedreht(const AnmerkungPtr& a, const PdfMatrix& m) {
  using enum AnmerkungsArt;
  constexpr AnmerkungsArt striche[] = {freihand, marker,    linie,   pfeil,       messung, flaeche,
                                       umfang,   polylinie, vieleck, streckenzug, winkel};
  // The box around the turned corners, which is larger than the area at slanted angles but leaves
  // nothing of it uncovered.
  if (a->art == schwaerzung) {  // it goes on covering what it covered
    const auto ecken = m.rahmen(a->rahmen()).ecken();
    return a->mitPunkten({ecken.begin(), ecken.end()});
  }
  if (std::ranges::find(striche, a->art) == std::end(striche)) {
    const PdfPunkt mitte = a->umriss().mitte();
    return verschobenUm(a, m.punkt(mitte) - mitte);
  }
  std::vector<PdfPunkt> punkte = a->punkte;
  for (PdfPunkt& p : punkte) p = m.punkt(p);
  return a->mitPunkten(std::move(punkte));
}

std::vector<AnmerkungPtr> umgezogen(const AnmerkungPtr& a, const Textumzug& u) {
  if (a->punkte.empty()) return {a};
  const bool zeilen = a->art == AnmerkungsArt::link || (istMarkierung(a->art) && !a->bereich);
  // A plain shift has b = 0, a quarter turn does not. Marks and links on lines are left to their
  // words even then.
  if (const Textumzug::Gruppe* g = gruppeBei(a->umriss().mitte(), u); g && std::fabs(g->weg.b) > 1e-4 && !zeilen)
    return {mitgedreht(a, g->weg)};
  if (a->art == AnmerkungsArt::schwaerzung) return mitPunktenJe(a, schwaerzungNach(a->rahmen(), u));
  if (a->art == AnmerkungsArt::link) {
    const std::string ziel = zielNach(a->text, {a->rahmen()}, u);
    if (ziel.empty() && !a->text.empty()) return {};
    const AnmerkungPtr neu = ziel == a->text ? a : a->kopie([&](AnmerkungsDaten& k) { k.text = ziel; });
    return mitPunktenJe(neu, linkNach({a->rahmen()}, u));
  }
  if (istMarkierung(a->art) && !a->bereich) {
    const std::vector<PdfRechteck> alte = a->markierungsRechtecke(), neue = mitWoertern(alte, u);
    // Its words are gone, and the mark goes with them.
    if (neue.empty() && !alte.empty()) return {};
    return {neue == alte ? a : a->mitPunkten(eckpunkte(neue))};
  }
  if (umrahmt(*a))
    if (const PdfRechteck neu = rahmenNach(a->rahmen(), u); da(neu)) return mitPunktenJe(a, {neu});
  // The second point decides the way, and the annotation moves as a whole. The small box around
  // the point gives it an extent for the search for a line.
  if (a->art == AnmerkungsArt::legende && a->punkte.size() > 1)  // it goes with what it points at
    return {verschobenUm(a, mitgehendUm(PdfRechteck::ausPunkten({a->punkte[1]}).erweitert(2), u))};
  if (a->art == AnmerkungsArt::einfuegen) return {verschobenUm(a, einfuegungUm(a->umriss(), u))};
  return {verschobenUm(a, mitgehendUm(a->umriss(), u))};
}

}  // namespace

std::vector<AnmerkungPtr> umgezogen(const std::vector<AnmerkungPtr>& anmerkungen, const Textumzug& u) {
  std::vector<AnmerkungPtr> aus;
  for (const AnmerkungPtr& a : anmerkungen) std::ranges::move(umgezogen(a, u), std::back_inserter(aus));
  return aus;
}

// ---------------------------------------------------------------- heights

namespace {

// Bookmarks lead to a little above their text.
PdfPunkt wegDerHoehe(double hoehe, const Textumzug& u) {
  constexpr double DARUEBER = 24;
  // From the top of the changed paragraph upwards nothing moves.
  if (!u.woerter.empty() && hoehe >= absatzVon(u.woerter, false).oben) return {};
  const Textumzug::Gruppe* beste = nullptr;
  // A height can lie in reach of two groups; the nearer top wins. With groups from 500 to 700 and
  // from 300 to 490, a height of 505 belongs to the lower one, 15 away instead of 195.
  for (const Textumzug::Gruppe& g : u.gruppen)
    if (hoehe >= g.bereich.unten && hoehe <= g.bereich.oben + DARUEBER &&
        (!beste || std::fabs(hoehe - g.bereich.oben) < std::fabs(hoehe - beste->bereich.oben)))
      beste = &g;
  return beste ? beste->weg.punkt(beste->bereich.mitte()) - beste->bereich.mitte() : PdfPunkt();
}

}  // namespace

// Each move starts from the page as the one before left it, so the order of the list matters.
double hoeheNach(double hoehe, const std::vector<Textumzug>& umzuege) {
  for (const Textumzug& u : umzuege) hoehe += wegDerHoehe(hoehe, u).y;
  return hoehe;
}

// Undoes `hoeheNach` by trial: for each group it takes off the way and keeps the first height that
// leads forward to the given one again. With a group that went down by 30, 470 comes from 500 if
// 500 is in its reach. If no group fits, the height is taken as unmoved.
double hoeheVor(double hoehe, const std::vector<Textumzug>& umzuege) {
  for (auto u = umzuege.rbegin(); u != umzuege.rend(); ++u)
    for (const Textumzug::Gruppe& g : u->gruppen) {
      const double vorher = hoehe - (g.weg.punkt(g.bereich.mitte()) - g.bereich.mitte()).y;
      if (std::fabs(vorher + wegDerHoehe(vorher, *u).y - hoehe) > 0.01) continue;
      hoehe = vorher;
      break;
    }
  return hoehe;
}

}  // namespace ostrel

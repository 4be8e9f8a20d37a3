// The beginning of a drag: a handle or the body of an annotation, a selection frame, or a new drawing.
#include <algorithm>
#include <cmath>
#include <iterator>
#include <limits>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/auf_bild.h"
#include "data/modell/anmerkungen/treffer.h"
#include "widgets/anmerkungsebene/ebene_innen.h"
#include "widgets/malen/anmerkungs_maler.h"

namespace ostrel {
namespace {

constexpr double FINGER_GRIFF = 22;  // pixels around a handle that a finger means

// The annotation under the pointer goes first. werden relies on that order when it splits a list
// again into front and rest, so a list given to it must hold at least one entry.
std::vector<AnmerkungPtr> zusammen(const AnmerkungPtr& erste, const std::vector<AnmerkungPtr>& weitere) {
  std::vector<AnmerkungPtr> aus{erste};
  aus.insert(aus.end(), weitere.begin(), weitere.end());
  return aus;
}

}  // namespace

std::vector<AnmerkungPtr> Griff::alte() const { return zusammen(alt, mit); }
std::vector<AnmerkungPtr> Griff::gezogene() const { return zusammen(neu, mitNeu); }
void Griff::werden(const std::vector<AnmerkungPtr>& neue) {
  neu = neue.front();
  mitNeu.assign(neue.begin() + 1, neue.end());
}

// A press is offered to the parts in turn, and the first that takes it owns the drag; the
// selection and the drawing tools get it only when none did. The loop runs over a copy, so a part
// that changes _teile meanwhile does not break the iteration.
void AnmerkungsEbene::ziehAnfang(const SeitenZeiger& z) {
  _mods = z.mods;
  _i->zugWeg();
  _i->zugSeite = z.seite.index;
  for (const auto& t : std::vector(_teile)) {
    if (!t->ziehAnfang(z)) continue;
    _i->zug = Innen::Zug::teil;
    _i->zugTeil = t;
    return;
  }
  _i->zugBeginnen(z);
  bewegt();
}

void AnmerkungsEbene::Innen::zugBeginnen(const SeitenZeiger& z) {
  if (st.modus == Modus::auswahl) {
    // Taken before auswahlGreifen, which may already select something else. The grip carries it
    // along so that a drag that is given up can bring back the earlier selection.
    const std::vector<AnmerkungPtr> davor = st.ausgewaehlte();
    const int davorSeite = st.auswahl ? st.auswahl->seite : 0;
    if (auswahlGreifen(z)) {
      if (griff) griff->davor = davor, griff->davorSeite = davorSeite;
      return;
    }
    // Nothing was hit: a selection frame begins with both corners at the press.
    zug = Zug::auswahlRahmen;
    rahmenVon = rahmenBis = z.punkt;
  } else if (st.modus == Modus::zeichnen && st.werkzeug) {
    zeichnenBeginnen(z);
  }
}

void AnmerkungsEbene::Innen::greifen(Griff g, const SeitenZeiger& z) {
  if (!e.aenderbar()) return;
  // Until the first movement the dragged state equals the old one, so gezogene() has its entries
  // from the start.
  g.werden(g.alte());
  g.ort = z.punkt;
  griff = std::move(g);
  zug = Zug::griff;
  e.neu();  // the bar over the selection goes meanwhile
}

// Needs a selection, which the callers check. Of the handles within reach the nearest wins; at
// equal distance the one that griffe names first stays.
std::optional<Griff> AnmerkungsEbene::Innen::griffBei(const SeitenZeiger& z) const {
  const AnmerkungPtr& a = st.auswahl->anmerkung;
  const bool kopieren = e.strg() || e.alt();
  const Rechteck r = zuBildschirm(lageVon(*a), z.seite);
  const bool quer = z.ort.x > r.x && z.ort.x<r.x + r.b, hoch = z.ort.y> r.y && z.ort.y < r.y + r.h;
  std::optional<Griff> bester;
  double naechster = 0;
  for (const GriffOrt& g : griffe(st.ausgewaehlte(), z.seite)) {
    // A copy takes the whole annotation, so its single corner points do not catch the press.
    if (kopieren && g.teil == GriffTeil::eckpunkt) continue;
    const double reichweite = e.reicht(g.radius + 1, FINGER_GRIFF);
    Punkt weit{reichweite, reichweite};
    // Small things keep room for moving them, within and along their sides, where they are painted.
    if (g.teil == GriffTeil::rahmenEcke || g.teil == GriffTeil::kastenEcke) {
      // Inside a box of 40 by 20 pixels a corner reaches at most 20 / 4 = 5 pixels each way. Just
      // above the box only the sideways reach shrinks, to 40 / 4 = 10, and the middle of the side
      // stays free for moving.
      if (quer) weit.x = std::min(weit.x, (hoch ? std::min(r.b, r.h) : r.b) / 4);
      if (hoch) weit.y = std::min(weit.y, (quer ? std::min(r.b, r.h) : r.h) / 4);
    }
    // A third of the diagonal leaves the middle of a line free: at 30 by 40 pixels an end reaches
    // 50 / 3, about 16.7, but the middle is 20 away in height.
    if (g.teil == GriffTeil::linienEnde || g.teil == GriffTeil::eckpunkt)
      weit.x = weit.y = std::min(reichweite, std::hypot(r.b, r.h) / 3);
    const double dx = std::fabs(z.ort.x - g.ort.x), dy = std::fabs(z.ort.y - g.ort.y), weite = std::hypot(dx, dy);
    if (dx > weit.x || dy > weit.y || (bester && weite >= naechster)) continue;
    bester = Griff{.teil = g.teil, .nr = g.nr, .alt = a};
    // Turning takes the whole selection along, a corner of the frame just the movable things that
    // lie on the picture; other handles change the one annotation alone.
    if (g.teil == GriffTeil::drehen) bester->mit = st.weitere;
    if (g.teil == GriffTeil::rahmenEcke)
      std::ranges::copy_if(st.weitere, std::back_inserter(bester->mit),
                           [&](const AnmerkungPtr& b) { return beweglich(*b) && liegtAufBild(*b, *a); });
    naechster = weite;
  }
  return bester;
}

// The page is compared first, because griffBei reads the selection and places its handles with the
// page of the press.
bool AnmerkungsEbene::Innen::trifftAuswahl(const SeitenZeiger& z) const {
  if (!st.auswahl || st.auswahl->seite != z.seite.index) return false;
  const AnmerkungPtr t = e.treffer(z.seite.index, z.punkt);
  return (t && st.istAusgewaehlt(t)) || griffBei(z);
}

AnmerkungPtr AnmerkungsEbene::Innen::beschriftungBei(const SeitenZeiger& z) const {
  if (e.alt() || e.mehrfachTaste() || st.mehrfach || !st.weitere.empty()) return nullptr;
  const auto weite = [&](const AnmerkungPtr& a) {
    // A locked annotation is infinitely far away, so its caption cannot be pulled off.
    return a->gesperrt ? std::numeric_limits<double>::infinity() : abstandZurBeschriftung(*a, z.punkt);
  };
  // The selected annotation comes before others whose captions lie at the same place.
  if (st.auswahl && st.auswahl->seite == z.seite.index && weite(st.auswahl->anmerkung) <= 0)
    return st.auswahl->anmerkung;
  const auto& alle = e.anmerkungen(z.seite.index);
  const auto i = unterZeiger(alle.size(), 0, [&](size_t n) { return weite(alle[n]); });
  return i ? alle[*i] : nullptr;
}

// True when the press was meant for an annotation, also when there is nothing to drag.
bool AnmerkungsEbene::Innen::auswahlGreifen(const SeitenZeiger& z) {
  const int seite = z.seite.index;
  const PdfPunkt p = z.punkt;
  const bool hier = st.auswahl && st.auswahl->seite == seite;
  // The order decides what a press means where things overlap: first a handle of the selection,
  // then a caption, then the annotation itself.
  if (hier)
    if (auto g = griffBei(z)) return greifen(*std::move(g), z), true;
  if (const AnmerkungPtr b = beschriftungBei(z)) {
    if (!hier || b != st.auswahl->anmerkung) st.imWerkzeugAuswaehlen({{b, seite}});
    greifen({.teil = GriffTeil::beschriftung, .alt = b}, z);
    return true;
  }
  const AnmerkungPtr a = hier ? st.auswahl->anmerkung : nullptr;
  const AnmerkungPtr ziel = e.treffer(seite, p);
  if (!ziel) return false;
  const bool gruppe = hier && !st.weitere.empty() && st.istAusgewaehlt(ziel);
  // With Ctrl or Alt a copy is made only of what is selected already; on another annotation the
  // press selects it first.
  const bool kopieren = (e.strg() || e.alt()) && (ziel == a || gruppe);
  // With the key or mode for several, a press on something new adds it and drags nothing. On a
  // member of the group it goes on below and moves the group.
  if ((e.mehrfachTaste() || st.mehrfach) && a && ziel != a && !gruppe) {
    st.weitereUmschalten(ziel);
    return true;
  }
  if (ziel != a && !gruppe) st.imWerkzeugAuswaehlen({{ziel, seite}});
  // What cannot be moved is still selected, and true keeps a frame from beginning on it. A copy
  // may go on, since the original stays where it is.
  if (!kopieren && !beweglich(*ziel)) return true;
  Griff g{.alt = ziel, .kopieren = kopieren};
  if (gruppe)
    for (const AnmerkungPtr& b : st.ausgewaehlte())
      if (b != ziel && beweglich(*b)) g.mit.push_back(b);
  // Of a single annotation with an arrowhead, the box is taken by itself when the press lies in
  // it, half the line width and one more point included.
  if (!kopieren && st.weitere.empty() && ziel->hatPfeilspitze() &&
      ziel->kastenRechteck().erweitert(ziel->breite / 2 + 1).enthaelt(p))
    g.teil = GriffTeil::kasten;
  greifen(std::move(g), z);
  return true;
}

void AnmerkungsEbene::Innen::zeichnenBeginnen(const SeitenZeiger& z) {
  const AnmerkungsArt art = *st.werkzeug;
  // Kinds that are set by clicks do not begin with a drag; the text box is the exception, as it
  // can also be drawn out.
  if ((perTipp(art) && art != AnmerkungsArt::textkasten) || perPunkte(art) || !e.aenderbar()) return;
  const PdfPunkt p = z.punkt;
  punkte = {fangbar(art) ? e.gefangen(z.seite, p) : p};
  if (istMarkierung(art) && (st.markierModus == MarkierModus::text || st.markierModus == MarkierModus::korrektur))
    e.zeichenDa(z.seite.index);
  entwurf = e.neue(z.seite.index, punkte);
  zug = Zug::zeichnen;
}

}  // namespace ostrel

/*
 * Finds by position alone which annotations and scales belong to a picture, and carries them along
 * when it changes. liegtAufBild() decides for annotations, and the functions for single
 * annotations and for photos build on it. A scale belongs to a picture when its area matches the
 * picture's frame within GERUNDET, so callers must pass the frames from before the change.
 */
#include "data/modell/anmerkungen/auf_bild.h"

#include <algorithm>
#include <cmath>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "data/modell/anmerkungen/mess_auswertung.h"
#include "l10n/sprache.h"

namespace ostrel {

static constexpr double GERUNDET = 0.1;  // points, by files

bool liegtAufBild(const Anmerkung& a, const Anmerkung& bild) {
  if (bild.art != AnmerkungsArt::bild || a.art == AnmerkungsArt::bild || a.punkte.empty()) return false;
  const PdfRechteck r = bild.rahmen();
  if (a.hatPfeilspitze()) return r.enthaelt(a.punkte[1]);  // they may come from beside it
  if (a.art == AnmerkungsArt::pfeil) return r.enthaelt(a.punkte.back());
  // Anything else may jut out over the edge, but its centre must be inside and it may not be
  // larger than the picture.
  const PdfRechteck platz = platzVon({a.shared_from_this()});
  return r.enthaelt(platz.mitte()) && platz.breite() <= r.breite() && platz.hoehe() <= r.hoehe();
}

bool mitSeinemBild(const Anmerkung& a, const std::vector<AnmerkungPtr>& alle) {
  return std::ranges::any_of(alle, [&](const AnmerkungPtr& b) { return liegtAufBild(a, *b); });
}

AnmerkungPtr mitgewachsen(const Anmerkung& a, const Anmerkung& bild, const Anmerkung& neuesBild) {
  const PdfRechteck alt = bild.rahmen(), neu = neuesBild.rahmen();
  if (alt.breite() <= 0 || neu == alt) return a.shared_from_this();
  // The offset brings the old lower left corner onto the new one. With the left going from 100 to
  // 50 and the width from 200 to 400, f is 2 and the offset -150, so x = 150 stays at 150: 50 into
  // the picture has become 100.
  const double f = neu.breite() / alt.breite();
  return a.transformiert(f, neu.links - f * alt.links, neu.unten - f * alt.unten);
}

std::vector<Messbereich> mitBildern(std::vector<Messbereich> bereiche, const std::vector<AnmerkungPtr>& alte,
                                    const std::vector<AnmerkungPtr>& neue) {
  // Areas are matched against the state before any change. Otherwise a picture moved to where
  // another one was would have its scale taken along again by that other one.
  const std::vector<Messbereich> vorher = bereiche;
  for (size_t i = 0; i < std::min(alte.size(), neue.size()); ++i) {
    if (alte[i]->art != AnmerkungsArt::bild || alte[i] == neue[i]) continue;
    const PdfRechteck alt = alte[i]->rahmen(), neu = neue[i]->rahmen();
    if (alt == neu || alt.flaeche() <= 0 || neu.flaeche() <= 0) continue;
    for (size_t k = 0; k < vorher.size(); ++k) {
      if (!vorher[k].bereich || !vorher[k].bereich->ungefaehr(alt, GERUNDET)) continue;
      bereiche[k].bereich = neu;
      // The root of the area ratio is the growth in length: twice as wide and high is four times
      // the area, which halves the scale.
      bereiche[k].massstab = vorher[k].massstab / std::sqrt(neu.flaeche() / alt.flaeche());
    }
  }
  return bereiche;
}

std::vector<Messbereich> ohneBilder(std::vector<Messbereich> bereiche, const std::vector<AnmerkungPtr>& weg) {
  std::erase_if(bereiche, [&](const Messbereich& m) {
    // A scale without an area belongs to no picture and stays.
    return m.bereich && std::ranges::any_of(weg, [&](const AnmerkungPtr& a) {
             return a->art == AnmerkungsArt::bild && m.bereich->ungefaehr(a->rahmen(), GERUNDET);
           });
  });
  return bereiche;
}

std::vector<Messbereich> vonFotos(const std::vector<Messbereich>& bereiche, const std::vector<AnmerkungPtr>& neue) {
  std::vector<Messbereich> aus;
  for (const AnmerkungPtr& bild : neue) {
    const auto lineal = std::ranges::find_if(neue, [&](const AnmerkungPtr& a) {
      // Also false for each entry that is no picture, so the outer loop needs no check of its own.
      if (!hatMassstab(a->art) || !liegtAufBild(*a, *bild)) return false;
      const auto dort = messbereichBei(bereiche, a->punkte.front());
      if (!dort) return false;
      // A copy that lies half on its original may leave it.
      const auto& b = dort->bereich;
      // If joining the frame to the area makes the area larger, the picture reaches beyond it and
      // needs its own scale even when both are equal now.
      const bool ragtHinaus = b && !b->vereint(bild->rahmen()).ungefaehr(*b, GERUNDET);
      return ragtHinaus || std::fabs(dort->massstab / a->massstab - 1) > 1e-6;
    });
    // The first ruler that qualifies decides, so a picture brings at most one scale.
    if (lineal != neue.end()) aus.push_back({(*lineal)->massstab, bild->rahmen(), tr("Bild")});
  }
  return aus;
}

}  // namespace ostrel

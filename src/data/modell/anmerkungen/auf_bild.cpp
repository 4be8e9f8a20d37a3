#include "data/modell/anmerkungen/auf_bild.h"

#include "data/modell/anmerkungen/anmerkung_anordnen.h"

namespace ostrel {

bool liegtAufBild(const Anmerkung& a, const Anmerkung& bild) {
  if (bild.art != AnmerkungsArt::bild || a.art == AnmerkungsArt::bild || a.punkte.empty()) return false;
  const PdfRechteck r = bild.rahmen();
  if (a.hatPfeilspitze()) return r.enthaelt(a.punkte[1]);  // they may come from beside it
  if (a.art == AnmerkungsArt::pfeil) return r.enthaelt(a.punkte.back());
  const PdfRechteck platz = platzVon({a.shared_from_this()});
  return r.enthaelt(platz.mitte()) && platz.breite() <= r.breite() && platz.hoehe() <= r.hoehe();
}

AnmerkungPtr mitgewachsen(const Anmerkung& a, const Anmerkung& bild, const Anmerkung& neuesBild) {
  const PdfRechteck alt = bild.rahmen(), neu = neuesBild.rahmen();
  if (alt.breite() <= 0 || neu == alt) return a.shared_from_this();
  const double f = neu.breite() / alt.breite();
  return a.transformiert(f, neu.links - f * alt.links, neu.unten - f * alt.unten);
}

}  // namespace ostrel

#include "data/dokument/handschrift.h"

#include <algorithm>
#include <iterator>

namespace ostrel {

std::vector<AnmerkungPtr> handschriftIn(const SeitenEintrag& seite, const FormFeld& feld) {
  std::vector<AnmerkungPtr> aus;
  if (feld.typ != FeldTyp::unterschrift) return aus;
  const PdfRechteck platz = feld.rechteck.erweitert(1);
  std::ranges::copy_if(seite.anmerkungen, std::back_inserter(aus), [&](const AnmerkungPtr& a) {
    const PdfRechteck r = a->rahmen();
    return (a->art == AnmerkungsArt::unterschrift || a->art == AnmerkungsArt::bild) &&
           platz.enthaelt({r.links, r.unten}) && platz.enthaelt({r.rechts, r.oben});
  });
  return aus;
}

}  // namespace ostrel

/*
 * Tells on which pages placed photos cover a header, page number or watermark, as a short list for
 * a message. It samples points of the text and counts those that lie inside a photo.
 */
#include "widgets/seiten/zusatz_verdeckt.h"

#include <algorithm>

#include "data/modell/seiten/zusatz_orte.h"

namespace ostrel {

std::string hinterFotos(const EditorKontext& e, const SeitenZusatz& zusatz, const std::optional<SeitenWahl>& seiten) {
  constexpr size_t LANG = 40;  // characters
  std::string aus;
  const int n = e.bearbeitung->seitenzahl();
  // Stops once the list is long enough; the ellipsis is added below.
  for (int i = 0; i < n && aus.size() < LANG; ++i) {
    const SeitenEintrag& s = *e.eintrag(i);
    std::vector<PdfRechteck> fotos;
    for (const AnmerkungPtr& a : s.anmerkungen)
      if (a->art == AnmerkungsArt::bild && a->deckkraft == 1) fotos.push_back(a->umriss());
    if (fotos.empty() || (seiten && !seiten->contains(i))) continue;
    const int drehung = int(s.seite->rotation());
    double breite = s.seite->width(), hoehe = s.seite->height();
    // An odd number of quarter turns swaps the sides.
    if (drehung & 1) std::swap(breite, hoehe);
    const auto orte = zusatzOrte(zusatz, e.bearbeitung->zusatzText(s, zusatz, i + 1, n), drehung, breite, hoehe);
    const auto verdeckt = std::ranges::count_if(orte, [&](PdfPunkt p) {
      return std::ranges::any_of(fotos, [&](const PdfRechteck& f) { return f.enthaelt(p); });
    });
    // Strictly more than half: 3 of 5 points list the page, 2 of 4 do not.
    if (2 * verdeckt > std::ssize(orte)) aus += (aus.empty() ? "" : ", ") + std::to_string(i + 1);
  }
  return aus.size() < LANG ? aus : aus + " …";
}

}  // namespace ostrel

/*
 * Paints the annotations that fremdesDavor names once more on top of a page, from a transparent
 * picture kept for each page index. malen checks the kept state, starts zeichnen if the zoom
 * differs and paints the picture it has, stretched to the page. zeichnen works in the background
 * and asks for a repaint, at which malen finds the new picture.
 */
#include "widgets/anmerkungsebene/darueber.h"

#include <cairo.h>

#include <algorithm>

#include "engine/dokument.h"

namespace ostrel {

void Darueber::malen(cairo_t* c, const SeitenAnsicht& s, const EditorPtr& e) {
  if (e->ansicht.kommentareAus || s.index >= e->bearbeitung->seitenzahl()) return;
  std::shared_ptr<Seite>& seite = _seiten[s.index];
  const SeitenEintragPtr& eintrag = e->eintrag(s.index);
  // A changed page entry alone does not cost the picture: it is dropped only if the list of
  // positions differs. A rendering still under way then finishes into the old Seite, which it
  // holds itself.
  if (!seite || seite->fuer.lock() != eintrag) {
    std::vector<int> stellen = e->bearbeitung->fremdesDavor(s.index);
    if (!seite || seite->stellen != stellen)
      seite = std::make_shared<Seite>(Seite{.fuer = eintrag, .stellen = std::move(stellen)});
    seite->fuer = eintrag;
  }
  if (seite->stellen.empty()) return;
  if (seite->faktor != s.faktor && !seite->laeuft) {
    seite->laeuft = true;
    starten(zeichnen(seite, e, s));
  }
  if (!seite->bild.pixels) return;
  cairo_surface_t* bild = cairo_image_surface_create_for_data(
      seite->bild.pixels.get(), CAIRO_FORMAT_ARGB32, seite->bild.width, seite->bild.height, int(seite->bild.stride()));
  cairo_save(c);
  cairo_scale(c, s.rechteck.b / seite->bild.width, s.rechteck.h / seite->bild.height);
  cairo_set_source_surface(c, bild, 0, 0);
  cairo_paint(c);
  cairo_restore(c);
  cairo_surface_destroy(bild);
}

Aufgabe<> Darueber::zeichnen(std::shared_ptr<Seite> seite, EditorPtr e, SeitenAnsicht s) {
  constexpr double laengste = 3000;  // pixels
  try {
    if (!seite->dokument) seite->dokument = co_await e->bearbeitung->nurFremdes(s.index, seite->stellen);
    const double kleiner = std::min(1.0, laengste / std::max({s.rechteck.b, s.rechteck.h, 1.0}));
    auto bild = co_await seite->dokument->pages().at(0)->render({.fullWidth = std::max(1.0, s.rechteck.b * kleiner),
                                                                 .fullHeight = std::max(1.0, s.rechteck.h * kleiner),
                                                                 .backgroundColor = 0,
                                                                 .premultiplied = true,
                                                                 .rotationOverride = s.seite->rotation()});
    if (bild) seite->bild = std::move(*bild);
  } catch (const std::exception&) {  // they are still to be seen where nothing of ours lies on them
  }
  // Set after a failure too, or the repaint below would start the same rendering again and again.
  // If the zoom changed meanwhile, that repaint finds another factor and starts the next one.
  seite->faktor = s.faktor;
  seite->laeuft = false;
  if (e->gezeigt()) e->betrachter.neuMalen();
}

VorschauDavor vorschauDavor(const EditorPtr& e, int seite) {
  if (e->ansicht.kommentareAus) return {};
  std::vector<int> stellen = e->bearbeitung->fremdesDavor(seite);
  return {stellen, [=] { return e->bearbeitung->nurFremdes(seite, stellen); }};
}

}  // namespace ostrel

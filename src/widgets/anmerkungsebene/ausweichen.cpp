/*
 * Shows text that gives way to a growing edit at its new place, by cutting the moved areas out of
 * a picture of the page and painting them shifted. beginnen sets up one shared state, so it has to
 * come before fragen, which notes the latest question and starts a single loop. The loop works out
 * what moves, renders the picture if anything does and asks for a repaint; malen and woher then
 * read the results. The loop holds its own reference to the state, so it may outlive enden.
 */
#include "widgets/anmerkungsebene/ausweichen.h"

#include <cairo.h>

#include <algorithm>
#include <cstring>
#include <ranges>
#include <utility>

#include "betrachter/bildlager.h"
#include "data/dokument/umzuege.h"
#include "data/plattform/einstellungen.h"
#include "data/seiteninhalt/lauf/seiten_inhalt.h"
#include "oberflaeche/thema.h"
#include "widgets/kern/anzeige_dokument.h"

namespace ostrel {
namespace {

constexpr double RAND = 1;  // points around what moves: letters reach a little beyond their lines

// The area without what stays in it.
void umreissen(cairo_t* c, const PdfRechteck& r, const Textumzug& umzug, const SeitenAnsicht& s) {
  const auto dazu = [&](const PdfRechteck& teil) {
    const Rechteck k = zuBildschirm(teil, s);
    cairo_rectangle(c, k.x, k.y, k.b, k.h);
  };
  dazu(r);
  // A piece that stays becomes a second rectangle inside the first, which the even-odd rule set in
  // malen turns into a hole. It is cut to r because a part outside would be counted once and so be
  // filled.
  for (const PdfRechteck& b : umzug.bleibt)
    if (b.schneidet(r)) dazu(gemeinsam(b, r));
}

}  // namespace

void Ausweichen::beginnen(EditorPtr e, int seite) {
  const PdfPagePtr gezeigt = e->anzeige->seiten().at(size_t(seite));
  std::vector<PdfRechteck> felder = belegt(*e->eintrag(seite));
  _blatt =
      std::make_shared<Blatt>(Blatt{.e = std::move(e), .index = seite, .seite = gezeigt, .belegt = std::move(felder)});
}

void Ausweichen::fragen(std::optional<TextAenderung> neu) {
  if (!_blatt) return;
  _blatt->gefragt.emplace(std::move(neu));
  if (!std::exchange(_blatt->laeuft, true)) starten(lesen(_blatt));
}

// By the pages as they are shown: they wait until the text is done.
Aufgabe<Textumzug> Ausweichen::umzugFuer(const Blatt& b, TextAenderung neu) {
  neu.felder = b.belegt;
  auto umzuege = co_await textumzuege(b.seite, {}, {std::move(neu)}, {}, true);
  co_return umzuege.empty() ? Textumzug() : std::move(umzuege[0]);
}

// One question at a time; who types on quickly hears only the last answer.
Aufgabe<> Ausweichen::lesen(std::shared_ptr<Blatt> b) {
  while (b->gefragt && b->e->gezeigt()) {
    // Taken out before the wait, so that a question arriving meanwhile is seen by the loop's
    // condition. The outer optional says that a question waits, the inner one whether there is a
    // text to ask about.
    const std::optional<TextAenderung> neu = *std::exchange(b->gefragt, std::nullopt);
    try {
      b->umzug = neu ? co_await umzugFuer(*b, *neu) : Textumzug();
      if (!b->umzug.gruppen.empty()) co_await zeichnen(*b);
    } catch (const std::exception&) {  // it only serves the eye
      b->umzug = {};
    }
    if (b->e->gezeigt()) b->e->betrachter.neuMalen();
  }
  b->laeuft = false;
}

Aufgabe<> Ausweichen::zeichnen(Blatt& b) {
  constexpr double laengste = 4000;  // pixels
  const auto s = b.e->betrachter.seitenAnsicht(b.index);
  if (!s || s->faktor == b.faktor) co_return;
  const double kleiner = std::min(1.0, laengste / std::max({s->rechteck.b, s->rechteck.h, 1.0}));
  auto bild = co_await s->seite->render({.fullWidth = std::max(1.0, s->rechteck.b * kleiner),
                                         .fullHeight = std::max(1.0, s->rechteck.h * kleiner),
                                         .premultiplied = true,
                                         .rotationOverride = s->seite->rotation()});
  if (!bild) co_return;
  if (Einstellungen::instanz().nachtmodus) verdunkeln(*bild);
  b.bild = std::move(*bild);
  // Set only once the picture is there: after a failed rendering the next question tries again,
  // while at an unchanged zoom the picture is kept.
  b.faktor = s->faktor;
}

std::optional<PdfPunkt> Ausweichen::woher(PdfPunkt punkt) const {
  if (!_blatt || !_blatt->bild.pixels) return punkt;
  const Textumzug& umzug = _blatt->umzug;
  const auto zieht = [&](const Textumzug::Gruppe& g, PdfPunkt p) {
    return g.bereich.enthaelt(p) &&
           std::ranges::none_of(umzug.bleibt, [&](const PdfRechteck& r) { return r.enthaelt(p); });
  };
  // With an area from y 490 to 510 moved down by 20, a tap at 480 leads back to 500. A tap at 500
  // would come from 520, which is outside, and as 500 itself has moved away the answer is nothing.
  for (const Textumzug::Gruppe& g : umzug.gruppen | std::views::reverse)  // the last one is painted above
    if (const auto zurueck = g.weg.umkehrung(); zurueck && zieht(g, zurueck->punkt(punkt)))
      return zurueck->punkt(punkt);
  if (std::ranges::any_of(umzug.gruppen, [&](const Textumzug::Gruppe& g) { return zieht(g, punkt); })) return {};
  return punkt;
}

void Ausweichen::malen(cairo_t* c, const SeitenAnsicht& s) const {
  if (!_blatt || _blatt->umzug.gruppen.empty() || !_blatt->bild.pixels) return;
  const Textumzug& umzug = _blatt->umzug;
  const PdfImage& bild = _blatt->bild;
  const double x = bild.width / s.rechteck.b, y = bild.height / s.rechteck.h;
  const auto papier = [&](const Rechteck& r) {  // as it is at the corner
    uint32_t farbe = 0;
    const int px = std::clamp(int(r.x * x), 0, bild.width - 1), py = std::clamp(int(r.y * y), 0, bild.height - 1);
    std::memcpy(&farbe, bild.pixels.get() + size_t(py) * bild.stride() + size_t(px) * 4, 4);
    return farbe | 0xFF000000;
  };
  cairo_set_fill_rule(c, CAIRO_FILL_RULE_EVEN_ODD);
  // All old places are covered before anything is painted anew. In a single pass the paper of a
  // later group could hide an earlier one that has moved there.
  for (const Textumzug::Gruppe& g : umzug.gruppen) {
    const PdfRechteck r = g.bereich.erweitert(RAND);
    umreissen(c, r, umzug, s);
    nehmen(c, papier(zuBildschirm(r, s)));
    cairo_fill(c);
  }
  cairo_surface_t* flaeche = cairo_image_surface_create_for_data(bild.pixels.get(), CAIRO_FORMAT_RGB24, bild.width,
                                                                 bild.height, int(bild.stride()));
  for (const Textumzug::Gruppe& g : umzug.gruppen) {
    const Punkt von = zuBildschirm(PdfPunkt{0, 0}, s), nach = zuBildschirm(g.weg.punkt(0, 0), s);
    cairo_save(c);
    cairo_translate(c, nach.x - von.x, nach.y - von.y);
    // Outlined after the shift, so that the clip travels with the picture. The scale comes later,
    // as the outline is in view units and the picture in pixels.
    umreissen(c, g.bereich.erweitert(RAND), umzug, s);
    cairo_clip(c);
    cairo_scale(c, 1 / x, 1 / y);
    cairo_set_source_surface(c, flaeche, 0, 0);
    cairo_paint(c);
    cairo_restore(c);
  }
  cairo_surface_destroy(flaeche);
}

}  // namespace ostrel

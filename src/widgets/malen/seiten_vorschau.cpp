/*
 * Draws a page at thumbnail size, keeps the pictures in a shared store and joins them with form
 * fields, annotations and a layer in front into one finished surface. `VorschauZustand` runs one
 * coroutine for the page and one for the layer; whatever arrives goes through `neuMalen`, which
 * drops the finished surface, and the next painting puts it together anew. Each kind of run has a
 * counter, and a coroutine has to compare it after waiting, as a newer run may have begun.
 */
#include "widgets/malen/seiten_vorschau.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>
#include <list>

#include "betrachter/betrachter.h"
#include "betrachter/bildlager.h"
#include "grund/text.h"
#include "l10n/sprache.h"
#include "oberflaeche/bausteine.h"
#include "oberflaeche/fenster.h"
#include "oberflaeche/thema.h"
#include "widgets/malen/anmerkungs_maler.h"
#include "widgets/malen/feld_maler.h"

namespace ostrel {
namespace {

using Flaeche = std::shared_ptr<cairo_surface_t>;

constexpr double LAENGSTE = 2.5;  // times as high as wide
// The least height, for pages that are far wider than high.
constexpr int KUERZESTE = 12;
constexpr int STUFE = 50;  // pictures grow in these steps while a panel is made wider
// One pause for each further attempt, so three entries allow four attempts. The first one also
// serves as the pause after a blank picture.
constexpr int WARTEZEITEN[] = {300, 1000, 3000};
// In bytes: a picture of 200 by 283 pixels takes 800 × 283 = 226,400, so nearly 300 of them fit.
constexpr size_t SPEICHER = 64 << 20;

Flaeche flaecheNeu(int breite, int hoehe, cairo_format_t format = CAIRO_FORMAT_RGB24) {
  return Flaeche(cairo_image_surface_create(format, breite, hoehe), cairo_surface_destroy);
}

// Pictures of the pages shown last.
class VorschauSpeicher {
 public:
  static VorschauSpeicher& instanz() {
    static VorschauSpeicher speicher;
    return speicher;
  }
  Flaeche holen(const PdfPagePtr& seite, int breite, bool dunkel) {
    // The address alone is not enough: a new page may get the address of one that is gone, so the
    // weak pointer must still be alive as well.
    const auto it = std::find_if(_bilder.begin(), _bilder.end(), [&](const Bild& b) {
      return b.adresse == seite.get() && b.breite == breite && b.dunkel == dunkel && !b.seite.expired();
    });
    if (it == _bilder.end()) return nullptr;
    // What was used last moves to the front, because `ablegen` throws out from the back. Splicing
    // only relinks the entry, so `it` stays valid.
    _bilder.splice(_bilder.begin(), _bilder, it);
    return it->flaeche;
  }
  void ablegen(const PdfPagePtr& seite, int breite, bool dunkel, const Flaeche& flaeche) {
    const auto bytes =
        size_t(cairo_image_surface_get_stride(flaeche.get())) * size_t(cairo_image_surface_get_height(flaeche.get()));
    _bilder.push_front({seite.get(), seite, breite, dunkel, flaeche, bytes});
    _bytes += bytes;
    // Drops the entries unused for longest until the sum fits. Those of vanished pages go only
    // once they reach the back; until then `holen` passes over them.
    while (_bytes > SPEICHER || _bilder.back().seite.expired()) {
      _bytes -= _bilder.back().bytes;
      _bilder.pop_back();
    }
  }

 private:
  struct Bild {
    const PdfPage* adresse;
    std::weak_ptr<const PdfPage> seite;
    int breite;
    bool dunkel;
    Flaeche flaeche;
    size_t bytes;
  };
  std::list<Bild> _bilder;
  size_t _bytes = 0;
};

bool ganzWeiss(const PdfImage& bild) {
  return std::all_of(bild.pixels.get(), bild.pixels.get() + bild.size(), [](uint8_t b) { return b == 0xFF; });
}

Flaeche alsFlaeche(const PdfImage& bild, cairo_format_t format = CAIRO_FORMAT_RGB24) {
  Flaeche f = flaecheNeu(bild.width, bild.height, format);
  // Callers get null when cairo could not make the surface; `versuchen` counts that as a failed
  // attempt.
  if (cairo_surface_status(f.get())) return nullptr;
  uint8_t* ziel = cairo_image_surface_get_data(f.get());
  const int zeile = cairo_image_surface_get_stride(f.get());
  for (int y = 0; y < bild.height; ++y)
    std::copy_n(bild.pixels.get() + size_t(y) * bild.stride(), bild.stride(), ziel + static_cast<ptrdiff_t>(y) * zeile);
  cairo_surface_mark_dirty(f.get());
  return f;
}

Aufgabe<bool> hatText(PdfPagePtr seite) {
  try {
    const auto text = co_await seite->loadText(BackgroundWorkerPriority::low);
    co_return text && !getrimmt(zuUtf8(text->fullText)).empty();
  } catch (const std::exception&) {
    // If the text cannot be loaded, the page counts as having none, and its white picture is
    // accepted as it is.
    co_return false;
  }
}

class VorschauZustand : public ZustandMit<SeitenVorschauArt> {
  Flaeche _bild;    // the page alone
  Flaeche _davor;   // what lies above its annotations
  Flaeche _fertig;  // in the size on the screen, with its annotations
  int _lauf = 0;    // results of earlier runs are dropped
  // Counted apart from `_lauf`, because page and layer start anew for different reasons and must
  // not void each other's results.
  int _davorLauf = 0;
  // Goes into the key that `bauen` gives to `Malen`, so that a new composition counts as changed
  // content.
  long _stand = 0;
  int _pixel = 0;  // the width that it was drawn for
  bool _fehlgeschlagen = false;
  std::optional<PdfPageRenderCancellationToken> _abbruch;
  Abo _bilder;

  void start() override {
    _bilder = BildSpeicher::instanz().hoeren([this] {
      // Pictures of annotations may arrive later than the annotations; without any such annotation
      // nothing needs painting again.
      if (std::any_of(ein().anmerkungen.begin(), ein().anmerkungen.end(),
                      [](const auto& a) { return a->bild != nullptr; }))
        neuMalen();
    });
    rendern();
    davorRendern();
  }
  void ende() override {
    // Makes the result of a running attempt void even if the cancelling comes too late.
    ++_lauf;
    if (_abbruch) _abbruch->cancel();
  }
  void eingabenGeaendert(const SeitenVorschauArt& alt) override {
    // Must come before the block that calls `rendern`: that sets `_pixel`, and the changed width
    // would then no longer be noticed here, so the layer would keep its old resolution.
    if (alt.seite != ein().seite || alt.davor.stellen != ein().davor.stellen || _pixel != pixelBreite(ein().breite))
      davorRendern();
    if (alt.seite != ein().seite || alt.dunkel != ein().dunkel || _pixel != pixelBreite(ein().breite)) {
      // The old picture stands in, unless it is of another page.
      const bool andere = alt.eintrag && ein().eintrag && alt.eintrag->blatt != ein().eintrag->blatt;
      // The ratios of new to old width and height tell whether the shape is the same. A page of
      // 600 by 800 that is turned a quarter gives 1.33 and 0.75, and its old picture would be
      // stretched in the new box.
      if (andere ||
          !gleichGeformt(ein().seite->width() / alt.seite->width(), ein().seite->height() / alt.seite->height())) {
        _bild.reset();
        neuMalen();
      }
      rendern();
    }
    if (alt.anmerkungen != ein().anmerkungen || alt.breite != ein().breite ||
        !gleicheFelder(alt.eintrag, ein().eintrag))
      neuMalen();
  }
  static bool gleicheFelder(const SeitenEintragPtr& a, const SeitenEintragPtr& b) {
    // Another entry with the same fields needs no new painting. Two empty entries are equal, an
    // empty and a given one are not.
    return a == b || (a && b && a->felder == b->felder);
  }

  static int pixelBreite(int breite) {
    // Rounds up to the next step: 201 pixels become 250, while 160 and 200 both give 200 and so
    // share one picture in the store.
    return (int(std::ceil(breite * Fenster::pixelFaktor())) + STUFE - 1) / STUFE * STUFE;
  }
  void neuMalen() {
    neuBauen([&] {
      _fertig.reset();
      ++_stand;
    });
  }

  // ---------------------------------------------------------------- drawing the page

  void rendern() {
    const int lauf = ++_lauf;
    if (_abbruch) _abbruch->cancel();
    _fehlgeschlagen = false;
    _pixel = pixelBreite(ein().breite);
    // A hit is shown without a coroutine. The counter has already gone up by then, so an older run
    // cannot replace the picture later.
    if (const Flaeche da = VorschauSpeicher::instanz().holen(ein().seite, pixelBreite(ein().breite), ein().dunkel))
      return zeigen(da);
    _abbruch.emplace();
    starten(versuchen(lauf, ein().seite, pixelBreite(ein().breite), *_abbruch));
  }

  void zeigen(Flaeche bild) {
    _bild = std::move(bild);
    neuMalen();
  }

  // Page and token are taken by value, as the coroutine outlives the call and `ein()` may name
  // another page after a pause.
  Aufgabe<> versuchen(int lauf, PdfPagePtr seite, int breite, PdfPageRenderCancellationToken abbruch) {
    const auto ueberholt = [&] { return !gezeigt() || lauf != _lauf; };
    bool leerGesehen = false;
    for (size_t versuch = 0;;) {
      const double b = seite->width(), h = seite->height();
      std::optional<PdfImage> bild;
      // A page without a size yields no picture and takes the path of a failed attempt, with its
      // pauses.
      if (b > 0 && h > 0) {
        const double kasten = vorschauHoehe(*seite, breite),
                     skala = vorschauSkala(b, h, std::min(breite / b, kasten / h));
        bild = co_await seite->render({.fullWidth = std::max(1.0, std::round(b * skala)),
                                       .fullHeight = std::max(1.0, std::round(h * skala)),
                                       .cancellationToken = abbruch,
                                       .priority = PdfPageRenderPriority::low});
      }
      if (ueberholt()) co_return;
      // The engine sometimes answers before a page's fonts are there.
      if (bild && !leerGesehen && ganzWeiss(*bild)) {
        leerGesehen = true;
        const bool text = co_await hatText(seite);
        if (ueberholt()) co_return;
        if (text) {
          co_await warte(WARTEZEITEN[0]);
          if (ueberholt()) co_return;
          continue;
        }
      }
      const bool dunkel = ein().dunkel;
      // Darkened before it is stored, which is why the store tells pictures apart by `dunkel`.
      if (bild && dunkel) verdunkeln(*bild);
      if (const Flaeche f = bild ? alsFlaeche(*bild) : nullptr) {
        VorschauSpeicher::instanz().ablegen(seite, breite, dunkel, f);
        co_return zeigen(f);
      }
      // With its document closed the page can no longer be drawn, so the run ends without offering
      // a button to reload.
      if (!seite->document() || seite->document()->isDisposed()) co_return;
      if (versuch == std::size(WARTEZEITEN)) break;
      co_await warte(WARTEZEITEN[versuch++]);
      if (ueberholt()) co_return;
    }
    // The button appears only if there is nothing to show; an older picture that still stands in
    // is kept.
    neuBauen([&] { _fehlgeschlagen = !_bild; });
  }

  void davorRendern() {
    // Goes up even when there is nothing to read, so that a reading still under way cannot bring
    // back a layer that is no longer wanted.
    const int lauf = ++_davorLauf;
    if (_davor) {
      _davor.reset();
      neuMalen();
    }
    if (!ein().davor.stellen.empty()) starten(davorLesen(lauf, ein(), pixelBreite(ein().breite)));
  }

  Aufgabe<> davorLesen(int lauf, SeitenVorschauArt art, int breite) {
    try {
      const auto dokument = co_await art.davor.lesen();
      if (!gezeigt() || lauf != _davorLauf) co_return;
      const double b = art.seite->width(), h = art.seite->height();
      if (!(b > 0) || !(h > 0)) co_return;
      const double skala = std::min(breite / b, vorschauHoehe(*art.seite, breite) / h);
      // The background must be transparent or the layer would hide the page below it, and cairo's
      // ARGB32 expects premultiplied colours. The rotation is the shown page's, so that both
      // pictures lie the same way.
      const auto bild = co_await dokument->pages().at(0)->render({.fullWidth = std::max(1.0, std::round(b * skala)),
                                                                  .fullHeight = std::max(1.0, std::round(h * skala)),
                                                                  .backgroundColor = 0,
                                                                  .premultiplied = true,
                                                                  .rotationOverride = art.seite->rotation(),
                                                                  .priority = PdfPageRenderPriority::low});
      if (!bild || !gezeigt() || lauf != _davorLauf) co_return;
      _davor = alsFlaeche(*bild, CAIRO_FORMAT_ARGB32);
      neuMalen();
    } catch (const std::exception&) {  // the page's own picture has them where nothing of ours lies on them
    }
  }

  // ---------------------------------------------------------------- painting

  static void flaecheMalen(cairo_t* c, const Flaeche& bild, const Rechteck& r) {
    cairo_save(c);
    cairo_scale(c, r.b / cairo_image_surface_get_width(bild.get()), r.h / cairo_image_surface_get_height(bild.get()));
    cairo_set_source_surface(c, bild.get(), 0, 0);
    cairo_pattern_set_filter(cairo_get_source(c), CAIRO_FILTER_GOOD);
    // Repeats the border pixels outwards; otherwise smoothing would blend the edges with
    // transparency.
    cairo_pattern_set_extend(cairo_get_source(c), CAIRO_EXTEND_PAD);
    cairo_paint(c);
    cairo_restore(c);
  }

  // Where the page lies in its box, which has other proportions for very long pages.
  static Rechteck ort(const PdfPage& seite, double b, double h) {
    if (!(seite.width() > 0) || !(seite.height() > 0)) return {0, 0, b, h};
    // The smaller factor makes the page fit both ways: 100 by 1000 in a box of 200 by 500 gives
    // 0.5, so it is painted 50 by 500, starting at x = 75.
    const double f = std::min(b / seite.width(), h / seite.height());
    const double pb = std::max(1.0, seite.width() * f), ph = std::max(1.0, seite.height() * f);
    if (b - pb < 2 && h - ph < 2) return {0, 0, b, h};  // the box is rounded to whole pixels
    return {std::floor((b - pb) / 2), std::floor((h - ph) / 2), pb, ph};
  }

  void zusammensetzen(double b, double h, double pixel) {
    // Measured in device pixels: 200 wide at a pixel factor of 1.5 makes a surface of 300. The
    // scale below lets the rest go on counting in layout units.
    _fertig = flaecheNeu(int(std::ceil(b * pixel)), int(std::ceil(h * pixel)));
    const std::unique_ptr<cairo_t, void (*)(cairo_t*)> halter(cairo_create(_fertig.get()), cairo_destroy);
    cairo_t* c = halter.get();
    cairo_scale(c, pixel, pixel);
    const Rechteck r = ort(*ein().seite, b, h);
    Thema::nehmen(c, Farbrolle::arbeitsflaeche);
    cairo_paint(c);
    cairo_translate(c, r.x, r.y);
    cairo_rectangle(c, 0, 0, r.b, r.h);
    cairo_clip(c);
    // The paper is painted first, so a page whose picture is still missing already has its colour.
    // From here on the order is the stacking: picture, fields, annotations, layer in front.
    ostrel::nehmen(c, ein().dunkel ? 0xFF000000 : 0xFFFFFFFF);
    cairo_paint(c);
    if (_bild) flaecheMalen(c, _bild, r);
    // The page's width is the divisor of the scale in the next line.
    if (!(ein().seite->width() > 0)) return;
    const SeitenAnsicht s{.seite = ein().seite, .rechteck = {0, 0, r.b, r.h}, .faktor = r.b / ein().seite->width()};
    if (const SeitenEintragPtr& e = ein().eintrag)
      for (const FormFeldPtr& f : e->felder) feldMalen(c, s, *e, *f, e->felder, ein().dunkel);
    if (!ein().anmerkungen.empty()) anmerkungenMalen(c, s, ein().anmerkungen);
    if (_davor) flaecheMalen(c, _davor, r);
  }

  void malen(cairo_t* c, double b, double h) {
    const double pixel = Fenster::pixelFaktor();
    // A changed pixel factor alters this width too, so the surface is also rebuilt for a denser
    // screen.
    if (!_fertig || cairo_image_surface_get_width(_fertig.get()) != int(std::ceil(b * pixel)))
      zusammensetzen(b, h, pixel);
    // Undoes the pixel factor, so one pixel of the surface falls on one of the screen.
    cairo_scale(c, 1 / pixel, 1 / pixel);
    cairo_set_source_surface(c, _fertig.get(), 0, 0);
    cairo_paint(c);
  }

  Knoten bauen() override {
    // The large factor keeps changes of the theme and of the picture apart: theme 1 with `_stand`
    // 0 is met by theme 0 only at 1,000,003.
    return Schichten({Malen([this](cairo_t* c, double b, double h) { malen(c, b, h); },
                            size_t(Thema::stand() * 1'000'003 + _stand) + 1)
                          .durchlaessig()
                          .groesse(ein().breite, vorschauHoehe(*ein().seite, ein().breite)),
                      _fehlgeschlagen ? SymbolKnopf({.symbol = "aktualisieren",
                                                     .hinweis = tr("Vorschau neu laden"),
                                                     .bei = [this] { neuBauen([&] { rendern(); }); }})
                                            .klasse("auf_hell")
                                            .als("vorschau_neu_laden")
                                            .mitte()
                                      : Knoten()});
  }
};

}  // namespace

int vorschauHoehe(const PdfPage& seite, int breite) {
  if (!(seite.width() > 0) || !(seite.height() > 0)) return breite;
  // At a width of 200, a page of 600 by 800 gets 267, one of 100 by 1000 is held at 500, and one
  // of 2000 by 50 is raised from 5 to 12. `breite` must be at least 5, as std::clamp needs its
  // lower bound not to exceed the upper one.
  return int(std::clamp(std::round(breite * seite.height() / seite.width()), double(KUERZESTE), breite * LAENGSTE));
}

Knoten SeitenVorschau(SeitenVorschauArt art) { return teil<VorschauZustand>(std::move(art)); }

}  // namespace ostrel

/*
 * Turns clicks, the wheel and dragged frames on an otherwise empty layer into zoom steps and new
 * views of the editor's viewer. Its one piece of state is an optional frame: a drag sets it, moves
 * its second corner and clears it on end or abort, and while it exists the layer draws it. When a
 * drag ends, the frame's size decides whether it counts as a frame or as a click.
 */
#include "widgets/ansicht/zoom_ebene.h"

#include <cairo.h>

#include <algorithm>
#include <cmath>

#include "oberflaeche/bausteine.h"
#include "oberflaeche/thema.h"

namespace ostrel {
namespace {

constexpr double KLEINSTER_RAHMEN = 8;
constexpr uint32_t BLAU = 0xFF1AA3D6;

struct Eingaben {
  EditorPtr editor;
};
class ZoomZustand : public ZustandMit<Eingaben> {
  struct Rahmen {
    Punkt von, bis;  // in the layer
    // Window coordinates beside the layer's: the layer's place the drawing, the window's go to
    // dokumentPunkt.
    Punkt vonFenster, bisFenster;
  };
  std::optional<Rahmen> _rahmen;

  void klick(Punkt fenster, bool hinaus) {
    const auto& b = ein().editor->betrachter;
    if (const auto p = b.dokumentPunkt(fenster)) b.zoomSchritt(hinaus ? -1 : 1, *p);
  }

  void einpassen(Punkt a, Punkt c) {
    const auto& b = ein().editor->betrachter;
    const auto p = b.dokumentPunkt(a), q = b.dokumentPunkt(c);
    // A corner without a document point, or a frame without width or height, gives no area to fit,
    // so the view stays.
    if (!p || !q || p->x == q->x || p->y == q->y) return;
    ein().editor->ansichtMerken();
    b.setzen(b.ansichtFuer({std::min(p->x, q->x), std::min(p->y, q->y), std::abs(p->x - q->x), std::abs(p->y - q->y)}),
             200);
  }

  void fertig(const Zeiger& z) {
    // Copied first, since the rebuild clears the member.
    const auto r = _rahmen;
    neuBauen([&] { _rahmen.reset(); });
    if (!r) return;
    // Both sides must reach 8: a drag of 40 by 5 counts as a click at its starting point.
    const bool gross =
        std::abs(r->bis.x - r->von.x) >= KLEINSTER_RAHMEN && std::abs(r->bis.y - r->von.y) >= KLEINSTER_RAHMEN;
    if (gross) return einpassen(r->vonFenster, r->bisFenster);
    klick(r->vonFenster, z.alt());
  }

  Knoten rahmenBild() const {
    if (!_rahmen) return nullptr;
    const Punkt a{std::min(_rahmen->von.x, _rahmen->bis.x), std::min(_rahmen->von.y, _rahmen->bis.y)};
    return Malen([](cairo_t* c, double b, double h) {
             nehmen(c, (BLAU & 0xFFFFFF) | 0x14000000);
             // Half a unit in, the line of width 1 fills one whole row of pixels at scale 1 and
             // stays inside the area.
             cairo_rectangle(c, 0.5, 0.5, b - 1, h - 1);
             cairo_fill_preserve(c);
             nehmen(c, BLAU);
             cairo_set_line_width(c, 1);
             cairo_stroke(c);
           })
        .durchlaessig()
        .platz({.links = a.x,
                .oben = a.y,
                .breite = std::max(1.0, std::abs(_rahmen->bis.x - _rahmen->von.x)),
                .hoehe = std::max(1.0, std::abs(_rahmen->bis.y - _rahmen->von.y))})
        .als("zoom_rahmen");
  }

  Knoten bauen() override {
    ZeigerArt art;
    art.tipp = [this](Zeiger z) { klick(z.fenster, z.alt()); };
    art.zweitTipp = [this](Zeiger z) { klick(z.fenster, true); };
    art.rad = [this](const Zeiger& z) { return ein().editor->betrachter.rad(z); };
    art.ziehAnfang = [this](Zeiger z) { neuBauen([&] { _rahmen = Rahmen{z.ort, z.ort, z.fenster, z.fenster}; }); };
    art.ziehen = [this](Zeiger z) {
      if (!_rahmen) return;
      neuBauen([&] {
        _rahmen->bis = z.ort;
        _rahmen->bisFenster = z.fenster;
      });
    };
    art.ziehEnde = [this](Zeiger z) { fertig(z); };
    art.ziehAbbruch = [this] { neuBauen([&] { _rahmen.reset(); }); };
    return Zeigerflaeche(Schichten({Spalte({}).voll(), rahmenBild()}).voll(), std::move(art))
        .zeigerform(Zeigerform::lupe)
        .als("zoom_ebene")
        .voll();
  }
};

}  // namespace

Knoten ZoomEbene(EditorPtr editor) { return teil<ZoomZustand>({std::move(editor)}); }

}  // namespace ostrel

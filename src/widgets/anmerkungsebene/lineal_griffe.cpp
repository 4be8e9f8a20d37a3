/*
 * Turns a press on the ruler strips of a page into the drag of a guide line. A drag either grabs a
 * stored line or starts a new one, and while it runs the line lives only in `_gezogen`, which
 * `malenBewegt` paints. The stored list changes in one step at the end of the drag, and `abbruch`
 * just drops both copies, so a cancelled drag leaves the list as it was.
 */
#include "widgets/anmerkungsebene/lineal_griffe.h"

#include <algorithm>
#include <cmath>

#include "widgets/anmerkungsebene/raster.h"

namespace ostrel {
namespace {

constexpr double REICHWEITE = 8;  // pixels around a guide line on its ruler
constexpr double WEITESTE_MM = 1e6;

class LinealGriffe : public SeitenEbene {
 public:
  explicit LinealGriffe(EditorPtr editor) : _e(std::move(editor)) {}

  bool druck(const SeitenZeiger& z) override { return lineal(z); }
  std::optional<Zeigerform> zeigerform(const SeitenZeiger& z) override {
    return lineal(z) ? std::optional(Zeigerform::kreuz) : std::nullopt;
  }

  void ziehAnfang(const SeitenZeiger& z) override {
    const bool oben = z.ort.y < LINEAL;  // the corner belongs to the upper ruler
    const double a = pixelProMm(z.seite), ort = oben ? z.ort.x : z.ort.y;
    double weite = REICHWEITE;
    _seite = _e->eintrag(z.seite.index)->kennung;
    for (const Hilfslinie& h : hilfslinienAuf(*_e, z.seite.index)) {
      const double d = std::fabs(h.mm * a - ort);
      // The upper ruler is crossed by upright lines only, the left one by level lines. `weite`
      // shrinks with each hit, so the nearest line wins.
      if (h.waagrecht == oben || d > weite) continue;
      weite = d;
      _gegriffen = h;
    }
    _gezogen = _gegriffen ? *_gegriffen : Hilfslinie{.waagrecht = oben};
    // A new line jumps to the pointer at once; a grabbed one keeps its exact place until the
    // pointer moves.
    if (!_gegriffen) ziehen(z);
  }

  void ziehen(const SeitenZeiger& z) override {
    if (!_gezogen) return;
    const double ort = _gezogen->waagrecht ? z.ort.y : z.ort.x;
    _gezogen->mm = std::clamp(ort / pixelProMm(z.seite), 0.0, WEITESTE_MM);
    _e->betrachter.bewegtMalen();
  }

  void ziehEnde(const SeitenZeiger& z) override {
    if (!_gezogen) return;
    // Stored in tenths of a millimetre: 12.34 becomes 12.3.
    const Hilfslinie h{std::round(_gezogen->mm * 10) / 10, _gezogen->waagrecht};
    const double p = _gezogen->mm * pixelProMm(z.seite), ende = h.waagrecht ? z.seite.rechteck.h : z.seite.rechteck.b;
    if (!_e->seiteMit(_seite)) return abbruch();  // the page went meanwhile
    _e->neu([&] {
      EditorAnsicht& ansicht = _e->ansicht;
      std::vector<Hilfslinie>& linien = ansicht.hilfslinien[_seite];
      if (_gegriffen)
        if (const auto it = std::find(linien.begin(), linien.end(), *_gegriffen); it != linien.end()) linien.erase(it);
      // Let go on the ruler or beyond the page, the line is not stored again, which is how one is
      // deleted.
      if (p > LINEAL && p < ende) {
        linien.push_back(h);
        ansicht.hilfslinienAus = false;
      }
      // The lookup above creates an entry for the page even if nothing is added.
      if (linien.empty()) ansicht.hilfslinien.erase(_seite);
    });
    abbruch();
  }

  void abbruch() override {
    _gezogen.reset();
    _gegriffen.reset();
    _e->betrachter.neuMalen();
  }

  void malenBewegt(cairo_t* c, const SeitenAnsicht& s) override {
    if (_gezogen && _e->seiteMit(_seite) == s.index) hilfslinieMalen(c, s, *_gezogen, true);
  }

 private:
  bool lineal(const SeitenZeiger& z) const {
    return _e->ansicht.raster && z.ort.x >= 0 && z.ort.y >= 0 && (z.ort.x < LINEAL || z.ort.y < LINEAL);
  }

  const EditorPtr _e;
  int64_t _seite = 0;                              // its `kennung`
  std::optional<Hilfslinie> _gezogen, _gegriffen;  // as it is dragged, and as it was
};

}  // namespace

LinealTeil::LinealTeil(EditorPtr editor) : EditorTeil(editor), _ebene(std::make_shared<LinealGriffe>(editor)) {}

}  // namespace ostrel

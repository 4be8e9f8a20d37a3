/*
 * Draws a live preview of a signature as a small card. The picture is loaded in the background and
 * kept in _bild, while the layout is worked out anew from style and texts on each build. Until the
 * picture arrives, the card is drawn without it.
 */
#include "widgets/schutz/signatur_vorschau.h"

#include <algorithm>

#include "data/signatur/signatur_malen.h"
#include "oberflaeche/bausteine.h"

namespace ostrel {
namespace {

constexpr double BREITE = 200, HOEHE = 60;  // points
constexpr int HOEHE_PIXEL = 141;            // in the dialog's width

struct Eingaben {
  SignaturStil stil;
  SignaturTexte texte;
};

class VorschauZustand : public ZustandMit<Eingaben> {
  // Replaced as a whole and never changed in place: a drawing function made earlier still holds
  // the picture it was built with.
  std::shared_ptr<const std::optional<Bildpunkte>> _bild = std::make_shared<std::optional<Bildpunkte>>();

  void start() override { starten(bildLesen()); }
  void eingabenGeaendert(const Eingaben& alt) override {
    const SignaturStil &s = ein().stil, &a = alt.stil;
    // Loading is slow, so other changes of style only lead to a new layout.
    if (s.grafik != a.grafik || s.bildDatei != a.bildDatei || s.unterschrift != a.unterschrift) starten(bildLesen());
  }

  Aufgabe<> bildLesen() {
    const SignaturStil stil = ein().stil;
    auto bild = co_await imHintergrund([stil] { return signaturBild(stil); });
    if (!gezeigt() || stil.grafik != ein().stil.grafik) co_return;
    neuBauen([&] { _bild = std::make_shared<std::optional<Bildpunkte>>(std::move(bild)); });
  }

  Knoten bauen() override {
    const SignaturAufbau aufbau =
        signaturAufbau(ein().stil, grafikVerhaeltnis(ein().stil, *_bild), ein().texte, BREITE, HOEHE);
    return Malen([=, stil = ein().stil, bild = _bild](cairo_t* c, double b, double h) {
             // The smaller factor keeps the card whole: at 400 by 141 pixels, 2.0 and 2.35 give
             // 2.0.
             const double f = std::min(b / BREITE, h / HOEHE);
             cairo_scale(c, f, f);
             cairo_set_source_rgb(c, 1, 1, 1);
             // Inset by half the line width of 0.4, so the outline is not cut off.
             cairo_rectangle(c, 0.2, 0.2, BREITE - 0.4, HOEHE - 0.4);
             cairo_fill_preserve(c);
             cairo_set_source_rgb(c, 0.7, 0.7, 0.7);
             cairo_set_line_width(c, 0.4);
             cairo_stroke(c);
             signaturMalen(c, aufbau, stil, *bild, HOEHE);
           })
        .groesse(-1, HOEHE_PIXEL);
  }
};

}  // namespace

Knoten SignaturVorschau(SignaturStil stil, SignaturTexte texte) {
  return teil<VorschauZustand>({std::move(stil), std::move(texte)});
}

}  // namespace ostrel

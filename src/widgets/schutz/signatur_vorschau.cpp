#include "widgets/schutz/signatur_vorschau.h"

#include "data/signatur/signatur_malen.h"
#include "oberflaeche/bausteine.h"

namespace ostrel {
namespace {

constexpr double BREITE = 200, HOEHE = 60;  // points

struct Eingaben {
  SignaturStil stil;
  SignaturTexte texte;
};

class VorschauZustand : public ZustandMit<Eingaben> {
  std::shared_ptr<const std::optional<Bildpunkte>> _bild = std::make_shared<std::optional<Bildpunkte>>();

  void start() override { starten(bildLesen()); }
  void eingabenGeaendert(const Eingaben& alt) override {
    const SignaturStil &s = ein().stil, &a = alt.stil;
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
    return MitPlatz([=, stil = ein().stil, bild = _bild](int breite, int) {
      return Malen([=](cairo_t* c, double b, double h) {
               cairo_set_source_rgb(c, 1, 1, 1);
               cairo_paint(c);
               cairo_set_source_rgb(c, 0.7, 0.7, 0.7);
               cairo_set_line_width(c, 1);
               cairo_rectangle(c, 0.5, 0.5, b - 1, h - 1);
               cairo_stroke(c);
               cairo_scale(c, b / BREITE, b / BREITE);
               signaturMalen(c, aufbau, stil, *bild, HOEHE);
             })
          .groesse(breite, int(breite * HOEHE / BREITE));
    });
  }
};

}  // namespace

Knoten SignaturVorschau(SignaturStil stil, SignaturTexte texte) {
  return teil<VorschauZustand>({std::move(stil), std::move(texte)});
}

}  // namespace ostrel

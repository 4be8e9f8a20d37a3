// Pictures of the annotations of full pages, in strips: scrolling shows them without painting each one again.
#pragma once
#include <map>
#include <memory>
#include <vector>

#include "data/modell/anmerkung.h"
#include "widgets/ebene_seite.h"

typedef struct _cairo_surface cairo_surface_t;

namespace ostrel {

class AnmerkungsVorrat {
 public:
  struct Bestand {  // of a page
    const std::vector<AnmerkungPtr>& alle;
    const std::vector<PdfRechteck>& umrisse;
    size_t anzahl = 0;  // the first ones are painted
    long stand = 0;     // another one: these are others
  };
  void malen(cairo_t* c, const SeitenAnsicht& s, const Bestand& b);
  void leeren() { _seiten.clear(); }

 private:
  // What blends the same way and does not lie between others becomes one picture.
  struct Schicht {
    bool multipliziert = false;
    std::vector<size_t> welche{};
    std::shared_ptr<cairo_surface_t> bild{};
  };
  using Streifen = std::vector<Schicht>;
  struct Seite {
    PdfPagePtr seite{};
    double faktor = 0, pixel = 1;
    size_t anzahl = 0;
    long stand = 0;
    std::map<int, Streifen> streifen{};  // from the top
  };
  static Streifen geschichtet(const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort);
  static void streifenMalen(cairo_t* c, const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort,
                            Streifen& streifen);

  std::map<int, Seite> _seiten;
};

}  // namespace ostrel

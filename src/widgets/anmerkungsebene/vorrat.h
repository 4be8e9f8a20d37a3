// Pictures of the annotations of full pages, in strips: scrolling shows them without painting each one again.
#pragma once
#include <map>
#include <memory>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "widgets/malen/seiten_lage.h"

typedef struct _cairo_surface cairo_surface_t;

namespace ostrel {

class AnmerkungsVorrat {
 public:
  struct Bestand {  // of a page
    const std::vector<AnmerkungPtr>& alle;
    const std::vector<PdfRechteck>& umrisse;
    const std::vector<AnmerkungPtr>& ohne;  // these are painted elsewhere
    long stand = 0;                         // another one: these are others
  };
  void malen(cairo_t* c, const SeitenAnsicht& s, const Bestand& b);
  void leeren() { _seiten.clear(); }

 private:
  // Painting over and multiplying, in any order, comes to one multiplication and one addition for each pixel below. So
  // all that lies between two annotations with other blend modes becomes at most two pictures.
  struct Stueck {
    std::vector<AnmerkungPtr> welche{};
    bool anders = false;  // one of these others, painted each time
    std::shared_ptr<cairo_surface_t> darueber{}, mal{}, plus{};
  };
  struct Streifen {
    std::vector<AnmerkungPtr> inhalt{};
    std::vector<Stueck> stuecke{};
    std::vector<AnmerkungPtr> ohne{};  // it was compared with the page for these, in this state
    long stand = 0;
  };
  struct Seite {
    PdfPagePtr seite{};
    double faktor = 0, pixel = 1;
    std::map<int, Streifen> streifen{};  // from the top
  };
  static void angleichen(const SeitenAnsicht& s, const Bestand& b, const Rechteck& ort, Streifen& streifen);
  static void streifenMalen(cairo_t* c, const SeitenAnsicht& s, const Rechteck& ort, Streifen& streifen);

  std::map<int, Seite> _seiten;
};

}  // namespace ostrel

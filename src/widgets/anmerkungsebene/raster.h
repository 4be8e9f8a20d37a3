// Drawing aids over the pages: millimetre grid with rulers, guide lines, and the mark where the pointer has snapped.
#pragma once
#include "data/modell/anmerkungen/einrasten.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

constexpr double LINEAL = 16;  // pixels

double pixelProMm(const SeitenAnsicht& s);
int rasterAbstandMm(const SeitenAnsicht& s);  // of the grid at this zoom: painting and snapping agree
const std::vector<Hilfslinie>& hilfslinienAuf(const EditorKontext& e, int seite);  // the shown ones

void hilfslinieMalen(cairo_t* c, const SeitenAnsicht& s, const Hilfslinie& h, bool gezogen = false);
void fangMarkeMalen(cairo_t* c, const Fang& f);

class RasterEbene : public SeitenEbene {
 public:
  explicit RasterEbene(EditorPtr editor) : _e(std::move(editor)) {}
  void malen(cairo_t* c, const SeitenAnsicht& s) override;

 private:
  const EditorPtr _e;
};

}  // namespace ostrel

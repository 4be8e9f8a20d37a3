// The last pages of documents on screen stay open: the viewer draws the same few pages again and again, and loading one
// means parsing all of its content.
#include "engine/malen.h"

#include <sys/mman.h>

#include <algorithm>
#include <list>
#include <memory>
#include <vector>

#include "engine/linienbilder.h"
#include "engine/pdfium_griffe.h"
#include "engine/schriften.h"
#include "engine/seitenmass.h"

namespace ostrel {
namespace {

constexpr size_t GEHALTENE_SEITEN = 3;  // over all documents

// Changes what PDFium has loaded, never the document.
void linienVerduennen(FPDF_PAGE seite) {
  std::vector<FPDF_PAGEOBJECT> offen;
  for (int i = FPDFPage_CountObjects(seite); i-- > 0;) offen.push_back(FPDFPage_GetObject(seite, i));
  while (!offen.empty()) {
    const FPDF_PAGEOBJECT objekt = offen.back();
    offen.pop_back();
    const int art = FPDFPageObj_GetType(objekt);
    if (art == FPDF_PAGEOBJ_PATH) FPDFPageObj_SetStrokeWidth(objekt, 0);
    if (art != FPDF_PAGEOBJ_FORM) continue;
    for (int i = FPDFFormObj_CountObjects(objekt); i-- > 0;)
      offen.push_back(FPDFFormObj_GetObject(objekt, static_cast<unsigned long>(i)));
  }
}

// Whether all fonts of the page are there once it is loaded. Those of annotations come when it is drawn.
bool ohneAnmerkungen(FPDF_PAGE seite) {
  for (int i = FPDFPage_GetAnnotCount(seite); i-- > 0;) {
    const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
    if (!a || FPDFAnnot_GetSubtype(a.get()) != FPDF_ANNOT_LINK) return false;
  }
  return true;
}

struct OffeneSeite {
  OffeneSeite(FPDF_DOCUMENT dokument, int index, bool duenn)
      : dokument(dokument), index(index), duenn(duenn), seite(FPDF_LoadPage(dokument, index)) {
    if (!seite) return;
    alleSchriftenDa = ohneAnmerkungen(seite.get());
    if (nurZeichnen) linienbilderErgaenzen(seite.get());
    if (duenn) linienVerduennen(seite.get());
  }
  OffeneSeite(const OffeneSeite&) = delete;
  ~OffeneSeite() {
    if (formular) FORM_OnBeforeClosePage(seite.get(), formular);
  }
  const FPDF_DOCUMENT dokument;
  const int index;
  const bool duenn;
  const SeitenGriff seite;
  bool alleSchriftenDa = false;
  FPDF_FORMHANDLE formular = nullptr;  // that has drawn fields here
};

// The latest first. Drawing processes need it before global objects are made.
std::list<std::shared_ptr<OffeneSeite>>& gehaltene() {
  static auto& liste = *new std::list<std::shared_ptr<OffeneSeite>>;
  return liste;
}

std::shared_ptr<OffeneSeite> seiteFuer(FPDF_DOCUMENT dokument, int index, bool halten, bool duenn) {
  auto& gehalten = gehaltene();
  const auto alt = std::find_if(gehalten.begin(), gehalten.end(), [&](const auto& s) {
    return s->dokument == dokument && s->index == index && s->duenn == duenn;
  });
  if (alt != gehalten.end()) {
    gehalten.splice(gehalten.begin(), gehalten, alt);
    return gehalten.front();
  }
  auto neu = std::make_shared<OffeneSeite>(dokument, index, duenn);
  if (!neu->seite || !halten) return neu;
  gehalten.push_front(neu);
  if (gehalten.size() > GEHALTENE_SEITEN) gehalten.pop_back();
  return neu;
}

// On paper stand the fields that are meant for it; PDFium's forms know only what the screen shows.
class Druckfelder {
 public:
  explicit Druckfelder(FPDF_PAGE seite) : _seite(seite) {
    for (int i = FPDFPage_GetAnnotCount(seite); i-- > 0;) {
      const AnmerkungsGriff a(FPDFPage_GetAnnot(seite, i));
      if (!a || FPDFAnnot_GetSubtype(a.get()) != FPDF_ANNOT_WIDGET) continue;
      const int alt = FPDFAnnot_GetFlags(a.get());
      const int neu = alt & FPDF_ANNOT_FLAG_PRINT ? alt & ~FPDF_ANNOT_FLAG_NOVIEW : alt | FPDF_ANNOT_FLAG_HIDDEN;
      if (neu == alt) continue;
      FPDFAnnot_SetFlags(a.get(), neu);
      _vorher.emplace_back(i, alt);
    }
  }
  Druckfelder(const Druckfelder&) = delete;
  ~Druckfelder() {
    for (const auto& [i, flags] : _vorher)
      if (const AnmerkungsGriff a(FPDFPage_GetAnnot(_seite, i)); a) FPDFAnnot_SetFlags(a.get(), flags);
  }

 private:
  const FPDF_PAGE _seite;
  std::vector<std::pair<int, int>> _vorher;
};

void vormultiplizieren(uint8_t* p, size_t pixel) {
  for (const uint8_t* ende = p + pixel * 4; p != ende; p += 4) {
    const unsigned a = p[3];
    for (int i = 0; i < 3; ++i) p[i] = uint8_t(p[i] * a / 255);
  }
}

}  // namespace

bool malen(FPDF_DOCUMENT dokument, FPDF_FORMHANDLE formular, const Malauftrag& a, uint8_t* pixel,
           int (*abbrechen)(IFSDK_PAUSE*)) {
  // With alpha, PDFium mixes the colours of blend modes and transparency groups as if there were no paper below.
  const bool deckend = a.hintergrund >> 24 == 0xFF;
  const BildGriff flaeche(
      FPDFBitmap_CreateEx(a.breite, a.hoehe, deckend ? FPDFBitmap_BGRx : FPDFBitmap_BGRA, pixel, a.breite * 4));
  if (!flaeche) return false;
  const auto offen = seiteFuer(dokument, a.index, a.halten, a.duenneLinien);
  const FPDF_PAGE seite = offen->seite.get();
  if (!seite) return false;

  // PDFium's own filling takes longer than drawing a page of text.
  const size_t anzahl = size_t(a.breite) * size_t(a.hoehe);
  std::fill_n(reinterpret_cast<uint32_t*>(pixel), anzahl, a.hintergrund);
  const int flags = a.flags | (a.anmerkungen ? int{FPDF_ANNOT} : 0);
  IFSDK_PAUSE pause{.needPause = abbrechen ? abbrechen : [](IFSDK_PAUSE*) { return 0; }};
  nurFehlendeZeichen = offen->alleSchriftenDa;
  const int stand =
      FPDF_RenderPageBitmap_Start(flaeche.get(), seite, -a.x, -a.y, a.ganzBreit, a.ganzHoch, a.drehung, flags, &pause);
  nurFehlendeZeichen = false;
  FPDF_RenderPage_Close(seite);
  if (stand == FPDF_RENDER_TOBECONTINUED) return false;  // cancelled
  if (formular && a.felder) {
    offen->formular = formular;
    std::optional<Druckfelder> aufPapier;
    if (a.flags & FPDF_PRINTING) aufPapier.emplace(seite);
    FPDF_FFLDraw(formular, flaeche.get(), seite, -a.x, -a.y, a.ganzBreit, a.ganzHoch, a.drehung, a.flags);
  }
  if (a.vormultipliziert && !deckend) vormultiplizieren(pixel, anzahl);
  return true;
}

std::optional<Seitenmass> seiteLadenUndMessen(FPDF_DOCUMENT dokument, int index, bool halten) {
  const auto offen = seiteFuer(dokument, index, halten, false);
  return offen->seite ? std::optional(seiteMessen(offen->seite.get(), index)) : std::nullopt;
}

void gehalteneSeitenFreigeben(FPDF_DOCUMENT dokument) {
  gehaltene().remove_if([&](const auto& s) { return s->dokument == dokument; });
}

void grosseSeiten(uint8_t* p, size_t bytes) {
  constexpr uintptr_t gross = 2 << 20;
  const uintptr_t von = reinterpret_cast<uintptr_t>(p), anfang = (von + gross - 1) / gross * gross,
                  ende = (von + bytes) / gross * gross;
  if (ende > anfang) madvise(reinterpret_cast<void*>(anfang), ende - anfang, MADV_HUGEPAGE);
}

}  // namespace ostrel

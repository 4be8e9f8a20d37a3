#include "engine/seitenmass.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <numeric>

#include "engine/dokument.h"
#include "engine/pdfium_griffe.h"
#include "engine/zeichner.h"

namespace ostrel {
namespace {

using Uhr = std::chrono::steady_clock;

constexpr int PORTION_MS = 20;            // a job on the worker: others wait no longer
constexpr int VEROEFFENTLICHEN_MS = 250;  // between two changes of the page list
constexpr size_t SEITEN_JE_PORTION = 50;

int msSeit(Uhr::time_point anfang) {
  return int(std::chrono::duration_cast<std::chrono::milliseconds>(Uhr::now() - anfang).count());
}

// In this order; pages that the document lacks are left out. Stops after so many milliseconds, but not before the first
// page; 0: never.
Messung seitenMessen(FPDF_DOCUMENT dokument, const std::vector<int>& indizes, int ms) {
  const auto anfang = Uhr::now();
  Messung m{.gesamt = FPDF_GetPageCount(dokument)};
  for (const int index : indizes) {
    if (index < 0 || index >= m.gesamt) continue;
    m.seiten.push_back(seiteMessen(SeitenGriff(FPDF_LoadPage(dokument, index)).get(), index));
    if (ms && msSeit(anfang) >= ms) break;
  }
  return m;
}

}  // namespace

Seitenmass seiteMessen(FPDF_PAGE seite, int index) {
  Seitenmass m{.index = index, .mass = {.width = 0, .height = 0}};
  if (!seite) return m;
  FS_RECTF kasten;
  FPDF_GetPageBoundingBox(seite, &kasten);
  m.mass = {FPDF_GetPageWidthF(seite),
            FPDF_GetPageHeightF(seite),
            PdfPageRotation(std::max(0, FPDFPage_GetRotation(seite)) % 4),
            {kasten.left, kasten.bottom}};
  return m;
}

// So many of the first of these pages as are measured together.
Aufgabe<Messung> PdfDocument::messen(std::vector<int> indizes) {
  const auto nutzung = use();
  indizes.resize(std::min(indizes.size(), SEITEN_JE_PORTION));
  if (const auto v = vorlage()) {
    co_await Zeichner::messen(v, indizes);
    schriftenMelden(v->fehlendeNehmen());
    Messung m{.gesamt = _bekannteSeiten};
    for (const int i : indizes) {
      const auto mass = v->mass(i);
      if (!mass) break;
      m.seiten.push_back(*mass);
    }
    if (!m.seiten.empty()) co_return m;
    // No process could load the first ones.
    indizes.erase(std::ranges::find_if(indizes, [&](int i) { return v->mass(i).has_value(); }), indizes.end());
  }
  co_return co_await BackgroundWorker::compute(
      [nutzung, indizes] { return seitenMessen(nutzung->document(), indizes, PORTION_MS); });
}

// A page that PDFium cannot load, or one without area, takes the size of the page before it.
PdfPagePtr PdfDocument::gemesseneSeite(const Seitenmass& m, const std::vector<PdfPagePtr>& liste) const {
  PdfPagePdfium::Mass mass = m.mass;
  if (!(mass.width > 0 && mass.height > 0)) {
    const bool nachbar = m.index > 0 && !liste.empty();
    const PdfPage* davor = nachbar ? liste[std::min(size_t(m.index) - 1, liste.size() - 1)].get() : nullptr;
    mass.width = davor ? davor->width() : 612;
    mass.height = davor ? davor->height() : 792;
  }
  return std::make_shared<PdfPagePdfium>(weak_from_this(), m.index + 1, mass, true);
}

std::vector<PdfPagePtr> PdfDocument::mitPlatzhaltern(std::vector<PdfPagePtr> seiten, int anzahl) const {
  if (seiten.empty()) return seiten;
  auto vorbild = std::find_if(seiten.rbegin(), seiten.rend(), [](const PdfPagePtr& s) { return s->isLoaded(); });
  if (vorbild == seiten.rend()) vorbild = seiten.rbegin();
  const PdfPagePdfium::Mass mass{(*vorbild)->width(), (*vorbild)->height(), (*vorbild)->rotation(), {}};
  seiten.resize(std::min(seiten.size(), size_t(anzahl)));
  for (int i = int(seiten.size()); i < anzahl; ++i)
    seiten.push_back(std::make_shared<PdfPagePdfium>(weak_from_this(), i + 1, mass, false));
  return seiten;
}

Aufgabe<std::vector<Seitenmass>> PdfDocument::messenInPortionen(std::vector<int> indizes) {
  std::vector<Seitenmass> aus;
  for (size_t i = 0; i < indizes.size();) {
    const Messung m = co_await messen({indizes.begin() + i, indizes.end()});
    if (m.seiten.empty()) break;
    aus.insert(aus.end(), m.seiten.begin(), m.seiten.end());
    i = aus.size();
  }
  co_return aus;
}

Aufgabe<> PdfDocument::alleSeitenMessen() {
  if (!vorlage()) _bekannteSeiten = co_await useNativeDocumentHandle(FPDF_GetPageCount);  // it was put together anew
  std::vector<int> indizes(_bekannteSeiten);
  std::iota(indizes.begin(), indizes.end(), 0);
  std::vector<PdfPagePtr> seiten;
  for (const Seitenmass& s : co_await messenInPortionen(std::move(indizes)))
    seiten.push_back(gemesseneSeite(s, seiten));
  _pages = std::move(seiten);
}

// The start page, then its neighbours outwards.
std::vector<int> PdfDocument::ungemessene(int startPageNumber) const {
  std::vector<int> aus;
  const int n = int(_pages.size());
  const int mitte = std::clamp(startPageNumber - 1, 0, std::max(0, n - 1));
  const auto nehmen = [&](int i) {
    if (i >= 0 && i < n && !_pages[i]->isLoaded()) aus.push_back(i);
  };
  nehmen(mitte);
  for (int d = 1; mitte + d < n || mitte - d >= 0; ++d) {
    nehmen(mitte + d);
    nehmen(mitte - d);
  }
  return aus;
}

Aufgabe<> PdfDocument::loadPagesProgressively(PageLoadProgress onPageLoadProgress, int startPageNumber) {
  while (!isDisposed()) {
    std::vector<int> offene = ungemessene(startPageNumber);
    if (offene.empty()) break;

    std::map<int, Seitenmass> gemessen;
    int gesamt = _bekannteSeiten;
    const auto anfang = Uhr::now();
    while (!offene.empty() && msSeit(anfang) < VEROEFFENTLICHEN_MS) {
      const size_t portion = std::min(offene.size(), SEITEN_JE_PORTION);
      const Messung m = co_await messen({offene.begin(), offene.begin() + portion});
      if (isDisposed()) co_return;
      gesamt = m.gesamt;
      for (const Seitenmass& s : m.seiten) gemessen.emplace(s.index, s);
      // Those left out do not exist any more.
      offene.erase(offene.begin(), offene.begin() + (m.seiten.empty() ? portion : m.seiten.size()));
    }

    std::vector<PdfPagePtr> seiten = mitPlatzhaltern(_pages, gesamt);
    for (const auto& [index, mass] : gemessen)
      if (index < gesamt && !seiten[index]->isLoaded()) seiten[index] = gemesseneSeite(mass, seiten);
    _bekannteSeiten = gesamt;
    setPages(std::move(seiten));

    const auto geladen = std::count_if(_pages.begin(), _pages.end(), [](const PdfPagePtr& s) { return s->isLoaded(); });
    if (onPageLoadProgress && !onPageLoadProgress(int(geladen), int(_pages.size()))) break;
  }
  if (!isDisposed() && ungemessene(1).empty()) allesGemessen();
}

Aufgabe<> PdfDocument::kaestenVorgeben(std::vector<PdfSeitenkasten> kaesten) {
  if (kaesten.size() != _pages.size()) co_return;
  const std::vector<FS_SIZEF> groessen = co_await useNativeDocumentHandle([n = int(kaesten.size())](FPDF_DOCUMENT d) {
    std::vector<FS_SIZEF> aus(n);
    for (int i = 0; i < n; ++i) FPDF_GetPageSizeByIndexF(d, i, &aus[i]);
    return aus;
  });
  std::vector<PdfPagePtr> seiten = _pages;
  for (size_t i = 0; i < seiten.size() && i < groessen.size(); ++i) {
    const auto& [box, rotation] = kaesten[i];
    const bool quer = int(rotation) % 2 == 1;
    const double breite = quer ? box.hoehe() : box.breite(), hoehe = quer ? box.breite() : box.hoehe();
    const auto [b, h] = groessen[i];
    if (seiten[i]->isLoaded() || box.leer() || std::abs(b - breite) > 0.01 || std::abs(h - hoehe) > 0.01) continue;
    const PdfPagePdfium::Mass mass{b, h, rotation, {float(box.links), float(box.unten)}};
    seiten[i] = std::make_shared<PdfPagePdfium>(weak_from_this(), int(i) + 1, mass, true);
  }
  setPages(std::move(seiten));
}

void PdfDocument::allesGemessen() {
  if (_fertigGemeldet) return;
  _fertigGemeldet = true;
  senden(PdfDocumentLoadCompleteEvent{});
}

}  // namespace ostrel

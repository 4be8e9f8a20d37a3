#include "data/dokument/verdecktes.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "data/dokument/verborgene_feldtexte.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rechteck.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "engine/pdfium.h"
#include "engine/pdfium_griffe.h"
#include "grund/geometrie.h"
#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {
namespace {

using Flaechen = std::vector<PdfRechteck>;

bool deckt(Farbe farbe) { return farbe >> 24 == 0xFF; }

// What nobody can look through.
Flaechen deckende(const PdfBearbeitung& b, const SeitenEintrag& seite) {
  using enum AnmerkungsArt;
  Flaechen aus;
  for (const AnmerkungPtr& a : seite.anmerkungen) {
    if (a->deckkraft < 1 || a->objektMischmodus != Mischmodus::normal || !a->druckbar || !b.ebeneSichtbar(a->ebene))
      continue;
    if (a->art == rechteck && a->gefuellt && deckt(a->flaechenFarbe())) aus.push_back(a->rahmen());
    if ((a->art == textkasten || a->art == legende) && deckt(a->farbe)) aus.push_back(a->kastenRechteck());
    if (a->art == bild && a->bild && !a->bild->jpeg.empty()) aus.push_back(a->rahmen());  // photos have no holes
  }
  return aus;
}

bool textDarunter(FPDF_PAGE seite, const Flaechen& flaechen) {
  constexpr double spiel = 1;  // points
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  for (int i = 0, n = text ? FPDFText_CountChars(text.get()) : 0; i < n; ++i) {
    double links = 0, rechts = 0, unten = 0, oben = 0;
    if (FPDFText_IsGenerated(text.get(), i) == 1 || !u_isalnum(UChar32(FPDFText_GetUnicode(text.get(), i))) ||
        !FPDFText_GetCharBox(text.get(), i, &links, &rechts, &unten, &oben) || links >= rechts || unten >= oben)
      continue;
    if (std::ranges::any_of(flaechen, [&](const PdfRechteck& f) {
          const PdfRechteck weit = f.erweitert(spiel);
          return weit.enthaelt({links, unten}) && weit.enthaelt({rechts, oben});
        }))
      return true;
  }
  return false;
}

bool bildDa(FPDF_PAGEOBJECT o, int tiefe = 0) {
  constexpr int tiefste = 30;
  if (FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_IMAGE) return true;
  if (FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_FORM || tiefe > tiefste) return false;
  for (int i = 0, n = FPDFFormObj_CountObjects(o); i < n; ++i)
    if (bildDa(FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), tiefe + 1)) return true;
  return false;
}

// Letters on a scan are dark on light; its grain is not that strong.
bool schriftDarunter(FPDF_PAGE seite, const PdfRechteck& flaeche) {
  constexpr double rand = 3;  // points: what shines out at the edges is seen anyway
  constexpr int groesste = 4000, kraeftig = 60;
  const PdfRechteck innen = flaeche.erweitert(-rand);
  const int breite = int(std::ceil(FPDF_GetPageWidthF(seite))), hoehe = int(std::ceil(FPDF_GetPageHeightF(seite)));
  if (innen.breite() <= 0 || innen.hoehe() <= 0) return false;
  int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
  FPDF_PageToDevice(seite, 0, 0, breite, hoehe, 0, innen.links, innen.unten, &x1, &y1);
  FPDF_PageToDevice(seite, 0, 0, breite, hoehe, 0, innen.rechts, innen.oben, &x2, &y2);
  const int links = std::max(0, std::min(x1, x2)), oben = std::max(0, std::min(y1, y2));
  const int b = std::min({std::max(x1, x2) - links, breite, groesste}),
            h = std::min({std::max(y1, y2) - oben, hoehe, groesste});
  if (b <= 0 || h <= 0) return false;
  const BildGriff bild(FPDFBitmap_Create(b, h, 0));
  if (!bild) return false;
  FPDFBitmap_FillRect(bild.get(), 0, 0, b, h, 0xFFFFFFFF);
  FPDF_RenderPageBitmap(bild.get(), seite, -links, -oben, breite, hoehe, 0, 0);
  int dunkelste = 255, hellste = 0;
  for (int y = 0; y < h; ++y) {
    const auto* zeile = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(bild.get())) +
                        size_t(y) * size_t(FPDFBitmap_GetStride(bild.get()));
    for (int x = 0; x < b; ++x) {
      const int gruen = zeile[4 * x + 1];
      dunkelste = std::min(dunkelste, gruen);
      hellste = std::max(hellste, gruen);
    }
  }
  return hellste - dunkelste > kraeftig;
}

bool etwasDarunter(FPDF_PAGE seite, Flaechen flaechen) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  for (PdfRechteck& f : flaechen) f = f.verschoben(ursprung.x, ursprung.y);
  if (textDarunter(seite, flaechen)) return true;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    FS_RECTF r;
    if (!bildDa(o) || !FPDFPageObj_GetBounds(o, &r.left, &r.bottom, &r.right, &r.top)) continue;
    if (std::ranges::any_of(
            flaechen, [&](const PdfRechteck& f) { return f.schneidet(pdfRechteck(r)) && schriftDarunter(seite, f); }))
      return true;
  }
  return false;
}

}  // namespace

Aufgabe<std::set<int>> verdeckteSeiten(std::shared_ptr<const PdfBearbeitung> b) {
  const SeitenStand seiten = b->stand();
  std::set<int> aus;
  for (size_t i = 0; i < seiten->size(); ++i) {
    const SeitenEintragPtr& e = (*seiten)[i];
    Flaechen flaechen = deckende(*b, *e);
    if (flaechen.empty()) continue;
    if (co_await aufSeite(e->seite,
                          [flaechen = std::move(flaechen)](FPDF_PAGE s) { return etwasDarunter(s, flaechen); }))
      aus.insert(int(i));
  }
  co_return aus;
}

Aufgabe<std::string> verdecktesHinweis(std::shared_ptr<const PdfBearbeitung> b) {
  const std::set<int> seiten = co_await verdeckteSeiten(b);
  if (seiten.empty()) co_return "";
  co_return tr(
      "Unter eigenen Flächen lässt sich noch lesen, was dort stand: Seite {0}. Das Werkzeug \"Schwärzen\" "
      "entfernt es",
      {seitenNummern(seiten)});
}

Aufgabe<std::vector<std::string>> nochZuLesen(std::shared_ptr<const PdfBearbeitung> b) {
  std::vector<std::string> aus{vorgabenHinweis(b->eintraege()), co_await verdecktesHinweis(b)};
  std::erase(aus, "");
  co_return aus;
}

}  // namespace ostrel

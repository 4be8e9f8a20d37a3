/*
 * Converts between the page as shown and its unturned content, and examines page pictures. Margins
 * and cuts are given for the turned page and become boxes in content coordinates through
 * sichtbarZuInhalt. The searches for content, blank pages and codes render through
 * ungedrehtesBild, without the page's rotation, so that pixels and points differ only by a scale
 * and the direction of y. Work on PDFium page objects goes through aufSeite, and the heavier pixel
 * checks run in imHintergrund.
 */
#include "data/dokument/seiten_werkzeuge.h"
#include "data/dokument/seiten_eintrag.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/bilder/codesuche.h"
#include "data/bilder/leeres_blatt.h"
#include "data/pdfium/bildpunkte_aus.h"
#include "data/seiteninhalt/lauf/auf_seite.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "data/seiteninhalt/seiten/decke.h"
#include "grund/drehung.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// `drehung` counts quarter turns, and an odd number swaps the sides. Swapping twice restores them,
// so the same function also leads from the shown size back to the unturned one.
Seitenmasse sichtbar(Seitenmasse m, int drehung) { return drehung % 2 ? Seitenmasse{m.hoehe, m.breite} : m; }

PdfRechteck aufgespannt(PdfPunkt a, PdfPunkt b) { return PdfRechteck::ausPunkten(a, b); }

// The set sorts the cuts and drops equal ones, and cuts practically on an edge are left out, as
// they would make slivers. From 0.5, 0.25, 0.5 and 1 come 0, 0.25, 0.5 and 1, which bound three
// strips.
std::vector<double> schnitte(const std::vector<double>& anteile) {
  std::set<double> aus{0.0, 1.0};
  for (const double f : anteile)
    if (f > 0.001 && f < 0.999) aus.insert(f);
  return {aus.begin(), aus.end()};
}

// Counts from the upper left corner; `rechts` and `unten` are one past the last pixel.
struct PixelBox {
  int links = 0, oben = 0, rechts = 0, unten = 0;
};

// `weiss`: what is at least as light is nothing.
std::optional<PixelBox> inhaltInPixeln(const PdfImage& bild, int weiss) {
  // Starts inside out, so the first pixel found sets all four sides. If `rechts` is still 0 at the
  // end, nothing was found, because a find makes it at least 1.
  PixelBox box{bild.width, bild.height, 0, 0};
  for (int y = 0; y < bild.height; ++y) {
    const uint8_t* p = bild.pixels.get() + size_t(y) * bild.stride();
    for (int x = 0; x < bild.width; ++x, p += 4) {
      if (p[0] >= weiss && p[1] >= weiss && p[2] >= weiss) continue;
      box = {std::min(box.links, x), std::min(box.oben, y), std::max(box.rechts, x + 1), std::max(box.unten, y + 1)};
    }
  }
  return box.rechts ? std::optional(box) : std::nullopt;
}

bool hatBilder(FPDF_PAGE seite) {
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i)
    if (bildDa(FPDFPage_GetObject(seite, i))) return true;
  return false;
}

}  // namespace

Seitenmasse ungedrehteGroesse(const PdfPage& seite) {
  return sichtbar({seite.width(), seite.height()}, int(seite.rotation()));
}

SeitenSicht sichtVon(const PdfPage& seite) {
  const Seitenmasse m = ungedrehteGroesse(seite);
  return {int(seite.rotation()), m.breite, m.hoehe};
}

// A sort key: pairs compare by height first and then from left to right. Without a page the upper
// edge is negated, so that 700 comes before 100.
std::pair<double, double> leseort(const SeitenEintrag& seite, const PdfRechteck& r) {
  if (!seite.seite) return {-r.oben, r.links};
  const SichtRahmen ort = sichtVon(*seite.seite).rahmen(r);
  return {ort.y, ort.x};
}

// `x` and `y` count from the lower left corner of the page as shown, while `m` is the unturned
// size.
PdfPunkt sichtbarZuInhalt(double x, double y, Seitenmasse m, int drehung) {
  return zurueckgedreht({x, y}, m.breite, m.hoehe, drehung);
}

PdfRechteck sichtbarerRandZuBox(const PdfPage& seite, const Raender& rand) {
  const Seitenmasse m = ungedrehteGroesse(seite);
  const int r = int(seite.rotation());
  // The empty box means that the margins leave nothing, so callers have to check for it.
  if (rand.links + rand.rechts >= seite.width() || rand.oben + rand.unten >= seite.height()) return {};
  return aufgespannt(sichtbarZuInhalt(rand.links, rand.unten, m, r),
                     sichtbarZuInhalt(seite.width() - rand.rechts, seite.height() - rand.oben, m, r));
}

std::vector<PdfRechteck> teilBoxen(Seitenmasse m, int drehung, int spalten, int zeilen) {
  std::vector<double> x, y;
  for (int i = 1; i < spalten; ++i) x.push_back(double(i) / spalten);
  for (int i = 1; i < zeilen; ++i) y.push_back(double(i) / zeilen);
  return schnittBoxen(m, drehung, x, y);
}

// The fractions count from the upper left of the page as shown, and the boxes come row by row from
// the top, each row from left to right. Since y grows upwards, a cut at 0.25 on a height of 842
// gives a first row from 631.5 to 842.
std::vector<PdfRechteck> schnittBoxen(Seitenmasse m, int drehung, const std::vector<double>& xAnteile,
                                      const std::vector<double>& yAnteile) {
  const Seitenmasse s = sichtbar(m, drehung);
  const std::vector<double> xs = schnitte(xAnteile), ys = schnitte(yAnteile);
  std::vector<PdfRechteck> boxen;
  for (size_t i = 0; i + 1 < ys.size(); ++i)
    for (size_t j = 0; j + 1 < xs.size(); ++j)
      boxen.push_back(aufgespannt(sichtbarZuInhalt(xs[j] * s.breite, (1 - ys[i + 1]) * s.hoehe, m, drehung),
                                  sichtbarZuInhalt(xs[j + 1] * s.breite, (1 - ys[i]) * s.hoehe, m, drehung)));
  return boxen;
}

// Up to four strips that do not overlap: left and right take the full height, bottom and top only
// the width between them. If the widened box spans 100 to 500 on a page 612 wide, the sides are 0
// to 100 and 500 to 612. A side where the box reaches the page edge gets no strip.
std::vector<PdfRechteck> aussenFlaechen(Seitenmasse m, const PdfRechteck& box) {
  const PdfRechteck weit = box.erweitert(SCHNITTRAND);
  const double x0 = weit.links, y0 = weit.unten, x1 = weit.rechts, y1 = weit.oben;
  std::vector<PdfRechteck> aus;
  if (x0 > 0) aus.push_back({0, 0, x0, m.hoehe});
  if (x1 < m.breite) aus.push_back({x1, 0, m.breite, m.hoehe});
  const double links = std::max(x0, 0.0), rechts = std::min(x1, m.breite);
  if (y0 > 0) aus.push_back({links, 0, rechts, y0});
  if (y1 < m.hoehe) aus.push_back({links, y1, rechts, m.hoehe});
  return aus;
}

// `k` is pixels per point: 595 x 842 with 2 gives 1190 x 1684. Each side gets at least one pixel,
// however small the page.
Aufgabe<std::optional<PdfImage>> ungedrehtesBild(PdfPagePtr seite, double k, bool mitAnmerkungen) {
  const Seitenmasse m = ungedrehteGroesse(*seite);
  co_return co_await seite->render({.fullWidth = std::max(1.0, std::round(m.breite * k)),
                                    .fullHeight = std::max(1.0, std::round(m.hoehe * k)),
                                    .annotationRenderingMode = mitAnmerkungen
                                                                   ? PdfAnnotationRenderingMode::annotationAndForms
                                                                   : PdfAnnotationRenderingMode::none,
                                    .priority = PdfPageRenderPriority::normal,
                                    .rotationOverride = PdfPageRotation::none});
}

Aufgabe<std::optional<PdfRechteck>> inhaltsRahmen(PdfPagePtr seite, double rand) {
  const Seitenmasse m = ungedrehteGroesse(*seite);
  // Makes the longer side 900 pixels; the 1.0 keeps a page without size from dividing by zero.
  const double s = 900 / std::max({m.breite, m.hoehe, 1.0});
  const auto bild = co_await ungedrehtesBild(seite, s);
  constexpr int PAPIER = 235, GEMALT = 253;  // scans are never quite white
  // A grey of 240 is paper on a page with pictures, but content on a purely drawn one.
  const auto box = bild ? inhaltInPixeln(*bild, co_await aufSeite(seite, hatBilder) ? PAPIER : GEMALT) : std::nullopt;
  if (!box) co_return std::nullopt;
  // Pixel rows count from the top, points from the bottom. On a page of 600 x 900 the scale is 1,
  // and pixels 100 to 500 across and 50 to 800 down with a margin of 10 give 90, 90, 510, 860. The
  // margin never reaches past the page.
  co_return PdfRechteck{std::max(box->links / s - rand, 0.0), std::max(m.hoehe - box->unten / s - rand, 0.0),
                        std::min(box->rechts / s + rand, m.breite), std::min(m.hoehe - box->oben / s + rand, m.hoehe)};
}

// Dust and folds are only on scans: a short thin line that a program has drawn belongs to its drawing.
Aufgabe<bool> seiteLeer(PdfPagePtr seite) {
  // Any extracted text other than white space settles it without rendering.
  const auto text = co_await seite->loadText();
  if (text && !getrimmt(zuUtf8(text->fullText)).empty()) co_return false;
  const Seitenmasse m = ungedrehteGroesse(*seite);
  const auto bild = co_await ungedrehtesBild(seite, 1414 / std::max({m.breite, m.hoehe, 1.0}));
  // A page that cannot be rendered is not reported as empty.
  if (!bild) co_return false;
  const bool gescannt = co_await aufSeite(seite, hatBilder);
  // The lambda refers to `bild` in this coroutine's frame, so it has to be awaited here.
  co_return co_await imHintergrund([&] {
    const Bildpunkte punkte = bildpunkteAus(*bild);
    return gescannt ? ohneSchrift(punkte) : einfarbig(punkte);
  });
}

Aufgabe<bool> seiteMitCode(PdfPagePtr seite, std::vector<PdfRechteck> bekannte) {
  constexpr double FEIN = 200.0 / 72, GROESSTES = 4000;  // pixels
  // A cheap look at the objects that spares most of the work on plain text pages. Text adds
  // nothing, and a path counts one stroke per four segments, so 160 segments are enough on their
  // own. Any other kind of object, or an annotation, calls for the full search at once.
  const auto gezeichnetes = [](FPDF_PAGE s) {
    constexpr int STRICHE = 40;  // the smallest codes have more
    int striche = 0;
    for (int i = 0, n = FPDFPage_CountObjects(s); i < n && striche < STRICHE; ++i) {
      const FPDF_PAGEOBJECT o = FPDFPage_GetObject(s, i);
      const int art = FPDFPageObj_GetType(o);
      if (art == FPDF_PAGEOBJ_PATH) striche += FPDFPath_CountSegments(o) / 4;
      if (art != FPDF_PAGEOBJ_PATH && art != FPDF_PAGEOBJ_TEXT) return true;
    }
    return striche >= STRICHE || FPDFPage_GetAnnotCount(s) > 0;
  };
  if (!co_await aufSeite(seite, gezeichnetes)) co_return false;
  const Seitenmasse m = ungedrehteGroesse(*seite);
  // 200 pixels per inch, but at most 4000 on the longer side: from 1440 points on the scale
  // shrinks, and 2880 points get half of it.
  const double k = std::min(FEIN, GROESSTES / std::max({m.breite, m.hoehe, 1.0}));
  const auto bild = co_await ungedrehtesBild(seite, k);
  if (!bild) co_return false;
  co_return co_await imHintergrund([&] {
    Bildpunkte punkte = bildpunkteAus(*bild);
    const auto pixel = [k](double wert, int ende) { return std::clamp(int(std::lround(wert * k)), 0, ende); };
    // Codes already known are painted white, so that only a further one can be found.
    for (const PdfRechteck& r : bekannte) {
      // `bis` never lies before `von`, since std::fill with a reversed range would run out of the
      // row.
      const int von = pixel(r.links, punkte.breite), bis = std::max(von, pixel(r.rechts, punkte.breite));
      for (int y = pixel(m.hoehe - r.oben, punkte.hoehe); y < pixel(m.hoehe - r.unten, punkte.hoehe); ++y)
        std::fill(punkte.zeile(y) + ptrdiff_t(von) * punkte.kanaele, punkte.zeile(y) + ptrdiff_t(bis) * punkte.kanaele,
                  uint8_t(255));
    }
    return zeigtCode(punkte);
  });
}

}  // namespace ostrel

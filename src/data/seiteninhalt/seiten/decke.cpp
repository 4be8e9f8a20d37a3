/*
 * Finds words that lie hidden under shapes on a page, in its text as well as in pictures of text.
 * Shapes are drawn into a grid of one cell per point, and a letter is hidden if the grid covers
 * enough of its box. Hidden neighbours in PDFium's text are joined into runs; in pictures, covered
 * pixels are searched for quick changes between dark and light. For what the page painted over by
 * itself, shapes come from its objects, and a rendering confirms that nothing shows. Coordinates
 * from PDFium are shifted by seitenUrsprung.
 */
#include "data/seiteninhalt/seiten/decke.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <optional>
#include <utility>

#include "data/bilder/bildpunkte.h"
#include "data/pdfium/arbeit.h"
#include "data/pdfium/rechteck.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/lauf/inhalt_abgleich.h"
#include "engine/pdfium_griffe.h"
#include "grund/matrix.h"

namespace ostrel {

// Clipped to the sheet before the grid is sized. If nothing is left, the grid stays 0 by 0, and
// ueber and verbirgtWorte answer false.
Decke::Decke(const Vielecke& formen, const PdfRechteck& blatt) : _ort(PdfRechteck::ausPunkten({})) {
  for (const auto& f : formen) _ort = _ort.vereint(f);
  _ort = gemeinsam(_ort, blatt);
  if (_ort.leer()) return;
  _breite = int(std::ceil(_ort.breite()));
  _hoehe = int(std::ceil(_ort.hoehe()));
  _da.resize(size_t(_breite) * size_t(_hoehe));
  for (const auto& f : formen) malen(f);
}

// Fills by the even-odd rule, at the middle height of each row. Cells are set but not cleared, so
// overlapping shapes add up in any order.
void Decke::malen(const std::vector<PdfPunkt>& v) {
  if (v.empty()) return;
  const PdfRechteck r = PdfRechteck::ausPunkten(v);
  const int von = int(std::clamp(std::floor(r.unten - _ort.unten), 0.0, double(_hoehe))),
            bis = int(std::clamp(std::ceil(r.oben - _ort.unten), 0.0, double(_hoehe)));
  for (int y = von; y < bis; ++y) {
    const double mitte = _ort.unten + y + 0.5;
    std::vector<double> schnitte;
    PdfPunkt a = v.back();
    for (const PdfPunkt b : v) {
      // Level edges never get as far as the division, and a closed outline is cut an even number
      // of times. An edge from (0, 0) to (10, 10) is cut at x = 2.5 by the middle 2.5.
      if ((a.y > mitte) != (b.y > mitte)) schnitte.push_back(a.x + (mitte - a.y) / (b.y - a.y) * (b.x - a.x));
      a = b;
    }
    std::ranges::sort(schnitte);
    for (size_t i = 0; i + 1 < schnitte.size(); i += 2) {
      // Rounding takes a cell if its middle lies between the cuts: 2.4 to 5.6 fills columns 2 to
      // 5. The clamp keeps shapes that reach beyond the sheet inside their row.
      const auto spalte = [&](double x) { return long(std::clamp(std::round(x - _ort.links), 0.0, double(_breite))); };
      const auto zeile = _da.begin() + long(y) * _breite;
      std::fill(zeile + spalte(schnitte[i]), zeile + spalte(schnitte[i + 1]), true);
    }
  }
}

bool Decke::verbirgtWorte() const {
  constexpr int kleinstes = 6;                                // points, in both directions
  std::vector<int> davor(size_t(_breite) + 1), hier = davor;  // the largest square that ends at each point
  for (int y = 0; y < _hoehe; ++y) {
    for (size_t x = 1; x < hier.size(); ++x) {
      const bool da = _da[size_t(y) * size_t(_breite) + x - 1];
      // One more than the smallest square ending to the left, below or diagonally: 3, 2 and 4 give
      // 3. Column 0 stays 0 as a border. A bar of 100 by 5 never gets past 5.
      hier[x] = da ? 1 + std::min({hier[x - 1], davor[x], davor[x - 1]}) : 0;
      if (hier[x] >= kleinstes) return true;
    }
    std::swap(davor, hier);
  }
  return false;
}

bool Decke::ueber(PdfPunkt p) const {
  // Rounded down, not cut off: a point just left of or below the grid gives -1 and is refused, not
  // taken for cell 0.
  const double x = std::floor(p.x - _ort.links), y = std::floor(p.y - _ort.unten);
  return x >= 0 && y >= 0 && x < _breite && y < _hoehe && _da[size_t(y) * size_t(_breite) + size_t(x)];
}

// What shines out at the edges of a letter does not tell which one it is.
bool Decke::verbirgt(const PdfRechteck& buchstabe) const {
  // Samples the middles of a 6 by 6 raster. One row of six may lie bare, as 30 of 36 remain; with
  // one more the letter counts as open.
  constexpr int raster = 6, genug = 30;
  int da = 0;
  for (int i = 0; i < raster * raster; ++i)
    da += ueber(rahmenPunkt(buchstabe, 0, (i % raster + 0.5) / raster, (i / raster + 0.5) / raster));
  return da >= genug;
}

namespace {

// A part of the page, drawn with a pixel for each point.
class Ansicht {
 public:
  // Draws only the window around ort, cut to the page. If nothing is left of it, or there is no
  // bitmap, breite and hoehe stay 0 and zeigt answers false.
  Ansicht(FPDF_PAGE seite, const PdfRechteck& ort)
      : _seite(seite),
        _ursprung(seitenUrsprung(seite)),
        _ganzeBreite(int(std::ceil(FPDF_GetPageWidthF(seite)))),
        _ganzeHoehe(int(std::ceil(FPDF_GetPageHeightF(seite)))) {
    const PdfRechteck r = pixel(ort);
    _links = int(std::clamp(r.links, 0.0, double(_ganzeBreite)));
    _oben = int(std::clamp(r.unten, 0.0, double(_ganzeHoehe)));
    const int b = int(std::min(r.rechts, double(_ganzeBreite))) - _links,
              h = int(std::min(r.oben, double(_ganzeHoehe))) - _oben;
    if (b > 0 && h > 0) _bild.reset(FPDFBitmap_Create(b, h, 0));
    if (!_bild) return;
    breite = b;
    hoehe = h;
    FPDFBitmap_FillRect(_bild.get(), 0, 0, b, h, 0xFFFFFFFF);
    // The negative start moves the window's corner to pixel (0, 0). Without FPDF_ANNOT,
    // annotations are left out.
    FPDF_RenderPageBitmap(_bild.get(), seite, -_links, -_oben, _ganzeBreite, _ganzeHoehe, 0, 0);
  }

  int breite = 0, hoehe = 0;
  int gruen(int x, int y) const { return ton(x, y, 1); }
  int ton(int x, int y, int farbe) const {  // of blue, green and red
    const auto* zeile = static_cast<const uint8_t*>(FPDFBitmap_GetBuffer(_bild.get())) +
                        ptrdiff_t(y) * FPDFBitmap_GetStride(_bild.get());
    return zeile[4 * x + farbe];
  }
  bool zeigt(const PdfRechteck& r) const {  // it lies on the visible page
    const PdfPunkt p = pixel(r).mitte();
    return p.x >= _links && p.x < _links + breite && p.y >= _oben && p.y < _oben + hoehe;
  }
  PdfPunkt punkt(int x, int y) const {
    PdfPunkt p;
    FPDF_DeviceToPage(_seite, 0, 0, _ganzeBreite, _ganzeHoehe, 0, _links + x, _oben + y, &p.x, &p.y);
    return p - _ursprung;
  }
  bool dunkel(const PdfRechteck& r) const {  // all of it
    constexpr int hellstes = 80;
    return std::ranges::all_of(toene(r), [](const auto& t) { return t.second <= hellstes; });
  }
  bool einfarbig(const PdfRechteck& r) const {
    constexpr int gleich = 4;
    return std::ranges::all_of(toene(r), [](const auto& t) { return t.second - t.first <= gleich; });
  }

 private:
  // Of each colour the least and the most: yellow differs from white in one of them only.
  std::array<std::pair<int, int>, 3> toene(const PdfRechteck& r) const {
    std::array<std::pair<int, int>, 3> aus{};
    // Starts the wrong way round, so that the first pixel sets both. A rectangle without a pixel
    // in the view keeps 255 and 0, which passes as dark and as one tone.
    aus.fill({255, 0});
    const PdfRechteck hier = pixel(r).verschoben(-_links, -_oben);
    for (int y = std::max(0, int(hier.unten)); y < std::min(hoehe, int(hier.oben)); ++y)
      for (int x = std::max(0, int(hier.links)); x < std::min(breite, int(hier.rechts)); ++x)
        for (int k = 0; k < 3; ++k) {
          auto& [dunkelster, hellster] = aus[size_t(k)];
          dunkelster = std::min(dunkelster, ton(x, y, k));
          hellster = std::max(hellster, ton(x, y, k));
        }
    return aus;
  }
  PdfRechteck pixel(const PdfRechteck& r) const {  // of the whole page; the rows count down
    int x1 = 0, y1 = 0, x2 = 0, y2 = 0;
    const PdfRechteck hier = r.verschoben(_ursprung.x, _ursprung.y);
    FPDF_PageToDevice(_seite, 0, 0, _ganzeBreite, _ganzeHoehe, 0, hier.links, hier.unten, &x1, &y1);
    FPDF_PageToDevice(_seite, 0, 0, _ganzeBreite, _ganzeHoehe, 0, hier.rechts, hier.oben, &x2, &y2);
    // The corners are put in order again, since the flip of the rows or a turned page swaps them.
    return PdfRechteck::ausPunkten(PdfPunkt{double(x1), double(y1)}, PdfPunkt{double(x2), double(y2)});
  }

  // Not owned: the page must stay loaded as long as the view is used, for pixel and punkt ask
  // PDFium again.
  FPDF_PAGE _seite;
  PdfPunkt _ursprung;
  int _ganzeBreite, _ganzeHoehe, _links = 0, _oben = 0;
  BildGriff _bild;
};

constexpr int TIEFSTE = 30;  // forms in forms

}  // namespace

bool bildDa(FPDF_PAGEOBJECT o, int tiefe) {
  if (FPDFPageObj_GetType(o) == FPDF_PAGEOBJ_IMAGE) return true;
  if (FPDFPageObj_GetType(o) != FPDF_PAGEOBJ_FORM || tiefe > TIEFSTE) return false;
  for (int i = 0, n = FPDFFormObj_CountObjects(o); i < n; ++i)
    if (bildDa(FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), tiefe + 1)) return true;
  return false;
}

namespace {

// A form counts with its whole frame, even if the picture in it lies elsewhere. This only decides
// whether drawing the page is worth it; the pixels have the last word.
bool bildDarunter(FPDF_PAGE seite, const PdfRechteck& ort) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i) {
    const FPDF_PAGEOBJECT o = FPDFPage_GetObject(seite, i);
    FS_RECTF r;
    if (bildDa(o) && FPDFPageObj_GetBounds(o, &r.left, &r.bottom, &r.right, &r.top) &&
        ort.schneidet(pdfRechteck(r).verschoben(-ursprung.x, -ursprung.y)))
      return true;
  }
  return false;
}

// What the page paints, whatever lies above it. `anderes`: areas of all other tones, and words as white as paper.
struct Bemaltes {
  Vielecke dunkles{}, anderes{}, bilder{};
};
void bemaltes(FPDF_PAGEOBJECT o, const PdfMatrix& zurSeite, int tiefe, Bemaltes& aus) {
  constexpr size_t meiste = 5000;  // a drawing
  if (tiefe > TIEFSTE) return;
  // Points of a path are in its own coordinates and need this matrix. Bounds from PDFium already
  // include it and need zurSeite alone, or they would be moved twice.
  const PdfMatrix matrix = matrixVon(o).dann(zurSeite);
  const int art = FPDFPageObj_GetType(o);
  const auto rahmen = [&](Vielecke& ziel) {
    FS_RECTF r;
    if (ziel.size() > meiste || !FPDFPageObj_GetBounds(o, &r.left, &r.bottom, &r.right, &r.top)) return;
    ziel.emplace_back();
    for (const PdfPunkt p : pdfRechteck(r).eckpunkte()) ziel.back().push_back(zurSeite.punkt(p.x, p.y));
  };
  if (art == FPDF_PAGEOBJ_FORM)
    for (int i = 0, n = FPDFFormObj_CountObjects(o); i < n; ++i)
      bemaltes(FPDFFormObj_GetObject(o, static_cast<unsigned long>(i)), matrix, tiefe + 1, aus);
  if (art == FPDF_PAGEOBJ_IMAGE) rahmen(aus.bilder);
  constexpr unsigned schwarz = 64, weiss = 240;
  unsigned rot = 0, gruen = 0, blau = 0, alpha = 0;
  // Only opaque fills count, as others let shine through what lies below. Pictures were noted
  // before this, whatever their alpha.
  if ((art != FPDF_PAGEOBJ_PATH && art != FPDF_PAGEOBJ_TEXT) ||
      !FPDFPageObj_GetFillColor(o, &rot, &gruen, &blau, &alpha) || alpha < 255)
    return;
  if (art == FPDF_PAGEOBJ_TEXT) {
    if (std::min({rot, gruen, blau}) >= weiss && FPDFTextObj_GetTextRenderMode(o) == FPDF_TEXTRENDERMODE_FILL)
      rahmen(aus.anderes);
    return;
  }
  int fuellung = 0, strich = 0;
  if (!FPDFPath_GetDrawMode(o, &fuellung, &strich) || !fuellung) return;
  Vielecke& ziel = std::max({rot, gruen, blau}) <= schwarz ? aus.dunkles : aus.anderes;
  // Each move begins a new shape, and the control points of curves become corners, too. No closing
  // point is needed, as malen joins the last one to the first.
  for (int i = 0, n = FPDFPath_CountSegments(o); i < n && ziel.size() <= meiste; ++i) {
    const FPDF_PATHSEGMENT s = FPDFPath_GetPathSegment(o, i);
    float x = 0, y = 0;
    FPDFPathSegment_GetPoint(s, &x, &y);
    if (FPDFPathSegment_GetType(s) == FPDF_SEGMENT_MOVETO || ziel.empty()) ziel.emplace_back();
    ziel.back().push_back(matrix.punkt(x, y));
  }
}

}  // namespace

// Words and what stands between them. Lines to write on say nothing, nor does the end of a label that a box grazes.
template <class F>
static std::vector<PdfRechteck> worteWo(FPDF_PAGE seite, F verborgen) {
  struct Wort {
    PdfRechteck ort;
    int buchstaben;
    bool angeschnitten;  // its word goes on in the open
  };
  struct Zeichen {
    PdfRechteck ort;
    bool buchstabe, verborgen;
  };
  std::vector<Wort> worte;
  std::optional<Zeichen> davor;
  const PdfPunkt ursprung = seitenUrsprung(seite);
  const TextseitenGriff text(FPDFText_LoadPage(seite));
  for (int i = 0, n = text ? FPDFText_CountChars(text.get()) : 0; i < n; ++i) {
    double links = 0, rechts = 0, unten = 0, oben = 0;
    // Skipped characters leave davor as it is, so a run goes on across a space that PDFium added
    // if the gap is small enough.
    if (FPDFText_IsGenerated(text.get(), i) == 1 ||
        !FPDFText_GetCharBox(text.get(), i, &links, &rechts, &unten, &oben) || links >= rechts || unten >= oben)
      continue;
    const PdfRechteck r = PdfRechteck{links, unten, rechts, oben}.verschoben(-ursprung.x, -ursprung.y);
    const Zeichen z{r, bool(u_isalnum(UChar32(FPDFText_GetUnicode(text.get(), i)))), verborgen(r)};
    // For a letter 12 high, a gap under 6 makes neighbours, and one under 3 joins letters into a
    // word.
    const bool naechstes = davor && std::fabs(r.links - davor->ort.rechts) < r.hoehe() / 2 &&
                           r.unten < davor->ort.oben && r.oben > davor->ort.unten;
    const bool imWort = naechstes && z.buchstabe && davor->buchstabe && r.links - davor->ort.rechts < r.hoehe() / 4;
    // Where the character before was hidden, its run is the last one, to be extended or marked. An
    // open letter of the same word cuts the run, whether it comes before or after.
    if (z.verborgen && naechstes && davor->verborgen)
      worte.back() = {worte.back().ort.vereint(r), worte.back().buchstaben + z.buchstabe, worte.back().angeschnitten};
    else if (z.verborgen)
      worte.push_back({r, z.buchstabe, imWort});
    else if (imWort && davor->verborgen)
      worte.back().angeschnitten = true;
    davor = z;
  }
  constexpr int wenige = 2;
  std::vector<PdfRechteck> aus;
  // A cut run needs three letters, a whole one a single letter. Of "Name", a box over "me" reports
  // nothing, one over "ame" does.
  for (const Wort& w : worte)
    if (w.buchstaben > (w.angeschnitten ? wenige : 0)) aus.push_back(w.ort);
  // "5,99  €": the sign goes with its amount.
  const auto daneben = [](const PdfRechteck& a, const PdfRechteck& b) {
    // Negative where they overlap. An amount from 0 to 30 and a sign from 36 to 42 leave 6, which
    // joins them at a height of 10.
    const double luecke = std::max(a.links - b.rechts, b.links - a.rechts);
    return luecke < std::max(a.hoehe(), b.hoehe()) && a.unten < b.oben && a.oben > b.unten;
  };
  // A copy, as aus grows below: signs go along with runs that hold letters, not with other signs.
  const std::vector<PdfRechteck> mitBuchstaben = aus;
  for (const Wort& w : worte)
    if (w.buchstaben == 0 &&
        std::ranges::any_of(mitBuchstaben, [&](const PdfRechteck& r) { return daneben(w.ort, r); }))
      aus.push_back(w.ort);
  return aus;
}

std::vector<PdfRechteck> worteDarunter(FPDF_PAGE seite, const Decke& decke) {
  if (decke.ort().leer()) return {};
  return worteWo(seite, [&](const PdfRechteck& r) { return decke.verbirgt(r); });
}

// A photo with a pixel for each point, as far as it has so many.
class Fotoansicht {
 public:
  explicit Fotoansicht(const Anmerkung& foto) : _foto(foto) {
    const BildDaten& b = *foto.bild;
    const PdfPunkt ecke = foto.inhaltPunkt(0, 0);
    // A photo 300 points wide gets 300 columns from 1200 pixels, but 100 from 100. It needs a
    // pixel each way, or the clamp's upper limit would fall below 1; schriftDarunter checks that
    // first.
    breite = std::clamp(int(abstand(ecke, foto.inhaltPunkt(1, 0))), 1, b.breite);
    hoehe = std::clamp(int(abstand(ecke, foto.inhaltPunkt(0, 1))), 1, b.hoehe);
    _bild = gemittelt({b.breite, b.hoehe, 4, {b.pixel.data(), b.pixel.data() + b.pixel.size()}}, breite, hoehe);
  }

  int breite = 0, hoehe = 0;
  int gruen(int x, int y) const { return _bild.zeile(y)[4 * x + 1]; }
  PdfPunkt punkt(int x, int y) const { return _foto.inhaltPunkt((x + 0.5) / breite, (y + 0.5) / hoehe); }

 private:
  const Anmerkung& _foto;
  Bildpunkte _bild;
};

// On a scan, words change between dark and light several times in each of some rows. Lines to write on do not, nor
// does the frame of a cell; grain is not that strong, and photos change slowly.
template <class A>
bool zeigtSchrift(const A& ansicht, const Decke& decke) {
  constexpr double rand = 2;  // points: what shines out at the edges is seen anyway
  constexpr int kraeftig = 60, vielewechsel = 6, hoch = 4;
  constexpr std::array<PdfPunkt, 4> ringsum{{{rand, 0}, {-rand, 0}, {0, rand}, {0, -rand}}};
  int reihen = 0;  // with words, one below the other
  for (int y = 0; y < ansicht.hoehe && reihen < hoch; ++y) {
    int wechsel = 0, hellste = 0, dunkelste = 255;  // since the last change
    bool dunkel = false;
    for (int x = 0; x < ansicht.breite; ++x) {
      const PdfPunkt p = ansicht.punkt(x, y);
      if (!std::ranges::all_of(ringsum, [&](PdfPunkt d) { return decke.ueber(p + d); })) continue;
      const int gruen = ansicht.gruen(x, y);
      // Compares with the extreme since the last change: 250, 100, 240 gives two changes, a steady
      // fade to dark only one. The first pixel never counts, as hellste starts at 0.
      if (dunkel ? gruen - dunkelste > kraeftig : hellste - gruen > kraeftig) {
        dunkel = !dunkel;
        hellste = dunkelste = gruen;
        ++wechsel;
      }
      hellste = std::max(hellste, gruen);
      dunkelste = std::min(dunkelste, gruen);
    }
    // Six changes are three strokes; the two sides of a cell make four. A row with fewer starts
    // the count of rows afresh.
    reihen = wechsel >= vielewechsel ? reihen + 1 : 0;
  }
  return reihen == hoch;
}

bool schriftDarunter(FPDF_PAGE seite, const Decke& decke) {
  return !decke.ort().leer() && bildDarunter(seite, decke.ort()) && zeigtSchrift(Ansicht(seite, decke.ort()), decke);
}

bool schriftDarunter(const Anmerkung& foto, const Decke& decke) {
  return !decke.ort().leer() && foto.bild && foto.bild->breite > 0 && foto.bild->hoehe > 0 &&
         zeigtSchrift(Fotoansicht(foto), decke);
}

// Where the page has one tone all over, nothing can be read, whether an area lies above the words or below them. Words
// that were recognised on a picture need not stand exactly where it shows them.
std::vector<PdfRechteck> uebermalteWorte(FPDF_PAGE seite) {
  const PdfPunkt ursprung = seitenUrsprung(seite);
  Bemaltes da;
  for (int i = 0, n = FPDFPage_CountObjects(seite); i < n; ++i)
    bemaltes(FPDFPage_GetObject(seite, i), PdfMatrix::verschiebung(-ursprung.x, -ursprung.y), 0, da);
  // PDFium gives the size of the page as turned, but shapes come unturned. A square of the longer
  // side holds both: 842 by 842 for 595 by 842.
  const double laenge = std::max(FPDF_GetPageWidthF(seite), FPDF_GetPageHeightF(seite));
  const PdfRechteck blatt{0, 0, laenge, laenge};
  std::vector<PdfRechteck> aus;
  if (const Decke decke(da.dunkles, blatt); decke.verbirgtWorte()) {
    aus = worteDarunter(seite, decke);
    if (!aus.empty()) {
      const Ansicht ansicht(seite, decke.ort());
      // White letters on a black bar are bright in the drawing and drop out here.
      std::erase_if(aus, [&](const PdfRechteck& r) { return !ansicht.dunkel(r); });
    }
  }
  if (const Decke decke(da.anderes, blatt); decke.verbirgtWorte()) {
    constexpr double rand = 1;  // points: an "l" alone has one tone, too
    const Ansicht ansicht(seite, decke.ort());
    const Decke bilder(da.bilder, blatt);
    std::ranges::move(worteWo(seite,
                              [&](const PdfRechteck& r) {
                                // zeigt has to come before einfarbig, which says yes for a place
                                // outside the view.
                                return decke.verbirgt(r) && !bilder.ueber(r.mitte()) && ansicht.zeigt(r) &&
                                       ansicht.einfarbig(r.erweitert(rand));
                              }),
                      std::back_inserter(aus));
  }
  return aus;
}

}  // namespace ostrel

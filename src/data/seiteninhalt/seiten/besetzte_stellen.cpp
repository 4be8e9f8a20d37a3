/*
 * Tells whether a place on a page is already taken by text, lines or dark spots in an image.
 * seiteLesen must run first: it collects word frames, paths and images of one page in page
 * coordinates, going down into nested content. auf then tests a place against these lists, and
 * images are decoded only when words and paths did not settle it. The last decoded image is kept,
 * so that several questions about it cost one decoding.
 */
#include "data/seiteninhalt/seiten/besetzte_stellen.h"

#include <algorithm>
#include <cmath>

#include "data/bilder/jpeg.h"
#include "data/pdfium/rohe_seite.h"
#include "data/seiteninhalt/farben/bild_proben.h"

namespace ostrel {

namespace {

constexpr size_t GROESSTES = size_t{1} << 28;
constexpr double MEISTE_PIXEL = 4e7;  // an A4 page with 600 dpi

// As small as it can still be read: about one pixel a point. Kinds that only a process of its own may read are left
// out, as that takes too long on hundreds of pages.
std::optional<Bildpunkte> gelesen(const PdfObjekte& roh, const PdfWert& bild, double breite) {
  const PdfWert dict = roh.dict(bild);
  const PdfWert filter = roh.wert(dict, "/Filter");
  // With several filters the last one names the image format; those before it only wrap the data.
  const std::string art = filter.istListe() ? roh.aufloesen(filter[filter.size() - 1]).name() : filter.name();
  if (art == "/JBIG2Decode" || art == "/JPXDecode") return {};
  const double pixel = roh.zahl(dict["/Width"]).value_or(0), schaerfe = pixel / std::max(breite, 1.0);
  if (art != "/DCTDecode" && art != "/DCT") {
    Bildgeduld geduld;
    if (pixel * roh.zahl(dict["/Height"]).value_or(0) > MEISTE_PIXEL) return {};
    return bildPunkte(roh, bild, geduld);
  }
  // An image 2480 pixels wide shown on 595 points has about 4.2 pixels a point and is read with 4.
  return jpegLesen(roh.dekodiert(bild, GROESSTES).bytes, schaerfe >= 8 ? 8 : schaerfe >= 4 ? 4 : schaerfe >= 2 ? 2 : 1);
}

}  // namespace

void BesetzteStellen::sammeln(const Inhaltsstrom& strom, const PdfMatrix& zurSeite, const std::set<int>& ohne) {
  constexpr double LUFT = 0.15;  // above and below the letters
  for (int i = 0; i < int(strom.objekte.size()); ++i) {
    const Malobjekt& o = strom.objekte[size_t(i)];
    // An object left out takes its nested content with it. The indices count for this level only,
    // hence the empty set in the recursion.
    if (ohne.contains(i)) continue;
    if (o.kinder) sammeln(*o.kinder, o.matrix.dann(zurSeite), {});
    // The reference is needed later as the key of the decoded image.
    if (o.art == Malart::bild && o.objekt.verweis()) _bilder.push_back({o.objekt, o.matrix.dann(zurSeite)});
    if (o.art == Malart::pfad && (o.strich || o.fuellung)) _pfade.push_back({&o, zurSeite});
    if (o.art != Malart::text) continue;
    const PdfRechteck r = zurSeite.rahmen(o.grenzen);
    // Shrinks the frame, as the negative sign says: one 12 high and 40 wide by 1.8. Lines set
    // closely would otherwise seem to touch.
    _worte.push_back(r.erweitert(-LUFT * std::min(r.breite(), r.hoehe())));
  }
}

void BesetzteStellen::seiteLesen(int index) {
  _worte.clear();
  _bilder.clear();
  _pfade.clear();
  const Inhaltsseite seite = _lauf.inhalt(index);
  // The paths point into this stream, so it has to be held as long as they are in use.
  _strom = seite.strom;
  sammeln(*_strom, {}, _lauf.umbau(index).weg);
  if (const auto da = _belegt.find(index); da != _belegt.end())
    for (const PdfRechteck& r : da->second) {
      // These frames are relative to the visible box, so its lower left corner is added to match
      // the other lists.
      const PdfRechteck box = sichtbareBox(_lauf.roh(), seite.dict);
      _worte.push_back(r.verschoben(box.links, box.unten));
    }
}

// Rules and frames, drawn or filled; areas are none.
bool BesetzteStellen::Pfad::streicht(const PdfRechteck& stelle) const {
  const auto linie = [&](const PdfRechteck& r) {
    constexpr double DUENN = 3;
    return std::min(r.breite(), r.hoehe()) < DUENN && r.schneidet(stelle);
  };
  const PdfRechteck ganz = matrix.rahmen(objekt->grenzen);
  if (!ganz.schneidet(stelle)) return false;
  if (linie(ganz)) return true;
  // A filled shape that is not thin as a whole is an area. Only a stroked one can still have thin
  // sides, as a frame does.
  if (!objekt->strich) return false;
  const PdfMatrix m = objekt->matrix.dann(matrix);
  PdfPunkt anfang, davor;
  for (const PfadPunkt& p : objekt->punkte) {
    const PdfPunkt hier = m.punkt(p.x, p.y);
    if (p.art == PfadPunkt::Art::anfang) anfang = hier;
    // The box of a single segment must be thin, so upright and level lines count but long slanted
    // ones do not.
    if (p.art == PfadPunkt::Art::linie && linie(PdfRechteck::ausPunkten(davor, hier))) return true;
    if (p.zu && linie(PdfRechteck::ausPunkten(hier, anfang))) return true;
    davor = hier;
  }
  return false;
}

// Dust is smaller than a digit, and paper looks nearly the same everywhere.
bool BesetzteStellen::bedruckt(const Bild& bild, const PdfRechteck& stelle) {
  constexpr double ZIFFER = 3;  // square points
  constexpr int ANDERS = 50;    // of 255
  const auto zurueck = bild.matrix.umkehrung();
  // The inverse matrix leads from the page into the unit square that an image fills. A matrix
  // without an inverse shows no area.
  const PdfRechteck hier = zurueck ? zurueck->rahmen(stelle) : PdfRechteck{};
  if (!zurueck || !hier.schneidet({0, 0, 1, 1})) return false;
  // A failed decoding is remembered too, as empty, and not tried again for the same image.
  if (_nummer != bild.wert.verweis()) {
    _nummer = bild.wert.verweis();
    _punkte = gelesen(_lauf.roh(), bild.wert, std::hypot(bild.matrix.a, bild.matrix.b));
  }
  if (!_punkte) return false;
  const auto punkt = [](double ort, int ende) { return int(std::clamp(std::round(ort * ende), 0.0, double(ende))); };
  std::vector<int> helle;
  // Image rows run from the top, page coordinates from the bottom: heights 0.8 to 0.9 in an image
  // of 1000 rows are rows 100 to 199.
  for (int y = punkt(1 - hier.oben, _punkte->hoehe); y < punkt(1 - hier.unten, _punkte->hoehe); ++y)
    for (int x = punkt(hier.links, _punkte->breite); x < punkt(hier.rechts, _punkte->breite); ++x) {
      const uint8_t* p = _punkte->zeile(y) + x * _punkte->kanaele;
      int summe = 0;
      for (int k = 0; k < _punkte->kanaele; ++k) summe += p[k];
      helle.push_back(summe / _punkte->kanaele);
    }
  if (helle.empty()) return false;
  std::vector<int> sortiert = helle;
  std::ranges::nth_element(sortiert, sortiert.begin() + long(sortiert.size() / 2));
  // The median brightness stands for the paper, so grey or tinted scans work without a fixed
  // white.
  const int papier = sortiert[sortiert.size() / 2];
  const auto farbe = std::ranges::count_if(helle, [&](int h) { return std::abs(h - papier) > ANDERS; });
  // Turns the share of differing pixels into square points: on a place of 20 by 10, 2 of 100
  // pixels make 4 and count as print, while 1 makes 2 and passes as dust.
  return double(farbe) * stelle.breite() * stelle.hoehe() / double(helle.size()) > ZIFFER;
}

// Words and images must stay clear of the wider surroundings; lines matter only where they cross
// the place itself.
bool BesetzteStellen::auf(const PdfRechteck& stelle, const PdfRechteck& umkreis) {
  return std::ranges::any_of(_worte, [&](const PdfRechteck& r) { return r.schneidet(umkreis); }) ||
         std::ranges::any_of(_pfade, [&](const Pfad& p) { return p.streicht(stelle); }) ||
         std::ranges::any_of(_bilder, [&](const Bild& b) { return bedruckt(b, umkreis); });
}

}  // namespace ostrel

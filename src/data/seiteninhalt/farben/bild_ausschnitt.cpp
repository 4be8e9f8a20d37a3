/*
 * Finds out how much of a picture or text its clipping leaves to be seen, and cuts pictures down
 * to that part. Ausschnitte collects the bounds of the clipping paths of one content stream and
 * intersects those that apply to an object; in() carries the result into the coordinates of a
 * form. The rectangle from sichtbar() is what bildAusschnitt takes: it decodes the picture, copies
 * the samples inside, does the same with its masks and stores a new object. Ausschnitte keeps
 * references to the document and the content, so both must outlive it.
 */
#include "data/seiteninhalt/farben/bild_ausschnitt.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "data/bilder/jpeg.h"
#include "data/pdfium/rohe_seite.h"

namespace ostrel {
namespace {

// A missing number counts as 0, and 1048576 is the upper limit.
int laenge(const PdfObjekte& roh, const PdfWert& bild, const char* schluessel) {
  return int(std::clamp<int64_t>(roh.wert(bild, schluessel).ganz(0), 0, 1 << 20));
}

// Samples of less than a byte begin anywhere.
std::string zeile(const BildProben& p, int y, int x0, int x1) {
  // Positions are counted in bits. With one bit per pixel, x0 = 3 and x1 = 13, ten bits are read
  // from bit 3 on and written from bit 0 on, so the new row has two bytes, the last six bits of
  // which stay 0.
  const size_t je = size_t(p.bits) * size_t(p.anteile), von = size_t(x0) * je, bits = size_t(x1 - x0) * je;
  const char* alt = p.daten.data() + size_t(y) * p.zeile();
  if (je % 8 == 0) return {alt + von / 8, bits / 8};
  std::string aus((bits + 7) / 8, '\0');
  for (size_t i = 0; i < bits; ++i)
    if (alt[(von + i) / 8] & char(128 >> (von + i) % 8)) aus[i / 8] |= char(128 >> i % 8);
  return aus;
}

bool istJpeg(const PdfObjekte& roh, const PdfWert& bild) {
  const std::string filter = roh.wert(bild, "/Filter").name();
  return (filter == "/DCTDecode" || filter == "/DCT") && roh.dict(bild["/DecodeParms"]).istNull();
}

// Calls itself once for each mask, with maske set, which ends the recursion there. A null result
// means that nothing usable was made; teil may have been rewritten by then, because that happens
// before the masks are read.
PdfWert beschnitten(PdfRoh& roh, const PdfWert& verweis, PdfRechteck& teil, Bildgeduld& geduld, bool maske) {
  constexpr int qualitaet = 92;
  const PdfWert bild = roh.aufloesen(verweis);
  std::optional<BildProben> p = bildProben(roh, verweis, &geduld);
  if (!p) return {};
  // A picture is rounded outwards: 0.25 to 0.5 of 101 columns is 25.25 to 50.5 and becomes 25 to
  // 51. teil is then 25/101 to 51/101, which in a mask of 202 columns is 50 to 102, found by plain
  // rounding.
  const auto rand = [&](double wert, int ende, bool vor) {  // the mask ends where its picture does
    const double ort = wert * ende;
    return std::clamp(int(maske ? std::lround(ort) : vor ? std::floor(ort + 1e-4) : std::ceil(ort - 1e-4)), 0, ende);
  };
  // Rows count from the top, teil from the bottom, hence 1 - oben for the first row. At least one
  // column and one row remain, however narrow the part is.
  const int x0 = std::min(rand(teil.links, p->breite, true), p->breite - 1),
            y0 = std::min(rand(1 - teil.oben, p->hoehe, true), p->hoehe - 1),
            x1 = std::max(rand(teil.rechts, p->breite, false), x0 + 1),
            y1 = std::max(rand(1 - teil.unten, p->hoehe, false), y0 + 1);
  if (!maske)
    teil = {double(x0) / p->breite, 1 - double(y1) / p->hoehe, double(x1) / p->breite, 1 - double(y0) / p->hoehe};
  for (const char* schluessel : {"/SMask", "/Mask"}) {
    const PdfWert m = p->dict[schluessel];
    if (maske || !roh.aufloesen(m).istStrom()) continue;
    // If a mask has a /Matte or cannot be cut, the whole cut is given up: a picture without its
    // mask would show more than before.
    PdfWert neu = roh.aufloesen(m).hat("/Matte") ? PdfWert() : beschnitten(roh, m, teil, geduld, true);
    if (neu.istNull()) return {};
    p->dict.setzen(schluessel, std::move(neu));
  }
  std::string daten;
  // The rows are gathered before width and height change, because the old samples are laid out for
  // the old width.
  for (int y = y0; y < y1; ++y) daten += zeile(*p, y, x0, x1);
  p->daten = std::move(daten);
  p->breite = x1 - x0;
  p->hoehe = y1 - y0;
  p->dict.setzen("/Width", p->breite);
  p->dict.setzen("/Height", p->hoehe);
  // JPEG pictures become JPEG again if their samples fit that format; the others are stored
  // without loss.
  if (!istJpeg(roh, bild) || p->bits != 8 || (p->anteile != 1 && p->anteile != 3 && p->anteile != 4))
    return PdfWert::verweis(roh.neu(bildStrom(std::move(*p))));
  const Bildpunkte punkte{p->breite, p->hoehe, p->anteile, {p->daten.begin(), p->daten.end()}};
  p->dict.setzen("/Filter", PdfWert::name("/DCTDecode"));
  return PdfWert::verweis(roh.neu(PdfWert::strom(std::move(p->dict), jpegAusFarben(punkte, qualitaet))));
}

}  // namespace

Ausschnitte::Ausschnitte(const PdfObjekte& roh, const Inhaltsstrom& strom, std::optional<PdfRechteck> rahmen)
    : _roh(roh), _strom(strom), _rahmen(rahmen) {
  // The key is where the path's construction begins, the same position that schnitt() reads from
  // the clip entries of the state chain. Paths without construction have no such position and are
  // left out.
  for (const auto* liste : {&strom.schnitte, &strom.objekte})
    for (const Malobjekt& o : *liste)
      if (o.beschneidet && !o.bau.empty()) _schnitte.emplace(o.bau.front().von, o.grenzen);
}

Ausschnitte Ausschnitte::in(const Malobjekt& formular) const {
  const std::optional<PdfRechteck> hier = schnitt(formular);
  const PdfRechteck ganz = hier ? gemeinsam(*hier, formular.grenzen) : formular.grenzen;
  // Without an inverse matrix, or with nothing left to see, the form gets no frame, and only the
  // clips inside it count.
  const auto zurueck = formular.matrix.umkehrung();
  const bool leer = ganz.breite() <= 0 || ganz.hoehe() <= 0;
  return {_roh, *formular.kinder, zurueck && !leer ? std::optional(zurueck->rahmen(ganz)) : std::nullopt};
}

// Follows the state chain from the object back to its start and intersects the bounds of each clip
// found on the way. Clips that are not in _schnitte are passed over, so the result can be larger
// than what is seen, but not smaller. The intersection may be empty; callers test for that.
std::optional<PdfRechteck> Ausschnitte::schnitt(const Malobjekt& o) const {
  std::optional<PdfRechteck> aus = _rahmen;
  for (int i = o.glied; i >= 0; i = _strom.kette[size_t(i)].davor) {
    const Zustandsglied& g = _strom.kette[size_t(i)];
    const auto hier = g.klasse == "clip" && !g.orte.empty() ? _schnitte.find(g.orte.front().von) : _schnitte.end();
    if (hier != _schnitte.end()) aus = aus ? gemeinsam(*aus, hier->second) : hier->second;
  }
  return aus;
}

std::optional<PdfRechteck> Ausschnitte::sichtbar(const Malobjekt& o) const {
  constexpr int wenig = 16;  // pixels: programs round
  const auto zurueck = o.matrix.umkehrung();
  if (o.art != Malart::bild || o.objekt.istNull() || !zurueck) return {};
  const std::optional<PdfRechteck> rahmen = schnitt(o);
  if (!rahmen || rahmen->breite() <= 0 || rahmen->hoehe() <= 0) return {};
  const PdfRechteck teil = gemeinsam(zurueck->rahmen(*rahmen), {0, 0, 1, 1});
  if (teil.breite() <= 0 || teil.hoehe() <= 0) return {};
  const PdfWert bild = _roh.aufloesen(o.objekt);
  const double b = laenge(_roh, bild, "/Width"), h = laenge(_roh, bild, "/Height");
  // The side that loses most decides. Of 1000 columns, 1 % cut off at the left is 10 pixels and
  // counts as nothing; 2 % is 20 and yields the part.
  const double weg = std::max({teil.links * b, (1 - teil.rechts) * b, teil.unten * h, (1 - teil.oben) * h});
  return weg < wenig ? std::nullopt : std::optional(teil);
}

std::optional<std::vector<bool>> Ausschnitte::sichtbareGlyphen(const Malobjekt& o, bool einzelne) const {
  constexpr double ueberhang = 0.15;      // of a letter's height: swashes reach out of its box
  constexpr double rest = 0.3;            // of its width: nobody reads it by that
  const size_t genug = einzelne ? 1 : 2;  // different letters: less is a blank or a full stop
  // The boxes are worked out from codes and widths, so without certainty about both no letter is
  // judged.
  if (o.art != Malart::text || o.beschneidet || !o.schrift->codesSicher || !o.schrift->breitenSicher || o.schrift->typ3)
    return {};
  const std::optional<PdfRechteck> rahmen = schnitt(o);
  if (!rahmen || rahmen->breite() <= 0 || rahmen->hoehe() <= 0) return {};
  std::vector<bool> aus;
  std::set<std::string> weg;
  for (const Glyphe& g : o.glyphen) {
    const PdfRechteck kasten = o.zeile.rahmen(glyphenkasten(*o.schrift, o.grad, g));
    // For a box 10 wide and 20 high the normal margin is 0.15 * 20 = 3 outwards, so a letter close
    // to the edge still counts as seen. With einzelne it is 0.3 * 10 = 3 inwards, so a letter that
    // shows only a sliver counts as gone.
    const double rand = einzelne ? -rest * kasten.breite() : ueberhang * std::max(kasten.breite(), kasten.hoehe());
    aus.push_back(kasten.erweitert(rand).schneidet(*rahmen));
    if (!aus.back()) weg.insert(g.code);
  }
  // Codes are counted once each: a row of cut-off dots is one code, too few unless einzelne is
  // set.
  return weg.size() < genug ? std::nullopt : std::optional(std::move(aus));
}

PdfWert bildAusschnitt(PdfRoh& roh, const PdfWert& bild, PdfRechteck& teil, Bildgeduld& geduld) {
  return beschnitten(roh, bild, teil, geduld, false);
}

}  // namespace ostrel

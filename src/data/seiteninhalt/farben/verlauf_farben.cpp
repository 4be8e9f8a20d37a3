/*
 * Turns a shading into one whose colours have gone through a mapping and stand in DeviceRGB.
 * verlaufMitFarben maps the background and then goes by /Function. With one, the colours lie in
 * it: simple RGB pieces get new end colours, and for the others PDFium paints a probe page, from
 * which a table of 256 steps is read. Without one, the mesh data is unpacked, the colours of its
 * corners are replaced and it is packed again. All these steps read the old /ColorSpace, so that
 * entry is replaced last. An empty result means that the shading could not be converted.
 */
#include "data/seiteninhalt/farben/verlauf_farben.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "data/pdf_roh/datei/pdf_filter.h"
#include "data/pdf_roh/datei/pdf_sammeln.h"

namespace ostrel {

namespace {

// In bytes, 32 MiB: the limit for unpacking. A mesh whose data does not arrive whole is given up.
constexpr size_t GROESSTES_NETZ = size_t{1} << 25;
// The /Size [256] in tafelfunktion and the /Coords of the probe in entlang are written for this
// number and have to change with it.
constexpr int STUFEN = 256;  // of a colour function, in each direction

// Parts from 0 to 1, as PDF writes colours: 0x336699 becomes 0.2, 0.4, 0.6.
PdfWert anteile(uint32_t rgb) {
  return PdfWert::liste({(rgb >> 16) / 255.0, (rgb >> 8 & 255) / 255.0, (rgb & 255) / 255.0});
}

void anfuegen(std::string& aus, uint32_t rgb) {
  for (const int stelle : {16, 8, 0}) aus += char(rgb >> stelle);
}

// ---------------------------------------------------------------- colour functions: PDFium draws them

PdfWert tafelfunktion(PdfRoh& roh, const Bildpunkte& bild, int zeilen, std::vector<double> bereich,
                      const Farbabbildung& farbe) {
  std::string tafel;
  // The rows of the picture run from the top, those of the table from the smallest y, so the
  // lowest row goes first.
  for (int y = zeilen - 1; y >= 0; --y) {
    const uint8_t* p = bild.zeile(y);
    for (int x = 0; x < STUFEN; ++x, p += 3) anfuegen(tafel, farbe(p[0], p[1], p[2]));
  }
  PdfWert f =
      PdfWert::aus("<< /FunctionType 0 /Range [0 1 0 1 0 1] /Size [256] /BitsPerSample 8 /Filter /FlateDecode >>");
  if (zeilen > 1) f.setzen("/Size", PdfWert::liste({STUFEN, STUFEN}));
  f.setzen("/Domain", PdfWert::liste({bereich.begin(), bereich.end()}));
  return PdfWert::verweis(roh.neu(PdfWert::strom(std::move(f), Bytes(flateSchreiben(tafel)))));
}

// A function of one number, asked at even steps.
PdfWert entlang(PdfRoh& roh, const PdfWert& v, std::vector<double> bereich, const Farbabbildung& farbe) {
  // PDFium divides the domain into 256 steps and never gets to its end: the last one shall be there.
  PdfWert probe = PdfWert::aus("<< /ShadingType 2 /Coords [-0.5 0 254.5 0] /Extend [true true] >>");
  // For the domain 0 to 1 this is 256 / 255. Step i of 256 is then asked at i / 255, and step 255
  // exactly at 1.
  const double ende = bereich[0] + (bereich[1] - bereich[0]) * STUFEN / (STUFEN - 1);
  probe.setzen("/Domain", PdfWert::liste({bereich[0], ende}));
  for (const char* k : {"/ColorSpace", "/Function"}) probe.setzen(k, v[k]);
  Probenseite seite(roh, STUFEN, 1);
  seite.ressource("/Shading", "/S", probe);
  if (!seite.laden("/S sh")) return {};
  return tafelfunktion(roh, seite.gemalt(), 1, std::move(bereich), farbe);
}

// What PDFium mixes straight from colour to colour; the others it mixes as inks, of which the mapping knows nothing.
bool istRgb(const PdfObjekte& roh, const PdfWert& raum) {
  const PdfWert wert = roh.aufloesen(raum);
  const std::string art = wert.istListe() ? roh.aufloesen(wert[0]).name() : wert.name();
  // Four parts are CMYK. A profile without /N counts as 0 and so passes as RGB.
  if (art == "/ICCBased") return roh.wert(wert[1], "/N").ganz(0) != 4;
  return art == "/DeviceRGB" || art == "/DeviceGray" || art == "/CalRGB" || art == "/CalGray";
}

// Most gradients are pieces that run from one colour to the next: they keep their borders, which steps would blur.
PdfWert stueckweise(PdfRoh& roh, PdfWert v, std::vector<double> bereich, const Farbabbildung& farbe,
                    Farbrechner& rechner, int tiefe = 0) {
  // Deeper nesting is sampled as a whole, which also ends the descent when a function contains
  // itself.
  constexpr int TIEFSTE = 4;
  PdfWert f = roh.dict(v["/Function"]);
  const int64_t art = roh.wert(f, "/FunctionType").ganz(-1);
  // The old range has one pair for each part of the old colour space, while the new function
  // answers with three parts.
  f.entfernen("/Range");
  if (art == 3 && tiefe < TIEFSTE) {
    std::vector<PdfWert> teile;
    for (const PdfWert& teil : roh.array(f["/Functions"]).liste()) {
      std::vector<double> domain = zahlenAus(roh, roh.dict(teil)["/Domain"]);
      if (domain.size() != 2) return {};
      // The part travels in `v` because entlang takes both the function and its colour space from
      // there. /Bounds and /Encode stay as they are, since each part keeps its domain.
      v.setzen("/Function", teil);
      if (teile.emplace_back(stueckweise(roh, v, std::move(domain), farbe, rechner, tiefe + 1)).istNull()) return {};
    }
    f.setzen("/Functions", PdfWert::liste(std::move(teile)));
    return f;
  }
  if (art != 2 || !istRgb(roh, v["/ColorSpace"])) return entlang(roh, v, std::move(bereich), farbe);
  // Missing ends have the defaults of the format, 0 and 1. The exponent /N stays, so the colours
  // between follow from the two new ends.
  for (const auto& [schluessel, sonst] : {std::pair{"/C0", 0.0}, {"/C1", 1.0}}) {
    std::vector<double> werte = zahlenAus(roh, f[schluessel]);
    if (werte.empty()) werte = {sonst};
    const uint32_t alt = rechner.rgb({{roh.aufloesen(v["/ColorSpace"]), werte}})[0];
    f.setzen(schluessel, anteile(abgebildet(farbe, alt)));
  }
  return f;
}

PdfWert ueberFlaeche(PdfRoh& roh, const PdfWert& v, std::vector<double> bereich, const Farbabbildung& farbe) {
  const double breite = bereich[1] - bereich[0], hoehe = bereich[3] - bereich[2];
  if (!(breite > 0 && hoehe > 0)) return {};
  // The first and last sample lie on the edges; PDFium asks at the lower left corner of each pixel but the lowest row.
  const double sx = (STUFEN - 1) / breite, sy = (STUFEN - 1) / hoehe;
  PdfWert probe = PdfWert::aus("<< /ShadingType 1 >>");
  // For the domain 0 to 2 by 0 to 1, sx is 127.5 and sy is 255: x runs from 0 to 255 and y, moved
  // up by one row, from 1 to 256.
  probe.setzen("/Matrix", PdfWert::liste({sx, 0, 0, sy, -bereich[0] * sx, 1 - bereich[2] * sy}));
  probe.setzen("/Domain", PdfWert::liste({bereich[0] - breite, bereich[1] + breite, bereich[2] - hoehe,
                                          bereich[3] + hoehe}));  // rounding must not lead out of it
  for (const char* k : {"/ColorSpace", "/Function"}) probe.setzen(k, v[k]);
  Probenseite seite(roh, STUFEN, STUFEN);
  seite.ressource("/Shading", "/S", probe);
  if (!seite.laden("/S sh")) return {};
  return tafelfunktion(roh, seite.gemalt(), STUFEN, std::move(bereich), farbe);
}

// ---------------------------------------------------------------- meshes: their corners carry the colours

class Bitleser {
 public:
  explicit Bitleser(std::string_view daten) : _daten(daten) {}
  bool hat(size_t bits) const { return _ort + bits <= _daten.size() * 8; }
  // Takes from each byte what is left of it, highest bit first. With the bytes 12 34 in hex and 4
  // bits already read, 12 bits give 2 and then 0x234. It does not check the end: hat() has to be
  // asked before.
  uint32_t lesen(int bits) {
    uint64_t wert = 0;
    for (int fehlen = bits; fehlen > 0;) {
      const int da = 8 - int(_ort % 8), nimmt = std::min(da, fehlen);
      const auto byte = static_cast<unsigned char>(_daten[_ort / 8]);
      wert = wert << nimmt | (byte >> (da - nimmt) & ((1U << nimmt) - 1));
      _ort += size_t(nimmt);
      fehlen -= nimmt;
    }
    return uint32_t(wert);
  }
  void ganzesByte() { _ort = (_ort + 7) / 8 * 8; }

 private:
  std::string_view _daten;
  size_t _ort = 0;
};

double groesster(int bits) { return std::ldexp(1.0, bits) - 1; }

// Good for one call of mitFarben, as output and questions pile up in it. It refers to the file and
// the shading, which must outlive it.
class Netz {
 public:
  Netz(const PdfObjekte& roh, const PdfWert& v) : _roh(roh), _v(v), _art(zahl("/ShadingType")) {
    _decode = zahlenAus(roh, v["/Decode"]);
  }

  // The same mesh in whole bytes, with colours of 8 bits in RGB.
  std::optional<PdfWert> mitFarben(const Farbabbildung& farbe, Farbrechner& rechner) {
    // Six numbers are the ranges of x, y and at least one colour part. gueltig() subtracts four
    // from that count, so this has to be tested first.
    if (!v().istStrom() || _decode.size() < 6 || !gueltig()) return {};
    const PdfInhalt daten = _roh.dekodiert(v(), GROESSTES_NETZ);
    if (!daten.ganz || !daten.bildfilter.empty()) return {};
    // This pass leaves three zero bytes for each colour and notes where. All colours are then
    // asked for in one go, and the loop below fills the gaps.
    umschreiben(Bitleser(daten.bytes.text()));
    const std::vector<uint32_t> rgb = rechner.rgb(_fragen);
    for (const auto& [ort, frage] : _stellen) {
      const uint32_t neu = abgebildet(farbe, rgb[frage]);
      for (const int k : {0, 1, 2}) _aus[ort + size_t(k)] = char(neu >> (16 - 8 * k));
    }
    PdfWert dict = v().stromDict();
    for (const char* k : {"/DecodeParms", "/Length"}) dict.entfernen(k);
    dict.setzen("/Filter", PdfWert::name("/FlateDecode"));
    if (_art != 5) dict.setzen("/BitsPerFlag", 8);
    dict.setzen("/BitsPerCoordinate", _ortBytes * 8);
    dict.setzen("/BitsPerComponent", 8);
    dict.setzen("/Decode", PdfWert::liste({_decode[0], _decode[1], _decode[2], _decode[3], 0, 1, 0, 1, 0, 1}));
    return PdfWert::strom(std::move(dict), Bytes(flateSchreiben(_aus)));
  }

 private:
  const PdfWert& v() const { return _v; }
  int zahl(const char* schluessel) const {
    return int(std::clamp<int64_t>(_roh.wert(_v, schluessel).ganz(0), 0, 1000));
  }
  bool gueltig() {
    _merkerBits = _art == 5 ? 0 : zahl("/BitsPerFlag");
    _ortBits = zahl("/BitsPerCoordinate");
    _farbBits = zahl("/BitsPerComponent");
    _anteile = (_decode.size() - 4) / 2;
    _ortBytes = (_ortBits + 7) / 8;
    const bool merker = _art == 5 || (_merkerBits > 0 && _merkerBits <= 8);
    return merker && _ortBits > 0 && _ortBits <= 32 && _farbBits > 0 && _farbBits <= 16 && _anteile <= 32;
  }

  void umschreiben(Bitleser daten) {
    const bool flicken = _art >= 6;  // pieces with curved edges; the others are lists of corners
    while (daten.hat(size_t(_merkerBits) + 1)) {
      int merker = 0;
      if (_art != 5) {
        merker = int(daten.lesen(_merkerBits)) & 3;
        _aus += char(merker);
      }
      // With a flag other than 0 a patch takes over an edge of the one before, so 4 points and 2
      // colours are missing from its data.
      const int punkte = !flicken ? 1 : (_art == 6 ? 12 : 16) - (merker != 0 ? 4 : 0);
      const int farben = !flicken ? 1 : merker != 0 ? 2 : 4;
      const size_t laenge = size_t(punkte) * 2 * size_t(_ortBits) + size_t(farben) * _anteile * size_t(_farbBits);
      // A piece that is cut off at the end is dropped, together with its flag, which has already
      // been written.
      if (!daten.hat(laenge)) {
        if (_art != 5) _aus.pop_back();
        return;
      }
      for (int i = 0; i < 2 * punkte; ++i) koordinate(daten.lesen(_ortBits));
      for (int i = 0; i < farben; ++i) eckfarbe(daten);
      if (!flicken) daten.ganzesByte();
    }
  }

  void koordinate(uint32_t wert) {
    // Scaled by the largest values, so that edges stay in place: 4095 in 12 bits becomes 65535 in
    // 16, where a shift by 4 would give 65520.
    const double neu = wert * (groesster(_ortBytes * 8) / groesster(_ortBits));
    const auto ganz = uint32_t(std::llround(neu));
    for (int i = _ortBytes - 1; i >= 0; --i) _aus += char(ganz >> (8 * i));
  }

  // Colours repeat: each is asked for once, at 8 bits a part.
  void eckfarbe(Bitleser& daten) {
    std::string teile;
    for (size_t i = 0; i < _anteile; ++i)
      teile += char(std::lround(daten.lesen(_farbBits) * 255 / groesster(_farbBits)));
    const auto [ort, neu] = _nummern.try_emplace(teile, _fragen.size());
    if (neu) {
      Farbrechner::Frage f{_roh.aufloesen(_v["/ColorSpace"]), {}};
      for (size_t i = 0; i < _anteile; ++i) {
        const double von = _decode[4 + 2 * i], bis = _decode[5 + 2 * i];
        f.werte.push_back(von + (bis - von) * static_cast<unsigned char>(teile[i]) / 255);
      }
      _fragen.push_back(std::move(f));
    }
    // A position and not a pointer, as the text still grows and may move.
    _stellen.emplace_back(_aus.size(), ort->second);
    _aus.append(3, '\0');
  }

  const PdfObjekte& _roh;
  const PdfWert& _v;
  const int _art;
  std::vector<double> _decode{};
  int _merkerBits = 0, _ortBits = 0, _farbBits = 0, _ortBytes = 0;
  size_t _anteile = 0;
  std::string _aus{};
  std::vector<std::pair<size_t, size_t>> _stellen{};  // where in the data which colour goes
  std::unordered_map<std::string, size_t> _nummern{};
  std::vector<Farbrechner::Frage> _fragen{};
};

}  // namespace

std::optional<PdfWert> verlaufMitFarben(PdfRoh& roh, const PdfWert& verlauf, const Farbabbildung& farbe,
                                        Farbrechner& rechner) {
  PdfWert neu = roh.dict(verlauf);
  const int64_t art = roh.wert(neu, "/ShadingType").ganz(0);
  if (const std::vector<double> grund = zahlenAus(roh, neu["/Background"]); !grund.empty()) {
    const uint32_t alt = rechner.rgb({{roh.aufloesen(neu["/ColorSpace"]), grund}})[0];
    neu.setzen("/Background", anteile(abgebildet(farbe, alt)));
  }
  if (neu.hat("/Function")) {
    std::vector<double> bereich = zahlenAus(roh, neu["/Domain"]);
    // In meshes the parameter stands in place of the colour, so its range follows the four numbers
    // for x and y: [0 40 0 40 0 1] leaves 0 and 1.
    if (art >= 4) {
      bereich = zahlenAus(roh, neu["/Decode"]);
      bereich.erase(bereich.begin(), bereich.begin() + std::min<long>(4, long(bereich.size())));
    }
    if (bereich.size() < 2) bereich = {0, 1};
    if (art == 1 && bereich.size() < 4) bereich = {0, 1, 0, 1};
    bereich.resize(art == 1 ? 4 : 2);
    PdfWert funktion =
        art == 1 ? ueberFlaeche(roh, neu, bereich, farbe) : stueckweise(roh, neu, bereich, farbe, rechner);
    if (funktion.istNull()) return {};
    neu.setzen("/Function", std::move(funktion));
  } else {
    auto netz = Netz(roh, neu).mitFarben(farbe, rechner);
    if (!netz) return {};
    neu = std::move(*netz);
  }
  neu.setzen("/ColorSpace", PdfWert::name("/DeviceRGB"));
  return neu;
}

}  // namespace ostrel

#include "data/bilder/barcode_bild.h"

#include <algorithm>
#include <cmath>
#include <memory>

#include <zint.h>

#include "data/bilder/jpeg.h"
#include "data/bilder/png.h"
#include "grund/text.h"

namespace ostrel {
namespace {

double ruhezone(CodeArt art) { return art == CodeArt::code128 ? 0.05 : 0.08; }  // of the symbol's width, on every side

// The symbol's black modules, as bars in a box of this size; nothing when the text cannot be encoded.
std::optional<std::vector<Balken>> symbol(const std::string& text, CodeArt art, double breite, double hoehe) {
  const std::unique_ptr<zint_symbol, void (*)(zint_symbol*)> s(ZBarcode_Create(), ZBarcode_Delete);
  if (!s || text.empty()) return std::nullopt;
  s->symbology = art == CodeArt::qr           ? BARCODE_QRCODE
                 : art == CodeArt::dataMatrix ? BARCODE_DATAMATRIX
                                              : BARCODE_CODE128;
  s->input_mode = UNICODE_MODE;
  if (art == CodeArt::qr) s->option_1 = 2;  // error correction level M
  if (art == CodeArt::dataMatrix) s->option_3 = DM_SQUARE;
  const bool ascii = std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 128; });
  if (art == CodeArt::qr && !ascii)
    s->eci = 26;  // says that it is UTF-8: readers guess otherwise, and "Ü" misleads them
  const int fehler = ZBarcode_Encode(s.get(), reinterpret_cast<const unsigned char*>(text.data()), int(text.size()));
  if (fehler >= ZINT_ERROR || s->width <= 0 || s->rows <= 0) return std::nullopt;
  if (art == CodeArt::code128 && !ascii) return std::nullopt;  // readers disagree about what such codes mean

  std::vector<Balken> balken;
  const double b = breite / s->width, h = hoehe / s->rows;
  for (int y = 0; y < s->rows; ++y) {
    for (int x = 0, von = -1; x <= s->width; ++x) {
      const bool schwarz = x < s->width && (s->encoded_data[y][x / 8] >> (x % 8) & 1);
      if (schwarz && von < 0) von = x;
      if (schwarz || von < 0) continue;
      balken.push_back({von * b, y * h, (x - von) * b, h});
      von = -1;
    }
  }
  return balken;
}

// Black on white, with `kanaele` equal bytes a pixel.
std::optional<Bildpunkte> gemalt(const std::string& text, CodeArt art, int groesse, int kanaele) {
  const int hoehe = art == CodeArt::code128 ? int(std::lround(groesse / 3.0)) : groesse;
  const int rand = int(std::lround(groesse * ruhezone(art)));
  const auto balken = symbol(text, art, groesse, hoehe);
  if (!balken) return std::nullopt;
  Bildpunkte bild = leeresBild(groesse + 2 * rand, hoehe + 2 * rand, kanaele);
  std::ranges::fill(bild.pixel, uint8_t(255));
  for (const Balken& k : *balken) {
    const int links = int(std::lround(k.x)) + rand, oben = int(std::lround(k.y)) + rand;
    const int rechts = std::max(links + 1, int(std::lround(k.x + k.b)) + rand);
    const int unten = std::max(oben + 1, int(std::lround(k.y + k.h)) + rand);
    for (int y = oben; y < std::min(unten, bild.hoehe); ++y)
      std::fill(bild.zeile(y) + links * kanaele, bild.zeile(y) + std::min(rechts, bild.breite) * kanaele, uint8_t(0));
  }
  return bild;
}

}  // namespace

CodeArt codeArtVon(std::string_view name) {
  return name == "dataMatrix" ? CodeArt::dataMatrix : name == "code128" ? CodeArt::code128 : CodeArt::qr;
}

bool codeMoeglich(const std::string& text, std::string_view art) {
  return symbol(text, codeArtVon(art), 200, 200).has_value();
}

std::optional<Bytes> codeAlsPng(const std::string& text, CodeArt art, int groesse) {
  const auto bild = gemalt(text, art, groesse, 3);
  return bild ? std::optional(pngSchreiben(*bild)) : std::nullopt;
}

std::vector<Balken> codeBalken(const std::string& text, std::string_view name, double breite, double hoehe) {
  const CodeArt art = codeArtVon(name);
  const double d = ruhezone(art);
  double e = breite / (1 + 2 * d), f = art == CodeArt::code128 ? e / 3 : e;
  const double platz = f + 2 * d * e;
  if (hoehe < platz) {
    e *= hoehe / platz;
    f *= hoehe / platz;
  }
  if (!(e > 0 && f > 0)) return {};
  std::vector<Balken> balken = symbol(text, art, e, f).value_or(std::vector<Balken>());
  for (Balken& k : balken) {
    k.x += (breite - e) / 2;
    k.y += (hoehe - f) / 2;
  }
  return balken;
}

std::string barcodeFeldBild(const std::vector<FormFeldPtr>& felder, const FormFeld& feld) {
  const std::string inhalt = barcodeInhalt(felder, feld);
  if (getrimmt(ersetzt(inhalt, "\t", "")).empty()) return {};
  const auto bild = gemalt(inhalt, codeArtVon(feld.beschriftung), 480, 1);
  if (!bild) return {};
  return bildfeldWert(jpegSchreiben(bild->pixel.data(), bild->breite, bild->hoehe, 1), bild->breite, bild->hoehe);
}

}  // namespace ostrel

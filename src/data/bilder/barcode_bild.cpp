/*
 * Has zint encode a text and turns the grid of modules into bars, which are then either painted
 * into pixels or scaled into a box. Every way leads through `symbol`, so `codeMoeglich` gives the
 * same answer as the painting would. Code 128 is drawn a third as high as it is wide, the other
 * kinds square, and the quiet zone is added around that.
 */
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

struct Symbol {
  int breite = 0, hoehe = 0;  // in modules; a bar code is one high
  std::vector<Balken> balken{};
};

// Nothing when the text cannot be encoded.
std::optional<Symbol> symbol(const std::string& text, CodeArt art) {
  // The deleter frees the symbol on each of the returns below.
  const std::unique_ptr<zint_symbol, void (*)(zint_symbol*)> s(ZBarcode_Create(), ZBarcode_Delete);
  if (!s || text.empty()) return std::nullopt;
  s->symbology = art == CodeArt::qr           ? BARCODE_QRCODE
                 : art == CodeArt::dataMatrix ? BARCODE_DATAMATRIX
                                              : BARCODE_CODE128;
  s->input_mode = UNICODE_MODE;
  if (art == CodeArt::qr) s->option_1 = 2;  // error correction level M
  if (art == CodeArt::dataMatrix) s->option_3 = DM_SQUARE;
  // Without the cast the bytes of "Ü" could be negative where char is signed, and would pass as
  // ASCII.
  const bool ascii = std::ranges::all_of(text, [](char c) { return static_cast<unsigned char>(c) < 128; });
  if (art == CodeArt::qr && !ascii)
    s->eci = 26;  // says that it is UTF-8: readers guess otherwise, and "Ü" misleads them
  const int fehler = ZBarcode_Encode(s.get(), reinterpret_cast<const unsigned char*>(text.data()), int(text.size()));
  // Codes below ZINT_ERROR are warnings: there is a symbol all the same.
  if (fehler >= ZINT_ERROR || s->width <= 0 || s->rows <= 0) return std::nullopt;
  if (art == CodeArt::code128 && !ascii) return std::nullopt;  // readers disagree about what such codes mean

  Symbol aus{.breite = s->width, .hoehe = s->rows};
  for (int y = 0; y < s->rows; ++y) {
    // Runs of dark modules become one bar. `x` goes one step past the width, where nothing is
    // dark, so that a bar touching the right edge is closed too: 1101 gives a bar at 0 of width 2
    // and one at 3 of width 1.
    for (int x = 0, von = -1; x <= s->width; ++x) {
      const bool schwarz = x < s->width && (s->encoded_data[y][x / 8] >> (x % 8) & 1);
      if (schwarz && von < 0) von = x;
      if (schwarz || von < 0) continue;
      aus.balken.push_back({double(von), double(y), double(x - von), 1});
      von = -1;
    }
  }
  return aus;
}

// Black on white, with `kanaele` equal bytes a pixel. `groesse` wide, or more: readers miss bars of one or two pixels.
std::optional<Bildpunkte> gemalt(const std::string& text, CodeArt art, int groesse, int kanaele) {
  constexpr int schmalste = 3;
  const auto s = symbol(text, art);
  if (!s) return std::nullopt;
  // A symbol of 33 modules is at least 99 pixels wide, even if 50 were asked for.
  groesse = std::max(groesse, s->breite * schmalste);
  const int hoehe = art == CodeArt::code128 ? int(std::lround(groesse / 3.0)) : groesse;
  const int rand = int(std::lround(groesse * ruhezone(art)));
  Bildpunkte bild = leeresBild(groesse + 2 * rand, hoehe + 2 * rand, kanaele);
  std::ranges::fill(bild.pixel, uint8_t(255));
  // Edges are rounded, not widths, so neighbours meet without gap or overlap: 30 modules on 100
  // pixels have edges at 0, 3, 7 and 10.
  const auto spalte = [&](double x) { return int(std::lround(x * groesse / s->breite)) + rand; };
  const auto zeile = [&](double y) { return int(std::lround(y * hoehe / s->hoehe)) + rand; };
  for (const Balken& k : s->balken)
    for (int y = zeile(k.y); y < zeile(k.y + k.h); ++y)
      std::fill(bild.zeile(y) + spalte(k.x) * kanaele, bild.zeile(y) + spalte(k.x + k.b) * kanaele, uint8_t(0));
  return bild;
}

}  // namespace

CodeArt codeArtVon(std::string_view name) {
  return name == "dataMatrix" ? CodeArt::dataMatrix : name == "code128" ? CodeArt::code128 : CodeArt::qr;
}

bool codeMoeglich(const std::string& text, std::string_view art) { return symbol(text, codeArtVon(art)).has_value(); }

std::optional<Bytes> codeAlsPng(const std::string& text, CodeArt art, int groesse) {
  const auto bild = gemalt(text, art, groesse, 3);
  return bild ? std::optional(pngSchreiben(*bild)) : std::nullopt;
}

std::vector<Balken> codeBalken(const std::string& text, std::string_view name, double breite, double hoehe) {
  const CodeArt art = codeArtVon(name);
  const double d = ruhezone(art);
  // `e` and `f` are the symbol's width and height without the quiet zone. A QR code in a box 116
  // wide gets 100 by 100 and needs 116 in height; if there are only 58, both shrink to 50, and the
  // left edge lies at 33.
  double e = breite / (1 + 2 * d), f = art == CodeArt::code128 ? e / 3 : e;
  const double platz = f + 2 * d * e;
  if (hoehe < platz) {
    e *= hoehe / platz;
    f *= hoehe / platz;
  }
  // Put as a negation so that NaN ends here as well.
  if (!(e > 0 && f > 0)) return {};
  Symbol s = symbol(text, art).value_or(Symbol());
  // A text that cannot be encoded has 0 modules here; the 1 avoids a division by zero, and no bars
  // come out.
  const double b = e / std::max(s.breite, 1), h = f / std::max(s.hoehe, 1);
  for (Balken& k : s.balken) k = {k.x * b + (breite - e) / 2, k.y * h + (hoehe - f) / 2, k.b * b, k.h * h};
  // A member is not moved by itself on return, so the move has to be written.
  return std::move(s.balken);
}

std::string barcodeFeldBild(const std::vector<FormFeldPtr>& felder, const FormFeld& feld) {
  const std::string inhalt = barcodeInhalt(felder, feld);
  // Content of nothing but tabs and blanks counts as empty.
  if (getrimmt(ersetzt(inhalt, "\t", "")).empty()) return {};
  const auto bild = gemalt(inhalt, codeArtVon(feld.beschriftung), 480, 1);
  if (!bild) return {};
  // The size stored is that of the whole picture, quiet zone included: 480 pixels of QR code
  // become 556 by 556.
  return bildfeldWert(jpegSchreiben(bild->pixel.data(), bild->breite, bild->hoehe, 1), bild->breite, bild->hoehe);
}

}  // namespace ostrel

// What PDFium puts in a wrong order: lines that run up or down the screen, and letters that read from right to left but
// came in the order in which they stand.
#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/seitentext.h"

namespace ostrel {
namespace {

struct Zeile {
  int von = 0, bis = 0;  // without its break
  PdfPunkt mitte{}, anfang{}, richtung{};
  double hoehe = 0;
  bool umgekehrt = false;  // stands above the one before it, although both begin side by side
};

bool vonRechts(char16_t c) {
  return (c >= 0x590 && c < 0x900) || (c >= 0xFB1D && c < 0xFE00) || (c >= 0xFE70 && c < 0xFEFF);
}
bool istZiffer(char16_t c) { return (c >= '0' && c <= '9') || (c >= 0x660 && c < 0x66A) || (c >= 0x6F0 && c < 0x6FA); }
bool vonLinks(char16_t c) {
  return (c | 32) >= 'a' && (c | 32) <= 'z' ? true : istZiffer(c) || (c >= 0xC0 && c < 0x590 && c != 0xD7 && c != 0xF7);
}

class Lesefolge {
 public:
  explicit Lesefolge(PdfPageRawText& roh) : _text(roh.fullText), _kaesten(roh.charRects) {}

  void zeilenOrdnen(bool gedreht) {
    std::vector<Zeile> zeilen = alle();
    for (size_t i = 0; i < zeilen.size(); ++i) messen(zeilen[i]);
    for (size_t i = 1; i < zeilen.size(); ++i) zeilen[i].umgekehrt = gehtRueckwaerts(zeilen[i - 1], zeilen[i], gedreht);
    if (std::ranges::none_of(zeilen, &Zeile::umgekehrt)) return;
    std::vector<Zeile> neu = zeilen;
    for (size_t i = 0; i < neu.size();) {
      size_t bis = i + 1;
      while (bis < neu.size() && neu[bis].umgekehrt) ++bis;
      std::reverse(neu.begin() + long(i), neu.begin() + long(bis));
      i = bis;
    }
    std::u16string text;
    std::vector<PdfRechteck> kaesten;
    const auto dazu = [&](int von, int bis) {
      text.append(_text, size_t(von), size_t(bis - von));
      kaesten.insert(kaesten.end(), _kaesten.begin() + von, _kaesten.begin() + bis);
    };
    for (size_t i = 0; i < neu.size(); ++i) {
      dazu(neu[i].von, neu[i].bis);
      dazu(zeilen[i].bis, i + 1 < zeilen.size() ? zeilen[i + 1].von : int(_text.size()));  // the break
    }
    _text = std::move(text);
    _kaesten = std::move(kaesten);
  }

  void buchstabenOrdnen() {
    if (std::ranges::none_of(_text, vonRechts)) return;
    for (const Zeile& z : alle())
      if (stehtWieGemalt(z)) umkehren(z);
  }

 private:
  static bool umbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

  std::vector<Zeile> alle() const {
    std::vector<Zeile> aus;
    const int ende = int(_text.size());
    for (int i = 0; i < ende;) {
      Zeile z{.von = i};
      while (i < ende && !umbruch(_text[size_t(i)])) ++i;
      z.bis = i;
      aus.push_back(z);
      while (i < ende && umbruch(_text[size_t(i)])) ++i;
    }
    return aus;
  }

  void messen(Zeile& z) const {
    const PdfRechteck *erster = nullptr, *letzter = nullptr;
    for (int i = z.von; i < z.bis; ++i)
      if (const PdfRechteck& r = _kaesten[size_t(i)]; r.breite() > 0 && r.hoehe() > 0) {
        if (!erster) erster = &r;
        letzter = &r;
      }
    if (!erster || erster == letzter) return;
    const PdfPunkt v = letzter->mitte() - erster->mitte();
    z.richtung =
        std::fabs(v.x) > std::fabs(v.y) ? PdfPunkt{v.x > 0 ? 1.0 : -1.0, 0} : PdfPunkt{0, v.y > 0 ? 1.0 : -1.0};
    z.mitte = {(erster->mitte().x + letzter->mitte().x) / 2, (erster->mitte().y + letzter->mitte().y) / 2};
    z.anfang = erster->mitte();
    z.hoehe = z.richtung.x != 0 ? erster->hoehe() : erster->breite();
  }

  // PDFium takes lines that run up or down the screen and begin side by side for one, and tells them from left to
  // right.
  static bool gehtRueckwaerts(const Zeile& a, const Zeile& b, bool gedreht) {
    const PdfPunkt d = a.richtung;
    if ((d.x == 0 && d.y == 0) || d.x != b.richtung.x || d.y != b.richtung.y || (d.x != 0) != gedreht) return false;
    const double laengs = (b.anfang.x - a.anfang.x) * d.x + (b.anfang.y - a.anfang.y) * d.y;
    const double hinab = (b.mitte.x - a.mitte.x) * d.y - (b.mitte.y - a.mitte.y) * d.x;
    return std::fabs(laengs) < a.hoehe && hinab < -0.5 * a.hoehe;
  }

  // Whether what reads from the right runs to the right.
  bool stehtWieGemalt(const Zeile& z) const {
    int nachRechts = 0, nachLinks = 0;
    for (int i = z.von; i + 1 < z.bis; ++i) {
      if (!vonRechts(_text[size_t(i)]) || !vonRechts(_text[size_t(i) + 1])) continue;
      const PdfRechteck &a = _kaesten[size_t(i)], &b = _kaesten[size_t(i) + 1];
      if (!(a.breite() > 0 && b.breite() > 0)) continue;
      (b.mitte().x > a.mitte().x ? nachRechts : nachLinks)++;
    }
    return nachRechts > nachLinks;
  }

  void umkehren(int von, int bis) {
    std::reverse(_text.begin() + von, _text.begin() + bis);
    std::reverse(_kaesten.begin() + von, _kaesten.begin() + bis);
  }

  // In a line that reads from the right, numbers and foreign words keep their own order; in others the rest does.
  void umkehren(const Zeile& z) {
    const auto anfang = _text.begin() + z.von, ende = _text.begin() + z.bis;
    const bool ganz = std::count_if(anfang, ende, vonRechts) > std::count_if(anfang, ende, vonLinks);
    if (ganz) umkehren(z.von, z.bis);
    const auto gehoert = ganz ? vonLinks : vonRechts;
    const auto gegen = ganz ? vonRechts : vonLinks;
    for (int i = z.von; i < z.bis; ++i) {
      if (!gehoert(_text[size_t(i)])) continue;
      int bis = i + 1;
      for (int k = bis; k < z.bis && !gegen(_text[size_t(k)]); ++k)
        if (gehoert(_text[size_t(k)])) bis = k + 1;
      umkehren(i, bis);
      i = bis;
    }
  }

  std::u16string& _text;
  std::vector<PdfRechteck>& _kaesten;
};

}  // namespace

void inLesefolge(PdfPageRawText& roh, bool gedreht) {
  Lesefolge folge(roh);
  folge.zeilenOrdnen(gedreht);
  folge.buchstabenOrdnen();
}

}  // namespace ostrel

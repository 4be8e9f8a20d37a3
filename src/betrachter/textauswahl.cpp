#include "betrachter/textauswahl.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace ostrel {
namespace {

bool leer(const PdfRect& r) { return !(r.right > r.left) && !(r.top > r.bottom); }

PdfRect vereint(const PdfRect& a, const PdfRect& b) {
  return {std::min(a.left, b.left), std::max(a.top, b.top), std::max(a.right, b.right), std::min(a.bottom, b.bottom)};
}

bool umbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

// Lines belong together when they have about the same left edge, right edge or middle and hardly a gap between them.
bool setztFort(const PdfRect& block, const PdfRect& zeile, const PdfRect& vorige) {
  const double hoehe = std::max(vorige.height(), zeile.height()), spiel = 2 * hoehe;
  const double luecke = std::max(vorige.bottom - zeile.top, zeile.bottom - vorige.top);
  if (luecke > 1.5 * hoehe || zeile.right < block.left || zeile.left > block.right) return false;
  const auto nah = [&](double a, double b) { return std::abs(a - b) <= spiel; };
  return nah(block.left, zeile.left) || nah(block.right, zeile.right) || nah(block.center().x, zeile.center().x);
}

}  // namespace

TextKarte::TextKarte(std::shared_ptr<const PdfPageText> t) : text(std::move(t)) {
  const int laenge = int(text->fullText.size());
  for (int i = 0; i < laenge;) {
    if (umbruch(text->fullText[i])) {
      ++i;
      continue;
    }
    KartenZeile z;
    z.von = i;
    const auto* f = text->getFragmentForTextIndex(i);
    z.senkrecht = f && f->direction == PdfTextDirection::vrtl;
    bool erste = true;
    for (; i < laenge && !umbruch(text->fullText[i]); ++i) {
      const PdfRect& r = text->charRects[i];
      if (leer(r)) continue;
      // Where a word is hyphenated, the next line follows without a break.
      if (!erste && !z.senkrecht && (r.bottom >= z.kasten.top || r.top <= z.kasten.bottom)) break;
      z.kasten = erste ? r : vereint(z.kasten, r);
      erste = false;
    }
    z.bis = i;
    if (erste) continue;
    if (bloecke.empty() || !setztFort(bloecke.back().kasten, z.kasten, zeilen.back().kasten)) {
      bloecke.push_back({zeilen.size(), zeilen.size(), z.kasten});
    }
    zeilen.push_back(z);
    bloecke.back().bis = zeilen.size();
    bloecke.back().kasten = vereint(bloecke.back().kasten, z.kasten);
  }
}

const KartenZeile* TextKarte::zeileNahe(PdfPoint p) const {
  double naechster = std::numeric_limits<double>::max();
  for (const auto& b : bloecke) naechster = std::min(naechster, b.kasten.distanceSquaredTo(p));
  // Blocks may overlap: then the line decides, first along the lines' own direction.
  const KartenZeile* beste = nullptr;
  double besterWert = std::numeric_limits<double>::max();
  for (const auto& b : bloecke) {
    if (b.kasten.distanceSquaredTo(p) > naechster) continue;
    for (size_t i = b.von; i < b.bis; ++i) {
      const PdfRect& k = zeilen[i].kasten;
      double dx = std::max({0.0, k.left - p.x, p.x - k.right}), dy = std::max({0.0, k.bottom - p.y, p.y - k.top});
      if (zeilen[i].senkrecht) std::swap(dx, dy);
      const double wert = dy * 1000 + dx;
      if (wert >= besterWert) continue;
      besterWert = wert;
      beste = &zeilen[i];
    }
  }
  return beste;
}

int TextKarte::zeichenNahe(const KartenZeile& z, PdfPoint p) const {
  int bestes = z.von;
  double weite = std::numeric_limits<double>::max();
  for (int i = z.von; i < z.bis; ++i) {
    const PdfRect& r = text->charRects[i];
    if (leer(r)) continue;
    const double d =
        z.senkrecht ? std::max({0.0, r.bottom - p.y, p.y - r.top}) : std::max({0.0, r.left - p.x, p.x - r.right});
    if (d >= weite) continue;
    weite = d;
    bestes = i;
  }
  return bestes;
}

int TextKarte::stelleBei(PdfPoint p) const {
  const KartenZeile* z = zeileNahe(p);
  if (!z) return 0;
  int i = zeichenNahe(*z, p);
  const PdfRect& r = text->charRects[i];
  const auto* f = text->getFragmentForTextIndex(i);
  const bool rueckwaerts = f && f->direction == PdfTextDirection::rtl;
  const bool dahinter = z->senkrecht ? p.y < r.center().y : (p.x > r.center().x) != rueckwaerts;
  if (dahinter) ++i;
  // Never between the two halves of one character.
  const auto& t = text->fullText;
  if (i > 0 && i < int(t.size()) && t[i] >= 0xDC00 && t[i] < 0xE000) ++i;
  return i;
}

bool TextKarte::textBei(PdfPoint p, double spiel) const {
  return std::any_of(zeilen.begin(), zeilen.end(),
                     [&](const KartenZeile& z) { return z.kasten.distanceSquaredTo(p) <= spiel * spiel; });
}

std::pair<int, int> TextKarte::wortBei(PdfPoint p) const {
  const KartenZeile* z = zeileNahe(p);
  if (!z) return {0, 0};
  const auto* f = text->getFragmentForTextIndex(zeichenNahe(*z, p));
  return f ? std::pair{f->index, f->end()} : std::pair{z->von, z->bis};
}

std::pair<int, int> TextKarte::zeileBei(PdfPoint p) const {
  const KartenZeile* z = zeileNahe(p);
  return z ? std::pair{z->von, z->bis} : std::pair{0, 0};
}

std::vector<PdfRect> TextKarte::kaesten(int von, int bis) const {
  std::vector<PdfRect> aus;
  for (const auto& z : zeilen) {
    PdfRect teil;
    bool erste = true;
    for (int i = std::max(von, z.von); i < std::min(bis, z.bis); ++i) {
      if (leer(text->charRects[i])) continue;
      teil = erste ? text->charRects[i] : vereint(teil, text->charRects[i]);
      erste = false;
    }
    if (!erste) aus.push_back(teil);
  }
  return aus;
}

}  // namespace ostrel

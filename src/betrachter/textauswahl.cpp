/*
 * Builds a map of lines and blocks from the boxes of a page's letters and answers which place,
 * word or line belongs to a point, and which boxes to a range. The constructor walks through the
 * text once; the queries rest on its result. A point first finds its line in `zeileNahe`, then a
 * letter in `zeichenNahe`, and the other lookups go on from there. Lines stay in the order of the
 * text, and a block is a run of them, given by indices. Ranges exclude their end.
 */
#include "betrachter/textauswahl.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// Empty means neither width nor height; a box that lacks only one of them still counts as a
// letter.
bool leer(const PdfRechteck& r) { return !(r.rechts > r.links) && !(r.oben > r.unten); }

bool umbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

// Lines belong together when they have about the same left edge, right edge or middle and hardly a gap between them.
bool setztFort(const PdfRechteck& block, const PdfRechteck& zeile, const PdfRechteck& vorige) {
  const double hoehe = std::max(vorige.hoehe(), zeile.hoehe()), spiel = 2 * hoehe;
  const double luecke = std::max(vorige.unten - zeile.oben, zeile.unten - vorige.oben);
  if (luecke > 1.5 * hoehe || zeile.rechts < block.links || zeile.links > block.rechts) return false;
  const auto nah = [&](double a, double b) { return std::abs(a - b) <= spiel; };
  return nah(block.links, zeile.links) || nah(block.rechts, zeile.rechts) || nah(block.mitte().x, zeile.mitte().x);
}

// Copied and searched for elsewhere, "Çelik," would miss the name in most places. "Vorname(n)" keeps its bracket.
std::pair<size_t, size_t> ohneSatzzeichen(std::u16string_view text, std::pair<size_t, size_t> wort) {
  constexpr std::u16string_view ZEICHEN = u".,;:!?…\"'„“”‚‘’«»‹›", AUF = u"([{", ZU = u")]}";
  constexpr auto NICHTS = std::u16string_view::npos;
  // Opening marks go first, so in "(Haus)" the closing bracket has lost its partner and goes too,
  // while in "Vorname(n)" both stay. A word of nothing but such marks is returned whole.
  auto [von, bis] = wort;
  while (von < bis && (ZEICHEN.find(text[von]) != NICHTS || AUF.find(text[von]) != NICHTS)) ++von;
  const auto amEnde = [&](char16_t c) {
    const size_t klammer = ZU.find(c);
    return klammer == NICHTS ? ZEICHEN.find(c) != NICHTS : text.substr(von, bis - von).find(AUF[klammer]) == NICHTS;
  };
  while (von < bis && amEnde(text[bis - 1])) --bis;
  return von < bis ? std::pair{von, bis} : wort;
}

}  // namespace

TextKarte::TextKarte(std::shared_ptr<const PdfPageText> t, bool ungelesen)
    : text(std::move(t)), ungelesen(ungelesen), _spaete(spaeteZellen(*text)) {
  const int laenge = int(text->fullText.size());
  for (int i = 0; i < laenge;) {
    if (umbruch(text->fullText[i])) {
      ++i;
      continue;
    }
    KartenZeile z;
    z.von = i;
    const auto* f = text->getFragmentForTextIndex(i);
    // The fragment at the line's first character decides for the whole line whether it stands
    // upright.
    z.senkrecht = f && (f->direction == PdfTextDirection::hinauf || f->direction == PdfTextDirection::vrtl);
    bool erste = true;
    for (; i < laenge && !umbruch(text->fullText[i]); ++i) {
      const PdfRechteck& r = text->charRects[i];
      // Characters without a box, such as blanks may be, stay in the line's range but do not widen
      // its box.
      if (leer(r)) continue;
      // Where a word is hyphenated, the next line follows without a break; on an askew scan it begins beside this one.
      const bool daneben = z.senkrecht ? r.links >= z.kasten.rechts || r.rechts <= z.kasten.links
                                       : r.unten >= z.kasten.oben || r.oben <= z.kasten.unten;
      // Leaves `i` on this letter, which then begins the next line. That needs a letter already
      // taken, so each round moves on by at least one.
      if (!erste && (daneben || text->fullText[i - 1] == TRENNMARKE)) break;
      z.kasten = erste ? r : z.kasten.vereint(r);
      erste = false;
    }
    z.bis = i;
    // A line without one visible box is left out, so every line in the map has a letter to be
    // found.
    if (erste) continue;
    if (bloecke.empty() || !setztFort(bloecke.back().kasten, z.kasten, zeilen.back().kasten)) {
      // Begins as an empty run; its end is set once the line has been added.
      bloecke.push_back({zeilen.size(), zeilen.size(), z.kasten});
    }
    zeilen.push_back(z);
    bloecke.back().bis = zeilen.size();
    bloecke.back().kasten = bloecke.back().kasten.vereint(z.kasten);
  }
}

const KartenZeile* TextKarte::zeileNahe(PdfPunkt p) const {
  // A line at the very place goes before the blocks around it: those may overlap.
  const KartenZeile* beste = nullptr;
  double besterWert = std::numeric_limits<double>::max(), naechsteMitte = besterWert;
  for (const auto& z : zeilen) {
    const double hoehe = z.senkrecht ? z.kasten.breite() : z.kasten.hoehe();
    double weit = abstand(z.kasten.naechster(p), p);
    // First round: only lines within 0.3 of their height from the point. Among equally near ones
    // the letter whose middle is closest across the line wins.
    if (weit > 0.3 * hoehe || weit > besterWert) continue;
    const int hier = zeichenNahe(z, p);
    const PdfRechteck &r = text->charRects[hier], &tinte = text->tinte[hier];
    if (const double luecke = abstand(r.naechster(p), p); luecke > hoehe) weit += luecke;  // another cell stands there
    // The lines of an askew scan overlap: there the letters themselves tell.
    const PdfPunkt m = (leer(tinte) ? r : tinte).mitte();
    const double mitte = std::abs(z.senkrecht ? m.x - p.x : m.y - p.y);
    if (weit > besterWert || (weit == besterWert && mitte >= naechsteMitte)) continue;
    besterWert = weit;
    naechsteMitte = mitte;
    beste = &z;
  }
  if (beste) return beste;
  double naechster = std::numeric_limits<double>::max();
  // Second round, for points away from the lines: the distance to the nearest block, 0 inside one.
  for (const auto& b : bloecke) naechster = std::min(naechster, abstand(b.kasten.naechster(p), p));
  // Then the line decides, first along the lines' own direction. Close to one, a block that lies around both is none.
  for (const auto& b : bloecke) {
    const bool hier = abstand(b.kasten.naechster(p), p) <= naechster;
    for (size_t i = b.von; i < b.bis; ++i) {
      const PdfRechteck& k = zeilen[i].kasten;
      double dx = std::max({0.0, k.links - p.x, p.x - k.rechts}), dy = std::max({0.0, k.unten - p.y, p.y - k.oben});
      if (zeilen[i].senkrecht) std::swap(dx, dy);
      // Lines of other blocks join in only if the point lies within some block, level with the
      // line and at most a line's height beside it.
      if (!hier && (naechster > 0 || dy > 0 || dx > (zeilen[i].senkrecht ? k.breite() : k.hoehe()))) continue;
      const double wert = dy * 1000 + dx;
      if (wert >= besterWert) continue;
      besterWert = wert;
      beste = &zeilen[i];
    }
  }
  return beste;
}

// Measures along the line only, so a point far above or below still finds its letter. Of equally
// near letters the first is taken.
int TextKarte::zeichenNahe(const KartenZeile& z, PdfPunkt p) const {
  int bestes = z.von;
  double weite = std::numeric_limits<double>::max();
  for (int i = z.von; i < z.bis; ++i) {
    const PdfRechteck& r = text->charRects[i];
    if (leer(r)) continue;
    const double d =
        z.senkrecht ? std::max({0.0, r.unten - p.y, p.y - r.oben}) : std::max({0.0, r.links - p.x, p.x - r.rechts});
    if (d >= weite) continue;
    weite = d;
    bestes = i;
  }
  return bestes;
}

int TextKarte::stelleBei(PdfPunkt p) const {
  const KartenZeile* z = zeileNahe(p);
  if (!z) return 0;
  int i = zeichenNahe(*z, p);
  const PdfRechteck& r = text->charRects[i];
  const auto* f = text->getFragmentForTextIndex(i);
  const PdfTextDirection richtung = f ? f->direction : PdfTextDirection::unknown;
  // Past the middle in reading direction means behind the letter. For text from right to left that
  // is the left half, for upward text the upper one.
  const bool dahinter = z->senkrecht ? (p.y < r.mitte().y) != (richtung == PdfTextDirection::hinauf)
                                     : (p.x > r.mitte().x) != (richtung == PdfTextDirection::rtl);
  if (dahinter) ++i;
  while (dahinter && i < z->bis && !leer(r) && text->charRects[i] == r) ++i;  // joined letters go together
  // Never between the two halves of one character.
  const auto& t = text->fullText;
  if (i > 0 && i < int(t.size()) && t[i] >= 0xDC00 && t[i] < 0xE000) ++i;
  return i;
}

bool TextKarte::textBei(PdfPunkt p, double spiel) const {
  return std::any_of(zeilen.begin(), zeilen.end(),
                     [&](const KartenZeile& z) { return abstand(z.kasten.naechster(p), p) <= spiel; });
}

std::pair<int, int> TextKarte::wortBei(PdfPunkt p) const {
  const KartenZeile* z = zeileNahe(p);
  if (!z) return {0, 0};
  const auto* f = text->getFragmentForTextIndex(zeichenNahe(*z, p));
  // Without a fragment there are no word bounds, so the whole line is taken.
  if (!f) return {z->von, z->bis};
  const auto [von, bis] = ohneSatzzeichen(text->fullText, {size_t(f->index), size_t(f->end())});
  return {int(von), int(bis)};
}

std::pair<int, int> TextKarte::zeileBei(PdfPunkt p) const {
  const KartenZeile* z = zeileNahe(p);
  return z ? std::pair{z->von, z->bis} : std::pair{0, 0};
}

std::vector<PdfRechteck> TextKarte::kaesten(int von, int bis) const {
  std::vector<PdfRechteck> aus;
  // Gives one box for each line touched, spanning the letters chosen in it; a line of which only
  // characters without a box are chosen gives none.
  const auto dazu = [&](int ab, int ende) {
    for (const auto& z : zeilen) {
      PdfRechteck teil;
      bool erste = true;
      for (int i = std::max(ab, z.von); i < std::min(ende, z.bis); ++i) {
        if (leer(text->charRects[i])) continue;
        teil = erste ? text->charRects[i] : teil.vereint(text->charRects[i]);
        erste = false;
      }
      if (!erste) aus.push_back(teil);
    }
  };
  dazu(von, bis);
  // Cells that `mitgewaehlt` adds to the range lie elsewhere in the text, so their boxes are
  // gathered separately.
  for (const SpaeteZelle& z : mitgewaehlt(*text, _spaete, size_t(von), size_t(bis))) dazu(int(z.von), int(z.bis));
  return aus;
}

std::optional<std::pair<int, int>> TextKarte::reiheBei(int stelle) const {
  // A place behind the last character counts as that character. In an empty text the index wraps
  // to a huge number, which no cell contains.
  const size_t ort = size_t(std::min(stelle, int(text->fullText.size()) - 1));
  const auto z = std::ranges::find_if(_spaete, [&](const SpaeteZelle& s) { return s.von <= ort && ort < s.bis; });
  if (z == _spaete.end()) return std::nullopt;
  std::pair<int, int> aus{int(z->reiheVon), int(z->reiheBis)};
  // Such a cell in the middle of its row has parted it.
  const auto reihe = std::ranges::find_if(zeilen, [&](const KartenZeile& k) { return k.bis > aus.first; });
  const auto daneben = [&](const KartenZeile& k) {
    const double hoehe = reihe->kasten.hoehe();
    // Same row when the lower edges differ by less than a quarter of the height and the heights by
    // less than half: for 12 points, less than 3 and 6.
    return std::abs(k.kasten.unten - reihe->kasten.unten) < hoehe / 4 && std::abs(k.kasten.hoehe() - hoehe) < hoehe / 2;
  };
  for (auto k = reihe; k != zeilen.begin() && daneben(*std::prev(k)); --k) aus.first = std::prev(k)->von;
  for (auto k = reihe; k != zeilen.end() && daneben(*k); ++k) aus.second = std::max(aus.second, k->bis + 1);
  return aus;
}

}  // namespace ostrel

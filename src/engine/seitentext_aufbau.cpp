// Reading order out of raw text: lines split where their direction turns, words and blanks as fragments, boxes evened
// out to the height (in vertical lines: the width) of their line.
#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "engine/zeilenmasse.h"
#include "grund/leserichtung.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// Turns the raw characters of a page into text in reading order, with one fragment for each word,
// blank or break. Columns of single characters are first joined into lines; then each line is cut
// into sections that run one way, and each section into words and runs of blanks. Everything is
// appended to one target whose text, boxes and ink boxes grow in step, and closing a fragment
// evens them out. Where the turn of each line is known it decides the direction, otherwise the
// centres of the boxes do.
constexpr uint8_t HINAB = 3;  // as PdfPageRawText::drehung counts

// Covers the break itself: `von` is where the line's text ends, `bis` where the next line begins.
struct Umbruch {
  int von, bis;
};

// For "ab\r\ncd" from 0 this gives {2, 4}, so the \r belongs to the break and not to the line. The
// test n > ab keeps it from looking at characters before `ab`. A \r without \n is no break here.
std::optional<Umbruch> naechsterUmbruch(std::u16string_view text, int ab) {
  const size_t i = text.find(u'\n', ab);
  if (i == std::u16string_view::npos) return std::nullopt;
  const int n = int(i);
  return Umbruch{n > ab && text[n - 1] == u'\r' ? n - 1 : n, n + 1};
}

// Vertical text comes with a break after each character: a column of single characters, each right below the one
// before, becomes one line. Digits and crosses below one another are the cells of a table, and so is what stands
// further apart.
PdfPageRawText spaltenVerbunden(const PdfPageRawText& roh) {
  // Only what is counted per character is carried over; `zellen` and `erkannt` stay behind and are
  // taken from the raw text by seitentextAufbauen.
  PdfPageRawText aus;
  const auto anhaengen = [&](int von, int bis, bool hinab) {
    aus.fullText.append(roh.fullText, von, bis - von);
    aus.charRects.insert(aus.charRects.end(), roh.charRects.begin() + von, roh.charRects.begin() + bis);
    if (!roh.angaben.empty())
      aus.angaben.insert(aus.angaben.end(), roh.angaben.begin() + von, roh.angaben.begin() + bis);
    if (roh.drehung.empty()) return;
    aus.drehung.insert(aus.drehung.end(), roh.drehung.begin() + von, roh.drehung.begin() + bis);
    // A joined column runs down whatever turn was told for its single characters, so the part just
    // appended is overwritten.
    if (hinab) std::fill(aus.drehung.end() - (bis - von), aus.drehung.end(), HINAB);
  };
  constexpr double WEIT = 2.6;  // letters, from middle to middle
  const auto zelle = [](char16_t c) { return (c >= u'0' && c <= u'9') || c == u'x' || c == u'X' || c == u'-'; };
  bool hinab = false;
  int zuletzt = 0;
  auto umbruch = naechsterUmbruch(roh.fullText, 0);
  while (umbruch) {
    const auto danach = naechsterUmbruch(roh.fullText, umbruch->bis);
    // Both this line and the next must be exactly one UTF-16 unit long, and the next must end in a
    // break as well.
    const bool einzeln = danach && umbruch->von - zuletzt == 1 && danach->von - umbruch->bis == 1;
    bool darunter = false;
    if (einzeln) {
      const PdfRechteck &oben = roh.charRects[zuletzt], &unten = roh.charRects[umbruch->bis];
      const double mitte = unten.mitte().x;
      // y grows upwards, so the lower character has the smaller `oben`. Its centre must lie within
      // the width of the upper one. With letters 10 high the middles may be up to 26 apart.
      darunter = oben.links < mitte && mitte < oben.rechts && unten.oben < oben.oben &&
                 oben.mitte().y - unten.mitte().y < WEIT * std::max(oben.hoehe(), unten.hoehe()) &&
                 !(zelle(roh.fullText[zuletzt]) && zelle(roh.fullText[umbruch->bis]));
    }
    // Leaving out the break is what joins the two. The last character of a column has nothing
    // below it and keeps its break, but `hinab` from the round before still marks it as running
    // down.
    anhaengen(zuletzt, darunter ? umbruch->von : umbruch->bis, darunter || hinab);
    hinab = darunter;
    zuletzt = umbruch->bis;
    umbruch = danach;
  }
  anhaengen(zuletzt, int(roh.fullText.size()), hinab);
  return aus;
}

// Wider than the ASCII blanks: no-break spaces, the ideographic space and U+FEFF count too, and so
// does a lone \r left inside a line.
bool leerraum(char16_t c) {
  return (c >= 0x09 && c <= 0x0D) || c == 0x20 || c == 0xA0 || c == 0x1680 || (c >= 0x2000 && c <= 0x200A) ||
         c == 0x2028 || c == 0x2029 || c == 0x202F || c == 0x205F || c == 0x3000 || c == 0xFEFF;
}

// Upward steps give vrtl as well, and so does a vector without length. `hinauf` therefore comes
// only from a known turn.
PdfTextDirection richtungVon(PdfPunkt v) {
  if (std::abs(v.x) > std::abs(v.y)) return v.x > 0 ? PdfTextDirection::ltr : PdfTextDirection::rtl;
  return PdfTextDirection::vrtl;
}

// Hebrew and Arabic words run against their line, however that lies on the page.
PdfTextDirection gegenlaeufig(PdfTextDirection richtung) {
  using enum PdfTextDirection;
  // The table is indexed by the enumerator's number and must follow the order of the enum;
  // `unknown` has no place in it and is answered first.
  return richtung == unknown ? unknown : std::array{rtl, ltr, hinauf, vrtl}[size_t(richtung)];
}

// In radians; NaN for a vector without length, which then never counts as a turn.
double winkel(PdfPunkt u, PdfPunkt v) {
  if (u == v) return 0;
  // Rounding can push the cosine of nearly parallel vectors just past 1, where acos would give
  // NaN; the clamp prevents that.
  return std::acos(std::clamp((u.x * v.x + u.y * v.y) / (std::hypot(u.x, u.y) * std::hypot(v.x, v.y)), -1.0, 1.0));
}

// Keeps references only, so the raw text and the target must outlive it. `alles` is run once on an
// empty target.
class Aufbau {
 public:
  Aufbau(const PdfPageRawText& roh, PdfPageText& ziel)
      : _text(roh.fullText), _kaesten(roh.charRects), _drehung(roh.drehung), _angaben(roh.angaben), _ziel(ziel) {}

  void alles() {
    int a = 0;
    const int ende = int(_text.size());
    for (auto u = naechsterUmbruch(_text, 0); u; u = naechsterUmbruch(_text, a)) {
      // An empty range passes this test too, so the second break of "ab\n\ncd" becomes an empty
      // line.
      if (std::all_of(_text.begin() + a, _text.begin() + u->von, leerraum))
        leerzeile();
      else
        zeile(a, u->von, u->bis);
      a = u->bis;
    }
    if (a < ende) zeile(a, ende, std::nullopt);
  }

 private:
  struct Abschnitt {
    PdfTextDirection richtung;
    int von, bis;
  };

  void zeile(int von, int bis, std::optional<int> umbruchBis) {
    auto abschnitte = _drehung.empty() ? abschnitteVon(von, bis) : getrennte(von, bis);
    // A line in one piece takes its direction from its first to its last centre, which also leaves
    // a single character `unknown`.
    if (abschnitte.size() < 2) abschnitte = {{zeilenrichtung(von, bis), von, bis}};
    for (const Abschnitt& a : abschnitte) {
      const PdfRechteck kasten = zeilenkasten(a);
      woerter(a, kasten);
      // Only the section that reaches the line's end gets the break; the others follow one another
      // directly.
      if (a.bis == bis && umbruchBis) umbruch(a, kasten);
    }
  }

  // Blanks that PDFium puts into gaps lie anywhere near the line.
  PdfRechteck zeilenkasten(const Abschnitt& a) const {
    std::vector<PdfRechteck> sichtbare;
    for (int i = a.von; i < a.bis; ++i)
      if (_kaesten[i].breite() > 0 || _kaesten[i].hoehe() > 0) sichtbare.push_back(_kaesten[i]);
    return sichtbare.empty() ? boundingRect(std::span(_kaesten).subspan(a.von, a.bis - a.von))
                             : boundingRect(sichtbare);
  }

  void leerzeile() {
    // Empty lines before the first text are dropped, as there is no box yet to put the break at.
    if (_ziel.charRects.empty()) return;
    PdfRechteck kante = _ziel.charRects.back();
    kante.rechts = kante.links;
    _ziel.charRects.push_back(kante);
    _ziel.fullText += u'\n';
    stueck(PdfTextDirection::unknown, 1);
  }

  PdfTextDirection zeilenrichtung(int von, int bis) const {
    using enum PdfTextDirection;
    // Quarter turns to the left: 0 runs right, 1 up, 2 left, 3 down, which is why HINAB is 3. The
    // first character speaks for the whole range.
    if (!_drehung.empty()) return std::array{ltr, hinauf, rtl, vrtl}[_drehung[von] % 4];
    if (bis - von < 2) return PdfTextDirection::unknown;
    return richtungVon(_kaesten[bis - 1].mitte() - _kaesten[von].mitte());
  }

  // From the centre of this character to that of the next one; `sonst` when that has no box.
  PdfPunkt schritt(int i, PdfPunkt sonst) const {
    // Handing back the running sum makes the angle 0, so a character without a box never splits a
    // line.
    if (i + 1 >= int(_kaesten.size()) || _kaesten[i + 1].leer()) return sonst;
    return _kaesten[i + 1].mitte() - _kaesten[i].mitte();
  }

  // Behind a divided word the next line goes on without a break.
  std::vector<Abschnitt> getrennte(int von, int bis) const {
    std::vector<Abschnitt> aus;
    for (int i = von; i < bis;) {
      const int ende = int(std::find(_text.begin() + i, _text.begin() + bis, TRENNMARKE) - _text.begin());
      const int danach = std::min(ende + 1, bis);
      aus.push_back({zeilenrichtung(i, danach), i, danach});
      i = danach;
    }
    return aus;
  }

  // Splits a line where it turns by more than about a right angle.
  std::vector<Abschnitt> abschnitteVon(int von, int bis) const {
    std::vector<Abschnitt> aus;
    PdfPunkt summe = schritt(von, {1, 0});
    int a = von;
    for (int i = von + 1; i < bis - 1;) {
      const PdfPunkt v = schritt(i, summe);
      // 1.5 radians are about 86 degrees. With centres at x = 0, 10, 20 and then 0, 10 one line
      // lower, the step (-20, -12) against the sum (20, 0) gives about 2.6, so the sections are
      // the first three and the last two characters.
      if (winkel(summe, v) > 1.5) {
        aus.push_back({richtungVon(summe), a, i + 1});
        a = i + 1;
        if (i + 2 == bis) break;
        // The new sum starts with the step behind the turn, which is why `i` moves on by two: that
        // step is already counted.
        summe = schritt(i + 1, v);
        i += 2;
      } else {
        summe = {summe.x + v.x, summe.y + v.y};
        ++i;
      }
    }
    if (a < bis) aus.push_back({richtungVon(summe), a, bis});
    return aus;
  }

  void woerter(const Abschnitt& a, const PdfRechteck& zeile) {
    for (int i = a.von; i < a.bis;) {
      const bool leer = leerraum(_text[i]);
      int j = i + 1;
      while (j < a.bis && leerraum(_text[j]) == leer) ++j;
      leer ? leerzeichen(i, j, a.richtung, zeile) : wort(i, j, a.richtung, zeile);
      i = j;
    }
  }

  void wort(int von, int bis, PdfTextDirection richtung, const PdfRechteck& zeile) {
    // Without known turns the direction was measured from the boxes, so `rtl` already fits such
    // letters and only `ltr` is reversed. With known turns it is that of the line, and any
    // direction is reversed.
    if ((richtung == PdfTextDirection::ltr || !_drehung.empty()) &&
        std::any_of(_text.begin() + von, _text.begin() + bis, buchstabeVonRechts))
      richtung = gegenlaeufig(richtung);
    for (int i = von; i < bis; ++i) {
      PdfRechteck r = _kaesten[i];
      if (richtung == PdfTextDirection::vrtl || richtung == PdfTextDirection::hinauf)
        r.links = zeile.links, r.rechts = zeile.rechts;
      else
        r.oben = zeile.oben, r.unten = zeile.unten;
      _ziel.charRects.push_back(r);
      // The evened box is for `charRects`; the unchanged one is kept here at the same index.
      _ziel.tinte.push_back(_kaesten[i]);
      if (!_angaben.empty()) _ziel.angaben.push_back(_angaben[i]);
    }
    _ziel.fullText.append(_text, von, bis - von);
    stueck(richtung, bis - von);
  }

  // One blank for the whole run; none at the very start and the very end of the text.
  void leerzeichen(int von, int bis, PdfTextDirection richtung, const PdfRechteck& zeile) {
    // Past this line a character stands on either side of the run, so both neighbours can be read.
    if (von == 0 || bis >= int(_kaesten.size())) return;
    const PdfRechteck &vor = _kaesten[von - 1], &nach = _kaesten[bis];
    const bool sichtbar = std::any_of(_kaesten.begin() + von, _kaesten.begin() + bis,
                                      [](const PdfRechteck& r) { return r.breite() > 0 || r.hoehe() > 0; });
    const double hoechstens = sichtbar ? 1.5 : 0.25;  // of the line's height
    PdfRechteck r = zeile;
    // Between two words that run against the line, the next one lies behind the one before, and
    // the blank must run their way.
    if (!_drehung.empty() && rueckwaerts(vor, nach, richtung)) richtung = gegenlaeufig(richtung);
    if (richtung == PdfTextDirection::rtl) {
      r.rechts = std::max(vor.links, nach.rechts);
      r.links = std::max(nach.rechts, r.rechts - zeile.hoehe() * hoechstens);
    } else if (richtung == PdfTextDirection::vrtl) {
      r.oben = vor.unten;
      r.unten = std::max(std::min(vor.unten, nach.oben), vor.unten - zeile.breite() * hoechstens);
    } else if (richtung == PdfTextDirection::hinauf) {
      r.unten = vor.oben;
      r.oben = std::min(std::max(vor.oben, nach.unten), vor.oben + zeile.breite() * hoechstens);
    } else {
      r.links = vor.rechts;
      r.rechts = std::min(std::max(vor.rechts, nach.links), vor.rechts + zeile.hoehe() * hoechstens);
    }
    _ziel.charRects.push_back(r);
    const auto rand = std::find_if(_kaesten.begin() + von, _kaesten.begin() + bis, istZellenrand);
    // A box that istZellenrand picks out is kept as it is; otherwise the ink is the blank's own
    // box, or an empty one if nothing in the run had any extent.
    _ziel.tinte.push_back(rand != _kaesten.begin() + bis ? *rand : sichtbar ? r : PdfRechteck{});
    if (!_angaben.empty()) _ziel.angaben.push_back(_angaben[von]);
    _ziel.fullText += u' ';
    stueck(richtung, 1);
  }

  static bool rueckwaerts(const PdfRechteck& vor, const PdfRechteck& nach, PdfTextDirection richtung) {
    const PdfPunkt p = nach.mitte();
    switch (richtung) {
      case PdfTextDirection::rtl:
        return p.x > vor.rechts;
      case PdfTextDirection::vrtl:
        return p.y > vor.oben;
      case PdfTextDirection::hinauf:
        return p.y < vor.unten;
      default:
        return p.x < vor.links;
    }
  }

  // A box without width on the edge where the line ends.
  void umbruch(const Abschnitt& a, const PdfRechteck& zeile) {
    PdfRechteck kante = zeile;
    if (a.richtung == PdfTextDirection::rtl)
      kante.rechts = zeile.links;
    else if (a.richtung == PdfTextDirection::vrtl)
      kante.oben = zeile.unten;
    else if (a.richtung == PdfTextDirection::hinauf)
      kante.unten = zeile.oben;
    else
      kante.links = zeile.rechts;
    _ziel.charRects.push_back(kante);
    _ziel.fullText += u'\n';
    stueck(a.richtung, 1);
  }

  // Call it after the text and `charRects` have been appended: it takes the last `laenge`
  // characters as the fragment. Breaks bring no ink and no `angaben`, so both are filled up here,
  // and all lists stay as long as the text.
  void stueck(PdfTextDirection richtung, int laenge) {
    const int von = int(_ziel.fullText.size()) - laenge;
    _ziel.tinte.resize(_ziel.charRects.size(), _ziel.charRects.back());
    if (!_angaben.empty()) _ziel.angaben.resize(_ziel.charRects.size());
    _ziel.fragments.push_back({von, laenge, boundingRect(std::span(_ziel.charRects).subspan(von, laenge)), richtung});
  }

  const std::u16string& _text;
  const std::vector<PdfRechteck>& _kaesten;
  const std::vector<uint8_t>& _drehung;
  const std::vector<Zeichenangabe>& _angaben;
  PdfPageText& _ziel;
};

}  // namespace

std::shared_ptr<const PdfPageText> seitentextAufbauen(const PdfPageRawText& roh, int pageNumber) {
  auto ziel = std::make_shared<PdfPageText>();
  ziel->pageNumber = pageNumber;
  ziel->erkannt = roh.erkannt;
  ziel->zellen = roh.zellen;
  // Must stay a named local, since Aufbau refers to it until `alles` returns.
  const PdfPageRawText verbunden = spaltenVerbunden(roh);
  Aufbau(verbunden, *ziel).alles();
  return ziel;
}

}  // namespace ostrel

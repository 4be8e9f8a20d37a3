// What PDFium puts in a wrong order: lines that run up or down the screen, and text that reads from right to left.
#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/seitentext.h"
#include "engine/von_rechts.h"

namespace ostrel {
namespace {

// Repairs the order of lines and letters in raw text, in place. Both tasks first cut the text into
// lines at runs of breaks. One measures the lines, marks those that stand on the wrong side of
// their predecessor and turns each such run round; the other sorts the letters of lines with
// right-to-left script by their place, sets blanks anew from the gaps and has the result read in
// its proper order. Text and boxes are always changed together, so that each box stays with its
// character.
struct Zeile {
  int von = 0, bis = 0;  // without its break
  // `richtung` is a unit step along one axis; it stays zero for a line with fewer than two visible
  // boxes, which is then never moved.
  PdfPunkt mitte{}, anfang{}, richtung{};
  double hoehe = 0;
  bool umgekehrt = false;  // stands above the one before it, although both begin side by side
};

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
      // A run is one unmarked line with all marked ones behind it. Of A, B, C, D with B and C
      // marked, the first three are turned round: C, B, A, D.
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
      // Breaks keep their places: the one behind the i-th old line now follows the i-th new one,
      // so none is lost or doubled.
      dazu(zeilen[i].bis, i + 1 < zeilen.size() ? zeilen[i + 1].von : int(_text.size()));  // the break
    }
    _text = std::move(text);
    _kaesten = std::move(kaesten);
  }

  // `orte`: where each character stands along its line.
  void vonRechtsOrdnen(const std::vector<double>& orte) {
    // `orte` counts by the positions the text has now. Working from the back, a line that grows or
    // shrinks moves only what has been dealt with already.
    const std::vector<Zeile> zeilen = alle();
    for (auto z = zeilen.rbegin(); z != zeilen.rend(); ++z)  // from the last one: their lengths change
      if (std::any_of(_text.begin() + z->von, _text.begin() + z->bis, buchstabeVonRechts)) zeileOrdnen(*z, orte);
  }

 private:
  static bool umbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

  // Several breaks in a row count as one gap. The first line always starts at 0, even if it is
  // empty because the text begins with a break.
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
    // Letters read from the right go against their line; turning the vector round makes such lines
    // comparable with the others.
    if (vonRechts(z)) z.richtung = -z.richtung;
    z.mitte = {(erster->mitte().x + letzter->mitte().x) / 2, (erster->mitte().y + letzter->mitte().y) / 2};
    z.anfang = erster->mitte();
    // The extent across the line: for lines that run up or down that is the width of the box.
    z.hoehe = z.richtung.x != 0 ? erster->hoehe() : erster->breite();
  }

  // PDFium takes lines that run up or down the screen and begin side by side for one, and tells them from left to
  // right.
  static bool gehtRueckwaerts(const Zeile& a, const Zeile& b, bool gedreht) {
    const PdfPunkt d = a.richtung;
    // On an unturned page only vertical lines qualify, on a turned one only horizontal ones, as
    // those are the ones that run up or down the screen.
    if ((d.x == 0 && d.y == 0) || d.x != b.richtung.x || d.y != b.richtung.y || (d.x != 0) != gedreht) return false;
    const double laengs = (b.anfang.x - a.anfang.x) * d.x + (b.anfang.y - a.anfang.y) * d.y;
    const double hinab = (b.mitte.x - a.mitte.x) * d.y - (b.mitte.y - a.mitte.y) * d.x;
    return std::fabs(laengs) < a.hoehe && hinab < -0.5 * a.hoehe;
  }

  bool vonRechts(const Zeile& z) const {
    const auto anfang = _text.begin() + z.von, ende = _text.begin() + z.bis;
    return std::count_if(anfang, ende, buchstabeVonRechts) > std::count_if(anfang, ende, buchstabeVonLinks);
  }

  // PDFium's blanks have no place: gaps tell where they belong.
  void zeileOrdnen(const Zeile& z, const std::vector<double>& orte) {
    constexpr double LUECKE = 0.33;  // of the height of the largest letter; boxes end at the ink
    const auto breite = [&](size_t i) { return std::max(_kaesten[i].breite(), 0.0); };
    std::vector<size_t> letter;
    for (auto i = size_t(z.von); i < size_t(z.bis); ++i)
      if (_text[i] != u' ') letter.push_back(i);
    // Stable, so that characters at the same place, such as the parts of a ligature, keep their
    // order.
    std::ranges::stable_sort(letter, {}, [&](size_t i) { return orte[i]; });
    double hoehe = 0;
    // The cap keeps one monstrous box from raising the threshold so far that no gap would count.
    for (const size_t i : letter) hoehe = std::max(hoehe, std::min(_kaesten[i].hoehe(), 1e4));
    std::u16string sichtbar;
    std::vector<PdfRechteck> kaesten;
    for (size_t k = 0; k < letter.size(); ++k) {
      const size_t i = letter[k], davor = letter[k > 0 ? k - 1 : 0];
      // `orte` are taken as middles, so half of each width comes off. At 20 and 30 with widths 6
      // and 4 the gap is 5, more than 3.3 at a height of 10, and a blank is set. The first letter
      // is compared with itself and gets none.
      if (orte[i] - orte[davor] - (breite(i) + breite(davor)) / 2 > LUECKE * hoehe) {
        sichtbar += u' ';
        kaesten.emplace_back();
      }
      sichtbar += _text[i];
      kaesten.push_back(_kaesten[i]);
    }
    const GeleseneZeile gelesen = zeileLesen(sichtbar, gemaltVonRechts(sichtbar));
    std::vector<PdfRechteck> neue;
    // `folge` tells for each character read which one of `sichtbar` it was, so the boxes follow
    // the letters.
    for (const size_t i : gelesen.folge) neue.push_back(kaesten[i]);
    std::u16string text = gelesen.text;
    for (size_t i = 1; i < text.size(); ++i)
      if (neue[i] == neue[i - 1] && verkehrteLigatur(text[i - 1], text[i])) std::swap(text[i - 1], text[i]);
    _text.replace(size_t(z.von), size_t(z.bis - z.von), text);
    _kaesten.erase(_kaesten.begin() + z.von, _kaesten.begin() + z.bis);
    _kaesten.insert(_kaesten.begin() + z.von, neue.begin(), neue.end());
  }

  std::u16string& _text;
  std::vector<PdfRechteck>& _kaesten;
};

}  // namespace

// Only the text and the boxes are reordered. Anything else kept per character in `roh` has to be
// filled in afterwards.
void inLesefolge(PdfPageRawText& roh, bool gedreht) { Lesefolge(roh).zeilenOrdnen(gedreht); }

// `orte` needs an entry for each character of `roh` as it is at this call; values gathered before
// a reordering would belong to other letters.
void vonRechtsOrdnen(PdfPageRawText& roh, const std::vector<double>& orte) { Lesefolge(roh).vonRechtsOrdnen(orte); }

}  // namespace ostrel

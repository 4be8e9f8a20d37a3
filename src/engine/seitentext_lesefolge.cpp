// What PDFium puts in a wrong order: lines that run up or down the screen, and text that reads from right to left.
#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/seitentext.h"
#include "engine/von_rechts.h"

namespace ostrel {
namespace {

struct Zeile {
  int von = 0, bis = 0;  // without its break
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

  // `orte`: where each character stands along its line.
  void vonRechtsOrdnen(std::vector<double> orte) {
    _orte = std::move(orte);
    for (const auto& [von, bis] : verkehrteLaeufe(_text, _orte)) umkehren(int(von), int(bis));
    for (const Zeile& z : alle())
      if (vonRechts(z)) woerterOrdnen(z);
    for (size_t i = 1; i < _text.size(); ++i)
      if (std::fabs(_orte[i] - _orte[i - 1]) < 0.01 && verkehrteLigatur(_text[i - 1], _text[i]))
        std::swap(_text[i - 1], _text[i]);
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
    if (vonRechts(z)) z.richtung = -z.richtung;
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

  bool vonRechts(const Zeile& z) const {
    const auto anfang = _text.begin() + z.von, ende = _text.begin() + z.bis;
    return std::count_if(anfang, ende, buchstabeVonRechts) > std::count_if(anfang, ende, buchstabeVonLinks);
  }

  void umkehren(int von, int bis) {
    std::reverse(_text.begin() + von, _text.begin() + bis);
    std::reverse(_kaesten.begin() + von, _kaesten.begin() + bis);
    std::reverse(_orte.begin() + von, _orte.begin() + bis);
  }

  Leseteil teil(int von, int bis) const {
    const auto anfang = _text.begin() + von, ende = _text.begin() + bis;
    const auto [kleinster, groesster] = std::minmax_element(_orte.begin() + von, _orte.begin() + bis);
    return {(*kleinster + *groesster) / 2, std::any_of(anfang, ende, buchstabeVonRechts),
            std::any_of(anfang, ende, buchstabeVonLinks)};
  }

  using Stuecke = std::vector<std::pair<int, int>>;

  // Parts between which `grenze` sees none.
  template <class F>
  Stuecke geteilt(int von, int bis, F&& grenze) const {
    Stuecke aus;
    for (int i = von; i < bis; ++i) {
      if (_text[size_t(i)] == u' ') continue;
      if (i == von || aus.empty() || aus.back().second != i || grenze(_text[size_t(i) - 1], _text[size_t(i)]))
        aus.emplace_back(i, i);
      aus.back().second = i + 1;
    }
    return aus;
  }

  void woerterOrdnen(const Zeile& z) {
    const Stuecke woerter = geteilt(z.von, z.bis, [](char16_t, char16_t) { return false; });
    for (const auto& [von, bis] : woerter)
      if (teil(von, bis).vonRechts)
        umstellen(
            geteilt(von, bis, [](char16_t a, char16_t b) { return buchstabeVonRechts(a) != buchstabeVonRechts(b); }));
    umstellen(woerter);
  }

  // Into the order in which they are read; the white space between them stays.
  void umstellen(const Stuecke& stuecke) {
    std::vector<Leseteil> teile;
    for (const auto& [von, bis] : stuecke) teile.push_back(teil(von, bis));
    const std::vector<size_t> folge = vonRechtsGelesen(teile);
    if (std::ranges::is_sorted(folge)) return;
    const int anfang = stuecke.front().first, ende = stuecke.back().second;
    const std::u16string text(_text, size_t(anfang), size_t(ende - anfang));
    const std::vector<PdfRechteck> kaesten(_kaesten.begin() + anfang, _kaesten.begin() + ende);
    const std::vector<double> orte(_orte.begin() + anfang, _orte.begin() + ende);
    auto ziel = size_t(anfang);
    const auto dazu = [&](int von, int bis, bool leer) {
      for (auto k = size_t(von - anfang); k < size_t(bis - anfang); ++k, ++ziel) {
        _text[ziel] = text[k];
        _kaesten[ziel] = leer ? PdfRechteck{} : kaesten[k];
        _orte[ziel] = orte[k];
      }
    };
    for (size_t i = 0; i < folge.size(); ++i) {
      dazu(stuecke[folge[i]].first, stuecke[folge[i]].second, false);
      if (i + 1 < folge.size()) dazu(stuecke[i].second, stuecke[i + 1].first, true);
    }
  }

  std::u16string& _text;
  std::vector<PdfRechteck>& _kaesten;
  std::vector<double> _orte{};
};

}  // namespace

void inLesefolge(PdfPageRawText& roh, bool gedreht) { Lesefolge(roh).zeilenOrdnen(gedreht); }

void vonRechtsOrdnen(PdfPageRawText& roh, std::vector<double> orte) { Lesefolge(roh).vonRechtsOrdnen(std::move(orte)); }

}  // namespace ostrel

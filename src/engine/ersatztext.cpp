#include "engine/ersatztext.h"

#include <algorithm>
#include <cmath>

#include "grund/akzente.h"
#include "grund/leserichtung.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

bool gleicheZeile(const Buchstabe& a, const Buchstabe& b) {
  return skalar(a.richtung, b.richtung) > 0.99 &&
         std::fabs(skalar(b.ursprung - a.ursprung, nachLinks(a.richtung))) < 0.5 * std::max(a.groesse, b.groesse);
}

// Files write them as they stand from the left, too.
void vonRechtsNehmen(std::vector<Buchstabe>& glyphen) {
  for (auto von = glyphen.begin(); von != glyphen.end();) {
    const auto bis = std::find_if(von + 1, glyphen.end(), [&](const Buchstabe& g) { return !gleicheZeile(*von, g); });
    const PdfPunkt richtung = von->richtung;
    std::stable_sort(von, bis, [&](const Buchstabe& a, const Buchstabe& b) {
      return skalar(a.ursprung, richtung) > skalar(b.ursprung, richtung);
    });
    von = bis;
  }
}

class Verteilung {
 public:
  Verteilung(std::u16string_view gesagt, std::vector<Buchstabe> glyphen) : _glyphen(std::move(glyphen)) {
    bool leer = false;
    for (const char16_t c : gesagt) {
      if (c != u' ') {
        _text += c;
        _leerDavor.push_back(leer);
      }
      leer = c == u' ';
    }
  }

  std::vector<Buchstabe> alles() {
    size_t i = 0, k = 0;
    for (const auto& [stelle, glyphe] : gewisse()) {
      const size_t danach = stelle + _glyphen[glyphe].text.size();
      ungewiss(i, stelle, k, glyphe);
      dazu(_glyphen[glyphe], stelle);
      i = danach;
      k = glyphe + 1;
    }
    ungewiss(i, _text.size(), k, _glyphen.size());
    return std::move(_aus);
  }

 private:
  // Glyphs whose font says what the mark says, as many as possible in its order: pairs of place in the text and glyph.
  std::vector<std::pair<size_t, size_t>> gewisse() const {
    constexpr size_t HOECHSTENS = 4'000'000;
    const size_t n = _text.size(), m = _glyphen.size(), breit = m + 1;
    std::vector<std::pair<size_t, size_t>> aus;
    if (n + 1 > HOECHSTENS / breit) return aus;
    std::vector<uint16_t> beste((n + 1) * breit);  // letters that are told from here on
    const auto mitDiesem = [&](size_t i, size_t k) {
      const std::u16string& t = _glyphen[k].text;
      return !t.empty() && _text.compare(i, t.size(), t) == 0 ? int(beste[(i + t.size()) * breit + k + 1] + t.size())
                                                              : 0;
    };
    for (size_t i = n; i-- > 0;)
      for (size_t k = m; k-- > 0;)
        beste[i * breit + k] =
            uint16_t(std::max({int(beste[(i + 1) * breit + k]), int(beste[i * breit + k + 1]), mitDiesem(i, k)}));
    for (size_t i = 0, k = 0; i < n && k < m && beste[i * breit + k] > 0;) {
      if (mitDiesem(i, k) == beste[i * breit + k]) {
        aus.emplace_back(i, k);
        i += _glyphen[k++].text.size();
      } else {
        ++(beste[(i + 1) * breit + k] == beste[i * breit + k] ? i : k);
      }
    }
    return aus;
  }

  // Letters between two that are certain, and the glyphs between these: letters share a glyph, or glyphs a letter.
  void ungewiss(size_t von, size_t bis, size_t erste, size_t ende) {
    const size_t n = bis - von, m = ende - erste;
    if (n == 0) return ohneText(erste, ende);
    if (m == 0) return ohneGlyphe(von, bis, ende);
    // What no font explains may be a blank, too.
    const bool unbekannt = std::any_of(_glyphen.begin() + long(erste), _glyphen.begin() + long(ende),
                                       [](const Buchstabe& g) { return g.text.empty(); });
    std::vector<size_t> orte(n);
    for (size_t i = 1; i < n; ++i) orte[i] = orte[i - 1] + (unbekannt && _leerDavor[von + i] ? 2 : 1);
    const size_t alle = orte.back() + 1, mehr = alle - std::min(alle, m), weniger = m - std::min(alle, m);
    for (size_t i = 0; i < n; ++i) {
      const size_t k = orte[i] * m / alle;
      Buchstabe b = _glyphen[erste + k];
      if (mehr) {
        const size_t a = (k * alle + m - 1) / m, danach = ((k + 1) * alle + m - 1) / m;  // the letters on this glyph
        b.weite /= double(danach - a);
        b.ursprung = b.ursprung + b.richtung * (b.weite * double(orte[i] - a));
      }
      for (size_t g = k + 1; g < (orte[i] + 1) * m / alle; ++g) verlaengern(b, _glyphen[erste + g]);
      for (size_t g = i - std::min(i, mehr); g <= std::min(orte[i] + weniger, m - 1); ++g)
        if (gleicheZeile(b, _glyphen[erste + g])) b.tinte = b.tinte.vereint(_glyphen[erste + g].tinte);
      b.text = _text.substr(von + i, 1);
      dazu(std::move(b), von + i);
    }
  }

  // Strokes and accents that are drawn apart go with the letter before them. A word that a line divides is told as one:
  // its hyphen joins the parts.
  void ohneText(size_t erste, size_t ende) {
    for (size_t g = erste; g < ende && !_aus.empty(); ++g) {
      const Buchstabe &davor = _aus.back(), &hier = _glyphen[g];
      if (skalar(hier.ursprung - davor.ursprung, davor.richtung) > davor.weite + 0.1 * davor.groesse) return;
      const bool strich = hier.text.size() == 1 && istTrennstrich(hier.text[0]);
      if (strich && g + 1 < _glyphen.size() && !gleicheZeile(hier, _glyphen[g + 1]))
        _aus.push_back(hier);
      else
        verlaengern(_aus.back(), hier);
    }
  }
  // What nothing draws goes with the letter before it, or with the first one.
  void ohneGlyphe(size_t von, size_t bis, size_t danach) {
    std::u16string text;
    for (size_t i = von; i < bis; ++i) {
      if (_leerDavor[i] && i > 0) text += u' ';
      text += _text[i];
    }
    if (!_aus.empty()) {
      _aus.back().text += text;
      return;
    }
    if (_leerDavor[bis]) text += u' ';
    _glyphen[danach].text.insert(0, text);
  }

  static void verlaengern(Buchstabe& b, const Buchstabe& um) {
    if (!gleicheZeile(b, um)) return;
    const double weg = skalar(um.ursprung - b.ursprung, b.richtung), ende = std::max(b.weite, weg + um.weite);
    if (weg < 0) b.ursprung = b.ursprung + b.richtung * weg;  // reads from the right
    b.weite = ende - std::min(0.0, weg);
    b.tinte = b.tinte.vereint(um.tinte);
  }

  void dazu(Buchstabe b, size_t stelle) {
    if (!_aus.empty() && (b.text[0] & 0xFC00) == 0xDC00) {  // the second half of a character
      _aus.back().text += b.text;
      return verlaengern(_aus.back(), b);
    }
    if (_leerDavor[stelle] && !_aus.empty() && gleicheZeile(_aus.back(), b)) {
      Buchstabe leer = _aus.back();
      const double weg = skalar(b.ursprung - leer.ursprung, leer.richtung);
      leer.ursprung = weg > 0 ? leer.ursprung + leer.richtung * leer.weite : b.ursprung + b.richtung * b.weite;
      leer.weite = std::max(0.0, weg > 0 ? weg - leer.weite : -weg - b.weite);
      if (leer.weite == 0) leer.ursprung = leer.ursprung - leer.richtung * (0.01 * leer.groesse);  // before the letter
      leer.text = u" ";
      leer.tinte = PdfRechteck::ausPunkten(leer.ursprung, leer.ursprung + leer.richtung * leer.weite);
      _aus.push_back(std::move(leer));
    }
    _aus.push_back(std::move(b));
  }

  std::u16string _text{};  // without its blanks
  std::vector<bool> _leerDavor{};
  std::vector<Buchstabe> _glyphen;
  std::vector<Buchstabe> _aus{};
};

}  // namespace

std::vector<Buchstabe> ersatztextVerteilen(std::u16string_view alles, std::vector<Buchstabe> glyphen) {
  const bool akzente = std::ranges::any_of(alles, [](char16_t c) { return c >= 0x300 && c < 0x370; });
  // An "o" and its accent are one letter, and mostly one glyph.
  const std::u16string gesagt = akzente ? zuUtf16(komponiert(zuUtf8(alles))) : std::u16string(alles);
  if (std::ranges::any_of(gesagt, buchstabeVonRechts)) vonRechtsNehmen(glyphen);
  if (gesagt.size() == glyphen.size()) {
    for (size_t i = 0; i < gesagt.size(); ++i) glyphen[i].text = gesagt[i];
    return glyphen;
  }
  std::erase_if(glyphen, [](const Buchstabe& g) { return g.leer(); });
  return glyphen.empty() ? glyphen : Verteilung(gesagt, std::move(glyphen)).alles();
}

}  // namespace ostrel

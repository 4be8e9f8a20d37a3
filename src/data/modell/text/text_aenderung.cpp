#include "data/modell/text/text_aenderung.h"

#include <algorithm>
#include <numeric>

#include "grund/text.h"

namespace ostrel {
namespace {

// Places the words of one paragraph after another. Lines that are full go to `aus`.
class Umbruch {
 public:
  Umbruch(const Textbreite& messen, std::optional<double> ersteBreite, const Trennstellen& trennstellen, double breite,
          std::vector<ZeileMitEnde>& aus)
      : _messen(messen), _ersteBreite(ersteBreite), _trennstellen(trennstellen), _breite(breite), _aus(aus) {}

  void absatz(std::string_view text) {
    _absatzAnfang = _aus.size();
    _zeile.clear();
    for (const std::string& wort : geteilt(ohneLeerraumAmEnde(text), " ")) {
      if (wort.empty() && _zeile.empty()) continue;
      setzen(wort);
    }
    if (!_zeile.empty() || _aus.size() == _absatzAnfang)
      _aus.emplace_back(std::move(_zeile), true);
    else
      _aus.back().second = true;
  }

 private:
  void setzen(std::string wort) {
    for (;;) {
      if (passt(wort)) {
        _zeile = mitWort(wort);
        return;
      }
      if (const std::optional<std::string> rest = getrennt(wort)) {
        wort = *rest;
        continue;
      }
      if (_zeile.empty()) {  // too wide for any line
        _aus.emplace_back(std::move(wort), false);
        return;
      }
      zeileFertig(ohneLeerraumAmEnde(_zeile));
      if (wort.empty()) return;
    }
  }

  // Puts as much of the word as fits at the end of the line; answers what is left of it.
  std::optional<std::string> getrennt(const std::string& wort) {
    if (!_trennstellen) return {};
    const std::vector<Trennstelle> stellen = _trennstellen(wort);
    const int laenge = int(utf16Laenge(wort));
    for (auto s = stellen.rbegin(); s != stellen.rend(); ++s) {
      if (s->stelle < 1 || s->stelle >= laenge) continue;
      const size_t byte = byteBeiUtf16(wort, size_t(s->stelle));
      const std::string stueck = wort.substr(0, byte) + (s->strich ? "-" : "");
      if (byte == 0 || !passt(stueck)) continue;
      zeileFertig(mitWort(stueck));
      return wort.substr(byte);
    }
    return {};
  }

  std::string mitWort(const std::string& wort) const { return _zeile.empty() ? wort : _zeile + " " + wort; }
  bool passt(const std::string& wort) const {
    const bool erste = _ersteBreite && _aus.size() == _absatzAnfang;
    return _messen(mitWort(wort)) <= (erste ? *_ersteBreite : _breite);
  }
  void zeileFertig(std::string zeile) {
    _aus.emplace_back(std::move(zeile), false);
    _zeile.clear();
  }

  const Textbreite& _messen;
  std::optional<double> _ersteBreite;
  const Trennstellen& _trennstellen;
  double _breite;
  std::vector<ZeileMitEnde>& _aus;
  size_t _absatzAnfang = 0;
  std::string _zeile;
};

}  // namespace

std::vector<ZeileMitEnde> umbrechenMitEnde(std::string_view text, const Textbreite& messen,
                                           std::optional<double> ersteBreite, const Trennstellen& trennstellen,
                                           double breite) {
  std::vector<ZeileMitEnde> zeilen;
  Umbruch umbruch(messen, ersteBreite, trennstellen, breite, zeilen);
  for (const std::string& absatz : geteilt(text, "\n")) umbruch.absatz(absatz);
  return zeilen;
}

std::vector<double> blocksatzPositionen(const std::vector<double>& breiten, double anfang, double ende) {
  if (breiten.size() < 2) return {anfang};
  const double frei = ende - anfang - std::accumulate(breiten.begin(), breiten.end(), 0.0);
  const double luecke = frei / double(breiten.size() - 1);
  std::vector<double> aus{anfang};
  for (size_t i = 1; i < breiten.size(); ++i) aus.push_back(aus.back() + breiten[i - 1] + luecke);
  return aus;
}

bool winAnsiReicht(std::string_view text) {
  constexpr std::u32string_view weitere = U"€‚ƒ„…†‡ˆ‰Š‹ŒŽ‘’“”•–—˜™š›œžŸ";  // at 128 to 159
  const std::u32string zeichen = zuUtf32(text);
  return std::all_of(zeichen.begin(), zeichen.end(), [&](char32_t c) {
    return c < 128 || (c >= 160 && c <= 255) || weitere.find(c) != std::u32string_view::npos;
  });
}

}  // namespace ostrel

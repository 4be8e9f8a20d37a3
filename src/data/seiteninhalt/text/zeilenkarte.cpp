/*
 * Walks through the lines and the running text side by side, passing over white space in both. The
 * constructor does all of it, and the first mismatch ends the walk. So `passt` has to be asked
 * before anything else is relied on.
 */
#include "data/seiteninhalt/text/zeilenkarte.h"

#include <algorithm>

#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {

Zeilenkarte::Zeilenkarte(const std::vector<TextZeile>& zeilen, const std::u32string& text)
    : _text(text), _orte(text.size()) {
  for (const TextZeile& z : zeilen) _passt = _passt && zeile(z.text);
  if (!_anfaenge.empty()) _anfaenge[0] = 0;
  _passt = _passt && naechstes() == text.size();
  _anfaenge.push_back(text.size());
}

size_t Zeilenkarte::zeileBei(size_t stelle) const {
  return size_t(std::upper_bound(_anfaenge.begin(), _anfaenge.end() - 1, stelle) - _anfaenge.begin()) - 1;
}

size_t Zeilenkarte::naechstes() {
  while (_stelle < _text.size() && trenntWoerter(_text[_stelle])) ++_stelle;
  return _stelle;
}

bool Zeilenkarte::zeile(const std::string& text) {
  const int nummer = int(_anfaenge.size());
  _anfaenge.push_back(naechstes());
  bool getrennt = false;
  int zeichen = 0;
  for (const char32_t c : zuUtf32(text)) {
    if (trenntWoerter(c)) continue;
    const bool strich = istTrennstrich(c);
    const char32_t hier = naechstes() < _text.size() ? _text[_stelle] : 0;
    // Only the line's last sign may be a hyphen that the text lacks.
    if (getrennt) return false;
    if (hier == c || (strich && hier == '-'))
      _orte[_stelle++] = {nummer, zeichen};
    else if (strich)
      getrennt = true;
    else
      return false;
    ++zeichen;
  }
  _getrennt.push_back(getrennt);
  return true;
}

}  // namespace ostrel

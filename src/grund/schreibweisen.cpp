#include "grund/schreibweisen.h"

#include <algorithm>

#include "grund/akzente.h"

namespace ostrel {
namespace {

std::u16string ausgeschrieben(std::u16string_view text) {
  std::u16string aus;
  aus.reserve(text.size() + text.size() / 16);
  for (const char16_t c : text) {
    const size_t i = std::u16string_view(u"äöüÄÖÜ").find(c);
    aus += i == std::u16string_view::npos ? c : u"aouAOU"[i];
    if (i != std::u16string_view::npos) aus += u'e';
  }
  return aus;
}

// Text recognition takes the long s of old prints for an "f": "Haffelbach".
std::u16string mitLangemS(std::u16string_view text) {
  std::u16string aus(text);
  std::ranges::replace(aus, u's', u'f');
  std::ranges::replace(aus, u'ſ', u'f');
  return aus;
}

// "Ada Lovelace" as "Lovelace Ada", and the other way round.
std::u16string nameUmgestellt(std::u16string_view begriff, std::u16string_view dazwischen) {
  const std::u16string name = lesetext(begriff).text;
  const size_t komma = name.find(u", "), luecke = komma == name.npos ? name.rfind(u' ') : komma + 1;
  if (luecke == name.npos || luecke == 0 || luecke + 1 == name.size()) return {};
  const std::u16string vorn = name.substr(0, komma == name.npos ? luecke : komma), hinten = name.substr(luecke + 1);
  return komma == name.npos ? hinten + std::u16string(dazwischen) + vorn : hinten + u" " + vorn;
}

}  // namespace

AndereSchreibweisen::AndereSchreibweisen(std::u16string_view begriff)
    : _genau(begriff),
      _ohneAkzente(ohneAkzente(begriff)),
      _ausgeschrieben(ausgeschrieben(begriff)),
      _langesS(mitLangemS(begriff)),
      _umgestellt(nameUmgestellt(begriff, u" "), true),
      _mitKomma(nameUmgestellt(begriff, u", "), true) {}

bool AndereSchreibweisen::stehenIn(std::u16string_view text, bool erkannt) const {
  if (_genau.leer()) return false;
  const size_t genau = _genau.in(text).size();
  return _ohneAkzente.in(ohneAkzente(text)).size() > genau || _ausgeschrieben.in(ausgeschrieben(text)).size() > genau ||
         (erkannt && _langesS.in(mitLangemS(text)).size() > genau) || !umgestellt(text).empty();
}

Stellenliste AndereSchreibweisen::umgestellt(std::u16string_view text) const {
  Stellenliste aus = _umgestellt.in(text);
  stellenDazu(aus, _mitKomma.in(text));
  return aus;
}

}  // namespace ostrel

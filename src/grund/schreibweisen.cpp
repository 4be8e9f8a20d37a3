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

std::u16string ohneKommas(std::u16string_view text) {
  std::u16string aus(text);
  std::ranges::replace(aus, u',', u' ');
  return aus;
}

// "Ada Lovelace" as "Lovelace Ada", and "Lovelace, Ada" the other way round.
std::u16string nameUmgestellt(std::u16string_view begriff) {
  const std::u16string name = lesetext(begriff).text;
  const size_t komma = name.find(u','), luecke = komma == name.npos ? name.rfind(u' ') : komma;
  if (luecke == name.npos) return {};
  const size_t danach = name.find_first_not_of(u' ', luecke + 1);
  const std::u16string vorn = name.substr(0, luecke), hinten = danach == name.npos ? u"" : name.substr(danach);
  return vorn.empty() || hinten.empty() ? u"" : hinten + u" " + vorn;
}

// "OEZTUERK, AYSE" is "Ayşe Öztürk", too: what differs may do so in several ways at once.
std::u16string schlicht(std::u16string_view text) { return ohneAkzente(ohneKommas(text)); }
std::u16string mitUmlauten(std::u16string_view text) { return schlicht(ausgeschrieben(text)); }

}  // namespace

AndereSchreibweisen::AndereSchreibweisen(std::u16string_view begriff)
    : _genau(begriff),
      _ohneAkzente(schlicht(begriff)),
      _ausgeschrieben(mitUmlauten(begriff)),
      _langesS(mitLangemS(begriff)),
      _umgestellt(schlicht(nameUmgestellt(begriff)), true),
      _umgestelltAusgeschrieben(mitUmlauten(nameUmgestellt(begriff)), true) {}

bool AndereSchreibweisen::stehenIn(std::u16string_view text, bool erkannt) const {
  if (_genau.leer()) return false;
  const size_t genau = _genau.in(text).size();
  const std::u16string lang = mitUmlauten(text);
  return _ohneAkzente.in(schlicht(text)).size() > genau || _ausgeschrieben.in(lang).size() > genau ||
         (erkannt && _langesS.in(mitLangemS(text)).size() > genau) || !umgestellt(text).empty() ||
         _umgestelltAusgeschrieben.stehtIn(lang);
}

Stellenliste AndereSchreibweisen::umgestellt(std::u16string_view text) const {
  return _umgestellt.leer() ? Stellenliste() : _umgestellt.in(schlicht(text));
}

}  // namespace ostrel

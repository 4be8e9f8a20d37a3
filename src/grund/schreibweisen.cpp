#include "grund/schreibweisen.h"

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

}  // namespace

AndereSchreibweisen::AndereSchreibweisen(std::u16string_view begriff)
    : _genau(begriff), _ohneAkzente(ohneAkzente(begriff)), _ausgeschrieben(ausgeschrieben(begriff)) {}

bool AndereSchreibweisen::stehenIn(std::u16string_view text) const {
  if (_genau.leer()) return false;
  const size_t genau = _genau.in(text).size();
  return _ohneAkzente.in(ohneAkzente(text)).size() > genau || _ausgeschrieben.in(ausgeschrieben(text)).size() > genau;
}

}  // namespace ostrel

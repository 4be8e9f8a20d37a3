#include "grund/lesetext.h"

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

bool leerraum(char16_t c) { return c == u' ' || c == u'\n' || c == u'\r' || c == u'\t' || c == 0xA0; }

}  // namespace

Lesetext lesetext(const std::u16string& t, bool trennungenWeg) {
  Lesetext aus;
  const auto dazu = [&](char16_t c, size_t i) {
    aus.text += c == TRENNMARKE ? u'-' : c;
    aus.stelle.push_back(int(i));
  };
  for (size_t i = 0; i < t.size(); ++i) {
    const bool strich = istTrennstrich(t[i]) || t[i] == 0x2010;
    const bool zeilenende = i + 1 < t.size() && (t[i + 1] == u'\n' || t[i + 1] == u'\r');
    if (trennungenWeg && (t[i] == TRENNMARKE || (strich && zeilenende))) {
      while (i + 1 < t.size() && leerraum(t[i + 1])) ++i;
      continue;
    }
    if (!leerraum(t[i])) {
      dazu(t[i], i);
    } else if (aus.text.empty() || aus.text.back() != u' ') {
      dazu(u' ', i);
    }
  }
  aus.stelle.push_back(int(t.size()));
  return aus;
}

}  // namespace ostrel

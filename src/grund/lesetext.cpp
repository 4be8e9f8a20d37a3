#include "grund/lesetext.h"

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

bool zeilenumbruch(char16_t c) { return c == u'\n' || c == u'\r'; }

bool leerraum(char16_t c) {
  return c == u' ' || zeilenumbruch(c) || c == u'\t' || c == 0xA0 || (c >= 0x2000 && c <= 0x200B) || c == 0x202F ||
         c == 0x205F || c == 0x3000;
}

bool strich(char16_t c) {
  return istTrennstrich(c) || (c >= 0x2010 && c <= 0x2015) || c == 0x2212 || c == 0x2E17;  // the last one in Fraktur
}
bool apostroph(char16_t c) { return c == u'\'' || c == 0x2018 || c == 0x2019 || c == 0x2BC || c == 0xB4 || c == u'`'; }
bool anfuehrung(char16_t c) { return (c >= 0x201C && c <= 0x201F) || c == 0xAB || c == 0xBB; }

// Signs that are written or left out: accents of Hebrew and Arabic vowels.
bool vokalzeichen(char16_t c) {
  return (c >= 0x591 && c < 0x5C8 && c != 0x5BE && c != 0x5C0 && c != 0x5C3 && c != 0x5C6) ||
         (c >= 0x64B && c < 0x660) || c == 0x670 || c == 0x640;
}

bool marke(char16_t c) { return c >= 0x300 && (U_GET_GC_MASK(c) & U_GC_M_MASK) != 0; }

// A letter with its marks.
std::u16string einBuchstabe(std::u16string_view text) {
  static const UNormalizer2* const faltung = [] {
    UErrorCode fehler = U_ZERO_ERROR;
    return unorm2_getNFKCCasefoldInstance(&fehler);
  }();
  if (text.size() == 1) {
    const char16_t c = text[0];
    if (c >= u'A' && c <= u'Z') return {char16_t(c + 32)};
    if (apostroph(c)) return u"'";
    if (c < 0x80) return {c};
    if (c == 0xAD) return {};
    if (strich(c)) return u"-";
    if (anfuehrung(c)) return u"\"";
    if (c == 0x131) return u"i";
    if (c == 0xA8 || c == 0xAF || c == 0xB8) return {c};
  }
  std::u16string aus(text.size() * 4 + 20, u'\0');  // one sign can stand for eighteen
  UErrorCode fehler = U_ZERO_ERROR;
  const int32_t n =
      unorm2_normalize(faltung, text.data(), int32_t(text.size()), aus.data(), int32_t(aus.size()), &fehler);
  if (U_FAILURE(fehler)) return std::u16string(text);
  aus.resize(size_t(n));
  std::ranges::replace(aus, u'ı', u'i');
  if (aus.starts_with(u"i\u0307")) aus.erase(1, 1);  // İ
  if (aus.size() > 1) std::erase_if(aus, vokalzeichen);
  return aus;
}

bool wortzeichen(const std::u16string& text, size_t i, bool davor) {
  UChar32 c = 0;
  if (davor)
    U16_PREV(text.data(), 0, i, c);
  else
    U16_NEXT(text.data(), i, text.size(), c);
  return u_isalnum(c);
}

bool ziffer(char16_t c) { return c >= u'0' && c <= u'9'; }

// What parts the groups of a number: "DE89 3704 0044", "0341/555-0123".
bool trenntGruppen(char16_t c) { return c == u' ' || c == u'-' || c == u'/' || c == u'(' || c == u')'; }

// Nothing when it is none, or so short that others could look like it.
std::u16string langeNummer(std::u16string begriff) {
  constexpr auto WENIGSTE = 8;
  std::erase_if(begriff, trenntGruppen);
  const auto ziffern = std::ranges::count_if(begriff, ziffer);
  const bool rein = std::ranges::all_of(begriff, [](char16_t c) { return ziffer(c) || (c >= u'a' && c <= u'z'); });
  return rein && ziffern >= WENIGSTE && 2 * ziffern >= std::ssize(begriff) ? begriff : std::u16string();
}

Stellenliste inGruppen(const std::u16string& nummer, const Lesetext& l) {
  std::u16string dicht;
  std::vector<size_t> orte;
  for (size_t i = 0; i < l.text.size(); ++i)
    if (!trenntGruppen(l.text[i])) {
      dicht += l.text[i];
      orte.push_back(i);
    }
  Stellenliste aus;
  for (size_t von = dicht.find(nummer); von != dicht.npos; von = dicht.find(nummer, von + 1)) {
    const size_t erstes = orte[von], letztes = orte[von + nummer.size() - 1];
    const bool davor = erstes > 0 && wortzeichen(l.text, erstes, true),
               danach = letztes + 1 < l.text.size() && wortzeichen(l.text, letztes + 1, false);
    if (!davor && !danach) aus.emplace_back(l.stelle[erstes], l.ende[letztes]);
  }
  return aus;
}

// A name whose letters stand apart in other ways than the term says: "Breitenbach|er" in a narrow cell,
// "Breiten=|bacher" in recognised text, "B r e i t e n b a c h e r", "Katharina_Breitenbacher", "Katharina²
// Breitenbacher".
class Verstreut {
 public:
  Verstreut(const std::u16string& begriff, const Lesetext& l, std::u16string_view text)
      : _begriff(begriff), _l(l), _text(text) {}

  // Behind its last letter; 0: it does not stand there.
  size_t endeAb(size_t von) const {
    if (!wortanfang(von)) return 0;
    size_t i = von, wort = von;
    for (size_t k = 0; k < _begriff.size(); ++k) {
      if (trennt(_begriff[k])) {
        while (k + 1 < _begriff.size() && trennt(_begriff[k + 1])) ++k;
        if (k + 1 == _begriff.size() || (i = wort = naechstesWort(i)) == NIRGENDS) return 0;
      } else if (i < _l.text.size() && _l.text[i] == _begriff[k]) {
        ++i;
      } else {
        const size_t weiter = i == von ? NIRGENDS : naechster(i);
        if (weiter == NIRGENDS || _l.text[weiter] != _begriff[k] || !gleichesWort(wort, i, weiter)) return 0;
        i = weiter + 1;
      }
    }
    return i;
  }

 private:
  static constexpr size_t NIRGENDS = std::u16string::npos;
  const std::u16string& _begriff;
  const Lesetext& _l;
  std::u16string_view _text;

  static bool trennt(char16_t c) { return c == u' ' || c == u'-'; }
  bool zeichen(size_t i) const { return i < _l.text.size() && u_isalnum(_l.text[i]); }
  char16_t wieGeschrieben(size_t i) const { return _text[size_t(_l.stelle[i])]; }
  bool neuesWort(size_t davor, size_t i) const {
    return u_islower(wieGeschrieben(davor)) && u_isupper(wieGeschrieben(i));
  }
  bool wortanfang(size_t i) const {
    return i == 0 || !zeichen(i - 1) || neuesWort(i - 1, i) || u_charType(_l.text[i]) == U_OTHER_LETTER;
  }
  size_t naechster(size_t i) const {
    constexpr size_t WEIT = 4;
    for (size_t k = i; k < std::min(_l.text.size(), i + WEIT); ++k)
      if (zeichen(k)) return k;
    return NIRGENDS;
  }
  std::u16string_view zwischen(size_t i, size_t weiter) const {
    return _text.substr(size_t(_l.ende[i - 1]), size_t(_l.stelle[weiter] - _l.ende[i - 1]));
  }

  size_t naechstesWort(size_t i) const {
    const size_t ende = i;
    while (i < ende + 2 && i < _l.text.size() && ziffer(_l.text[i])) ++i;  // of a footnote
    const size_t wort = naechster(i);
    if (wort == NIRGENDS || (ende > 0 && ziffer(_l.text[ende - 1])) || ziffer(_l.text[wort])) return NIRGENDS;
    const std::u16string_view luecke = std::u16string_view(_l.text).substr(i, wort - i);
    const bool da = luecke.empty() ? i == ende && neuesWort(i - 1, i)
                                   : luecke == u"." || luecke.find_first_not_of(u" -_*\"'()<=¬~") == luecke.npos;
    return da ? wort : NIRGENDS;
  }

  size_t stueck(size_t i) const {  // how many letters stand together there
    size_t von = i, bis = i + 1;
    while (von > 0 && zeichen(von - 1)) --von;
    while (zeichen(bis)) ++bis;
    return bis - von;
  }

  // Over the end of a line goes what begins like a name. Spaced letters stand alone, but for "ch" in Fraktur.
  bool gleichesWort(size_t wort, size_t i, size_t weiter) const {
    constexpr size_t KURZ = 6;  // "An|der" is no name
    if (ziffer(_l.text[i - 1]) || ziffer(_l.text[weiter])) return false;
    const std::u16string_view luecke = zwischen(i, weiter);
    if (std::ranges::any_of(luecke, [](char16_t c) { return zeilenumbruch(c) || c == TRENNMARKE; }))
      return std::ranges::all_of(
                 luecke, [](char16_t c) { return leerraum(c) || strich(c) || c == u'=' || c == u'¬' || c == u'~'; }) &&
             !u_islower(wieGeschrieben(wort)) && !neuesWort(i - 1, weiter) && _begriff.size() >= KURZ;
    const size_t davor = stueck(i - 1), danach = stueck(weiter);
    return luecke.size() == 1 && leerraum(luecke[0]) && std::min(davor, danach) == 1 && std::max(davor, danach) <= 2;
  }
};

Stellenliste verstreute(const std::u16string& begriff, const Lesetext& l, std::u16string_view text, bool ganzesWort) {
  Stellenliste aus;
  const Verstreut gesucht(begriff, l, text);
  for (size_t von = l.text.find(begriff[0]); von != l.text.npos;) {
    const size_t bis = gesucht.endeAb(von);
    const bool ganz = bis == l.text.size() || (bis > 0 && l.stelle[bis] != l.stelle[bis - 1] &&
                                               !(ganzesWort && wortzeichen(l.text, bis, false)));
    if (ganz) aus.emplace_back(l.stelle[von], l.ende[bis - 1]);
    von = l.text.find(begriff[0], ganz ? bis : von + 1);
  }
  return aus;
}

}  // namespace

Lesetext lesetext(std::u16string_view t, Zeilenende zeilenende) {
  Lesetext aus;
  aus.text.reserve(t.size());
  const auto dazu = [&](char16_t c, size_t i) {
    aus.text += c;
    aus.stelle.push_back(int(i));
    aus.ende.push_back(int(i) + 1);
  };
  for (size_t i = 0; i < t.size(); ++i) {
    const bool trennt = strich(t[i]), umbruch = i + 1 < t.size() && zeilenumbruch(t[i + 1]);
    const bool amEnde = t[i] == TRENNMARKE || ((trennt || t[i] == u'/') && umbruch);
    if (zeilenende != Zeilenende::leer && amEnde) {
      if (zeilenende == Zeilenende::verbunden || !trennt) dazu(trennt ? u'-' : t[i], i);
      if (zeilenende == Zeilenende::verbunden || trennt)
        while (i + 1 < t.size() && leerraum(t[i + 1])) ++i;
      continue;
    }
    if (!leerraum(t[i])) {
      dazu(t[i] == TRENNMARKE ? u'-' : t[i], i);
    } else if (aus.text.empty() || aus.text.back() != u' ') {
      dazu(u' ', i);
    }
  }
  return aus;
}

std::vector<Lesetext> lesarten(std::u16string_view text) {
  std::vector<Lesetext> aus{lesetext(text)};
  const auto amEnde = [&](size_t i) {
    return text[i] == TRENNMARKE || (zeilenumbruch(text[i]) && i > 0 && (strich(text[i - 1]) || text[i - 1] == u'/'));
  };
  size_t i = 0;
  while (i < text.size() && !amEnde(i)) ++i;
  if (i == text.size()) return aus;
  const auto dazu = [&](Lesetext neu) {
    if (std::ranges::none_of(aus, [&](const Lesetext& l) { return l.text == neu.text; })) aus.push_back(std::move(neu));
  };
  dazu(lesetext(text, Zeilenende::getrennt));
  dazu(lesetext(text, Zeilenende::verbunden));
  return aus;
}

Lesetext gefaltet(const Lesetext& t) {
  Lesetext aus;
  aus.text.reserve(t.text.size());
  aus.stelle.reserve(t.text.size());
  aus.ende.reserve(t.text.size());
  for (size_t i = 0; i < t.text.size();) {
    size_t bis = i + 1;
    if (U16_IS_LEAD(t.text[i]) && bis < t.text.size()) ++bis;
    while (bis < t.text.size() && marke(t.text[bis])) ++bis;
    const std::u16string neu = einBuchstabe(std::u16string_view(t.text).substr(i, bis - i));
    aus.text += neu;
    aus.stelle.resize(aus.text.size(), t.stelle[i]);
    aus.ende.resize(aus.text.size(), t.ende[bis - 1]);
    i = bis;
  }
  return aus;
}

std::u16string gefaltet(std::u16string_view text) { return gefaltet(lesetext(text)).text; }

Suchbegriff::Suchbegriff(std::u16string_view begriff, bool ganzesWort)
    : _begriff(gefaltet(begriff)), _nummer(langeNummer(_begriff)), _ganzesWort(ganzesWort) {}

void stellenDazu(Stellenliste& alle, Stellenliste neue) {
  const size_t davor = alle.size();
  for (const auto& n : neue) {
    const auto danach = std::lower_bound(alle.begin(), alle.begin() + long(davor), n,
                                         [](const auto& a, const auto& b) { return a.second <= b.first; });
    if (danach == alle.begin() + long(davor) || danach->first >= n.second) alle.push_back(n);
  }
  std::ranges::sort(alle);
}

Stellenliste Suchbegriff::in(std::u16string_view text) const {
  Stellenliste aus;
  if (leer()) return aus;
  const std::vector<Lesetext> alle = lesarten(text);
  for (const Lesetext& lesart : alle) {
    const Lesetext l = gefaltet(lesart);
    Stellenliste hier;
    const auto mitten = [&](size_t i) {  // of a letter that is several here
      return i > 0 && i < l.text.size() && l.stelle[i] == l.stelle[i - 1];
    };
    for (size_t von = l.text.find(_begriff); von != l.text.npos;) {
      const size_t bis = von + _begriff.size();
      const bool teil = _ganzesWort && ((von > 0 && wortzeichen(l.text, von, true)) ||
                                        (bis < l.text.size() && wortzeichen(l.text, bis, false)));
      const bool gilt = !mitten(von) && !mitten(bis) && !teil;
      if (gilt) hier.emplace_back(l.stelle[von], l.ende[bis - 1]);
      von = l.text.find(_begriff, gilt ? bis : von + 1);
    }
    stellenDazu(aus, std::move(hier));
    if (&lesart == &alle[0]) stellenDazu(aus, verstreute(_begriff, l, text, _ganzesWort));
    if (!_nummer.empty()) stellenDazu(aus, inGruppen(_nummer, l));
  }
  return aus;
}

}  // namespace ostrel

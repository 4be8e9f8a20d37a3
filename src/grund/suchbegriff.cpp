/*
 * Finds the places of a term in a text and decides whether such a place is only a piece of
 * something longer. The term is folded once when it is built; the search then runs over each
 * folded reading of the text and maps every hit back to places of the original through `stelle`
 * and `ende`. Plain hits, names with scattered letters and number patterns are gathered separately
 * and joined into one list. Strict searches compare each plain hit once more with the text as it
 * is written. nurTeil works apart from this, on the original text and a place already found.
 */
#include "grund/suchbegriff.h"

#include <unicode/uchar.h>
#include <unicode/utf16.h>

#include <algorithm>

#include "grund/akzente.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {
namespace {

// Reads a whole character, so that a surrogate pair counts as one. Needs i > 0 when looking back
// and i < text.size() when looking ahead.
bool wortzeichen(const std::u16string& text, size_t i, bool davor) {
  UChar32 c = 0;
  if (davor)
    U16_PREV(text.data(), 0, i, c);
  else
    U16_NEXT(text.data(), i, text.size(), c);
  return u_isalnum(c);
}

bool ziffer(char16_t c) { return c >= u'0' && c <= u'9'; }

// A name whose letters stand apart in other ways than the term says: "Breitenbach|er" in a narrow cell,
// "Breiten=|bacher" in recognised text, "B r e i t e n b a c h e r", "Katharina_Breitenbacher", "Katharina²
// Breitenbacher".
class Verstreut {
 public:
  // Keeps references and a view only: term, reading and text must outlive the object.
  Verstreut(const std::u16string& begriff, const Lesetext& l, std::u16string_view text)
      : _begriff(begriff), _l(l), _text(text) {}

  // Behind its last letter; 0: it does not stand there.
  size_t endeAb(size_t von) const {
    if (!wortanfang(von)) return 0;
    // `i` stands behind the last letter matched, `wort` at the start of the word being read;
    // gleichesWort needs the latter to see whether that word has a capital.
    size_t i = von, wort = von;
    for (size_t k = 0; k < _begriff.size(); ++k) {
      // A run of blanks and hyphens in the term is one gap. A term that ends in such a run matches
      // nothing here.
      if (trennt(_begriff[k])) {
        while (k + 1 < _begriff.size() && trennt(_begriff[k + 1])) ++k;
        if (k + 1 == _begriff.size() || (i = wort = naechstesWort(i)) == NIRGENDS) return 0;
      } else if (i < _l.text.size() && _l.text[i] == _begriff[k]) {
        ++i;
      } else {
        // While nothing is matched there is no letter to bridge from, and zwischen would look
        // before the start.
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
  // Folding has taken the case away, so it is looked up in the original text.
  char16_t wieGeschrieben(size_t i) const { return _text[size_t(_l.stelle[i])]; }
  bool neuesWort(size_t davor, size_t i) const {
    return u_islower(wieGeschrieben(davor)) && u_isupper(wieGeschrieben(i));
  }
  bool wortanfang(size_t i) const {
    // Letters without case, such as Chinese ones, may begin a word anywhere, since their scripts
    // set no blanks between words.
    return i == 0 || !zeichen(i - 1) || neuesWort(i - 1, i) || u_charType(_l.text[i]) == U_OTHER_LETTER;
  }
  // Looks at four positions from i on, so at most three other characters can lie between two
  // letters.
  size_t naechster(size_t i) const {
    constexpr size_t WEIT = 4;
    for (size_t k = i; k < std::min(_l.text.size(), i + WEIT); ++k)
      if (zeichen(k)) return k;
    return NIRGENDS;
  }
  // Taken from the original, so it also holds what folding dropped, such as the end of a line.
  // Needs i > 0.
  std::u16string_view zwischen(size_t i, size_t weiter) const {
    return _text.substr(size_t(_l.ende[i - 1]), size_t(_l.stelle[weiter] - _l.ende[i - 1]));
  }

  size_t naechstesWort(size_t i) const {
    const size_t ende = i;
    while (i < ende + 2 && i < _l.text.size() && ziffer(_l.text[i])) ++i;  // of a footnote
    // For "katharina2 breiten" with i = 9, the digit is skipped, the next letter is at 11, and the
    // gap to judge is the one blank at 10.
    const size_t wort = naechster(i);
    // Digits on either side of the gap end the attempt: numbers are not put together from pieces.
    if (wort == NIRGENDS || (ende > 0 && ziffer(_l.text[ende - 1])) || ziffer(_l.text[wort])) return NIRGENDS;
    const std::u16string_view luecke = std::u16string_view(_l.text).substr(i, wort - i);
    // Without any gap, only a change from small to capital starts a word, as in
    // "KatharinaBreitenbacher", and only if no footnote digit was skipped.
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
    // Digits standing apart could be two numbers.
    if (ziffer(_l.text[i - 1]) || ziffer(_l.text[weiter])) return false;
    const std::u16string_view luecke = zwischen(i, weiter);
    // Folded, so that the various hyphens and blanks can be compared with a few plain ones.
    const std::u16string gelesen = gefaltet(luecke);
    if (luecke.find_first_of(std::u16string{u'\n', u'\r', TRENNMARKE}) != luecke.npos)
      return gelesen.find_first_not_of(u" -=¬~") == gelesen.npos && !u_islower(wieGeschrieben(wort)) &&
             !neuesWort(i - 1, weiter) && _begriff.size() >= KURZ;
    // "B r e" has pieces of 1 and 1, "a ch" of 1 and 2. "der B" has 3 and 1 and is refused, as
    // those are two words.
    const size_t davor = stueck(i - 1), danach = stueck(weiter);
    return luecke.size() == 1 && gelesen == u" " && std::min(davor, danach) == 1 && std::max(davor, danach) <= 2;
  }
};

// The term must not be empty, as its first letter leads the search; `in` returns early for that.
Stellenliste verstreute(const std::u16string& begriff, const Lesetext& l, std::u16string_view text, bool ganzesWort) {
  Stellenliste aus;
  const Verstreut gesucht(begriff, l, text);
  for (size_t von = l.text.find(begriff[0]); von != l.text.npos;) {
    const size_t bis = gesucht.endeAb(von);
    // A hit must not end inside a character that folding turned into several: these share one
    // `stelle`.
    const bool ganz = bis == l.text.size() || (bis > 0 && l.stelle[bis] != l.stelle[bis - 1] &&
                                               !(ganzesWort && wortzeichen(l.text, bis, false)));
    if (ganz) aus.emplace_back(l.stelle[von], l.ende[bis - 1]);
    // Behind a hit the search goes on at its end, so that hits do not overlap; otherwise one
    // further, since the name may start within the failed attempt.
    von = l.text.find(begriff[0], ganz ? bis : von + 1);
  }
  return aus;
}

// The part of a folded text that these places of the page are.
std::u16string_view teil(const Lesetext& l, int von, int bis) {
  // Binary search, which needs `stelle` in ascending order. A place that folding dropped leads to
  // the next one kept.
  const auto ort = [&](int stelle) { return std::ranges::lower_bound(l.stelle, stelle) - l.stelle.begin(); };
  return std::u16string_view(l.text).substr(size_t(ort(von)), size_t(ort(bis) - ort(von)));
}

// "İbrahim" and "ibrahim", "IŞIK" and "Işık", "STRAUSS" and "Strauß".
bool nurAndersGross(std::u16string_view a, std::u16string_view b) {
  const std::string x = zuUtf8(a), y = zuUtf8(b), kleinX = klein(x), kleinY = klein(y);
  const std::string grossX = gross(x), grossY = gross(y);
  // Capitals are compared only if one side is written in them throughout. Thus "STRAUSS" equals
  // "Strauß", but "Strauss" does not, as neither is all capitals and the small forms differ.
  const bool versalien = (grossX == x && kleinX != x) || (grossY == y && kleinY != y);
  // Small "İ" becomes "i" with a combining dot outside Turkish rules; without the dot it equals a
  // plain "i".
  const auto ohnePunkt = [](const std::string& t) { return ersetzt(t, "i\u0307", "i"); };
  return ohnePunkt(kleinX) == ohnePunkt(kleinY) || (versalien && grossX == grossY);
}

// "50,00" is no part of "150,00" and "1.250,00", nor "2024" of "2024,50": another value would stand there.
bool zahlGehtWeiter(std::u16string_view text, size_t von, size_t bis) {
  constexpr std::u16string_view GRUPPEN = u".,'’\u00A0\u202F\u2009";
  const auto da = [&](size_t i) { return i < text.size() && ziffer(text[i]); };
  // How many digits the hit begins and ends with. Where that is none, the characters beside it
  // cannot continue a number.
  size_t vorn = 0, hinten = 0;
  while (vorn < bis - von && da(von + vorn)) ++vorn;
  while (hinten < bis - von && da(bis - 1 - hinten)) ++hinten;
  // "50,00" in "150,00" has a digit right before it. For "250,00" in "1.250,00", `vorn` is 3 and a
  // separator with a digit before it precedes. A blank counts as such a separator only if the hit
  // has a comma behind its first digits.
  const bool davor = vorn > 0 && von > 0 && da(von - 1), dezimal = vorn < bis - von && text[von + vorn] == u',';
  // "0341 555 0123" is no amount.
  const bool gruppeDavor = vorn == 3 && von > 1 && da(von - 2) &&
                           (GRUPPEN.find(text[von - 1]) != GRUPPEN.npos || (text[von - 1] == u' ' && dezimal));
  // "2024" in "2024,50" is followed by a comma and a digit. "1" in "1.250" is followed by a group
  // of exactly three digits; a fourth would make it something else.
  const bool danach = hinten > 0 && (da(bis) || (da(bis + 1) && text[bis] == u',')),
             gruppeDanach = hinten > 0 && hinten <= 3 && bis < text.size() && GRUPPEN.find(text[bis]) != GRUPPEN.npos &&
                            da(bis + 1) && da(bis + 2) && da(bis + 3) && !da(bis + 4);
  return davor || gruppeDavor || danach || gruppeDanach;
}

// "Waffermann" for "Waſſermann", "tukaszewicz" for "Łukaszewicz", "Zötkiewski" for "Żółkiewski", "Gelik" for "Çelik".
// Shorter words could be others, "Reisen" and "Reifen", and so could "Ausgabe" and "Aufgabe".
std::u16string verlesene(const std::u16string& begriff) {
  // Minimum lengths of the term in UTF-16 units: the first for "f" and "s", the second for the
  // other pairs.
  constexpr size_t LANG = 7, NAME = 5;
  const auto hat = [&](std::u16string_view teil) { return begriff.find(teil) != begriff.npos; };
  std::u16string aus;
  // In each pair the first letter is replaced by the second, in the term and in the text alike, so
  // "waffermann" and "wassermann" both become "wassermann".
  if (begriff.size() >= LANG && !hat(u"aus") && !hat(u"auf")) aus += u"fs";
  if (begriff.size() >= NAME && hat(u"ł")) aus += u"tl";
  if (begriff.size() >= NAME && hat(u"ó")) aus += u"öo";
  if (begriff.size() >= NAME && hat(u"ś")) aus += u"$s";
  if (begriff.size() >= NAME && hat(u"ç")) aus += u"gc";
  return aus;
}

// With the "s" of a genitive.
bool alsWort(std::u16string_view text, size_t von, size_t bis) {
  if (bis < text.size() && text[bis] == u's') ++bis;
  return (von == 0 || !u_isalnum(text[von - 1])) && (bis == text.size() || !u_isalnum(text[bis]));
}

}  // namespace

// The members are initialised in the order of their declaration, and that order matters:
// ohneMarken reads _art and _verlesen while _begriff is made, and _nurZeichen reads _wortlaut.
Suchbegriff::Suchbegriff(std::u16string_view begriff, Suchart art)
    : _art(art),
      _verlesen(art.erkannt ? verlesene(gefaltet(begriff)) : u""),
      _begriff(ohneMarken(gefaltet(begriff))),
      _wortlaut(gefaltet(begriff, Faltung::genau)),
      _nummer(nummerLesen(gefaltet(begriff), art.zumErsetzen)),
      _nurZeichen(std::ranges::none_of(_wortlaut, [](char16_t c) { return u_isalnum(c) || U16_IS_SURROGATE(c); })) {
  // Such a term is compared with the text unit by unit, so it must not be folded.
  if (_nurZeichen && art.zumErsetzen) _wortlaut = begriff;
}

// Built anew from _wortlaut, which still has the case. A term for replacing stays as it is,
// without tolerance for misreadings.
Suchbegriff Suchbegriff::wennErkannt() const {
  Suchart art = _art;
  art.erkannt = true;
  return _art.zumErsetzen ? *this : Suchbegriff(_wortlaut, art);
}

// The length must not change: `in` puts the result beside the old `stelle` and `ende`, and the
// loop below reads two strings with one index.
std::u16string Suchbegriff::ohneMarken(std::u16string_view text) const {
  if (_art.diakritikIgnorieren) return ohneAkzente(text);
  std::u16string aus(text);
  if (!_art.erkannt) return aus;
  const std::u16string schlicht = ohneAkzente(text);
  // Recognition knows umlauts, so these stay and "ä" is not "a"; other letters lose their marks,
  // "ç" becomes "c".
  for (size_t i = 0; i < aus.size(); ++i)
    if (std::u16string_view(u"äöüÄÖÜ").find(aus[i]) == std::u16string_view::npos) aus[i] = schlicht[i];
  for (size_t i = 0; i < _verlesen.size(); i += 2) std::ranges::replace(aus, _verlesen[i], _verlesen[i + 1]);
  return aus;
}

bool Suchbegriff::gleichGeschrieben(std::u16string_view da) const {
  // `soll` is what was asked for, `hier` what stands in the text. Units are matched by position,
  // hence only at equal length.
  std::u16string soll = _wortlaut, hier(da);
  if (soll.size() == hier.size())
    for (size_t i = 0; i < soll.size(); ++i)
      if (ohneHochstellung(soll[i]) == hier[i]) hier[i] = soll[i];  // "m2" in the file is "m²" on the page
  // Both sides lose the same marks, so that only differences that matter to this kind of search
  // remain.
  soll = ohneMarken(soll);
  hier = ohneMarken(hier);
  return soll == hier || (!_art.grossKlein && nurAndersGross(soll, hier));
}

// Needs _nummer to be set; `in` checks that first.
Stellenliste Suchbegriff::nummern(const Lesetext& l, std::u16string_view text) const {
  Stellenliste aus;
  for (const MusterTreffer& t : _nummer->muster.alle(l.text)) {
    // An empty match has no last character for `ende`.
    if (t.bis <= t.von) continue;
    const int von = l.stelle[t.von], bis = l.ende[t.bis - 1];
    const bool spalten =
        !_nummer->inSpalten && text.substr(size_t(von), size_t(bis - von)).find(u'\t') != text.npos;  // two numbers
    if (!spalten) aus.emplace_back(von, bis);
  }
  return aus;
}

void Suchbegriff::woerterBehalten(Stellenliste& stellen, std::u16string_view text) const {
  if (_verlesen.empty() || stellen.empty()) return;
  // Built without `erkannt`, so its own _verlesen is empty and the call to stehtIn below does not
  // come back here endlessly.
  const Suchbegriff richtig(_wortlaut, {.diakritikIgnorieren = true});
  std::erase_if(stellen, [&](const auto& s) {
    const size_t von = size_t(s.first), bis = size_t(s.second);
    // A hit inside a longer word stays only if the term stands there without a misreading: "celen"
    // in "Celenk" stays, "gelen" in "Gelenk" goes.
    return !alsWort(text, von, bis) && !richtig.stehtIn(text.substr(von, bis - von));
  });
}

// Keeps a view of the text, so the caller must keep the text itself as long as this object is
// used.
Suchtext::Suchtext(std::u16string_view text) : _text(text), _lesarten(lesarten(text)) {
  // _gefaltete[i] belongs to _lesarten[i]; `in` walks both with one index.
  for (const Lesetext& l : _lesarten) _gefaltete.push_back(gefaltet(l));
  // Collected once, so that a term with a number can ask whether it is possible at all before its
  // patterns run. Relies on there being at least one reading.
  std::ranges::copy_if(_gefaltete[0].text, std::back_inserter(_ziffern), ziffer);
}

Stellenliste Suchbegriff::in(const Suchtext& wo) const {
  Stellenliste aus;
  // An empty term would be found at every position, and verstreute would read its missing first
  // letter.
  if (leer()) return aus;
  const std::u16string_view text = wo._text;
  // When replacing or minding case, a folded hit is only a candidate that `gleich` has to confirm.
  const bool streng = _art.zumErsetzen || _art.grossKlein, nummer = _nummer && _nummer->moeglich(wo._ziffern);
  for (size_t i = 0; i < wo._lesarten.size(); ++i) {
    const Lesetext& lesart = wo._lesarten[i];
    std::optional<Lesetext> schlicht;
    if (_art.diakritikIgnorieren || _art.erkannt) {
      // A copy, because the Suchtext is shared by many terms and each may drop other marks.
      schlicht = wo._gefaltete[i];
      schlicht->text = ohneMarken(schlicht->text);
    }
    const Lesetext& l = schlicht ? *schlicht : wo._gefaltete[i];
    Stellenliste hier;
    const auto mitten = [&](size_t i) {  // of a letter that is several here
      return i > 0 && i < l.text.size() && l.stelle[i] == l.stelle[i - 1];
    };
    // Folding with case kept is made at the first candidate and then serves all others in this
    // reading.
    std::optional<Lesetext> genau;
    const auto gleich = [&](size_t von, size_t bis) {
      const int a = l.stelle[von], b = l.ende[bis - 1];
      if (_nurZeichen && _art.zumErsetzen) return text.substr(size_t(a), size_t(b - a)) == _wortlaut;
      if (_art.zumErsetzen && zahlGehtWeiter(text, size_t(a), size_t(b))) return false;
      // The marks of quoted lines would go with them.
      if (_art.zumErsetzen && i > 0 && text.substr(size_t(a), size_t(b - a)).find(u"\n>") != text.npos) return false;
      if (!genau) genau = gefaltet(lesart, Faltung::genau);
      return gleichGeschrieben(teil(*genau, a, b));
    };
    for (size_t von = l.text.find(_begriff); von != l.text.npos;) {
      const size_t bis = von + _begriff.size();
      const bool wortteil = _art.ganzesWort && ((von > 0 && wortzeichen(l.text, von, true)) ||
                                                (bis < l.text.size() && wortzeichen(l.text, bis, false)));
      // `gleich` comes last since it may have to fold the whole reading.
      const bool gilt = !mitten(von) && !mitten(bis) && !wortteil && (!streng || gleich(von, bis));
      if (gilt) hier.emplace_back(l.stelle[von], l.ende[bis - 1]);
      von = l.text.find(_begriff, gilt ? bis : von + 1);
    }
    // Scattered names are loose matches, so a strict search leaves them out. The first reading is
    // enough, as they bridge gaps themselves.
    if (i == 0 && !streng) stellenDazu(hier, verstreute(_begriff, l, text, _art.ganzesWort));
    // Before the numbers are added: they would otherwise be judged as misread words.
    woerterBehalten(hier, text);
    stellenDazu(aus, std::move(hier));
    if (nummer) stellenDazu(aus, nummern(l, text));
    if (nummer && schlicht) stellenDazu(aus, nummern(wo._gefaltete[i], text));  // the patterns say "märz"
  }
  return aus;
}

namespace {

// Accounts and telephones stand in longer numbers, too; days, amounts and files are others there.
bool mittenInZahl(std::u16string_view text, size_t ort, std::u16string_view zahl) {
  static const Muster TAG("^\\d\\d?\\. ?\\d\\d?\\. ?\\d{2,4}$"), BETRAG("^\\d+(?:[.' ]\\d{3})*[.,]\\d\\d(?!\\d)"),
      MIT_WORT("^\\d{1,4}\\.? \\p{L}");
  const bool gruppe = ort > 1 && (text[ort - 1] == u'.' || text[ort - 1] == u',' || text[ort - 1] == u'\'');
  // "1. März" in "11. März" and "50,00" in "150,00" are parts. A plain run of digits fits no
  // pattern and may stand in a longer one.
  if (ziffer(text[ort - 1])) return TAG.suchen(zahl) || BETRAG.suchen(zahl) || MIT_WORT.suchen(zahl);
  // "250,00" in "1.250,00". Days are excluded because "01.03.2024" begins like an amount, with
  // "01.03".
  return gruppe && ziffer(text[ort - 2]) && !TAG.suchen(zahl) && BETRAG.suchen(zahl);
}

// Between two letters: "KrügerBen", "AYDINMiete". A full cell reads as one word with the next, "AYDINDE89".
bool neuesWortAb(std::u16string_view text, size_t i) {
  // The ends of the text and anything but two letters side by side count as a border.
  if (i == 0 || i >= text.size() || !u_isalpha(text[i]) || !u_isalpha(text[i - 1])) return true;
  if (!u_isupper(text[i])) return false;
  // End of the run of letters: in "AYDINDE89" it stops before "8", which lets "DE" count as a new
  // word.
  const size_t ende = size_t(std::find_if_not(text.begin() + long(i), text.end(), u_isalpha) - text.begin());
  return u_islower(text[i - 1]) || (i + 1 < ende && u_islower(text[i + 1])) ||
         (ende < text.size() && ziffer(text[ende]));
}

// "Ober-" in the line before "huber".
bool wortGingVoraus(std::u16string_view text, size_t von) {
  // Only a hit in small letters can continue a word across a line: "Ober-" and "Huber" below it
  // remain two.
  if (von > 1 && u_islower(text[von])) {
    if (text[von - 1] == TRENNMARKE) return u_isalpha(text[von - 2]);
    if (von > 2 && text[von - 1] == u'\n' && istTrennstrich(text[von - 2])) return u_isalpha(text[von - 3]);
  }
  return !neuesWortAb(text, von);
}

// "katrinhuber@example.org", "huber_akte", "Huberakte.pdf"
bool stehtInAdresse(std::u16string_view text, size_t von, size_t bis) {
  constexpr std::u16string_view LEER = u" \n\t";
  // Cuts out what stands between blanks around the hit. The end is sought from `bis` on, so that a
  // blank inside a full name does not cut it.
  const size_t davor = text.substr(0, von).find_last_of(LEER), anfang = davor == text.npos ? 0 : davor + 1;
  const std::u16string_view wort = text.substr(anfang, text.find_first_of(LEER, bis) - anfang);
  // A dot counts only inside and before a small letter, so the end of a sentence or "Dr.Huber"
  // makes no address.
  for (size_t i = 0; i < wort.size(); ++i)
    if (wort[i] == u'@' || wort[i] == u'_' ||
        (i > 0 && wort[i] == u'.' && i + 1 < wort.size() && u_islower(wort[i + 1])))
      return true;
  return false;
}

// "Hubers", "Hubersche", "Fritzens", and those of languages that decline names.
bool istEndung(std::u16string_view name, std::u16string_view rest) {
  constexpr size_t KURZ = 3;
  static const Muster ENDUNG(
      "^(?:s|n|en|e?ns|es|in|innen|i?sche[mnrs]?|a|u|y|em|i?em|ie|owi|ów|om|ego|emu|im|ej|ich|ov[aáéiou]|ou)$",
      {.ohneGrossKlein = true});
  static const Muster NACH_KI("^(?:m|mi|ch)$", {.ohneGrossKlein = true});  // "z Kowalskim"
  if ((name.ends_with(u"ki") || name.ends_with(u"KI")) && NACH_KI.suchen(rest)) return true;
  // Below U+0250 lie the Latin letters. For other scripts there is no list, so up to three letters
  // pass as an ending.
  const bool lateinisch = rest[0] < 0x250;
  return lateinisch ? ENDUNG.suchen(rest).has_value() : rest.size() <= KURZ;
}

}  // namespace

bool nurTeil(std::u16string_view text, size_t von, size_t bis, std::u16string_view name) {
  if (name.empty() || bis <= von) return false;
  if (von > 0 && ziffer(name[0]) && ziffer(text[von])) return mittenInZahl(text, von, name);
  // Only names typed with a capital and without digits are judged; everything else counts as meant
  // literally.
  if (!u_isupper(name[0]) || std::ranges::any_of(name, u_isdigit)) return false;
  const bool davor = wortGingVoraus(text, von);
  if (stehtInAdresse(text, von, bis)) return davor && name.find(u' ') != name.npos;  // "johanna.huber@example.org"
  // Starting inside a word makes it a part; if the word ends with the name, it is whole.
  if (davor || neuesWortAb(text, bis)) return davor;
  const auto ende = std::find_if_not(text.begin() + long(bis), text.end(), u_isalpha);
  // "Hubertus" leaves "tus", which is no ending, so the name is a part; "Hubers" leaves "s" and is
  // not.
  return !istEndung(name, text.substr(bis, size_t(ende - text.begin()) - bis));
}

}  // namespace ostrel

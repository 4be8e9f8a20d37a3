/*
 * Finds places that resemble a search term without being the term itself. The constructor derives
 * the other spellings once, and each query folds its text the same way before comparing.
 * `stehenIn` first blanks the exact hits, then tries the derived spellings, and last compares sign
 * by sign with one error allowed. The two functions for cut-off cells instead ask whether the cell
 * ends with a beginning of the term. With an empty term these three find nothing.
 */
#include "grund/schreibweisen.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <utility>

#include "grund/akzente.h"
#include "grund/nummern.h"

namespace ostrel {
namespace {

std::u16string ohneKommas(std::u16string_view text) {  // but for those of amounts
  std::u16string aus(text);
  // A comma before a digit stays, as in "12,50"; in "Lovelace, Ada" it becomes a blank. One sign
  // replaces one, so the length does not change.
  for (size_t i = 0; i < aus.size(); ++i)
    if (aus[i] == u',' && (i + 1 == aus.size() || !u_isdigit(aus[i + 1]))) aus[i] = u' ';
  return aus;
}

struct Name {
  std::u16string vorn{}, hinten{};
  bool mitKomma = false;
};
Name geteilt(std::u16string_view begriff) {
  const std::u16string name = lesetext(begriff).text;
  // A comma wins over blanks, and without one the last blank divides: "Lovelace, Ada" gives
  // "Lovelace" and "Ada", "Ada Maria Lovelace" gives "Ada Maria" and "Lovelace". A single word
  // leaves both parts empty, which the callers take for no name.
  const size_t komma = name.find(u','), luecke = komma == name.npos ? name.rfind(u' ') : komma;
  if (luecke == name.npos) return {};
  const size_t danach = name.find_first_not_of(u' ', luecke + 1);
  return {name.substr(0, luecke), danach == name.npos ? u"" : name.substr(danach), komma != name.npos};
}

// "Ada Lovelace" as "Lovelace Ada", and "Lovelace, Ada" the other way round.
std::u16string nameUmgestellt(std::u16string_view begriff) {
  const Name n = geteilt(begriff);
  return n.vorn.empty() || n.hinten.empty() ? u"" : n.hinten + u" " + n.vorn;
}

// "Charlotte von der Heyde" as "von der Heyde Charlotte".
std::u16string mitZusatzUmgestellt(std::u16string_view begriff) {
  constexpr std::array<std::u16string_view, 4> TITEL{u"Freiherr", u"Freifrau", u"Graf", u"Gräfin"};
  const std::u16string name = lesetext(begriff).text;
  for (size_t luecke = name.find(u' '); luecke != name.npos; luecke = name.find(u' ', luecke + 1)) {
    const std::u16string rest = name.substr(luecke + 1);
    const bool titel = std::ranges::find(TITEL, rest.substr(0, rest.find(u' '))) != TITEL.end();
    if (titel || (!rest.empty() && u_islower(rest[0]))) return rest + u" " + name.substr(0, luecke);
  }
  return u"";
}

// Nothing for terms that are no person's name.
std::u16string nachname(std::u16string_view begriff) {
  constexpr size_t KUERZESTER = 3;
  constexpr auto MEISTE_WORTE = 4;
  const Name n = geteilt(begriff);
  const bool buchstaben = std::ranges::all_of(begriff, [](char16_t c) {
    return u_isalpha(c) || std::u16string_view(u" ,.-'’").find(c) != std::u16string::npos;
  });
  // The parts keep their written order, so the last name is the front one only where there was a
  // comma.
  const std::u16string& name = n.mitKomma ? n.vorn : n.hinten;
  const bool kurz = name.size() < KUERZESTER || std::ranges::count(begriff, u' ') >= MEISTE_WORTE;
  return n.vorn.empty() || n.hinten.empty() || !buchstaben || kurz ? u"" : name;
}

// "OEZTUERK, AYSE" is "Ayşe Öztürk", too: what differs may do so in several ways at once.
std::u16string schlicht(std::u16string_view text) { return ohneAkzente(ohneKommas(text)); }
std::u16string mitUmlauten(std::u16string_view text) { return schlicht(ohneUmlaute(text)); }

// Letters and digits alone, those that text recognition takes for one another as one: "DE89 37O4", "Kr ause", and
// "Haffelbach" in old prints.
char16_t wieGelesen(char16_t c) {
  // The first sign stands for its whole group, so "37O4" and "3704" both become "37o4" once
  // folded. No sign may be in two groups, as the first match wins. Term and text must both pass
  // through here, or they no longer compare.
  constexpr std::u16string_view GLEICHE[] = {u"o0q", u"il1!|j", u"b86", u"s5f", u"z2", u"g9", u"ec", u"nu", u"vy"};
  for (const std::u16string_view gruppe : GLEICHE)
    if (gruppe.find(c) != gruppe.npos) return gruppe[0];
  return c;
}

struct Lesbild {
  std::u16string zeichen{};
  // One entry longer than `zeichen`: the last marks the end of the text as a word's edge. Blanks
  // and punctuation are dropped from `zeichen` and survive only as these marks, so "Kr ause" still
  // reads "krause".
  std::vector<bool> anfang{};  // where a word may begin or end

  Lesbild(std::u16string_view text, bool erkannt) {
    bool neu = true;
    for (const char16_t c : ohneAkzente(gefaltet(text))) {
      if (!u_isalnum(c) && c != u'|' && c != u'!') {
        neu = true;
      } else if (erkannt && c == u'n' && !neu && zeichen.back() == u'r') {
        // Replaces the "r" instead of adding a sign, so `anfang` gets no entry here either. `neu`
        // being false means that this word has a sign already, hence `back()` has something to
        // return.
        zeichen.back() = u'm';  // "rn"
      } else {
        zeichen += erkannt ? wieGelesen(c) : c;
        anfang.push_back(std::exchange(neu, false));
      }
    }
    anfang.push_back(true);
  }
};

constexpr size_t LANG = 9,  // letters; dates are shorter: another one is another day
    LANG_GELESEN = 7;       // the same for names on scans: "Aumiüller"

// In longer words and numbers one sign may be another one, missing or too much.
bool verlesenIn(const Lesbild& l, const std::u16string& soll, size_t lang) {
  constexpr size_t KURZ = 5;
  if (soll.size() < KURZ) return false;
  // True when the term from k on stands at i and stops at a word's edge. The bound on `ende` also
  // keeps `compare` from starting behind the text, which would throw.
  const auto rest = [&](size_t i, size_t k) {  // of the term, from its letter k on
    const size_t ende = i + soll.size() - k;
    return ende < l.anfang.size() && l.anfang[ende] && l.zeichen.compare(i, soll.size() - k, soll, k) == 0;
  };
  for (size_t von = 0; von < l.zeichen.size(); ++von) {
    if (!l.anfang[von]) continue;
    size_t gleich = 0;
    while (gleich < soll.size() && von + gleich < l.zeichen.size() && l.zeichen[von + gleich] == soll[gleich]) ++gleich;
    const size_t hier = von + gleich;
    if (rest(hier, gleich)) return true;
    // Behind the common beginning one error is passed over: a sign too many in the text, one
    // missing, or one replaced. "adalovelase" agrees with "adalovelace" for 9 signs, then skips
    // one on each side and matches the final "e". The first two signs must be right, or far too
    // much would match.
    if (soll.size() < lang || gleich < 2) continue;
    if (rest(hier + 1, gleich) || (gleich < soll.size() && (rest(hier, gleich + 1) || rest(hier + 1, gleich + 1))))
      return true;
  }
  return false;
}

// "Lovelace" and "Lovelaces", but neither "Lovelacestraße" nor a word that is written small.
bool alleinIn(const std::u16string& text, const Suchbegriff& name) {
  return std::ranges::any_of(name.in(text), [&](const auto& stelle) {
    const size_t von = size_t(stelle.first), bis = size_t(stelle.second),
                 ende = bis + (bis < text.size() && text[bis] == u's');
    return u_isupper(text[von]) && (von == 0 || !u_isalpha(text[von - 1])) &&
           (ende == text.size() || !u_isalpha(text[ende]));
  });
}

// How much of the name's beginning the text ends with: it must reach into its last word, or be enough of its only one.
size_t endetIn(std::u16string_view text, std::u16string_view name) {
  constexpr size_t GENUG = 4;  // letters
  const size_t luecke = name.rfind(u' '), letztes = luecke == name.npos ? 0 : luecke + 1;
  // "ada lovelace" needs at least 5 letters, "ada l", to reach into the last word; "lovelace"
  // alone needs 4. The full name is left out, since nothing is cut off there, and the sign before
  // the match must not be a letter or digit.
  for (size_t n = std::max({GENUG, letztes + 1, (name.size() + 2) / 3}); n < name.size(); ++n)
    if (text.ends_with(name.substr(0, n)) && (text.size() == n || !u_isalnum(text[text.size() - n - 1]))) return n;
  return 0;
}

// Accounts and telephone numbers of which only a few digits are missing: how much is there.
size_t nummerEndetIn(std::u16string_view text, std::u16string_view nummer) {
  constexpr size_t GENUG = 8;  // digits
  const auto kurz = [](std::u16string_view t) {
    return size_t(std::ranges::count_if(t, [](char16_t c) { return u_isdigit(c); })) < GENUG;
  };
  if (kurz(nummer) || kurz(text)) return 0;
  const std::u16string soll = Lesbild(nummer, false).zeichen, hier = Lesbild(text, false).zeichen;
  constexpr size_t KONTO = 18, LAND_UND_BANK = 12;  // characters
  // From 18 characters on, 12 are enough; shorter numbers need three quarters, but at least 8: 9
  // of 12. Blanks do not count, and the result is in characters without them.
  for (size_t n = std::max(GENUG, soll.size() < KONTO ? soll.size() * 3 / 4 : LAND_UND_BANK); n < soll.size(); ++n)
    if (hier.ends_with(soll.substr(0, n))) return n;
  return 0;
}

}  // namespace

std::vector<std::u16string> einzelneNachnamen(std::u16string_view name) {
  constexpr size_t KUERZESTER = 3;
  // A term without a recognised last name is taken whole, so "Nowak-Bergmann" alone is divided,
  // too. With a second hyphen the latter part is not all small letters, and nothing comes back.
  const std::u16string nach = nachname(name), ganz = nach.empty() ? lesetext(name).text : nach;
  const size_t strich = ganz.find(u'-');
  if (strich == ganz.npos) return {};
  const std::vector<std::u16string> aus{ganz.substr(0, strich), ganz.substr(strich + 1)};
  const auto istName = [](const std::u16string& teil) {  // no "IBAN-Nr"
    return teil.size() >= KUERZESTER && u_isupper(teil[0]) && std::ranges::all_of(teil.substr(1), u_islower);
  };
  return std::ranges::all_of(aus, istName) ? aus : std::vector<std::u16string>();
}

void verdecken(std::u16string& text, size_t von, size_t bis) {
  // Overwrites without changing the length, so positions found earlier stay valid. The sign is
  // neither letter nor digit and therefore parts words. `bis` may lie behind the end, `von` must
  // not.
  std::fill(text.begin() + long(von), text.begin() + long(std::min(bis, text.size())), u'\uFFFC');
}

AndereSchreibweisen::AndereSchreibweisen(std::u16string_view begriff, bool auchNachname)
    : _genau(begriff),
      _genauErkannt(_genau.wennErkannt()),
      _ohneAkzente(schlicht(begriff)),
      _ausgeschrieben(mitUmlauten(begriff)),
      _umgestellt(schlicht(nameUmgestellt(begriff)), {.ganzesWort = true}),
      _mitZusatzUmgestellt(schlicht(mitZusatzUmgestellt(begriff)), {.ganzesWort = true}),
      _umgestelltAusgeschrieben(mitUmlauten(nameUmgestellt(begriff)), {.ganzesWort = true}),
      _nachname(auchNachname ? schlicht(nachname(begriff)) : u""),
      _nachnameAusgeschrieben(auchNachname ? mitUmlauten(nachname(begriff)) : u""),
      _nummern(aehnlicheNummern(gefaltet(begriff))),
      _auchVertippt(auchNachname && std::ranges::none_of(begriff, [](char16_t c) { return u_isdigit(c); })),
      _namen{std::u16string(begriff), auchNachname ? nachname(begriff) : u""} {
  if (auchNachname)
    for (const std::u16string& name : einzelneNachnamen(begriff)) _einzelne.emplace_back(schlicht(name));
  for (const std::u16string& name : _namen) _formen.emplace_back(name);
}

Stellenliste AndereSchreibweisen::genaue(std::u16string_view text, bool erkannt) const {
  constexpr size_t KURZ = 4;  // letters: "Ott" stands in too many words
  Stellenliste aus = genau(erkannt).in(text);
  // Hits inside longer words are dropped here, so `stehenIn` does not blank them and can still
  // report them.
  if (_auchVertippt && _namen[0].size() > KURZ)
    std::erase_if(aus, [&](const auto& s) { return nurTeil(text, size_t(s.first), size_t(s.second), _namen[0]); });
  return aus;
}

bool AndereSchreibweisen::stehenIn(std::u16string_view text, bool erkannt) const {
  if (_genau.leer()) return false;
  std::u16string rest(text);
  for (const auto& [von, bis] : genaue(text, erkannt)) verdecken(rest, size_t(von), size_t(bis));
  const std::u16string kurz = schlicht(rest), lang = mitUmlauten(rest);
  if (_ohneAkzente.stehtIn(kurz) || _ausgeschrieben.stehtIn(lang) || !umgestellt(rest).empty() ||
      _umgestelltAusgeschrieben.stehtIn(lang) || alleinIn(kurz, _nachname) || alleinIn(lang, _nachnameAusgeschrieben) ||
      std::ranges::any_of(_einzelne, [&](const Suchbegriff& name) { return alleinIn(kurz, name); }) ||
      (_nummern && _nummern->suchen(gefaltet(rest))) ||
      std::ranges::any_of(_formen, [&](const Namensformen& f) { return f.stehenIn(rest); }))
    return true;
  if (!erkannt && !_auchVertippt) return false;  // people misspell names, too; another digit is another number
  const Lesbild gelesen(rest, erkannt);
  return std::ranges::any_of(_namen, [&](const std::u16string& name) {
    const std::u16string soll = Lesbild(name, erkannt).zeichen;
    const bool nummer = std::ranges::any_of(name, [](char16_t c) { return u_isdigit(c); });
    // Recognised text is compared even for shorter terms, as signs that look alike were made
    // equal; an error beyond that needs 7 signs in names and 9 in numbers. Typed text is compared
    // from 9 on only.
    return (erkannt || soll.size() >= LANG) && verlesenIn(gelesen, soll, erkannt && !nummer ? LANG_GELESEN : LANG);
  });
}

bool AndereSchreibweisen::abgeschnittenIn(std::u16string_view zelle) const {
  if (_genau.leer()) return false;
  if (std::ranges::any_of(_namen[0], [](char16_t c) { return u_isdigit(c); }))
    return nummerEndetIn(zelle, _namen[0]) > 0;
  const auto endet = [&](std::u16string_view text) {
    while (!text.empty() && !u_isalnum(text.back())) text.remove_suffix(1);  // "Ada Lovel…"
    return std::ranges::any_of(_namen, [&](const std::u16string& name) {
      return endetIn(schlicht(gefaltet(text)), schlicht(gefaltet(name))) > 0;
    });
  };
  const auto beginnt = [&](size_t i) {  // the next cell: "Ada LovelRechnung", "ADA LOVELRechnung", "ADA LOVEL12,50"
    // A capital begins a new cell behind a small letter or before one: the "R" in "LOVELRechnung"
    // counts, the "V" in "LOVEL" does not. It looks at the sign before, so i must be at least 1.
    const bool wort =
        u_isupper(zelle[i]) && (u_islower(zelle[i - 1]) || (i + 1 < zelle.size() && u_islower(zelle[i + 1])));
    return wort || u_isdigit(zelle[i]);
  };
  for (size_t i = 1; i < zelle.size(); ++i)
    if (u_isalpha(zelle[i - 1]) && beginnt(i) && endet(zelle.substr(0, i))) return true;
  return endet(zelle);
}

std::optional<size_t> AndereSchreibweisen::abgeschnittenAb(std::u16string_view zelle) const {
  if (_genau.leer()) return {};
  for (const std::u16string_view rest : {u"…", u"..."})  // "Ada Lovel…"
    if (zelle.ends_with(rest)) zelle.remove_suffix(rest.size());
  if (std::ranges::any_of(_namen[0], [](char16_t c) { return u_isdigit(c); })) {
    // The count is in letters and digits, so the way back through the cell passes over blanks
    // without counting them and ends on the first sign of the number.
    size_t von = zelle.size(), noch = nummerEndetIn(zelle, _namen[0]);
    if (noch == 0) return {};
    while (noch > 0 && von > 0) noch -= u_isalnum(zelle[--von]) ? 1 : 0;
    return von;
  }
  const std::u16string name = schlicht(gefaltet(_namen[0]));
  const size_t da = endetIn(schlicht(gefaltet(zelle)), name);
  const auto luecken = std::count(name.begin(), name.begin() + long(da), u' ');
  // A beginning within the first word must be three fifths of the name: of "lovelace", "love" is
  // too little (20 < 24) and "lovel" enough (25). Once a blank is included, the first name is
  // there and `endetIn` has asked for enough.
  if (da == 0 || (luecken == 0 && 5 * da < 3 * name.size())) return {};
  size_t von = zelle.size();
  // Folding may change lengths, so the place is found by counting blanks in the cell as written:
  // in "Frau Ada Lovel" one blank is passed, the next stops the walk, and the answer is 5.
  for (auto noch = luecken; von > 0 && (zelle[von - 1] != u' ' || noch-- > 0);) --von;
  return von;
}

Stellenliste AndereSchreibweisen::umgestellt(std::u16string_view text) const {
  if (_umgestellt.leer()) return {};
  const std::u16string hier = schlicht(text);
  Stellenliste aus = _umgestellt.in(hier);
  // The plain swap makes "Heyde Charlotte von der" of "Charlotte von der Heyde"; only when that is
  // not found is "von der Heyde Charlotte" tried.
  return aus.empty() && !_mitZusatzUmgestellt.leer() ? _mitZusatzUmgestellt.in(hier) : aus;
}

}  // namespace ostrel

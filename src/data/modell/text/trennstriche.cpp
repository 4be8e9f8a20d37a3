/*
 * Joins lines of text and settles whether a hyphen between two of them goes or stays. Joining
 * decides the plain cases; before a lower-case letter it keeps the hyphen and puts TRENNMARKE
 * behind it. Later the open places are settled together: the words of the texts are gathered
 * first, each place is answered from them, and the marks are taken out. Between the two steps the
 * texts still hold marks.
 */
#include "data/modell/text/trennstriche.h"

#include <algorithm>
#include <set>

#include "data/modell/text/silbentrennung.h"
#include "grund/muster.h"
#include "grund/text.h"
#include "grund/trennstrich.h"

namespace ostrel {

bool beginntMitBindewort(std::string_view text) {
  static const std::set<std::string_view> worte{"und", "oder", "sowie", "bzw.", "bis", "and", "or",
                                                "et",  "ou",   "y",     "o",    "e",   "ve"};
  // The whole first word has to match, in lower case: "und" counts, "Und" and "undicht" do not.
  return worte.contains(text.substr(0, text.find_first_of(" \r\n")));
}

namespace {

bool istAdresse(std::u16string_view wort) {
  return wort.find(u'@') != wort.npos || wort.find(u"://") != wort.npos || wort.starts_with(u"www.");
}

std::set<std::string> worteIn(const std::vector<std::string*>& texte) {
  const auto buchstabe = [](char32_t c) { return c >= 0xC0 || (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9'); };
  static const Muster teil("[\\p{L}\\d]+(?:-[\\p{L}\\d]+)*");
  std::set<std::string> aus;
  for (const std::string* text : texte)
    for (const std::string& wort : woerter(klein(*text))) {
      const std::u32string zeichen = zuUtf32(wort);
      // Punctuation around a word goes, so "resign." counts as "resign". An open place keeps its
      // mark inside the word and so proves nothing about itself.
      const auto von = std::ranges::find_if(zeichen, buchstabe);
      const auto bis = std::find_if(zeichen.rbegin(), std::make_reverse_iterator(von), buchstabe).base();
      aus.insert(zuUtf8(std::u32string(von, bis)));
      const std::u16string einheiten = zuUtf16(wort);
      // Addresses hold no blanks, so their parts are added as well:
      // "verein@garten-freunde.example" gives "verein", "garten-freunde", "garten", "freunde" and
      // "example".
      if (!istAdresse(einheiten)) continue;
      for (const MusterTreffer& t : teil.alle(einheiten)) {
        const std::string ganz = zuUtf8(std::u16string_view(einheiten).substr(t.von, t.bis - t.von));
        aus.insert(ganz);
        for (std::string& stueck : geteilt(ganz, "-")) aus.insert(std::move(stueck));
      }
    }
  return aus;
}

// Asks at each open place about the parts of its word, and whether that is an address: whether the hyphen goes.
template <class Frage>
std::string jeStelle(const std::string& text, Frage&& geht) {
  // The part behind one place is the part before the next, in narrow columns.
  static const Muster stelle("([\\p{L}\\d]+)-\\x02(?=([\\p{L}\\d]+))");
  const std::u16string einheiten = zuUtf16(text);
  std::u16string neu;
  size_t ab = 0;
  for (const MusterTreffer& t : stelle.alle(einheiten)) {
    const auto teil = [&](size_t i) {
      return klein(zuUtf8(
          std::u16string_view(einheiten).substr(t.gruppen[i]->first, t.gruppen[i]->second - t.gruppen[i]->first)));
    };
    const size_t strich = t.gruppen[0]->second;
    const size_t anfang = einheiten.find_last_of(u" \n", strich) + 1, ende = einheiten.find_first_of(u" \n", strich);
    const bool adresse = istAdresse(std::u16string_view(einheiten).substr(anfang, ende - anfang));
    neu += einheiten.substr(ab, strich - ab);
    if (!geht(teil(0), teil(1), adresse)) neu += u'-';
    // Skips the hyphen and the mark, one unit each. The part behind them is only looked ahead at,
    // so in "Donau-|dampf-|schiffe" the "dampf" can begin the next match.
    ab = strich + 2;
  }
  neu += einheiten.substr(ab);
  // Marks at places the pattern did not match go too; their hyphens stay.
  std::erase(neu, TRENNMARKE);
  return zuUtf8(neu);
}

std::string verbundeneZeilen(std::u16string_view text) {
  // Here one mark stands for both hyphen and line end. Split and joined again, "re|sign" becomes
  // an open place, while "Vor|und" gets its blank.
  const std::vector<std::string> teile = geteilt(zuUtf8(text), std::string(1, char(TRENNMARKE)));
  std::string aus = teile[0];
  for (size_t i = 1; i < teile.size(); ++i) {
    aus += '-';
    zeileAnhaengen(aus, teile[i]);
  }
  return aus;
}

// "heydt-|kuehn1979", "19-|jährig": no program divides what it cannot spell. Marks of footnotes are shorter.
bool mitZahl(const std::string& davor, const std::string& danach) {
  // Keeps "19-jährig" for the digit before the hyphen and "heydt-kuehn1979" for three digits in a
  // row; "rechts-grundlage2" has neither.
  static const Muster muster("\\d-|\\d{3}");
  return !muster.teile(davor + "-" + danach).empty();
}

// `belege`: the texts that tell how hyphens are used.
void aufloesen(const std::vector<std::string*>& texte, const std::vector<std::string*>& belege, bool deutsch,
               std::vector<std::string> adressen = {}) {
  const auto offen = [](const std::string* text) { return text->find(char(TRENNMARKE)) != std::string::npos; };
  if (std::ranges::none_of(texte, offen)) return;
  static const Muster mitten("\\p{L}-\\p{Ll}");
  // Gathered before a text is changed, as `texte` and `belege` can be the same.
  std::set<std::string> worte = worteIn(belege);
  for (std::string& adresse : adressen) worte.merge(worteIn({&adresse}));
  int getrennte = 0, alle = 0, inZeilen = 0;
  for (const std::string* text : belege) {
    if (deutsch) break;
    inZeilen += int(mitten.alle(zuUtf16(*text)).size());
    if (!offen(text)) continue;
    jeStelle(*text, [&](const std::string& a, const std::string& b, bool) {
      ++alle;
      getrennte += worte.contains(a + b);
      return false;
    });
  }
  // Hyphens that belong to words stand inside of lines, too, and more often.
  constexpr int OEFTER = 2;
  // With "knowl-|edge", "re-|search", "de-|velopment" and no other hyphen, 2 * 3 > 0 says that the
  // text divides words. Two open places against five hyphens inside of lines do not, as 4 > 5
  // fails. A single place is too little for the second test.
  const bool teilt = 2 * getrennte > alle || (alle > 1 && OEFTER * alle > inZeilen);
  // "mixed-mode", where both stand in the text alone, too. Syllables seldom do.
  const auto zweiWorte = [&](const std::string& a, const std::string& b) {
    constexpr size_t kuerzestes = 3;
    return std::min(a.size(), b.size()) >= kuerzestes && worte.contains(a) && worte.contains(b);
  };
  for (std::string* text : texte)
    if (offen(text))
      *text = jeStelle(*text, [&](const std::string& a, const std::string& b, bool adresse) {
        // Comes first, as a spelling with the hyphen elsewhere outweighs the rest, even in German.
        // In addresses the language does not count either: there the hyphen goes only when the
        // whole word is known.
        if (worte.contains(a + "-" + b) || mitZahl(a, b)) return false;
        if (adresse) return worte.contains(a + b);  // most programs leave them whole
        return deutsch || worte.contains(a + b) || (teilt && !zweiWorte(a, b));
      });
}

}  // namespace

namespace {

// "ada@-|example.org", "ada.-|lovelace@example.org": no part of an address begins with a hyphen.
bool inAdresseGeteilt(std::string_view text, std::string_view zeile) {
  // The "@" may stand in the word before the hyphen or in the first word of the next line. "Nr.
  // 5.-|fehlt" has none, so its hyphen stays.
  if (!text.ends_with("@-") && !text.ends_with(".-")) return false;
  const size_t anfang = text.find_last_of(" \n\x02") + 1;
  return text.find('@', anfang) != text.npos || zeile.substr(0, zeile.find(' ')).find('@') != zeile.npos;
}

}  // namespace

void zeileAnhaengen(std::string& text, std::string_view zeile) {
  static const Muster strich("[\\p{L}\\d]-$"), weich("\u00ad$"), klein("^\\p{Ll}");
  const std::string ende = text.substr(text.size() - std::min<size_t>(text.size(), 8));
  if (text.empty() || zeile.empty() || text.ends_with('(')) {  // lines can end between "(" and a Hebrew word
    text += zeile;
  } else if (inAdresseGeteilt(text, zeile)) {
    text.pop_back();
    text += zeile;
  } else if (!weich.teile(ende).empty()) {
    // The soft hyphen takes two bytes in UTF-8.
    text.resize(text.size() - 2);
    text += zeile;
  } else if (strich.teile(ende).empty() || beginntMitBindewort(zeile)) {
    text += ' ';
    text += zeile;
  } else {
    // Before a capital or a digit the hyphen simply stays, with no question left open:
    // "Smith-|Jones", "555-|0142".
    if (!klein.teile(zeile.substr(0, 4)).empty()) text += char(TRENNMARKE);
    text += zeile;
  }
}

void stricheAufloesen(const std::vector<std::string*>& texte, bool deutsch, std::vector<std::string> adressen) {
  aufloesen(texte, texte, deutsch, std::move(adressen));
}

std::string stricheAufgeloest(std::u16string_view text, std::u16string_view umgebung) {
  std::string aus = verbundeneZeilen(text);
  if (aus.find(char(TRENNMARKE)) == std::string::npos) return aus;
  std::string seite = umgebung.empty() ? aus : verbundeneZeilen(umgebung);
  aufloesen({&aus}, {&seite}, deutscherText("", seite));
  return aus;
}

}  // namespace ostrel

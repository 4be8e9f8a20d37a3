/*
 * Turns page numbers into label texts and finds the ranges behind a list of such texts. Going back
 * is ambiguous, since "i" may be a Roman one or the ninth letter, so lesarten collects the
 * possible readings, and bereicheAus looks for one that continues the current range before it
 * starts a new range with the first. A reading counts only if its prefix and nummerText give the
 * same text again; that is why leading zeros, odd numerals and mixed case are refused.
 */
#include "data/modell/seiten/seitenbeschriftung.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "grund/text.h"
#include "grund/zahl.h"

namespace ostrel {

const std::array<MitgliedTexte, 6>& texte(NummernStil) {
  static constexpr std::array<MitgliedTexte, 6> tafel{{
      {"dezimal", "D", ""},
      {"roemischGross", "R", ""},
      {"roemischKlein", "r", ""},
      {"buchstabeGross", "A", ""},
      {"buchstabeKlein", "a", ""},
      {"keiner", "", ""},
  }};
  return tafel;
}

namespace {

// Roman numerals and letters grow with the number: beyond this they would fill the page.
constexpr int GROESSTE = 100'000;

// The order matters: roemisch takes the largest value that still fits, so 900 has to come before
// 500.
constexpr std::array<std::pair<int, std::string_view>, 13> ROEMISCH{{
    {1000, "m"},
    {900, "cm"},
    {500, "d"},
    {400, "cd"},
    {100, "c"},
    {90, "xc"},
    {50, "l"},
    {40, "xl"},
    {10, "x"},
    {9, "ix"},
    {5, "v"},
    {4, "iv"},
    {1, "i"},
}};

std::string roemisch(int n) {
  std::string aus;
  for (const auto& [wert, zeichen] : ROEMISCH)
    for (; n >= wert; n -= wert) aus += zeichen;
  return aus;
}

int ziffer(char c) {
  for (const auto& [wert, zeichen] : ROEMISCH)
    if (zeichen.size() == 1 && zeichen[0] == c) return wert;
  return 0;
}

// Only numerals as `roemisch` writes them: "iiii" is none.
std::optional<int> roemischLesen(std::string_view text) {
  int summe = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const int wert = ziffer(text[i]), naechster = i + 1 < text.size() ? ziffer(text[i + 1]) : 0;
    // Stopping beyond GROESSTE keeps a long text from overflowing the sum.
    if (wert == 0 || summe > GROESSTE) return {};
    // A smaller numeral before a larger one is taken away: "ix" gives -1 + 10 = 9.
    summe += naechster > wert ? -wert : wert;
  }
  // "iiii" adds up to 4, but 4 is written "iv".
  if (summe <= 0 || summe > GROESSTE || roemisch(summe) != text) return {};
  return summe;
}

struct Lesart {
  std::string praefix;
  NummernStil stil;
  int nummer;
};

bool istAsciiBuchstabe(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// A number is no part of a word: "Mix" does not end in "ix".
bool nachBuchstabe(std::string_view praefix) {
  // Decoded first, because the last byte of "ä" alone does not tell which letter it is.
  const std::u32string zeichen = zuUtf32(praefix);
  return !zeichen.empty() && u_isalpha(static_cast<UChar32>(zeichen.back()));
}

void dezimalLesen(std::string_view text, std::vector<Lesart>& aus) {
  const size_t ende = text.find_last_not_of("0123456789") + 1;  // npos + 1 is 0
  const std::string_view ziffern = text.substr(ende);
  const std::optional<long long> zahl = ganzLesen(ziffern);
  // "007" would come back as "7", so it is no number here. The upper limit keeps the value within
  // an int.
  if (!zahl || ziffern[0] == '0' || *zahl > 2'000'000'000) return;
  aus.push_back({std::string(text.substr(0, ende)), NummernStil::dezimal, int(*zahl)});
}

void buchstabenLesen(std::string_view text, std::vector<Lesart>& aus) {
  size_t ende = text.size();
  while (ende > 0 && istAsciiBuchstabe(text[ende - 1])) --ende;
  const std::string_view wort = text.substr(ende);
  const std::string praefix(text.substr(0, ende));
  if (wort.empty() || nachBuchstabe(praefix)) return;

  const std::string kleines = kleinAscii(wort);
  const bool allesKlein = kleines == wort;
  const bool allesGross = std::none_of(wort.begin(), wort.end(), [](char c) { return c >= 'a'; });
  if (const std::optional<int> n = allesKlein || allesGross ? roemischLesen(kleines) : std::nullopt)
    aus.push_back({praefix, allesKlein ? NummernStil::roemischKlein : NummernStil::roemischGross, *n});

  // Letters count by repeating: "bb" is 26 + 2 = 28. The length limit keeps the number within
  // GROESSTE, beyond which nummerText writes digits.
  if (wort.find_first_not_of(wort[0]) != std::string_view::npos || wort.size() > GROESSTE / 26) return;
  aus.push_back({praefix, allesKlein ? NummernStil::buchstabeKlein : NummernStil::buchstabeGross,
                 26 * int(wort.size() - 1) + kleines[0] - 'a' + 1});
}

// The ways in which a text can be the label of a numbered page, the likeliest first.
std::vector<Lesart> lesarten(const std::string& text) {
  std::vector<Lesart> aus;
  dezimalLesen(text, aus);
  buchstabenLesen(text, aus);
  // Added for any text, so the list is never empty.
  aus.push_back({text, NummernStil::keiner, 1});
  return aus;
}

bool setztFort(const LabelBereich& b, const Lesart& l, int seite) {
  // In a range that begins with 1 at index 4, index 5 has to read 2. Without a number the same
  // text is enough.
  return b.praefix == l.praefix && b.stil == l.stil &&
         (b.stil == NummernStil::keiner || l.nummer - b.erste == seite - b.start);
}

}  // namespace

std::string nummerText(NummernStil stil, int n) {
  if (stil == NummernStil::keiner) return "";
  if (stil == NummernStil::dezimal || n > GROESSTE) return std::to_string(n);
  if (n < 1) return "";
  const bool grosse = stil == NummernStil::roemischGross || stil == NummernStil::buchstabeGross;
  const bool buchstaben = stil == NummernStil::buchstabeGross || stil == NummernStil::buchstabeKlein;
  // 28 gives 27 / 26 + 1 = 2 times the letter at 27 % 26 = 1, so "bb".
  const std::string text = buchstaben ? std::string((n - 1) / 26 + 1, char('a' + (n - 1) % 26)) : roemisch(n);
  return grosse ? gross(text) : text;
}

Beschriftungen beschriftungenFuer(int start, int ende, NummernStil stil, const std::string& praefix, int erste) {
  Beschriftungen aus;
  const bool keine = stil == NummernStil::keiner && praefix.empty();
  for (int i = start; i <= ende; ++i)
    aus.push_back(keine ? std::nullopt : std::optional(praefix + nummerText(stil, erste + i - start)));
  return aus;
}

Beschriftungen ohneSeitenzahlen(Beschriftungen beschriftungen) {
  const auto istZahl = [](const auto& text) { return text && ganzLesen(*text).has_value(); };
  // One plain number that differs from its page's leaves all labels as they are, so this check
  // must be complete before the first one is removed.
  for (size_t i = 0; i < beschriftungen.size(); ++i)
    if (istZahl(beschriftungen[i]) && *beschriftungen[i] != std::to_string(i + 1)) return beschriftungen;
  for (auto& b : beschriftungen)
    if (istZahl(b)) b.reset();
  return beschriftungen;
}

std::vector<LabelBereich> bereicheAus(const Beschriftungen& beschriftungen) {
  std::vector<LabelBereich> aus;
  for (size_t i = 0; i < beschriftungen.size(); ++i) {
    const int seite = int(i);
    // A page without a label is read as its own number, so it can continue a decimal range.
    const std::vector<Lesart> moeglich = lesarten(beschriftungen[i].value_or(std::to_string(seite + 1)));
    // After "u", "v" continues as letter 22, although Roman 5 is its first reading.
    const bool fortgesetzt = !aus.empty() && std::any_of(moeglich.begin(), moeglich.end(), [&](const Lesart& l) {
      return setztFort(aus.back(), l, seite);
    });
    if (!fortgesetzt) aus.push_back({moeglich[0].nummer, moeglich[0].praefix, seite, moeglich[0].stil});
  }
  const bool seitenzahlen = aus.size() == 1 && aus[0] == LabelBereich{};
  return seitenzahlen ? std::vector<LabelBereich>() : aus;
}

}  // namespace ostrel

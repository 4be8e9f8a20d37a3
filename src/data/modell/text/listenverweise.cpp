/*
 * Reads from a text which numbered entries it refers to and which signs its lines begin with.
 * listentextLesen searches a UTF-16 copy, because the places of the matches count in its units,
 * and turns the pieces it cuts out back into UTF-8. A chain such as "Ziffern 3 und 5" becomes one
 * reference per number, all with the same wording; matches that look like headings are dropped.
 * nennt and beginntMit only query this result.
 */
#include "data/modell/text/listenverweise.h"

#include <algorithm>

#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

namespace {

std::string ohneKlammern(std::string_view zeichen) {  // "(b)" -> "b"
  const size_t von = zeichen.find_first_not_of('('), bis = zeichen.find_last_not_of(".)");
  // Without a number or letter nothing is left: for "()" `von` is 1 and `bis` 0. Lower case,
  // because the numbers of the references are stored that way.
  return von > bis || von == zeichen.npos ? "" : klein(std::string(zeichen.substr(von, bis + 1 - von)));
}

std::string form(std::string_view zeichen) {  // "(3)" and "(4)" have the same one
  std::string aus;
  for (const char c : zeichen) {
    const char f = c >= '0' && c <= '9' ? '0' : c == '(' || c == ')' || c == '.' ? c : 'a';
    // Runs shrink to one sign, so "9." and "10." both become "0." and a list keeps its form when
    // its numbers grow longer.
    if (aus.empty() || aus.back() != f) aus += f;
  }
  return aus;
}

// "TOP 4 Haushalt" above its text is a heading, "Ziffer 5 gilt entsprechend" is none.
bool istTitel(std::u16string_view text, const MusterTreffer& m) {
  // A closing dot or bracket, as in "siehe 5.", rules out a heading.
  if (text[m.bis - 1] == '.' || text[m.bis - 1] == ')') return false;
  const auto leer = [](char16_t c) { return c == ' ' || c == '\r'; };
  size_t davor = m.von, danach = m.bis;
  while (davor > 0 && leer(text[davor - 1])) --davor;
  if (davor > 0 && text[davor - 1] != '\n') return false;
  // Over one line break only: after an empty line `davor` stops behind the other break, which
  // WEITER does not match, so no sentence runs on.
  if (davor > 0) --davor;
  while (davor > 0 && leer(text[davor - 1])) --davor;
  static const Muster WEITER("[\\p{Ll},;-]$"), TITEL("^\\s*(?:$|:|[–-]|\\n|\\p{Lu})"), TOP("^TOP\\b"),
      TEIL("^(?:Satz|Abs(?:\\.|atz)|Nr\\.|Nummer|Buchst(?:\\.|abe))\\s*\\w(?!\\p{L})");  // "Ziffer 5 Satz 2 gilt nicht"
  while (danach < text.size() && leer(text[danach])) ++danach;
  // "Satz" has a capital and would otherwise pass for the words of a heading.
  if (TEIL.suchen(text.substr(danach, 14))) return false;
  // Behind a line that ends in a small letter or a comma the sentence goes on: "wie in\nPunkt 5"
  // is a reference. "TOP" is exempt from this.
  return (TOP.suchen(text.substr(m.von, 4)) || !WEITER.suchen(text.substr(davor > 0 ? davor - 1 : 0, davor > 0))) &&
         (danach == text.size() || TITEL.suchen(text.substr(danach, 2)).has_value());
}

}  // namespace

std::string Listentext::nennt(const std::set<std::string>& zeichenDerListe) const {
  std::set<std::string> namen;
  for (const std::string& z : zeichenDerListe) namen.insert(ohneKlammern(z));
  const auto v = std::ranges::find_if(verweise, [&](const Listenverweis& w) { return namen.contains(w.nummer); });
  return v == verweise.end() ? "" : v->wortlaut;
}

bool Listentext::beginntMit(const std::string& naechstes) const {
  // Only the first sign of the same form decides; signs of other lists before it are passed over.
  const auto erstes = std::ranges::find(zeichen, form(naechstes), form);
  return erstes != zeichen.end() && *erstes == naechstes;
}

Listentext listentextLesen(std::string_view text) {
  // A sub-number belongs to what follows the name, so "5.2" refers to entry 5.
  static const std::string NAME = "\\d{1,2}(?!\\d)|[a-z](?![\\p{L}\\d'’])", DAHINTER = "(?:\\.\\d+)*[.)]{0,2}",
                           EINTRAG = "\\(?(?:" + NAME + ")" + DAHINTER,
                           UND =
                               "\\s*(?:,|/|-|–|&|(?:und|bis|oder|sowie|u\\.|and|or|to|through|y|o|et|ou|à|e|ve|i)"
                               "(?!\\p{L}))\\s*",
                           KETTE = "(" + EINTRAG + "(?:" + UND + EINTRAG + ")*)";
  // Single letters count after "lit." as they are, but after the other words only with a bracket.
  // "siehe" and "unter" need a dot or bracket behind the number, or "unter 5 Jahren" would match.
  static const Muster VERWEIS(
      "(?<![\\p{L}\\d])(?:(?:lit|Buchst(?:aben?)?)\\.?\\s*|(?:Ziff(?:er)?n?|Nrn?|Nummern?|Punkt(?:e[ns]?)?|"
      "Pkt|Abs(?:atz(?:es)?|ätzen?)?|Abschnitt(?:e[ns]?)?|Pos(?:ition(?:en)?)?|S(?:atz|ätzen?)|TOP|Klauseln?|"
      "Art(?:ikeln?)?|Schritt(?:e[ns]?)?|Fragen?|nos?|numbers?|items?|sections?|clauses?|steps?|points?|"
      "para(?:graph)?s?|articles?|n[°º]|núm|puntos?|punti|cláusulas?|clausol[ae]|apartados?|alinéas?|étapes?|pontos?|"
      "maddeler|madde|ust|(?:siehe|see|vgl|unter|under)(?=\\.?\\s*\\(?\\w{1,2}[.)])|§+\\s*\\d+[a-z]?(?=\\s*\\())"
      "\\.?\\s*(?=\\(?(?:\\d|[a-z]\\))))" +
          KETTE + "|(?<![\\p{L}\\d])(\\d{1,2})\\.\\s*(?:madde|bent|bend|fıkra)",
      {.ohneGrossKlein = true}),
      NUMMER("\\(?(" + NAME + ")" + DAHINTER + "(?:" + UND + ")?", {.ohneGrossKlein = true}),  // "3 e 5" has no "e"
      ANFANG("^[ \\t]*(\\(?(?:\\d{1,2}|[A-Za-z])[.)])(?=\\s)", {.mehrzeilig = true});
  const std::u16string alles = zuUtf16(text);
  Listentext aus;
  for (const MusterTreffer& m : VERWEIS.alle(alles)) {
    if (istTitel(alles, m)) continue;
    // The first group is the chain behind a word, the second the number before "madde" and the
    // like.
    const auto& gruppe = m.gruppen[m.gruppen[0] ? 0 : 1];
    const std::u16string kette = alles.substr(gruppe->first, gruppe->second - gruppe->first);
    const std::string wortlaut = verbunden(woerter(zuUtf8(alles.substr(m.von, m.bis - m.von))), " ");
    for (const MusterTreffer& n : NUMMER.alle(kette))
      aus.verweise.push_back(
          {klein(zuUtf8(kette.substr(n.gruppen[0]->first, n.gruppen[0]->second - n.gruppen[0]->first))), wortlaut});
  }
  // Kept as written, since beginntMit compares the whole sign.
  for (const MusterTreffer& m : ANFANG.alle(alles))
    aus.zeichen.push_back(zuUtf8(alles.substr(m.gruppen[0]->first, m.gruppen[0]->second - m.gruppen[0]->first)));
  return aus;
}

}  // namespace ostrel

// Amounts as people write them: "1.234,56 €", "(50.00)", "5,00-", "10 000,00". What a file keeps as a number is no such
// text: `zahlLesen` reads it.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ostrel {

struct Betrag {
  double wert = 0;                    // the last mark is the decimal mark: "1.234" is 1.234 …
  std::optional<double> gruppiert{};  // … or 1234, which nobody can tell from the text alone
  int stellen = 0;                    // decimals as written
  char dezimal = 0;                   // the decimal mark that `wert` goes by; 0: the text does not show it
  std::string einheit{};              // "€", "EUR", "%", as written
  std::string seite{};                // "S", "H", "CR", "DR" behind the number; S, DR and CR count as minus

  // What it is where `zeichen` is the decimal mark.
  Betrag mit(char zeichen) const;
};

// The whole text must be one amount. Digits count, no exponents; dates, lists and telephone numbers are none.
std::optional<Betrag> betragLesen(std::string_view text);

// "3½", "1 ¼", "½": points, hours, quantities.
std::optional<Betrag> gemischteZahlLesen(std::string_view text);

// The cells of a table, by row and column, in which "11,9 -" is no debt but a value that is too low, as laboratories
// report them. Their numbers have as many decimals as each needs; amounts that end in their sign have two.
std::set<std::pair<size_t, size_t>> bewerteteZahlen(const std::vector<std::vector<std::string>>& tabelle);

// Those in which "(79.880,12)" is no debt but last year's amount: the heading says so, or a minus stands before others.
std::set<std::pair<size_t, size_t>> eingeklammerteZahlen(const std::vector<std::vector<std::string>>& tabelle);
std::string ohneKlammern(std::string_view text);

// The decimal mark that most of these amounts show; `sonst` when they do not tell.
char dezimalzeichenAus(const std::vector<Betrag>& betraege, char sonst);

}  // namespace ostrel

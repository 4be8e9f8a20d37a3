// A page's text as people read it and search in it: lines go on in the next one, and what people take for the same word
// is the same.
#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ostrel {

// `stelle[i]` is where unit i begins in the page's text, `ende[i]` where it ends.
struct Lesetext {
  std::u16string text{};
  std::vector<int> stelle{}, ende{};
};

enum class Zeilenende {
  leer,       // a blank
  getrennt,   // words that are divided there are whole
  verbunden,  // nothing behind a hyphen or a slash: "123-45-|6789"
};
Lesetext lesetext(std::u16string_view text, Zeilenende zeilenende = Zeilenende::leer);
// As it stands, without the marks that mails put before quoted lines: names and numbers go on behind them.
Lesetext ohneZitatzeichen(std::u16string_view text);
std::vector<Lesetext> lesarten(std::u16string_view text);  // all that differ from one another

using Stellenliste = std::vector<std::pair<int, int>>;  // from … to in a page's text, in its order
// What another reading has found: each place counts once.
void stellenDazu(Stellenliste& alle, Stellenliste neue);

// Whether two texts are the same word: AYDIN and Aydın, Straße and STRASSE, O'Neil and O’Neil. `genau` keeps what only
// the search does not tell apart: case, "ß", "ı" and raised digits.
enum class Faltung { weit, genau };
Lesetext gefaltet(const Lesetext& text, Faltung faltung = Faltung::weit);
std::u16string gefaltet(std::u16string_view text, Faltung faltung = Faltung::weit);

char16_t ohneHochstellung(char16_t c);  // most programs raise a common digit for "m²"; others stay as they are
char16_t hochgestellt(char16_t ziffer);
inline bool istHochgestellt(char16_t c) { return ohneHochstellung(c) != c; }
// Where a number ends before the mark of a footnote: "7⁵" is 7, but "10⁵" is a power, and "9⁹⁹" may be a price.
size_t ohneFussnote(std::u16string_view zahl);

}  // namespace ostrel

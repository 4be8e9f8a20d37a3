// The language of the interface. Texts are written in German in the code; the German text is the key of its
// translations, so `tr` around every text that a user sees is all that a screen needs.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace ostrel {

// The text in the active language, places like "{0}" filled in. "Text##Sinn" is for a word with a second meaning.
// A translation may have plural forms ("1 page", "2 pages"): the value of {0} chooses. Put texts with two numbers
// together: tr("{0} Bereich(e) auf {1} geschwärzt", {n, tr("{0} Seite(n)", {m})}).
std::string tr(std::string_view deutsch, const std::vector<std::string>& werte = {});

// Marks a text that is kept in a table and goes through `tr` where it is shown, so that it gets its translations.
constexpr std::string_view trSpaeter(std::string_view deutsch) { return deutsch; }

// The active language's text of a number with exactly this many decimal places, without grouping.
std::string zahlText(int nachkommastellen, double zahl);
std::string kurzeZahl(double zahl, int nachkommastellen = 1);  // at most so many, without zeros at its end

// A number as people type it. Where a mark can mean two things ("1,250"), the active language decides; for a whole
// number (`ganz`) it groups.
std::optional<double> getippteZahl(std::string_view text, bool ganz = false);
// … or, where that is beyond these limits and the mark can mean two things, what lies between them: "20.125".
std::optional<double> getippteZahl(std::string_view text, bool ganz, double von, double bis);

struct Sprache {
  static const std::vector<std::pair<std::string, std::string>>& namen();  // code and the language's own name, in order
  static void einstellen(std::string kuerzel);  // the user's choice; empty follows the system. Safe from any thread.
  static std::string aktiv();
  static std::string dezimalzeichen();
  static bool rechtstexteEnglisch();
};

}  // namespace ostrel

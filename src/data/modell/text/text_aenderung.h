// A pending change of text that already stands on a page, and how its new lines are broken and set.
#pragma once
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_marken.h"
#include "data/modell/text/texteingaben.h"
#include "grund/geometrie.h"

namespace ostrel {

enum class TextAusrichtung { links, zentriert, rechts, block };

// What makes room for a text that grows: all that stands below it; the same, when its own lines have drawn closer;
// these alone.
enum class Textplatz { ueblich, enger, nurHier };

struct TextZeile {
  PdfRechteck rechteck{};
  std::string text{};

  bool operator==(const TextZeile&) const = default;
};

// A raised or lowered sign among the words of a text, but no part of it: the "2" of "m²".
struct Textzeichen {
  size_t ort = 0;  // the byte of the text that it stands before
  std::string text{};

  bool operator==(const Textzeichen&) const = default;
};

using Textersatz = std::shared_ptr<const std::function<std::string(const std::string&)>>;

struct TextAenderung {
  double einzugLinks = 0;  // indents in points
  double einzugRechts = 0;
  double einzugErsteZeile = 0;
  double abstandDavor = 0;
  bool silbentrennung = false;
  std::optional<TextAusrichtung> ausrichtung{};
  std::optional<double> zeilenabstand{};  // as a multiple of the font size; none keeps the lines' pitch
  std::optional<std::string> schrift{};   // "helvetica", "times", "courier" or a system family; none keeps the font
  std::optional<bool> fett{};
  std::optional<bool> kursiv{};
  bool unterstrichen = false;
  bool durchgestrichen = false;
  std::optional<std::vector<TextZeile>> zeilen{};  // the paragraph as it is now; none: one text object
  PdfRechteck rechteck{};
  std::string alt{};
  std::string neu{};        // line breaks separate paragraphs; may hold text marks
  bool hinterWort = false;  // the only new words were typed behind the one before them, whose look they take
  bool vorWort = false;     // … or together with the one behind them, as a title with its name
  Texteingaben eingaben{};  // where it was typed; none: the texts alone tell what is new
  std::optional<double> groesse{};
  std::optional<uint32_t> farbe{};    // ARGB
  std::vector<PdfRechteck> felder{};  // the page's form fields at that moment: texts end beside them
  // The layers that were hidden then: their texts make no room. None: as they are when the page is written.
  std::optional<std::vector<std::string>> ausgeblendet{};
  Textplatz platz = Textplatz::ueblich;  // the first of these that had room when it was changed
  bool nummernBleiben = false;           // other pages speak of the entries of its list, or go on with it
  Textersatz ueberall{};                 // where all of a word was replaced: the same for what describes pictures

  std::string neuText() const { return ohneMarken(neu); }
  bool mitHochTief() const { return hatMarken(neu); }
  bool mitEinzug() const { return einzugLinks != 0 || einzugRechts != 0 || einzugErsteZeile != 0 || abstandDavor != 0; }
  bool schriftGeaendert() const { return schrift || fett || kursiv; }
  bool mitFormat() const {
    return schriftGeaendert() || ausrichtung || zeilenabstand || unterstrichen || durchgestrichen || mitEinzug() ||
           mitHochTief();
  }

  bool operator==(const TextAenderung&) const = default;
};

// A place where a word may be broken: before the UTF-16 unit `stelle`, with a hyphen when `strich`.
struct Trennstelle {
  int stelle = 0;
  bool strich = true;

  bool operator==(const Trennstelle&) const = default;
};

bool winAnsiReicht(std::string_view text);  // a standard font can show the text

}  // namespace ostrel

// What the tools for a whole bookmark tree work out: contents pages, exports and imports, repeated bookmarks, new
// titles, and the page order that the bookmarks give. Pure functions; the editor applies their results.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/lesezeichen/lesezeichen.h"

namespace ostrel {

struct LesezeichenZeile {
  int tiefe = 0;               // 0 is the top level
  std::optional<int> seite{};  // from 1; none: it leads to no page
  std::string titel{};
  bool operator==(const LesezeichenZeile&) const = default;
};

// The new order of all pages: each top-level bookmark (pages from 0, in bookmark order) brings along the pages up to
// the next bookmarked one.
std::vector<int> seitenNachLesezeichen(const std::vector<int>& starts, int seitenzahl);

struct VerzeichnisEintrag {
  int blatt = 0;  // from 0
  bool fett = false;
  std::optional<int> seite{};  // in the document as it is before the sheets are put in
  std::string titel{};
  double x = 0, y = 0;  // points from the left and the upper edge
};
struct Verzeichnis {
  int blaetter = 1;
  std::vector<VerzeichnisEintrag> eintraege{};
  double zeilenhoehe = 17.05;
};
constexpr double VERZEICHNIS_RAND = 56;
Verzeichnis verzeichnisSetzen(const std::vector<LesezeichenZeile>& zeilen, double seitenhoehe);

std::string lesezeichenAlsText(const std::vector<LesezeichenZeile>& zeilen);
// `pfad` is what the links lead to, beside the page.
std::string lesezeichenAlsHtml(const std::vector<LesezeichenZeile>& zeilen, std::string_view pfad,
                               std::string_view titel);
std::vector<LesezeichenZeile> lesezeichenAusText(std::string_view text, int seitenzahl);

// Those that repeat one before, each with the one that it repeats.
std::map<size_t, size_t> lesezeichenDuplikate(const std::vector<LesezeichenZeile>& zeilen);
// Without these bookmarks. What was below one goes to the bookmark named beside it, or else moves up one level.
std::vector<Lesezeichen> lesezeichenEntfernen(const std::vector<Lesezeichen>& baum,
                                              const std::map<size_t, std::optional<size_t>>& weg);

struct TitelAenderung {
  std::string davor{}, danach{};
  std::string suchen{}, ersetzen{};           // taken literally
  bool grossKlein = false;                    // the search respects case
  std::optional<std::string> schreibweise{};  // "gross", "klein", "satz", "woerter"
};
std::string titelAendern(const std::string& titel, const TitelAenderung& aenderung);

struct TextZaehlung {
  int woerter = 0, zeichen = 0, ohneLeerraum = 0, zeilen = 0;
  bool operator==(const TextZaehlung&) const = default;
};
TextZaehlung textZaehlen(std::string_view text);

// Groups of equal texts by index, each of at least two.
std::vector<std::vector<int>> gleicheSeiten(const std::vector<std::string>& schluessel);

}  // namespace ostrel

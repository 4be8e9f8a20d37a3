// What a changed text moved on its page, for all that lies on it. In the page space that TextAenderung uses.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/text/text_aenderung.h"
#include "grund/geometrie.h"
#include "grund/matrix.h"

namespace ostrel {

struct Textumzug {
  struct Gruppe {  // what stood in this area went this way
    PdfRechteck bereich{};
    PdfMatrix weg{};

    bool operator==(const Gruppe&) const = default;
  };
  struct Wort {  // of the changed paragraph, in reading order; one that was rewritten is where its successor stands
    PdfRechteck alt{};
    std::optional<PdfRechteck> neu{};  // none: it is gone
    bool anders = false;               // it says something else now

    bool operator==(const Wort&) const = default;
  };
  struct Nummern {                 // of a list that has more or fewer entries now
    std::set<std::string> alte{};  // the signs of those that count otherwise
    std::string danach{};          // the next one would have had this sign
    std::string verweis{};         // the page speaks of one of them with these words: all have kept their signs

    bool operator==(const Nummern&) const = default;
  };
  std::vector<Gruppe> gruppen{};
  std::vector<Gruppe> daneben{};  // the same as far as nothing else stands beside them: notes there belong to the line
  std::vector<Wort> woerter{};
  std::vector<PdfRechteck> bleibt{};                            // what stands in the areas of groups and did not move
  std::vector<Gruppe> versteckt{};                              // texts of hidden layers, and where they went
  std::vector<std::pair<std::string, std::string>> adressen{};  // that the text named, and what it names now
  Nummern nummern{};
  Textplatz platz = Textplatz::ueblich;  // what made room for it
  bool verworfen = false;                // the page could not take the change: the old text stands there
  bool ohnePlatz = false;                // the page is full: texts lie on each other, or reach over its edge

  bool leer() const { return gruppen.empty() && woerter.empty(); }
  bool operator==(const Textumzug&) const = default;
};

}  // namespace ostrel

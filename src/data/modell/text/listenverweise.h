// What a text says of the entries of numbered lists: "see No. 4", "Ziffern 3 bis 5", "§ 7 (2)". Who adds an entry to
// such a list must not send its readers to another one.
#pragma once
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace ostrel {

struct Listenverweis {
  std::string nummer{}, wortlaut{};  // "4", "No. 4"

  bool operator==(const Listenverweis&) const = default;
};

struct Listentext {
  std::vector<Listenverweis> verweise{};
  std::vector<std::string> zeichen{};  // at the beginnings of its lines: "3.", "b)"

  // The words that name one of the entries with these signs; empty: none does.
  std::string nennt(const std::set<std::string>& zeichenDerListe) const;
  // Whether the list that ended before this page goes on here with this sign.
  bool beginntMit(const std::string& naechstes) const;
};

// An empty line ends a paragraph.
Listentext listentextLesen(std::string_view text);

}  // namespace ostrel

// One bookmark of the document. All of them are a flat list in tree order; the levels alone make the tree.
#pragma once
#include <algorithm>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace ostrel {

class PdfDocument;

// A page of an engine document; documents are the same only when they are the same object.
struct SeitenZiel {
  std::shared_ptr<PdfDocument> dokument;
  int seite = 0;  // from 1

  bool operator==(const SeitenZiel&) const = default;
};

// A page that has taken a target's place. What was at (x, y) there is at (x · faktor + dx, y · faktor + dy) here.
struct Ersatzziel : SeitenZiel {
  double faktor = 1, dx = 0, dy = 0;

  using SeitenZiel::operator==;
  bool operator==(const Ersatzziel&) const = default;
};

struct Lesezeichen {
  std::string titel{};
  int tiefe = 0;                 // 0 is the top level
  SeitenZiel ziel{};             // without a page: the inserted file that it came with
  std::optional<double> oben{};  // position on the target's page; none: the page as a whole
  std::optional<double> links{};  // where that is known: it tells which part of a divided page is meant
  std::vector<Ersatzziel> ersatzZiele{};
  std::optional<uint32_t> farbe{};  // ARGB
  bool fett = false;
  bool kursiv = false;
  bool offen = true;     // its children are shown
  std::string aktion{};  // in place of a page, as the file has it (PDF syntax): it opens an address or another file,
                         // runs a script … Bookmarks with neither are headings.

  int objekt = 0;  // in the opened file; 0: it does not stand there

  bool hatSeite() const { return ziel.dokument && ziel.seite > 0; }
  bool zeigtAuf(const SeitenZiel& seite) const {
    return ziel == seite || std::find(ersatzZiele.begin(), ersatzZiele.end(), seite) != ersatzZiele.end();
  }
  Lesezeichen mitErsatz(SeitenZiel seite, double faktor = 1, double dx = 0, double dy = 0) const;
  Lesezeichen mitZiel(SeitenZiel seite) const;  // the replacements of the old target are forgotten

  bool operator==(const Lesezeichen&) const = default;
};

// What the outline in the file says about a bookmark beyond what the engine reports.
struct LesezeichenStil {
  std::optional<uint32_t> farbe{};
  bool fett = false;
  bool kursiv = false;
  bool offen = true;
  std::string titel{};

  bool operator==(const LesezeichenStil&) const = default;
};

// Repairs the levels so that no item is more than one deeper than the one before it. `tiefe` answers an item's level,
// `mitTiefe` a copy with another one.
template <class T, class Tiefe, class MitTiefe>
std::vector<T> tiefenGlaetten(std::vector<T> liste, Tiefe tiefe, MitTiefe mitTiefe) {
  int vorige = -1;
  for (T& eintrag : liste) {
    const int alt = tiefe(eintrag);
    const int neu = std::clamp(alt, 0, vorige + 1);
    if (neu != alt) eintrag = mitTiefe(eintrag, neu);
    vorige = neu;
  }
  return liste;
}
std::vector<Lesezeichen> tiefenGlaetten(std::vector<Lesezeichen> liste);

}  // namespace ostrel

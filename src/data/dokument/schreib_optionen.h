// What one run of the save pipeline does beyond writing the pages with their pending edits.
#pragma once
#include <cstdint>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"

namespace ostrel {

// Maps are keyed by index in the list of entries that is written.
struct SchreibOptionen {
  bool mitAnmerkungen = true;  // false: only what the viewer shows below the application's own annotations
  SeitenStand dokument{};      // where links lead; none: to these pages themselves
  SeitenStand gezaehlt{};      // among which the pages count in texts and messages; none: those of `dokument`
  bool fuerDatei = false;      // pages that go on into the saved file: own links find their targets there
  std::set<int> ohneTags{};    // pages that have theirs already
  std::map<int, std::vector<ObjektAenderung>> objekte{};
  std::map<int, PdfRechteck> zuschnitt{};
  std::map<int, SeitenGroesse> groesse{};
  std::map<int, std::vector<PdfRechteck>> schwaerzung{};
  std::optional<SchwaerzStil> schwaerzStil{};
  bool ohneVerborgenes = false;  // what lies on hidden layers goes
  std::optional<Ueberlagerung> ueberlagerung{};
  bool graustufen = false;
  std::optional<Einfaerbung> einfaerben{};
  std::function<void(BilderErgebnis)> grau{};
  std::map<std::string, std::string> schriften{};
  std::function<void(SchriftErgebnis)> schriftErgebnis{};
  std::optional<BildOptimierung> optimieren{};
  std::function<void(OptimierErgebnis)> optimiert{};
  std::optional<int> alsBildDpi{};
  std::function<void(int seiten)> alsBild{};
  std::function<void(int nummer, int anzahl)> fortschritt{};  // of drawing these pictures
  // Pages that become these pictures.
  Seitenbilder bilder{};
  std::optional<Bytes> schrift{};  // embedded for every text that the application draws itself
  // For pages that come back into the document: links to others lead to empty pages at the end of the file. Hears which
  // pages these stand for, by `PdfBearbeitung::seitenKennung`.
  std::function<void(std::vector<int64_t>)> linkSeiten{};
  // German sentences about what could not be written as wanted; shown to the user after the save.
  std::function<void(std::string)> hinweis{};
};

}  // namespace ostrel

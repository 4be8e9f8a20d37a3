// Which annotations the page and the comment list show.
#pragma once
#include <functional>
#include <set>
#include <string>
#include <string_view>

#include "data/modell/anmerkungen/anmerkung.h"

namespace ostrel {

struct AnzeigeFilter {
  std::set<AnmerkungsArt> arten{};     // hidden kinds
  std::set<std::string> autoren{};     // hidden authors, trimmed
  std::set<KommentarStatus> status{};  // hidden review states
  bool markierteVerbergen = false;
  bool unmarkierteVerbergen = false;
  bool ausAusgeblendetenEbenen = false;  // also show what lies on hidden layers

  bool zeigt(const Anmerkung& a) const;
  bool sichtbar(const Anmerkung& a, const std::function<bool(const std::string&)>& ebeneSichtbar) const;
  bool aktiv() const;

  AnzeigeFilter mitArt(AnmerkungsArt art, bool zeigen) const;
  AnzeigeFilter mitAutor(std::string_view autor, bool zeigen) const;
  AnzeigeFilter mitStatus(KommentarStatus status, bool zeigen) const;

  bool operator==(const AnzeigeFilter&) const = default;
};

}  // namespace ostrel

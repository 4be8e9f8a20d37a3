// What only looks like a term, and is told but not taken: "Zolkiewski", "Mueller", "Lovelace, Ada", a misread account.
// What counts as the same is asked of `Suchbegriff`.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "grund/namensformen.h"
#include "grund/suchbegriff.h"

namespace ostrel {

class AndereSchreibweisen {
 public:
  // `auchNachname`: one who hides "Ada Lovelace" must know where "Frau Lovelace" and "Ada Lovelase" stay.
  explicit AndereSchreibweisen(std::u16string_view begriff, bool auchNachname = false);
  const Suchbegriff& genau(bool erkannt = false) const { return erkannt ? _genauErkannt : _genau; }
  // Where the term itself stands; with `auchNachname` not in longer words, "Huber" in "Hubertus", which are told.
  Stellenliste genaue(std::u16string_view text, bool erkannt = false) const;
  // Besides the places of the term itself. `erkannt`: text recognition has read it.
  bool stehenIn(std::u16string_view text, bool erkannt = false) const;
  // Whether a narrow cell cuts it off: "Ada Lovel", also close to the next one, "Ada LovelRechnung".
  bool abgeschnittenIn(std::u16string_view zelle) const;
  // Where the term begins there, when most of it is left, or its first name and more.
  std::optional<size_t> abgeschnittenAb(std::u16string_view zelle) const;
  // With the last name first, as in lists.
  Stellenliste umgestellt(std::u16string_view text) const;

 private:
  Suchbegriff _genau, _genauErkannt, _ohneAkzente, _ausgeschrieben, _umgestellt, _mitZusatzUmgestellt,
      _umgestelltAusgeschrieben, _nachname, _nachnameAusgeschrieben;
  std::vector<Suchbegriff> _einzelne;  // of a double name
  std::optional<Muster> _nummern;
  bool _auchVertippt;
  std::vector<std::u16string> _namen;  // the term and its last name
  std::vector<Namensformen> _formen;   // of each
};

// "Ada Nowak-Bergmann" goes by either name; nothing for other names and words.
std::vector<std::u16string> einzelneNachnamen(std::u16string_view name);

// What was found already is no word any more.
void verdecken(std::u16string& text, size_t von, size_t bis);

}  // namespace ostrel

/*
 * Finds the built-in legal files by name and turns their text into sections, with the maker's
 * details in place of names in braces. A paragraph that lacks one of its details is left out, and
 * so is a section that has no paragraph left.
 */
#include "screens/rechtstexte.h"

#include <algorithm>
#include <map>

#include "grund/text.h"

namespace ostrel {

std::string_view rechtsDatei(std::string_view name) {
  const auto it =
      std::find_if(rechtsDateien.begin(), rechtsDateien.end(), [&](const auto& d) { return d.name == name; });
  return it == rechtsDateien.end() ? std::string_view() : it->inhalt;
}

std::vector<RechtsAbschnitt> rechtstextLesen(std::string_view text, std::string_view hersteller) {
  std::map<std::string, std::string, std::less<>> werte;
  // Only the first "=" separates, so a value may contain more of them; lines without one are
  // skipped.
  for (const std::string& zeile : geteilt(hersteller, "\n"))
    if (const size_t gleich = zeile.find('='); gleich != std::string::npos)
      werte[zeile.substr(0, gleich)] = ersetzt(getrimmt(zeile.substr(gleich + 1)), "\\n", "\n");

  std::vector<RechtsAbschnitt> aus;
  for (const std::string& roh : geteilt(text, "\n\n")) {
    const std::string absatz = getrimmt(roh);
    if (absatz.starts_with("# ")) {
      aus.push_back({absatz.substr(2), {}});
      continue;
    }
    // Paragraphs before the first heading have no section to go to and are dropped.
    bool ganz = !absatz.empty() && !aus.empty();
    std::string gesetzt = benanntGefuellt(absatz, [&](std::string_view name) -> std::optional<std::string> {
      const auto it = werte.find(name);
      // One unknown or empty value is enough to drop the paragraph: with "tel=" the line "Tel.
      // {tel}" disappears.
      ganz = ganz && it != werte.end() && !it->second.empty();
      return it == werte.end() ? std::string() : it->second;
    });
    if (ganz) aus.back().absaetze.push_back(std::move(gesetzt));
  }
  std::erase_if(aus, [](const RechtsAbschnitt& a) { return a.absaetze.empty(); });
  return aus;
}

}  // namespace ostrel

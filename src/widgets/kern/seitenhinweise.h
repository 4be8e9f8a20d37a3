// What a search may have missed, as sentences behind its message.
#pragma once
#include <set>
#include <string>
#include <string_view>

#include "l10n/lesbar.h"
#include "l10n/sprache.h"

namespace ostrel {

inline std::string aufSeiten(std::string_view was, const std::set<int>& seiten) {
  return seiten.empty() ? "" : ". " + tr(was, {seitenNummern(seiten)});
}
// Pictures of text, and pages that could not be read: nobody has looked there.
inline std::string uebergangen(const std::set<int>& seiten) {
  return aufSeiten(trSpaeter("Nicht durchsucht: Seite {0}"), seiten);
}
inline std::string gelesene(const std::set<int>& seiten) {
  return aufSeiten(trSpaeter("Gescannt und vielleicht falsch gelesen, bitte ansehen: Seite {0}"), seiten);
}

}  // namespace ostrel

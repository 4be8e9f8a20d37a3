/*
 * Gives layers new names that no layer in the list bears yet, neither in the opened file nor as a
 * pending new name. Only `neuerName` is written; `name` stays as it was read.
 */
#include "data/modell/seiten/ebenen.h"

#include <algorithm>

#include "l10n/sprache.h"

namespace ostrel {
namespace {

bool vergeben(const Ebenen& ebenen, std::string_view name) {
  return std::ranges::any_of(ebenen, [&](const Ebene& e) { return e.heisst(name); });
}

}  // namespace

void geleerteUmbenennen(Ebenen& ebenen) {
  int nummer = 0;
  for (Ebene& e : ebenen) {
    if (e.sichtbar) continue;
    std::string neu;
    // The number runs on across layers. If "Ebene 1" is taken, the first hidden layer becomes
    // "Ebene 2".
    do neu = tr("Ebene {0}", {std::to_string(++nummer)});
    while (vergeben(ebenen, neu));
    e.neuerName = neu;
  }
}

void umbenennen(Ebenen& ebenen, Ebene& e, std::string_view neu) {
  std::string name(neu);
  // Counting starts at 2: a second "Plan" becomes "Plan (2)".
  for (int i = 2; vergeben(ebenen, name); ++i) name = std::string(neu) + " (" + std::to_string(i) + ")";
  e.neuerName = std::move(name);
}

bool umbenannt(const Ebenen& ebenen) {
  return std::ranges::any_of(ebenen, [](const Ebene& e) { return !e.neuerName.empty(); });
}

}  // namespace ostrel

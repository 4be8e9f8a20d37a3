// Forms are also filled in over their fields: signatures, photos and typed texts lie as comments on those that they are
// for.
#pragma once
#include <set>
#include <vector>

#include "data/dokument/seiten_eintrag.h"

namespace ostrel {

// What lies in this field of the page; nothing: it is not signed, and nobody has typed over it.
std::vector<AnmerkungPtr> handschriftIn(const SeitenEintrag& seite, const FormFeld& feld);
std::vector<FremdeAnmerkungPtr> fremdeTexteIn(const SeitenEintrag& seite, const FormFeld& feld);  // of other programs
bool vonHand(const SeitenEintrag& seite, const FormFeld& feld);                                   // either
// Pages whose form is signed, but in none of its fields: the line to sign on is often only printed.
std::set<int> danebenUnterschrieben(const SeitenListe& seiten);

}  // namespace ostrel

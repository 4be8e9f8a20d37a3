// Signatures written by hand lie as comments on the fields that they are for.
#pragma once
#include <vector>

#include "data/dokument/seiten_eintrag.h"

namespace ostrel {

// What lies in this field of the page; nothing: it is not signed, or no field for signatures.
std::vector<AnmerkungPtr> handschriftIn(const SeitenEintrag& seite, const FormFeld& feld);

}  // namespace ostrel

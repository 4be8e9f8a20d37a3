// What the check of a document's signatures found.
#pragma once
#include <vector>

#include "data/signatur/signaturen.h"

namespace ostrel {

struct SignaturBefund {
  GefundeneSignatur signatur;
  SignaturPruefung pruefung;
};
Aufgabe<> signaturenZeigen(std::vector<SignaturBefund> befunde);

}  // namespace ostrel

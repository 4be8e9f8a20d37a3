// What the check of a document's signatures found.
#pragma once
#include <optional>
#include <vector>

#include "data/signatur/signaturen.h"

namespace ostrel {

struct SignaturBefund {
  GefundeneSignatur signatur;
  std::optional<SignaturPruefung> pruefung;  // none: it could not be checked
};
Aufgabe<> signaturenZeigen(std::vector<SignaturBefund> befunde);

}  // namespace ostrel

// What new and dragged annotations snap to, as the user chose it.
#pragma once
#include "grund/aufzaehlung.h"

namespace ostrel {

enum class FangSchwelle { niedrig, mittel, hoch };
const std::array<MitgliedTexte, 3>& texte(FangSchwelle);
inline double pixel(FangSchwelle s) { return s == FangSchwelle::niedrig ? 8 : s == FangSchwelle::mittel ? 14 : 22; }

struct FangOptionen {
  bool an = false;
  bool gitter = true;
  bool nurGitterSchnitt = false;  // to the crossings of the grid only
  bool hilfslinien = true;
  bool objekte = true;
  bool nurAnmerkungen = false;  // not to the lines of the page's own content
  bool endpunkt = true;
  bool kante = true;
  bool mittelpunkt = true;
  bool zentriert = true;
  bool schnittpunkt = true;
  FangSchwelle schwelle = FangSchwelle::niedrig;
  bool markierung = true;  // show where it snapped

  bool operator==(const FangOptionen&) const = default;
};

}  // namespace ostrel

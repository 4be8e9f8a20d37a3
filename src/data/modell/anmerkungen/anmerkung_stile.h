// Review states, line ends, blend modes and icons of annotations. See aufzaehlung.h for their names and labels.
#pragma once
#include "grund/aufzaehlung.h"

namespace ostrel {

enum class KommentarStatus { keiner, angenommen, abgelehnt, abgebrochen, erledigt };

enum class Linienende {
  keine,
  quadrat,
  kreis,
  diamant,
  offenerPfeil,
  geschlossenerPfeil,
  querstrich,
  offenerPfeilUmgedreht,
  geschlossenerPfeilUmgedreht,
  schraegstrich,
};

enum class Mischmodus {
  multiplizieren,
  normal,
  bildschirm,
  ueberlagerung,
  abdunkeln,
  aufhellen,
  farbeAusbleichen,
  farbeEinbrennen,
  hartesLicht,
  weichesLicht,
  differenz,
  exklusion,
  farbton,
  saettigung,
  farbe,
  leuchtkraft,
};

enum class NotizSymbol {
  kommentar,
  notiz,
  hilfe,
  schluessel,
  absatz,
  neuerAbsatz,
  einfuegen,
  haken,
  kreis,
  kreuz,
  fadenkreuz,
  zeigerRechts,
  pfeilRechts,
  pfeilOben,
  pfeilLinksOben,
  stern,
};

enum class AnhangSymbol { bueroklammer, stecknadel, diagramm, etikett };

const std::array<MitgliedTexte, 5>& texte(KommentarStatus);
const std::array<MitgliedTexte, 10>& texte(Linienende);
const std::array<MitgliedTexte, 16>& texte(Mischmodus);
const std::array<MitgliedTexte, 16>& texte(NotizSymbol);
const std::array<MitgliedTexte, 4>& texte(AnhangSymbol);

// Words from files; what is unknown gives the first member.
KommentarStatus kommentarStatusAusPdf(std::string_view wort);  // blanks and case do not matter
inline Linienende linienendeAusPdf(std::string_view name) {
  return ausPdf<Linienende>(name).value_or(Linienende::keine);
}
inline NotizSymbol notizSymbolAusPdf(std::string_view name) {
  return ausPdf<NotizSymbol>(name).value_or(NotizSymbol::kommentar);
}
inline AnhangSymbol anhangSymbolAusPdf(std::string_view name) {
  return ausPdf<AnhangSymbol>(name).value_or(AnhangSymbol::bueroklammer);
}

bool geschlossen(Linienende ende);  // the shapes that take a fill colour

}  // namespace ostrel

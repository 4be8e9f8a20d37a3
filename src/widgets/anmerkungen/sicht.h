// The page of an editor as the user sees it now.
#pragma once
#include "data/modell/seiten/seiten_sicht.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

inline SeitenSicht sichtAuf(const EditorKontext& e, int seite) {
  if (seite < 0 || seite >= e.bearbeitung->seitenzahl()) return {};
  SeitenSicht sicht = sichtVon(*e.eintrag(seite)->seite);
  sicht.drehung = (sicht.drehung + e.ansicht.drehung) & 3;
  return sicht;
}

}  // namespace ostrel

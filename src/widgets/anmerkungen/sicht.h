// The page of an editor as the user sees it now.
#pragma once
#include "data/modell/seiten/seiten_sicht.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

inline SeitenSicht sichtAuf(const EditorKontext& e, int seite) {
  if (seite < 0 || seite >= e.bearbeitung->seitenzahl()) return {};
  const PdfPage& p = *e.eintrag(seite)->seite;
  const Seitenmasse m = ungedrehteGroesse(p);
  return {(int(p.rotation()) + e.ansicht.drehung) & 3, m.breite, m.hoehe};
}

}  // namespace ostrel

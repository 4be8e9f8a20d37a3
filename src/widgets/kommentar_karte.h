// The card of one comment in the list: what it says, its replies, and the controls to work on it.
#pragma once
#include <functional>

#include "widgets/kommentar_karten.h"

namespace ostrel {

struct KommentarKartenArt {
  const KommentarEintrag& eintrag;
  KommentarKarten::Karte& karte;
  bool hervorgehoben = false;
  KartenAnsicht ansicht{};
  std::string suche{};
  Rueckruf<> antippen{}, beiMarkiert{}, beiGesperrt{}, beiAntwort{};
  Rueckruf<Rechteck> menue{};  // beside the card's button
};
Knoten KommentarKarte(const KommentarKartenArt& art);

}  // namespace ostrel

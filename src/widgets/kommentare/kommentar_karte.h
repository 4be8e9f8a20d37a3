// The card of one comment in the list: what it says, its replies, and the controls to work on it.
#pragma once
#include <string>

#include "oberflaeche/knoten.h"
#include "widgets/kommentare/kommentar_karten.h"

namespace ostrel {

struct KommentarKartenArt {
  const KommentarEintrag& eintrag;
  const KommentarKarten::Karte& karte;
  bool hervorgehoben = false;
  bool aenderbar = true;  // the document takes comments
  KartenAnsicht ansicht{};
  std::string suche{};
  Rueckruf<> antippen{}, beiMarkiert{}, beiGesperrt{}, beiAntwort{};
  Rueckruf<> verlassen{};      // somebody is done with typing: the focus goes on
  Rueckruf<Rechteck> menue{};  // beside its button
};
Knoten KommentarKarte(const KommentarKartenArt& art);

}  // namespace ostrel

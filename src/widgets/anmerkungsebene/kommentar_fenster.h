// The small window over a page that shows the comment of one annotation: text, replies, check mark and lock. It changes
// nothing itself; texts live in the handles of whoever shows it.
#pragma once
#include <functional>

#include "data/modell/anmerkungen/anmerkung.h"
#include "oberflaeche/knoten.h"

namespace ostrel {

constexpr int KOMMENTAR_FENSTER_BREITE = 260;

struct KommentarFensterArt {
  AnmerkungPtr anmerkung;
  TextSteuerung text, antwort;
  FokusGriff textFokus, antwortFokus;
  bool antwortOffen = false;
  std::function<void()> beiAntwortOffen, beiSenden;
  std::function<void(bool)> beiMarkiert, beiGesperrt;
  std::function<void()> beiSchliessen;
  std::function<void()> beiEscape;                      // in the text: others get the keys
  std::function<void(Punkt)> beiMenue{};                // none: no menu
  std::function<void(double dx, double dy)> beiZiehen;  // the way since the press on the title
  std::function<void()> beiZiehenEnde;
};
Knoten KommentarFenster(KommentarFensterArt art);

}  // namespace ostrel

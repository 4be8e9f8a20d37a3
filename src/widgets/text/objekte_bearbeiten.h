// Changing the things that a page itself is made of: texts, drawings, pictures. The user marks some on one page and
// chooses what happens to them, again and again until it is done.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "widgets/anmerkungsebene/platz_aufziehen.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class ObjektBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> bearbeiten();
  Aufgabe<> schleife(int64_t kennung, std::vector<SeitenObjekt> gewaehlt);
  Aufgabe<bool> aendern(int64_t kennung, std::vector<ObjektAenderung> aenderungen);
  Aufgabe<std::vector<SeitenObjekt>> lesen(int64_t kennung);
  void rahmen(int64_t kennung, const std::vector<SeitenObjekt>& objekte);
  std::optional<Rechteck> imFenster(int64_t kennung, const std::vector<SeitenObjekt>& objekte) const;
};

}  // namespace ostrel

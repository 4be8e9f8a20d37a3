// Finds pages by what is on them: equal ones, blank ones, those with comments or pictures; and takes stamps from pages.
#pragma once
#include <string>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SeitenSuche : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  Aufgabe<> doppelteMarkieren();
  Aufgabe<> doppelteSeiten();  // shows them first
  Aufgabe<> leereLoeschen();
  Aufgabe<> nachLesezeichenOrdnen();
  // "alle", "anmerkungen", "felder", "text", "bilder", "verweise", "suche", "lesezeichen"
  Aufgabe<> nachInhaltMarkieren(std::string inhalt);

  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<std::optional<std::vector<std::vector<int>>>> doppelte();
  Aufgabe<SeitenWahl> mit(std::string inhalt, SeitenStand seiten);
};

}  // namespace ostrel

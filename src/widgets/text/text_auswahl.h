// What is done with text that the user has selected on the pages: marks, corrections, a search. And with the text of
// the whole document: terms of a list are highlighted.
#pragma once
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class TextAuswahlBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  // The selected lines of a page, from top to bottom; none where only blanks are selected.
  struct SeitenZeilen {
    int seite = 0;
    std::vector<PdfRechteck> zeilen{};
    int drehung = 0;  // of the text, in quarter turns
  };
  using Zeilen = std::vector<SeitenZeilen>;
  Aufgabe<Zeilen> zeilen();
  struct Ziel {
    int seite = 0;
    double oben = 0;
  };
  Aufgabe<std::optional<Ziel>> ziel();  // for a bookmark to the selection

  Aufgabe<> markieren(AnmerkungsArt art, std::string text = {});  // one mark for each page, one undo step
  Aufgabe<> einfuegen();                                          // asks for text that is missing behind it
  Aufgabe<> ersetzen();                                           // asks for text in its place
  Aufgabe<> kommentieren();
  Aufgabe<> suchen();

  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> begriffe();
};

}  // namespace ostrel

// Commands on the document as a whole: its properties, transitions and size, and pictures of a part of a page.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class DokumentBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

 private:
  Aufgabe<> eigenschaften();
  Aufgabe<> uebergaenge();
  Aufgabe<> platzbedarf();
  Aufgabe<> schnappschuss();
  Aufgabe<> woerterZaehlen();
};

}  // namespace ostrel

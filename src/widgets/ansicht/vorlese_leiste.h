// Reading the document aloud: the commands that start it, and the bar with its controls.
#pragma once
#include "data/plattform/vorlesen.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class VorleseTeil : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  Aufgabe<> seiteVorlesen();    // and all that follow
  Aufgabe<> auswahlVorlesen();  // the selected text

  void start() override;
  void ende() override;
  std::vector<Befehl> befehle() override;
  Knoten bauen(EditorPlatz platz) override;

 private:
  Aufgabe<> lesen(std::vector<LeseStueck> stuecke, std::function<Aufgabe<std::vector<LeseStueck>>()> mehr = {});
  std::string sprache() const;
  std::shared_ptr<Vorlesen> _vorlesen = std::make_shared<Vorlesen>();
  Abo _abo;
};

}  // namespace ostrel

// Save and save as. What must be settled before (empty required fields, pending redactions) the other parts ask.
#pragma once
#include "widgets/editor_kontext.h"

namespace ostrel {

class SpeicherBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

  // End when saved or given up; the document's unsaved state tells which.
  Aufgabe<> speichern();
  Aufgabe<> speichernUnter();

 private:
  Aufgabe<bool> darfSpeichern();
  Aufgabe<> schreiben(std::string ziel);
  // Edits made while the file was written stay unsaved.
  std::function<void()> merker() const;
};

}  // namespace ostrel

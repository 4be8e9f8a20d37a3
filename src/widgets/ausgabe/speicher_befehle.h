// Save and save as, with what must be settled before: fields still being filled in, empty required fields, and areas
// that are marked for redaction.
#pragma once
#include <string>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SpeicherBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;
  Aufgabe<bool> vorDemSpeichern() override;

  Aufgabe<bool> darfSpeichern();  // all parts have settled what must be settled before; false: not now
  // End when saved or given up; the document's unsaved state tells which.
  Aufgabe<> speichern();
  Aufgabe<> speichernUnter();

 private:
  Aufgabe<bool> darfErsetzen();
  Aufgabe<bool> pflichtfelderPruefen();
  Aufgabe<bool> verlustePruefen();
  Aufgabe<> schreiben(std::string ziel);
  // Edits made while the file was written stay unsaved.
  std::function<void()> merker() const;

  std::vector<std::string> _bekannteVerluste;
};

}  // namespace ostrel

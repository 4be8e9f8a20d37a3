// Save and save as, with what must be settled before: fields still being filled in, empty required fields, and areas
// that are marked for redaction.
#pragma once
#include <string>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

// What a question calls the output that it holds up.
enum class Ausgabeart { speichern, exportieren, senden, drucken };

class SpeicherBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;
  Aufgabe<bool> vorDemSpeichern() override;

  Aufgabe<bool> darfSpeichern();  // all parts have settled what must be settled before; false: not now
  // End when saved or given up; the document's unsaved state tells which.
  Aufgabe<> speichern();
  Aufgabe<> speichernUnter();

  std::string basisName() const;  // the document's, without ".pdf"
  // Before every other output than saving: what is being typed is taken over, areas marked for redaction are settled.
  Aufgabe<bool> darfAusgeben(Ausgabeart art);

 private:
  Aufgabe<bool> darfErsetzen();
  Aufgabe<bool> pflichtfelderPruefen();
  Aufgabe<bool> schwaerzungenPruefen(Ausgabeart art = Ausgabeart::speichern);
  Aufgabe<bool> signaturenPruefen();
  Aufgabe<> schreiben(std::string ziel);
  // Edits made while the file was written stay unsaved.
  std::function<void()> merker() const;
};

}  // namespace ostrel

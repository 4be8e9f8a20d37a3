// Filling in form fields that are not typed into on the page: boxes, choices, dates and buttons.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class FormularBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;

 private:
  Aufgabe<> antippen(FormFeldPtr feld);
  Aufgabe<> ausfuehren(std::string aktion);  // of a button
  void setzen(const FormFeldPtr& feld, const std::string& wert);
};

// The new value of a date, menu, list or text; nothing when it was cancelled.
Aufgabe<std::optional<std::string>> feldWertErfragen(FormFeldPtr feld);

}  // namespace ostrel

// The scale of measurements: chosen for a page or all pages, or found with a line of known length.
#pragma once
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class AnmerkungsSteuerung;

class MassstabBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  double jetzt() const;  // 1 : this, on the current page
  Aufgabe<> waehlen();
  void kalibrieren();
  std::vector<Befehl> befehle() override;

 private:
  AnmerkungsSteuerung& st() const;
  std::optional<double> derSeite() const;  // none: not set for the page
  void setzen(int seite, double massstab, bool alle);
};

}  // namespace ostrel

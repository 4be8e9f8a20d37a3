// The commands that change what pages look like: their size, their content, what lies behind and above it; and those
// that write such pages into another file.
#pragma once
#include <functional>
#include <optional>
#include <string>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SeitenUmbau : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;

  Aufgabe<> groesseAendern(SeitenWahl seiten);
  Aufgabe<> zuschneiden(SeitenWahl seiten);
  Aufgabe<> normalisieren();
  Aufgabe<> alsBild(SeitenWahl seiten);

  Aufgabe<> ueberlagern();
  Aufgabe<> hintergrund();
  Aufgabe<> zusatz(bool wasserzeichen);

  Aufgabe<> einfaerben();
  Aufgabe<> graustufen();
  Aufgabe<> optimieren();
  Aufgabe<> scansAufbereiten();
  Aufgabe<> geradeRichten();

  Aufgabe<> proBlatt();
  Aufgabe<> pdfA();

  std::vector<Befehl> befehle() override;

 private:
  std::string umfang(const SeitenWahl& seiten) const;
};

}  // namespace ostrel

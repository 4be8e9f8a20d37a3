// Signing the document, checking its signatures and taking them out.
#pragma once
#include <set>
#include <string>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SignaturBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  std::vector<Befehl> befehle() override;

  // The document stays as it is: the signed one is a file of its own, which opens in a tab.
  Aufgabe<> signieren();
  Aufgabe<> signaturenPruefen();
  Aufgabe<> signaturenLoeschen();
  Aufgabe<> sammelUnterschrift();  // the selected annotations go to other files, too

 private:
  Aufgabe<std::optional<std::set<int>>> seitenWaehlen(int seite);
  Aufgabe<bool> ohneGebrochene();  // false: the user thought better of it

  std::string _seitenWahl = "diese", _seitenText;  // of the last time
};

}  // namespace ostrel

// Save and save as, with what must be settled before: fields still being filled in, empty required fields, and areas
// that are marked for redaction.
#pragma once
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "widgets/kern/editor_kontext.h"

namespace ostrel {

class SpeicherBefehle : public EditorTeil {
 public:
  using EditorTeil::EditorTeil;
  void start() override;
  std::vector<Befehl> befehle() override;
  Aufgabe<bool> vorDemSpeichern() override;

  Aufgabe<bool> darfSpeichern();  // all parts have settled what must be settled before; false: not now
  // False: given up, or failed.
  Aufgabe<bool> speichern();
  Aufgabe<bool> speichernUnter();
  // Shows what saves left out, and waits until it was read: this document may be its last copy. False: there is
  // nothing.
  Aufgabe<bool> hinweiseLesen();

  std::function<Aufgabe<std::string>()> geschwaerztesHinweis{};  // on what a redaction has left elsewhere

 private:
  enum class Ziel { hier, anderswo, keines };
  Aufgabe<Ziel> zielKlaeren();
  Aufgabe<bool> schreibenNach(std::string ziel);
  Aufgabe<> vomMenschen(bool unter);
  bool frei() const;  // no work is going on but a save: that can be given up or done again
  Aufgabe<bool> pflichtfelderPruefen();
  Aufgabe<bool> verlustePruefen();
  Aufgabe<> schreiben(std::string ziel);
  Aufgabe<std::string> nichtGezeigtes(bool kopie);
  Aufgabe<> einsetzen(std::string ziel, Bytes pdf);
  Aufgabe<bool> keinPlatz(std::string ziel, size_t groesse);
  // Edits made while the file was written stay unsaved.
  std::function<void()> merker() const;

  std::vector<std::string> _bekannteVerluste;
  std::set<std::string> _genanntes;     // of what the file tells though no page shows it
  std::set<AnmerkungPtr> _gepruefte;    // what they cover was told, or they were there before
  std::vector<std::string> _ungelesen;  // what saves left out
  std::optional<Signal<int>> _wirdGelesen;
  std::optional<Signal<int>> _schreibt;  // a save: to be set when it is given up
  bool _haengt = false;                  // it takes long
  bool _nochmal = false;                 // somebody wanted another one meanwhile
  size_t _zuGross = 0;                   // the last save found no room for so much
};

}  // namespace ostrel

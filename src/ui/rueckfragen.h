// The short dialogs that commands everywhere share: decide, confirm, tell notes, ask for a password, ask about unsaved
// changes.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "grund/aufgabe.h"
#include "oberflaeche/bausteine.h"

namespace ostrel {

struct Antwortknopf {
  std::string id, text;
  KnopfStil stil = KnopfStil::schlicht;
};
struct Entscheidung {
  std::string titel, text;
  std::vector<Antwortknopf> antworten;
  std::string abbrechen{};   // empty: "Abbrechen"
  bool auswaehlbar = false;  // the text, to be copied
  std::string dokument{};    // its name, shown below the title unless the text has it
};
// The id of the chosen button; empty for "Abbrechen" and a closed dialog.
Aufgabe<std::string> entscheiden(Entscheidung frage);

// False for "Abbrechen", Escape and a tap outside. `ok` is shown as it is. With KnopfStil::gefahr, for what nothing
// brings back, Enter keeps things as they are.
Aufgabe<bool> bestaetigen(std::string text, std::string titel, std::string ok = "OK", std::string dokument = {},
                          KnopfStil stil = KnopfStil::gefuellt);
Aufgabe<> hinweiseZeigen(std::vector<std::string> hinweise, std::string titel, std::string dokument = {});

// The password of a protected PDF; from the second attempt on it says that the last one was wrong.
Aufgabe<std::optional<std::string>> passwortErfragen(std::string name, int versuch);

enum class UngespeichertWahl { speichern, verwerfen, abbrechen };
struct UngespeichertArt {
  std::string titel, text;
  std::string darunter = {};       // which documents, when the text does not say it
  std::string verwerfenText = {};  // empty: "Nicht speichern"
  std::string verwerfenSchluessel = "verwerfen";
};
Aufgabe<UngespeichertWahl> ungespeichertFragen(UngespeichertArt art);

}  // namespace ostrel

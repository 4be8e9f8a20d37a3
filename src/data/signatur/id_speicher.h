// The folder of digital IDs that were made here, and the passwords that the user typed since the program started.
#pragma once
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "data/signatur/pfx.h"

namespace ostrel {

struct DigitaleId {
  std::string datei;  // path
  Bytes daten;
  std::string gueltigBis;  // "06.01.2030"
  std::string name;
};

struct DigitaleIdSpeicher {
  static Aufgabe<std::vector<DigitaleId>> laden();                     // never fails: what cannot be read is missing
  static Aufgabe<std::string> ablegen(std::string name, Bytes daten);  // answers the new file's path
  static Aufgabe<> loeschen(std::string datei);
};

class KennwortTresor {  // in memory only
 public:
  static KennwortTresor& instanz();
  std::optional<Kennwort> lesen(const Bytes& id) const;
  void merken(const Bytes& id, Kennwort kennwort);
  void vergessen(const Bytes& id);

 private:
  std::map<std::string, Kennwort> _kennwoerter;  // by the file's SHA-256 sum
};

}  // namespace ostrel

// What the application does with a document's file apart from reading and saving it, and how an attachment reaches
// another program. Actions that start a desktop program answer whether it worked; the others throw DateiFehler.
#pragma once
#include <functional>
#include <string>

#include "grund/aufgabe.h"
#include "grund/bytes.h"

namespace ostrel {

enum class NamensFehler { keiner, leer, zeichen };

struct DateiAktionen {
  static std::string dateiname(const std::string& pfad);  // after the last "/" or "\"
  static std::string ordnerVon(const std::string& pfad);
  static std::string basisname(const std::string& name);  // without its extension
  static NamensFehler namePruefen(const std::string& name);

  static Aufgabe<bool> inPapierkorb(std::string pfad);
  static Aufgabe<bool> imOrdnerZeigen(std::string pfad);
  // Both answer the new path and never replace another file.
  static Aufgabe<std::string> verschieben(std::string pfad, std::string zielordner);
  static Aufgabe<std::string> umbenennen(std::string pfad, std::string neuerName);
};

// A file name that every common file system takes, and that reads as what it is: forbidden characters become "_", those
// that turn the writing round ("exe.pdf" for "fdp.exe") go; at most 80 characters and an extension.
std::string sichererDateiname(const std::string& name);

bool anhangOeffenbar(const std::string& name);  // false for what the system might run
Aufgabe<bool> dateiMitProgrammOeffnen(std::string pfad);
Aufgabe<bool> anhangMitProgrammOeffnen(std::string name, Bytes inhalt);
void anhaengeAufraeumen();  // deletes what was made for this by programs that ended without doing so

// Replaced by tests.
inline std::function<std::string()> anhangOrdner;  // default: a private folder below the temporary one
inline std::function<Aufgabe<bool>(std::string pfad)>
    mitStandardProgramm;  // default: the desktop's program for this file

}  // namespace ostrel

// What a code or a table is to hold.
#pragma once
#include <optional>
#include <string>

#include "data/bilder/barcode_bild.h"
#include "data/modell/seiten/seiten_text.h"
#include "grund/aufgabe.h"

namespace ostrel {

struct CodeOptionen {
  CodeArt art = CodeArt::qr;
  std::string daten;  // never empty
};
Aufgabe<std::optional<CodeOptionen>> codeDialog(std::string vorschlag);
Aufgabe<std::optional<TabellenVorlage>> tabellenDialog();

}  // namespace ostrel

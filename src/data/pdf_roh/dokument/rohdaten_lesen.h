// What the engine does not tell about a document that is being opened: layers, reading aid, scales, form scripts.
#pragma once
#include <memory>
#include <optional>
#include <string>

#include "data/modell/formular/formular_skripte.h"
#include "data/modell/seiten/ebenen.h"
#include "data/modell/seiten/lesehilfe.h"
#include "data/modell/seiten/messbereich.h"
#include "data/pdf_roh/datei/pdf_datei.h"
#include "data/pdf_roh/dokument/pdf_seitenuebergang.h"
#include "grund/aufgabe.h"

namespace ostrel {

struct Rohdaten {
  std::shared_ptr<const PdfDatei> datei;  // for all later readers of the same file; absent when it cannot be read
  int seiten = 0;                         // 0 as well when they cannot be told apart by their objects
  Ebenen ebenen;
  Lesehilfe lesehilfe;
  Messbereiche massstaebe;
  FormularSkripte skripte;
  std::optional<Seitenuebergang> uebergang;  // of the first page that has one
};

// Neither fails: what cannot be read is empty.
Aufgabe<Rohdaten> rohdatenLesenAsync(Bytes bytes, std::string kennwort = {});

}  // namespace ostrel

// What opening a file yields, for a new document as for pages that come into an open one.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/pdf_roh/dokument/rohdaten_lesen.h"
#include "data/pdf_roh/seiten/beitritt.h"
#include "data/pdfium/anhang.h"
#include "data/pdfium/anmerkungen_lesen.h"
#include "engine/dokument.h"
#include "grund/fehler.h"

namespace ostrel {

struct LadeSatz {
  std::shared_ptr<PdfDocument> dokument{};
  Rohdaten rohdaten{};
  SeitenListe eintraege{};
  std::map<int, EigeneStellen> eigeneStellen{};  // by page index
  std::vector<AnhangPtr> anhaenge{};
  std::map<std::string, std::string> metadaten{};
  std::optional<std::string> kennwort{};  // that opened the file
};

// A file that forbids copying stays by itself: in another document its pages would be free.
struct KopierenVerboten : ZustandFehler {
  KopierenVerboten();
};

// `beitritt`: its pages are to join a document that has these names already.
Aufgabe<LadeSatz> laden(Bytes daten, std::string name, PdfDocument::PasswordProvider passwort = {},
                        std::optional<Vergeben> beitritt = {});

Aufgabe<Bytes> leeresPdf(double breite, double hoehe, int anzahl = 1);  // blank pages, in points

}  // namespace ostrel

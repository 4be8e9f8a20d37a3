// What opening a file yields, for a new document as for pages that come into an open one.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/pdf_roh/dokument/rohdaten_lesen.h"
#include "data/pdfium/anhang.h"
#include "data/pdfium/anmerkungen_lesen.h"
#include "engine/dokument.h"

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

// `vergeben`: names of form fields that the file's own ones must not have.
Aufgabe<LadeSatz> laden(Bytes daten, std::string name, PdfDocument::PasswordProvider passwort = {},
                        std::set<std::string> vergeben = {});

Aufgabe<Bytes> leeresPdf(double breite, double hoehe, int anzahl = 1);  // blank pages, in points

}  // namespace ostrel

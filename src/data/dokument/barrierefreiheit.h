// Whether people who have a document read to them can use it: what its file says about structure, language, title,
// fonts and form fields.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

enum class PruefStand { ok, warnung, fehler };

struct PruefBefund {
  std::string id, titel, hinweis;
  PruefStand stand = PruefStand::ok;
  bool behebbar = false;  // the program can mend it
};

struct PruefSeiten {
  int anzahl = 0;
  std::vector<int> ohneText{};  // indices
};
std::vector<PruefBefund> barrierefreiheitPruefen(const PdfObjekte& datei, const PruefSeiten& seiten,
                                                 const std::string& titel);

std::string spracheVorschlag();  // "de-DE": the language of the program
// What a file may call its language: "en_gb" is "en-GB", and so is what people write, such as "Englisch" ("en"). Nothing
// for what screen readers would not know.
std::optional<std::string> sprachkennung(const std::string& eingabe);

}  // namespace ostrel

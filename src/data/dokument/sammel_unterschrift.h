// Puts annotations of the open document, a signature above all, at the same place of other PDF files.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/anmerkungen/anmerkung_anordnen.h"
#include "grund/aufgabe.h"
#include "grund/aufzaehlung.h"
#include "grund/bytes.h"

namespace ostrel {

enum class SammelSeite { gleicheNummer, ersteSeite, letzteSeite, alleSeiten };
const std::array<MitgliedTexte, 4>& texte(SammelSeite);

struct SammelVorlage {
  std::vector<AnmerkungPtr> anmerkungen;
  SeitenSicht sicht;  // of their page
  int seite = 0;
};

struct SammelDatei {
  Bytes daten;
  std::string name;
  std::optional<std::string> fehler{};  // of a result: then it has no data
  std::string hinweis{};                // of a result: what did not come as wanted
};

// One result for each file. `fortschritt` gets the number of the next one, from 1, and its name.
Aufgabe<std::vector<SammelDatei>> sammelUnterschreiben(std::vector<SammelDatei> dateien, SammelVorlage vorlage,
                                                       bool abflachen, SammelSeite wo, std::string zusatz,
                                                       std::function<void(int, const std::string&)> fortschritt);

}  // namespace ostrel

// The comments of a document as a new PDF to print or pass on: a numbered list, alone or beside pictures of the pages.
#pragma once
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "data/dokument/seiten_auswahl.h"
#include "data/dokument/seiten_eintrag.h"
#include "data/satz/satz.h"
#include "grund/aufgabe.h"
#include "grund/json_vor.h"

namespace ostrel {

enum class ZfLayout { nurAnmerkungen, verbindungslinien, durchnummeriert };
enum class ZfOrdnung { seite, art, autor, datum, betreff, farbe, status };
enum class ZfPapier { a4, a3, letter };
enum class ZfBereich { alle, aktuelle, bereich };

const std::array<MitgliedTexte, 3>& texte(ZfLayout);
const std::array<MitgliedTexte, 7>& texte(ZfOrdnung);
const std::array<MitgliedTexte, 3>& texte(ZfPapier);

struct ZusammenfassungsOptionen {
  std::string titel = "{datei}";
  std::optional<ZfOrdnung> gruppe{};
  ZfOrdnung sortierung = ZfOrdnung::seite;
  bool antworten = true, unsichtbare = false;
  // What is said about each comment.
  bool typ = true, seite = false, autor = true, betreff = false, datum = false, status = true, ebene = false;
  bool leereIgnorieren = true;
  ZfBereich bereich = ZfBereich::alle;
  std::string bereichText{};
  SeitenFilter teilmenge = SeitenFilter::alle;
  ZfPapier papier = ZfPapier::a4;
  bool quer = true;
  ZfLayout layout = ZfLayout::durchnummeriert;
  bool neueSeiteJeGruppe = false;

  Json toJson() const;
  static ZusammenfassungsOptionen fromJson(const Json& form);  // what it lacks has its default; the pages are not kept

  satz::Blatt seitenFormat() const;
  std::string titelFuer(const std::string& dateiname) const;
  SeitenWahl seitenAus(int seitenzahl, int aktuelle) const;  // throws FormatFehler

  bool operator==(const ZusammenfassungsOptionen&) const = default;
};

struct ZusammenfassungsZeile {
  std::vector<Antwort> antworten{};
  std::string art{}, autor{}, betreff{};
  std::optional<Zeitpunkt> datum{};
  std::string ebene{};
  std::optional<Farbe> farbe{};
  std::string inhalt{};
  int seite = 0;         // from 0
  std::string status{};  // German
  PdfPunkt stelle{};     // right and down from the upper left corner of the page as it is shown
};

using Sichtbar = std::function<bool(const Anmerkung&)>;
std::vector<ZusammenfassungsZeile> seitenKommentare(const SeitenEintrag& seite, int index, const Sichtbar& sichtbar);
// With headings; without grouping it is one group.
std::vector<std::pair<std::string, std::vector<ZusammenfassungsZeile>>> zusammenfassungsGruppen(
    std::vector<ZusammenfassungsZeile> zeilen, const ZusammenfassungsOptionen& optionen);

// `pdf`: the document as it is saved, for the pictures. Without `seiten` all pages.
Aufgabe<Bytes> kommentarZusammenfassung(Bytes pdf, SeitenListe eintraege, std::string name,
                                        std::function<void(int seite, int seiten)> fortschritt,
                                        ZusammenfassungsOptionen optionen, std::optional<SeitenWahl> seiten,
                                        Sichtbar sichtbar);

}  // namespace ostrel

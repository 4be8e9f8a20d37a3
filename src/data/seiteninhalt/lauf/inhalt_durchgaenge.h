// The passes of `seitenInhaltSchreiben` (seiten_inhalt.h), in their order. Each works on an InhaltLauf and leaves it
// with its changes noted; the frame carries them out. They run on the engine's worker.
#pragma once
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/seiten/seiten_text.h"
#include "data/modell/seiten/seiten_zusatz.h"
#include "data/modell/text/ocr_zeile.h"
#include "data/modell/text/text_aenderung.h"
#include "data/modell/text/textumzug.h"
#include "data/seiteninhalt/lauf/inhalt_auftraege.h"
#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/seiten/seitenbild.h"

namespace ostrel {

void objekteAendern(InhaltLauf& lauf, const std::map<int, std::vector<ObjektAenderung>>& aenderungen);
void seitenTexteSetzen(InhaltLauf& lauf, const std::map<int, std::vector<SeitenText>>& texte);
// `umzuege` learns what each of them moved.
void texteAendern(InhaltLauf& lauf, const std::map<int, std::vector<TextAenderung>>& aenderungen,
                  std::map<int, std::vector<Textumzug>>* umzuege = nullptr);
void reihenZerlegen(InhaltLauf& lauf, int seite);  // rows of a table that are one text become one for each cell
void zusaetzeSetzen(InhaltLauf& lauf, const std::map<int, std::vector<std::pair<SeitenZusatz, std::string>>>& zusaetze,
                    const std::map<int, std::vector<PdfRechteck>>& belegt, const std::optional<Bytes>& schrift);
void textebeneSetzen(InhaltLauf& lauf, const std::map<int, std::vector<OcrZeile>>& zeilen);
void ueberlagern(InhaltLauf& lauf, const Ueberlagerung& ueberlagerung);
BilderErgebnis graustufen(InhaltLauf& lauf);
BilderErgebnis einfaerben(InhaltLauf& lauf, const Einfaerbung& farben);
SchriftErgebnis schriftenErsetzen(InhaltLauf& lauf, const std::map<std::string, std::string>& schriften);
OptimierErgebnis bilderOptimieren(InhaltLauf& lauf, const BildOptimierung& optionen);
// Throws rather than leave anything under a rectangle. Pages whose content cannot be cut with certainty are set as one
// of the `bilder`; answers those that have none yet, and then the file is of no use.
std::set<int> schwaerzen(InhaltLauf& lauf, const std::map<int, std::vector<PdfRechteck>>& flaechen,
                         const SchwaerzStil& stil, const Seitenbilder& bilder);

}  // namespace ostrel

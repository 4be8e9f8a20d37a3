// Form fields and annotations around redacted text: which of them an area takes away, and what they all say in words.
#pragma once
#include <map>
#include <string>
#include <vector>

#include "data/dokument/seiten_eintrag.h"
#include "data/pdf_roh/datei/pdf_objekte.h"

namespace ostrel {

// All that the file tells of them in words.
struct Gesagtes {
  std::vector<std::string> gezeigt{};    // on the page
  std::vector<std::string> verborgen{};  // in notes, answers, choices, hints, hidden fields
  std::vector<std::string> alles() const;
};
Gesagtes gesagtesVon(const FormFeld& feld);
Gesagtes gesagtesVon(const Anmerkung& a);
Gesagtes gesagtesVon(const FremdeAnmerkung& f);
// Of a field that can be seen, the words on its page: not its preset, its hint, or the choices of a closed menu.
std::vector<std::string> worteAufSeite(const FormFeld& feld);

// What signatures and stamps of other programs show stands only in their pictures, whose letters may be words or parts
// of them.
struct Bildtext {
  int seite = 0;
  PdfRechteck ort{};
  std::string dicht{}, getrennt{};
};
std::vector<Bildtext> bildtexte(const PdfObjekte& roh);
std::vector<std::string> bildbeschreibungen(const PdfObjekte& roh);  // read to people who cannot see the pictures

std::vector<PdfRechteck> schwaerzFlaechen(const SeitenEintrag& seite);  // marked there
// Areas that other programs left to be applied, and that are not marked here as well.
std::map<int, std::vector<PdfRechteck>> fremdeVormerkungen(const SeitenListe& seiten);

// Whether an area covers something that the field shows. A field goes as a whole then; one whose empty edge was grazed
// stays. `seitendrehung`: quarter turns of its page.
bool feldGetroffen(const FormFeld& feld, int seitendrehung, const std::vector<PdfRechteck>& flaechen);

struct Mitgehendes {
  std::string name{};                // for people: "Textfeld „Der Zeuge hat am …“"
  std::vector<std::string> texte{};  // what it said
  bool ganzVerdeckt = false;         // nothing of it lies beside the areas
  bool ganzVorgemerkt = false;       // one of them is its very frame, as a search marks it
};
std::vector<Mitgehendes> mitgehendes(const SeitenEintrag& seite);  // with the areas that are marked there
// Photos placed on the page that the marked areas cover in part, with those below them, the lowest first. As parts of
// the page they lose only what lies below the areas. Not those with a comment, or on fields.
std::vector<AnmerkungPtr> angeschnitteneFotos(const SeitenEintrag& seite);

}  // namespace ostrel

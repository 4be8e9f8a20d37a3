// Texts that a form keeps though no field shows them. What some programs wrote for an earlier person as the form's
// preset looks like a real one, and comes back when the form is reset: only people can tell them apart.
#pragma once
#include <string>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

enum class Feldtextart {
  vorgabe,    // what a reset puts into fields in which something else is typed
  auswahl,    // the same of choices, in the form's own words
  versteckt,  // the value of a hidden field
};
struct VerborgenerFeldtext {
  Feldtextart art = Feldtextart::vorgabe;
  std::string text{};                 // as people read it
  std::vector<std::string> felder{};  // by their names
  std::string kurz() const;           // in quotation marks
};
std::vector<VerborgenerFeldtext> verborgeneFeldtexte(const SeitenListe& seiten);
int feldtexteStreichen(PdfBearbeitung& b, const std::vector<VerborgenerFeldtext>& texte);  // in how many fields

// `kurz` of presets that may be somebody's; rates and patterns of dates are the form's own.
std::vector<std::string> getippteVorgaben(const SeitenListe& seiten);
// A sentence for the user about a form that goes out with these; empty when it has none.
std::string vorgabenHinweis(const SeitenListe& seiten);

}  // namespace ostrel

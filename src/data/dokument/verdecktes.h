// Names that people cover with bars, strokes or boxes in place of a redaction: everybody can take these away, or copy
// the text below them.
#pragma once
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

#include "data/dokument/pdf_bearbeitung.h"

namespace ostrel {

// Which own shapes are meant, and on which pages also (without a shape) those of others, bars that are part of the
// page, as office programs write black on black, and what was cut off; none: all.
using Formenwahl = std::function<bool(int seite, const AnmerkungPtr& form)>;

// The pages on which these cover text, or letters in a picture.
Aufgabe<std::set<int>> verdeckteSeiten(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint = {});
// The words below all of these, by page.
Aufgabe<std::map<int, std::vector<PdfRechteck>>> verdeckteWorte(std::shared_ptr<const PdfBearbeitung> b);
// Whether shapes on the page hide a letter there; null: there are none.
std::function<bool(const PdfRechteck& buchstabe)> deckeAuf(const PdfBearbeitung& b, int seite);
// A sentence for the user; empty when there are none.
std::string verdecktesHinweis(const std::set<int>& seiten);
Aufgabe<std::string> verdecktesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint = {});
// About what was cut off pages, and about both: for copies that go elsewhere.
Aufgabe<std::string> abgeschnittenesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint = {});
Aufgabe<std::string> ungesehenesHinweis(std::shared_ptr<const PdfBearbeitung> b, Formenwahl gemeint = {});
// About hidden layers: anybody can show them.
std::string ebenenHinweis(const Ebenen& ebenen);
// About all that the document's file tells though no page shows it: also what its form keeps.
Aufgabe<std::vector<std::string>> nochZuLesen(std::shared_ptr<const PdfBearbeitung> b);

}  // namespace ostrel

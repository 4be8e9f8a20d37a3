// Annotations, links and bookmarks go along when a changed text moves what they lie on.
#pragma once
#include <optional>
#include <vector>

#include "data/modell/anmerkungen/anmerkung.h"
#include "data/modell/text/textumzug.h"

namespace ostrel {

// Marked lines of text follow their words, also over the ends of lines. Empty: all of their words are gone.
std::vector<PdfRechteck> mitWoertern(const std::vector<PdfRechteck>& zeilen, const Textumzug& umzug);
// The same for links: those of a table of contents reach to page numbers that are no part of the changed text.
std::vector<PdfRechteck> linkNach(const std::vector<PdfRechteck>& flaechen, const Textumzug& u);
// How far a thing goes that keeps its shape; without `seitlich` it follows along the line only the words that it lies
// on, and no line that it only stands beside.
PdfPunkt mitgehendUm(const PdfRechteck& rahmen, const Textumzug& umzug, bool seitlich = true);
// How far a caret goes, which says where something is missing: it stays at its end of its word.
PdfPunkt einfuegungUm(const PdfRechteck& zeichen, const Textumzug& umzug);

std::vector<AnmerkungPtr> umgezogen(const std::vector<AnmerkungPtr>& anmerkungen, const Textumzug& umzug);

// A link whose words were its own address leads where they say now; all others keep their target.
// Empty: the address is gone, and the link with it.
std::string zielNach(const std::string& ziel, const std::vector<PdfRechteck>& flaechen, const Textumzug& umzug);

// Heights that bookmarks name, there and back.
double hoeheNach(double hoehe, const std::vector<Textumzug>& umzuege);
double hoeheVor(double hoehe, const std::vector<Textumzug>& umzuege);

}  // namespace ostrel

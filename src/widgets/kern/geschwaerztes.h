// Where a document still tells what was redacted on its pages.
#pragma once
#include <functional>
#include <set>

#include "data/dokument/schwaerz_umfeld.h"
#include "widgets/kern/editor_kontext.h"

namespace ostrel {

Aufgabe<std::vector<Bildtext>> gezeigteBildtexte(EditorPtr e);  // on the pages as they are now

// What lies below the areas that are marked for redaction, as long as it is there; also what fields and comments say
// that go along.
Aufgabe<std::vector<std::string>> vorgemerkteTexte(EditorPtr e);

// Names the fields and comments that will go as a whole, though the areas cover only a part of them, or a search has
// marked all of a long text for a word in it; empty for none.
std::string mitgehendesHinweis(const EditorKontext& e);

// What beside the pages' content repeats one of these texts.
struct Wiederholungen {
  std::vector<std::string> orte{};                  // as people call them
  int kommentare = 0, lesezeichen = 0, felder = 0;  // that tell it where nobody sees it
  int sichtbares = 0;                               // typed texts and fields that show it
  int stellen = 0;                                  // links and names that the clean-up can replace
  std::vector<std::string> texte{};                 // that were looked for
  std::set<std::string> aehnliche{};                // words that only begin or end like them, where nobody sees them
  std::vector<std::string> ungelesen{};             // attached files: nobody knows what they say
  std::string satz() const;                         // for people; empty when nothing is left
};
// `ueberall`: also in fields and attached files, which have many words of their own. `nur`: what these pages take along
// when they go elsewhere; none: all of the document.
Aufgabe<Wiederholungen> wiederholungen(EditorPtr e, std::vector<std::string> texte, bool ueberall = true,
                                       SeitenWahl nur = {});
// Also descriptions and names in the file itself: all places that repeat one of them.
Aufgabe<std::vector<std::string>> orteMit(EditorPtr e, std::vector<std::string> texte, bool ueberall = true);

// What was written over on the pages and is told beside them all the same: a report made out of an earlier person's
// keeps that one's name in its title. `seiten`: as they are by now. Empty: nothing.
Aufgabe<std::string> ueberschriebenesHinweis(EditorPtr e, SeitenListe seiten);

// What a search through the pages does not find: where links lead, properties, attached files. As people call them.
using Textfrage = std::function<bool(const std::string&)>;
Aufgabe<std::set<int>> linksMit(EditorPtr e, Textfrage trifft);  // the pages where they are
std::vector<std::string> angabenMit(const PdfBearbeitung& b, const Textfrage& trifft);
std::string linkadressen(const std::set<int>& seiten);

// The attached files whose words tell it, and those that the program cannot read to their end.
struct Anhangfunde {
  std::vector<std::string> mit{}, ungelesen{};
};
Aufgabe<Anhangfunde> inAnhaengen(EditorPtr e, Textfrage trifft);
std::string ungeleseneAnhaenge(const std::vector<std::string>& namen);  // a sentence; empty for none

// Says what was redacted, and on which pages the very same can still be read: who marks one place means all of them.
// Codes on the redacted pages (`seiten`) may tell it to every telephone. Answers these doubts for who goes on at once.
Aufgabe<std::string> schwaerzungMelden(EditorPtr e, int bereiche, std::vector<int> seiten,
                                       std::vector<std::string> texte);

}  // namespace ostrel

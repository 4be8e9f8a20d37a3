// Finds personal data in the text of pages, so that it can be marked for redaction.
#pragma once
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/geometrie.h"
#include "grund/muster.h"

namespace ostrel {

enum class SchwaerzMuster { email, telefon, iban, kreditkarte, datum };

struct MusterSuche {
  std::set<SchwaerzMuster> muster{};
  std::string begriff{};  // of the user's own; may be empty
  bool regulaer = false;  // it is a regular expression
  bool erkannt = false;   // text recognition has read the text: digits may be misread
  bool ganze = false;     // no accounts that a cell cuts off: what is missing may stand on the next page
};

// Sorted, and those that overlap are one. Blanks of every kind and ends of lines may stand inside of numbers.
std::vector<TextStelle> musterBereiche(std::u16string_view text, const MusterSuche& suche);
// The same for a text whose heading or field says what its numbers are: `name` as `nummernname` answers it.
std::vector<TextStelle> musterBereiche(std::u16string_view text, const MusterSuche& suche, std::u16string_view name);

// Whether one of them stands in the lines of a cell, or in fields that follow one another.
bool stehtInZelle(std::u16string_view zeilen, const MusterSuche& suche);

// What covers this part of a page's text, a little larger on every side; one area for each line.
std::vector<PdfRechteck> textFlaechen(const PdfPageText& text, TextStelle stelle);

// Letters that the frame of their cell cuts off, moved to its edge: where they would stand one reads the next cell.
// The same text when there are none.
Aufgabe<std::shared_ptr<const PdfPageText>> wieGerahmt(PdfPagePtr seite, std::shared_ptr<const PdfPageText> text);

struct MusterFunde {
  std::map<int, std::vector<PdfRechteck>> flaechen{};  // by index in the pages; one for each line
  int treffer = 0;
  std::set<int> nichtDurchsucht{}, erkannt{};  // see below
  std::set<int> fastNummern{};                 // with accounts that may be mistyped, or telephones in two boxes
};
// Pages that could not be read, and scans: a number printed on one does not make it a page of text.
Aufgabe<std::set<int>> nichtDurchsucht(std::vector<PdfPagePtr> seiten);
// One sees letters, and their font does not tell which they are: "Von" is read as "7PO".
Aufgabe<bool> unlesbar(PdfPagePtr seite);
// Scans whose text was recognised: it may have been misread, and nobody can search for what is not there.
Aufgabe<std::set<int>> erkannteSeiten(std::vector<PdfPagePtr> seiten);
// Pages on which the term also stands in another spelling than it was typed in: "Zolkiewski", "Lovelace, Ada". Not
// below these areas, by index: what is marked there needs no second look.
Aufgabe<std::set<int>> mitAnderenAkzenten(std::vector<PdfPagePtr> seiten, std::string begriff,
                                          std::map<int, std::vector<PdfRechteck>> vorgemerkt = {});
Aufgabe<MusterFunde> musterSuchen(std::vector<PdfPagePtr> seiten, MusterSuche suche);

}  // namespace ostrel

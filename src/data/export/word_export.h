// PDF pages as a Word document: paragraphs and headings that can be edited, and pictures of pages without text.
#pragma once
#include <algorithm>
#include <array>
#include <functional>
#include <span>
#include <string>
#include <vector>

#include "data/export/gegenprobe.h"
#include "data/export/getipptes.h"
#include "data/export/seiten_bilder.h"
#include "data/export/zellwert.h"
#include "data/modell/text/text_aenderung.h"
#include "engine/seite.h"

namespace ostrel {

struct OfficeDatei {
  Bytes daten{};
  std::vector<int> ohneBild{};  // numbers of pages that should have become pictures but could not be drawn
  bool ohneFotos = false;       // text came over, but not the pictures beside it
  std::string zweifel{};        // a sentence for the user about pages that may say something else
};

Aufgabe<OfficeDatei> pdfAlsWord(Bytes pdf, std::string titel, SeitenFortschritt fortschritt = {});

struct WordAbsatz {
  std::string text;
  bool ueberschrift = false;
  ZellenTabelle tabelle{};  // its rows; `text` has them one below the other
  bool operator==(const WordAbsatz&) const = default;
};

// Where columns of running text stand side by side, and nothing reaches over the gap between them: tables and headings
// there belong to the column in which they stand.
struct Satzspiegel {
  double luecke = 0, oben = 0, unten = 0;
};

// One whose cells the file itself names.
struct Seitentabelle {
  PdfRechteck ort{};
  ZellenTabelle zellen{};               // line breaks part the paragraphs of one
  std::vector<PdfRechteck> unterste{};  // the last text of each column; none where others were typed in
};

struct Seitenteil {
  std::vector<TextZeile> zeilen{};
  GetippteTexte getippt{};
  std::vector<Seitentabelle> tabellen{};
};
// What stands above the columns, in the left one, in the right one, and below them.
std::array<Seitenteil, 4> nachSpalten(const Seitenteil& alles, const Satzspiegel& spiegel);

// All that a page shows, in the order of the file, as it looks when most of its text runs to the right. What runs
// otherwise is told where it begins.
struct SichtbareZeilen {
  std::vector<TextZeile> gerade{}, andere{};
  GetippteTexte getippt{};                // beside `gerade`, and in `absaetze`
  std::vector<Seitentabelle> tabellen{};  // in place of their lines
  std::vector<TextZeile> erkannt{};       // invisible: what text recognition has found in a scan
  // Of `gerade` with the tables, and of `erkannt`; none where the page does not tell: `absaetzeBilden`.
  std::vector<WordAbsatz> absaetze{}, erkannteAbsaetze{};
  std::vector<Satzspiegel> spiegel{};  // of `gerade`
  size_t gestrichene = 0;              // letters and digits that are struck out
  double neigung = 0;                  // of the scan: how far its lines rise for each point to the right
  bool scan = false;                   // pictures cover most of the page
  bool bilder = false;                 // or a part that nobody overlooks
};
// `getippt`: what was typed there, and is not on this page itself.
Aufgabe<SichtbareZeilen> sichtbareZeilen(PdfPagePtr seite, GetippteTexte getippt = {});
struct Bilddeckung {  // as in SichtbareZeilen
  bool scan = false, bilder = false;
};
Aufgabe<Bilddeckung> bilddeckung(PdfPagePtr seite);
// What can be read on it, with empty lines between the paragraphs. `sprache`: the document's.
Aufgabe<std::string> absatzweise(PdfPagePtr seite, std::string sprache);

// What stands side by side, from top to bottom and from left to right. Without blank lines.
std::vector<std::vector<TextZeile>> reihenBilden(const std::vector<TextZeile>& zeilen);
// Lines of one page in the order in which they are read: columns of running text one after another, tables row by row.
std::vector<TextZeile> inLesefolge(const std::vector<TextZeile>& zeilen);
std::vector<WordAbsatz> absaetzeBilden(const std::vector<TextZeile>& zeilen);
WordAbsatz alsAbsatz(ZellenTabelle tabelle);

class Textkopie;
struct Wordseite {
  std::vector<WordAbsatz> absaetze{};
  std::vector<Abweichung> zweifel{};  // of the paragraphs that were found first
  bool schlicht = false;              // line by line instead, and all is right
  bool ohneStrich = false;            // what is struck out on the page reads as if it held
  bool scan = false, bilder = false;  // as in SichtbareZeilen
};
Aufgabe<Wordseite> wordseite(const Textkopie& kopie, size_t seite);

// From top to bottom: the lines before each table, the table, and what is left.
template <class Zeilenweise, class Tabelle>
void mitTabellen(Seitenteil teil, Zeilenweise&& dazwischen, Tabelle&& tabelle) {
  std::ranges::stable_sort(teil.tabellen, std::greater(), [](const Seitentabelle& t) { return t.ort.oben; });
  const auto darueber = [](auto& alle, double y, auto&& ort) {
    const auto danach =
        std::stable_partition(alle.begin(), alle.end(), [&](const auto& z) { return ort(z).mitte().y > y; });
    std::remove_reference_t<decltype(alle)> aus(alle.begin(), danach);
    alle.erase(alle.begin(), danach);
    return aus;
  };
  for (Seitentabelle& t : teil.tabellen) {
    dazwischen(darueber(teil.zeilen, t.ort.oben, [](const TextZeile& z) { return z.rechteck; }),
               darueber(teil.getippt, t.ort.oben, [](const Getippt& g) { return g.ort(); }));
    tabelle(std::move(t.zellen));
  }
  dazwischen(std::move(teil.zeilen), std::move(teil.getippt));
}

}  // namespace ostrel

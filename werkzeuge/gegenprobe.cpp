// gegenprobe FILE…: exports PDF files as workbooks, with what was typed and filled in, and names each row that does not
// say what its page says (data/export/gegenprobe.h). "=" stands before those that were then read line by line.
// gegenprobe --word FILE…: the same of Word files, and --text of text files, of which only missing words and the
// columns of crosses count. gegenprobe --zeigen …: the same, behind the sheets or texts themselves. gegenprobe
// --verstellen FILE…: puts amounts and names of right sheets into wrong rows and columns, one at a time, and tells how
// many of these faults it finds.
#include <algorithm>
#include <cstdio>
#include <map>

#include "data/dokument/pdf_bearbeitung.h"
#include "data/export/excel_export.h"
#include "data/export/seiten_texte.h"
#include "data/export/textkopie.h"
#include "data/export/word_export.h"
#include "engine/tabellenreihen.h"
#include "grund/abbild.h"
#include "grund/text.h"

using namespace ostrel;

namespace {

const char* name(Zweifel art) {
  switch (art) {
    case Zweifel::fehlt:
      return "missing";
    case Zweifel::zuViel:
      return "too much";
    case Zweifel::reihe:
      return "row";
    case Zweifel::spalte:
      return "column";
    case Zweifel::ueberschrift:
      return "heading";
    case Zweifel::zelle:
      return "cell";
    case Zweifel::folge:
      return "order";
  }
  // Reached only by a value outside the cases. Without a default, compilers can warn when a new
  // Zweifel has no word here.
  return "";
}

void zeigen(const Excelblatt& blatt) {
  std::printf("%s\n", blatt.name.c_str());
  // A copy, so that marken leaves the sheet of the caller as it is.
  ZellenTabelle zellen = blatt.zellen;
  marken(zellen, false);
  // Counts rows from 1, as the messages of probe do, and turns line breaks within a cell into "/"
  // so that a row stays one line.
  for (size_t r = 0; r < zellen.size(); ++r)
    std::printf("%3zu  %s\n", r + 1, ersetzt(verbunden(zellen[r], " | "), "\n", "/").c_str());
}

// pfad is taken by value because a coroutine goes on using it after it was suspended, when a
// reference could point to a string that is gone. The result is false as soon as one sheet has a
// doubt.
Aufgabe<bool> probe(std::string pfad, bool alles) {
  const auto b = co_await PdfBearbeitung::oeffnen(co_await DateiAbbild::lesen(pfad), "probe.pdf");
  bool gut = true;
  for (const Excelblatt& blatt : co_await excelblaetter(co_await fuerTextExport(b))) {
    if (alles) zeigen(blatt);
    for (const Abweichung& a : blatt.zweifel) {
      gut = false;
      std::printf("%s%s, %s, row %zu: %s: %s\n", blatt.schlicht ? "=" : "", pfad.c_str(), blatt.name.c_str(),
                  a.reihe + 1, name(a.art), ersetzt(a.worte, "\n", "/").substr(0, 300).c_str());
    }
  }
  co_return gut;
}

// The number counts the parts of the text, so all rows of one table bear the same one, with "|" to
// tell them from plain lines. A Folgeteil that is no table has to be a string, or std::get throws.
void zeigen(const std::vector<Folgeteil>& text) {
  for (size_t i = 0; i < text.size(); ++i)
    if (const auto* tabelle = std::get_if<ZellenTabelle>(&text[i]))
      for (const auto& reihe : *tabelle)
        std::printf("%3zu  | %s\n", i + 1, ersetzt(verbunden(reihe, " | "), "\n", "/").c_str());
    else
      std::printf("%3zu  %s\n", i + 1, ersetzt(std::get<std::string>(text[i]), "\t", " -> ").c_str());
}

Aufgabe<bool> textProbe(std::string pfad, bool alles, bool word) {
  const auto b = co_await PdfBearbeitung::oeffnen(co_await DateiAbbild::lesen(pfad), "probe.pdf");
  const Bytes pdf = co_await fuerTextExport(b);
  // Word pages bring their own text, so this stays empty for them and is read only in the other
  // branch below.
  const std::vector<std::string> texte = word ? std::vector<std::string>() : co_await seitenTexte(pdf);
  Textkopie kopie = co_await Textkopie::oeffnen(pdf);
  bool gut = true;
  for (size_t i = 0; i < kopie.seiten().size(); ++i) {
    std::vector<Abweichung> zweifel;
    std::vector<Folgeteil> text;
    bool schlicht = false;
    if (word) {
      const Wordseite seite = co_await wordseite(kopie, i);
      // An absatz with a table goes in as that table, any other as its text.
      for (const WordAbsatz& a : seite.absaetze) text.push_back(a.tabelle.empty() ? Folgeteil(a.text) : a.tabelle);
      zweifel = seite.zweifel;
      schlicht = seite.schlicht;
    } else {
      for (const std::string& z : geteilt(texte.at(i), "\n")) text.emplace_back(z);
      zweifel = gegenprobe(co_await kopie.gesehenes(i), text);
      // Erases a doubt of kind reihe whatever its words, and one of kind spalte unless istKreuz
      // holds for them; fehlt stays. The doubts of Word pages do not pass through here.
      std::erase_if(zweifel, [](const Abweichung& a) {
        return a.art != Zweifel::fehlt && (a.art != Zweifel::spalte || !istKreuz(zuUtf16(a.worte)));
      });
    }
    if (alles) zeigen(text);
    for (const Abweichung& a : zweifel) {
      gut = false;
      std::printf("%s%s, page %zu, %zu: %s: %s\n", schlicht ? "=" : "", pfad.c_str(), i + 1, a.reihe + 1, name(a.art),
                  ersetzt(a.worte, "\n", "/").substr(0, 300).c_str());
    }
  }
  co_await kopie.schliessen();
  co_return gut;
}

// Two neighbours in a column change places; a number goes to the next row, or to the next column.
std::vector<std::pair<const char*, ZellenTabelle>> verstellt(const ZellenTabelle& t) {
  std::vector<std::pair<const char*, ZellenTabelle>> aus;
  // Rows may differ in length: a cell beyond the end of its row reads as empty.
  const auto inhalt = [&](size_t r, size_t c) { return r < t.size() && c < t[r].size() ? t[r][c] : std::string(); };
  const auto zellen = [&](size_t r) { return std::ranges::count_if(t[r], [](const auto& z) { return !z.empty(); }); };
  // Written as r + 1 < size so that an empty table does not wrap around. The last row only
  // receives cells from the one above.
  for (size_t r = 0; r + 1 < t.size(); ++r)
    for (size_t c = 0; c < t[r].size(); ++c) {
      if (zellen(r) < 2 || t[r][c].empty()) continue;
      // "1.234,50" is a number, "12 kg" is not. A lone "-" counts as one too.
      const bool zahl = t[r][c].find_first_not_of("0123456789.,-") == std::string::npos;
      // Each fault gets its own copy of the whole table. The row is widened first, since the cell
      // to swap with may not exist yet; a swap with an empty cell is a move.
      const auto setzen = [&](const char* art, size_t reihe, size_t spalte) {
        ZellenTabelle neu = t;
        neu[reihe].resize(std::max(neu[reihe].size(), spalte + 1));
        std::swap(neu[r][c], neu[reihe][spalte]);
        aus.emplace_back(art, std::move(neu));
      };
      const std::string darunter = inhalt(r + 1, c);
      // Equal neighbours are left out, as swapping them would change nothing that could be found.
      // The upper cell alone decides between number and text: "12" above "Summe" is "numbers
      // swapped".
      if (zellen(r + 1) > 1 && darunter != t[r][c])
        setzen(darunter.empty() ? (zahl ? "number moved down" : "text moved down")
               : zahl           ? "numbers swapped"
                                : "texts swapped",
               r + 1, c);
      // {"Miete", "500"} becomes {"Miete", "", "500"}.
      if (zahl && inhalt(r, c + 1).empty()) setzen("number moved aside", r, c + 1);
    }
  return aus;
}

// Counts into alle, by kind of fault, first the tries and second those found. alle has to live
// until the task has ended.
Aufgabe<> verstellen(std::string pfad, std::map<std::string, std::pair<int, int>>* alle) {
  const auto b = co_await PdfBearbeitung::oeffnen(co_await DateiAbbild::lesen(pfad), "probe.pdf");
  const Bytes pdf = co_await fuerTextExport(b);
  const std::vector<Excelblatt> blaetter = co_await excelblaetter(pdf);
  Textkopie kopie = co_await Textkopie::oeffnen(pdf);
  for (size_t i = 0; i < std::min<size_t>(blaetter.size(), 3); ++i) {
    // A sheet that already has doubts would make faults count as found that the check did not
    // notice.
    if (!blaetter[i].zweifel.empty()) continue;
    const PdfPageRawText seite = co_await kopie.gesehenes(i);
    ZellenTabelle zellen = blaetter[i].zellen;
    marken(zellen, false);
    for (const auto& [art, neu] : verstellt(zellen)) {
      // The first fault of a kind creates its entry with 0 and 0; both names refer into the map.
      auto& [versuche, gefunden] = (*alle)[art];
      ++versuche;
      gefunden += !gegenprobe(seite, neu).empty();
    }
  }
  co_await kopie.schliessen();
}

}  // namespace

int main(int anzahl, char** argumente) {
  bool gut = anzahl > 1;
  if (gut && std::string(argumente[1]) == "--verstellen") {
    std::map<std::string, std::pair<int, int>> alle;
    // The try stands within the loop so that a file that throws does not keep the next ones from
    // being read.
    for (int i = 2; i < anzahl; ++i) try {
        abwarten(verstellen(argumente[i], &alle));
      } catch (const std::exception& e) {
        std::fprintf(stderr, "%s: %s\n", argumente[i], e.what());
      }
    for (const auto& [art, n] : alle) std::printf("%s: %d of %d found\n", art.c_str(), n.second, n.first);
    return 0;
  }
  bool alles = false, word = false, text = false;
  for (int i = 1; i < anzahl; ++i) try {
      const std::string argument = argumente[i];
      // An option holds for the files behind it: "a.pdf --word b.pdf" checks a.pdf as a workbook
      // and b.pdf as Word. With both --word and --text set, Word wins.
      if (bool* wahl = argument == "--zeigen" ? &alles
                       : argument == "--word" ? &word
                       : argument == "--text" ? &text
                                              : nullptr) {
        *wahl = true;
        continue;
      }
      // gut stands last because && would otherwise skip the remaining files after the first one
      // with a doubt.
      gut = abwarten(word || text ? textProbe(argument, alles, word) : probe(argument, alles)) && gut;
    } catch (const std::exception& e) {
      std::fprintf(stderr, "%s: %s\n", argumente[i], e.what());
    }
  return gut ? 0 : 1;
}

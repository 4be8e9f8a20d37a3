// What a file tells of its lines by the way in which it writes them. Word processors, spreadsheets and browsers write
// text by text: between two lines of one there is nothing else, between those of two rows stand the other cells. Some
// also write the blank at which a line was broken, and none where a text ends.
#pragma once
#include <optional>
#include <utility>
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

struct Schreibzeile {
  int von = 0, bis = 0;  // its objects, in the order of the file
  PdfRechteck kasten{};
  double grundlinie = 0, groesse = 0;
  double wort = 0;             // the width of its first word with a blank
  double luecke = 0;           // between its words, in font sizes
  bool beginntKlein = false;   // with a small letter
  bool komma = false;          // at its end
  bool trennstrich = false;    // … or what else a word can be broken behind
  bool satz = false;           // has more words than a name
  bool frage = false;          // ends with a colon: the answer stands beside it
  bool endetLeer = false;      // as the file writes it
  bool andereSchrift = false;  // that has no blanks between its words, or runs to the left
  bool zeichen = false;        // it stands in another line, or counts the lines in the margin
};

class Schreibfolge {
 public:
  Schreibfolge() = default;
  explicit Schreibfolge(std::vector<Schreibzeile> zeilen);  // from top to bottom

  // Whether the lower line goes on with the text of the upper one; nothing: the file does not tell.
  std::optional<bool> einText(size_t oben, size_t unten) const;
  std::optional<size_t> danach(size_t zeile) const;  // the line that is written next, if it stands right below
  // Whether what follows them stands beside the upper one, or above: then they are no two rows.
  bool eineZelle(size_t oben, size_t unten) const;

 private:
  bool folgt(size_t oben, size_t unten) const;
  bool darunter(size_t oben, size_t unten) const;
  bool hattePlatz(size_t oben, size_t unten) const;
  enum class Ende { offen, voll, gedehnt };
  void spaltenLesen();
  double spaltenende(const Schreibzeile& z) const;
  Ende ende(size_t zeile) const;
  bool reihtSichEin(size_t oben, size_t unten) const;
  bool leereLesen();
  bool lang(size_t zeile) const;
  bool zeilenweise() const;

  std::vector<Schreibzeile> _zeilen{};
  std::vector<size_t> _folge{};    // the lines in the order of the file
  std::vector<size_t> _plaetze{};  // … and the place of each in it
  std::vector<double> _spalten{};  // where their running text begins, from left to right
  std::vector<Ende> _enden{};      // of lines without a blank at their end
  std::vector<bool> _gebrochen{};  // lines with one that had no room for the next word
  std::vector<std::pair<double, double>>
      _schritte{};            // sizes, and how far lines stand apart where a text surely goes on
  bool _mitLeeren = false;    // lines end with a blank where their text goes on, and only there
  bool _zeilenweise = false;  // the whole page is written line by line, across its columns
};

}  // namespace ostrel

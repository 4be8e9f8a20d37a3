// The cells of spreadsheets that say nothing of them, neither by tags nor by rules. Nobody needs to guess: such a file
// writes all lines of a cell one after another, and what stands beside any of them belongs to its row. Copied text,
// Excel, Word, text files and editing ask here. In doubt nothing is joined: each line then has a row of its own.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/pdf_roh/inhalt/aufbaumarken.h"
#include "grund/geometrie.h"

namespace ostrel {

struct Blatttext {       // as one reads the page
  PdfRechteck kasten{};  // of its letters
  double grundlinie = 0, groesse = 0;
  bool schliesstAn = false;             // right behind the one before it, in the same line
  std::u16string text{};                // without blanks at its ends
  bool endetLeer = false;               // a blank follows: the text goes on below
  std::optional<PdfRechteck> rahmen{};  // it is clipped there, as by the edges of a cell without room for it
  std::optional<Lesemarke> gemerkt{};   // as it was read before the page was changed here
};

// Letters that a font lacks are a text of their own, which fills the gaps in the one before: "Nguy n" and "ễ". Cells of
// a row do not overlap.
bool fuelltLuecken(const Blatttext& davor, const Blatttext& t);

struct Blattzelle {                        // all counted from 1; 0: it is in no such table
  int tabelle = 0, reihe = 0, spalte = 0;  // rows count on over tables
  int absatz = 0;                          // of the page
  bool imWort = false;                     // it goes on with the word in which the line before it ends
};

// The texts come in the order of the file.
std::vector<Blattzelle> blattzellen(const std::vector<Blatttext>& texte);

}  // namespace ostrel

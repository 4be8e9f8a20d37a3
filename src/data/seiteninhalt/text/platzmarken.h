// What a text that grew has moved comes back when that text gets shorter again. For this each thing tells in the page's
// content how far it went, in a mark that other programs skip and that holds nothing but numbers. So a page that was
// changed many times, and saved in between, looks as its author laid it out once the old words are back.
#pragma once
#include <string>
#include <string_view>
#include <vector>

#include "data/pdf_roh/inhalt/inhalt_strom.h"

namespace ostrel {

struct Platzmarke {
  int nummer = 0;     // of the change that moved it; 0: of a text whose lines were broken anew …
  double weg = 0;     // down. … how much lower it ends than its author wrote it
  double breite = 0;  // … and in which its lines are broken: what is left of them may not tell
  double naht = 0;    // how close what moved stood below what stayed
  int gruppe = 0;     // what moved together then
  bool ende = false;  // only its lower end went
  int richtung = 0;   // of the lines, as Textstueck has it

  std::string anfang() const;                       // begins the mark …
  std::string um(const std::string& stueck) const;  // … and the same around operators
};

bool istPlatzmarke(std::string_view marke);
// All around the object: what one change did in several steps adds up.
std::vector<Platzmarke> platzmarken(const Inhaltsstrom& strom, const Malobjekt& objekt);

}  // namespace ostrel

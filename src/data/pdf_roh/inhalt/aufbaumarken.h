// What a page remembers of its layout as its author made it. A changed text alters how places tell the rest of its
// page, and moves what stands below it. So each text is marked with how it was read before the first change, and each
// thing with how far it went since: later looks agree with the first one, and what moved comes back when the text gets
// shorter, also in the next session. Other programs skip these marks. They hold numbers alone; yet these tell what was
// changed and how long it was: files for others go without them, and so does a page as soon as something on it is
// redacted.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/pdf_roh/inhalt/inhalt_umbau.h"

namespace ostrel {

struct Lesemarke {      // how a text was read
  int absatz = 0;       // texts with another number are another paragraph, entry or cell; 0: a sign that is no text
  int reihe = 0;        // of a table; 0: the file names none
  int ausrichtung = 0;  // a TextAusrichtung
  double breite = 0;    // of the room in which it is set; 0: unknown
  int unter = 0;        // the text below which it was typed as a line of its own; 0: none

  bool operator==(const Lesemarke&) const = default;
  std::string anfang() const;                                   // begins the mark
  static std::optional<Lesemarke> aus(std::string_view marke);  // its operator or name; nothing: it is another one
};

struct Platzmarke {   // where a thing went
  int nummer = 0;     // of the change that moved it; 0: of a text whose lines were broken anew …
  double weg = 0;     // down. … how much lower it ends than its author wrote it
  double naht = 0;    // how close what moved stood below what stayed. … how much lower it begins
  int gruppe = 0;     // what moved together then
  bool ende = false;  // only its lower end went
  int richtung = 0;   // of the lines, as Textstueck has it

  std::string anfang() const;
};

// Around a cell that was part of a whole row: it is a text of its own, however close it stands to the one before it.
// The marks of how its page was read take the place of this one.
constexpr std::string_view ZELLMARKE = "/OstrelZelle";

bool istAufbaumarke(std::string_view marke);
std::optional<Lesemarke> lesemarke(const Inhaltsstrom& strom, const Malobjekt& objekt);  // the newest around it
// What one change did in several steps is one way.
std::vector<Platzmarke> platzmarken(const Inhaltsstrom& strom, const Malobjekt& objekt);

std::vector<InhaltErsatz> ohneAufbaumarken(const std::string& inhalt);  // the changes that take them all out
bool hatAufbaumarken(const PdfObjekte& roh);
void aufbaumarkenTilgen(PdfRoh& roh);  // from all pages

}  // namespace ostrel

// Where the words of a changed paragraph stood and where they stand now, for all that lies on them.
#pragma once
#include <map>
#include <set>
#include <string>
#include <vector>

#include "data/modell/text/textumzug.h"
#include "data/seiteninhalt/text/absatzglyphen.h"
#include "data/seiteninhalt/text/textunterschied.h"

namespace ostrel {

class Wortwege {
 public:
  // `alt` is the running text as it was, `glyphen` what shows it; without glyphs the lines stand for their words.
  Wortwege(const std::vector<Absatzzeile>& zeilen, const Zeilensystem& system, const std::u32string& alt,
           Absatzglyphen glyphen);

  // The character, or what took its place, reaches from `links` to `rechts` now; all in the line system. `ganzesWort`:
  // its whole word does, with the signs behind that.
  void zeichen(size_t alt, double links, double rechts, double grundlinie, double faktor = 1, bool ganzesWort = false);
  void zeile(size_t nummer, double hoch);  // the whole old line went up this far
  std::vector<Textumzug::Wort> fertig(PdfPunkt ursprung, const std::vector<Textunterschied>& geaendert) const;

  struct Zeichen {  // that shows something, in the line system
    PdfRechteck alt{};
    double grundlinie = 0, groesse = 0;  // of the old line
    std::vector<PdfRechteck> neu{};      // none: it is gone
    bool linie = false;                  // to write on
  };
  std::vector<Zeichen> zeichen() const;

 private:
  struct Hoehe {  // of a line's letters, above its baseline
    double unten = 0, oben = 0, grundlinie = 0, groesse = 0;
  };
  const Absatzglyphe* glyphe(size_t zeichen) const;

  Zeilensystem _system;
  const std::u32string& _alt;
  Absatzglyphen _glyphen;
  std::vector<Hoehe> _hoehen{};
  std::multimap<size_t, PdfRechteck> _neue{};  // by character
  std::set<size_t> _mitWort{};                 // those of which only the place of their whole word is known
};

}  // namespace ostrel

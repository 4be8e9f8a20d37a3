// Changes characters inside a line of text where they stand: in the same font, colour and spacing, while every other
// glyph keeps its place, or moves along with those before it.
#pragma once
#include <map>
#include <set>
#include <string>
#include <string_view>

#include "data/modell/text_aenderung.h"
#include "data/pdfium/inhalt_lauf.h"
#include "data/pdfium/textzeilen.h"

namespace ostrel {

// The shortest change that leads from one text to the other: alt[von, bis) becomes `neu`.
struct Textunterschied {
  Textunterschied(const std::u32string& alt, const std::u32string& neuerText);
  size_t von = 0, bis = 0;
  std::u32string neu{};
};

// The codes of a font and what they stand for.
struct Codetafel {
  std::map<std::string, std::u32string> texte{};
  std::map<char32_t, std::string> codes{};
  std::set<char32_t> benutzt{};  // seen on the page: the font is sure to have them
};

class Glyphenaenderung {
 public:
  Glyphenaenderung(InhaltLauf& lauf, const Inhaltsseite& seite, const Objekttexte& texte)
      : _lauf(lauf), _s(seite), _texte(texte) {}

  struct Platz {
    TextAusrichtung ausrichtung = TextAusrichtung::links;
    double wachsen = 1e9;  // how much longer the line may get
    double schrumpfen = 1e9;
  };
  // Notes the change; false when it cannot be made this way, or does not fit.
  bool aendern(const Textstuecke& zeile, std::string_view alt, std::string_view neu, const Platz& platz);

 private:
  const Codetafel& tafel(const Textstueck& stueck);

  InhaltLauf& _lauf;
  const Inhaltsseite& _s;
  const Objekttexte& _texte;
  std::map<const InhaltSchrift*, Codetafel> _tafeln{};
};

}  // namespace ostrel

// The codes of a page's fonts: what they stand for, and which ones write new characters.
#pragma once
#include <bitset>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>

#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "data/seiteninhalt/text/textunterschied.h"
#include "data/seiteninhalt/text/textzeilen.h"

namespace ostrel {

struct Codetafel {
  std::map<std::string, std::u32string> texte{};
  std::map<char32_t, std::string> codes{};
  std::set<char32_t> benutzt{};  // seen on the page: the font is sure to have them
  std::bitset<256> gelernt{};    // codes of one byte that are done with
};

// Hyphens at the ends of lines are told in several ways: here they are all the same.
std::u32string textzeichen(std::u32string text);
inline bool istLeerraum(char32_t c) { return trenntWoerter(c) || c == 0xA0; }

class Codetafeln {
 public:
  Codetafeln(InhaltLauf& lauf, const Inhaltsseite& seite, const Objekttexte& texte)
      : _lauf(lauf), _s(seite), _texte(texte) {}

  const Codetafel& tafel(const Textstueck& stueck);
  // The codes that write this text in the font of `stueck`, one for each character; blanks have an empty one where the
  // font has none. Nothing when it lacks a character.
  std::optional<std::vector<std::string>> codes(const Textstueck& stueck, std::u32string_view text);
  // In text from the right a bracket is painted as its counterpart, and many programs tell both glyphs by one name: a
  // font that has such text cannot say which is which.
  bool klammernUnklar(const Textstueck& stueck, std::u32string_view text);
  struct Gesicht {
    SchriftStil stil;
    double groesse = 0;  // as it appears
  };
  // What the text looks like. Type 3 fonts seldom have a name or a true size: then the widths of their letters tell.
  Gesicht gesicht(const Textstueck& stueck);

 private:
  void lernen(const Malobjekt& o, int index, Codetafel& tafel) const;
  bool hatAlle(const Textstueck& stueck, const Codetafel& tafel, std::u32string_view text);

  InhaltLauf& _lauf;
  const Inhaltsseite& _s;
  const Objekttexte& _texte;
  std::map<const InhaltSchrift*, Codetafel> _tafeln{};
  // Whether a font draws characters that the page does not show: a word that is replaced all over asks each time.
  std::map<std::pair<const InhaltSchrift*, std::u32string>, bool> _gefragt{};
};

}  // namespace ostrel

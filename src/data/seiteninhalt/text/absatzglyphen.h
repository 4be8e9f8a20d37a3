// The lines of a paragraph as glyphs, and which of them show each character of its text.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/seiteninhalt/lauf/inhalt_lauf.h"
#include "data/seiteninhalt/schriften/codetafel.h"
#include "data/seiteninhalt/text/zeilenkarte.h"
#include "data/seiteninhalt/text/zeilensystem.h"

namespace ostrel {

struct Absatzzeile {
  Textstuecke stuecke{};
  Textstuecke zeichen{};  // raised and lowered signs among its words, which its text does not tell
};

struct Absatzglyphe {
  const Textstueck* quelle = nullptr;  // the object whose look it has
  std::string code{};
  double weiter = 0;    // what a TJ number must say in its place
  double x = 0, y = 0;  // along the line, and above its baseline; in points of the line system
  double breite = 0;
  int zeile = -1;
  int zeichen = 0;            // how many characters it shows
  std::vector<int> anhang{};  // signs and marks that stand behind it and that no character tells
  // The same letter in its shadows, from the lowest one on …
  std::vector<int> schatten{};
  const Textstueck* ueber = nullptr;  // … each of which knows what is painted on it
  int balken = -1;                    // no letter, but a box drawn among them: the cover of a redacted word, a tick box
};

// Of the gaps between letters, the one in the middle; none tell nothing.
std::optional<double> mittlereLuecke(std::vector<double> luecken);
// Whether a gap behind this character is one between the words of a justified line, whose others are so wide; in font
// sizes. TeX stretches those behind a full stop three times as far.
bool istGestreckt(double luecke, char32_t davor, double andere);
// The room between letters where no two stand side by side: a wide one behind a lone letter is a blank.
double sperrungOhneBeispiel(double zeichenabstand, double groesse);
bool istLetter(const std::u32string& zeichen);  // or a digit: dots up to a page number stand further apart

class Absatzglyphen {
 public:
  // None when the places of glyphs are not known for certain.
  static std::optional<Absatzglyphen> lesen(const std::vector<Absatzzeile>& zeilen, const Zeilensystem& system,
                                            const Zeilenkarte& karte, size_t textlaenge, const Inhaltsseite& seite,
                                            const Objekttexte& texte, Codetafeln& tafeln);

  std::vector<Absatzglyphe> glyphen{};
  std::vector<int> vonZeichen{};  // for each character of the text its glyph; -1 for white space
  struct Zeile {
    double links = 0, rechts = 0, grundlinie = 0;
    int trennstrich = -1;  // the glyph of a hyphen that the text lacks
  };
  std::vector<Zeile> zeilen{};

 private:
  class Leser;
};

}  // namespace ostrel

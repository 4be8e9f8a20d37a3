// Changes characters inside a line of text where they stand: in the same font, colour and spacing, while every other
// glyph keeps its place, or moves along with those before it.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "data/modell/text/text_aenderung.h"
#include "data/seiteninhalt/schriften/codetafel.h"
#include "data/seiteninhalt/text/absatzglyphen.h"

namespace ostrel {

class Glyphenaenderung {
 public:
  Glyphenaenderung(InhaltLauf& lauf, const Inhaltsseite& seite, Codetafeln& tafeln)
      : _lauf(lauf), _s(seite), _tafeln(tafeln) {}

  struct Platz {
    TextAusrichtung ausrichtung = TextAusrichtung::links;
    double wachsen = 1e9;  // how much longer the line may get
    double schrumpfen = 1e9;
    bool verzeichnis = false;      // dots lead to the number at its end
    bool getippteSpalten = false;  // a row of a listing in typewriter letters
  };
  struct Ort {  // along the line
    double von = 0, bis = 0;
  };
  // Notes the change; nothing when it cannot be made this way, or does not fit. Answers for each character of the old
  // text that is no blank where it stands now, or what took its place; nothing for those that are gone.
  // `hinterWort`, `eingaben`: see TextAenderung.
  std::optional<std::vector<std::optional<Ort>>> aendern(const Absatzzeile& zeile, const std::u32string& alt,
                                                         const std::u32string& neu, const Platz& platz, bool hinterWort,
                                                         const Texteingaben& eingaben);
  bool verdraengt() const { return _verdraengt; }  // a column further right had to make room
  double anfang() const { return _anfang; }        // of the new line
  double ende() const { return _ende; }

 private:
  InhaltLauf& _lauf;
  const Inhaltsseite& _s;
  Codetafeln& _tafeln;
  bool _verdraengt = false;
  double _anfang = 0, _ende = 0;
};

}  // namespace ostrel

// Text as page objects of PDFium. The standard fonts serve where they can; what they cannot show (Turkish, Greek,
// Cyrillic …) is laid out as on the screen and set in fonts that the file brings along.
#pragma once
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_format.h"
#include "engine/pdfium_griffe.h"

namespace ostrel {

using Objekte = std::vector<ObjektGriff>;  // page objects that belong to no page yet, bottom first

void transformieren(const Objekte& objekte, const FS_MATRIX& matrix);
void fuellen(const Objekte& objekte, uint32_t argb);

// PDFium finds no glyph by its character for these, as for most emoji, and paints an empty box.
constexpr bool nurAlsGlyphe(char32_t c) { return c > 0xFFFF; }

// The fonts of one run over a document: opened when they are first needed, closed with it. Objects made here stay
// valid.
class Schrift {
 public:
  // `eingebettet`, a font file, serves for every text that it can show. OpenType ones are for changes of page content.
  // `zeichen` are all characters that will be written: embedded fonts keep no others. Without them they are embedded
  // whole.
  explicit Schrift(FPDF_DOCUMENT dokument, const std::optional<Bytes>& eingebettet = {}, std::u32string zeichen = {});
  ~Schrift();

  struct Zeile {
    Objekte objekte;
    double breite = 0;
  };
  // One line of text; its baseline begins at (0, 0). Colour and place are up to the caller.
  Zeile zeile(std::string_view text, const TextFormat& format, double groesse);
  bool reicht(std::string_view text) const;  // there is an embedded font, and it can show the text

  const FPDF_DOCUMENT dokument;

 private:
  class Satz;
  struct Mitgegeben;

  FPDF_FONT standard(const std::string& name);

  std::u32string _zeichen;
  std::unique_ptr<Mitgegeben> _mitgegeben;  // none: the standard fonts are in use
  std::map<std::string, SchriftGriff> _standard;
  std::unique_ptr<Satz> _satz;
};

}  // namespace ostrel

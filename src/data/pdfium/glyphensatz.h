// A line of any script laid out as on the screen, as glyphs of the system's fonts, and these fonts as files can take
// them along.
#pragma once
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "data/modell/text/text_format.h"

using hb_blob_t = struct hb_blob_t;
using hb_face_t = struct hb_face_t;
using hb_font_t = struct hb_font_t;
using PangoFont = struct _PangoFont;

namespace ostrel {

// Glyphs of one font on one height, with their places; `GLYPHENMASS` is the font size.
constexpr double GLYPHENMASS = 1000 * 1024;
struct Glyphenlauf {
  hb_font_t* schrift = nullptr;
  bool schraeg = false;  // the font has no italics of its own
  int y = 0;
  std::vector<uint32_t> glyphen{};
  std::vector<int> x{};
  std::vector<std::u32string> texte{};  // what each glyph stands for
  int ende = 0;
  PangoFont* font = nullptr;
  bool fehlt = false;  // no font has its letters: their boxes cannot say them
  bool stumm = false;  // its glyphs stand in another order than its letters, or are several of them
};
struct Glyphenzeile {
  std::vector<Glyphenlauf> laeufe{};
  int breite = 0;
  std::shared_ptr<void> satz{};  // holds the fonts
};
// `alleSchriften`: also those that no file can take along, when only they have a letter.
Glyphenzeile glyphenSetzen(std::string_view text, const TextFormat& format, bool alleSchriften);

// What such a run shows, for fonts that are made of coloured pictures; without pixels when it shows nothing.
struct Glyphenbild {
  static constexpr double OBEN = 0.95, UNTEN = 0.25;  // of the font size, above and below the line
  std::vector<uint8_t> bgra{};
  int breite = 0, hoehe = 0;
};
Glyphenbild glyphenMalen(const Glyphenlauf& lauf);

struct BlobFrei {
  void operator()(hb_blob_t* b) const;
};
using SchriftDatei = std::unique_ptr<hb_blob_t, BlobFrei>;
// The font as a TrueType file of its own with these characters alone (none: all), also out of a collection. Glyphs keep
// their numbers. Null when its licence or its kind does not allow it.
SchriftDatei schriftDatei(hb_face_t* gesicht, std::u32string_view zeichen, bool auchCff = false);
bool istCff(hb_face_t* gesicht);      // an OpenType font of the kind that PDFium embeds as an older one
bool mitzugeben(hb_face_t* gesicht);  // with these
std::string_view inhalt(const SchriftDatei& datei);

// What the codes of a font say when text is copied or searched: its glyphs, or codes of one's own.
std::string glyphenkarte(hb_face_t* gesicht, std::u32string_view zeichen);
std::string zeichenkarte(const std::map<uint32_t, char32_t>& texte);
bool verbindetZeichen(char32_t c);  // its script makes one glyph of several characters
bool ordnetZeichen(char32_t c);     // or draws signs before the letters that they follow, as many in Asia do

}  // namespace ostrel

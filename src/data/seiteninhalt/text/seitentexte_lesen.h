// Reads the texts of a page as its objects form them: the line or paragraph at a point, for editing, and all lines.
// Rectangles are points from the lower left corner of the page's visible box.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "data/modell/text/text_aenderung.h"
#include "data/seiteninhalt/schriften/schrift_stil.h"
#include "engine/seite.h"
#include "grund/aufgabe.h"
#include "grund/matrix.h"

namespace ostrel {

struct Grundlinie {  // of a line: where its first and its last glyph begin
  PdfPunkt anfang{}, ende{};

  bool operator==(const Grundlinie&) const = default;
};

struct TextObjektInfo {
  std::string text{};  // of the line at the point
  PdfRechteck rahmen{};
  std::optional<std::vector<TextZeile>> absatz{};  // its paragraph from top to bottom, when that has several lines …
  std::string absatzText{};                        // … and in one piece
  TextAusrichtung ausrichtung = TextAusrichtung::links;
  std::string schrift{};                          // without subset prefix
  SchriftStil::Art art = SchriftStil::Art::sans;  // of that font
  bool eingebettet = false;
  double groesse = 0;  // as it appears on the page
  uint32_t farbe = 0xFF000000;
  std::vector<Grundlinie> grundlinien{};  // of the paragraph's lines, or of the one line
  std::vector<Textzeichen> zeichen{};     // in `bearbeitungsText`, from left to right
  bool ausReihe = false;                  // the file may hold it together with the cells beside it, as one object

  const std::string& bearbeitungsText() const { return absatz ? absatzText : text; }
  TextObjektInfo abgebildet(const PdfMatrix& m) const;  // the same text after it was moved, stretched, turned

  bool operator==(const TextObjektInfo&) const = default;
};

// `auchDaneben`: just before and behind a line as well, and in the blank that the last line of a paragraph leaves.
Aufgabe<std::optional<TextObjektInfo>> textObjektBei(PdfPagePtr seite, PdfPunkt punkt, bool auchDaneben = false);
Aufgabe<std::vector<TextObjektInfo>> textObjekteLesen(PdfPagePtr seite);  // all paragraphs and lines of their own
Aufgabe<std::vector<TextZeile>> textZeilenLesen(PdfPagePtr seite);        // without invisible text

// Which font the new text will be in, as a text for the user; empty when the old text is not there.
Aufgabe<std::string> schriftFuerAenderung(PdfPagePtr seite, TextAenderung aenderung);

}  // namespace ostrel

// Finds characters by their place on the page: what a stroke marks, what lies in a rectangle, and the lines of it.
// `boxen` runs parallel to the text's UTF-16 units.
#pragma once
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

struct SeitenZeichen {
  std::u16string text;
  std::vector<PdfRechteck> rechtecke;
};

// Letters as they are; full stops, dashes, quotation marks and the like as high as the letters beside them: who drags
// along a line means them, too.
SeitenZeichen zeilenhoch(SeitenZeichen zeichen);
bool zeichenImBereich(const PdfRechteck& zeichen, const PdfRechteck& bereich);
// One rectangle for each line between the two points, in reading order when they lie on different lines.
std::vector<PdfRechteck> markierungVonBis(const SeitenZeichen& zeichen, PdfPunkt von, PdfPunkt bis);
// How the text there lies on the page, in quarter turns: landscape pages often have their content on its side.
int leseDrehung(const SeitenZeichen& zeichen, size_t von, size_t bis);
int leseDrehung(const SeitenZeichen& zeichen, const std::vector<PdfRechteck>& zeilen);
// The page turned so that text of this direction runs from left to right, and back.
class Lesart {
 public:
  explicit Lesart(int drehung) : _achsen(sichtAchsen(drehung)) {}
  PdfPunkt hin(PdfPunkt p) const { return {skalar(p, _achsen.x), -skalar(p, _achsen.y)}; }
  PdfRechteck hin(const PdfRechteck& r) const;
  std::vector<PdfRechteck> hin(std::vector<PdfRechteck> rechtecke) const;
  std::vector<PdfRechteck> zurueck(std::vector<PdfRechteck> rechtecke) const;

 private:
  SichtAchsen _achsen;
};
std::optional<size_t> naechstesZeichen(const SeitenZeichen& zeichen, PdfPunkt p);
std::vector<PdfRechteck> bereichRechtecke(const SeitenZeichen& zeichen, size_t von, size_t bis);
std::string textInRechtecken(const SeitenZeichen& zeichen, const std::vector<PdfRechteck>& rechtecke,
                             int hoechstens = 120);
std::string zeilenInRechteck(const SeitenZeichen& zeichen, const PdfRechteck& rechteck);  // "\n" between them

// `art`: "gross", "klein", "satz", "woerter". Where the text or what stands around it is Turkish, i and ı stay apart.
std::string schreibweiseAendern(std::string_view text, std::string_view art, std::u16string_view umfeld = {});

}  // namespace ostrel

// Finding one's way in a page's text with the pointer: the character at a place, words and lines, and the areas that a
// selection covers.
#pragma once
#include <memory>
#include <optional>
#include <vector>

#include "engine/tabellenraster.h"

namespace ostrel {

struct KartenZeile {
  int von = 0, bis = 0;  // characters, without the line break
  PdfRechteck kasten;
  bool senkrecht = false;
};
struct KartenBlock {        // lines below each other: a column, a paragraph
  size_t von = 0, bis = 0;  // lines
  PdfRechteck kasten;
};

struct TextKarte {
  explicit TextKarte(std::shared_ptr<const PdfPageText> text, bool ungelesen = false);

  // The place between characters that is meant by a pointer here; it never jumps into a neighbouring column.
  int stelleBei(PdfPunkt p) const;
  bool textBei(PdfPunkt p, double spiel) const;  // `spiel`: points around the lines that still count
  std::pair<int, int> wortBei(PdfPunkt p) const;
  std::pair<int, int> zeileBei(PdfPunkt p) const;
  std::vector<PdfRechteck> kaesten(int von, int bis) const;  // one for each part of a line
  // Spreadsheets write cells of several lines behind all rows: the row of such a cell; nothing anywhere else.
  std::optional<std::pair<int, int>> reiheBei(int stelle) const;

  const std::shared_ptr<const PdfPageText> text;
  const bool ungelesen;  // the page has one, but nobody could read it
  std::vector<KartenZeile> zeilen;
  std::vector<KartenBlock> bloecke;

 private:
  const std::vector<SpaeteZelle> _spaete;

  const KartenZeile* zeileNahe(PdfPunkt p) const;
  int zeichenNahe(const KartenZeile& z, PdfPunkt p) const;
};

}  // namespace ostrel

/*
 * Lays out a table as one element with the grid and the header's background, followed by a text
 * for each cell that is not blank. The rectangle is divided evenly among rows and columns; the
 * font size follows from the row height, and umbrochen breaks each text by the column's width.
 */
#include "data/modell/seiten_text.h"

#include <algorithm>
#include <cmath>

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr double RAND = 2.5;  // between a cell's border and its text

// Widths are estimated: half the font size for a character.
std::string umbrochen(const std::string& text, double breite, double groesse) {
  // 45 points at size 9 hold 45 / 4.5 = 10 characters. At least one is assumed, however narrow the
  // column.
  const size_t platz = static_cast<size_t>(std::max(1.0, std::floor(breite / (0.5 * groesse))));
  std::vector<std::string> aus;
  for (const std::string& zeile : geteilt(text, "\n")) {
    std::string neu;
    for (const std::string& wort : geteilt(zeile, " ")) {
      // Breaks come only between words, so a word longer than platz stays uncut.
      if (!neu.empty() && utf16Laenge(neu) + 1 + utf16Laenge(wort) > platz)
        aus.push_back(std::exchange(neu, wort));
      else
        neu += (neu.empty() ? "" : " ") + wort;
    }
    aus.push_back(std::move(neu));
  }
  return verbunden(aus, "\n");
}

}  // namespace

std::vector<SeitenText> tabelleAlsSeitenTexte(const PdfRechteck& platz, const TabellenVorlage& tabelle) {
  const size_t spalten = tabelle.spalten(), zeilen = tabelle.zeilen.size();
  // Covers a table without rows as well, so neither division below is by zero.
  if (spalten == 0) return {};
  const double breite = platz.breite() / static_cast<double>(spalten);
  const double hoehe = platz.hoehe() / static_cast<double>(zeilen);
  const auto x = [&](size_t i) { return platz.links + breite * static_cast<double>(i); };
  // PDF heights grow upwards, so row 0 begins at the top edge and later rows lie lower.
  const auto y = [&](size_t i) { return platz.oben - hoehe * static_cast<double>(i); };

  SeitenText gitter{.linienfarbe = tabelle.linienfarbe, .linienbreite = tabelle.linienbreite, .position = {x(0), y(0)}};
  for (size_t i = 0; i <= zeilen; ++i) gitter.linien.push_back({{platz.links, y(i)}, {platz.rechts, y(i)}});
  for (size_t i = 0; i <= spalten; ++i) gitter.linien.push_back({{x(i), platz.oben}, {x(i), platz.unten}});
  if (tabelle.kopfzeile) gitter.rechtecke.push_back({{platz.links, y(1), platz.rechts, y(0)}, tabelle.kopffarbe});

  std::vector<SeitenText> aus{std::move(gitter)};
  // A row 10 points high gets size 7.
  const double groesse = std::min(0.7 * hoehe, 9.0);
  for (size_t z = 0; z < zeilen; ++z) {
    for (size_t s = 0; s < std::min(spalten, tabelle.zeilen[z].size()); ++s) {
      const std::string text = getrimmt(tabelle.zeilen[z][s]);
      if (text.empty()) continue;
      aus.push_back({.position = {x(s) + RAND, y(z) - RAND},
                     .text = umbrochen(text, breite - 2 * RAND, groesse),
                     .groesse = groesse,
                     .schrift = tabelle.kopfzeile && z == 0 ? "Helvetica-Bold" : "Helvetica"});
    }
  }
  return aus;
}

}  // namespace ostrel

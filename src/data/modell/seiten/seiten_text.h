// Texts and simple drawings that become part of a page's content, and the layout of a table out of them.
#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "grund/geometrie.h"

namespace ostrel {

struct SeitenText {
  std::vector<std::pair<PdfPunkt, PdfPunkt>> linien{};
  std::vector<std::pair<PdfRechteck, uint32_t>> rechtecke{};  // filled, each with its colour (all colours are ARGB)
  uint32_t linienfarbe = 0xFF000000;
  double linienbreite = 0.75;
  PdfPunkt position{};  // top left corner of the text
  std::string text{};
  double groesse = 12;
  uint32_t farbe = 0xFF000000;
  std::string schrift = "Helvetica";  // or "Helvetica-Bold"
  int drehung = 0;  // quarter turns of the page for which the text is upright; `position` as seen then
  int nach = 0;     // so many changes of the page's own text came before it, and move it no more

  bool operator==(const SeitenText&) const = default;
};

struct TabellenVorlage {
  std::vector<std::vector<std::string>> zeilen{};  // all of the same length
  bool kopfzeile = false;
  uint32_t linienfarbe = 0xFF000000;
  uint32_t kopffarbe = 0xFFE0E0E0;
  double linienbreite = 0.75;

  size_t spalten() const { return zeilen.empty() ? 0 : zeilen[0].size(); }
};

// Upright where the page is shown with `drehung` quarter turns. Rows grow with their text; with `blatt`, the table is
// moved, and at last set smaller, so that it stays there: empty when not even that helps.
std::vector<SeitenText> tabelleAlsSeitenTexte(const PdfRechteck& platz, const TabellenVorlage& tabelle, int drehung = 0,
                                              const std::optional<PdfRechteck>& blatt = {});

}  // namespace ostrel

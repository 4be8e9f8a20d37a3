// Texts and simple drawings that become part of a page's content, and the layout of a table out of them.
#pragma once
#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "data/modell/geometrie.h"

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

std::vector<SeitenText> tabelleAlsSeitenTexte(const PdfRechteck& platz, const TabellenVorlage& tabelle);

}  // namespace ostrel

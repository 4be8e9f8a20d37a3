/*
 * Splits text at the marks for raised and lowered position, removes them, or completes them line
 * by line. All of it rests on naechsteMarke, which finds the next mark, and lageNach, which reads
 * the position from its last byte. Marks do not nest: each replaces the one before.
 */
#include "data/modell/text/text_marken.h"

#include "grund/text.h"

namespace ostrel {
namespace {

constexpr size_t MARKE_BYTES = 3;  // U+E000 to U+E002 in UTF-8

size_t naechsteMarke(std::string_view text, size_t ab) {
  for (size_t i = text.find("\xEE\x80", ab); i != std::string_view::npos; i = text.find("\xEE\x80", i + 1))
    if (i + 2 < text.size() && text[i + 2] >= '\x80' && text[i + 2] <= '\x82') return i;
  return std::string_view::npos;
}

TextLage lageNach(std::string_view text, size_t marke) {
  switch (text[marke + 2]) {
    case '\x80':
      return TextLage::hoch;
    case '\x81':
      return TextLage::tief;
    default:
      return TextLage::normal;
  }
}

}  // namespace

bool hatMarken(std::string_view text) { return naechsteMarke(text, 0) != std::string_view::npos; }

std::string ohneMarken(std::string_view text) {
  std::string aus;
  for (const TextTeil& teil : markenTeile(text)) aus += teil.text;
  return aus;
}

// H, MARKE_TIEF, 2, MARKE_ENDE, O becomes normal "H", tief "2", normal "O". Neighbouring parts of
// the same position are not merged.
std::vector<TextTeil> markenTeile(std::string_view text) {
  std::vector<TextTeil> teile;
  TextLage lage = TextLage::normal;
  for (size_t von = 0;;) {
    const size_t marke = naechsteMarke(text, von);
    const std::string_view teil = text.substr(von, marke == std::string_view::npos ? marke : marke - von);
    if (!teil.empty()) teile.push_back({lage, std::string(teil)});
    if (marke == std::string_view::npos) return teile;
    lage = lageNach(text, marke);
    von = marke + MARKE_BYTES;
  }
}

std::vector<ZeileMitEnde> markenJeZeile(const std::vector<ZeileMitEnde>& zeilen) {
  std::vector<ZeileMitEnde> aus;
  std::string offen;  // the mark in force
  for (const auto& [text, ende] : zeilen) {
    // Built before the loop, while `offen` still holds the mark from the lines above. If a raised
    // part begins in one line and goes on in the next, the first gets MARKE_ENDE at its end and
    // the second starts with MARKE_HOCH.
    std::string zeile = offen + text;
    for (size_t i = naechsteMarke(text, 0); i != std::string::npos; i = naechsteMarke(text, i + MARKE_BYTES))
      offen = lageNach(text, i) == TextLage::normal ? "" : text.substr(i, MARKE_BYTES);
    if (!offen.empty()) zeile += zeichenUtf8(MARKE_ENDE);
    aus.emplace_back(std::move(zeile), ende);
  }
  return aus;
}

}  // namespace ostrel

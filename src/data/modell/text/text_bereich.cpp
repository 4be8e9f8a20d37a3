/*
 * Keeps raised and lowered ranges beside a plain text: writes them into it as marks, reads them
 * back, moves them along with an edit and switches them for a selection. Positions count UTF-16
 * units, so UTF-8 texts are converted before they are measured. New ranges go through
 * bereicheOrdnen, whose order and lack of overlaps mitMarken needs to copy the text in one pass.
 */
#include "data/modell/text/text_bereich.h"

#include <algorithm>
#include <list>

#include "grund/text.h"

namespace ostrel {

TextBereiche bereicheOrdnen(TextBereiche bereiche, int laenge) {
  for (TextBereich& b : bereiche) {
    b.von = std::clamp(b.von, 0, laenge);
    b.bis = std::clamp(b.bis, 0, laenge);
  }
  std::erase_if(bereiche, [](const TextBereich& b) { return b.von >= b.bis; });
  std::list<TextBereich> sortiert(bereiche.begin(), bereiche.end());
  sortiert.sort([](const TextBereich& a, const TextBereich& b) { return a.von < b.von; });  // keeps equal ones in order

  TextBereiche aus;
  for (const TextBereich& b : sortiert) {
    // Ranges that only touch come here too, so that equal ones merge.
    if (!aus.empty() && aus.back().bis >= b.von) {
      TextBereich& letzter = aus.back();
      if (letzter.lage == b.lage) {
        letzter.bis = std::max(letzter.bis, b.bis);
        continue;
      }
      // The earlier range loses its tail as well: {0,6} raised and {2,4} lowered give {0,2} and
      // {2,4}, and 4 to 6 becomes normal.
      letzter.bis = b.von;
      if (letzter.von == letzter.bis) aus.pop_back();
    }
    aus.push_back(b);
  }
  return aus;
}

std::string mitMarken(std::string_view text, const TextBereiche& bereiche) {
  const std::u16string roh = zuUtf16(text);
  std::u16string aus;
  size_t stand = 0;
  for (const TextBereich& b : bereicheOrdnen(bereiche, int(roh.size()))) {
    aus.append(roh, stand, b.von - stand);
    aus += char16_t(b.lage == TextLage::hoch ? MARKE_HOCH : MARKE_TIEF);
    aus.append(roh, b.von, b.bis - b.von);
    aus += char16_t(MARKE_ENDE);
    stand = b.bis;
  }
  return zuUtf8(aus.append(roh, stand));
}

std::pair<std::string, TextBereiche> markenLesen(std::string_view markiert) {
  std::string text;
  TextBereiche bereiche;
  int stand = 0;
  for (const TextTeil& teil : markenTeile(markiert)) {
    const int ende = stand + int(utf16Laenge(teil.text));
    if (teil.lage != TextLage::normal) bereiche.push_back({stand, ende, teil.lage});
    text += teil.text;
    stand = ende;
  }
  return {std::move(text), bereicheOrdnen(std::move(bereiche), stand)};
}

TextBereiche bereicheNachziehen(std::string_view alterText, std::string_view neuerText, const TextBereiche& bereiche) {
  if (alterText == neuerText || bereiche.empty()) return bereiche;
  const std::u16string alt = zuUtf16(alterText), neu = zuUtf16(neuerText);
  // The edit replaced what lies between the common start and the common end.
  const size_t kuerzer = std::min(alt.size(), neu.size());
  // The start is matched first and the end may not reach into it: "aaa" to "aa" gives 2 and 0, so
  // the last letter counts as deleted.
  size_t vorn = 0, hinten = 0;
  while (vorn < kuerzer && alt[vorn] == neu[vorn]) ++vorn;
  while (hinten < kuerzer - vorn && alt[alt.size() - 1 - hinten] == neu[neu.size() - 1 - hinten]) ++hinten;

  const int von = int(vorn), bis = int(alt.size() - hinten);
  const int versatz = int(neu.size()) - int(alt.size());
  TextBereiche aus = bereiche;
  for (TextBereich& b : aus) {
    // A start at the edit or inside it moves behind the new text. An end inside falls back to the
    // edit's start, and one right at it stays, so text typed at either edge stays normal.
    if (b.von >= von) b.von = std::max(b.von, bis) + versatz;
    if (b.bis > von) b.bis = b.bis < bis ? von : b.bis + versatz;
  }
  return bereicheOrdnen(std::move(aus), int(neu.size()));
}

TextBereiche lageUmschalten(const TextBereiche& bereiche, int von, int bis, TextLage lage, int laenge) {
  if (von >= bis) return bereiche;
  bool schonSo = false;
  TextBereiche aus;
  for (const TextBereich& b : bereiche) {
    // One range alone must cover the whole selection.
    schonSo |= b.lage == lage && b.von <= von && b.bis >= bis;
    if (b.von >= bis || b.bis <= von) {
      aus.push_back(b);
      continue;
    }
    if (b.von < von) aus.push_back({b.von, von, b.lage});
    if (b.bis > bis) aus.push_back({bis, b.bis, b.lage});
  }
  if (!schonSo) aus.push_back({von, bis, lage});
  return bereicheOrdnen(std::move(aus), laenge);
}

}  // namespace ostrel

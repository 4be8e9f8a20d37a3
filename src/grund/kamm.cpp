/*
 * Tries ever shorter forms of a text until one fits its cells: as it is, without blanks, and as a
 * day in bare digits.
 */
#include "grund/kamm.h"

#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

std::string fuerZellen(std::string text, size_t zellen) {
  static const Muster kurzerTag(R"re(^\d([./-])\d\1\d{4}$)re");  // it fits just so, with its dots in cells for digits
  // Counts code points, not bytes, so "ü" takes one cell.
  const auto passt = [&] { return zuUtf32(text).size() <= zellen && (zellen != 8 || kurzerTag.teile(text).empty()); };
  if (passt()) return text;
  std::erase_if(text, [](char c) { return c == ' ' || c == '\t'; });
  if (passt()) return text;
  static const Muster tag(R"re(^(\d{1,2})([./-])(\d{1,2})\2(\d{1,4})$)re");
  const std::vector<std::string> teile = tag.teile(text);
  if (teile.empty()) return text;
  // The pattern allows one or two digits here, so 2 - size cannot wrap around.
  const auto zweistellig = [](const std::string& zahl) { return std::string(2 - zahl.size(), '0') + zahl; };
  return zweistellig(teile[1]) + zweistellig(teile[3]) + teile[4];
}

}  // namespace ostrel

#include "grund/kamm.h"

#include "grund/muster.h"
#include "grund/text.h"

namespace ostrel {

std::string fuerZellen(std::string text, size_t zellen) {
  const auto passt = [&] { return zuUtf32(text).size() <= zellen; };
  if (passt()) return text;
  std::erase_if(text, [](char c) { return c == ' ' || c == '\t'; });
  if (passt()) return text;
  static const Muster tag(R"re(^(\d{1,2})([./-])(\d{1,2})\2(\d{1,4})$)re");
  const std::vector<std::string> teile = tag.teile(text);
  if (teile.empty()) return text;
  const auto zweistellig = [](const std::string& zahl) { return std::string(2 - zahl.size(), '0') + zahl; };
  return zweistellig(teile[1]) + zweistellig(teile[3]) + teile[4];
}

}  // namespace ostrel

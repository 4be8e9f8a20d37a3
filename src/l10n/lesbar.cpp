/*
 * Turns sizes, lengths, page indices and file names into text for people. Numbers pass through
 * zahlText and units through tr, so decimal mark and wording follow the active language at the
 * time of the call.
 */
#include "l10n/lesbar.h"

#include <algorithm>
#include <utility>

#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

std::string groesseText(int64_t bytes, std::string_view einzelne) {
  if (bytes < 1024 && einzelne == "Bytes") return tr("{0} Bytes", {std::to_string(bytes)});
  if (bytes < 1024 && !einzelne.empty()) return std::to_string(bytes) + " " + std::string(einzelne);
  // Less than a kilobyte gets here when `einzelne` is empty, and the lower bound makes 512 bytes
  // "1 KB" instead of a rounded-down zero.
  if (bytes < 1024 * 1024) return tr("{0} KB", {zahlText(0, std::max(1.0, double(bytes) / 1024))});
  return tr("{0} MB", {megabytes(bytes)});
}

std::string megabytes(int64_t bytes) { return zahlText(1, double(bytes) / (1024 * 1024)); }

std::string prozentText(double anteil) { return tr("{0} %", {zahlText(0, anteil * 100)}); }

std::string mmText(double punkte, int nachkommastellen) { return zahlText(nachkommastellen, punkte * MM_JE_PUNKT); }

std::string seitenNummern(const std::set<int>& indizes) {
  std::vector<std::string> teile;
  for (auto i = indizes.begin(); i != indizes.end();) {
    const int von = *i;
    int bis = von;
    while (++i != indizes.end() && *i == bis + 1) ++bis;
    teile.push_back(std::to_string(von + 1));
    if (bis > von) teile.push_back(std::to_string(bis + 1));
    // A run of two stays two numbers, 8 and 9 become "9, 10"; from three on, the end is joined to
    // the start with a dash.
    if (bis > von + 1) {
      const std::string ende = std::exchange(teile.back(), {});
      teile.pop_back();
      teile.back() += "–" + ende;
    }
  }
  return verbunden(teile, ", ");
}

std::string ohnePdf(std::string_view name) {
  return std::string(name.substr(0, name.size() - (kleinAscii(name).ends_with(".pdf") ? 4 : 0)));
}

std::string aufgezaehlt(std::vector<std::string> namen) {
  constexpr size_t MEISTE = 10;
  // Eleven names are still listed in full, so the remainder is never just one: twelve give ten
  // names and 2 more.
  const size_t mehr = namen.size() > MEISTE + 1 ? namen.size() - MEISTE : 0;
  if (mehr) namen.resize(MEISTE);
  return verbunden(namen, ", ") + (mehr ? " " + tr("und {0} weitere", {std::to_string(mehr)}) : "");
}

}  // namespace ostrel

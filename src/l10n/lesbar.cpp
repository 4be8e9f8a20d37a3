#include "l10n/lesbar.h"

#include "grund/papier.h"
#include "grund/text.h"
#include "l10n/sprache.h"

namespace ostrel {

std::string groesseText(int64_t bytes, std::string_view einzelne) {
  if (bytes < 1024 && !einzelne.empty()) return std::to_string(bytes) + " " + std::string(einzelne);
  return bytes < 1024 * 1024 ? zahlText(0, double(bytes) / 1024) + " KB" : megabytes(bytes) + " MB";
}

std::string megabytes(int64_t bytes) { return zahlText(1, double(bytes) / (1024 * 1024)); }

std::string mmText(double punkte, int nachkommastellen) { return zahlText(nachkommastellen, punkte * MM_JE_PUNKT); }

std::string ohnePdf(std::string_view name) {
  return std::string(name.substr(0, name.size() - (kleinAscii(name).ends_with(".pdf") ? 4 : 0)));
}

}  // namespace ostrel

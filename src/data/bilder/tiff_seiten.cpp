/*
 * Walks the chain of page directories in a TIFF without decoding pictures. `tiffSeiten` collects
 * where the pages begin, and `tiffSeite` takes one of these places and makes a copy of the file
 * that begins with that page. Every number is read through `zahl`, in the file's own byte order.
 */
#include "data/bilder/tiff_seiten.h"

#include <set>
#include <string>
#include <string_view>

namespace ostrel {
namespace {

constexpr size_t ERSTE = 4;  // where the header names the first page

bool klein(std::string_view datei) { return datei.starts_with('I'); }

// 0 beyond the end, which ends every walk.
uint32_t zahl(std::string_view datei, size_t ort, size_t bytes) {
  // The first test keeps the subtraction in the second from wrapping around.
  if (ort > datei.size() || datei.size() - ort < bytes) return 0;
  uint32_t wert = 0;
  for (size_t i = 0; i < bytes; ++i) wert = wert << 8 | uint8_t(datei[ort + (klein(datei) ? bytes - 1 - i : i)]);
  return wert;
}

// A small version of another page.
bool vorschau(std::string_view datei, size_t ort, size_t eintraege) {
  constexpr uint32_t art = 254, verkleinert = 1;
  // A directory is a count of 2 bytes, then entries of 12 bytes: tag, type, number of values, and
  // the value at byte 8.
  for (size_t i = 0; i < eintraege; ++i)
    if (const size_t eintrag = ort + 2 + 12 * i; zahl(datei, eintrag, 2) == art)
      return zahl(datei, eintrag + 8, 4) & verkleinert;
  return false;
}

bool istTiff(std::string_view datei) {
  return datei.starts_with(std::string_view("II*\0", 4)) || datei.starts_with(std::string_view("MM\0*", 4));
}

}  // namespace

bool tiffLiegtQuer(std::string_view datei) {
  constexpr uint32_t lage = 274, ersteGedrehte = 5, letzte = 8;
  if (!istTiff(datei)) return false;
  const uint32_t ort = zahl(datei, ERSTE, 4);
  for (size_t i = 0, n = zahl(datei, ort, 2); i < n; ++i)
    if (const size_t eintrag = ort + 2 + 12 * i; zahl(datei, eintrag, 2) == lage) {
      // Short values stand at the front of their four bytes in both byte orders, so two bytes are
      // read.
      const uint32_t wert = zahl(datei, eintrag + 8, 2);
      return wert >= ersteGedrehte && wert <= letzte;
    }
  return false;
}

std::vector<uint32_t> tiffSeiten(const Bytes& datei) {
  constexpr size_t hoechstens = 5000;
  const std::string_view text = datei.text();
  if (!istTiff(text)) return {};
  std::vector<uint32_t> aus;
  std::set<uint32_t> gesehen;
  // A place that was seen before ends the walk, as a chain may lead back into itself.
  for (uint32_t ort = zahl(text, ERSTE, 4); ort != 0 && gesehen.size() < hoechstens && gesehen.insert(ort).second;) {
    const size_t eintraege = zahl(text, ort, 2);
    if (eintraege == 0) break;
    if (!vorschau(text, ort, eintraege)) aus.push_back(ort);
    ort = zahl(text, ort + 2 + 12 * eintraege, 4);
  }
  return aus;
}

Bytes tiffSeite(const Bytes& datei, uint32_t ort) {
  std::string aus(datei.text());
  // The place 0x0102 becomes 02 01 00 00 in an "II" file and 00 00 01 02 in an "MM" file. The
  // page's own link to its successor stays.
  for (size_t i = 0; i < 4; ++i) aus[ERSTE + i] = char(ort >> 8 * (klein(aus) ? i : 3 - i));
  return aus;
}

}  // namespace ostrel

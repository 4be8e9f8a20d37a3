/*
 * Finds size, channels and orientation of a picture without decoding it. `jpegKopf` walks the
 * marker segments of a JPEG up to the frame header; `lageNebenBild` picks the chunk name for WebP
 * or PNG and lets `lageAusStuecken` walk the chunks. Both ways hand the Exif data they find to
 * `lageAusExif`.
 */
#include "grund/jpeg_kopf.h"

#include <algorithm>
#include <cstddef>

namespace ostrel {
namespace {

// Big or little endian; 0 beyond the end, which ends every walk.
size_t zahl(std::string_view daten, size_t ort, size_t bytes, bool klein = false) {
  // Compares with what is left, since ort + bytes could wrap around for a huge offset.
  if (ort > daten.size() || daten.size() - ort < bytes) return 0;
  size_t wert = 0;
  for (size_t i = 0; i < bytes; ++i)
    wert = wert << 8 | static_cast<unsigned char>(daten[ort + (klein ? bytes - 1 - i : i)]);
  return wert;
}

int lageAusExif(std::string_view tiff) {
  const bool klein = tiff.starts_with('I');
  const size_t verzeichnis = zahl(tiff, 4, 4, klein);
  // The count has two bytes, so even a damaged file costs at most 65535 rounds.
  for (size_t i = 0, n = zahl(tiff, verzeichnis, 2, klein); i < n; ++i) {
    const size_t eintrag = verzeichnis + 2 + 12 * i;
    if (zahl(tiff, eintrag, 2, klein) != 0x0112) continue;
    const size_t wert = zahl(tiff, eintrag + 8, 2, klein);
    return wert >= 1 && wert <= 8 ? int(wert) : 1;
  }
  return 1;
}

// Of files that are a row of named pieces.
int lageAusStuecken(std::string_view datei, size_t ort, std::string_view name, bool webp) {
  while (ort < datei.size()) {
    // WebP puts the name first and a little-endian length after it, PNG a big-endian length before
    // the name. Each round moves on by at least 8 bytes, so the walk ends.
    const size_t laenge = zahl(datei, webp ? ort + 4 : ort, 4, webp);
    const std::string_view art = datei.substr(webp ? ort : std::min(ort + 4, datei.size()), 4);
    if (art == name && ort + 8 < datei.size()) {
      std::string_view exif = datei.substr(ort + 8, laenge);
      if (exif.starts_with("Exif")) exif.remove_prefix(std::min<size_t>(6, exif.size()));
      return lageAusExif(exif);
    }
    // WebP fills odd lengths up to even ones: 5 bytes of content take 8 + 5 + 1 = 14.
    ort += 8 + laenge + (webp ? laenge % 2 : 4);  // PNG adds a check sum
  }
  return 1;
}

}  // namespace

int lageNebenBild(std::string_view datei) {
  if (datei.starts_with("RIFF") && datei.substr(8, 4) == "WEBP") return lageAusStuecken(datei, 12, "EXIF", true);
  if (datei.starts_with("\x89PNG")) return lageAusStuecken(datei, 8, "eXIf", false);
  return 1;
}

std::optional<JpegKopf> jpegKopf(std::string_view datei) {
  if (!datei.starts_with("\xFF\xD8\xFF")) return {};
  JpegKopf kopf;
  for (size_t p = 2;;) {
    const size_t marke = zahl(datei, p, 2);
    if (marke == 0xFFFF) {  // padding
      ++p;
      continue;
    }
    if (marke >> 8 != 0xFF || marke == 0xFFDA || marke == 0xFFD9) return {};
    const size_t laenge = zahl(datei, p + 2, 2);
    // The length counts its own two bytes. A value of 2 or more also proves that they were there,
    // so p + 4 is within the file for `substr`.
    if (laenge < 2) return {};
    const std::string_view inhalt = datei.substr(p + 4, laenge - 2);
    if (marke == 0xFFE1 && inhalt.starts_with(std::string_view("Exif\0\0", 6))) {
      // Counts only when it stands before the frame header, where the walk returns.
      kopf.lage = lageAusExif(inhalt.substr(6));
    } else if (marke >= 0xFFC0 && marke <= 0xFFCF && marke != 0xFFC4 && marke != 0xFFC8 && marke != 0xFFCC) {
      // Other markers of this range, such as C4 for Huffman tables, are no frame headers. The
      // content begins with one byte of bits, two of height, two of width and one of channels,
      // hence the offsets 0, 1, 3 and 5.
      kopf.verfahren = int(marke - 0xFFC0);
      kopf.bits = int(zahl(inhalt, 0, 1));
      kopf.hoehe = int(zahl(inhalt, 1, 2));
      kopf.breite = int(zahl(inhalt, 3, 2));
      kopf.kanaele = int(zahl(inhalt, 5, 1));
      const size_t ende = datei.rfind("\xFF\xD9");  // previews end before
      kopf.ganz = ende != datei.npos && ende > p;
      if (kopf.breite > 0 && kopf.hoehe > 0 && kopf.kanaele > 0) return kopf;
      return {};
    }
    p += 2 + laenge;
  }
}

}  // namespace ostrel

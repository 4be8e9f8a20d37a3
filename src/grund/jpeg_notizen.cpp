/*
 * Copies a JPEG segment by segment without its comments and those application segments that the
 * pixels do not need. `jpegOhneNotizen` walks the head, asking `noetigerAbschnitt` what to keep of
 * each candidate. Where the walk stops, the rest is copied unchanged up to the end that `jpegEnde`
 * finds.
 */
#include "grund/jpeg_notizen.h"

#include <string>
#include <string_view>

namespace ostrel {
namespace {

size_t laengeBei(std::string_view bytes, size_t ort) {
  size_t laenge = 0;
  for (const char c : bytes.substr(ort, 2)) laenge = laenge << 8 | static_cast<unsigned char>(c);
  return laenge;
}

// Phones append films and further pictures. `i`: where the pixels begin.
size_t jpegEnde(std::string_view jpeg, size_t i) {
  while (i + 2 <= jpeg.size()) {
    const auto marke = jpeg[i] == '\xFF' ? static_cast<unsigned char>(jpeg[i + 1]) : 0;
    if (marke == 0xD9) return i + 2;
    // Segments between scans are skipped whole, lest an FF D9 inside them pass for the end. FF 00
    // and the restart markers D0 to D7 have no length and are stepped over bytewise.
    const bool abschnitt = marke >= 0xC0 && marke != 0xFF && (marke < 0xD0 || marke > 0xD7);
    i += abschnitt ? 2 + laengeBei(jpeg, i + 2) : 1;
  }
  return jpeg.size();
}

// Resolution, colour profile, and how colours are stored. A small picture there may show what the large one has lost.
std::string noetigerAbschnitt(std::string_view abschnitt) {
  const std::string_view inhalt = abschnitt.substr(4);
  switch (static_cast<unsigned char>(abschnitt[1])) {
    case 0xE0:
      if (!inhalt.starts_with("JFIF") || inhalt.size() < 14) return "";
      // The length 0x10 is 2 bytes for itself, 12 that are kept, and 2 zeros as width and height
      // of the small picture, which is thereby gone.
      return std::string("\xFF\xE0\0\x10", 4).append(inhalt.substr(0, 12)).append(2, '\0');
    case 0xE2:
      return std::string(inhalt.starts_with("ICC_PROFILE") ? abschnitt : "");
    case 0xEE:
      return std::string(abschnitt);
    default:
      return "";
  }
}

}  // namespace

Bytes jpegOhneNotizen(const Bytes& jpeg) {
  const std::string_view alt = jpeg.text();
  if (!alt.starts_with("\xFF\xD8")) return jpeg;
  const auto byte = [&](size_t i) { return static_cast<unsigned char>(alt[i]); };
  std::string neu(alt.substr(0, 2));
  size_t i = 2;
  while (i + 4 <= alt.size() && byte(i) == 0xFF) {
    const unsigned marke = byte(i + 1);
    if (marke == 0xFF) {  // padding
      ++i;
      continue;
    }
    const size_t ende = i + 2 + laengeBei(alt, i + 2);
    const bool pixel = marke >= 0xD0 && marke <= 0xDA;
    if (pixel || ende < i + 4 || ende > alt.size()) break;
    const std::string_view abschnitt = alt.substr(i, ende - i);
    if (marke == 0xFE || (marke >= 0xE0 && marke <= 0xEF))
      neu += noetigerAbschnitt(abschnitt);
    else
      neu += abschnitt;
    i = ende;
  }
  const size_t schluss = jpegEnde(alt, i);
  // Equal sizes mean that the walk dropped nothing, not even padding.
  if (neu.size() == i && schluss == alt.size()) return jpeg;
  neu += alt.substr(i, schluss - i);
  return Bytes(std::move(neu));
}

}  // namespace ostrel

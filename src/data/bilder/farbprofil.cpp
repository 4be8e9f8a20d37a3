/*
 * Takes the ICC profile out of a JPEG or WebP file and converts pixels to sRGB with it.
 * Farbprofil::von turns the profile's curves into a table of 256 light values for each channel,
 * and its colour columns into a matrix that already includes the step from XYZ to sRGB.
 * umgerechnet then needs three lookups, one matrix product and the encoding by srgb. von calls it
 * on a few sample colours once table and matrix are filled, to drop profiles that change next to
 * nothing.
 */
#include "data/bilder/farbprofil.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace ostrel {
namespace {

// Big endian unless told otherwise; 0 beyond the end.
uint32_t zahl(std::string_view daten, size_t ort, int bytes = 4, bool klein = false) {
  // Compared by subtraction, since ort comes from the file and ort + bytes could wrap around.
  if (ort > daten.size() || daten.size() - ort < size_t(bytes)) return 0;
  uint32_t wert = 0;
  for (int i = 0; i < bytes; ++i) wert = wert << 8 | uint8_t(daten[ort + size_t(klein ? bytes - 1 - i : i)]);
  return wert;
}
// Signed, with 16 bits after the point: 0x00018000 is 1.5 and 0xFFFF8000 is -0.5.
double festkomma(std::string_view daten, size_t ort) { return int32_t(zahl(daten, ort)) / 65536.0; }

// Large profiles stand in several segments, in order.
std::string ausJpeg(std::string_view datei) {
  // The length is given because the name contains a zero byte, at which the view would otherwise
  // end.
  constexpr std::string_view name("ICC_PROFILE\0", 12);
  std::string aus;
  // Begins after the two bytes of the start marker and stops where the pixel data starts. At the
  // end of the file zahl answers 0, which ends the loop too.
  for (size_t p = 2; zahl(datei, p, 1) == 0xFF && zahl(datei, p, 2) != 0xFFDA;) {
    const size_t laenge = zahl(datei, p + 2, 2);
    // The length counts its own two bytes; a smaller one would make laenge - 2 wrap around.
    if (laenge < 2) break;
    const std::string_view inhalt = datei.substr(std::min(p + 4, datei.size()), laenge - 2);
    if (zahl(datei, p, 2) == 0xFFE2 && inhalt.starts_with(name) && inhalt.size() > 14) aus += inhalt.substr(14);
    p += 2 + laenge;
  }
  return aus;
}

std::string ausWebp(std::string_view datei) {
  for (size_t p = 12; p + 8 < datei.size();) {
    const size_t laenge = zahl(datei, p + 4, 4, true);
    if (datei.substr(p, 4) == "ICCP") return std::string(datei.substr(p + 8, laenge));
    // Chunks are padded to an even length: 5 bytes of content take 8 + 5 + 1 = 14.
    p += 8 + laenge + laenge % 2;
  }
  return {};
}

std::string_view eintrag(std::string_view profil, std::string_view name) {
  constexpr uint32_t meiste = 100;
  // An entry has 12 bytes: name, place, length. The places are cut to the size of the profile
  // because substr throws beyond it; a length that is too large it shortens itself.
  for (uint32_t i = 0, n = std::min(zahl(profil, 128), meiste); i < n; ++i)
    if (const size_t ort = 132 + 12 * size_t(i); profil.substr(std::min(ort, profil.size()), 4) == name)
      return profil.substr(std::min<size_t>(zahl(profil, ort + 4), profil.size()), zahl(profil, ort + 8));
  return {};
}

// Nothing for a curve of unknown kind, and for the empty view that eintrag answers when the entry
// is missing.
std::optional<double> kurve(std::string_view k, double x) {
  if (k.starts_with("curv")) {
    const uint32_t n = zahl(k, 8);
    if (n == 0) return x;
    // A single value is an exponent with 8 bits after the point: 563 means about 2.2.
    if (n == 1) return std::pow(x, zahl(k, 12, 2) / 256.0);
    const double ort = x * (n - 1);
    const auto i = uint32_t(ort);
    // Between two entries the value is interpolated: with n = 3 and x = 0.75, ort is 1.5, halfway
    // between the second and the third. At x = 1 there is no next entry, so the last one is taken
    // twice.
    const double a = zahl(k, 12 + 2 * size_t(i), 2), b = zahl(k, 12 + 2 * size_t(std::min(i + 1, n - 1)), 2);
    return (a + (b - a) * (ort - i)) / 65535;
  }
  if (!k.starts_with("para")) return {};
  const uint32_t art = zahl(k, 8, 2);
  const auto p = [&](int i) { return festkomma(k, 12 + 4 * size_t(i)); };
  const double g = p(0);
  if (art == 0) return std::pow(x, g);
  const double a = p(1), b = p(2), c = art > 1 ? p(3) : 0;
  // A negative base with a fractional exponent would give NaN.
  const auto hoch = [&] { return std::pow(std::max(a * x + b, 0.0), g); };
  if (art == 1) return a != 0 && x >= -b / a ? hoch() : 0;
  if (art == 2) return a != 0 && x >= -b / a ? hoch() + c : c;
  if (art == 3) return x >= p(4) ? hoch() : c * x;
  if (art == 4) return x >= p(4) ? hoch() + p(5) : c * x + p(6);
  return {};
}

// The curve is worked out once for 4097 steps, as pow for each pixel would be slow. Clamping comes
// first and keeps the index inside the table: light 0.5 is step 2048 and gives 188.
uint8_t srgb(double licht) {
  constexpr int stufen = 4096;
  static const std::array<uint8_t, stufen + 1> tafel = [] {
    std::array<uint8_t, stufen + 1> aus{};
    for (int i = 0; i <= stufen; ++i) {
      const double x = double(i) / stufen;
      aus[size_t(i)] = uint8_t(std::lround(255 * (x <= 0.0031308 ? 12.92 * x : 1.055 * std::pow(x, 1 / 2.4) - 0.055)));
    }
    return aus;
  }();
  return tafel[size_t(std::lround(std::clamp(licht, 0.0, 1.0) * stufen))];
}

}  // namespace

std::optional<Farbprofil> Farbprofil::von(std::string_view datei) {
  const std::string profil = datei.starts_with("\xFF\xD8") ? ausJpeg(datei)
                             : datei.starts_with("RIFF")   ? ausWebp(datei)
                                                           : "";
  // 128 bytes of header and the count of entries must be there. An empty profile, from a file of
  // another kind or one without a profile, ends here as well.
  if (profil.size() < 132 || profil.substr(16, 4) != "RGB " || profil.substr(20, 4) != "XYZ ") return {};
  constexpr double nachSrgb[3][3] = {{3.1338561, -1.6168667, -0.4906146},
                                     {-0.9787684, 1.9161415, 0.0334540},
                                     {0.0719453, -0.2289914, 1.4052427}};  // from XYZ under D50
  Farbprofil aus;
  for (size_t kanal = 0; kanal < 3; ++kanal) {
    const std::string name(1, "rgb"[kanal]);
    const std::string_view xyz = eintrag(profil, name + "XYZ"), trc = eintrag(profil, name + "TRC");
    if (xyz.size() < 20) return {};
    for (size_t i = 0; i < 3; ++i)
      for (size_t k = 0; k < 3; ++k) aus._matrix[i][kanal] += nachSrgb[i][k] * festkomma(xyz, 8 + 4 * k);
    for (size_t i = 0; i < 256; ++i) {
      const auto licht = kurve(trc, double(i) / 255);
      if (!licht || !std::isfinite(*licht)) return {};
      aus._hell[kanal][i] = *licht;
    }
  }
  constexpr uint8_t proben[][3] = {{255, 0, 0}, {0, 255, 0}, {0, 0, 255}, {200, 90, 40}, {40, 128, 128}};
  constexpr int gleich = 4;
  const bool anders = std::ranges::any_of(proben, [&](const uint8_t* p) {
    const auto neu = aus.umgerechnet(p);
    return std::abs(neu[0] - p[0]) > gleich || std::abs(neu[1] - p[1]) > gleich || std::abs(neu[2] - p[2]) > gleich;
  });
  return anders ? std::optional(aus) : std::nullopt;
}

std::array<uint8_t, 3> Farbprofil::umgerechnet(const uint8_t* rgb) const {
  // The matrix holds for light, not for the stored numbers, so the table comes before it and the
  // encoding after.
  const double r = _hell[0][rgb[0]], g = _hell[1][rgb[1]], b = _hell[2][rgb[2]];
  std::array<uint8_t, 3> aus{};
  for (size_t i = 0; i < 3; ++i) aus[i] = srgb(_matrix[i][0] * r + _matrix[i][1] * g + _matrix[i][2] * b);
  return aus;
}

void Farbprofil::nachSrgb(Bildpunkte& bild) const {
  // The fourth byte of a pixel stays as it is.
  for (size_t i = 0; i + 3 < bild.pixel.size(); i += 4) {
    const auto neu = umgerechnet(&bild.pixel[i]);
    std::ranges::copy(neu, bild.pixel.begin() + std::ptrdiff_t(i));
  }
}

}  // namespace ostrel

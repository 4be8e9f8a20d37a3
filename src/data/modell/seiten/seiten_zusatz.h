// Headers, footers, page numbers, watermarks and backgrounds that a page gets when the document is saved.
#pragma once
#include <array>
#include <cstdint>
#include <optional>
#include <string>

#include "grund/aufzaehlung.h"
#include "grund/bytes.h"
#include "grund/geometrie.h"

namespace ostrel {

enum class ZusatzLage {
  obenLinks,
  obenMitte,
  obenRechts,
  untenLinks,
  untenMitte,
  untenRechts,
  mitte,
  hintergrund,
};
const std::array<MitgliedTexte, 8>& texte(ZusatzLage);

struct SeitenZusatz {
  std::optional<Bytes> bild{};  // JPEG file of a background picture
  int bildBreite = 0;           // in pixels
  int bildHoehe = 0;
  std::string text{};  // with {seite}, {seiten}, {datum}, {datei}, {nr}
  ZusatzLage lage = ZusatzLage::untenMitte;
  double groesse = 10;
  uint32_t farbe = 0xFF000000;  // ARGB
  double winkel = 0;            // degrees, counter-clockwise
  double rand = 28;
  int startnummer = 1;  // what {nr} is on page 1
  int stellen = 0;      // its least number of digits
  int64_t kennung = 0;  // the same on all pages that got it together

  // It only keeps away what it had replaced on the page: numbers of an earlier day.
  bool unsichtbar() const { return lage != ZusatzLage::hintergrund && !(farbe >> 24); }
  std::string fuerSeite(std::string_view datei, int seite, int seiten) const;
  Json toJson() const;

  bool operator==(const SeitenZusatz&) const = default;
};

struct FesterZusatz {
  SeitenZusatz zusatz{};
  std::string text{};  // that the page has
};

struct ZusatzPlatz {
  double winkel = 0;  // degrees
  double x = 0;       // of the text's origin, from the lower left corner of the page's box
  double y = 0;
};
ZusatzPlatz zusatzPlatz(const SeitenZusatz& zusatz, int drehung, double breite, double hoehe, double textBreite);

// The chosen size is the largest: what does not fit on the page gets smaller until it does. `textBreite` belongs to the
// chosen one.
double passendeGroesse(const SeitenZusatz& zusatz, int drehung, double breite, double hoehe, double textBreite);

// The matrix a, b, c, d, e, f that fits a picture of this size in pixels into the page's box, upright in the view.
std::array<double, 6> hintergrundMatrix(int bildBreite, int bildHoehe, int drehung, const PdfRechteck& seite);

}  // namespace ostrel

/*
 * Checks filled texts, sizes, origins and background matrices against values that can be worked
 * out by hand. zusatzOrte is tested as well, since it runs sizing and placing together.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "data/modell/seiten/zusatz_orte.h"
#include "grund/json.h"
#include "grund/zahl.h"
#include "grund/zeit.h"
#include "l10n/datum.h"

namespace ostrel {
namespace {

TEST(SeitenZusatz, FillsItsPlacesOnce) {
  // The file name contains {nr} itself and must come through unfilled; {Seite} differs in case and
  // stays.
  const SeitenZusatz z{.text = "{seite}/{seiten} {Seite} {datei} {nr} {datum}", .startnummer = 100, .stellen = 6};
  EXPECT_EQ(z.fuerSeite("{nr}.pdf", 3, 10), "3/10 {Seite} {nr}.pdf 000102 " + datumText(jetzt()));
}

TEST(SeitenZusatz, Places) {
  const auto platz = [](SeitenZusatz z, int drehung, double breite) {
    const ZusatzPlatz p = zusatzPlatz(z, drehung, 595, 842, breite);
    return std::vector<double>{p.winkel, gerundet(p.x), gerundet(p.y)};
  };
  EXPECT_EQ(platz({.lage = ZusatzLage::untenRechts}, 0, 50), (std::vector<double>{0, 517, 28}));
  EXPECT_EQ(platz({.lage = ZusatzLage::obenLinks}, 0, 50), (std::vector<double>{0, 28, 807}));
  EXPECT_EQ(platz({.lage = ZusatzLage::untenLinks}, 1, 50), (std::vector<double>{90, 567, 28}));
  // In the view the origin is (297.5 - 47.5, 421 - 7) = (250, 414); the half turn makes it (595 -
  // 250, 842 - 414).
  EXPECT_EQ(platz({.lage = ZusatzLage::mitte, .groesse = 20}, 2, 95), (std::vector<double>{180, 345, 428}));
}

TEST(SeitenZusatz, LongTextsGetSmaller) {
  const SeitenZusatz fuss{.lage = ZusatzLage::untenMitte, .groesse = 10, .rand = 28};
  EXPECT_EQ(passendeGroesse(fuss, 0, 595, 842, 539), 10);
  EXPECT_NEAR(passendeGroesse(fuss, 0, 595, 842, 1078), 5, 0.01);
  EXPECT_EQ(passendeGroesse(fuss, 1, 595, 842, 700), 10);
  const SeitenZusatz schraeg{.lage = ZusatzLage::mitte, .groesse = 72, .winkel = 45};
  EXPECT_EQ(passendeGroesse(schraeg, 0, 595, 842, 300), 72);
  // 571 is the page's width less 12 points on both sides, 50.4 the text's height at size 72.
  EXPECT_NEAR(passendeGroesse(schraeg, 0, 595, 842, 1000) / 72 * (1000 + 50.4) * std::sqrt(0.5), 571, 0.01);
}

TEST(SeitenZusatz, PlacesAlongTheText) {
  const auto fuss = zusatzOrte({.lage = ZusatzLage::untenMitte}, "Seite 1", 0, 595, 842);
  EXPECT_NEAR((fuss.front().x + fuss.back().x) / 2, 297.5, 1);
  EXPECT_NEAR(fuss.front().y, 28 + 3.5, 0.1);
  const auto schraeg = zusatzOrte({.lage = ZusatzLage::mitte, .groesse = 72, .winkel = 45}, "ENTWURF", 1, 595, 842);
  // The middle one of the nine points lies at half the text's width and height, so no angle or
  // turn moves it from the page's centre.
  const PdfPunkt mitte = schraeg[schraeg.size() / 2];
  EXPECT_NEAR(mitte.x, 297.5, 1);
  EXPECT_NEAR(mitte.y, 421, 1);
}

TEST(SeitenZusatz, BackgroundFitsThePage) {
  using Matrix = std::array<double, 6>;
  EXPECT_EQ(hintergrundMatrix(1000, 500, 0, {5, 7, 605, 807}), (Matrix{600, 0, 0, 300, 5, 257}));
  EXPECT_EQ(hintergrundMatrix(1000, 500, 1, {0, 0, 600, 1000}), (Matrix{0, 1000, -500, 0, 550, 0}));
  EXPECT_EQ(SeitenZusatz{}.toJson().size(), 8u);
}

}  // namespace
}  // namespace ostrel

/*
 * Checks that lining up, spreading out and resizing change no more of an annotation than they
 * must. Small lists go through ausrichten(), and the outlines or frames that come out are compared
 * with those that went in. Where pointers are compared, the annotation has to come back as the
 * same object, not as an equal copy. The last test covers SeitenSicht, which converts between the
 * page and the page as shown.
 */
#include "data/modell/anmerkungen/anmerkungen_ausrichten.h"

#include <gtest/gtest.h>

#include "data/modell/seiten/seiten_sicht.h"

using namespace ostrel;

namespace {

// The two points are the top left and the bottom right corner, with y growing upwards.
AnmerkungPtr kasten(double links, double unten, double breite, double hoehe) {  // its outline is its frame
  return neueAnmerkung(
      {.art = AnmerkungsArt::schwaerzung, .punkte = {{links, unten + hoehe}, {links + breite, unten}}});
}
// Centres at 125, 255 and 315 across and tops at 20, 50 and 130: the steps are uneven, so
// spreading has something to move.
std::vector<AnmerkungPtr> drei() { return {kasten(100, 0, 50, 20), kasten(250, 40, 10, 10), kasten(300, 90, 30, 40)}; }
PdfRechteck umriss(const std::vector<AnmerkungPtr>& l, size_t i) { return l[i]->umriss(); }

}  // namespace

TEST(AnmerkungenAusrichten, EdgesAndCentres) {
  const auto liste = drei();
  const auto links = ausrichten(liste, Ausrichtung::links);
  EXPECT_EQ(links[0], liste[0]);
  EXPECT_NEAR(umriss(links, 1).links, umriss(liste, 0).links, 1e-9);
  EXPECT_NEAR(umriss(links, 1).unten, umriss(liste, 1).unten, 1e-9);
  // What is already in line comes back as the same objects, so a second run changes nothing.
  EXPECT_EQ(ausrichten(links, Ausrichtung::links), links);
  EXPECT_NEAR(umriss(ausrichten(liste, Ausrichtung::oben), 2).oben, umriss(liste, 0).oben, 1e-9);
  // On a page shown a quarter turn clockwise, its lower edge is at the left.
  const auto gedreht = ausrichten(liste, Ausrichtung::links, 0, 1);
  // The third box goes down from 90 to 0, the lower edge of the first, and keeps its left at 300.
  EXPECT_NEAR(umriss(gedreht, 2).unten, umriss(liste, 0).unten, 1e-9);
  EXPECT_NEAR(umriss(gedreht, 2).links, umriss(liste, 2).links, 1e-9);
}

TEST(AnmerkungenAusrichten, EvenStepsAndGaps) {
  const auto liste = drei();
  const auto verteilt = ausrichten(liste, Ausrichtung::waagrechtVerteilen);
  // The outer two stay and the middle one goes from 255 to (125 + 315) / 2 = 220.
  EXPECT_NEAR(umriss(verteilt, 1).mitte().x, (umriss(liste, 0).mitte().x + umriss(liste, 2).mitte().x) / 2, 1e-9);
  EXPECT_EQ(verteilt[2], liste[2]);
  const std::vector<AnmerkungPtr> zwei{liste[0], liste[1]};
  // With two there is none in between to move.
  EXPECT_EQ(ausrichten(zwei, Ausrichtung::waagrechtVerteilen), zwei);
  const auto stapel = ausrichten(liste, Ausrichtung::senkrechtAbstand, 5);  // from the top: the last one stays
  EXPECT_EQ(stapel[2], liste[2]);
  // The third box starts at 90, so the second gets its top at 85 and, being 10 high, its lower
  // edge at 75; the first then has its top at 70.
  EXPECT_NEAR(umriss(stapel, 1).oben, umriss(liste, 2).unten - 5, 1e-9);
  EXPECT_NEAR(umriss(stapel, 0).oben, umriss(stapel, 1).unten - 5, 1e-9);
}

// A row of stands on a plan is as long as they are together, however thick their walls are drawn.
TEST(AnmerkungenAusrichten, TypedGapsLieBetweenTheSidesOfShapes) {
  const auto stand = [](AnmerkungsArt art, double links, double strich) {
    return neueAnmerkung({.art = art, .punkte = {{links, 85}, {links + 85, 0}}, .breite = strich});
  };
  // Each frame is 85 wide but the strokes differ, so gaps taken between outlines would come out
  // wrong. Expected lefts are 100, 185, 270 without a gap and 100, 270, 440 with one of 85.
  const std::vector<AnmerkungPtr> reihe{stand(AnmerkungsArt::rechteck, 100, 2), stand(AnmerkungsArt::ellipse, 190, 4),
                                        stand(AnmerkungsArt::rechteck, 400, 1)};
  for (const double abstand : {0.0, 85.0}) {
    const auto neu = ausrichten(reihe, Ausrichtung::waagrechtAbstand, abstand);
    for (size_t i = 0; i < neu.size(); ++i)
      EXPECT_NEAR(neu[i]->rahmen().links, 100 + double(i) * (85 + abstand), 1e-9) << abstand;
  }
}

TEST(AnmerkungenAusrichten, SameSize) {
  auto liste = drei();
  const auto breite = ausrichten(liste, Ausrichtung::gleicheBreite);
  // The second box grows from 10 to 50 in width, keeps its height of 10 and stays fixed at its top
  // left corner (250, 50).
  EXPECT_NEAR(umriss(breite, 1).breite(), umriss(liste, 0).breite(), 1e-9);
  EXPECT_NEAR(umriss(breite, 1).hoehe(), umriss(liste, 1).hoehe(), 1e-9);
  EXPECT_NEAR(breite[1]->rahmen().links, 250, 1e-9);
  EXPECT_NEAR(breite[1]->rahmen().oben, 50, 1e-9);
  // After three quarter turns the shown width is the height on the page: that goes from 10 to 20,
  // and the page width stays 10.
  const auto gedreht = ausrichten(liste, Ausrichtung::gleicheBreite, 0, 3);
  EXPECT_NEAR(umriss(gedreht, 1).hoehe(), umriss(liste, 0).hoehe(), 1e-9);
  EXPECT_NEAR(umriss(gedreht, 1).breite(), umriss(liste, 1).breite(), 1e-9);
}

TEST(AnmerkungenAusrichten, PhotosAreNotDistorted) {
  const auto foto = [](double breite, double hoehe) {
    return neueAnmerkung({.art = AnmerkungsArt::bild, .punkte = {{100, 100 + hoehe}, {100 + breite, 100}}});
  };
  // The second photo is 1.5 times as high as wide. Equal width makes it 240 by 360, equal height
  // 106.7 by 160. For equal size it has to fit into 240 by 160, so the height decides again.
  const std::vector<AnmerkungPtr> liste{foto(240, 160), foto(100, 150)};
  for (const auto& [wie, breite] : {std::pair{Ausrichtung::gleicheBreite, 240.0},
                                    {Ausrichtung::gleicheHoehe, 160 / 1.5},
                                    {Ausrichtung::gleicheGroesse, 160 / 1.5}}) {
    const PdfRechteck r = ausrichten(liste, wie)[1]->rahmen();
    EXPECT_NEAR(r.breite(), breite, 1e-6) << nameVon(wie);
    EXPECT_NEAR(r.hoehe(), 1.5 * breite, 1e-6) << nameVon(wie);
  }
}

TEST(AnmerkungenAusrichten, ArrowsAndMeasuresKeepWhatTheySay) {
  const auto eine = [](AnmerkungsArt art, PdfPunkt von, PdfPunkt bis) {
    return neueAnmerkung({.art = art, .punkte = {von, bis}});
  };
  // The first arrow is 50 long (30 across, 40 up), the second 10, pointing straight down at (100,
  // 100). Made equal, the second keeps its tip and its start moves up to 150. After a box as the
  // first, arrows stay as they are, and the measurement stays in both lists.
  const AnmerkungPtr feld = kasten(0, 0, 50, 20), lang = eine(AnmerkungsArt::pfeil, {0, 0}, {30, 40}),
                     kurz = eine(AnmerkungsArt::pfeil, {100, 110}, {100, 100}),
                     mass = eine(AnmerkungsArt::messung, {0, 0}, {9, 9});
  for (const Ausrichtung wie : {Ausrichtung::gleicheBreite, Ausrichtung::gleicheHoehe, Ausrichtung::gleicheGroesse}) {
    const std::vector<AnmerkungPtr> gemischt{feld, lang, mass}, pfeile{lang, kurz, mass};
    EXPECT_EQ(ausrichten(gemischt, wie), gemischt);
    const auto neu = ausrichten(pfeile, wie);
    EXPECT_EQ(neu[1]->punkte, (std::vector<PdfPunkt>{{100, 150}, {100, 100}})) << "as long, and it points there still";
    EXPECT_EQ(neu[2], mass);
  }
}

TEST(SeitenSicht, PlacesFromTheShownCorner) {
  const PdfRechteck r{10, 20, 40, 100};
  // Left, top, width and height as shown, for a page of 600 by 800. Unturned, the top is 800 - 100
  // = 700; after one turn the lower edge, 20, becomes the left.
  const SichtRahmen soll[] = {{10, 700, 30, 80}, {20, 10, 80, 30}, {560, 20, 30, 80}, {700, 560, 80, 30}};
  for (int d = 0; d < 4; ++d) {
    const SeitenSicht s{d, 600, 800};
    EXPECT_EQ(s.rahmen(r), soll[d]) << d;
    EXPECT_EQ(s.rechteck(soll[d]), r) << d;
  }
  // After one clockwise turn, a step to the right on the screen is a step up on the page.
  EXPECT_EQ((SeitenSicht{1, 600, 800}.versatz(1, 0)), (PdfPunkt{0, 1}));
}

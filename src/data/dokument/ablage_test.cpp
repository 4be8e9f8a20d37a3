// The same place on another page: nine places of pages of every size and turn, on each of the others.
#include "data/dokument/ablage.h"

#include <cmath>

#include "data/dokument/test_dokument.h"
#include "data/modell/anmerkungen/anmerkung_anordnen.h"

namespace ostrel {
namespace {

// The tests pick these pages by index, so their order matters. Page 3 is stored upright and shown
// lying, and on page 5 the visible part begins at (60, 80), not at zero: mixing up page and view
// coordinates shows there.
std::shared_ptr<PdfBearbeitung> gemischt() {
  return geoeffnet(testPdf({{"", "/MediaBox [0 0 595 842]"},
                            {"", "/MediaBox [0 0 842 595]"},
                            {"", "/MediaBox [0 0 420 595]"},
                            {"", "/MediaBox [0 0 595 842] /Rotate 90"},
                            {"", "/MediaBox [0 0 842 595] /Rotate 270"},
                            {"", "/MediaBox [-20 -30 700 900] /CropBox [60 80 510 690] /Rotate 180"}}));
}

TEST(GleicherPlatz, AufrechtUndGleichWeitVonDerNaechstenEcke) {
  const auto b = gemischt();
  constexpr double breite = 120, hoehe = 40, rand = 30;
  for (int von = 0; von < b->seitenzahl(); ++von) {
    const SeitenSicht hier = herkunftVon(*b, von).sicht;
    const SichtRahmen blatt = hier.ganz();
    // The middle place lies 5 short of the centre, so it is clear which edge is the nearer one.
    for (const double x : {rand, (blatt.breite - breite) / 2 - 5, blatt.breite - breite - rand})
      for (const double y : {rand, (blatt.hoehe - hoehe) / 2 - 5, blatt.hoehe - hoehe - rand}) {
        const PdfRechteck r = hier.rechteck({x, y, breite, hoehe});
        const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::stempel,
                                              .punkte = {{r.links, r.oben}, {r.rechts, r.unten}},
                                              .text = "GEPRÜFT",
                                              .drehung = hier.drehung});
        for (int nach = 0; nach < b->seitenzahl(); ++nach) {
          const AnmerkungPtr neu = aufSeite({a}, herkunftVon(*b, von), *b, nach).at(0);
          const SeitenSicht dort = herkunftVon(*b, nach).sicht;
          const SichtRahmen n = dort.rahmen(neu->rahmen()), ganz = dort.ganz();
          // Past the middle, the distance from the far edge counts: at 445 of 595 the stamp begins
          // 150 before it, so on 842 it lands at 692. The outer minimum holds it on a smaller
          // page: 356 of 842 would stay 356, but on 420 its width of 120 allows 300 at most.
          const auto erwartet = [](double ort, double laenge, double vorher, double jetzt) {
            return std::min(ort + laenge / 2 > vorher / 2 ? jetzt - (vorher - ort) : ort, jetzt - laenge);
          };
          EXPECT_EQ(neu->drehung, dort.drehung);
          EXPECT_NEAR(n.breite, breite, 0.01);
          EXPECT_NEAR(n.x, erwartet(x, breite, blatt.breite, ganz.breite), 0.5) << von << " " << nach;
          EXPECT_NEAR(n.y, erwartet(y, hoehe, blatt.hoehe, ganz.hoehe), 0.5) << von << " " << nach;
          EXPECT_TRUE(n.x >= 0 && n.y >= 0 && n.x + n.breite <= ganz.breite && n.y + n.hoehe <= ganz.hoehe);
        }
      }
  }
}

// Notes are drawn upright on the page's own, whatever its turn.
TEST(GleicherPlatz, SymboleBleibenAufDemWasSieMeinen) {
  const auto b = gemischt();
  const AnmerkungPtr notiz = neueAnmerkung({.art = AnmerkungsArt::notiz, .punkte = {{300, 200}}}),
                     kreis = neueAnmerkung({.art = AnmerkungsArt::ellipse, .punkte = {{250, 150}, {360, 250}}});
  // Measured from centre to centre in the page's own coordinates. On a page shown a quarter turn
  // clockwise, the same sight needs the offset turned the other way, (x, y) to (-y, x): 10 to the
  // right becomes 10 up.
  const PdfPunkt vorher = notiz->umriss().mitte() - kreis->rahmen().mitte();
  const auto neu = aufSeite({notiz, kreis}, herkunftVon(*b, 1), *b, 3);  // clockwise
  const PdfPunkt nachher = neu[0]->umriss().mitte() - neu[1]->rahmen().mitte();
  EXPECT_NEAR(nachher.x, -vorher.y, 0.01);
  EXPECT_NEAR(nachher.y, vorher.x, 0.01);
}

TEST(GleicherPlatz, VonEinerZuGrossenGruppeLiegtNichtsNebenDerSeite) {
  const auto b = gemischt();
  const auto kasten = [](double links, double rechts) {
    return neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{links, 100}, {rechts, 40}}});
  };
  const auto neu = aufSeite({kasten(20, 80), kasten(700, 760)}, herkunftVon(*b, 1), *b, 2);  // 740 points on 420
  // Each box fits, the two with their distance do not. The test asks for their middles to be on
  // the page and leaves open how they stand to each other.
  for (const AnmerkungPtr& a : neu) EXPECT_TRUE(PdfRechteck(0, 0, 420, 595).enthaelt(a->rahmen().mitte()));
}

TEST(GleicherPlatz, WasVerschobenWirdBleibtAufDerSeiteUndHatDerenMassstab) {
  const Herkunftsseite hier{{.breite = 1000, .hoehe = 700},
                            {{500, PdfRechteck{0, 0, 500, 700}}, {100, PdfRechteck{500, 0, 1000, 700}}}};
  const AnmerkungPtr strecke = neueAnmerkung(
                         {.art = AnmerkungsArt::messung, .punkte = {{100, 300}, {200, 300}}, .massstab = 500}),
                     fest = strecke->kopie([](AnmerkungsDaten&k) { k.gesperrt = true; });
  // The first target lies in the right half, the others beyond the page, to the upper right and
  // below. Pulled back, they end in the right half too, hence 100 for each. The locked one has to
  // come back as the same pointer.
  for (const PdfPunkt weg : {PdfPunkt{600, 0}, PdfPunkt{2000, 2000}, PdfPunkt{600, -900}}) {
    const auto neu = angekommen({strecke, fest}, {strecke->verschoben(weg.x, weg.y), fest}, hier);
    EXPECT_EQ(neu[0]->massstab, 100);
    EXPECT_TRUE(PdfRechteck(0, 0, 1000, 700).schneidet(neu[0]->rahmen()));
    EXPECT_EQ(neu[1], fest);
  }
  const AnmerkungPtr daneben = dupliziert(*strecke);
  // A move by 10 needs no correction, so the neighbour is not copied: a new pointer would count as
  // a change.
  EXPECT_EQ(angekommen({strecke, daneben}, {strecke->verschoben(10, 0), daneben}, hier)[1], daneben) << "not changed";
}

TEST(GleicherPlatz, StempelUndMessungenGehoerenZuIhrerSeite) {
  const auto b = gemischt();
  b->massstabSetzen(0, 50, false);
  b->massstabSetzen(1, 200, false);
  const AnmerkungPtr stempel = neueAnmerkung({.art = AnmerkungsArt::stempel,
                                              .punkte = {{10, 60}, {110, 20}},
                                              .text = "Blatt 1 vom 3.4.",
                                              .stempelText = "Blatt {seite} vom 3.4."}),
                     strecke = neueAnmerkung(
                         {.art = AnmerkungsArt::messung, .punkte = {{100, 100}, {200, 100}}, .massstab = 50});
  const auto neu = aufSeite({stempel, strecke}, herkunftVon(*b, 0), *b, 1);
  // Index 1 is page 2 to the reader. The number is filled into stempelText anew, since the
  // finished text has other digits, too.
  EXPECT_EQ(neu[0]->text, "Blatt 2 vom 3.4.");
  EXPECT_EQ(neu[1]->massstab, 200);
  const AnmerkungPtr eigener = strecke->kopie([](AnmerkungsDaten& k) { k.massstab = 20; });
  EXPECT_EQ(aufSeite({eigener}, herkunftVon(*b, 0), *b, 1)[0]->massstab, 20) << "it had a scale of its own";
  // Dropped half beside the page, it lies on it.
  const PdfRechteck r = aufSeite({stempel}, herkunftVon(*b, 0), *b, 2, ObereEcke{{400, 10}})[0]->rahmen();
  // With its upper left corner at (400, 10), the stamp of 100 by 40 would reach from 400 to 500
  // and from -30 to 10; it is pushed back by 80 to the left and 30 up.
  EXPECT_TRUE(r.ungefaehr({320, 0, 420, 40}, 0.01)) << textForm(r);
}

// From a plotter's sheet to one in points: half as many units, as large on paper, and measured like everything there.
TEST(GleicherPlatz, AufDemPapierSoGrossWieVorher) {
  // One unit is 2 points on the first page and 1 on the second, so coordinates double on the way
  // over and the scale is halved: the length in metres stays.
  const auto b = geoeffnet(testPdf({{"", "/MediaBox [0 0 600 800] /UserUnit 2"}, {"", "/MediaBox [0 0 1200 1600]"}}));
  const AnmerkungPtr strecke =
      neueAnmerkung({.art = AnmerkungsArt::messung, .punkte = {{100, 100}, {200, 100}}, .massstab = 2});
  const AnmerkungPtr neu = aufSeite({strecke}, herkunftVon(*b, 0), *b, 1)[0];
  EXPECT_NEAR(neu->punkte[0].x, 200, 1e-6);
  EXPECT_NEAR(neu->punkte[1].x, 400, 1e-6);
  EXPECT_NEAR(neu->massstab, 1, 1e-9);
  EXPECT_NEAR(neu->messLaengeMeter(), strecke->messLaengeMeter(), 1e-9);
  EXPECT_NEAR(aufSeite({neu}, herkunftVon(*b, 1), *b, 0)[0]->punkte[1].x, 200, 1e-6);
}

TEST(GleicherPlatz, MessungenBringenIhrenMassstabMitWoKeinerGilt) {
  const auto b = gemischt();
  const AnmerkungPtr strecke =
      neueAnmerkung({.art = AnmerkungsArt::messung, .punkte = {{100, 100}, {200, 100}}, .massstab = 5000});
  AnmerkungsAblage::setzen({strecke}, b, 0, false);
  b->massstabSetzen(2, 200, false);
  // Page 1 has no scale, page 2 has one. Where none holds, the measurement brings its 5000 along
  // for the page; where 200 holds, the page keeps that.
  for (const int seite : {1, 2}) b->anmerkungenHinzufuegen({{seite, AnmerkungsAblage::holen(b, seite)}});
  EXPECT_EQ(b->eintraege()[1]->massstabBei({10, 10}), 5000) << "what is measured next stands beside it";
  EXPECT_EQ(b->eintraege()[2]->massstabBei({10, 10}), 200);
  // Undoes page 2, then page 1: the scale that came along goes together with its annotation.
  b->rueckgaengig();
  b->rueckgaengig();
  EXPECT_FALSE(b->eintraege()[1]->massstabBei({10, 10}));
}

TEST(GleicherPlatz, AusgeschnittenesBehaeltSeineAntworten) {
  const auto b = gemischt();
  const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::rechteck,
                                        .punkte = {{10, 60}, {110, 20}},
                                        .antworten = {{.autor = "Bo", .text = "Ja", .zeit = {}}}});
  // The rectangle is on no page, as after a real cut; were it found on one, the cut would count as
  // taken back.
  AnmerkungsAblage::setzen({a}, b, 0, true);
  for (const int seite : {1, 2}) {
    const AnmerkungPtr neu = AnmerkungsAblage::holen(b, seite).at(0);
    // On page 1 this is the move itself. On page 2 the move is used up, but after the undo no page
    // has the answers, so the copy keeps them.
    EXPECT_EQ(neu->antworten.size(), 1u) << seite;
    b->anmerkungHinzufuegen(seite, neu);
    EXPECT_TRUE(AnmerkungsAblage::holen(b, 1).at(0)->antworten.empty()) << "the second one is a copy";
    b->rueckgaengig();  // it was the wrong page
  }
}

TEST(GleicherPlatz, NichtsLiegtUngesehenAufDemZuletztEingefuegten) {
  const auto b = gemischt();
  const AnmerkungPtr a = neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{100, 500}, {200, 400}}});
  b->anmerkungHinzufuegen(0, a);
  AnmerkungsAblage::setzen({a}, b, 0, false);
  const auto einfuegen = [&](int seite) {
    const AnmerkungPtr neu = AnmerkungsAblage::holen(b, seite).at(0);
    b->anmerkungHinzufuegen(seite, neu);
    return neu->rahmen().mitte();
  };
  EXPECT_NEAR(einfuegen(0).x, 162, 0.01) << "beside the original";
  for (const int seite : {0, 2}) {
    const PdfPunkt eins = einfuegen(seite), zwei = einfuegen(seite);
    EXPECT_NEAR(zwei.x - eins.x, 12, 0.01) << seite;
    EXPECT_NEAR(zwei.y - eins.y, -12, 0.01) << seite;
    b->rueckgaengig();
    // Free places are looked up on the page at each paste, not counted, so the undo brings the
    // same spot again.
    const PdfPunkt wieder = einfuegen(seite);
    EXPECT_NEAR(wieder.x, zwei.x, 0.01) << "what was taken back left its place free";
  }
  // 60 steps of 12 are 720, more than the page is wide or high. The search ends where the next
  // step would move by less than a point.
  for (int i = 0; i < 60; ++i) einfuegen(2);  // into the corner of the page, and no further
  EXPECT_TRUE(PdfRechteck(0, 0, 420, 595).enthaelt(einfuegen(2)));
  AnmerkungsAblage::setzen({a}, b, 0, true);
  // The original is still on page 0, so this is no move: a move would come back at 100 without a
  // search for a free place.
  EXPECT_GT(AnmerkungsAblage::holen(b, 0)[0]->rahmen().links, 111) << "the cut was taken back";
}

TEST(GleicherPlatz, WasManSahSiehtManAuchEingefuegt) {
  const auto b = gemischt(), dort = gemischt();
  const AnmerkungPtr a =
      neueAnmerkung({.art = AnmerkungsArt::rechteck, .punkte = {{100, 500}, {200, 400}}, .ebene = "Funde"});
  for (const auto& x : {b, dort}) x->ebeneAnlegen("Funde");
  AnmerkungsAblage::setzen({a}, b, 0, false);
  EXPECT_EQ(AnmerkungsAblage::holen(dort, 0).at(0)->ebene, "Funde");
  dort->anmerkungHinzufuegen(0, a);
  dort->ebeneSetzen("Funde", false);
  // The layer was visible when copied and is hidden here, so the copy leaves it. Hidden
  // annotations are left out of the search for a free place.
  const AnmerkungPtr neu = AnmerkungsAblage::holen(dort, 0).at(0);
  EXPECT_EQ(neu->ebene, "");
  EXPECT_EQ(neu->punkte, a->punkte) << "nothing is seen there that it would cover";
  b->ebeneSetzen("Funde", false);
  AnmerkungsAblage::setzen({a}, b, 0, false);
  EXPECT_EQ(AnmerkungsAblage::holen(dort, 0).at(0)->ebene, "Funde") << "what was hidden stays hidden";
}

}  // namespace
}  // namespace ostrel

// Content streams: what paints, and how single operators are replaced.
#include <gtest/gtest.h>

#include "data/pdf_roh/datei/pdf_roh.h"
#include "data/pdf_roh/inhalt/inhalt_umbau.h"
#include "data/pdf_roh/inhalt/pfad_schnitt.h"
#include "data/pdf_roh/test_hilfen.h"

namespace ostrel {
namespace {

// A one-page document around the given content, read at once. The page is object 3, the content
// object 4, and `objekt6` can be reached as the form /Fm. The widths start at code 65, so A, B and
// C are 500, 600 and 700 wide.
struct Probe {
  explicit Probe(const std::string& inhalt, const std::string& objekt6 = "null")
      : roh(PdfBau()
                .abschnitt({"<< /Type /Catalog /Pages 2 0 R >>", "<< /Type /Pages /Kids [3 0 R] /Count 1 >>",
                            "<< /Type /Page /Parent 2 0 R /MediaBox [0 0 200 200] /Contents 4 0 R /Resources << /Font "
                            "<< /F1 5 0 R >> /XObject << /Fm 6 0 R >> >> >>",
                            "<< /Length " + std::to_string(inhalt.size()) + " >>\nstream\n" + inhalt + "\nendstream",
                            "<< /Type /Font /Subtype /TrueType /FirstChar 65 /Widths [500 600 700] >>", objekt6})
                .bytes()) {
    strom = seiteninhaltLesen(roh, roh.seiten()[0].dict, schriften);
  }
  // Replaces only the painting operator of object i and gives back the content; the document
  // itself stays as it is.
  std::string ersatz(int i, const std::string& neu) const {
    const PdfBefehl& b = strom->objekte.at(size_t(i)).befehl;
    return ersetzt(strom->inhalt, {{{b.von, b.bis}, neu}});
  }
  PdfRoh roh;
  InhaltSchriften schriften;
  std::shared_ptr<const Inhaltsstrom> strom;
};

TEST(Inhalt, TextHinterlaesstSeinenWeg) {
  const Probe p("BT /F1 10 Tf 2 Tc[(A)-100(BC)]TJ(A)Tj 0 -12 Td(B)' ET");
  ASSERT_EQ(p.strom->objekte.size(), 3U);
  const Malobjekt& o = p.strom->objekte[0];
  ASSERT_EQ(o.glyphen.size(), 3U);
  // A is 500 wide, at size 10 that is 5; Tc adds 2, and the number -100 moves on by another 1.
  EXPECT_DOUBLE_EQ(o.glyphen[1].x, 5 + 2 + 1);
  // The Tj right behind it has no position of its own, while the Td after the second text sets a
  // new one.
  EXPECT_TRUE(o.folgeHaengtAb);
  EXPECT_FALSE(p.strom->objekte[1].folgeHaengtAb);
  // 500 + 200, −100, 600 + 200, 700 + 200
  EXPECT_EQ(ohneMalen(o), "[-2500] TJ");
  // The ' moved down a line before it painted, and that move has to stay. Nothing follows on the
  // line, so no number is needed.
  EXPECT_EQ(ohneMalen(p.strom->objekte[2]), "T* ");
  // Without B, its gap of -100 and its way of -800 add up to the -900 before C.
  EXPECT_EQ(nurGlyphen(o, {true, false, true}), "[<41>-900 <43>] TJ");
  // A leaves -700, to which the gap before B adds -100. The way of C stays behind as the closing
  // number.
  EXPECT_EQ(nurGlyphen(o, {false, true, false}), "[-800 <42>-900 ] TJ");
  // Blanks appear on both sides of the replacement, as Tc and the next string stood directly
  // against the old operator.
  EXPECT_EQ(p.ersatz(0, "[-2500] TJ"), "BT /F1 10 Tf 2 Tc [-2500] TJ (A)Tj 0 -12 Td(B)' ET");
}

TEST(Inhalt, FormulareDieSichSelbstMalen) {
  const std::string selbst = "/Fm Do 0 0 9 9 re f";
  // The form has no resources of its own, so /Fm is looked up in those of the page and leads back
  // to the form itself.
  const Probe p("/Fm Do /Fm Do", "<< /Subtype /Form /BBox [0 0 9 9] /Length " + std::to_string(selbst.size()) +
                                     " >>\nstream\n" + selbst + "\nendstream");
  // Painting the same form twice in a row is no recursion: both count.
  ASSERT_EQ(p.strom->objekte.size(), 2U);
  // Within the form only the rectangle is left; the call to itself gives no object.
  EXPECT_EQ(p.strom->objekte[0].kinder->objekte.size(), 1U);
}

TEST(Inhalt, EinStueckAnAndererStelle) {
  // The content is unbalanced on purpose: a Q with nothing to close at the start, a q left open at
  // the end.
  Probe p("Q 1 0 0 rg q 2 0 0 2 0 0 cm 0 1 0 rg 1 1 5 5 re f Q 9 9 5 5 re f q 0 0 1 rg");
  // Place 2 lies behind the last of the two objects, so the piece goes on top of everything.
  const std::string neu = umgebaut(*p.strom, {.weg = {0}, .stuecke = {{2, {stueck(*p.strom, p.strom->objekte[0])}}}});
  seiteninhaltSetzen(p.roh, 3, neu, {});
  sauber(p.roh.schreiben());
  InhaltSchriften schriften;
  const auto danach = seiteninhaltLesen(p.roh, p.roh.seiten()[0].dict, schriften);
  ASSERT_EQ(danach->objekte.size(), 2U);
  // The moved rectangle is now the last one and keeps its cm: 1 to 6 in user space, doubled, is 2
  // to 12.
  EXPECT_EQ(danach->objekte[1].grenzen, (PdfRechteck{2, 2, 12, 12}));
  EXPECT_EQ(danach->befund.offeneQ, 0);
  EXPECT_TRUE(danach->befund.ueberzaehligeQ.empty());
}

// What is put between q and Q must not leave the text behind it without the state that it had from before the q.
TEST(Inhalt, DerTextstandUeberlebtEinStueckDavor) {
  // The second and third set part of the state in passing: TD also sets the leading, and " sets
  // word and character spacing before it shows its text.
  for (const std::string stand : {"14 TL 3 Tc 5 Tw 80 Tz 2 Ts", "0 -14 TD 2 Tc", "4 3 (A) \" 12 TL 3 Ts"}) {
    Probe p("BT /F1 12 Tf 1 0 0 1 100 280 Tm " + stand +
            " ET q 1 0 0 1 100 250 cm 1 Tc 0 0 m 90 0 l S Q BT 100 200 Td (A B) Tj T* (BC) Tj T* (C) Tj ET");
    // The index has to be searched for, because the " in the third variant paints a text of its
    // own: the line is then object 1 instead of 0.
    const auto strich = std::ranges::find(p.strom->objekte, Malart::pfad, &Malobjekt::art);
    const int i = int(strich - p.strom->objekte.begin());
    // Taken away and put back at the same index, so the order stays. The cm in `davor` comes
    // before the rebuilt state and therefore moves by 5 in units of the page.
    const std::string neu =
        umgebaut(*p.strom, {.weg = {i}, .stuecke = {{i, {stueck(*p.strom, *strich, {.davor = "1 0 0 1 0 5 cm"})}}}});
    seiteninhaltSetzen(p.roh, 3, neu, {});
    InhaltSchriften schriften;
    const auto danach = seiteninhaltLesen(p.roh, p.roh.seiten()[0].dict, schriften);
    ASSERT_EQ(danach->objekte.size(), p.strom->objekte.size());
    for (size_t k = 0; k < danach->objekte.size(); ++k) {
      const PdfRechteck &a = danach->objekte[k].grenzen, &b = p.strom->objekte[k].grenzen;
      // Only the line may rise. The texts behind it depend on leading and spacing from before the
      // q and would shift if one of these were lost.
      const double hoch = int(k) == i ? 5 : 0;
      EXPECT_NEAR(a.links, b.links, 0.001) << stand << k;
      EXPECT_NEAR(a.rechts, b.rechts, 0.001) << stand << k;
      EXPECT_NEAR(a.unten, b.unten + hoch, 0.001) << stand << k;
    }
  }
}

TEST(Inhalt, DerZustandBleibtKurz) {
  std::string inhalt = "3 w 1 0 0 1 5 5 cm 1 0 0 rg /F1 9 Tf q 0 0 1 RG ";
  // Each round adds a colour and a font that make the ones before them void, a thousand operators
  // in all.
  for (int i = 0; i < 500; ++i) inhalt += "0 " + std::to_string(i) + " 0 rg /F1 10 Tf BT (A) Tj ET ";
  const Probe p(inhalt + "Q BT (B) Tj ET");
  int glieder = 0;
  const Malobjekt& letztes = p.strom->objekte[499];
  for (int i = letztes.glied; i >= 0; i = p.strom->kette[size_t(i)].davor) ++glieder;
  EXPECT_LT(glieder, 100);
  // The red from before the q is missing, since a later rg replaced it, and so is the q itself, as
  // a piece has no matching Q for it.
  EXPECT_TRUE(stueck(*p.strom, letztes).starts_with("q 3 w 1 0 0 1 5 5 cm 0 0 1 RG 0 499 0 rg /F1 10 Tf "));
  // Behind the Q the first colour and font are in force again, and the blue for lines is gone.
  EXPECT_TRUE(stueck(*p.strom, p.strom->objekte[500]).starts_with("q 3 w 1 0 0 1 5 5 cm 1 0 0 rg /F1 9 Tf "));
}

// A page that is changed each week must not nest deeper and deeper.
TEST(Inhalt, ImmerWiederVerlegtesBleibtKurz) {
  Probe p("0 0 1 rg BT /F1 9 Tf 20 20 Td (A) Tj ET 1 0 0 rg 1 1 5 5 re f BT /F1 9 Tf 20 9 Td (B) Tj ET");
  size_t lang = 0;
  for (int i = 0; i < 40; ++i) {
    InhaltSchriften schriften;
    const auto strom = seiteninhaltLesen(p.roh, p.roh.seiten()[0].dict, schriften);
    ASSERT_EQ(strom->objekte.size(), 3U);
    for (const Malobjekt& o : strom->objekte) EXPECT_LT(o.tiefe, 4);
    // The length is taken after two changes, when the wrapping is already in place; from then on
    // it may vary but not double.
    if (i == 2) lang = strom->inhalt.size();
    if (i > 2) EXPECT_LT(strom->inhalt.size(), 2 * lang);
    // Twenty moves up and twenty down cancel out, so that the positions at the end can be compared
    // with those at the start.
    const std::string weg = i % 2 ? "1 0 0 1 0 -5 cm" : "1 0 0 1 0 5 cm";
    InhaltUmbau umbau;
    for (const int k : {0, 1}) {
      umbau.weg.insert(k);
      umbau.stuecke[k] = {stueck(*strom, strom->objekte[size_t(k)], {.davor = weg})};
    }
    seiteninhaltSetzen(p.roh, 3, umgebaut(*strom, umbau), {});
  }
  InhaltSchriften schriften;
  const auto danach = seiteninhaltLesen(p.roh, p.roh.seiten()[0].dict, schriften);
  for (size_t k = 0; k < 3; ++k) {
    EXPECT_NEAR(danach->objekte[k].grenzen.unten, p.strom->objekte[k].grenzen.unten, 0.001);
    // The operands are compared, not the indices: these count within one stream, and each change
    // may number the colours anew.
    EXPECT_EQ(danach->farben.at(size_t(danach->objekte[k].farbeFuellung)).befehl.werte,
              p.strom->farben.at(size_t(p.strom->objekte[k].farbeFuellung)).befehl.werte);
  }
}

TEST(Inhalt, PfadeSchneiden) {
  // In units of the page: under the cm that doubles everything further down, the gap from 40 to 60
  // becomes 20 to 30 on the line.
  const std::vector<PdfRechteck> mitte{{40, 40, 60, 60}};
  const auto geschnitten = [&](const std::string& inhalt) {
    const Probe p(inhalt);
    return pfadOhne(*p.strom, p.strom->objekte.at(0), mitte);
  };
  // Four areas around the hole, in one path: no seams between them.
  EXPECT_EQ(geschnitten("0 0 100 100 re f"), "0 0 40 100 re 60 0 40 100 re 40 0 20 40 re 40 60 20 40 re f ");
  // The line crosses the whole rectangle and falls into two parts within one path, painted by one
  // S.
  EXPECT_EQ(geschnitten("2 w 0 50 m 100 50 l S"), "0 50 m 40 50 l 60 50 m 100 50 l S ");
  // Half of the line's width reaches into the rectangle.
  EXPECT_EQ(geschnitten("4 w 0 61 m 100 61 l S"), "0 61 m 40 61 l 60 61 m 100 61 l S ");
  // At a width of 1 the line reaches down to 60.5 only, above the edge at 60, and stays whole.
  EXPECT_EQ(geschnitten("1 w 0 61 m 100 61 l S"), "0 61 m 100 61 l S ");
  // The corner where it began stays a corner.
  EXPECT_EQ(geschnitten("10 10 m 50 10 l 50 50 l 10 50 l s"), "40 50 m 10 50 l 10 10 l 50 10 l 50 40 l S ");
  // Dashes go on where the whole line had them, counted in the line's own units.
  EXPECT_EQ(geschnitten("2 0 0 2 0 0 cm [3 2] 1 d 0 25 m 50 25 l S"),
            "[3 2 ] 1 d 0 25 m 20 25 l S [3 2 ] 31 d 30 25 m 50 25 l S [3 2 ] 1 d ");
  // A line there and back has no area: it must not become the box around it.
  EXPECT_EQ(geschnitten("0 100 m 100 0 l 0 100 l f").find("re"), std::string::npos);
  // It lies wholly within the rectangle, so not even an operator remains.
  EXPECT_EQ(geschnitten("45 45 10 10 re f"), "");
  // As a clip it cannot just vanish, or what follows would be painted unclipped: an area without
  // size takes its place.
  EXPECT_EQ(geschnitten("q 45 45 10 10 re W* f Q"), "0 0 0 0 re W* n ");
}

}  // namespace
}  // namespace ostrel

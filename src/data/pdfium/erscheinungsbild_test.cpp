/*
 * Checks the drawing text, the choice between viewer-drawn and own markup pictures, and the
 * private line and style texts against literal strings. The first and third cases build one
 * annotation and look at changed copies of it, so that an expectation shows the effect of a few
 * fields only. A change in number format or operator order therefore fails here even when the
 * picture would look the same.
 */
#include "data/pdfium/erscheinungsbild.h"

#include <gtest/gtest.h>

namespace ostrel {
namespace {

using enum AnmerkungsArt;

TEST(Erscheinungsbild, Stroeme) {
  const AnmerkungPtr kasten =
      neueAnmerkung({.art = rechteck, .punkte = {{10, 10}, {110, 60}}, .farbe = 0xFFFF0000, .breite = 2});
  const auto mit = [&](auto aendern) { return erscheinungsbild(*kasten->kopie(aendern)); };
  EXPECT_EQ(erscheinungsbild(*kasten), "q 1 0 0 RG 2 w 0 J 0 j 10 10 100 50 re S Q");
  // The radius is held to half the shorter side: the box is 100 by 50, so 100 becomes 25 and the
  // lower edge runs from 35 to 85.
  EXPECT_TRUE(mit([](auto& a) { a.eckenradius = 100; }).starts_with("q 1 0 0 RG 2 w 0 J 0 j 35 10 m 85 10 l"));
  EXPECT_TRUE(mit([](auto& a) { a.gefuellt = true, a.wolkig = 1; }).ends_with("h B Q"));
  EXPECT_TRUE(mit([](auto& a) { a.art = wolke, a.gefuellt = true; }).ends_with("h S Q"));
  EXPECT_EQ(mit([](auto& a) { a.art = vieleck; }), "q 1 0 0 RG 2 w 0 J 1 j 10 10 m 110 60 l S Q");
  EXPECT_EQ(mit([](auto& a) { a.art = freihand, a.punkte = {{5, 5}}; }), "q 1 0 0 RG 2 w 1 J 1 j 5 5 m 5.01 5 l S Q");
  const std::string pfeil = mit([](auto& a) { a.art = AnmerkungsArt::pfeil, a.strichmuster = {3, 1.5}; });
  EXPECT_TRUE(pfeil.starts_with("q [3 1.5] 0 d ") && pfeil.find("S [] 0 d 1 0 0 rg 0 j") != std::string::npos) << pfeil;
  // The state for opacity exists only below 255.
  EXPECT_TRUE(mit([](auto& a) { a.deckkraft = 0.5; }).starts_with("q /GS gs 1 0 0 RG"));
  // 0.999 of 255 is 254.7 and rounds to 255, which counts as opaque.
  EXPECT_TRUE(mit([](auto& a) { a.deckkraft = 0.999; }).starts_with("q 1 0 0 RG"));
}

TEST(Erscheinungsbild, MarkierungenOhneEigenes) {
  const auto eigenes = [](AnmerkungsDaten a) { return eigenesMarkierungsBild(*neueAnmerkung(std::move(a))); };
  EXPECT_FALSE(eigenes({.art = hervorheben}));
  EXPECT_TRUE(eigenes({.art = hervorheben, .mischmodus = Mischmodus::normal}));
  EXPECT_TRUE(eigenes({.art = hervorheben, .eckenradius = 2}));
  EXPECT_TRUE(eigenes({.art = hervorheben, .bereich = true}));
  EXPECT_FALSE(eigenes({.art = unterstreichen, .punkte = {{10, 30}, {90, 18}}}));
  // Both points share y = 30, so there is no text box between them.
  EXPECT_TRUE(eigenes({.art = unterstreichen, .punkte = {{10, 30}, {90, 30}}})) << "a line drawn on a scan";
  EXPECT_TRUE(eigenes({.art = durchstreichen, .punkte = {{10, 90}, {90, 30}}, .bereich = true}));
  EXPECT_TRUE(eigenes({.art = unterstreichen, .gewellt = true}));
  EXPECT_TRUE(eigenes({.art = ersetzen, .linienFaktor = 1.5}));
}

TEST(Erscheinungsbild, Marken) {
  const AnmerkungPtr a = neueAnmerkung({.art = pfeil, .punkte = {{10, 20}, {110, 20}}, .breite = 2});
  EXPECT_EQ(linienMarke(*a), "L=10 20 110 20;A=None;E=OpenArrow");
  EXPECT_EQ(linienMarke(
                *a->kopie([](auto& k) { k.art = streckenzug, k.ende = Linienende::kreis, k.fuellfarbe = 0xFF0000FF; })),
            "V=10 20 110 20;A=None;E=Circle;IC=0 0 1");
  // An arrow has two ends; three points give no entry.
  EXPECT_EQ(linienMarke(*a->mitPunkten({{1, 1}, {2, 2}, {3, 3}})), std::nullopt);
  EXPECT_EQ(stilMarke(*a), std::nullopt);
  EXPECT_EQ(stilMarke(*a->kopie([](auto& k) {
              k.art = rechteck, k.strichmuster = {3, 1.5}, k.wolkig = 3;
            })),
            "W=2;D=3 1.5;C=2");
}

}  // namespace
}  // namespace ostrel

// The viewer's parts that need no window.
#include <gtest/gtest.h>

#include "betrachter/betrachter.h"
#include "betrachter/bildlager.h"
#include "betrachter/laufbalken.h"
#include "betrachter/seitenlayout.h"
#include "betrachter/textauswahl.h"
#include "grund/text.h"

namespace ostrel {
namespace {

// Margins of 8 lie around and between the pages: the right column starts at 8 + 595 + 8 = 611, the
// second row at 8 + 842 + 8 = 858. An odd last page stays in the left column.
TEST(Seitenlayout, LegtSeitenNebeneinander) {
  const std::vector<Seitengroesse> drei(3, {595, 842});
  const Rechteck linksOben{8, 8, 595, 842}, rechtsOben{611, 8, 595, 842}, links{8, 858, 595, 842},
      rechts{611, 858, 595, 842};
  auto a = seitenAnordnen(drei, SeitenLayout::doppelt);
  EXPECT_EQ(a.seiten, (std::vector{linksOben, rechtsOben, links}));
  EXPECT_EQ(std::pair(a.breite, a.hoehe), std::pair(1214.0, 1708.0));
  // The first page stands alone on the right, as a cover does, and the other two share the second
  // row.
  a = seitenAnordnen(drei, SeitenLayout::doppeltDeckblatt);
  EXPECT_EQ(a.seiten, (std::vector{rechtsOben, links, rechts}));
  EXPECT_EQ(std::pair(a.breite, a.hoehe), std::pair(1214.0, 1708.0));
  // With nothing but a cover the left column has no width, but its margin stays: the page starts
  // at 8 + 0 + 8 = 16, and the row is 16 + 100 + 8 = 124 wide.
  a = seitenAnordnen({{100, 200}}, SeitenLayout::doppeltDeckblatt);
  EXPECT_EQ(a.seiten[0].x, 16);
  EXPECT_EQ(a.breite, 124);
  // The lower page is centred in the height of its row: (842 - 595) / 2 = 123.5.
  a = seitenAnordnen({{595, 842}, {842, 595}}, SeitenLayout::doppelt);
  EXPECT_EQ(a.seiten[1].y, 8 + 123.5);
  a = seitenAnordnen({}, SeitenLayout::doppelt);
  EXPECT_EQ(std::pair(a.breite, a.hoehe), std::pair(24.0, 8.0));
  a = seitenAnordnen({{100, 200}, {300, 100}}, SeitenLayout::einzeln);
  EXPECT_EQ(a.seiten, (std::vector{Rechteck{108, 8, 100, 200}, Rechteck{8, 216, 300, 100}}));
}

TEST(Textkarte, ZeilenEinesSchiefenScans) {
  // The lines sink by 0.04 for each unit to the right. At x = 30 the second line reaches from
  // about 686 to 696, while the last character of the first has sunk to about 692. A height of 694
  // fits both, so the distance along the line has to decide.
  PdfPageRawText roh{.erkannt = true};
  for (const std::u16string_view zeile : {u"Frau Ott hat eine Neben\x02", u"wirkung gemeldet"}) {
    const double unten = roh.fullText.empty() ? 700 : 687;
    for (size_t i = 0; i < zeile.size(); ++i) {
      const double x = 10 + 8.0 * double(i), y = unten - 0.04 * x;
      roh.fullText += zeile[i];
      roh.charRects.push_back({x, y, x + 8, y + 10});
    }
  }
  const TextKarte karte(seitentextAufbauen(roh, 1));
  const auto [von, bis] = karte.wortBei({30, 694});  // beside the end of the line above
  EXPECT_EQ(zuUtf8(karte.text->fullText.substr(size_t(von), size_t(bis - von))), "wirkung");
}

// The text of a letter begins beside the last lines of its address, and is as wide as the page.
TEST(Textkarte, BesideALineInABlockAroundIt) {
  PdfPageRawText roh;
  const auto zeile = [&](std::u16string_view text, double x, double y) {
    for (const char16_t c : text) {
      roh.fullText += c;
      roh.charRects.push_back({x, y, x + 5, y + 10});
      x += 5;
    }
    // The line break needs an empty rectangle of its own, because characters and rectangles belong
    // together by index.
    roh.fullText += u'\n';
    roh.charRects.emplace_back();
  };
  zeile(u"Breitenbacher", 335, 711);
  zeile(u"k.breitenbacher@post.example", 260, 700);
  zeile(u"Ada Breitenbacher", 50, 698);
  zeile(u"Sehr geehrte Damen und Herren, mein Name ist Breitenbacher und ich wohne", 50, 686);
  const TextKarte karte(seitentextAufbauen(roh, 1));
  const auto gewaehlt = [&](double bis) {
    // The drag runs from right to left, so the two places are put in order first. With a braced
    // list std::minmax returns values, not references to temporaries.
    const auto [a, b] = std::minmax({karte.stelleBei({399, 705}), karte.stelleBei({bis, 705})});
    return zuUtf8(karte.text->fullText.substr(size_t(a), size_t(b - a)));
  };
  // The address line spans x 260 to 400. 261 lies on its first letter, 256 and 251 lie left of it,
  // at a height that the name ending at x = 135 also covers; the nearer line must win.
  for (const double bis : {261, 256, 251}) EXPECT_EQ(gewaehlt(bis), "k.breitenbacher@post.example") << bis;
}

TEST(Textkarte, WordsComeWithoutTheMarksAroundThem) {
  PdfPageRawText roh{.fullText = u"(Çelik, Vorname(n) -150,00 „Şahin“. § ..."};
  for (size_t i = 0; i < roh.fullText.size(); ++i)
    roh.charRects.push_back({10 + 8.0 * double(i), 700, 18 + 8.0 * double(i), 710});
  const TextKarte karte(seitentextAufbauen(roh, 1));
  // Brackets inside a word, a minus sign and a decimal comma belong to it, and a word made only of
  // marks stays whole.
  for (const std::u16string_view wort : {u"Çelik", u"Vorname(n)", u"-150,00", u"Şahin", u"§", u"..."}) {
    const auto [von, bis] = karte.wortBei({14 + 8.0 * double(roh.fullText.find(wort)), 705});
    EXPECT_EQ(zuUtf8(karte.text->fullText.substr(size_t(von), size_t(bis - von))), zuUtf8(wort));
  }
}

TEST(Laufbalken, Lage) {
  const auto lage = [](double ab, double bahn, double dokument, double sichtbar) {
    const auto l = laufbalkenLage(std::nullopt, ab, bahn, dokument, sichtbar);
    return l ? std::vector{l->anfang, l->laenge, l->weg} : std::vector<double>{};
  };
  using Werte = std::vector<double>;
  EXPECT_EQ(lage(0, 500, 100, 99.6), Werte{});
  EXPECT_EQ(lage(0, 40, 1000, 100), Werte{});
  // The thumb is 500 * 100 / 1000 = 50 long, which leaves 450 to travel; 450 of 900 scrollable
  // units is halfway, thus 225.
  EXPECT_EQ(lage(450, 500, 1000, 100), (Werte{225, 50, 450}));
  // In proportion the thumb would be 0.05 long; it is held at 40, and the way shrinks to 460.
  EXPECT_EQ(lage(5e5, 500, 1e6, 100), (Werte{460 * (5e5 / (1e6 - 100)), 40, 460}));
  EXPECT_EQ(lage(2000, 500, 1000, 100), (Werte{450, 50, 450}));
}

TEST(Vorschau, SkalaBleibtUnterDenGrenzen) {
  // Here the pixel limit decides: the root of 16,000,000 / (595 * 842) is about 5.65, while the
  // longest edge would allow 9.7.
  EXPECT_NEAR(vorschauSkala(595, 842, 100), 5.651, 0.001);
  EXPECT_EQ(vorschauSkala(595, 842, 2), 2);
  EXPECT_EQ(vorschauSkala(0, 842, 3), 3);
  EXPECT_EQ(vorschauSkala(20000, 100, 100), 8192.0 / 20000);
}

TEST(Bildlager, TeileDeckenDieSeiteLueckenlos) {
  for (const auto& [b, h] : {std::pair{1000, 1400}, {5000, 7001}, {90001, 30}, {3, 70000}}) {
    int64_t flaeche = 0;
    for (const auto& t : Bildlager::teilen(b, h, {0, 0, b, h})) {
      EXPECT_LE(int64_t{t.b} * t.h, 6'000'000);
      flaeche += int64_t{t.b} * t.h;
    }
    EXPECT_EQ(flaeche, int64_t{b} * h);
  }
  // Far into a page, only what is asked for.
  const Pixelrechteck worin{500'000, 700'000, 1000, 800};
  // A view smaller than a tile touches at most four of them, where their corners meet.
  const auto teile = Bildlager::teilen(900'000, 1'200'000, worin);
  EXPECT_LE(teile.size(), 4u);
  for (const auto& t : teile) EXPECT_TRUE(t.schneidet(worin));
}

}  // namespace
}  // namespace ostrel

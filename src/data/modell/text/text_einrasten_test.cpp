/*
 * Checks how strokes, rectangles and ranges find characters, lines and text on a page, and how
 * letter case is changed. The tests about places build a SeitenZeichen by hand, with one rectangle
 * for each UTF-16 unit, line breaks included. Where a test runs through the quarter turns, it
 * gives places as they are read, x to the right and y downwards from ANFANG. sichtPunkt and
 * sichtRechteck carry them onto the page, so that one set of expectations serves all four turns.
 */
#include "data/modell/text/text_einrasten.h"

#include <gtest/gtest.h>

#include <algorithm>

#include "grund/trennstrich.h"

namespace ostrel {
namespace {

constexpr PdfPunkt ANFANG{100, 300};  // the upper left corner of the text as it is read

// Two lines of characters, 10 wide and 12 high, on a page that is turned by quarter turns.
SeitenZeichen zeilen(int drehung) {
  SeitenZeichen z{u"Erste Zeile\nZweite Zeile", {}};
  double x = 0, y = 0;
  // The line break gets a rectangle too, from 110 to 120 in the first line, because `rechtecke`
  // needs an entry for each unit of `text`. Lines begin 16 apart and are 12 high, which leaves a
  // gap of 4.
  for (const char16_t c : z.text) {
    z.rechtecke.push_back(sichtRechteck(sichtPunkt(ANFANG, drehung, x, y), drehung, 10, 12));
    x = c == u'\n' ? 0 : x + 10;
    y += c == u'\n' ? 16 : 0;
  }
  return z;
}

}  // namespace

TEST(TextEinrasten, LinesOfTextThatLiesOnItsSide) {
  for (const int drehung : {0, 1, 2, 3}) {
    SCOPED_TRACE(drehung);
    const SeitenZeichen z = zeilen(drehung);
    const auto bei = [&](double x, double y) { return sichtPunkt(ANFANG, drehung, x, y); };
    const auto flaeche = [&](double x, double y, double b) { return sichtRechteck(bei(x, y), drehung, b, 12); };
    EXPECT_EQ(leseDrehung(z, 0, z.text.size()), drehung);
    // Units 6 to 17 are "Zeile", the break and "Zweite": five characters from 60 to 110, then six
    // from 0 to 60. The rectangle of the break must not widen the first line.
    EXPECT_EQ(bereichRechtecke(z, 6, 18), (std::vector{flaeche(60, 0, 50), flaeche(0, 16, 60)}));
    // Both ends lie inside a character, 2 in the first and 47 in the fifth, and both characters
    // are marked whole: 0 to 50.
    EXPECT_EQ(markierungVonBis(z, bei(2, 6), bei(47, 7)), std::vector{flaeche(0, 0, 50)});
    const auto beide = markierungVonBis(z, bei(62, 6), bei(58, 22));
    EXPECT_EQ(beide, (std::vector{flaeche(60, 0, 50), flaeche(0, 16, 60)}));
    EXPECT_EQ(leseDrehung(z, beide), drehung);
  }
}

// Full stops, commas, dashes and quotation marks are low or thin: whoever drags over a line means them, too.
TEST(TextEinrasten, SignsBelongToTheirLine) {
  const std::u16string text = u"„Ja“ – 'so', sagt er.";
  for (const int drehung : {0, 1, 2, 3}) {
    SCOPED_TRACE(drehung);
    SeitenZeichen z{text, {}};
    const auto flaeche = [&](double von, double bis, double oben, double unten) {
      return sichtRechteck(sichtPunkt(ANFANG, drehung, 10 * von, oben), drehung, 10 * (bis - von), unten - oben);
    };
    for (size_t i = 0; i < text.size(); ++i) {
      const auto tinte = [&](double oben, double unten) {
        z.rechtecke.push_back(flaeche(double(i), double(i + 1), oben, unten));
      };
      if (std::u16string_view(u"„,").find(text[i]) != std::u16string::npos)
        tinte(9, 12);
      else if (text[i] == u'.')
        tinte(9, 10);
      else if (text[i] == u'–')
        tinte(6, 7);
      else
        text[i] == u'“' || text[i] == u'\'' ? tinte(0, 3) : tinte(0, 10);
    }
    // The strokes below run at heights 4 to 5 and cross none of the ink of the signs: upper
    // quotation marks end at 3, the dash begins at 6, commas and full stops at 9. They rely on the
    // heights that zeilenhoch gives.
    z = zeilenhoch(z);
    const auto gezogen = [&](double von, double bis) {
      const auto aus =
          markierungVonBis(z, sichtPunkt(ANFANG, drehung, 10 * von, 4), sichtPunkt(ANFANG, drehung, 10 * bis, 5));
      return textInRechtecken(z, aus);
    };
    EXPECT_EQ(gezogen(0.1, 3.9), "„Ja“");
    EXPECT_EQ(gezogen(5.1, 5.9), "–");
    EXPECT_EQ(gezogen(7.1, 11.9), "'so',");
    // Begins in the last tenth of the apostrophe and still marks the comma alone: a character
    // barely touched at its far end is left out.
    EXPECT_EQ(gezogen(10.9, 11.9), ",");
    EXPECT_EQ(gezogen(18.1, 20.9), "er.");
    EXPECT_EQ(markierungVonBis(z, sichtPunkt(ANFANG, drehung, 201, 4), sichtPunkt(ANFANG, drehung, 209, 5)),
              std::vector{flaeche(20, 21, 0, 10)})
        << "a line through a full stop stands at the height of its words";
  }
}

// Who underlines drags below the letters, where those of the next line may be nearer.
TEST(TextEinrasten, LevelStrokesMeanOneLine) {
  for (const int drehung : {0, 1, 2, 3}) {
    SCOPED_TRACE(drehung);
    SeitenZeichen z{u"xgdxgdxgd\ndxgdxgdxg", {}};
    double x = 0, grundlinie = 10;
    for (const char16_t c : z.text) {
      // x reaches 5.5 above the baseline, d 8, and g 2.5 below it. The ink of the first line spans
      // 2 to 12.5, that of the second 18 to 28.5, so the distance from a stroke to either line
      // changes from letter to letter.
      const double oben = c == u'd' ? 8 : 5.5, unten = c == u'g' ? 2.5 : 0;
      z.rechtecke.push_back(sichtRechteck(sichtPunkt(ANFANG, drehung, x, grundlinie - oben), drehung, 6, oben + unten));
      x = c == u'\n' ? 0 : x + 6;
      grundlinie += c == u'\n' ? 16 : 0;
    }
    // A stroke covers four characters: 6 * von + 1 lies in the first, 6 * von + 23 in the fourth.
    // From the same place the two lines always read differently, so the text alone tells which one
    // was marked.
    for (int von = 0; von < 5; ++von)
      for (double y = 5; y < 28; y += 0.5) {
        const auto marken = markierungVonBis(z, sichtPunkt(ANFANG, drehung, 6 * von + 1, y),
                                             sichtPunkt(ANFANG, drehung, 6 * von + 23, y + 0.5));
        const std::string text = textInRechtecken(z, marken), eins = "xgdxgdxgd", zwei = "dxgdxgdxg";
        const bool unten = text == zwei.substr(size_t(von), 4);
        EXPECT_TRUE(unten || text == eins.substr(size_t(von), 4)) << text << " from " << von << " at " << y;
        // Between 13 and 18 either line will do, as long as all four characters come from the same
        // one.
        if (y < 13 || y > 18) EXPECT_EQ(unten, y > 18) << "from " << von << " at " << y;
      }
  }
}

TEST(TextEinrasten, CapitalsFollowTheLanguageOfThePage) {
  // The cases with `umfeld` have no Turkish letter of their own: the ı of "Sayın Bay" is what
  // turns the i of "teslim" into İ, while "this invoice" gets a plain I. After an apostrophe a
  // capital follows in o'neil and l’année, with one letter before it and several behind, but not
  // in don't, i'm or izmir'den.
  const struct {
    std::string_view text, art, neu;
    std::u16string_view umfeld = {};
  } faelle[] = {
      {"Sayın İlkay Işık", "woerter", "Sayın İlkay Işık"},
      {"iş bitimi", "gross", "İŞ BİTİMİ"},
      {"IŞIK İLE", "klein", "ışık ile"},
      {"teslim edildi", "gross", "TESLİM EDİLDİ", u"Sayın Bay"},
      {"izmir'den istanbul'a", "woerter", "İzmir'den İstanbul'a", u"ğ"},
      {"this invoice", "woerter", "This Invoice"},
      {"miller's invoice: don't, i'm o'neil, l’année 'so'", "woerter",
       "Miller's Invoice: Don't, I'm O'Neil, L’Année 'So'"},
      {"straße", "gross", "STRASSE"},
      {"so. und SO", "satz", "So. Und so"},
  };
  for (const auto& f : faelle) EXPECT_EQ(schreibweiseAendern(f.text, f.art, f.umfeld), f.neu);
}

TEST(TextEinrasten, WordsGoOnInTheNextLine) {
  const SeitenZeichen z{u"Ein\2kung\2Mit",
                        {{0, 20, 10, 30},
                         {10, 20, 20, 30},
                         {20, 20, 30, 30},
                         {30, 23, 35, 25},
                         {0, 0, 10, 10},
                         {10, 0, 20, 10},
                         {20, 0, 30, 10},
                         {30, 0, 40, 10},
                         {40, 3, 45, 5},
                         {0, -20, 10, -10},
                         {10, -20, 20, -10},
                         {20, -20, 30, -10}}};
  // Before the small k the \2 vanishes and the word closes up; before the capital M it becomes a
  // hyphen. At the end of what is selected it is a hyphen as well, and a space then parts it from
  // text taken further down.
  EXPECT_EQ(textInRechtecken(z, {{0, -20, 99, 30}}), "Einkung-Mit");
  EXPECT_EQ(textInRechtecken(z, {{0, 20, 99, 30}}), "Ein-");
  EXPECT_EQ(textInRechtecken(z, {{0, 20, 99, 30}, {0, -20, 99, -10}}), "Ein- Mit");
}

TEST(TextEinrasten, EmptyGroundBetweenTexts) {
  SeitenZeichen z{u"Bad Flur", {}};
  // "Bad " lies at heights 0 to 10 and "Flur" at 200 to 210, so the first stroke, from 80 to 130,
  // meets neither.
  for (int i = 0; i < 8; ++i) z.rechtecke.push_back(PdfRechteck{0, 0, 10, 10}.verschoben(10 * i, i > 3 ? 200 : 0));
  EXPECT_TRUE(markierungVonBis(z, {20, 80}, {70, 130}).empty());
  EXPECT_EQ(markierungVonBis(z, {90, 205}, {-10, 5}).size(), 2u) << "from line to line along the margin";
  EXPECT_EQ(markierungVonBis(z, {55, 225}, {15, -15}).size(), 2u) << "from above the text to below it";
}

// A line along the margin: which text a point lies nearest to depends on how one holds the page.
TEST(TextEinrasten, BetweenTextsThatLieDifferently) {
  SeitenZeichen z = zeilen(1);
  // A row running to the right is set beside and below the sideways text, so that the page holds
  // two reading directions at once.
  const PdfRechteck rand = z.rechtecke.front();
  for (int i = 0; i < 12; ++i) {
    z.text += u'x';
    const double links = rand.rechts + 20 + 10 * i;
    z.rechtecke.push_back({links, rand.unten - 40, links + 10, rand.unten - 28});
  }
  int marken = 0;
  for (double x = rand.links - 30; x < rand.rechts + 60; x += 5)
    for (double y = rand.unten - 60; y < rand.oben + 60; y += 5)
      for (const PdfRechteck& zeile : markierungVonBis(z, {x, y}, {x + 30, y + 3})) {
        ++marken;
        EXPECT_TRUE(std::ranges::any_of(z.rechtecke, [&](const PdfRechteck& r) { return zeile.enthaelt(r.mitte()); }))
            << "nothing is marked from " << x << ", " << y;
      }
  // Without this count the loops would also pass if nothing were ever marked.
  EXPECT_GT(marken, 100);
}

TEST(TextEinrasten, ColumnsAreMarkedEachForItself) {
  for (const int drehung : {0, 1, 2, 3}) {
    SeitenZeichen z;
    // Adds a line of n characters and returns the rectangle expected for it. The break gets a
    // default rectangle, just to keep `rechtecke` parallel to `text`.
    const auto zeile = [&](double x, double y, int n) {
      for (int i = 0; i < n; ++i) {
        z.text += u'a';
        z.rechtecke.push_back(sichtRechteck(sichtPunkt(ANFANG, drehung, x + 10 * i, y), drehung, 10, 12));
      }
      z.text += u'\n';
      z.rechtecke.emplace_back();
      return sichtRechteck(sichtPunkt(ANFANG, drehung, x, y), drehung, 10 * n, 12);
    };
    std::vector<PdfRechteck> zeilen;
    for (const double x : {0, 200})
      for (const double y : {0, 14, 28}) zeilen.push_back(zeile(x, y, 9));
    // Both columns have lines at 0, 14 and 28, yet six rectangles must come out in the order of
    // the text: the left column downwards, then the right one.
    EXPECT_EQ(bereichRechtecke(z, 0, z.text.size()), zeilen) << drehung;
  }
  // On a scan that lies askew the next line begins as high as the last one ended.
  for (const std::u16string& text : {std::u16string(u"a\nb"), std::u16string{u'a', TRENNMARKE, u'b'}}) {
    // b shares the heights 0 to 7 with a, so overlap in height alone would put them on one line.
    const SeitenZeichen schief{text, {{300, 0, 310, 10}, {310, 0, 314, 10}, {0, -3, 10, 7}}};
    EXPECT_EQ(bereichRechtecke(schief, 0, 3).back(), (PdfRechteck{0, -3, 10, 7}));
  }
  // A raised sign belongs to its line, and does not part it.
  const SeitenZeichen hoch{u"am2b", {{0, 0, 10, 10}, {10, 0, 20, 10}, {20, 7, 24, 13}, {24, 0, 34, 10}}};
  // The 2 reaches up to 13, but the line keeps the top of its letters, 10.
  EXPECT_EQ(bereichRechtecke(hoch, 0, 4).front(), (PdfRechteck{0, 0, 34, 10}));
}

}  // namespace ostrel

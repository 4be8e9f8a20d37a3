#include "data/modell/text/schreibzeile.h"

#include <gtest/gtest.h>

#include <array>
#include <cmath>

namespace ostrel {
namespace {

// A page as one reads it, on whichever side it lies: x to the right, y upwards from its lower left corner.
struct Blatt {
  int drehung = 0;
  SeitenZeichen zeichen{};
  std::vector<std::pair<PdfPunkt, PdfPunkt>> linien{};

  PdfPunkt p(double x, double y) const { return sichtPunkt({300, 400}, drehung, x, -y); }
  void text(double x, double grund, std::u16string_view worte, double groesse = 12) {
    for (const char16_t c : worte) {
      const bool tief = std::u16string_view(u"gpq").find(c) != std::u16string_view::npos;
      const double breit = c == u'_' || (c >= u'a' && c <= u'z') ? 0.55 : 0.28;
      const double unten = c == u'_' ? -0.15 : tief ? -0.21 : 0, oben = c == u'_' ? -0.1 : c == u'.' ? 0.1 : 0.72;
      zeichen.text += c;
      zeichen.rechtecke.push_back(c == u' '
                                      ? PdfRechteck()
                                      : PdfRechteck::ausPunkten(p(x, grund + unten * groesse),
                                                                p(x + 0.9 * breit * groesse, grund + oben * groesse)));
      x += breit * groesse;
    }
    zeichen.text += u'\n';
    zeichen.rechtecke.emplace_back();
  }
  void linie(double x1, double y1, double x2, double y2) { linien.emplace_back(p(x1, y1), p(x2, y2)); }
  void kasten(double x, double y, double b, double h) {
    linie(x, y, x + b, y), linie(x, y + h, x + b, y + h), linie(x, y, x, y + h), linie(x + b, y, x + b, y + h);
  }
  // Where the first line of a text of 12 points stands that is typed there.
  double grund(double x, double y) const { return y - bei(x, y).unter; }
  Schreibzeile bei(double x, double y) const { return schreibzeile(zeichen, linien, p(x, y), drehung, 12); }
};

}  // namespace

TEST(Schreibzeile, ATapMeansTheLineThatWasTapped) {
  for (const int drehung : {0, 1, 2, 3}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    b.text(0, 300, u"Name ..............................");
    b.text(0, 280, u"______________________________");
    for (const double y : {299.0, 304.0, 308.0}) EXPECT_NEAR(b.grund(80, y), 300, 0.1) << "on the dots";
    EXPECT_NEAR(b.grund(80, 284), 280, 1) << "on the strokes";
    EXPECT_NEAR(b.grund(80, 340), 340 - 4.3, 0.1) << "nothing there: the letters lie around the tap";

    EXPECT_NEAR(b.grund(10, 314), 314 - 2.4, 1) << "close above words";

    // A tight list: every tap beside it is on one of its lines, the nearer one.
    for (int i = 0; i < 5; ++i) b.text(0, 200 - 12 * i, i % 2 ? u"ein langer posten" : u"kurz");
    for (int i = 0; i < 5; ++i)
      for (const double weg : {-1.0, 4.0, 9.0}) EXPECT_NEAR(b.grund(220, 200 - 12 * i + weg), 200 - 12 * i, 0.1);
    b.text(200, 152, u"daneben");
    // Text beside it that was set in another column stands at its own heights.
    b.text(300, 194, u"andere spalte");
    EXPECT_NEAR(b.grund(420, 198), 194, 0.1);
    EXPECT_LT(b.grund(10, 148), 142) << "below the last words, not over them, although others stand beside them";
  }
}

TEST(Schreibzeile, RulesAndCells) {
  for (const int drehung : {0, 3}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    b.text(0, 301, u"datum");
    b.linie(50, 300, 200, 300);
    for (const double y : {299.0, 304.0, 309.0}) EXPECT_NEAR(b.grund(100, y), 302, 1.5) << "above the rule";
    b.text(50, 291, u"ort", 7);  // its heading may stand below it
    EXPECT_NEAR(b.grund(55, 303), 302, 1.5);

    // Cells with a small heading, as printers of forms make them: below it, at one height in the whole row.
    b.kasten(0, 200, 100, 28), b.kasten(100, 200, 100, 28);
    b.text(2, 219, u"telefon", 7);
    for (const double x : {10.0, 90.0, 150.0})
      for (const double y : {205.0, 213.0}) EXPECT_NEAR(b.grund(x, y), 204.5, 1) << x << " " << y;

    // Two lines in the next cell leave no room below them: here the text stands neither on its heading nor on the rule.
    b.kasten(0, 50, 100, 29), b.kasten(100, 50, 100, 29);
    b.text(2, 70, u"kasse", 8), b.text(102, 66, u"bedarf", 8), b.text(102, 57, u"hilfe", 8);
    for (const double y : {53.0, 56.0, 60.0}) EXPECT_NEAR(b.grund(10, y), 54.8, 3) << y;

    // A table: the words of its row, and where it has none, the middle of the cell.
    for (const double y : {100, 120}) b.kasten(0, y, 100, 20), b.kasten(100, y, 100, 20);
    b.text(2, 125, u"kaffee");
    for (const double y : {122.0, 130.0, 138.0}) EXPECT_NEAR(b.grund(150, y), 125, 0.1);
    for (const double y : {104.0, 110.0, 117.0}) EXPECT_NEAR(b.grund(150, y), 105.7, 0.1);
    b.kasten(300, 100, 10, 10);
    EXPECT_NEAR(b.grund(303, 104), 100.7, 0.1) << "a cross in its box";
  }
}

// Whoever taps a box anywhere wants the cross in it, not half beside it: exports read there what was ticked.
TEST(Schreibzeile, ACrossStandsInTheMiddleOfItsBox) {
  constexpr double HALBES = 4;  // of an "X"
  for (const int drehung : {0, 1}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    b.text(100, 300, u"_ wallach");
    b.zeichen.text[0] = u'☐';
    b.zeichen.rechtecke[0] = PdfRechteck::ausPunkten(b.p(100, 299), b.p(108, 308));
    for (const double x : {101.0, 104.0, 107.0}) EXPECT_NEAR(x - b.bei(x, 303).davor, 104 - HALBES, 0.1);
    EXPECT_EQ(b.bei(120, 303).davor, 0);
    b.text(100, 250, u"[ ] nein");
    const double mitte = 100 + 1.45 * 0.28 * 12;
    for (const double x : {101.0, 105.0, 110.0}) EXPECT_NEAR(x - b.bei(x, 254).davor, mitte - HALBES, 0.1);

    b.kasten(100, 200, 10, 10), b.kasten(200, 200, 60, 15);
    for (const double x : {101.0, 105.0, 109.0}) EXPECT_NEAR(x - b.bei(x, 204).davor, 105 - HALBES, 0.1);
    for (const auto& [x, y] : {std::pair{101.0, 210.5}, {107.0, 198.5}, {104.0, 209.0}}) {  // on its edge
      EXPECT_NEAR(x - b.bei(x, y).davor, 105 - HALBES, 0.1) << x;
      EXPECT_NEAR(b.grund(x, y), 200.7, 0.1) << x;
    }
    EXPECT_EQ(b.bei(205, 204).davor, 0) << "a cell for words";
  }
}

// Who types several lines on blanks writes on each of them.
TEST(Schreibzeile, TheNextBlankBelow) {
  for (const int drehung : {0, 1}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    b.text(0, 325, u"bemerkung");
    for (const double y : {300, 280}) b.text(0, y, u"........................");
    b.text(0, 262, u"datum");
    b.text(0, 245, u"........................");
    EXPECT_NEAR(b.bei(20, 304).naechste, 20, 0.1);
    EXPECT_EQ(b.bei(20, 284).naechste, 0) << "something else stands there";
    EXPECT_EQ(b.bei(20, 329).naechste, 0) << "no blank";
    for (const double y : {200, 178, 156}) b.linie(0, y, 300, y);
    EXPECT_NEAR(b.bei(20, 205).naechste, 22, 0.1);
    b.kasten(0, 100, 100, 20), b.kasten(0, 80, 100, 20);
    EXPECT_EQ(b.bei(20, 110).naechste, 0) << "a cell";
  }
}

// Striped tables may have the rules between their columns in every other row alone. Headings between the rows of a form
// are no cells.
TEST(Schreibzeile, TheNextCellOfAStripedTable) {
  for (const int drehung : {0, 1}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    for (const double y : {100, 120, 140, 160, 180, 200, 220})
      for (const double x : {0, 60, 120})
        if (int(y) % 40 == 0 || y > 200)  // headings
          b.kasten(x, y, 60, 20);
        else if (x == 0)
          b.kasten(0, y, 180, 20);
    for (const double y : {300, 320, 340, 360, 380})
      for (const double x : {0, 60, 120})
        if (int(y) % 40 == 20)
          b.kasten(x, y, 60, 20);
        else if (x == 0)
          b.kasten(0, y, 180, 20), b.text(4, y + 5, u"angaben");
    const auto erwarte = [&](double x, double y, double zuX, double zuY) {
      const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(x, y), drehung, 12);
      ASSERT_TRUE(platz) << x << " " << y;
      const PdfPunkt soll = b.p(zuX + 4, zuY);
      EXPECT_LT(std::hypot(platz->anfang.x - soll.x, platz->anfang.y - soll.y), 3) << x << " " << y;
    };
    erwarte(10, 190, 60, 190);
    erwarte(70, 190, 120, 190);
    erwarte(130, 190, 0, 170);
    erwarte(10, 170, 60, 170);
    erwarte(10, 110, 60, 110);  // the last row
    erwarte(130, 390, 0, 350);
  }
}

// Who fills in a table goes on with Tab.
TEST(Schreibzeile, TheNextCellOfATable) {
  for (const int drehung : {0, 1, 3}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    for (const double y : {100, 120, 140})
      for (const double x : {0, 100, 150, 200}) b.kasten(x, y, x == 0 ? 100 : 50, 20);
    b.text(2, 145, u"kaffee"), b.text(2, 125, u"milch"), b.text(2, 105, u"summe");
    b.text(240, 145, u"kg", 8);
    b.text(152, 125, u"gratis");
    b.text(140, 105, u"1", 8);
    const auto nach = [&](double x, double y, bool zurueck = false) -> std::optional<PdfPunkt> {
      const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(x, y), drehung, 12, zurueck);
      if (!platz) return {};
      EXPECT_TRUE(platz->zelle.enthaelt(platz->anfang));
      for (double cx = 1; cx < 260; ++cx)
        for (double cy = 90; cy < 540; ++cy)
          if (const PdfPunkt q = b.p(cx, cy); std::hypot(q.x - platz->anfang.x, q.y - platz->anfang.y) < 0.8)
            return PdfPunkt{cx, cy};
      return {};
    };
    const auto erwarte = [&](double x, double y, double zuX, double zuY, bool zurueck = false) {
      const auto ort = nach(x, y, zurueck);
      ASSERT_TRUE(ort) << x << " " << y;
      EXPECT_NEAR(ort->x, zuX + 4, 2) << x << " " << y;
      EXPECT_NEAR(ort->y, zuY, 2) << x << " " << y;
    };
    erwarte(120, 152, 150, 152);
    erwarte(160, 152, 200, 152);  // its unit leaves room
    erwarte(230, 152, 100, 132);  // the next row, behind its label
    erwarte(120, 132, 200, 132);  // past a printed cell
    erwarte(160, 152, 100, 152, true);
    erwarte(120, 132, 200, 152, true);
    erwarte(230, 132, 150, 112);  // past a short number at the right edge of its cell
    EXPECT_FALSE(nach(120, 152, true)) << "the first one";
    EXPECT_FALSE(nach(230, 110)) << "the last one";
    EXPECT_FALSE(nach(50, 150)) << "it has words of its own";
    EXPECT_FALSE(nach(120, 80)) << "below the table";

    // A list of names with some remarks: the next one belongs to the next person who has none.
    for (const double y : {440, 420, 400}) b.kasten(0, y, 60, 20), b.kasten(60, y, 80, 20), b.text(4, y + 5, u"anna");
    b.text(64, 425, u"krank");
    erwarte(70, 452, 60, 412);
    erwarte(70, 412, 60, 452, true);

    // A list to tick off: past the numbers of its rows, into the boxes.
    for (const double y : {520, 500}) {
      for (const double x : {0, 25, 65}) b.kasten(x, y, x == 0 ? 25 : 40, 20);
      b.kasten(40, y + 5, 10, 10);
    }
    b.text(15, 525, u"1", 8), b.text(15, 505, u"2", 8);
    erwarte(45, 530, 65, 530);
    erwarte(80, 530, 41, 510);
    erwarte(80, 510, 41, 510, true);

    // Blanks of strokes, in one line and the next.
    b.text(0, 300, u"ja ________ nein ________");
    b.text(0, 270, u"ort ..........");
    const auto leer = [&](double x, double y) {
      const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(x, y), drehung, 12);
      return platz ? std::optional(b.p(0, 0) - platz->anfang) : std::nullopt;
    };
    const auto erwartet = [&](double x, double y) { return b.p(0, 0) - b.p(x, y); };
    for (const auto& [x, y, zuX, zuY] : {std::array{30.0, 303.0, 100.0, 302.0}, {110.0, 303.0, 30.0, 272.0}}) {
      const auto weg = leer(x, y);
      ASSERT_TRUE(weg) << x;
      EXPECT_LT(std::hypot(weg->x - erwartet(zuX, zuY).x, weg->y - erwartet(zuX, zuY).y), 12) << x;
    }
    EXPECT_FALSE(leer(40, 273)) << "the last one";

    // Rules that are drawn to write on: beside their labels, and below them; none that parts texts.
    b.text(0, 361, u"gruppe"), b.kasten(50, 360, 90, 0.8), b.text(150, 362, u"datum"), b.linie(200, 360.2, 280, 360.2);
    b.linie(0, 350, 280, 350);
    b.kasten(0, 341, 280, 4);
    b.text(0, 335, u"hergang:"), b.linie(0, 322, 280, 322), b.linie(0, 312, 280, 312);
    for (const auto& [x, y, zuX, zuY] :
         {std::array{60.0, 364.0, 204.0, 364.0}, {210.0, 364.0, 4.0, 326.0}, {60.0, 326.0, 4.0, 316.0}}) {
      const auto weg = leer(x, y);
      ASSERT_TRUE(weg) << x << " " << y;
      EXPECT_LT(std::hypot(weg->x - erwartet(zuX, zuY).x, weg->y - erwartet(zuX, zuY).y), 3) << x << " " << y;
    }
    EXPECT_FALSE(leer(60, 354)) << "it parts two texts";
  }
}

// Whoever types on without looking had all answers in the last cell.
TEST(Schreibzeile, BelowATableTheFormGoesOn) {
  for (const bool gezeichnet : {false, true}) {
    Blatt b{};
    for (const double y : {300, 320})
      for (const double x : {0, 100}) b.kasten(x, y, 100, 20);
    b.text(0, 270, gezeichnet ? u"ort" : u"ort ________ am ________");
    b.text(0, 250, gezeichnet ? u"am" : u"name ________");
    if (gezeichnet) b.linie(30, 269, 150, 269), b.linie(30, 249, 150, 249);
    const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(110, 310), 0, 12);
    ASSERT_TRUE(platz) << gezeichnet;
    EXPECT_TRUE(platz->zelle.enthaelt(b.p(45, 271))) << gezeichnet;
    b.kasten(0, 280, 40, 12);
    EXPECT_FALSE(naechsteZelle(b.zeichen, b.linien, b.p(110, 310), 0, 12)) << "a box comes first";
  }
}

// Forms leave some white between their boxes: the next one is beside this one, and below it where none stands there.
TEST(Schreibzeile, TheNextOfBoxesThatStandApart) {
  for (const int drehung : {0, 1, 3}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    for (const double y : {122, 100})
      for (const double x : {0, 65, 130}) b.kasten(x, y, 60, 18);
    for (const double y : {346, 322, 298}) b.text(4, y + 4, u"name"), b.kasten(80, y, 150, 17);  // one below the other
    b.kasten(2, 290, 240, 80);
    for (const double y : {240, 216})
      for (const double x : {40, 180}) b.text(x - 36, y + 4, u"name"), b.kasten(x, y, 60, 17);
    for (const auto& [x, y, zuX, zuY, zurueck] : {std::tuple{10, 130, 70, 130, false},
                                                  {75, 130, 135, 130, false},
                                                  {75, 130, 10, 130, true},
                                                  {90, 350, 90, 330, false},
                                                  {150, 330, 90, 306, false},
                                                  {90, 306, 90, 330, true}}) {
      const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(x, y), drehung, 12, zurueck);
      ASSERT_TRUE(platz) << x << " " << y;
      EXPECT_TRUE(platz->zelle.enthaelt(b.p(zuX, zuY))) << x << " " << y << " " << zurueck;
    }
    EXPECT_FALSE(naechsteZelle(b.zeichen, b.linien, b.p(50, 248), drehung, 12)) << "beside it, or below";
  }
}

// Boxes that are printed as letters, in the cells of a table and in a line of text.
TEST(Schreibzeile, TheNextPrintedBox) {
  for (const int drehung : {0, 1}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    b.text(0, 350, u"[ ] regel [ ] verdacht");
    for (const double y : {300, 270}) {
      for (const double x : {0, 100, 140, 180}) b.kasten(x, y, x == 0 ? 100 : x == 180 ? 110 : 40, 30);
      b.text(4, y + 18, u"hygiene");
      for (const double x : {104, 144}) b.text(x, y + 18, u"[ ]");
    }
    for (const auto& [x, y, zuX, zuY, zurueck] : {std::tuple{5, 354, 55, 354, false},
                                                  {55, 354, 5, 354, true},
                                                  {109, 322, 149, 322, false},
                                                  {149, 322, 184, 322, false},
                                                  {184, 322, 109, 292, false},
                                                  {109, 292, 184, 322, true}}) {
      const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(x, y), drehung, 12, zurueck);
      ASSERT_TRUE(platz) << x << " " << y;
      const PdfPunkt weg = platz->anfang - b.p(zuX, zuY);
      EXPECT_LT(std::hypot(weg.x, weg.y), 3) << x << " " << y << " " << zurueck;
    }
  }
}

// A sheet to inspect a car by: "fine" or "fault", and a rule for remarks.
TEST(Schreibzeile, BehindTheBoxesOfARowItsRule) {
  for (const int drehung : {0, 1}) {
    SCOPED_TRACE(drehung);
    Blatt b{drehung};
    for (const double y : {300, 279, 258}) {
      b.text(10, y + 3, u"reifen");
      b.kasten(100, y, 11, 11), b.kasten(148, y, 11, 11), b.linie(196, y, 290, y);
    }
    for (const auto& [x, y, zuX] : {std::tuple{105, 284, 153}, {153, 284, 200}, {153, 289, 200}}) {
      const auto platz = naechsteZelle(b.zeichen, b.linien, b.p(x, y), drehung, 12);
      ASSERT_TRUE(platz) << x;
      EXPECT_TRUE(platz->zelle.enthaelt(b.p(zuX, 284))) << x;
    }
  }
}

}  // namespace ostrel

#include "engine/dateitabellen.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "engine/arbeiter.h"
#include "engine/dokument.h"
#include "engine/tabellenraster.h"
#include "engine/test_pdf.h"
#include "grund/text.h"

namespace ostrel {

namespace {

struct Zelle {
  double x = 0, y = 0;
  std::string text{};
  std::string angaben{};  // of its element
};

// A table as the file names it, cell by cell; `frei` follows without a tag, or with its own. Words have no blanks
// between them.
std::string kopiert(const std::vector<std::vector<Zelle>>& reihen, const std::vector<Zelle>& frei = {},
                    const std::pair<std::u16string, std::u16string>& auswahl = {}) {
  std::string inhalt, verweise, tr;
  std::vector<std::string> elemente;  // the rows first
  const auto worte = [&](const Zelle& z) {
    double x = z.x;
    for (const std::string& wort : geteilt(z.text, " ")) {
      inhalt += "BT /F1 10 Tf " + std::to_string(x) + " " + std::to_string(z.y) + " Td (" + wort + ") Tj ET ";
      for (const char c : wort + " ") x += c >= '0' && c <= '9' ? 5.56 : c == ' ' || c == ',' || c == '.' ? 2.78 : 5;
    }
  };
  const size_t erste = 8 + reihen.size();
  size_t nummer = 0;
  for (size_t r = 0; r < reihen.size(); ++r) {
    std::string kinder;
    for (const Zelle& z : reihen[r]) {
      kinder += std::to_string(erste + nummer++) + " 0 R ";
      if (z.text.empty()) {
        elemente.push_back("<< /S /TD /P " + std::to_string(8 + r) + " 0 R /K [] >>");
        continue;
      }
      const std::string marke = std::to_string(std::ranges::count(verweise, 'R'));
      inhalt += "/TD << /MCID " + marke + " >> BDC ";
      worte(z);
      inhalt += "EMC ";
      verweise += std::to_string(erste + nummer - 1) + " 0 R ";
      elemente.push_back("<< /S /TD /P " + std::to_string(8 + r) + " 0 R /Pg 4 0 R /K " + marke + " " + z.angaben +
                         " >>");
    }
    tr += std::to_string(8 + r) + " 0 R ";
    elemente.insert(elemente.begin() + long(r), "<< /S /TR /P 7 0 R /K [" + kinder + "] >>");
  }
  std::string absaetze;
  for (const Zelle& z : frei) {
    if (z.angaben.empty()) {
      worte(z);
      continue;
    }
    const std::string marke = std::to_string(std::ranges::count(verweise, 'R'));
    const std::string element = std::to_string(erste + nummer++) + " 0 R ";
    inhalt += "/P << /MCID " + marke + " >> BDC ";
    double y = z.y;
    for (const std::string& zeile : geteilt(z.text, "\n")) worte({z.x, std::exchange(y, y - 12), zeile});
    inhalt += "EMC ";
    verweise += element;
    absaetze += element;
    elemente.push_back("<< /S " + z.angaben + " /P 6 0 R /Pg 4 0 R /K " + marke + " >>");
  }
  elemente.insert(elemente.begin(), {"<< /Type /StructTreeRoot /K [7 0 R " + absaetze + "] /ParentTree << /Nums [0 [" +
                                         verweise + "]] >> >>",
                                     "<< /S /Table /P 6 0 R /K [" + tr + "] >>"});
  const auto dokument =
      abwarten(PdfDocument::openData(testPdf({{inhalt, "/MediaBox [0 0 612 792] /StructParents 0"}}, elemente,
                                             "/StructTreeRoot 6 0 R /MarkInfo << /Marked true >>")));
  const auto text = abwarten(dokument->pages()[0]->loadStructuredText());
  if (auswahl.first.empty()) return zuUtf8(mitTabulatoren(*text));
  return zuUtf8(mitTabulatoren(*text, {.von = text->fullText.find(auswahl.first),
                                       .bis = text->fullText.find(auswahl.second) + auswahl.second.size()}));
}

}  // namespace

// Also where nothing but the tags tells: close together, broken by their cells, written late or not at all.
TEST(Dateitabellen, ZellenSindWieDieDateiSagt) {
  EXPECT_EQ(kopiert({{{50, 700, "Tee"}, {}, {80, 700, "12"}, {93, 700, "1 234,50"}},
                     {{50, 686, "Milch"}, {80, 686, "kalt"}, {110, 686, "7"}, {117, 686, "1.120,5"}}}),
            "Tee\t\t12\t1234,50\nMilch\tkalt\t7\t1.120,5");
  EXPECT_EQ(kopiert({{{50, 700, "Summe", "/A << /O /Table /ColSpan 2 >>"}, {200, 700, "5,00"}},
                     {{50, 686, "a"}, {100, 686, "b"}, {200, 686, "6,00"}}}),
            "Summe\t\t5,00\na\tb\t6,00");
  EXPECT_EQ(kopiert({{{50, 700, "rot", "/A << /O /Table /RowSpan 2 >>"}, {100, 700, "5,00"}}, {{100, 686, "6,00"}}}),
            "rot\t5,00\n\t6,00");
}

// Browsers leave out cells that are empty: the full row of headings tells where the others stand.
TEST(Dateitabellen, FehlendeZellen) {
  EXPECT_EQ(kopiert({{{50, 700, "Tag"}, {100, 700, "Soll"}, {150, 700, "Haben"}, {200, 700, "Rest"}},
                     {{50, 686, "1.3."}, {160, 686, "5,00"}, {200, 686, "5,00"}},
                     {{50, 672, "2.3."}, {105, 672, "7,00"}, {200, 672, "2,00"}}}),
            "Tag\tSoll\tHaben\tRest\n1.3.\t\t5,00\t5,00\n2.3.\t7,00\t\t2,00");
  // Of a plan of keys no row has all: only places tell which one fits.
  EXPECT_EQ(kopiert({{{50, 700, "1"}, {70, 700, "Tor"}, {150, 700, "X"}, {180, 700, "X"}},
                     {{50, 686, "2"}, {70, 686, "Hof"}, {180, 686, "X"}, {210, 686, "X"}},
                     {{50, 672, "3"}, {70, 672, "Bad"}, {150, 672, "X"}, {210, 672, "X"}},
                     {{50, 658, "4"}, {70, 658, "Keller"}, {180, 658, "X"}}}),
            "1\tTor\tX\tX\n2\tHof\t\tX\tX\n3\tBad\tX\t\tX\n4\tKeller\t\tX");
}

// What was filled in later stands in its cell, and what lies around the table beside it.
TEST(Dateitabellen, TexteOhneMarke) {
  EXPECT_EQ(
      kopiert({{{50, 700, "Name"}, {150, 700, "Alter"}, {250, 700, "Ort"}}, {{50, 672, "Ott"}, {}, {250, 672, "Ulm"}}},
              {{155, 672, "41"}, {52, 686, "Ay"}, {152, 686, "39"}, {50, 640, "Ende"}}),
      "Name\tAlter\tOrt\nAy\t39\nOtt\t41\tUlm\nEnde");
  EXPECT_EQ(kopiert({{{50, 700, "BE"}, {150, 700, "8"}, {250, 700, "24"}}, {{50, 686, "erreicht"}, {}, {}}},
                    {{150, 685, "7", "/P"}, {250, 685, "20,5", "/P"}, {50, 640, "Ende", "/P"}}),
            "BE\t8\t24\nerreicht\t7\t20,5\nEnde");
}

// Who fills in a form by typing on its page writes into cells that are empty from top to bottom, or beyond their
// heading.
TEST(Dateitabellen, AntwortenNebenBeschriftungen) {
  const std::vector<std::vector<Zelle>> formular{
      {{50, 700, "Name"}, {}}, {{50, 686, "Ort"}, {}}, {{50, 672, "Beruf"}, {}}};
  EXPECT_EQ(kopiert(formular, {{250, 672, "Koch", "/P"}, {250, 699, "Ott", "/P"}, {50, 640, "Ende", "/P"}}),
            "Name\tOtt\nOrt\nBeruf\tKoch\nEnde");
  EXPECT_EQ(kopiert({{{50, 700, "Angabe"}, {250, 700, "Wert"}}, {{50, 686, "Name"}, {}}, {{50, 672, "Ort"}, {}}},
                    {{250, 686, "Ott", "/P"}, {250, 672, "Clausthal-Zellerfeld", "/P"}}),
            "Angabe\tWert\nName\tOtt\nOrt\tClausthal-Zellerfeld");
  // The next column of the page is no answer.
  EXPECT_TRUE(
      kopiert(formular, {{250, 700, "Der\nVerein\ndankt\nallen\nsehr", "/P"}}).starts_with("Name\nOrt\nBeruf\n"));
}

// Of several rows the cells before the first one are empty; of one row alone nothing but what was selected stays.
TEST(Dateitabellen, TeileEinerTabelle) {
  const std::vector<std::vector<Zelle>> reihen{{{50, 700, "Tee"}, {100, 700, "12"}, {150, 700, "5,00"}},
                                               {{50, 686, "Milch"}, {100, 686, "7"}, {150, 686, "6,00"}}};
  EXPECT_EQ(kopiert(reihen, {}, {u"12", u"7"}), "\t12\t5,00\nMilch\t7");
  EXPECT_EQ(kopiert(reihen, {}, {u"12", u"5,00"}), "12\t5,00");
  EXPECT_EQ(kopiert(reihen, {}, {u"ilc", u"ilc"}), "ilc");
  EXPECT_EQ(kopiert(reihen, {{50, 740, "Liste"}, {50, 640, "Ende"}}, {u"Milch", u"Ende"}),
            "Milch\t7\t6,00\nListe\nEnde");
}

// Printed from a viewer, a spreadsheet has the cells of a row in one text, with white alone between them.
TEST(Dateitabellen, ZellenInEinemText) {
  std::string zeilen, zellen;
  for (int i = 0; i < 4; ++i) {
    const std::string y = std::to_string(700 - 26 * i), darunter = std::to_string(688 - 26 * i);
    zeilen += "BT /F1 10 Tf 50 " + y + " Td (" + std::to_string(i + 1) + ") Tj 170 0 Td [(84,5" + std::to_string(i) +
              ")-1300(7,50)-600(633,75)] TJ ET ";
    zellen += "BT /F1 10 Tf 90 " + y + " Td (Regal aus ) Tj ET BT /F1 10 Tf 90 " + darunter + " Td (Holz) Tj ET ";
  }
  const auto dokument = abwarten(PdfDocument::openData(testPdf({{zeilen + zellen, "/MediaBox [0 0 612 792]"}})));
  EXPECT_EQ(zuUtf8(mitTabulatoren(*abwarten(dokument->pages()[0]->loadStructuredText()))),
            "1\tRegal aus Holz\t84,50\t7,50\t633,75\n2\tRegal aus Holz\t84,51\t7,50\t633,75\n"
            "3\tRegal aus Holz\t84,52\t7,50\t633,75\n4\tRegal aus Holz\t84,53\t7,50\t633,75");
}

// Tags that contradict what one sees tell nothing.
TEST(Dateitabellen, UnsinnigeMarken) {
  EXPECT_EQ(kopiert({{{250, 700, "5,00"}, {50, 700, "Tee"}},
                     {{250, 686, "6,00"}, {50, 686, "Salz"}},
                     {{250, 672, "7,00"}, {50, 672, "Mehl"}}}),
            "Tee\t5,00\nSalz\t6,00\nMehl\t7,00");
}

}  // namespace ostrel
